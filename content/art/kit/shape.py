"""Builds meshes from rings and ribbons: points, faces with flat or flowing colours, and the bones that move them."""

import math

import bpy
from mathutils import Vector
from mathutils.bvhtree import BVHTree

from . import palette


FRONT = Vector((0, -1, 0))


class Bands:
    """Colour by a function of a face's middle, so that colours meet in a clean edge instead of flowing."""

    def __init__(self, pick):
        self.pick = pick


class Shape:
    """A mesh in the making. Each part added to it stays a closed shell of its own."""

    def __init__(self):
        self.points = []
        self.weights = []
        self.normals = []
        self.faces = []
        self.colours = []

    def add(self, points, faces, colour, skin, front=None, light=None):
        """
        Adds a shell. `colour` is one colour, one for each face, `Bands`, or a function of a point. `skin` is a bone's name or a
        function of a point that gives weights by bone. A shell that isn't closed says which way it looks by `front`.
        `light` is a function of a point that gives the way it faces the light: tufts and locks take it from what they lie
        on, and melt into it.
        """
        first = len(self.points)
        volume = 0.0
        for f in faces:
            for i in range(1, len(f) - 1):
                a, b, c = points[f[0]], points[f[i]], points[f[i + 1]]
                volume += a.dot(b.cross(c)) if front is None else (b - a).cross(c - a).dot(front)
        for number, face in enumerate(faces):
            corners = face if volume >= 0 else face[::-1]
            self.faces.append([first + i for i in corners])
            if callable(colour):
                self.colours.append([palette.linear(colour(points[i])) for i in corners])
            else:
                one = colour[number] if isinstance(colour, list) else colour
                if isinstance(colour, Bands):
                    one = colour.pick(sum((Vector(points[i]) for i in corners), Vector()) / len(corners))
                self.colours.append([palette.linear(one)] * len(corners))
        for point in points:
            self.points.append(Vector(point))
            self.normals.append(light(point).normalized() if light else Vector())
            self.weights.append(strongest({skin: 1.0} if isinstance(skin, str) else skin(point)))
        return self

    def join(self, other):
        first = len(self.points)
        self.points += other.points
        self.weights += other.weights
        self.normals += other.normals
        self.faces += [[first + i for i in face] for face in other.faces]
        self.colours += other.colours
        return self

    def mirrored(self):
        """The same on the other side of the body, moved by that side's bones."""
        other = Shape()
        other.points = [Vector((-p.x, p.y, p.z)) for p in self.points]
        other.weights = [{opposite(bone): w for bone, w in weights.items()} for weights in self.weights]
        other.normals = [Vector((-n.x, n.y, n.z)) for n in self.normals]
        other.faces = [face[::-1] for face in self.faces]
        other.colours = [colours[::-1] for colours in self.colours]
        return other

    def moved(self, matrix):
        self.points = [matrix @ p for p in self.points]
        return self

    def tree(self):
        return BVHTree.FromPolygons(self.points, self.faces)

    def to_object(self, name, armature=None, crease=60):
        """Makes the mesh. Edges sharper than `crease` degrees read as edges, all others are smooth."""
        mesh = bpy.data.meshes.new(name)
        mesh.from_pydata(self.points, [], self.faces)
        mesh.polygons.foreach_set("use_smooth", [True] * len(mesh.polygons))
        mesh.use_auto_smooth = True
        mesh.auto_smooth_angle = math.radians(crease)
        if any(normal.length for normal in self.normals):
            mesh.calc_normals_split()
            mesh.normals_split_custom_set([self.normals[loop.vertex_index] if self.normals[loop.vertex_index].length else loop.normal.copy()
                                           for loop in mesh.loops])
        layer = mesh.color_attributes.new("colour", 'FLOAT_COLOR', 'CORNER')
        layer.data.foreach_set("color", [v for face in self.colours for colour in face for v in colour])
        mesh.materials.append(material())
        made = bpy.data.objects.new(name, mesh)
        bpy.context.scene.collection.objects.link(made)
        if armature:
            for bone in dict.fromkeys(b for weights in self.weights for b in weights):
                group = made.vertex_groups.new(name=bone)
                for index, weights in enumerate(self.weights):
                    if bone in weights:
                        group.add([index], weights[bone], 'REPLACE')
            made.parent = armature
            made.modifiers.new("skin", 'ARMATURE').object = armature
        return made


def both(build):
    """A left part together with its mirror image."""
    left = build(Shape())
    return left.join(left.mirrored())


def material():
    """The one material of all art: white, coloured by the vertices."""
    found = bpy.data.materials.get("colour")
    if found:
        return found
    made = bpy.data.materials.new("colour")
    made.use_nodes = True
    made.use_backface_culling = True
    nodes, links = made.node_tree.nodes, made.node_tree.links
    nodes["Principled BSDF"].inputs["Roughness"].default_value = 1.0
    colour = nodes.new("ShaderNodeVertexColor")
    colour.layer_name = "colour"
    links.new(colour.outputs["Color"], nodes["Principled BSDF"].inputs["Base Color"])
    return made


def opposite(bone):
    return bone.replace(" L ", " # ").replace(" R ", " L ").replace(" # ", " R ")


def strongest(weights, most=4):
    """At most four bones a point, as the engine takes them, together 1."""
    kept = sorted(((w, b) for b, w in weights.items() if w > 0.01), reverse=True)[:most]
    total = sum(w for w, _ in kept)
    return {bone: w / total for w, bone in kept}


def smooth(low, high, value):
    t = min(1.0, max(0.0, (value - low) / (high - low)))
    return t * t * (3 - 2 * t)


def ring(centre, across, up, width, height, sides, square=2.0, turn=0.0):
    """A closed curve: an ellipse at `square` 2, boxier above it."""
    points = []
    for i in range(sides):
        angle = 2 * math.pi * (i + turn) / sides
        c, s = math.cos(angle), math.sin(angle)
        points.append(centre + across * (width * math.copysign(abs(c) ** (2 / square), c))
                      + up * (height * math.copysign(abs(s) ** (2 / square), s)))
    return points


def loft(shape, rings, colour, skin, light=None):
    """
    Joins rings of equal count into a closed shell. A ring of a single point closes to a tip; open ends get a flat lid.
    `colour` may be a list with one colour for each gap between rings.
    """
    points, faces, bands = [], [], []
    starts = []
    for r in rings:
        starts.append(len(points))
        points += r
    sides = max(len(r) for r in rings)
    for band in range(len(rings) - 1):
        a, b = starts[band], starts[band + 1]
        for i in range(sides):
            j = (i + 1) % sides
            if len(rings[band]) == 1:
                faces.append([a, b + i, b + j])
            elif len(rings[band + 1]) == 1:
                faces.append([a + i, b, a + j])
            else:
                faces.append([a + i, b + i, b + j, a + j])
            bands.append(band)
    if len(rings[0]) > 1:
        faces.append(list(range(sides)))
        bands.append(0)
    if len(rings[-1]) > 1:
        faces.append(list(range(starts[-1], starts[-1] + sides))[::-1])
        bands.append(len(rings) - 2)
    if isinstance(colour, list):
        colour = [colour[min(band, len(colour) - 1)] for band in bands]
    return shape.add(points, faces, colour, skin, light=light)


def tube(shape, stations, colour, skin, sides=10, across=(1, 0, 0), square=2.0, round_start=0.0, round_end=0.0, turn=0.0):
    """
    A limb: rings around a line of stations (centre, half width, half height), the width lying along `across`. An end is
    domed by its share `round_…` of the radius, or flat at 0.
    """
    stations = [(Vector(c), w, h) for c, w, h in stations]
    across = Vector(across)
    rings = []
    for i, (centre, width, height) in enumerate(stations):
        way = (stations[min(i + 1, len(stations) - 1)][0] - stations[max(i - 1, 0)][0]).normalized()
        side = (across - way * across.dot(way)).normalized()
        up = way.cross(side)
        here = ring(centre, side, up, width, height, sides, square, turn)
        dome = round_start if i == 0 else round_end if i == len(stations) - 1 else 0
        if not dome:
            rings.append(here)
            continue
        outwards = way * (-1 if i == 0 else 1) * dome * (width + height) / 2
        cap = [here, ring(centre + outwards * 0.62, side, up, width * 0.76, height * 0.76, sides, square, turn), [centre + outwards]]
        rings += cap[::-1] if i == 0 else cap
    if isinstance(colour, list):
        colour = [colour[0]] * (2 if round_start else 0) + colour + [colour[-1]] * 2
    return loft(shape, rings, colour, skin)


def ribbon(shape, line, widths, thickness, face, colour, skin, tip=0.0, notch=0.0):
    """
    Cloth: a thin closed strip along a line. `face` is the way it looks, `tip` lets it end in a point, `notch` in a
    swallow's tail, each so many metres long.
    """
    line = [Vector(p) for p in line]
    points, faces, rows = [], [], []
    for i, centre in enumerate(line):
        way = (line[min(i + 1, len(line) - 1)] - line[max(i - 1, 0)]).normalized()
        look = Vector(face(i) if callable(face) else face)
        look = (look - way * look.dot(way)).normalized()
        side = way.cross(look)
        last = i == len(line) - 1
        rows.append(len(points))
        for s, along in ((-1, notch), (0, tip), (1, notch)):
            middle = centre + side * widths[i] * s + (way * along if last else Vector())
            points += [middle + look * thickness / 2, middle - look * thickness / 2]
    for a, b in zip(rows, rows[1:]):
        faces += [[a, a + 2, b + 2, b], [a + 2, a + 4, b + 4, b + 2],
                  [a + 1, b + 1, b + 3, a + 3], [a + 3, b + 3, b + 5, a + 5],
                  [a, b, b + 1, a + 1], [a + 4, a + 5, b + 5, b + 4]]
    a, b = rows[0], rows[-1]
    faces += [[a, a + 1, a + 3, a + 2], [a + 2, a + 3, a + 5, a + 4], [b, b + 2, b + 3, b + 1], [b + 2, b + 4, b + 5, b + 3]]
    return shape.add(points, faces, colour, skin)


def decal(shape, tree, outline, colour, skin, lift=0.003):
    """Lays a flat round figure, given by its outline in x and z, upon a surface as seen from the front."""
    middle = sum((Vector(p) for p in outline), Vector((0, 0))) / len(outline)
    inner = [middle.lerp(Vector(p), 0.55) for p in outline]
    count = len(outline)
    faces = []
    for i in range(count):
        j = (i + 1) % count
        faces += [[0, 1 + i, 1 + j], [1 + i, 1 + count + i, 1 + count + j, 1 + j]]
    return shape.add(project(tree, [middle, *inner, *outline], lift), faces, colour, skin, front=FRONT)


def stroke(shape, tree, line, widths, colour, skin, lift=0.003):
    """Draws a line upon a surface as seen from the front: a brow, a mouth."""
    line = [Vector(p) for p in line]
    outline = []
    for i, p in enumerate(line):
        way = (line[min(i + 1, len(line) - 1)] - line[max(i - 1, 0)]).normalized()
        side = Vector((-way.y, way.x)) * widths[i]
        outline += [p + side, p - side]
    faces = [[i, i + 1, i + 3, i + 2] for i in range(0, len(outline) - 2, 2)]
    return shape.add(project(tree, outline, lift), faces, colour, skin, front=FRONT)


def project(tree, outline, lift):
    points = []
    for x, z in outline:
        hit, normal, _, _ = tree.ray_cast(Vector((x, -2, z)), -FRONT)
        points.append(hit + normal * lift)
    return points


def oval(x, z, width, height, count=12, tilt=0.0):
    """The outline of an oval for `decal`."""
    c, s = math.cos(math.radians(tilt)), math.sin(math.radians(tilt))
    points = []
    for i in range(count):
        a = 2 * math.pi * i / count
        u, v = math.cos(a) * width, math.sin(a) * height
        points.append((x + u * c - v * s, z + u * s + v * c))
    return points

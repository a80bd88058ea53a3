"""
Builds meshes of characters from rings and ribbons. A mesh consists of points, coloured faces, and weights for the bones
that move it.
"""

import math

import bpy
from mathutils import Vector
from mathutils.bvhtree import BVHTree

from . import palette


FRONT = Vector((0, -1, 0))


class Bands:
    """Colours each face by a function of its centre, so that there is a sharp edge between two colours."""

    def __init__(self, pick):
        self.pick = pick


class Shape:
    """A mesh that grows by adding parts. Each part stays separate from the others."""

    def __init__(self):
        self.points = []
        self.weights = []
        self.normals = []
        self.faces = []
        self.colours = []

    def add(self, points, faces, colour, skin, front=None, light=None):
        """
        Adds a part. `colour` is one colour, a list with one colour for each face, `Bands`, or a function of a point.
        `skin` is the name of a bone, or a function that returns the weights of the bones for a point. `front` is the
        direction in which an open surface faces; closed ones don't need it. `light` is a function that returns the
        normal of a point. Tufts and locks use the normals of the surface below them, so that they are lit like it.
        """
        # The volume of a closed surface, or the area of an open one as seen from its front. If it is negative, the faces
        # point in the wrong direction.
        size = 0.0
        for face in faces:
            for i in range(1, len(face) - 1):
                a, b, c = points[face[0]], points[face[i]], points[face[i + 1]]
                size += a.dot(b.cross(c)) if front is None else (b - a).cross(c - a).dot(front)

        first = len(self.points)
        for index, face in enumerate(faces):
            corners = face if size >= 0 else face[::-1]
            self.faces.append([first + i for i in corners])
            if callable(colour):
                self.colours.append([palette.linear(colour(points[i])) for i in corners])
                continue
            if isinstance(colour, Bands):
                face_colour = colour.pick(sum((Vector(points[i]) for i in corners), Vector()) / len(corners))
            else:
                face_colour = colour[index] if isinstance(colour, list) else colour
            self.colours.append([palette.linear(face_colour)] * len(corners))
        for point in points:
            self.points.append(Vector(point))
            self.normals.append(light(point).normalized() if light else Vector())
            self.weights.append(limit_weights({skin: 1.0} if isinstance(skin, str) else skin(point)))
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
        """Returns the mirror image of this mesh, which is moved by the bones of the other side."""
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
        """Creates a Blender object. Edges with an angle above `crease` degrees look sharp, all others smooth."""
        mesh = bpy.data.meshes.new(name)
        mesh.from_pydata(self.points, [], self.faces)
        mesh.polygons.foreach_set("use_smooth", [True] * len(mesh.polygons))
        mesh.use_auto_smooth = True
        mesh.auto_smooth_angle = math.radians(crease)
        if any(normal.length for normal in self.normals):
            mesh.calc_normals_split()
            # Points without a normal of their own keep the one that Blender has computed.
            normals = []
            for loop in mesh.loops:
                normal = self.normals[loop.vertex_index]
                normals.append(normal if normal.length else loop.normal.copy())
            mesh.normals_split_custom_set(normals)
        layer = mesh.color_attributes.new("colour", 'FLOAT_COLOR', 'CORNER')
        layer.data.foreach_set("color", [v for face in self.colours for colour in face for v in colour])
        mesh.materials.append(material())
        result = bpy.data.objects.new(name, mesh)
        bpy.context.scene.collection.objects.link(result)
        if armature:
            for bone in dict.fromkeys(b for weights in self.weights for b in weights):
                group = result.vertex_groups.new(name=bone)
                for index, weights in enumerate(self.weights):
                    if bone in weights:
                        group.add([index], weights[bone], 'REPLACE')
            result.parent = armature
            result.modifiers.new("skin", 'ARMATURE').object = armature
        return result


def build_both_sides(build):
    """Builds a part for the left side and adds its mirror image."""
    left = build(Shape())
    return left.join(left.mirrored())


def material():
    """Returns the material of all models: white, multiplied by the vertex colours."""
    found = bpy.data.materials.get("colour")
    if found:
        return found
    result = bpy.data.materials.new("colour")
    result.use_nodes = True
    result.use_backface_culling = True
    nodes, links = result.node_tree.nodes, result.node_tree.links
    nodes["Principled BSDF"].inputs["Roughness"].default_value = 1.0
    colour = nodes.new("ShaderNodeVertexColor")
    colour.layer_name = "colour"
    links.new(colour.outputs["Color"], nodes["Principled BSDF"].inputs["Base Color"])
    return result


def opposite(bone):
    """Returns the name of the same bone on the other side of the body."""
    return bone.replace(" L ", " # ").replace(" R ", " L ").replace(" # ", " R ")


def limit_weights(weights, max_bones=4):
    """
    Returns the strongest weights of a point, scaled so that their sum is 1. The engine supports four bones per point.
    """
    kept = sorted(((w, b) for b, w in weights.items() if w > 0.01), reverse=True)[:max_bones]
    total = sum(w for w, _ in kept)
    return {bone: w / total for w, bone in kept}


def ring(centre, across, up, width, height, sides, square=2.0, turn=0.0):
    """
    Returns the points of a closed curve. It is an ellipse if `square` is 2, and looks more like a rectangle with higher
    values. `turn` moves the points along the curve: with 1, each one is where the next one would be.
    """
    points = []
    for i in range(sides):
        angle = 2 * math.pi * (i + turn) / sides
        c, s = math.cos(angle), math.sin(angle)
        points.append(centre + across * (width * math.copysign(abs(c) ** (2 / square), c))
                      + up * (height * math.copysign(abs(s) ** (2 / square), s)))
    return points


def loft(shape, rings, colour, skin, light=None):
    """
    Connects rings to a closed surface. All rings have the same number of points, except those with a single point,
    which form a tip. The first and last ring are closed with a flat face. `colour` can be a list with one colour for
    each gap between two rings.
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
    Adds a limb. `stations` contains the cross sections along its line: centre, half width, half height. `across` is the
    direction of the width. The ends are flat if `round_start` and `round_end` are 0, and domes otherwise. These values
    are the height of the dome as a share of the radius.
    """
    stations = [(Vector(c), w, h) for c, w, h in stations]
    across = Vector(across)
    rings = []
    for i, (centre, width, height) in enumerate(stations):
        direction = (stations[min(i + 1, len(stations) - 1)][0] - stations[max(i - 1, 0)][0]).normalized()
        side = (across - direction * across.dot(direction)).normalized()
        up = direction.cross(side)
        section = ring(centre, side, up, width, height, sides, square, turn)
        dome = round_start if i == 0 else round_end if i == len(stations) - 1 else 0
        if not dome:
            rings.append(section)
            continue
        # A dome consists of a smaller ring and a tip.
        tip = direction * (-1 if i == 0 else 1) * dome * (width + height) / 2
        cap = [section, ring(centre + tip * 0.62, side, up, width * 0.76, height * 0.76, sides, square, turn), [centre + tip]]
        rings += cap[::-1] if i == 0 else cap
    if isinstance(colour, list):
        # Domes have the colours of the ends.
        colour = [colour[0]] * (2 if round_start else 0) + colour + [colour[-1]] * 2
    return loft(shape, rings, colour, skin)


def flat_lock(shape, line, widths, thickness, colour, skin, inside, sides=6, light=None):
    """
    Adds a flat lock of hair or moss along a line. It ends in a point, and its broad side faces away from the point
    `inside`.
    """
    line = [Vector(p) for p in line]
    rings = []
    for i, point in enumerate(line[:-1]):
        direction = (line[i + 1] - line[max(i - 1, 0)]).normalized()
        out = point - inside
        out = (out - direction * out.dot(direction)).normalized()
        rings.append(ring(point, direction.cross(out), out, widths[i], thickness, sides))
    return loft(shape, rings + [[line[-1]]], colour, skin, light)


def ribbon(shape, line, widths, thickness, face, colour, skin, tip=0.0, notch=0.0):
    """
    Adds a thin strip of cloth along a line. `face` is the direction in which it faces. `tip` is the length of a point
    at its end, and `notch` the length of two points at the sides, in metres.
    """
    line = [Vector(p) for p in line]
    points, faces, rows = [], [], []
    for i, centre in enumerate(line):
        direction = (line[min(i + 1, len(line) - 1)] - line[max(i - 1, 0)]).normalized()
        look = Vector(face(i) if callable(face) else face)
        look = (look - direction * look.dot(direction)).normalized()
        side = direction.cross(look)
        is_end = i == len(line) - 1
        # A row has six points: at one edge, in the middle and at the other edge, each on the front and on the back.
        rows.append(len(points))
        for s, length in ((-1, notch), (0, tip), (1, notch)):
            position = centre + side * widths[i] * s + (direction * length if is_end else Vector())
            points += [position + look * thickness / 2, position - look * thickness / 2]
    for a, b in zip(rows, rows[1:]):
        faces += [[a, a + 2, b + 2, b], [a + 2, a + 4, b + 4, b + 2],
                  [a + 1, b + 1, b + 3, a + 3], [a + 3, b + 3, b + 5, a + 5],
                  [a, b, b + 1, a + 1], [a + 4, a + 5, b + 5, b + 4]]
    a, b = rows[0], rows[-1]
    faces += [[a, a + 1, a + 3, a + 2], [a + 2, a + 3, a + 5, a + 4], [b, b + 2, b + 3, b + 1], [b + 2, b + 4, b + 5, b + 3]]
    return shape.add(points, faces, colour, skin)


def decal(shape, tree, outline, colour, skin, lift=0.003):
    """
    Places a flat shape on a surface. `outline` contains its x and z, as seen from the front. There is a second outline
    inside it, so that the shape follows a curved surface.
    """
    middle = sum((Vector(p) for p in outline), Vector((0, 0))) / len(outline)
    inner = [middle.lerp(Vector(p), 0.55) for p in outline]
    count = len(outline)
    faces = []
    for i in range(count):
        j = (i + 1) % count
        faces += [[0, 1 + i, 1 + j], [1 + i, 1 + count + i, 1 + count + j, 1 + j]]
    return shape.add(project(tree, [middle, *inner, *outline], lift), faces, colour, skin, front=FRONT)


def stroke(shape, tree, line, widths, colour, skin, lift=0.003):
    """Draws a line on a surface, for example a brow or a mouth. `line` contains its x and z, as seen from the front."""
    line = [Vector(p) for p in line]
    outline = []
    for i, p in enumerate(line):
        direction = (line[min(i + 1, len(line) - 1)] - line[max(i - 1, 0)]).normalized()
        side = Vector((-direction.y, direction.x)) * widths[i]
        outline += [p + side, p - side]
    faces = [[i, i + 1, i + 3, i + 2] for i in range(0, len(outline) - 2, 2)]
    return shape.add(project(tree, outline, lift), faces, colour, skin, front=FRONT)


def project(tree, outline, lift):
    """Returns the points of a surface that are visible at an x and z from the front, raised by `lift` metres."""
    points = []
    for x, z in outline:
        hit, normal, _, _ = tree.ray_cast(Vector((x, -2, z)), -FRONT)  # the ray begins 2 metres in front of the model
        points.append(hit + normal * lift)
    return points


def oval(x, z, width, height, count=12, tilt=0.0):
    """Returns the outline of an ellipse for `decal`."""
    c, s = math.cos(math.radians(tilt)), math.sin(math.radians(tilt))
    points = []
    for i in range(count):
        a = 2 * math.pi * i / count
        u, v = math.cos(a) * width, math.sin(a) * height
        points.append((x + u * c - v * s, z + u * s + v * c))
    return points

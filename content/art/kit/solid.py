"""Builds meshes of scenery from coloured faces."""

import functools
import math

import bpy
from mathutils import Matrix, Vector, noise

from .palette import NIGHT, PARCHMENT, linear, mix, rgb


class Solid:
    """A mesh that grows by adding parts. `mesh` converts it to a Blender mesh with vertex colours."""

    def __init__(self):
        self.points = []
        self.faces = []
        self.colours = []  # one display colour for each corner of each face

    def add(self, points, faces, paint):
        """Adds faces. `paint` is a colour, or a function that returns the colour of a point."""
        first = len(self.points)
        self.points += [Vector(p) for p in points]
        for face in faces:
            self.faces.append([first + i for i in face])
            self.colours.append([rgb(paint(Vector(points[i])) if callable(paint) else paint) for i in face])
        return self

    def put(self, other, at=(0, 0, 0), turn=0.0, scale=1.0, lean=0.0):
        """
        Adds a copy of another mesh. The copy is first scaled, then tilted by `lean`, turned around the vertical axis by
        `turn`, and moved. Angles are in degrees.
        """
        size = scale if isinstance(scale, (tuple, list)) else (scale,) * 3
        matrix = (
            Matrix.Translation(at)
            @ Matrix.Rotation(math.radians(turn), 4, "Z")
            @ Matrix.Rotation(math.radians(lean), 4, "X")
            @ Matrix.Diagonal((*size, 1))
        )
        first = len(self.points)
        self.points += [matrix @ p for p in other.points]
        self.faces += [[first + i for i in face] for face in other.faces]
        self.colours += other.colours
        return self

    def box(self, low, high, paint):
        (a, b, c), (x, y, z) = low, high
        corners = [(a, b, c), (x, b, c), (x, y, c), (a, y, c), (a, b, z), (x, b, z), (x, y, z), (a, y, z)]
        return self.add(corners, [(3, 2, 1, 0), (4, 5, 6, 7), (0, 1, 5, 4), (1, 2, 6, 5), (2, 3, 7, 6), (3, 0, 4, 7)], paint)

    def lathe(self, rings, sides, paint, star=0.0, turn=0.0, capped=True):
        """
        Adds a body that consists of rings, which are given as (radius, height) from bottom to top. `star` moves every
        other corner inwards by this share of the radius. `turn` is in radians.
        """
        points, faces = [], []
        for radius, height in rings:
            for i in range(sides):
                angle = 2 * math.pi * i / sides + turn
                r = radius * (1 - star * (i % 2))
                points.append((r * math.cos(angle), r * math.sin(angle), height))
        for ring in range(len(rings) - 1):
            for i in range(sides):
                a, b = ring * sides + i, ring * sides + (i + 1) % sides
                faces.append((a, b, b + sides, a + sides))
        if capped:
            faces.append(tuple(reversed(range(sides))))
            faces.append(tuple(range((len(rings) - 1) * sides, len(rings) * sides)))
        return self.add(points, faces, paint)

    def ball(self, radius, paint, detail=1, rough=0.0, seed=0, squash=1.0):
        """
        Adds a ball for rocks, bushes and clouds. `rough` is the largest depth of its dents, as a share of the radius.
        """
        points, faces = _icosphere(detail)
        offset = Vector((seed * 7.31, seed * 3.17, seed * 5.43))
        dented = [p * radius * (1 + rough * noise.noise(p * 1.4 + offset)) for p in points]
        return self.add([(p.x, p.y, p.z * squash) for p in dented], faces, paint)

    def two_sided(self):
        """
        Adds a back side to each face, 12 mm behind it. Cloth needs this, because the game draws faces only from their
        front.
        """
        for face, colours in list(zip(self.faces, self.colours)):
            corners = [self.points[i] for i in face]
            behind = (corners[1] - corners[0]).cross(corners[2] - corners[0]).normalized() * -0.012
            first = len(self.points)
            self.points += [p + behind for p in corners]
            self.faces.append(list(range(first, first + len(corners)))[::-1])
            self.colours.append(colours[::-1])
        return self

    def mesh(self, name, smooth=False, upright=False):
        """
        Returns the Blender mesh. With `upright`, all normals point upwards, so that grass is lit like the ground below
        it. If `upright` is a number, only faces whose own normal has a higher z than this get such normals.
        """
        mesh = bpy.data.meshes.new(name)
        mesh.from_pydata(self.points, [], self.faces)
        colours = mesh.color_attributes.new("colour", "FLOAT_COLOR", "CORNER")
        cache = {}
        flat = []
        for corners in self.colours:
            for colour in corners:
                if colour not in cache:
                    cache[colour] = linear(colour)
                flat.extend(cache[colour])
        colours.data.foreach_set("color", flat)
        mesh.polygons.foreach_set("use_smooth", [smooth] * len(mesh.polygons))
        mesh["thin"] = upright is True  # `painting.render_passes` lights thin meshes in the same way
        if upright:
            mesh.use_auto_smooth = True
            normals = []
            for face in mesh.polygons:
                normals += [(0, 0, 1) if upright is True or face.normal.z > upright else tuple(face.normal)] * len(face.vertices)
            mesh.normals_split_custom_set(normals)
        mesh.update()
        return mesh


def ground(low, high, cell, height, paint):
    """
    Returns a grid of triangles over a rectangle. `cell` is the width of a square in the grid. `height(x, y)` returns the
    z of a point. `paint(point, slope)` returns the colour of a face. `slope` is the z of its normal: 1 on level ground.
    """
    shape = Solid()
    columns = round((high[0] - low[0]) / cell) + 1
    rows = round((high[1] - low[1]) / cell) + 1
    for row in range(rows):
        y = low[1] + row * cell
        for column in range(columns):
            x = low[0] + column * cell
            shape.points.append(Vector((x, y, height(x, y))))
    for row in range(rows - 1):
        for column in range(columns - 1):
            a = row * columns + column
            b, c, d = a + 1, a + columns + 1, a + columns
            for face in ([a, b, c], [a, c, d]):
                p, q, r = (shape.points[i] for i in face)
                normal = (q - p).cross(r - p).normalized()
                shape.faces.append(face)
                shape.colours.append([rgb(paint((p + q + r) / 3, normal.z))] * 3)
    return shape


def place(mesh, at=(0, 0, 0), turn=0.0, scale=1.0, name=None):
    """Adds an object with a mesh to the scene. Several objects can share a mesh."""
    obj = bpy.data.objects.new(name or mesh.name, mesh)
    obj.location = at
    obj.rotation_euler = (0, 0, math.radians(turn))
    obj.scale = scale if isinstance(scale, (tuple, list)) else (scale,) * 3
    bpy.context.scene.collection.objects.link(obj)
    return obj


def smoothstep(low, high, x):
    """
    Returns 0 below `low`, 1 above `high`, and a smooth transition in between. If `low` is the larger value, the result
    falls from 1 to 0.
    """
    t = min(1.0, max(0.0, (x - low) / (high - low)))
    return t * t * (3 - 2 * t)


def shade(colour, amount):
    """Returns a lighter colour if `amount` is above 0, and a darker one if it is below 0."""
    return mix(colour, PARCHMENT if amount > 0 else NIGHT, abs(amount))


@functools.cache
def _icosphere(detail):
    """
    Returns the points and triangles of a ball with the radius 1. With `detail` 0, it has 20 triangles. Each further
    level splits each triangle into four.
    """
    if detail == 0:
        g = (1 + 5**0.5) / 2
        corners = [
            (-1, g, 0), (1, g, 0), (-1, -g, 0), (1, -g, 0), (0, -1, g), (0, 1, g),
            (0, -1, -g), (0, 1, -g), (g, 0, -1), (g, 0, 1), (-g, 0, -1), (-g, 0, 1),
        ]
        faces = [
            (0, 11, 5), (0, 5, 1), (0, 1, 7), (0, 7, 10), (0, 10, 11), (1, 5, 9), (5, 11, 4), (11, 10, 2), (10, 7, 6), (7, 1, 8),
            (3, 9, 4), (3, 4, 2), (3, 2, 6), (3, 6, 8), (3, 8, 9), (4, 9, 5), (2, 4, 11), (6, 2, 10), (8, 6, 7), (9, 8, 1),
        ]
        return [Vector(p).normalized() for p in corners], faces

    coarse_points, triangles = _icosphere(detail - 1)
    points, faces, middles = list(coarse_points), [], {}

    def get_middle(a, b):
        """Returns the index of the point between two others. Neighbouring triangles share it."""
        key = (min(a, b), max(a, b))
        if key not in middles:
            middles[key] = len(points)
            points.append((points[a] + points[b]).normalized())
        return middles[key]

    for a, b, c in triangles:
        ab, bc, ca = get_middle(a, b), get_middle(b, c), get_middle(c, a)
        faces += [(a, ab, ca), (b, bc, ab), (c, ca, bc), (ab, bc, ca)]
    return points, faces

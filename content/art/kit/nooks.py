"""Shade where little of the sky gets to: under a chin, between arm and body, below the hem of a tunic."""

import math

import numpy
from mathutils import Vector
from mathutils.bvhtree import BVHTree

RAYS = 40
FAR = 0.34  # what is further away takes no light
TONE = (0.48, 0.46, 0.64)  # of a place that sees no sky at all


def sky():
    """Directions all around, evenly spread."""
    for i in range(RAYS):
        up = 1 - 2 * (i + 0.5) / RAYS
        turn = i * math.pi * (3 - math.sqrt(5))
        out = math.sqrt(1 - up * up)
        yield Vector((out * math.cos(turn), out * math.sin(turn), up))


def shade(objects, size=1.0):
    """Darkens the colours of a body's parts as they stand at rest. Weapons are held elsewhere in every clip."""
    parts = [thing for thing in objects if thing.type == "MESH" and not thing.name.startswith("weapon")]
    if not parts:
        return
    points, faces = [], []
    for part in parts:
        first = len(points)
        points += [vertex.co.copy() for vertex in part.data.vertices]
        faces += [[first + i for i in face.vertices] for face in part.data.polygons]
    tree, rays = BVHTree.FromPolygons(points, faces), list(sky())
    for part in parts:
        mesh = part.data
        light = [openness(tree, rays, vertex.co, vertex.normal, size) for vertex in mesh.vertices]
        layer = mesh.color_attributes[0].data
        colours = numpy.empty(len(layer) * 4, numpy.float32)
        layer.foreach_get("color", colours)
        colours = colours.reshape(-1, 4)
        left = numpy.array([light[loop.vertex_index] for loop in mesh.loops])[:, None]
        # The tone counts for what a screen shows, the file holds linear values.
        colours[:, :3] *= (numpy.array(TONE) + (1 - numpy.array(TONE)) * left) ** 2.2
        layer.foreach_set("color", colours.reshape(-1))


def openness(tree, rays, point, normal, size):
    """From 0 where no sky is seen to 1 where nothing is in its way. What stands above takes more than what lies below."""
    start, seen, all_of_it = point + normal * 0.006 * size, 0.0, 0.0
    for ray in rays:
        facing = ray.dot(normal)
        if facing < 0.1:
            continue
        share = facing * (0.75 + 0.5 * ray.z)
        all_of_it += share
        hit = tree.ray_cast(start, ray, FAR * size)[3]
        seen += share * (1 if hit is None else (hit / (FAR * size)) ** 1.5)
    return min(1, 1.15 * seen / max(all_of_it, 1e-6))

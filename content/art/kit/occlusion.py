"""
Ambient occlusion: darkens places that get little light from the sky, for example under a chin or between arm and body.
"""

import math

import numpy
from mathutils import Vector
from mathutils.bvhtree import BVHTree

RAYS = 40
FAR = 0.34  # surfaces that are further away than this many metres don't darken anything
TONE = (0.48, 0.46, 0.64)  # the colour factor for a point that gets no light from the sky


def get_directions():
    """Generates evenly spread directions."""
    for i in range(RAYS):
        up = 1 - 2 * (i + 0.5) / RAYS
        turn = i * math.pi * (3 - math.sqrt(5))
        out = math.sqrt(1 - up * up)
        yield Vector((out * math.cos(turn), out * math.sin(turn), up))


def darken(objects, size=1.0):
    """
    Darkens the vertex colours of a body in its rest pose. Weapons are ignored, because their position is different in
    every clip.
    """
    parts = [obj for obj in objects if obj.type == "MESH" and not obj.name.startswith("weapon")]
    if not parts:
        return
    points, faces = [], []
    for part in parts:
        first = len(points)
        points += [vertex.co.copy() for vertex in part.data.vertices]
        faces += [[first + i for i in face.vertices] for face in part.data.polygons]
    tree, rays = BVHTree.FromPolygons(points, faces), list(get_directions())
    for part in parts:
        mesh = part.data
        light = [openness(tree, rays, vertex.co, vertex.normal, size) for vertex in mesh.vertices]
        layer = mesh.color_attributes[0].data
        colours = numpy.empty(len(layer) * 4, numpy.float32)
        layer.foreach_get("color", colours)
        colours = colours.reshape(-1, 4)
        left = numpy.array([light[loop.vertex_index] for loop in mesh.loops])[:, None]
        # The factor is meant for colours as a screen shows them, but the file contains linear values.
        colours[:, :3] *= (numpy.array(TONE) + (1 - numpy.array(TONE)) * left) ** 2.2
        layer.foreach_set("color", colours.reshape(-1))


def openness(tree, rays, point, normal, size):
    """
    Returns how much of the sky is visible from a point: 0 for nothing, 1 if no surface is in the way. Directions from
    above count more than those from below.
    """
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

"""
Ambient occlusion: darkens places that get little light from the sky, for example under a chin or between arm and body.
"""

import math

import numpy
from mathutils import Vector
from mathutils.bvhtree import BVHTree

from .palette import occlude

RAYS = 40
REACH = 0.34  # surfaces that are further away than this many metres don't darken anything


def get_directions():
    """Generates evenly spread directions."""
    for i in range(RAYS):
        up = 1 - 2 * (i + 0.5) / RAYS
        turn = i * math.pi * (3 - math.sqrt(5))
        out = math.sqrt(1 - up * up)
        yield Vector((out * math.cos(turn), out * math.sin(turn), up))


def darken(objects):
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
        light = [get_openness(tree, rays, vertex.co, vertex.normal) for vertex in mesh.vertices]
        layer = mesh.color_attributes[0].data
        colours = numpy.empty(len(layer) * 4, numpy.float32)
        layer.foreach_get("color", colours)
        colours = colours.reshape(-1, 4)
        occlude(colours, numpy.array([light[loop.vertex_index] for loop in mesh.loops]))
        layer.foreach_set("color", colours.reshape(-1))


def get_openness(tree, rays, point, normal):
    """
    Returns how much of the sky is visible from a point: 0 for nothing, 1 if no surface is in the way. Directions from
    above count more than those from below.
    """
    start = point + normal * 0.006  # 6 mm above the surface, so that the rays don't hit the surface itself
    visible = total = 0.0
    for ray in rays:
        facing = ray.dot(normal)
        if facing < 0.1:
            continue
        share = facing * (0.75 + 0.5 * ray.z)
        total += share
        distance = tree.ray_cast(start, ray, REACH)[3]
        visible += share * (1 if distance is None else (distance / REACH) ** 1.5)
    return min(1, 1.15 * visible / max(total, 1e-6))

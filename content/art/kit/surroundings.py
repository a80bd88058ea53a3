"""What one sees from the meadow without ever getting there."""

import math

import bmesh
import bpy
from mathutils import Vector, noise
from mathutils.geometry import normal as normal_of

from . import landscape
from .palette import NIGHT, SKY, mix
from .solid import Solid, place
from .town import town


def surroundings():
    """Terraced hills, the town on one of them, mountains and a sea of clouds all around."""
    before = set(bpy.data.objects)
    for centre, radius, levels, tread, seed, top, stretch in (
        ((62, 150, -22), 58, 8, 3.4, 1, 28, 1.1),
        ((-82, 120, -24), 56, 10, 3.6, 2, 6, 1.0),
        ((-8, 230, -24), 74, 9, 4, 3, 10, 1.4),
        ((130, 20, -26), 52, 7, 3.6, 4, 5, 1.0),
        ((-125, -30, -26), 60, 9, 3.8, 6, 5, 1.0),
        ((40, -150, -26), 60, 6, 3.6, 7, 8, 1.3),
    ):
        landscape.terraces(centre, radius, levels, tread, seed, top, stretch, sides=32)
    place(town().mesh("town"), (62, 150, 4.4))
    clouds = Solid()
    rings = [34 * 1.23**i for i in range(13)]
    for i, r in enumerate(rings):
        for j in range(72):
            a = 2 * math.pi * (j + 0.5 * (i % 2)) / 72
            x, y = r * math.cos(a), r * math.sin(a)
            puff = abs(noise.noise(Vector((x * 0.028, y * 0.028, 3)))) + 0.5 * abs(
                noise.noise(Vector((x * 0.07, y * 0.07, 8)))
            )
            clouds.points.append(Vector((x, y, -19 + 13 * puff)))
    for i in range(len(rings) - 1):
        for j in range(72):
            a, b, c, d = i * 72 + j, i * 72 + (j + 1) % 72, (i + 1) * 72 + (j + 1) % 72, (i + 1) * 72 + j
            clouds.faces.append([a, d, c, b])
            clouds.colours.append([landscape.CLOUD] * 4)
    place(clouds.mesh("clouds", smooth=True))
    for i in range(26):
        turn = 2 * math.pi * i / 26
        away = 330 + 40 * math.sin(i * 2.3)
        tall = 70 + 38 * math.sin(i * 1.7) + 18 * math.sin(i * 0.6)
        peak = landscape.peak(tall, tall * 1.15, i, mix(NIGHT, SKY, 0.3), 0.55)
        place(peak.mesh(f"peak{i}"), (away * math.sin(turn), away * math.cos(turn), -24))
    scenes = [thing for thing in bpy.data.objects if thing not in before]
    for thing in scenes:
        drop_unseen(thing)
    return scenes


def drop_unseen(thing):
    """Takes away what shows its back to everybody on the meadow."""
    eyes = [Vector((x, y, z)) for x in (-40, 40) for y in (-40, 40) for z in (-6, 25)]
    mesh = bmesh.new()
    mesh.from_mesh(thing.data)
    placed = thing.matrix_basis
    unseen = []
    for face in mesh.faces:
        corners = [placed @ corner.co for corner in face.verts]
        normal = normal_of(corners)
        if all(normal.dot(eye - corner) <= 0 for eye in eyes for corner in corners):
            unseen.append(face)
    bmesh.ops.delete(mesh, geom=unseen, context="FACES")
    mesh.to_mesh(thing.data)
    mesh.free()

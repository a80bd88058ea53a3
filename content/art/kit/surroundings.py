"""The distant scenery around the meadow, which players can't reach."""

import math
import random

import bmesh
import bpy
from mathutils import Vector, noise
from mathutils.geometry import normal as normal_of

from . import landscape, scenery
from .palette import GOLD, LEAF, NIGHT, PARCHMENT, SKY, TERRACOTTA, mix
from .solid import Solid, place
from .town import town

TOWN = (31, 172, -14.4)


def surroundings():
    """
    Adds terraced hills with a town on one of them, a sea of clouds, and two mountain ranges. Returns the new objects.
    """
    before = set(bpy.data.objects)
    hills()
    place(town().mesh("town"), TOWN, 0, 0.85)
    clouds()
    mountains()
    for colour, second, position, size, turn in (
        (TERRACOTTA, PARCHMENT, (-31, 120, 16), 2.4, 10),
        (GOLD, TERRACOTTA, (-52, 150, 14), 2.4, -14),
    ):
        place(scenery.kite(size, colour, second, seed=size).mesh("kite"), position, turn)
    bpy.context.view_layer.update()
    objects = [obj for obj in bpy.data.objects if obj not in before]
    for obj in objects:
        # Objects with a shared mesh are seen from different sides, and kites move in the wind.
        if obj.data.users == 1 and not obj.name.startswith("kite"):
            drop_unseen(obj)
    return objects


def hills():
    """Adds four hills. The first one carries the town."""
    trees = [scenery.larch(i, tiers=4, sides=5, gold=0.2 + 0.14 * (i % 4)).mesh(f"far{i}") for i in range(4)]
    for centre, radius, levels, rise, seed, top, stretch in (
        ((TOWN[0], TOWN[1], -35.4), 56, 6, 3.4, 1, 25, 1.12),
        ((-86, 165, -34), 56, 8, 3.3, 2, 6, 1.0),
        ((-30, 300, -34), 74, 7, 4.0, 3, 10, 1.5),
        ((150, 200, -34), 66, 9, 3.9, 4, 6, 1.0),
    ):
        positions = landscape.terraces(centre, radius, levels, rise, seed, top, stretch, sides=38)
        # Keep the trees above the clouds, and on the side that faces the meadow.
        positions = [(x, y, z) for x, y, z in positions if z > -20 and y < centre[1] + 12]
        random.Random(seed).shuffle(positions)
        landscape.woods(trees, positions[:11], (0.6, 0.95), seed)


def clouds():
    """Adds the sea of clouds in the north, with single clouds on it."""
    sea = Solid()
    columns = 44
    # The first rows are under the edge of the meadow, so that its cliff ends in the clouds.
    rows = [8, 14, 20, *(26 + 554 * (j / 33) ** 1.9 for j in range(34))]
    for y in rows:
        for i in range(columns):
            x = (i / (columns - 1) - 0.5) * 2 * (70 + 0.9 * y)
            if i in (0, columns - 1):
                x = math.copysign(max(abs(x), 420), x)  # the sea must reach as far as the mountains beside it
            # Large, medium and small waves: the share, the frequency and the seed of each.
            waves = (1, 0.022, 3), (0.45, 0.055, 8), (0.18, 0.13, 5)
            puff = sum(share * abs(noise.noise(Vector((x * frequency, y * frequency, seed)))) for share, frequency, seed in waves)
            sea.points.append(Vector((x, y, -29 + 17 * puff)))
    for j in range(len(rows) - 1):
        for i in range(columns - 1):
            a = j * columns + i
            sea.faces.append([a, a + 1, a + columns + 1, a + columns])
            sea.colours.append([landscape.CLOUD] * 4)
    place(sea.mesh("clouds", smooth=True))
    rng = random.Random(17)
    heaps = [heap(rng).mesh(f"heap{kind}", smooth=True) for kind in range(3)]
    for x, y, size in (
        (-24, 60, 7), (-12, 72, 6.5), (-34, 84, 10), (2, 92, 8), (-18, 104, 10), (-50, 108, 12), (14, 122, 8), (-4, 138, 11),
        (-38, 142, 13),
        (72, 112, 10), (92, 140, 13), (60, 128, 7), (-62, 210, 15), (8, 215, 13), (100, 200, 16),
    ):
        place(heaps[rng.randrange(3)], (x, y, -22.5 + 0.01 * y), rng.uniform(-25, 25), (size * 1.25, size, size * 0.8))
    # In the east, clouds hide the foot of a mountain, because its border with the sea of clouds would be a straight
    # line.
    for i, (x, y, size) in enumerate(((104, 36, 9), (136, 18, 12), (176, 52, 15), (150, -20, 13))):
        place(heaps[i % 3], (x, y, -22), 40 * i, (size * 1.3, size, size * 0.8))
    # Other clouds are in the sky in front of the mountains.
    high_clouds = [heap(rng, whole=True).mesh(f"heap{kind}", smooth=True) for kind in (3, 4)]
    for i in range(9):
        turn, distance, height = 0.25 + i * 2.4, rng.uniform(330, 430), rng.uniform(95, 200)
        size = rng.uniform(9, 17)
        place(high_clouds[i % 2], (distance * math.sin(turn), distance * math.cos(turn), height), math.degrees(-turn),
              (size * 1.9, size, size * 0.8))


def heap(rng, whole=False):
    """
    Returns a cloud of several round parts. Only clouds that are visible from below need the lower halves of these
    parts.
    """
    angles = (-1.5, -0.5, 0.1, 0.6, 1.05, 1.5) if whole else (-0.2, 0.45, 0.98, 1.5)
    shape = Solid()
    for k in range(5):
        x = -1.6 + 3.2 * k / 4 + rng.uniform(-0.2, 0.2)
        r = rng.uniform(0.62, 1.0) * (1.15 - abs(x) * 0.36)
        rings = [(r * math.cos(a), r * (0.74 if a > 0 or not whole else 0.3) * math.sin(a)) for a in angles]
        shape.put(Solid().lathe(rings, 10, landscape.CLOUD, capped=False), (x, rng.uniform(-0.55, 0.55), 0), rng.uniform(0, 36))
    return shape


def mountains():
    landscape.peaks(400, 520, 74, 2, mix(NIGHT, LEAF, 0.30), 0.66, base=-44)
    landscape.peaks(560, 760, 132, 5, mix(NIGHT, SKY, 0.28), 0.50, base=-50)
    # More mountains are visible above the woods at the sides and in the south.
    for i in range(15):
        turn = math.radians(68 + 224 * i / 14)
        distance, height = 360 + 40 * math.sin(i * 2.3), 96 + 34 * math.sin(i * 1.7)
        peak = landscape.peak(height, height * 1.15, i, mix(NIGHT, SKY, 0.3), 0.55)
        place(peak.mesh(f"peak{i}"), (distance * math.sin(turn), distance * math.cos(turn), -24))


def drop_unseen(obj):
    """Removes faces that are never visible from the meadow: those that face away from all corners of its air space."""
    eyes = [Vector((x, y, z)) for x in (-40, 40) for y in (-40, 30) for z in (-2, 16)]
    mesh = bmesh.new()
    mesh.from_mesh(obj.data)
    placed = obj.matrix_world
    unseen = []
    for face in mesh.faces:
        corners = [placed @ corner.co for corner in face.verts]
        normal = normal_of(corners)
        if all(normal.dot(eye - corner) <= 0 for eye in eyes for corner in corners):
            unseen.append(face)
    bmesh.ops.delete(mesh, geom=unseen, context="FACES")
    mesh.to_mesh(obj.data)
    mesh.free()

"""Patches of plants and stones for a meadow, one to two metres wide."""

import math
import random

from .palette import GOLD, LEAF, MANA, NIGHT, PARCHMENT, TERRACOTTA, mix
from .scenery import STONE
from .solid import Solid, shade

FLOWERS = [(PARCHMENT, GOLD), (GOLD, TERRACOTTA), (TERRACOTTA, GOLD), (mix(MANA, PARCHMENT, 0.35), PARCHMENT)]
ROOT = 0.1  # metres by which blades begin below the ground, for patches on a slope
CIRCLE, FIFTH, THIRD = 6.28, 1.2566, 2.09  # a circle and parts of it, in radians


def tuft(patch, x, y, rng, tall=0.28, blades=5):
    """Adds a tuft of broad blades. They have the dark colour of the turf at the bottom, and are brighter at the top."""
    low, high = mix(LEAF, NIGHT, 0.34), mix(mix(LEAF, GOLD, rng.uniform(0.04, 0.3)), PARCHMENT, 0.05)
    turn = rng.uniform(0, CIRCLE)
    for i in range(blades):
        angle, height = turn + CIRCLE * i / blades + rng.uniform(-0.4, 0.4), tall * rng.uniform(0.7, 1.2)
        dx, dy, width, out = math.cos(angle), math.sin(angle), tall * rng.uniform(0.2, 0.28), height * rng.uniform(0.3, 0.65)
        # The blades face different directions, so that about half of them are visible from each side.
        feet = [(x - dy * width, y + dx * width, -ROOT), (x + dy * width, y - dx * width, -ROOT)]
        patch.add(feet + [(x + dx * out, y + dy * out, height)], [(0, 1, 2)], lambda p: high if p.z > 0 else low)


def grass(seed):
    rng = random.Random(seed)
    patch = Solid()
    for _ in range(8):
        tuft(patch, rng.gauss(0, 0.65), rng.gauss(0, 0.65), rng, rng.uniform(0.2, 0.38), 4)
    return patch


def skirt(seed):
    """Returns grass for the foot of a tree and for other places that players can't reach."""
    rng = random.Random(seed)
    patch = Solid()
    for i in range(5):
        angle, out = FIFTH * i + rng.uniform(-0.4, 0.4), rng.uniform(0.3, 0.75)
        tuft(patch, out * math.cos(angle), out * math.sin(angle), rng, rng.uniform(0.28, 0.42), 3)
    return patch


def flowers(seed):
    """Returns a patch of grass with flowers of one kind."""
    rng = random.Random(seed)
    petals, heart = FLOWERS[seed % len(FLOWERS)]
    stalk = mix(LEAF, NIGHT, 0.12)
    patch = Solid()
    for i in range(7):
        x, y, top = rng.gauss(0, 0.5), rng.gauss(0, 0.5), rng.uniform(0.26, 0.42)
        if i % 2 == 0:
            tuft(patch, x + 0.05, y, rng, 0.26, 4)
        turn, size = rng.uniform(0, CIRCLE), rng.uniform(0.055, 0.075)
        cup = [(x + size * math.cos(turn + FIFTH * k), y + size * math.sin(turn + FIFTH * k), top + 0.045) for k in range(5)]
        patch.add([(x, y, top)] + cup, [(0, k + 1, (k + 1) % 5 + 1) for k in range(5)], lambda p: heart if p.z < top + 0.01 else petals)
        patch.add([(x - 0.022, y, -ROOT), (x + 0.022, y, -ROOT), (x, y, top + 0.01)], [(0, 1, 2)], stalk)
    return patch


def clover(seed):
    """Returns a patch of clover, with a few pale flowers."""
    rng = random.Random(seed)
    patch = Solid()
    for i in range(11):
        x, y, z, turn = rng.gauss(0, 0.4), rng.gauss(0, 0.4), rng.uniform(0.04, 0.1), rng.uniform(0, CIRCLE)
        leaf = mix(mix(LEAF, NIGHT, 0.1), PARCHMENT, rng.uniform(0, 0.2))
        for k in range(3):
            points = [(x + r * math.cos(turn + a), y + r * math.sin(turn + a), z + up)
                      for r, a, up in ((0, 0, 0), (0.15, THIRD * k - 0.62, 0.02), (0.15, THIRD * k + 0.62, 0.02))]
            patch.add(points, [(0, 1, 2)], leaf)
        if i % 3 == 0:
            cx, cy, rim = x + 0.06, y, z + 0.07
            head = [(cx, cy, rim + 0.07)]
            head += [(cx + 0.055 * math.cos(FIFTH * k), cy + 0.055 * math.sin(FIFTH * k), rim) for k in range(5)]
            patch.add(head, [(0, k + 1, (k + 1) % 5 + 1) for k in range(5)], mix(PARCHMENT, TERRACOTTA, 0.12))
    return patch


def pebble(patch, x, y, size, rng):
    """Adds a stone that is partly in the ground, with a bright top."""
    colour = mix(shade(mix(PARCHMENT, STONE, 0.55), rng.uniform(-0.12, 0.08)), GOLD, 0.14)
    stone = Solid().lathe([(size * 1.1, -0.04), (size * 0.62, size * 0.45)], 5, colour)
    del stone.faces[-2], stone.colours[-2]  # the bottom, which is never visible
    patch.put(stone, (x, y, 0), rng.uniform(0, 360), (1, rng.uniform(0.65, 1), 1))


def pebbles(seed):
    rng = random.Random(seed)
    patch = Solid()
    for _ in range(4):
        pebble(patch, rng.gauss(0, 0.35), rng.gauss(0, 0.35), rng.uniform(0.06, 0.15), rng)
    return patch


def slabs(seed):
    """Returns flat stones for a path."""
    rng = random.Random(seed)
    patch = Solid()
    for _ in range(2):
        size = rng.uniform(0.14, 0.27)
        sides, colour = rng.choice((5, 6, 7)), mix(shade(mix(PARCHMENT, STONE, 0.5), rng.uniform(-0.06, 0.1)), GOLD, 0.2)
        stone = Solid().lathe([(size, -0.04), (size * 0.86, 0.035)], sides, colour)
        patch.put(stone, (rng.uniform(-0.6, 0.6), rng.uniform(-0.6, 0.6), 0), rng.uniform(0, 90), (1, 0.8, 1))
    return patch


def verge(seed):
    """Returns a metre of a path's edge. The path runs along x, and the grass is on the side of +y."""
    rng = random.Random(seed)
    patch = Solid()
    for i in range(5):
        tuft(patch, -0.5 + 0.25 * i + rng.uniform(-0.08, 0.08), rng.uniform(-0.02, 0.3), rng, rng.uniform(0.13, 0.24), 4)
    for _ in range(seed % 3):
        pebble(patch, rng.uniform(-0.5, 0.5), rng.uniform(-0.22, 0.02), rng.uniform(0.08, 0.17), rng)
    return patch


def reeds(seed):
    """Returns reeds that are about as high as a knee and lean over the water."""
    rng = random.Random(seed)
    patch = Solid()
    for _ in range(9):
        x, y, height, lean = rng.gauss(0, 0.22), rng.gauss(0, 0.16), rng.uniform(0.5, 0.95), rng.uniform(-0.18, 0.22)
        patch.add([(x - 0.045, y, -0.1), (x + 0.045, y, -0.1), (x + lean, y, height)], [(0, 1, 2), (2, 1, 0)],
                  lambda p, t=height: mix(mix(LEAF, NIGHT, 0.25), mix(LEAF, GOLD, 0.45), max(0, p.z / t)))
    return patch

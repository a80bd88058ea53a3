"""What grows and lies on a meadow, in patches of a stride or two."""

import math
import random

from .palette import GOLD, LEAF, MANA, NIGHT, PARCHMENT, TERRACOTTA, mix
from .scenery import STONE
from .solid import Solid, shade

FLOWERS = [(PARCHMENT, GOLD), (GOLD, TERRACOTTA), (TERRACOTTA, GOLD), (mix(MANA, PARCHMENT, 0.35), PARCHMENT)]
ROOT = 0.1  # blades begin so far under the ground, for patches that lie on a slope


def tuft(patch, x, y, dice, tall=0.28, blades=5):
    """Broad blades that fan out: they grow out of the turf's own colour, and the sun shines through their tips."""
    low, high = mix(LEAF, NIGHT, 0.34), mix(mix(LEAF, GOLD, dice.uniform(0.04, 0.3)), PARCHMENT, 0.05)
    turn = dice.uniform(0, 6.28)
    for i in range(blades):
        angle, height = turn + 6.28 * i / blades + dice.uniform(-0.4, 0.4), tall * dice.uniform(0.7, 1.2)
        dx, dy, wide, out = math.cos(angle), math.sin(angle), tall * dice.uniform(0.2, 0.28), height * dice.uniform(0.3, 0.65)
        # Fans show half of their blades to each side.
        feet = [(x - dy * wide, y + dx * wide, -ROOT), (x + dy * wide, y - dx * wide, -ROOT)]
        patch.add(feet + [(x + dx * out, y + dy * out, height)], [(0, 1, 2)], lambda p: high if p.z > 0 else low)


def grass(seed):
    dice = random.Random(seed)
    patch = Solid()
    for _ in range(8):
        tuft(patch, dice.gauss(0, 0.65), dice.gauss(0, 0.65), dice, dice.uniform(0.2, 0.38), 4)
    return patch


def skirt(seed):
    """Grass around the foot of a tree, or what else nobody gets near."""
    dice = random.Random(seed)
    patch = Solid()
    for i in range(5):
        angle, out = 1.2566 * i + dice.uniform(-0.4, 0.4), dice.uniform(0.3, 0.75)
        tuft(patch, out * math.cos(angle), out * math.sin(angle), dice, dice.uniform(0.28, 0.42), 3)
    return patch


def flowers(seed):
    """Flowers of one kind among grass."""
    dice = random.Random(seed)
    petals, heart = FLOWERS[seed % len(FLOWERS)]
    stalk = mix(LEAF, NIGHT, 0.12)
    patch = Solid()
    for i in range(7):
        x, y, top = dice.gauss(0, 0.5), dice.gauss(0, 0.5), dice.uniform(0.26, 0.42)
        if i % 2 == 0:
            tuft(patch, x + 0.05, y, dice, 0.26, 4)
        turn, size = dice.uniform(0, 6.28), dice.uniform(0.055, 0.075)
        cup = [(x + size * math.cos(turn + 1.2566 * k), y + size * math.sin(turn + 1.2566 * k), top + 0.045) for k in range(5)]
        patch.add([(x, y, top)] + cup, [(0, k + 1, (k + 1) % 5 + 1) for k in range(5)], lambda p: heart if p.z < top + 0.01 else petals)
        patch.add([(x - 0.022, y, -ROOT), (x + 0.022, y, -ROOT), (x, y, top + 0.01)], [(0, 1, 2)], stalk)
    return patch


def clover(seed):
    """Leaves in threes close to the ground, and a few pale heads."""
    dice = random.Random(seed)
    patch = Solid()
    for i in range(11):
        x, y, z, turn = dice.gauss(0, 0.4), dice.gauss(0, 0.4), dice.uniform(0.04, 0.1), dice.uniform(0, 6.28)
        leaf = mix(mix(LEAF, NIGHT, 0.1), PARCHMENT, dice.uniform(0, 0.2))
        for k in range(3):
            points = [(x + r * math.cos(turn + a), y + r * math.sin(turn + a), z + up)
                      for r, a, up in ((0, 0, 0), (0.15, 2.09 * k - 0.62, 0.02), (0.15, 2.09 * k + 0.62, 0.02))]
            patch.add(points, [(0, 1, 2)], leaf)
        if i % 3 == 0:
            cx, cy, rim = x + 0.06, y, z + 0.07
            head = [(cx, cy, rim + 0.07)]
            head += [(cx + 0.055 * math.cos(1.2566 * k), cy + 0.055 * math.sin(1.2566 * k), rim) for k in range(5)]
            patch.add(head, [(0, k + 1, (k + 1) % 5 + 1) for k in range(5)], mix(PARCHMENT, TERRACOTTA, 0.12))
    return patch


def pebble(patch, x, y, size, dice):
    """A stone sunk into the ground, with a sunny top."""
    colour = mix(shade(mix(PARCHMENT, STONE, 0.55), dice.uniform(-0.12, 0.08)), GOLD, 0.14)
    stone = Solid().lathe([(size * 1.1, -0.04), (size * 0.62, size * 0.45)], 5, colour)
    del stone.faces[-2], stone.colours[-2]  # the lid below
    patch.put(stone, (x, y, 0), dice.uniform(0, 360), (1, dice.uniform(0.65, 1), 1))


def pebbles(seed):
    dice = random.Random(seed)
    patch = Solid()
    for _ in range(4):
        pebble(patch, dice.gauss(0, 0.35), dice.gauss(0, 0.35), dice.uniform(0.06, 0.15), dice)
    return patch


def slabs(seed):
    """Flat stones trodden into a path."""
    dice = random.Random(seed)
    patch = Solid()
    for _ in range(2):
        size = dice.uniform(0.14, 0.27)
        stone = Solid().lathe([(size, -0.04), (size * 0.86, 0.035)], dice.choice((5, 6, 7)), mix(shade(mix(PARCHMENT, STONE, 0.5), dice.uniform(-0.06, 0.1)), GOLD, 0.2))
        patch.put(stone, (dice.uniform(-0.6, 0.6), dice.uniform(-0.6, 0.6), 0), dice.uniform(0, 90), (1, 0.8, 1))
    return patch


def verge(seed):
    """A stride of a path's edge: x runs along it, the grass is on the side of +y."""
    dice = random.Random(seed)
    patch = Solid()
    for i in range(5):
        tuft(patch, -0.5 + 0.25 * i + dice.uniform(-0.08, 0.08), dice.uniform(-0.02, 0.3), dice, dice.uniform(0.13, 0.24), 4)
    for _ in range(seed % 3):
        pebble(patch, dice.uniform(-0.5, 0.5), dice.uniform(-0.22, 0.02), dice.uniform(0.08, 0.17), dice)
    return patch


def reeds(seed):
    """Blades as high as a knee that lean over the water."""
    dice = random.Random(seed)
    patch = Solid()
    for _ in range(9):
        x, y, tall, lean = dice.gauss(0, 0.22), dice.gauss(0, 0.16), dice.uniform(0.5, 0.95), dice.uniform(-0.18, 0.22)
        patch.add([(x - 0.045, y, -0.1), (x + 0.045, y, -0.1), (x + lean, y, tall)], [(0, 1, 2), (2, 1, 0)],
                  lambda p, t=tall: mix(mix(LEAF, NIGHT, 0.25), mix(LEAF, GOLD, 0.45), max(0, p.z / t)))
    return patch

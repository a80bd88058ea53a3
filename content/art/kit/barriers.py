"""Fences, and logs that close a path."""

import random

from mathutils import Vector

from .palette import PARCHMENT, TERRACOTTA, mix
from .scenery import TIMBER, ribbon
from .solid import Solid


def beam(shape, a, b, thick, paint):
    """Adds a square beam between two points."""
    a, b = Vector(a), Vector(b)
    direction = (b - a).normalized()
    side = direction.cross(Vector((0, 0, 1)) if abs(direction.z) < 0.9 else Vector((0, 1, 0))).normalized() * thick
    up = side.cross(direction).normalized() * thick
    ring = [side + up, up - side, -side - up, side - up]
    faces = [(i, (i + 1) % 4, (i + 1) % 4 + 4, i + 4) for i in range(4)] + [(3, 2, 1, 0), (4, 5, 6, 7)]
    return shape.add([end + corner for end in (a, b) for corner in ring], faces, paint)


def fence(feet, seed=0):
    """Returns a fence. It has a post on each of the given ground points, and two rails between neighbouring posts."""
    rng, wood = random.Random(seed), Solid()

    def weathered():
        return mix(TIMBER, PARCHMENT, rng.uniform(0.26, 0.42))

    for foot in feet:
        lean = Vector((rng.uniform(-0.05, 0.05), rng.uniform(-0.05, 0.05), 1.08 + rng.uniform(-0.08, 0.1)))
        beam(wood, foot - Vector((0, 0, 0.3)), foot + lean, 0.085, weathered())
    for a, b in zip(feet, feet[1:]):
        direction = (b - a).normalized() * 0.16
        for high in (0.45, 0.84):
            rise = [Vector((0, 0, high + rng.uniform(-0.05, 0.05))) for _ in range(2)]
            beam(wood, a + rise[0] - direction, b + rise[1] + direction, 0.05, weathered())
    return wood


def crossed_logs(width):
    """Returns logs that close a path which leads nowhere. They are tied together with a red cloth."""
    wood, reach = Solid(), width / 2
    for a, b, tone in (
        ((-reach, -0.06, 0.12), (reach, -0.06, 1.12), 0.24),
        ((-reach, 0.12, 1.08), (reach, 0.12, 0.16), 0.34),
        ((-reach, 0.02, 0.62), (reach, 0.02, 0.58), 0.16),
    ):
        beam(wood, a, b, 0.1, mix(TIMBER, PARCHMENT, tone))
    wood.box((-0.1, -0.18, 0.46), (0.1, 0.24, 0.76), TERRACOTTA)
    return wood.put(ribbon(0.8, 0.2, TERRACOTTA, 0.5, seed=3, depth=0.1), (0.1, -0.2, 0.5), -20)

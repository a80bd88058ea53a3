"""The walled market town with its houses, towers and walls."""

import math
import random

from mathutils import Vector

from .palette import GOLD, INK, LEAF, MANA, NIGHT, PARCHMENT, SKY, TERRACOTTA, mix
from .scenery import STONE, TIMBER, banner
from .solid import Solid, shade

PLASTER = shade(PARCHMENT, -0.04)


def town():
    """Returns the town. Its houses stand on a hill with a large hall at the top."""
    rng = random.Random(11)
    shape = Solid()
    rim, corners = 25, 11
    posts = []
    for i in range(corners):
        angle = 2 * math.pi * (i + 0.5) / corners
        posts.append(Vector((rim * 1.12 * math.cos(angle), rim * 0.86 * math.sin(angle), 0)))
    for i, post in enumerate(posts):
        shape.put(rampart(post, posts[(i + 1) % corners], 3.8))
        shape.put(tower(1.7, 4.6 + 1.2 * (i % 3), TERRACOTTA if i % 3 else None), post)
    roofs = [TERRACOTTA, mix(TERRACOTTA, GOLD, 0.3), mix(TERRACOTTA, INK, 0.2), mix(NIGHT, SKY, 0.35), TERRACOTTA]
    # Three rings of houses: the radius, the number of houses, and their height on the hill.
    for ring, (radius, count, rise) in enumerate(((20.5, 15, 2.4), (14.5, 11, 7.2), (8.5, 7, 12))):
        for i in range(count):
            angle = 2 * math.pi * (i + 0.5 * ring + rng.uniform(-0.14, 0.14)) / count
            position = (radius * 1.1 * math.cos(angle), radius * 0.84 * math.sin(angle), rise)
            home = house(
                rng.uniform(3.6, 4.8),
                rng.uniform(4.6, 6.2),
                rng.choice((1, 2, 2)),
                rng.choice(roofs),
                seed=ring * 20 + i,
            )
            shape.put(home, position, math.degrees(angle) + rng.choice((0, 90)) + rng.uniform(-14, 14))
    # The terraces below these rings.
    for radius, low, high in ((20.5, -4, 3), (16, 0, 7.6), (10.5, 4, 12.4)):
        shape.put(Solid().lathe([(radius * 1.08, low), (radius, high)], 18, mix(STONE, LEAF, 0.35)), scale=(1.1, 0.84, 1))
    shape.put(house(7.5, 12, 4, mix(NIGHT, SKY, 0.3), seed=5), (0, 0, 12.4), 62)
    shape.put(tower(2.5, 19, TERRACOTTA), (-5.2, -2, 12))
    shape.put(tower(1.8, 13.5, TERRACOTTA), (5.6, 2.6, 12))
    gate = (
        Solid()
        .box((-2.3, -1.6, -3), (2.3, 1.6, 6.2), shade(STONE, 0.22))
        .box((-2.5, -1.8, 5.6), (2.5, 1.8, 6.3), shade(STONE, 0.34))
    )
    gate.add(
        [(1.35 * math.cos(a), -1.66, 2.2 + 1.5 * math.sin(a)) for a in (math.pi * i / 8 for i in range(9))]
        + [(-1.35, -1.66, -1), (1.35, -1.66, -1)],
        [tuple(reversed(range(11)))],
        mix(INK, TERRACOTTA, 0.2),
    )
    for side in (-1, 1):
        gate.put(tower(1.8, 7.2, TERRACOTTA), (side * 3.3, -0.4, 0))
    shape.put(gate, (posts[7] + posts[8]) / 2 + Vector((0, -0.6, 0)), 0)
    for position, height, colour in (((-5.2, -2, 40), 5, GOLD), ((5.6, 2.6, 32), 4, TERRACOTTA)):
        shape.put(banner(height, colour, height * 1.1, 1.5, seed=height), position, -12)
    for i, post in enumerate(posts):
        if i % 2:
            shape.put(banner(5.5, (TERRACOTTA, GOLD, MANA)[i % 3], 4.6, 1.6, seed=i), post + Vector((0, 0, 8)), -8)
    return shape


def house(width=5.0, depth=6.5, storeys=2, roof=TERRACOTTA, seed=0):
    """Returns a house with plastered walls, a stone base, timber bands, a steep roof and lit windows."""
    rng = random.Random(seed)
    wall = 2.5 * storeys
    w, d = width / 2, depth / 2
    body = Solid().box((-w, -d, -3), (w, d, 0.9), STONE).box((-w * 0.97, -d * 0.97, 0.9), (w * 0.97, d * 0.97, wall), PLASTER)
    for floor in range(1, storeys):
        z = 2.5 * floor
        body.box((-w * 1.02, -d * 1.02, z - 0.16), (w * 1.02, d * 1.02, z + 0.1), TIMBER)
    ridge = wall + width * 0.85
    body.add(
        [
            (-w * 0.97, -d * 0.97, wall),
            (w * 0.97, -d * 0.97, wall),
            (0, -d * 0.97, ridge - 0.35),
            (-w * 0.97, d * 0.97, wall),
            (w * 0.97, d * 0.97, wall),
            (0, d * 0.97, ridge - 0.35),
        ],
        [(0, 1, 2), (5, 4, 3)],
        PLASTER,
    )
    for side in (-1, 1):
        eave, over = side * w * 1.22, d * 1.14
        low = wall - width * 0.2
        points = [
            (eave, -over, low),
            (eave, over, low),
            (0, over, ridge),
            (0, -over, ridge),
            (eave, -over, low - 0.3),
            (eave, over, low - 0.3),
            (0, over, ridge - 0.4),
            (0, -over, ridge - 0.4),
        ]
        faces = [(0, 1, 2, 3), (7, 6, 5, 4), (4, 5, 1, 0), (3, 7, 4, 0), (1, 5, 6, 2)]
        if side < 0:
            faces = [tuple(reversed(face)) for face in faces]
        body.add(points, faces, lambda p, low=low: mix(shade(roof, -0.14), shade(roof, 0.1), (p.z - low) / (ridge - low)))
    chimney = rng.choice((-1, 1)) * w * 0.5
    body.box((chimney - 0.35, d * 0.3, wall), (chimney + 0.35, d * 0.3 + 0.7, ridge + 0.5), STONE)
    for floor in range(storeys):
        z = 2.5 * floor + (1.35 if floor else 1.2)
        glow = GOLD if rng.random() < 0.5 else mix(NIGHT, INK, 0.3)
        # Two walls with two windows each on the front and on the back, and two with three windows at the sides. Corners
        # are first computed for the front and the back; for the sides, x and y are exchanged.
        for is_side, distance, middles in ((False, d * 0.985, (-w * 0.5, w * 0.5)), (True, w * 0.985, (-d * 0.55, 0, d * 0.55))):
            for middle in middles:
                for direction in (-1, 1):
                    corners = [
                        (middle + dx, direction * distance, z + dz) for dx, dz in ((-0.36, 0), (0.36, 0), (0.36, 0.95), (-0.36, 0.95))
                    ]
                    if is_side:
                        corners = [(y, x, top) for x, y, top in corners]
                    faces_inwards = (direction < 0) == is_side
                    body.add(corners, [(3, 2, 1, 0) if faces_inwards else (0, 1, 2, 3)], glow)
    return body


def tower(radius=2.6, height=11.0, roof=None, sides=8):
    """Returns a round tower. It has a pointed roof if a roof colour is given, and battlements otherwise."""
    body = Solid().lathe(
        [
            (radius * 1.12, -8),
            (radius, 0),
            (radius * 0.94, height),
            (radius * 1.16, height + 0.5),
            (radius * 1.16, height + 1.5),
        ],
        sides,
        shade(STONE, 0.22),
        turn=math.pi / sides,
    )
    for i in range(0, sides):
        angle = 2 * math.pi * i / sides
        x, y = radius * math.cos(angle), radius * math.sin(angle)
        if roof is None:
            body.put(
                Solid().box((-0.45, -0.25, 0), (0.45, 0.25, 0.8), shade(STONE, 0.26)),
                (x * 1.03, y * 1.03, height + 1.5),
                math.degrees(angle) + 90,
            )
        if i % 2 == 0:
            body.put(
                Solid().box((-0.22, -0.1, 0), (0.22, 0.1, 1.1), NIGHT),
                (x * 0.95, y * 0.95, height * 0.66),
                math.degrees(angle) + 90,
            )
    if roof is not None:
        top = height + 1.5
        body.lathe(
            [(radius * 1.45, top - 0.3), (radius * 0.62, top + radius * 1.3), (0.03, top + radius * 3.2)],
            sides,
            lambda p: mix(shade(roof, -0.14), shade(roof, 0.12), (p.z - top) / (radius * 3)),
            turn=math.pi / sides,
        )
    return body


def rampart(start, end, height=5.0, thick=1.3):
    """Returns a part of the town wall with battlements, between two points."""
    start, end = Vector(start), Vector(end)
    along = end - start
    length = along.length
    piece = Solid().box((0, -thick / 2, -10), (length, thick / 2, height), shade(STONE, 0.18))
    piece.box((0, -thick / 2 - 0.15, height - 0.35), (length, thick / 2 + 0.15, height), shade(STONE, 0.3))
    count = max(2, round(length / 1.7))
    for i in range(count):
        x = (i + 0.5) * length / count
        piece.box((x - 0.45, -thick / 2 - 0.15, height), (x + 0.45, -thick / 2 + 0.25, height + 0.85), shade(STONE, 0.24))
        piece.box((x - 0.45, thick / 2 - 0.25, height), (x + 0.45, thick / 2 + 0.15, height + 0.85), shade(STONE, 0.24))
    return Solid().put(piece, start, math.degrees(math.atan2(along.y, along.x)))

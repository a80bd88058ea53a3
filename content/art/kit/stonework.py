"""Old walls of stones without mortar, in pieces that fit together."""

import math
import random

from mathutils import Matrix, Vector

from .palette import GOLD, LEAF, MANA, NIGHT, PARCHMENT, SKY, TERRACOTTA, mix, rgb
from .scenery import STONE, ribbon
from .solid import Solid, shade, smoothstep

LENGTH = 2.4  # the length of a piece in metres
WARM = mix(STONE, GOLD, 0.16)
CAIRN = mix(mix(PARCHMENT, NIGHT, 0.42), TERRACOTTA, 0.08)  # the stone of the Old Cairn, a giant monster


def facing(seed, height=1.3, lean=0.16):
    """
    Returns a piece of the wall below a terrace, from its top at z = 0 down to its foot. It only has the front faces of
    its stones, because there is dark ground behind it. Every other row of stones reaches into the next piece.
    """
    rng = random.Random(seed)
    wall = Solid()
    # The depths of the borders between the rows, from the lowest one to the top, as shares of the wall's height.
    depths = (1.08, 0.68, 0.42, 0.2, -0.02)

    def border(row, x):
        """
        Returns the height of the border below a row of stones. It moves up and down a little, and fits the next piece.
        """
        sway = 0.055 * math.sin(2 * math.pi * (x / LENGTH + 0.31 * row))
        sway += 0.025 * math.sin(4 * math.pi * (x / LENGTH + 0.17 * row))
        return -height * depths[row] + (sway if 0 < row < 4 else 0)

    def get_front(z):
        """Returns the y of the wall's surface. The wall leans back."""
        return lean * (1 + z / height)

    def get_width():
        return rng.choice((rng.uniform(0.34, 0.54), rng.uniform(0.6, 0.85), rng.uniform(0.85, 1.1)))

    for row in range(4):
        offset = 0.28 * (row % 2)
        for x, width in split_row(-LENGTH / 2 + offset, LENGTH / 2 + offset, get_width, 0.32):
            end = x + width
            rim = [(x, border(row, x)), (end, border(row, end)), (end, border(row + 1, end)), (x, border(row + 1, x))]
            colour = mix(shade(WARM, rng.uniform(-0.14, 0.22)), LEAF, (0.3, 0.12, 0.05, 0.16)[row] * rng.random())
            if width > 0.45 and rng.random() < 0.2:  # two flat stones instead of a high one
                left, right = ((a[0], a[1] + (b[1] - a[1]) * rng.uniform(0.4, 0.6)) for a, b in ((rim[0], rim[3]), (rim[1], rim[2])))
                stone(wall, [rim[0], rim[1], right, left], get_front, rng, colour)
                rim, colour = [left, right, rim[2], rim[3]], shade(colour, rng.uniform(-0.08, 0.1))
            stone(wall, rim, get_front, rng, colour)
    return wall


def split_row(start, end, get_width, min_width):
    """
    Generates the left edge and the width of each stone in a row. The last stone fills the rest, so that none is narrower
    than `min_width`.
    """
    x = start
    while x < end - 0.01:
        width = get_width()
        if end - x - width < min_width:
            width = end - x
        yield x, width
        x += width


def stone(wall, rim, get_front, rng, colour):
    """
    Adds the front of a stone between corners (x, z), and its bevelled edges. The lower edge is left out, because it
    isn't visible. `get_front` returns the y of the wall's surface for a z.
    """
    x, z = (sum(corner[i] for corner in rim) / 4 for i in (0, 1))
    out, face, back = rng.uniform(0.05, 0.11), [], []
    for a, b in rim:
        share = rng.uniform(0.7, 0.84)
        face.append((x + (a - x) * share, get_front(b) - out, z + (b - z) * (share - 0.04)))
        back.append((x + (a - x) * 0.97, get_front(b) - 0.015, z + (b - z) * 0.95))
    wall.add(back + face, [(4, 5, 6, 7)], colour)
    wall.add(back + face, [(7, 6, 2, 3)], shade(colour, 0.1))
    wall.add(back + face, [(1, 2, 6, 5), (3, 0, 4, 7)], shade(colour, 0.04))


def parapet(seed):
    """Returns a low wall: a row of broad stones with a row of upright ones on top."""
    rng = random.Random(seed)
    wall = Solid()
    for x, width in split_row(-LENGTH / 2, LENGTH / 2, lambda: rng.uniform(0.45, 0.8), 0.35):
        block(wall, (x, -0.1), (x + width, 0.34 + rng.uniform(-0.03, 0.02)), 0.24 + rng.uniform(-0.01, 0.02), rng, sides=False)
    for x, width in split_row(-LENGTH / 2, LENGTH / 2, lambda: rng.uniform(0.28, 0.46), 0.2):
        block(wall, (x, 0.3), (x + width, 0.56 + rng.uniform(-0.07, 0.07)), 0.2 + rng.uniform(-0.02, 0.04), rng, 0.06)
    return wall


def pier(seed):
    """Returns a pillar for the end of a wall: a stack of square stones under a flat one."""
    rng = random.Random(seed)
    pile = Solid()
    heights = (-1.6, -0.85, -0.4, 0.04, 0.42, 0.72, 0.83)
    for low, high, half in zip(heights, heights[1:], (0.42, 0.4, 0.41, 0.37, 0.35, 0.44)):
        turn = rng.uniform(-7, 7)
        pile.put(block(Solid(), (-half, low), (half, high), half, rng, 0.02), turn=turn)
    return pile


def block(wall, low, high, depth, rng, taper=0.03, sides=True):
    """
    Adds a stone without a bottom, between two corners (x, z). `depth` is half its thickness. Stones between two others
    also need no sides, because these are never visible.
    """
    (a, b), (c, d) = low, high
    colour = mix(shade(WARM, rng.uniform(-0.12, 0.24)), LEAF, 0.12 * rng.random())
    slip = rng.uniform(-0.02, 0.02)
    if not sides:
        taper = slip = 0  # there must be no gaps between neighbours
    foot = [(a, -depth, b), (c, -depth, b), (c, depth, b), (a, depth, b)]
    top = [(x + (taper if x == a else -taper) + slip, y * (1 - taper * 3), d + rng.uniform(-0.02, 0.02)) for x, y, _ in foot]
    wall.add(foot + top, [(0, 1, 5, 4), (2, 3, 7, 6)] + [(1, 2, 6, 5), (3, 0, 4, 7)] * sides, colour)
    return wall.add(top, [(0, 1, 2, 3)], shade(colour, 0.16))


def round_slabs(rng, radii, width, variation, edge, gap):
    """
    Generates the outlines of slabs that form rings around a centre, as radii and angles. `width` is the approximate width
    of a slab, `variation` the share of it by which the joints move, and `edge` the approximate length of the straight
    edges in a curve. Between slabs, there is twice the `gap`.
    """
    for inner, outer in zip(radii, radii[1:]):
        count = max(6, round(math.tau * (inner + outer) / 2 / width))
        turn = rng.uniform(0, 1)
        joints = [turn + (i + rng.uniform(-variation, variation)) / count * math.tau for i in range(count)]
        for a, b in zip(joints, [*joints[1:], joints[0] + math.tau]):
            edges = max(2, round((b - a) * outer / edge))
            # The gap as an angle, at the inner and at the outer edge.
            near, far = gap / max(inner, 0.4), gap / outer
            outline = [(outer - gap, a + far + (b - a - 2 * far) * j / edges) for j in range(edges + 1)]
            yield outline + [(inner + gap, b - near - (b - a - 2 * near) * j / edges) for j in range(edges + 1)]


def banner_stone():
    """Returns a standing stone with a band of cloth, moss at its foot, and the sign of a kite."""
    pale = mix(STONE, PARCHMENT, 0.30)

    def paint(p):
        c = mix(shade(pale, -0.16), shade(pale, 0.22), min(1, max(0, p.z / 2.2)))
        return mix(c, mix(LEAF, GOLD, 0.2), 0.75 * smoothstep(0.55, 0.1, p.z))

    stone = Solid().lathe([(0.56, -0.3), (0.52, 0.35), (0.47, 1.15), (0.40, 1.85), (0.27, 2.2), (0.08, 2.36)], 6, paint, turn=math.pi / 6)
    for p in stone.points:
        p.y *= 0.62
        p.x += 0.05 * p.z
    stone.put(Solid().lathe([(0.53, 0.74), (0.515, 0.97)], 6, TERRACOTTA, capped=False, turn=math.pi / 6), (0.045, 0, 0),
              scale=(1, 0.66, 1))

    def on_face(x, z):
        """Returns a point 3 cm in front of the stone. The stone is narrower at the top, and leans to the side."""
        return x + 0.05 * z, -0.62 * (0.565 - 0.073 * z) * 0.866 - 0.03, z

    top, left, right, end, heart, gap = (0, 1.98), (-0.17, 1.74), (0.17, 1.74), (0, 1.36), (0, 1.74), 0.016
    for tip, side in ((top, left), (top, right), (end, left), (end, right)):
        dx, dz = (gap if side is right else -gap), (gap if tip is top else -gap)
        face = [on_face(x + dx, z + dz) for x, z in (heart, side, tip)]
        up = (Vector(face[1]) - Vector(face[0])).cross(Vector(face[2]) - Vector(face[0])).y > 0
        stone.add(face, [(2, 1, 0) if up else (0, 1, 2)], "FFFFFF")
    return stone


def cloths():
    """Generates the ribbons at the banner stone, each with its position and its turn."""
    for seed, length, width, colour, at, turn in ((2, 1.5, 0.27, TERRACOTTA, (0.48, -0.12, 0.88), -8),
                                                 (4, 1.1, 0.22, mix(SKY, MANA, 0.3), (0.48, 0.05, 0.80), 10)):
        yield ribbon(length, width, colour, 0.5, seed=seed, trim=GOLD, depth=0.14, backed=False), at, turn


def ring(radius, colour, seed=0):
    """Returns a round gate of wedge-shaped stones with dark joints. The opening faces along y."""
    rng, gate = random.Random(seed), Solid()
    count = round(radius * 6)
    width = math.tan(math.pi / count)
    for i in range(count):
        # Build each stone above the centre, and then turn it to its position. Its x are shares of the distance from the
        # centre, so that it is wider outside.
        wedge = Solid().box((-0.97 * width, -0.9 + rng.uniform(-0.06, 0.06), radius - 0.05), (0.97 * width, 0.3, 1.2 * radius + 0.3),
                            shade(colour, rng.uniform(0, 0.15)))
        # The sides of the stones are dark. Otherwise the joints would be brighter than stones in the shade.
        wedge.colours[3] = wedge.colours[5] = [rgb(shade(colour, -0.75))] * 4
        wedge.box((0.96 * width, -0.8, radius), (1.04 * width, 0.25, 1.2 * radius + 0.25), shade(colour, -0.4))
        turn = Matrix.Rotation(math.pi / 2 - math.tau * (i + 0.5) / count, 4, "Y")
        wedge.points = [turn @ Vector((p.x * p.z, p.y, p.z)) for p in wedge.points]
        gate.put(wedge)
    return gate


def veil(radius, colour, sides=20):
    """Returns the surface inside a round gate. Its shader shows a tunnel into the rock."""
    rim = [(radius * math.cos(math.tau * i / sides), 0, radius * math.sin(math.tau * i / sides)) for i in range(sides)]
    return Solid().add(rim, [tuple(range(sides))], colour)

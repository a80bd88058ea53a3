"""
The rock of the hollow: one round floor over dark water, in a cavern so wide that no camera gets near its walls, and open towards the
evening. A ring of stone stands free in the south, where one arrives, and one in the north, where one leaves.
"""

import math
import random

from mathutils import Matrix, Vector, noise
from mathutils.bvhtree import BVHTree

from kit.palette import GOLD, INK, MANA, NIGHT, PARCHMENT, TERRACOTTA, mix, rgb
from kit.sheet import Sheet, hull, union
from kit.solid import Solid, shade, step
from signs import SIGNS

ROCK = mix(mix(PARCHMENT, NIGHT, 0.55), MANA, 0.06)
SLAB = mix(mix(PARCHMENT, NIGHT, 0.61), GOLD, 0.03)
JOINT = mix(SLAB, INK, 0.42)
LIT = mix(GOLD, PARCHMENT, 0.5)

CENTRE, RADIUS = Vector((0, 4, 0)), 17.2
# How far from the middle one can walk; way stones stand along that.
FREE = 14.4
# So near to where one walks there is no wall, arch or vault: the camera stands 15 metres away at most.
ROOM = 18
# The middles of both rings, and how wide they are within.
EVENING, EVENING_R = Vector((-4.5, 25.4, 4.6)), 3.5
BACK, BACK_R = Vector((10, -14, 1.5)), 1.8
# The stairs up to the evening: how many, how deep each is, where they begin, and how high they lead.
STAIRS, RISE, FOOT, LOW = 5, 0.85, 18.8, 1.5
# Where the stones end on which the northern ring stands.
END = EVENING.y + 1.6
# How wide the ways to the rings are, to each side.
STAIRS_WIDE, BRIDGE_WIDE = 3.1, 2.3
WATER = -0.6
# How many signs lie in the floor, all around.
WREATH = 14

# Towards the sun, as hollow.scene turns it.
TURN, RISEN = math.radians(-7.1), math.radians(9.2)
SUN = Vector((math.sin(TURN) * math.cos(RISEN), math.cos(TURN) * math.cos(RISEN), math.sin(RISEN)))
# How far the walls are, from west to east and from south to north, and how high the vault is.
WIDE, LONG, HIGH = 41, 45, 31
# The great opening: its middle, half its width, and its height.
MOUTH, MOUTH_R, MOUTH_Z = -5, 27, 16

# What the alpha of the ground's colours says of the sun.
SHADE, BEHIND_BARS, LIGHT = 0.0, 0.5, 1.0


def height(x, y):
    """Where feet go: level ground, and the stairs as a slope."""
    return LOW * min(1, max(0, (y - FOOT) / (STAIRS * RISE)))


def can_stand(x, y):
    if math.hypot(x - CENTRE.x, y - CENTRE.y) < FREE:
        return True
    # Both ways lead into the middles of their rings.
    if BACK.y - 0.4 < y < CENTRE.y and abs(x - BACK.x) < BRIDGE_WIDE - 0.5 - 0.9 * step(BACK.y + 2.5, BACK.y + 1, y):
        return True
    return CENTRE.y < y < EVENING.y + 0.3 and abs(x - EVENING.x) < STAIRS_WIDE - 0.6 - 1.2 * step(EVENING.y - 2.5, EVENING.y - 1, y)


def shadow(points):
    """What something with these corners shades of the ground."""
    return hull([(p - SUN * (p.z / SUN.z)).to_2d() for p in points if p.z > 0])


def slabs():
    """Outlines of the floor's slabs, which are laid in rings."""
    dice = random.Random(3)
    radii = [0, 1.5, 3.1, 4.9, 6.8, 8.9, 11.0, 13.2, 15.4, RADIUS]
    for inner, outer in zip(radii, radii[1:]):
        count = max(6, round(math.tau * (inner + outer) / 2 / 2.6))
        turn = dice.uniform(0, 1)
        edges = [turn + (i + dice.uniform(-0.14, 0.14)) / count * math.tau for i in range(count)]
        for a, b in zip(edges, [*edges[1:], edges[0] + math.tau]):
            bends = max(2, round((b - a) * outer / 1.1))
            near, far = 0.035 / max(inner, 0.4), 0.035 / outer
            rim = [(outer - 0.035, a + far + (b - a - 2 * far) * j / bends) for j in range(bends + 1)]
            rim += [(inner + 0.035, b - near - (b - a - 2 * near) * j / bends) for j in range(bends + 1)]
            yield [CENTRE.to_2d() + Vector((r * math.cos(t), r * math.sin(t))) for r, t in rim]


def bridge():
    """Those on the way to the southern ring, in rows that go on under the others."""
    dice, y = random.Random(6), BACK.y - 1.2
    while y < CENTRE.y - 10:
        far, cut = y + dice.uniform(1.0, 1.5), BACK.x + dice.uniform(-0.8, 0.8)
        for a, b in ((BACK.x - BRIDGE_WIDE, cut - 0.035), (cut + 0.035, BACK.x + BRIDGE_WIDE)):
            yield [Vector(p) for p in ((a, y), (b, y), (b, far - 0.07), (a, far - 0.07))]
        y = far


def inlays():
    """Signs of pale stone in the floor: a wreath of small ones, and before the stairs to the evening a large sun."""
    names = "sun", "kite", "peaks", "bellflower"
    for i in range(WREATH):
        t = math.tau * (i + 0.5) / WREATH
        yield names[i % len(names)], CENTRE.to_2d() + 12.1 * Vector((math.cos(t), math.sin(t))), t - math.pi / 2, 0.72
    yield "sun", Vector((EVENING.x, FOOT - 2.6)), 0, 1.5


def inlaid():
    for name, middle, turned, size in inlays():
        for outline in SIGNS[name]:
            yield [middle + size * (Matrix.Rotation(turned, 2) @ Vector(p)) for p in outline]


def edge():
    """Where the floor ends: as a worn rim, with the way to the southern ring."""
    rim = [CENTRE + (RADIUS + 0.25 + 0.35 * noise.noise(Vector((i * 0.7, 0, 5)))) * Vector((math.cos(t), math.sin(t), 0))
           for i, t in enumerate(math.tau * i / 60 for i in range(60))]
    wide = BRIDGE_WIDE + 0.12
    bridge = [(BACK.x - wide, BACK.y - 1.3), (BACK.x + wide, BACK.y - 1.3), (BACK.x + wide, CENTRE.y - 10), (BACK.x - wide, CENTRE.y - 10)]
    return union([rim, bridge])


def away(spot):
    """From 0 where the evening lies on the floor, in a lane that begins before the stairs, to 1 where the cavern's blue begins."""
    aside, along = spot.x - CENTRE.x - (spot.y - CENTRE.y) * SUN.x / SUN.y, spot.y - FOOT
    return step(6, 21, math.hypot(aside, 0.75 * along))


def twilight(colour):
    """The same stone with less of the evening's red."""
    red, green, blue = rgb(colour)
    return 0.64 * red, 0.85 * green, min(1, 1.1 * blue)


def floor(shades, bars):
    """With the shades of all that stands on it cut out, and those of the bars, which come and go."""
    dice, sheet, shape = random.Random(4), Sheet(), Solid()
    tones = [shade(SLAB, dice.uniform(-0.10, 0.07)) for _ in range(40)]
    for number, outline in enumerate(slabs()):
        sheet.area(number, outline)
    for number, outline in enumerate(bridge(), 1):
        sheet.area(-number, outline)
    lines = edge()
    for kind, outlines in (("floor", lines), ("shade", union(shades)), ("bars", bars), ("inlay", inlaid())):
        for outline in outlines:
            sheet.area(kind, outline)
    flat, triangles = sheet.triangles()
    for face, kinds in triangles:
        if "floor" in kinds:
            middle = sum((flat[i] for i in face), Vector((0, 0))) / 3
            isRound = (middle - CENTRE.to_2d()).length < RADIUS
            slab = next((kind for kind in kinds if isinstance(kind, int) and (kind >= 0) == isRound), None)
            # Whoever is in two of their borders is in a hole.
            light = SHADE if kinds.count("shade") % 2 else BEHIND_BARS if "bars" in kinds else LIGHT
            # The nearer to the evening, the brighter it lies there.
            gold = 0.75 * step(2, 20, middle.y)
            colour = JOINT if slab is None else mix(tones[slab % 40], LIT, gold)
            if "inlay" in kinds:
                colour = mix(colour, PARCHMENT, 0.34 if slab is not None else 0.1)
            shape.add([(*flat[i], 0) for i in face], [(0, 1, 2)], colour)
            shape.colours[-1] = [(*mix(colour, twilight(colour), away(flat[i])), light) for i in face]
    for line in lines:
        for a, b in zip(line, [*line[1:], line[0]]):
            shape.add([(*a, WATER - 0.2), (*b, WATER - 0.2), (*b, 0), (*a, 0)], [(0, 1, 2, 3)], shade(SLAB, dice.uniform(-0.35, -0.2)))
    return shape


def stairs():
    """
    Broad steps, and the stones on which the northern ring stands. They rise a little on their way, as horses like them, so that feet
    that go straight from edge to edge neither float nor sink in.
    """
    dice, shape = random.Random(9), Solid()
    lip, worn = 0.1, mix(SLAB, PARCHMENT, 0.36)
    low, high = EVENING.x - STAIRS_WIDE, EVENING.x + STAIRS_WIDE
    for i in range(STAIRS):
        near = FOOT + i * RISE
        rim, far = near + 0.17, near + RISE if i < STAIRS - 1 else END
        front, back = LOW * i / STAIRS, LOW * (i + 1) / STAIRS - lip
        level = front + (back - front) * 0.17 / RISE
        cuts = [low, *(EVENING.x + STAIRS_WIDE * (side + dice.uniform(-0.2, 0.2)) for side in (-0.5, 0.1, 0.6)), high]
        for a, b in zip(cuts, cuts[1:]):
            shape.add([(a, near, front), (b, near, front), (b, rim, level), (a, rim, level)], [(0, 1, 2, 3)], shade(worn, dice.uniform(-0.06, 0.04)))
            shape.add([(a, rim, level), (b, rim, level), (b, far, back), (a, far, back)], [(0, 1, 2, 3)], shade(SLAB, dice.uniform(-0.1, 0.08)))
        shape.add([(low, near, front - lip - 0.1), (high, near, front - lip - 0.1), (high, near, front), (low, near, front)], [(0, 1, 2, 3)], shade(SLAB, -0.22))
    for a, b in ((low - 0.6, low), (high, high + 0.6)):
        ends = [(y, z + 0.3) for y, z in ((FOOT - 0.4, 0), (FOOT, 0.05), (FOOT + STAIRS * RISE, LOW), (END, LOW))]
        for (y, z), (far, up) in zip(ends, ends[1:]):
            shape.add([(a, y, z), (b, y, z), (b, far, up), (a, far, up)], [(0, 1, 2, 3)], shade(SLAB, 0.1))
            shape.add([(a, y, WATER), (a, far, WATER), (a, far, up), (a, y, z)], [(3, 2, 1, 0)], shade(SLAB, -0.2))
            shape.add([(b, y, WATER), (b, far, WATER), (b, far, up), (b, y, z)], [(0, 1, 2, 3)], shade(SLAB, -0.2))
        y, z = ends[0]
        shape.add([(a, y, -0.2), (b, y, -0.2), (b, y, z), (a, y, z)], [(0, 1, 2, 3)], shade(SLAB, -0.1))
    return shape.add([(high + 0.6, END, WATER), (low - 0.6, END, WATER), (low - 0.6, END, LOW + 0.3), (high + 0.6, END, LOW + 0.3)], [(0, 1, 2, 3)], shade(SLAB, -0.3))


def walls():
    """A skin of large facets all around, up to the vault: it leaves out the great opening."""
    dice, shape, grid = random.Random(8), Solid(), []
    turns = [*range(0, 30, 10), *range(30, 150, 5), *range(150, 361, 10)]
    for turn in turns:
        t = math.radians(turn)
        x, y = WIDE * math.cos(t), LONG * math.sin(t)
        open_z = MOUTH_Z * math.sqrt(max(0, 1 - ((x - MOUTH) / MOUTH_R) ** 2)) if y > 0 else 0
        low = math.asin(open_z / HIGH) if open_z else -0.06
        column = []
        for j in range(9):
            up = low + (math.pi / 2 - low) * (j / 8) ** 0.9
            p = Vector((x, y, 0)) * math.cos(up) ** 0.5
            p.z = HIGH * math.sin(up)
            # It bulges outwards only.
            rough = 1 + 0.14 * max(0, 0.4 + noise.noise(Vector((math.cos(t) * 4, math.sin(t) * 4, j * 1.1))))
            column.append(CENTRE + p * (rough if 0 < j < 8 else 1))
        grid.append(column)
    for left, right in zip(grid, grid[1:]):
        for j in range(8):
            a, b, c, d = left[j], right[j], right[j + 1], left[j + 1]
            for face in ((a, b, c), (a, c, d)) if dice.random() < 0.5 else ((a, b, d), (b, c, d)):
                shape.add(face, [(2, 1, 0)], shade(ROCK, dice.uniform(-0.25, 0.14)))
        # The edge of the opening, as thick as the mountain.
        if left[0].z > 0 or right[0].z > 0:
            away = [p + Vector((p.x * 0.06, 7, 1.0)) for p in (left[0], right[0])]
            shape.add([left[0], right[0], away[1], away[0]], [(0, 1, 2), (0, 2, 3)], mix(shade(ROCK, dice.uniform(-0.1, 0.1)), GOLD, 0.25))
    return shape


def columns():
    """What has grown together between water and vault, and what hangs from there."""
    dice, shape = random.Random(12), Solid()
    for turn in (-17, 5, 27, 149, 173, 199, 226, 252):
        t, thick, sides = math.radians(turn), dice.uniform(1.6, 2.6), 7
        x, y = 0.95 * WIDE * math.cos(t), 0.95 * LONG * math.sin(t)
        rings = [(thick * wide * dice.uniform(0.85, 1.15), z) for wide, z in ((1.9, -1), (1.3, 1.5), (0.9, 6), (0.75, 11), (1.0, 16), (1.7, 20), (3.2, 25))]
        shape.put(Solid().lathe(rings, sides, lambda p: shade(ROCK, 0.25 - 0.02 * p.z), turn=dice.uniform(0, 1), capped=False), CENTRE + Vector((x, y, 0)))
    for number in range(46):
        t, far = math.tau * number * 0.618, dice.uniform(0.35, 0.85)
        long, thick = dice.uniform(2.5, 6.5), dice.uniform(0.7, 1.5)
        high = HIGH * math.sqrt(1 - far**4)
        long = min(long, high - 20.5 + 14 * max(0, far - 0.5))
        if long > 1:
            rings = [(0.05, -long), (0.3 * thick, -0.6 * long), (thick, 0), (1.8 * thick, 3)]
            shape.put(Solid().lathe(rings, 5, lambda p: shade(ROCK, -0.25 - 0.05 * p.z), turn=dice.uniform(0, 1), capped=False),
                      CENTRE + Vector((far * WIDE * math.cos(t), far * LONG * math.sin(t), high - 0.6)))
    return shape


def check(rock, walkable):
    """Refuses rock that is nearer to where one walks than the camera may be, or keeps the evening from there."""
    tree = BVHTree.FromPolygons(rock.points, rock.faces)
    for face in walkable.faces:
        a, b, c = (walkable.points[i] for i in face)
        count = math.ceil(max((b - a).length, (c - b).length, (a - c).length))
        for p in (a + (b - a) * (i / count) + (c - a) * (j / count) for i in range(count + 1) for j in range(count + 1 - i)):
            at, _, _, away = tree.find_nearest(p)
            if away < ROOM:
                raise SystemExit(f"The rock at {at} is only {away:.1f} metres from {p}, where one can walk.")
            if tree.ray_cast(p + Vector((0, 0, 1.8)), SUN)[0]:
                raise SystemExit(f"The rock keeps the evening from {p}, where one can walk.")


def dusk(shape):
    """Gives it the colours that it has in the evening and its twilight, for far rock gets no other light."""
    sky, sun = rgb("5773AD"), rgb(mix(GOLD, PARCHMENT, 0.3))
    for number, face in enumerate(shape.faces):
        a, b, c = (shape.points[i] for i in face[:3])
        normal, middle = (b - a).cross(c - a).normalized(), (a + b + c) / 3
        near = step(60, 8, (middle - Vector((MOUTH, CENTRE.y + LONG, 6))).length)
        light = 0.5 * near * max(0, normal.dot(SUN) + 0.35) + 0.06 * near
        # On the other side some of it lies along the water.
        lights = [light + 0.5 * max(0, normal.dot(SUN)) * step(13, 1, shape.points[i].z) for i in face]
        up = (0.92 + 0.06 * normal.z, 0.90 + 0.12 * normal.z, 0.92 + 0.18 * normal.z)
        shape.colours[number] = [tuple(min(1, value * (s * u + w * light)) for value, s, u, w in zip(colour[:3], sky, up, sun)) + (1.0,)
                                 for colour, light in zip(shape.colours[number], lights)]
    return shape


def water():
    """Still and dark, with the evening on it where one looks towards that."""
    dice, shape = random.Random(14), Solid()
    deep, far, gold = mix(NIGHT, INK, 0.25), mix(NIGHT, MANA, 0.3), mix(mix(GOLD, TERRACOTTA, 0.35), PARCHMENT, 0.45)
    rings, sides = [13, 18, 22, 27, 33, 40, 48, 60], 48

    def point(ring, side):
        t = math.tau * (side + 0.5 * (ring % 2)) / sides
        return CENTRE + Vector((rings[ring] * math.cos(t) * 0.94, rings[ring] * math.sin(t), WATER))

    for ring in range(len(rings) - 1):
        for side in range(sides):
            a, b, c, d = point(ring, side), point(ring + 1, side), point(ring + 1, side + 1), point(ring, side + 1)
            for face in (((a, b, c), (a, c, d)) if ring % 2 else ((a, b, d), (b, c, d))):
                middle = sum(face, Vector()) / 3
                if middle.y > CENTRE.y + LONG + 4:
                    continue
                tone, corners = mix(deep, far, step(18, 50, (middle - CENTRE).length) * dice.uniform(0.5, 1)), []
                for p in face:
                    glow = 0.6 * step(1, 0, abs(p.x - (p.y - CENTRE.y) * SUN.x / SUN.y) / (3 + 0.16 * max(0, p.y))) * step(24, 50, p.y)
                    corners.append((*mix(tone, gold, glow), 1.0 - glow))
                shape.add(face, [(0, 1, 2)], tone)
                shape.colours[-1] = corners
    return shape

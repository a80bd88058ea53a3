"""
The rock of the hollow: a round floor above dark water, in a very large cavern with an opening towards the evening sun.
Players arrive through a stone ring in the south and leave through another one in the north.
"""

import math
import random

from mathutils import Matrix, Vector, noise
from mathutils.bvhtree import BVHTree

from kit.palette import GOLD, INK, MANA, NIGHT, PARCHMENT, TERRACOTTA, mix, rgb
from kit.sheet import Sheet, hull, union
from kit.solid import Solid, shade, smoothstep
from kit.stonework import round_slabs
from signs import SIGNS

ROCK = mix(mix(PARCHMENT, NIGHT, 0.55), MANA, 0.06)
SLAB = mix(mix(PARCHMENT, NIGHT, 0.61), GOLD, 0.03)
JOINT = mix(SLAB, INK, 0.42)
LIT = mix(GOLD, PARCHMENT, 0.5)

CENTRE, RADIUS = Vector((0, 4, 0)), 17.2
# Players can walk up to this distance from the centre. The standing stones are further away.
FREE = 14.4
# Walls, arches and the vault must be at least this far from places where players can walk, because the camera is up to
# 15 metres away from the hero.
ROOM = 18
# The centres and inner radii of both rings.
EVENING, EVENING_R = Vector((-4.5, 25.4, 4.6)), 3.5
BACK, BACK_R = Vector((10, -14, 1.5)), 1.8
# The stairs to the northern ring: the number of steps, the depth of each, the y at which they begin, and the height at
# their top.
STAIRS, RISE, FOOT, LOW = 5, 0.85, 18.8, 1.5
# The y at which the stones below the northern ring end.
END = EVENING.y + 1.6
# Half the width of the stairs, and of the bridge to the southern ring.
STAIRS_WIDE, BRIDGE_WIDE = 3.1, 2.3
WATER = -0.6
# The number of signs in a circle on the floor.
WREATH = 14

# The direction towards the sun, which must be the same as in hollow.scene.
TURN, RISEN = math.radians(-7.1), math.radians(9.2)
SUN = Vector((math.sin(TURN) * math.cos(RISEN), math.cos(TURN) * math.cos(RISEN), math.sin(RISEN)))
# The distance of the walls from the centre, in x and y, and the height of the vault.
WIDE, LONG, HIGH = 41, 45, 31
# The large opening: the x of its centre, half its width, and its height.
MOUTH, MOUTH_R, MOUTH_Z = -5, 27, 16

# The alpha of the ground's vertex colours, which says how much of the evening sun reaches a point.
SHADE, BEHIND_BARS, LIGHT = 0.0, 0.5, 1.0


def height(x, y):
    """Returns the height on which characters walk. The stairs count as a slope."""
    return LOW * min(1, max(0, (y - FOOT) / (STAIRS * RISE)))


def can_stand(x, y):
    """Returns whether characters can stand at a position."""
    if math.hypot(x - CENTRE.x, y - CENTRE.y) < FREE:
        return True
    # Both paths lead to the centres of their rings.
    if BACK.y - 0.4 < y < CENTRE.y and abs(x - BACK.x) < BRIDGE_WIDE - 0.5 - 0.9 * smoothstep(BACK.y + 2.5, BACK.y + 1, y):
        return True
    return CENTRE.y < y < EVENING.y + 0.3 and abs(x - EVENING.x) < STAIRS_WIDE - 0.6 - 1.2 * smoothstep(EVENING.y - 2.5, EVENING.y - 1, y)


def shadow(points):
    """Returns the outline of the shadow that an object with these corners casts on the floor."""
    return hull([(p - SUN * (p.z / SUN.z)).to_2d() for p in points if p.z > 0])


def slabs():
    """Generates the outlines of the floor's slabs, which form rings."""
    radii = [0, 1.5, 3.1, 4.9, 6.8, 8.9, 11.0, 13.2, 15.4, RADIUS]
    for outline in round_slabs(random.Random(3), radii, width=2.6, variation=0.14, edge=1.1, gap=0.035):
        yield [CENTRE.to_2d() + Vector((r * math.cos(t), r * math.sin(t))) for r, t in outline]


def bridge():
    """
    Generates the outlines of the slabs on the bridge to the southern ring. Their rows continue below the slabs of the
    round floor.
    """
    rng, y = random.Random(6), BACK.y - 1.2
    while y < CENTRE.y - 10:
        far, cut = y + rng.uniform(1.0, 1.5), BACK.x + rng.uniform(-0.8, 0.8)
        for a, b in ((BACK.x - BRIDGE_WIDE, cut - 0.035), (cut + 0.035, BACK.x + BRIDGE_WIDE)):
            yield [Vector(p) for p in ((a, y), (b, y), (b, far - 0.07), (a, far - 0.07))]
        y = far


def inlays():
    """
    Generates the signs in the floor, as name, position, angle and size: a circle of small ones, and a large sun in
    front of the stairs.
    """
    names = "sun", "kite", "peaks", "bellflower"
    for i in range(WREATH):
        t = math.tau * (i + 0.5) / WREATH
        yield names[i % len(names)], CENTRE.to_2d() + 12.1 * Vector((math.cos(t), math.sin(t))), t - math.pi / 2, 0.72
    yield "sun", Vector((EVENING.x, FOOT - 2.6)), 0, 1.5


def inlay_outlines():
    """Generates the outlines of these signs on the floor."""
    for name, middle, turned, size in inlays():
        for outline in SIGNS[name]:
            yield [middle + size * (Matrix.Rotation(turned, 2) @ Vector(p)) for p in outline]


def edge():
    """Returns the outline of the floor and the bridge, with an irregular edge."""
    rim = [CENTRE + (RADIUS + 0.25 + 0.35 * noise.noise(Vector((i * 0.7, 0, 5)))) * Vector((math.cos(t), math.sin(t), 0))
           for i, t in enumerate(math.tau * i / 60 for i in range(60))]
    half_width = BRIDGE_WIDE + 0.12
    west, east, south, north = BACK.x - half_width, BACK.x + half_width, BACK.y - 1.3, CENTRE.y - 10
    return union([rim, [(west, south), (east, south), (east, north), (west, north)]])


def get_blueness(position):
    """
    Returns 0 in the lane of evening light in front of the stairs, and 1 where the floor only has the blue light of the
    cavern.
    """
    aside, along = position.x - CENTRE.x - (position.y - CENTRE.y) * SUN.x / SUN.y, position.y - FOOT
    return smoothstep(6, 21, math.hypot(aside, 0.75 * along))


def twilight(colour):
    """Returns a colour as it looks without the reddish light of the evening."""
    red, green, blue = rgb(colour)
    return 0.64 * red, 0.85 * green, min(1, 1.1 * blue)


def floor(shades, bars):
    """
    Returns the floor. `shades` contains the outlines of all permanent shadows, and `bars` the shadows of the bars,
    which only exist during a fight.
    """
    rng, sheet, shape = random.Random(4), Sheet(), Solid()
    tones = [shade(SLAB, rng.uniform(-0.10, 0.07)) for _ in range(40)]
    for number, outline in enumerate(slabs()):
        sheet.area(number, outline)
    for number, outline in enumerate(bridge(), 1):
        sheet.area(-number, outline)
    lines = edge()
    for kind, outlines in (("floor", lines), ("shade", union(shades)), ("bars", bars), ("inlay", inlay_outlines())):
        for outline in outlines:
            sheet.area(kind, outline)
    flat, triangles = sheet.triangles()
    for face, kinds in triangles:
        if "floor" in kinds:
            middle = sum((flat[i] for i in face), Vector((0, 0))) / 3
            # Slabs of the bridge have negative numbers. They are hidden below the round floor.
            is_round = (middle - CENTRE.to_2d()).length < RADIUS
            slab = next((kind for kind in kinds if isinstance(kind, int) and (kind >= 0) == is_round), None)
            # A point inside two of the outlines is in a hole of the shadow.
            light = SHADE if kinds.count("shade") % 2 else BEHIND_BARS if "bars" in kinds else LIGHT
            # The floor is brighter near the evening light.
            gold = 0.75 * smoothstep(2, 20, middle.y)
            colour = JOINT if slab is None else mix(tones[slab % 40], LIT, gold)
            if "inlay" in kinds:
                colour = mix(colour, PARCHMENT, 0.34 if slab is not None else 0.1)
            shape.add([(*flat[i], 0) for i in face], [(0, 1, 2)], colour)
            shape.colours[-1] = [(*mix(colour, twilight(colour), get_blueness(flat[i])), light) for i in face]
    for line in lines:
        for a, b in zip(line, [*line[1:], line[0]]):
            shape.add([(*a, WATER - 0.2), (*b, WATER - 0.2), (*b, 0), (*a, 0)], [(0, 1, 2, 3)], shade(SLAB, rng.uniform(-0.35, -0.2)))
    return shape


def stairs():
    """
    Returns the stairs and the stones below the northern ring. Each step rises a little towards its back edge.
    Characters move in a straight line from edge to edge, so their feet neither float nor sink in.
    """
    rng, shape = random.Random(9), Solid()
    lip, worn = 0.1, mix(SLAB, PARCHMENT, 0.36)
    low, high = EVENING.x - STAIRS_WIDE, EVENING.x + STAIRS_WIDE
    for i in range(STAIRS):
        near = FOOT + i * RISE
        rim, far = near + 0.17, near + RISE if i < STAIRS - 1 else END
        front, back = LOW * i / STAIRS, LOW * (i + 1) / STAIRS - lip
        level = front + (back - front) * 0.17 / RISE
        cuts = [low, *(EVENING.x + STAIRS_WIDE * (side + rng.uniform(-0.2, 0.2)) for side in (-0.5, 0.1, 0.6)), high]
        for a, b in zip(cuts, cuts[1:]):
            shape.add([(a, near, front), (b, near, front), (b, rim, level), (a, rim, level)], [(0, 1, 2, 3)],
                      shade(worn, rng.uniform(-0.06, 0.04)))
            shape.add([(a, rim, level), (b, rim, level), (b, far, back), (a, far, back)], [(0, 1, 2, 3)],
                      shade(SLAB, rng.uniform(-0.1, 0.08)))
        shape.add([(low, near, front - lip - 0.1), (high, near, front - lip - 0.1), (high, near, front), (low, near, front)],
                  [(0, 1, 2, 3)], shade(SLAB, -0.22))
    for a, b in ((low - 0.6, low), (high, high + 0.6)):
        ends = [(y, z + 0.3) for y, z in ((FOOT - 0.4, 0), (FOOT, 0.05), (FOOT + STAIRS * RISE, LOW), (END, LOW))]
        for (y, z), (far, up) in zip(ends, ends[1:]):
            shape.add([(a, y, z), (b, y, z), (b, far, up), (a, far, up)], [(0, 1, 2, 3)], shade(SLAB, 0.1))
            shape.add([(a, y, WATER), (a, far, WATER), (a, far, up), (a, y, z)], [(3, 2, 1, 0)], shade(SLAB, -0.2))
            shape.add([(b, y, WATER), (b, far, WATER), (b, far, up), (b, y, z)], [(0, 1, 2, 3)], shade(SLAB, -0.2))
        y, z = ends[0]
        shape.add([(a, y, -0.2), (b, y, -0.2), (b, y, z), (a, y, z)], [(0, 1, 2, 3)], shade(SLAB, -0.1))
    return shape.add([(high + 0.6, END, WATER), (low - 0.6, END, WATER), (low - 0.6, END, LOW + 0.3), (high + 0.6, END, LOW + 0.3)],
                     [(0, 1, 2, 3)], shade(SLAB, -0.3))


def walls():
    """Returns the walls and the vault, without the large opening."""
    rng, shape, grid = random.Random(8), Solid(), []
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
            # Move points only outwards, because the walls must not come closer to the floor.
            rough = 1 + 0.14 * max(0, 0.4 + noise.noise(Vector((math.cos(t) * 4, math.sin(t) * 4, j * 1.1))))
            column.append(CENTRE + p * (rough if 0 < j < 8 else 1))
        grid.append(column)
    for left, right in zip(grid, grid[1:]):
        for j in range(8):
            a, b, c, d = left[j], right[j], right[j + 1], left[j + 1]
            for face in ((a, b, c), (a, c, d)) if rng.random() < 0.5 else ((a, b, d), (b, c, d)):
                shape.add(face, [(2, 1, 0)], shade(ROCK, rng.uniform(-0.25, 0.14)))
        # The edge of the opening shows the thickness of the rock.
        if left[0].z > 0 or right[0].z > 0:
            back_edge = [p + Vector((p.x * 0.06, 7, 1.0)) for p in (left[0], right[0])]
            shape.add([left[0], right[0], back_edge[1], back_edge[0]], [(0, 1, 2), (0, 2, 3)],
                      mix(shade(ROCK, rng.uniform(-0.1, 0.1)), GOLD, 0.25))
    return shape


def columns():
    """Returns columns from the water to the vault, and stalactites."""
    rng, shape = random.Random(12), Solid()
    for turn in (-17, 5, 27, 149, 173, 199, 226, 252):
        t, thickness, sides = math.radians(turn), rng.uniform(1.6, 2.6), 7
        x, y = 0.95 * WIDE * math.cos(t), 0.95 * LONG * math.sin(t)
        profile = (1.9, -1), (1.3, 1.5), (0.9, 6), (0.75, 11), (1.0, 16), (1.7, 20), (3.2, 25)
        rings = [(thickness * width * rng.uniform(0.85, 1.15), z) for width, z in profile]
        shape.put(Solid().lathe(rings, sides, lambda p: shade(ROCK, 0.25 - 0.02 * p.z), turn=rng.uniform(0, 1), capped=False),
                  CENTRE + Vector((x, y, 0)))
    for number in range(46):
        t, far = math.tau * number * 0.618, rng.uniform(0.35, 0.85)
        length, thickness = rng.uniform(2.5, 6.5), rng.uniform(0.7, 1.5)
        vault = HIGH * math.sqrt(1 - far**4)
        # Stalactites end at least 20.5 metres above the floor. Near the walls, they can reach lower.
        length = min(length, vault - 20.5 + 14 * max(0, far - 0.5))
        if length > 1:
            rings = [(0.05, -length), (0.3 * thickness, -0.6 * length), (thickness, 0), (1.8 * thickness, 3)]
            shape.put(Solid().lathe(rings, 5, lambda p: shade(ROCK, -0.25 - 0.05 * p.z), turn=rng.uniform(0, 1), capped=False),
                      CENTRE + Vector((far * WIDE * math.cos(t), far * LONG * math.sin(t), vault - 0.6)))
    return shape


def check(rock, walkable):
    """
    Ends the script with an error if the rock is too close to a place where players can walk, or if it blocks the
    evening sun there.
    """
    tree = BVHTree.FromPolygons(rock.points, rock.faces)
    for face in walkable.faces:
        a, b, c = (walkable.points[i] for i in face)
        count = math.ceil(max((b - a).length, (c - b).length, (a - c).length))
        for p in (a + (b - a) * (i / count) + (c - a) * (j / count) for i in range(count + 1) for j in range(count + 1 - i)):
            nearest, _, _, distance = tree.find_nearest(p)
            if distance < ROOM:
                raise SystemExit(f"The rock at {nearest} is only {distance:.1f} metres away from {p}, where players can walk.")
            if tree.ray_cast(p + Vector((0, 0, 1.8)), SUN)[0]:
                raise SystemExit(f"The rock blocks the evening sun at {p}, where players can walk.")


def apply_evening_light(shape):
    """Applies the light of the evening to the colours of distant rock, because the game doesn't light it."""
    sky, sun = rgb("5773AD"), rgb(mix(GOLD, PARCHMENT, 0.3))
    for number, face in enumerate(shape.faces):
        a, b, c = (shape.points[i] for i in face[:3])
        normal, middle = (b - a).cross(c - a).normalized(), (a + b + c) / 3
        near_opening = smoothstep(60, 8, (middle - Vector((MOUTH, CENTRE.y + LONG, 6))).length)
        sunlight = 0.5 * near_opening * max(0, normal.dot(SUN) + 0.35) + 0.06 * near_opening
        # Faces that point up get more light from the sky, above all blue light.
        sky_shares = (0.92 + 0.06 * normal.z, 0.90 + 0.12 * normal.z, 0.92 + 0.18 * normal.z)
        corners = []
        for i, colour in zip(face, shape.colours[number]):
            # Corners near the water get some additional sunlight.
            sun_share = sunlight + 0.5 * max(0, normal.dot(SUN)) * smoothstep(13, 1, shape.points[i].z)
            lit = (min(1, value * (sky_value * sky_share + sun_value * sun_share))
                   for value, sky_value, sky_share, sun_value in zip(colour[:3], sky, sky_shares, sun))
            corners.append((*lit, 1.0))
        shape.colours[number] = corners
    return shape


def water():
    """Returns the dark water. It reflects the evening light in the direction of the sun."""
    rng, shape = random.Random(14), Solid()
    near_colour, far_colour, gold = mix(NIGHT, INK, 0.25), mix(NIGHT, MANA, 0.3), mix(mix(GOLD, TERRACOTTA, 0.35), PARCHMENT, 0.45)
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
                tone, corners = mix(near_colour, far_colour, smoothstep(18, 50, (middle - CENTRE).length) * rng.uniform(0.5, 1)), []
                for p in face:
                    # The reflection of the sun is a lane that becomes wider and brighter towards the opening.
                    from_lane = abs(p.x - (p.y - CENTRE.y) * SUN.x / SUN.y) / (3 + 0.16 * max(0, p.y))
                    glow = 0.6 * smoothstep(1, 0, from_lane) * smoothstep(24, 50, p.y)
                    corners.append((*mix(tone, gold, glow), 1.0 - glow))
                shape.add(face, [(0, 1, 2)], tone)
                shape.colours[-1] = corners
    return shape

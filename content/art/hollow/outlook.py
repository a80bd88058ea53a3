"""
What is seen through the gates that lead out of the hollow, and the gates themselves: a short passage under hewn stones, the path
that leads on over the valley's grass between larches, and the sun low over clouds and mountains. Nothing of it is lit; what is near comes first, so that
the rest is drawn only where it shows.
"""

import math
import random
from dataclasses import dataclass

from mathutils import Vector

from cavern import EVENING, EVENING_R, LOW, ROCK, SLAB, inward
from kit.palette import GOLD, LEAF, MANA, NIGHT, PARCHMENT, SKY, TERRACOTTA, mix
from kit.scenery import BARK
from kit.solid import Solid, shade, step

GROUND = LOW - EVENING.z
FRONT, BACK = -0.95, 2.1  # where the passage begins and ends
SUN = Vector((2.3, 0, 2.2))


@dataclass
class Hour:
    """The colours of one."""

    light: tuple  # of all that the sun reaches
    sky: tuple  # from the horizon up
    clouds: tuple  # below and above
    peaks: tuple  # away from the sun and towards it
    grass: tuple  # near and far


EVENING_HOUR = Hour(
    light=mix(GOLD, PARCHMENT, 0.6),
    sky=(mix(GOLD, PARCHMENT, 0.82), mix(mix(GOLD, TERRACOTTA, 0.3), PARCHMENT, 0.35), mix(mix(SKY, PARCHMENT, 0.35), TERRACOTTA, 0.16)),
    clouds=(mix(NIGHT, PARCHMENT, 0.72), mix(GOLD, PARCHMENT, 0.88)),
    peaks=(mix(NIGHT, SKY, 0.3), mix(NIGHT, PARCHMENT, 0.5)),
    grass=(mix(LEAF, NIGHT, 0.15), mix(LEAF, GOLD, 0.5)),
)
MORNING_HOUR = Hour(
    light=mix(SKY, PARCHMENT, 0.75),
    sky=(mix(SKY, PARCHMENT, 0.85), mix(SKY, PARCHMENT, 0.4), mix(SKY, MANA, 0.2)),
    clouds=(mix(SKY, PARCHMENT, 0.6), mix(PARCHMENT, "FFFFFF", 0.4)),
    peaks=(mix(NIGHT, SKY, 0.5), mix(NIGHT, PARCHMENT, 0.7)),
    grass=(mix(LEAF, NIGHT, 0.12), mix(LEAF, GOLD, 0.35)),
)


def passage(hour):
    """Hewn stones around it: dark where they face the cavern, the brighter within the nearer the evening is."""
    dice, shape, sides, count = random.Random(3), Solid(), Solid(), 17

    def at(r, t, y):
        return Vector((r * math.cos(t), y, r * math.sin(t)))

    for i in range(count):
        a, b = (math.tau * (i + k) / count for k in (0.012, 0.988))
        tone, out, high = dice.uniform(-0.06, 0.08), dice.uniform(-0.08, 0.08), EVENING_R + dice.uniform(0.8, 1.05)

        dark = shade(mix(ROCK, TERRACOTTA, 0.1), tone - 0.3)
        edge = mix(dark, hour.light, 0.3)
        near = FRONT + out
        shape.add([at(EVENING_R + 0.14, a, near), at(EVENING_R + 0.14, b, near), at(high, b, near), at(high, a, near)], [(0, 1, 2, 3)], dark)
        shape.add([at(EVENING_R, a, near + 0.14), at(EVENING_R, b, near + 0.14), at(EVENING_R + 0.14, b, near), at(EVENING_R + 0.14, a, near)], [(0, 1, 2, 3)], edge)
        for start, end, from_, to in ((near + 0.14, 0.6, 0.34, 0.6), (0.66, BACK, 0.56, 0.92)):
            lit = [mix(shade(ROCK, tone), hour.light, share) for share in (from_, to)]
            shape.add([at(EVENING_R, a, start), at(EVENING_R, b, start), at(EVENING_R, b, end), at(EVENING_R, a, end)], [(0, 1, 2, 3)],
                      lambda p, lit=lit, start=start: lit[p.y > start + 0.01])
        a, b = (math.tau * (i + k) / count for k in (-0.01, 1.01))
        sides.add([at(high, a, near), at(high, b, near), at(high, b, 0.3), at(high, a, 0.3)], [(0, 1, 2, 3)], shade(dark, -0.15))
    # What shows between them. Thin lines break into dashes from afar, so these differ little from the stones that the light reaches.
    joint, turns = shade(ROCK, -0.2), [math.tau * i / 34 for i in range(35)]
    lit = [mix(joint, hour.light, share) for share in (0.25, 0.7)]
    for a, b in zip(turns, turns[1:]):
        shape.add([at(EVENING_R + 0.05, a, -0.3), at(EVENING_R + 0.05, b, -0.3), at(EVENING_R + 0.05, b, BACK), at(EVENING_R + 0.05, a, BACK)], [(0, 1, 2, 3)],
                  lambda p: lit[p.y > 0])
        shape.add([at(EVENING_R + 0.05, a, -0.7), at(EVENING_R + 0.05, b, -0.7), at(EVENING_R + 0.75, b, -0.7), at(EVENING_R + 0.75, a, -0.7)], [(0, 1, 2, 3)], joint)
    # Their outsides are for whoever looks along the wall.
    return inward(shape, Vector((0, -4, 0))).put(inward(sides, lambda p: 2 * p))


def path(hour):
    """Slabs that lead out of the gate and on over the grass, to the left and down."""
    dice, shape, bed = random.Random(12), Solid(), Solid()
    y = FRONT - 0.1

    def edge(y, side, high=0.05):
        return Vector((-0.05 * max(0, y - 1.5) ** 1.7 + side * (1.9 if y < BACK else 1.25 + 0.1 * math.sin(y * 3)), y, GROUND + high))

    while y < 8:
        far = y + dice.uniform(0.9, 1.4)
        cut = dice.uniform(-0.4, 0.4)
        for a, b in ((-1, cut - 0.02), (cut + 0.02, 1)):
            tone = mix(shade(SLAB, dice.uniform(0.05, 0.2)), hour.light, 0.45 + 0.3 * step(-0.5, 3, y))
            shape.add([edge(y + 0.05, a), edge(y + 0.05, b), edge(far, b), edge(far, a)], [(0, 1, 2, 3)], tone)
        # Grass between them would be a row of dots from afar.
        sand = mix(SLAB, hour.light, 0.35 + 0.3 * step(-0.5, 3, y))
        bed.add([edge(y + 0.05, -0.97, 0.035), edge(y + 0.05, 0.97, 0.035), edge(far + 0.05, 0.97, 0.035), edge(far + 0.05, -0.97, 0.035)], [(0, 1, 2, 3)], sand)
        y = far
    return shape.put(bed)


def ridge(hour):
    """Grass up to the edge of the ridge, with tufts that stand against the light."""
    dice, shape = random.Random(5), Solid()
    green, gold = hour.grass

    def rim(x):
        return 7.3 + 0.5 * math.sin(x * 0.9) + 0.3 * math.sin(x * 2.3 + 1)

    shape.add([(-2.4, FRONT, GROUND + 0.02), (2.4, FRONT, GROUND + 0.02), (2.4, BACK, GROUND + 0.02), (-2.4, BACK, GROUND + 0.02)], [(0, 1, 2, 3)], mix(SLAB, hour.light, 0.3))
    for i in range(-11, 11):
        corners = [(i, BACK - 0.2), (i + 1, BACK - 0.2), (i + 1, 4.2), (i, 4.2)], [(i, 4.2), (i + 1, 4.2), (i + 1, rim(i + 1)), (i, rim(i))]
        for four in corners:
            shape.add([(x, y, GROUND + 0.02) for x, y in four], [(0, 1, 2, 3)], lambda p: mix(green, gold, step(1, 7, p.y)))
    for _ in range(90):
        x = dice.uniform(-9, 9)
        y = dice.uniform(BACK + 0.4, rim(x))
        if abs(x + 0.05 * max(0, y - 1.5) ** 1.7) < 1.5:
            continue
        foot, high, tone = GROUND, dice.uniform(0.25, 0.6), mix(green, gold, dice.uniform(0.1, 0.9))
        for lean in (-0.5, 0.05, 0.6):
            shape.add([(x - 0.06, y, foot), (x + 0.06, y, foot), (x + lean * high, y, foot + high * (1 - 0.3 * abs(lean)))], [(0, 1, 2)], lambda p, f=foot, t=tone: t if p.z > f + 0.05 else green)
    return shape


def larches(hour):
    """On both sides of the path, the sun behind them."""
    shape, sides = Solid(), 7
    for x, y, tall, gold in ((-4.6, 5.6, 4.6, 0.1), (-3.1, 6.6, 3.7, 0.7), (2.6, 5.2, 4.1, 0.15), (3.7, 6.3, 5.2, 0.5), (5.6, 5.5, 4.4, 0)):
        needle = mix(mix(LEAF, NIGHT, 0.38), GOLD, 0.5 * gold)
        shape.add([(x - 0.09, y, GROUND), (x + 0.09, y, GROUND), (x, y, GROUND + tall / 2)], [(0, 1, 2)], BARK)
        for tier in range(4):
            low, high = (GROUND + tall * part for part in (0.14 + 0.2 * tier, 0.46 + 0.18 * tier))
            r = tall * (0.2 - 0.042 * tier)
            hem = [Vector((x + r * (1 if k % 2 else 0.8) * math.cos(a), y + r * math.sin(a), low + 0.1 * (k % 2)))
                   for k, a in enumerate(math.pi + math.pi * i / sides for i in range(sides + 1))]
            for i, (a, b) in enumerate(zip(hem, hem[1:])):
                shape.add([a, b, Vector((x, y, high))], [(0, 1, 2)], mix(needle, hour.light, 0.06 + 0.3 * step(0.45 * sides, sides, i)))
    return shape


def mountains(hour, seed, y, high, low, share, wide):
    """A range of them: each peak has a side towards the sun, one away from it, and snow."""
    dice, shape = random.Random(seed), Solid()
    dark, light = mix(hour.peaks[0], hour.light, share), mix(hour.peaks[1], hour.light, share + 0.1)
    foot, x, saddle = low - 4, -15, low + 0.3 * high
    while x < 15:
        span, top = wide * dice.uniform(0.8, 1.3), low + high * dice.uniform(0.6, 1)
        peak, ridge, end = Vector((x + span * dice.uniform(0.35, 0.6), y, top)), x + span * dice.uniform(0.3, 0.75), low + high * dice.uniform(0.15, 0.42)
        left, right = Vector((x, y, saddle)), Vector((x + span, y, end))
        snow = [peak.lerp(p, share) for p, share in ((left, 0.3), (Vector((ridge, y, low)), 0.42), (right, 0.3))]
        shape.add([peak, snow[0], peak.lerp(snow[1], 0.6), snow[1]], [(0, 1, 2), (0, 2, 3)], mix(dark, PARCHMENT, 0.5))
        shape.add([peak, snow[1], peak.lerp(snow[1], 0.65).lerp(snow[2], 0.5), snow[2]], [(0, 1, 2), (0, 2, 3)], mix(light, "FFFBEA", 0.6))
        for corners, colour in (([left, Vector((x, y, foot)), Vector((ridge, y, foot)), peak], dark), ([peak, Vector((ridge, y, foot)), Vector((x + span, y, foot)), right], light)):
            shape.add([p + Vector((0, 0.05, 0)) for p in corners], [(0, 1, 2, 3)], lambda p, c=colour: mix(c, hour.light, 0.0 if p.z > foot else 0.85))
        x, saddle = x + span, end
    return shape


def clouds(hour):
    dice, shape = random.Random(9), Solid()
    for i in range(26):
        x, y = -13 + i + dice.uniform(-0.5, 0.5), dice.uniform(8.4, 9.8)
        size = dice.uniform(0.8, 1.5)
        shape.put(Solid().ball(size, lambda p, s=size: mix(*hour.clouds, step(-0.2, 0.7, p.z / s)), 1, squash=0.55),
                  (x, y, -2.4 + dice.uniform(-0.3, 0.3)))
    return shape


def sky(hour):
    """Half around the gate, the brighter the nearer to the sun, and the sun itself."""
    shape, far = Solid(), 12.5
    low, middle, high = hour.sky

    def colour(p):
        air = mix(low, middle, step(0, 5, p.z))
        air = mix(air, high, step(4, 10, p.z))
        return mix(air, "FFF6DC", 0.8 * step(5, 0.5, (p - Vector((SUN.x, p.y, SUN.z))).length))

    rows = [-8, -2, 0, 1, 2, 3, 4, 5.5, 7.5, 12]
    turns = [math.radians(a) for a in (-85, -60, -42, -28, -18, -10, -3, 4, 11, 18, 26, 36, 50, 66, 85)]
    points = [[Vector((far * math.sin(t), 0.5 + far * math.cos(t), z)) for z in rows] for t in turns]
    sun = [Vector((SUN.x + 0.95 * math.cos(a), 12.1, SUN.z + 0.95 * math.sin(a))) for a in (math.tau * i / 18 for i in range(18))]
    shape.add(sun, [tuple(range(18))], "FFFBEA")
    for left, right in zip(points, points[1:]):
        for i in range(len(rows) - 1):
            shape.add([left[i], right[i], right[i + 1], left[i + 1]], [(0, 1, 2, 3)], colour)
    return shape


def outlook(hour):
    """Around the gate's middle, seen from -y."""
    shape = passage(hour)
    for part in (
        path(hour), ridge(hour), larches(hour), clouds(hour),
        mountains(hour, 1, 10.4, 2.0, -1.9, 0.25, 2.6), mountains(hour, 6, 11.2, 3.4, -1.6, 0.6, 4.2), sky(hour),
    ):
        shape.put(part)
    return shape

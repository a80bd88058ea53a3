"""
The view through the large opening of the hollow: the low sun over clouds and mountains. The game doesn't light these
objects.
"""

import math
import random

from mathutils import Vector

from cavern import CENTRE, LONG, SUN, WATER
from kit.palette import GOLD, NIGHT, PARCHMENT, SKY, TERRACOTTA, mix
from kit.solid import Solid, smoothstep

LIGHT = mix(GOLD, PARCHMENT, 0.6)
# The colours of the sky, from the horizon upwards.
AIR = mix(GOLD, PARCHMENT, 0.72), mix(mix(GOLD, TERRACOTTA, 0.35), PARCHMENT, 0.25), mix(mix(SKY, NIGHT, 0.45), TERRACOTTA, 0.12)
DARK, BRIGHT = mix(NIGHT, SKY, 0.3), mix(NIGHT, PARCHMENT, 0.5)
FAR = 104
# The visible sun is a little lower than the direction of its light, so that it can be seen through the northern ring.
DISC = Vector((SUN.x / SUN.y * FAR, FAR, 15))


def sky():
    """Returns the northern half of the sky, which is brighter near the sun, and the sun itself."""
    shape, (low, middle, high) = Solid(), AIR

    def colour(p):
        air = mix(mix(low, middle, smoothstep(2, 24, p.z)), high, smoothstep(18, 48, p.z))
        return mix(air, "FFF6DC", 0.8 * smoothstep(34, 4, (p - Vector((DISC.x, p.y, DISC.z))).length))

    shape.add([DISC + Vector((6.2 * math.cos(a), -3, 6.2 * math.sin(a))) for a in (math.tau * i / 24 for i in range(24))],
              [tuple(range(24))], "FFFBEA")
    rows = [-30, -4, 4, 10, 16, 23, 32, 44, 70]
    turns = [math.radians(a) for a in (-88, -66, -48, -34, -24, -16, -9, -3, 4, 12, 24, 40, 62, 88)]
    points = [[Vector((FAR * math.sin(t), FAR * math.cos(t), z)) for z in rows] for t in turns]
    for left, right in zip(points, points[1:]):
        for i in range(len(rows) - 1):
            shape.add([left[i], right[i], right[i + 1], left[i + 1]], [(0, 1, 2, 3)], colour)
    return shape


def mountains(seed, y, height, foot, haze, width):
    """
    Returns a mountain range. Each peak has a bright side, a dark side, and snow. `foot` is the z at which the mountains
    begin, and `haze` the share of the sky's light in their colours.
    """
    rng, shape = random.Random(seed), Solid()
    dark, light = mix(DARK, LIGHT, haze), mix(BRIGHT, LIGHT, haze + 0.1)
    x, saddle = -100, foot + 0.3 * height  # the left end of the next peak, and the z of its edge there
    while x < 100:
        span, top = width * rng.uniform(0.8, 1.3), foot + height * rng.uniform(0.6, 1)
        peak = Vector((x + span * rng.uniform(0.35, 0.6), y, top))
        ridge = x + span * rng.uniform(0.3, 0.75)  # where the border between both sides reaches the foot
        end = foot + height * rng.uniform(0.15, 0.42)
        left, right = Vector((x, y, saddle)), Vector((x + span, y, end))
        snow = [peak.lerp(p, share) for p, share in ((left, 0.3), (Vector((ridge, y, foot)), 0.42), (right, 0.3))]
        shape.add([peak, snow[0], peak.lerp(snow[1], 0.6), snow[1]], [(0, 1, 2), (0, 2, 3)], mix(dark, PARCHMENT, 0.5))
        shape.add([peak, snow[1], peak.lerp(snow[1], 0.65).lerp(snow[2], 0.5), snow[2]], [(0, 1, 2), (0, 2, 3)], mix(light, "FFFBEA", 0.6))
        # The mountains are hidden by haze at their feet.
        for corners, colour in (([left, Vector((x, y, foot)), Vector((ridge, y, foot)), peak], dark),
                                ([peak, Vector((ridge, y, foot)), Vector((x + span, y, foot)), right], light)):
            shape.add([p + Vector((0, 0.3, 0)) for p in corners], [(0, 1, 2, 3)], lambda p, c=colour: AIR[0] if p.z == foot else c)
        x, saddle = x + span, end
    return shape


def clouds():
    """Returns clouds below the edge of the cavern."""
    rng, shape = random.Random(9), Solid()
    low, high, edge = mix(NIGHT, PARCHMENT, 0.66), mix(GOLD, PARCHMENT, 0.88), CENTRE.y + LONG
    for i in range(34):
        size = rng.uniform(4, 8)
        shape.put(Solid().ball(size, lambda p, s=size: mix(low, high, smoothstep(-0.2, 0.7, p.z / s)), 1, squash=0.5),
                  (-85 + 5 * i + rng.uniform(-3, 3), rng.uniform(edge + 14, 86), WATER - 4 + rng.uniform(-1.5, 1.5)))
    return shape


def outlook():
    """
    Returns everything in one mesh. Near objects come first, so that hidden parts of the others don't have to be drawn.
    """
    shape = clouds()
    for part in (mountains(1, 88, 11, -3, 0.3, 20), mountains(6, 96, 19, -2, 0.55, 32), sky()):
        shape.put(part)
    # There is no fog in front of these objects, so the alpha is 0.
    shape.colours = [[(*colour[:3], 0.0) for colour in corners] for corners in shape.colours]
    return shape

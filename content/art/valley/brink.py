"""Where the land breaks off into the clouds: its outline, and the rock below, in layers with turf on their ledges."""

import math
import random

from land import PATH_LINE, SPUR_WIDE, SUN, height, rim, spur_end
from mathutils import Vector, noise

from kit.landscape import CLOUD
from kit.palette import GOLD, LEAF, NIGHT, PARCHMENT, mix, rgb
from kit.scenery import STONE, rock
from kit.solid import Solid, step

REACH = 52  # so far to the west and east it can be seen
SEEN, FINE, COARSE = 33, 1.2, 4.0  # metres from corner to corner: fine as far as people come
BROOK = -2.9  # nothing stands out behind its fall
MOSS = mix(mix(LEAF, GOLD, 0.16), NIGHT, 0.16)
# Layers from above: how deep each ends, how far out, how uneven it is, and how far the next one stands out there. The first is turf.
LAYERS = [(0.42, 0.2, 0.0, 0), (2.4, 0.1, 0.35, 0.8), (5.6, 0.3, 0.5, 1.0), (10.5, 0.9, 0.8, 0), (27, 2.6, 0.6, 0)]
BEDS = (0.0, 0.14, 0.05, 0.22, 0.08, 0.17)  # how dark one is beside the next


def _on_spur():
    """The outline of what is left of the road beyond the rim, from west to east."""
    way = [(p, (q - p).normalized()) for p, q in zip(PATH_LINE, PATH_LINE[1:]) if 20 < p.y < 28]
    sides = []
    for side in (-1, 1):
        line = [p + Vector((w.y, -w.x)) * side * SPUR_WIDE for p, w in way]
        sides.append([p for p in line if 0 < p.y - rim(p.x) < spur_end(p.x)][::3])
    low, high = sides[0][-1].x, sides[1][-1].x
    count = max(1, round((high - low) / 0.55))
    end = [Vector((x, rim(x) + spur_end(x))) for x in (low + (high - low) * k / count for k in range(1, count))]
    return [*sides[0], *end, *sides[1][::-1]]


def outline():
    """From west to east, with what is left of the road."""
    spur = _on_spur()
    start, end = spur[0].x - 0.5, max(p.x for p in spur) + 0.5
    line, last = [], None
    for i in range(round(REACH / 0.05) * 2 + 1):
        p = Vector((i * 0.05 - REACH, rim(i * 0.05 - REACH)))
        if start < p.x < end:
            if last is not spur[-1]:
                line += spur
        elif not line or (p - line[-1]).length > (FINE if abs(p.x) < SEEN else COARSE):
            line.append(p)
        last = line[-1]
    return line


def _is_lit(p):
    """Whether the sun gets there, past the land behind."""
    way = Vector((SUN.x, SUN.y)).normalized()
    for k in range(1, 60):
        q = p.to_2d() - way * 0.4 * k
        if q.y < rim(q.x):
            return step(-0.7, 0.7, p.z + 0.4 * k * -SUN.z / math.hypot(SUN.x, SUN.y) - height(*q))
    return 1.0


def crag(turf):
    """The rock. Turf gives the colour of the meadow at a place, and how much of the sun gets there."""
    line, dice = outline(), random.Random(6)
    ways = [(b - a).normalized() for a, b in zip(line, line[1:])]
    out, along = [], [0.0]
    for a, b in zip([ways[0], *ways], [*ways, ways[-1]]):
        aside = (a + b).normalized()
        out.append(Vector((-aside.y, aside.x, 0)))
    for a, b in zip(line, line[1:]):
        along.append(along[-1] + (b - a).length)

    def free(i):
        """The fall has room before the rock."""
        return step(1.2, 3.2, abs(line[i].x - BROOK)) if line[i].y < 16 else 1.0

    def row(deep, far, rough, seed):
        """Great planes fold like a screen; each corner of theirs is a little off."""
        points = []
        for i, p in enumerate(line):
            fold = 2.1 * noise.noise(Vector((along[i] * 0.31, seed * 0.21, 4))) * min(1, deep / 3)
            q = Vector((p.x, p.y, height(p.x, p.y))) + out[i] * free(i) * (far + fold + dice.uniform(-0.35, 0.35) * rough)
            q.z -= deep + (dice.uniform(-1, 1) * rough if deep > 1 else 0.22 * (i % 2))
            points.append(q)
        return points

    top = [Vector((p.x, p.y, height(p.x, p.y))) for p in line]
    rows, ledge = [("turf", top)], 0
    for number, (deep, far, rough, beyond) in enumerate(LAYERS):
        far += ledge
        rows.append(("rock" if number else "turf", row(deep, far, rough, number)))
        if beyond:
            # It stands out only here and there.
            there = [max(0, min(1, 0.35 + 2.4 * noise.noise(Vector((s * 0.13, number * 5, 2))))) * free(i) for i, s in enumerate(along)]
            rows.append(("ledge", [p + out[i] * beyond * there[i] - Vector((0, 0, 0.12 + 0.2 * there[i])) for i, p in enumerate(rows[-1][1])]))
            ledge += 0.4 * beyond
    shape = Solid()
    for number, ((_, high), (kind, low)) in enumerate(zip(rows, rows[1:])):
        for i in range(len(line) - 1):
            a, b, c, d = low[i], high[i], high[i + 1], low[i + 1]
            for face in ((a, b, c), (a, c, d)) if dice.random() < 0.5 else ((a, b, d), (b, c, d)):
                if (face[1] - face[0]).cross(face[2] - face[0]).length < 0.02:
                    continue
                if kind == "ledge" and free(i) == 1 and (d - a).length * (b - a).length > 0.9 and dice.random() < 0.2 and abs(line[i].x) < SEEN:
                    stone = rock(i, dice.uniform(0.3, 0.55), 0)
                    stone.colours = [[(*colour, _is_lit(a + out[i])) for colour in corners] for corners in stone.colours]
                    shape.put(stone, (a + b + c + d) / 4, 70 * i)
                _lay(shape, face, kind, BEDS[(number + round(along[i] / 6.5)) % len(BEDS)] + dice.uniform(-0.08, 0.08), turf)
    return shape


def _lay(shape, face, kind, tone, turf):
    """One facet: dark where it looks down or away, light and mossy where it looks up, and lost in the clouds below."""
    a, b, c = face
    up = (b - a).cross(c - a).normalized()
    stone = mix(mix(STONE, PARCHMENT, 0.1), NIGHT, tone)
    light = up.dot(Vector((0.62, -0.35, 0.7)))
    stone = mix(mix(stone, NIGHT, 0.38 * step(0.35, -0.35, light)), PARCHMENT, 0.3 * step(0.45, 0.9, light))
    if kind == "ledge" and up.z > 0.35:
        stone = mix(stone, MOSS, 0.9)
    colours = []
    for p in face:
        paint, sun = turf(p.x, p.y) if kind == "turf" else (mix(stone, mix(CLOUD, NIGHT, 0.12), 0.8 * step(-7, -23, p.z)), _is_lit(p))
        colours.append((*rgb(paint), sun))
    first = len(shape.points)
    shape.points += face
    shape.faces.append([first, first + 1, first + 2])
    shape.colours.append(colours)

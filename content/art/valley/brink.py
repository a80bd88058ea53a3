"""
The northern edge of the valley, where the land ends above the clouds: its outline, and the layers of rock below it,
with grass on their ledges.
"""

import math
import random

from land import PATH_LINE, SPUR_WIDE, SUN, height, rim, spur_end
from mathutils import Vector, noise

from kit.landscape import CLOUD
from kit.palette import GOLD, LEAF, NIGHT, PARCHMENT, mix, rgb
from kit.scenery import STONE, rock
from kit.solid import Solid, smoothstep

REACH = 52  # the edge is visible up to this x in both directions
SEEN, FINE, COARSE = 33, 1.2, 4.0  # metres between two corners of the outline: FINE up to the x SEEN, COARSE beyond it
BROOK = -2.9  # the x of the brook's waterfall; the rock behind it has no ledges
MOSS = mix(mix(LEAF, GOLD, 0.16), NIGHT, 0.16)
# The layers of rock, from the top: the depth at which the layer ends, how far it sticks out there, how uneven it is,
# and how far the next layer sticks out further. The first layer is grass.
LAYERS = [(0.42, 0.2, 0.0, 0), (2.4, 0.1, 0.35, 0.8), (5.6, 0.3, 0.5, 1.0), (10.5, 0.9, 0.8, 0), (27, 2.6, 0.6, 0)]
BEDS = (0.0, 0.14, 0.05, 0.22, 0.08, 0.17)  # the darkness of neighbouring layers


def _get_spur_outline():
    """Returns the outline of the remaining part of the road beyond the edge, from west to east."""
    road = [(p, (q - p).normalized()) for p, q in zip(PATH_LINE, PATH_LINE[1:]) if 20 < p.y < 28]
    sides = []
    for side in (-1, 1):
        line = [p + Vector((w.y, -w.x)) * side * SPUR_WIDE for p, w in road]
        sides.append([p for p in line if 0 < p.y - rim(p.x) < spur_end(p.x)][::3])
    low, high = sides[0][-1].x, sides[1][-1].x
    count = max(1, round((high - low) / 0.55))
    end = [Vector((x, rim(x) + spur_end(x))) for x in (low + (high - low) * k / count for k in range(1, count))]
    return [*sides[0], *end, *sides[1][::-1]]


def outline():
    """Returns the outline of the edge from west to east, including the remaining part of the road."""
    spur = _get_spur_outline()
    start, end = spur[0].x - 0.5, max(p.x for p in spur) + 0.5
    line, has_spur = [], False
    for i in range(round(REACH / 0.05) * 2 + 1):
        p = Vector((i * 0.05 - REACH, rim(i * 0.05 - REACH)))
        if start < p.x < end:
            if not has_spur:
                line += spur
                has_spur = True
        elif not line or (p - line[-1]).length > (FINE if abs(p.x) < SEEN else COARSE):
            line.append(p)
    return line


def _get_sunlight(p):
    """Returns how much sunlight reaches a point past the land behind it, from 0 to 1."""
    direction = Vector((SUN.x, SUN.y)).normalized()
    for k in range(1, 60):
        q = p.to_2d() - direction * 0.4 * k
        if q.y < rim(q.x):
            return smoothstep(-0.7, 0.7, p.z + 0.4 * k * -SUN.z / math.hypot(SUN.x, SUN.y) - height(*q))
    return 1.0


def crag(turf):
    """
    Returns the rock. `turf` is a function that returns the colour of the meadow at a position, and how much sunlight
    reaches it.
    """
    line, rng = outline(), random.Random(6)
    # For each corner of the outline: the direction away from the land, and the distance from the start of the outline.
    directions = [(b - a).normalized() for a, b in zip(line, line[1:])]
    out, along = [], [0.0]
    for before, after in zip([directions[0], *directions], [*directions, directions[-1]]):
        direction = (before + after).normalized()
        out.append(Vector((-direction.y, direction.x, 0)))
    for a, b in zip(line, line[1:]):
        along.append(along[-1] + (b - a).length)

    def free(i):
        """Returns 0 near the waterfall, where the rock must not stick out, and 1 elsewhere."""
        return smoothstep(1.2, 3.2, abs(line[i].x - BROOK)) if line[i].y < 16 else 1.0

    def row(depth, far, rough, seed):
        """Returns the lower corners of a layer. The rock has large folds, and each corner has a small random offset."""
        points = []
        for i, p in enumerate(line):
            fold = 2.1 * noise.noise(Vector((along[i] * 0.31, seed * 0.21, 4))) * min(1, depth / 3)
            q = Vector((p.x, p.y, height(p.x, p.y))) + out[i] * free(i) * (far + fold + rng.uniform(-0.35, 0.35) * rough)
            q.z -= depth + (rng.uniform(-1, 1) * rough if depth > 1 else 0.22 * (i % 2))
            points.append(q)
        return points

    # The lines between the layers, each with the kind of surface above it.
    top = [Vector((p.x, p.y, height(p.x, p.y))) for p in line]
    rows, ledges = [("turf", top)], 0
    for number, (depth, far, rough, ledge_width) in enumerate(LAYERS):
        edge = row(depth, far + ledges, rough, number)
        rows.append(("rock" if number else "turf", edge))
        if ledge_width:
            # The next layer only sticks out in some places. `share` is 1 where the ledge has its full width.
            ledge = []
            for i, p in enumerate(edge):
                share = max(0, min(1, 0.35 + 2.4 * noise.noise(Vector((along[i] * 0.13, number * 5, 2))))) * free(i)
                ledge.append(p + out[i] * ledge_width * share - Vector((0, 0, 0.12 + 0.2 * share)))
            rows.append(("ledge", ledge))
            ledges += 0.4 * ledge_width
    shape = Solid()
    for number, ((_, high), (kind, low)) in enumerate(zip(rows, rows[1:])):
        for i in range(len(line) - 1):
            a, b, c, d = low[i], high[i], high[i + 1], low[i + 1]
            for face in ((a, b, c), (a, c, d)) if rng.random() < 0.5 else ((a, b, d), (b, c, d)):
                if (face[1] - face[0]).cross(face[2] - face[0]).length < 0.02:
                    continue
                is_large_ledge = kind == "ledge" and free(i) == 1 and (d - a).length * (b - a).length > 0.9
                if is_large_ledge and rng.random() < 0.2 and abs(line[i].x) < SEEN:
                    stone = rock(i, rng.uniform(0.3, 0.55), 0)
                    stone.colours = [[(*colour, _get_sunlight(a + out[i])) for colour in corners] for corners in stone.colours]
                    shape.put(stone, (a + b + c + d) / 4, 70 * i)
                _add_face(shape, face, kind, BEDS[(number + round(along[i] / 6.5)) % len(BEDS)] + rng.uniform(-0.08, 0.08), turf)
    return shape


def _add_face(shape, face, kind, tone, turf):
    """
    Adds a triangle. It is dark if it faces down or away from the sun, and light and mossy if it faces up. Near the
    clouds, it gets their colour.
    """
    a, b, c = face
    up = (b - a).cross(c - a).normalized()
    stone = mix(mix(STONE, PARCHMENT, 0.1), NIGHT, tone)
    light = up.dot(Vector((0.62, -0.35, 0.7)))
    stone = mix(mix(stone, NIGHT, 0.38 * smoothstep(0.35, -0.35, light)), PARCHMENT, 0.3 * smoothstep(0.45, 0.9, light))
    if kind == "ledge" and up.z > 0.35:
        stone = mix(stone, MOSS, 0.9)
    colours = []
    for p in face:
        if kind == "turf":
            colour, sun = turf(p.x, p.y)
        else:
            colour, sun = mix(stone, mix(CLOUD, NIGHT, 0.12), 0.8 * smoothstep(-7, -23, p.z)), _get_sunlight(p)
        colours.append((*rgb(colour), sun))
    first = len(shape.points)
    shape.points += face
    shape.faces.append([first, first + 1, first + 2])
    shape.colours.append(colours)

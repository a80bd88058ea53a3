"""The shape of the valley: a meadow between a ridge in the west and the edge of the land in the north."""

import math

import numpy
from mathutils import Vector, noise

from kit.solid import smoothstep

WATER = -0.42
SUN = Vector((0.76, 0.48, -0.52)).normalized()  # the direction of the sunlight
CELL = 4.0  # the meadow consists of flat triangles in a grid of this size, so that feet and grass are exactly on the ground
WEST, EAST, SOUTH = -33.0, 33.0, -36.0  # the borders of the meadow, where woods begin that players can't enter

# The path from the woods in the south to the meadow, past the standing stone, and over the edge towards the town.
PATH = [
    (13, -60), (9, -47), (4.5, -37), (1.5, -29), (2.5, -22.5), (7.5, -17), (13.2, -12.5), (16.2, -7), (15, -2), (12.2, 1.6), (9.8, 5.2),
    (7.4, 8.9), (4.0, 11.3), (3.2, 13.9), (5.2, 17.2), (7.8, 20.2), (9.6, 24), (10.5, 30), (13, 38), (18, 46),
]
POOL = Vector((-5.6, 8.0))
BROOK = [(-11.6, 11.6), (-9.0, 9.6), (-5.6, 8.3), (-3.2, 10.4), (-2.4, 12.8), (-2.9, 15.5), (-3, 20)]
# The stream on the ridge. It begins between rocks.
STREAM = [(-22.0, 9.7), (-20.4, 10.5), (-18.2, 10.3), (-16.2, 11.2), (-14.8, 11.9), (-13.8, 12.2), (-12.4, 12.2)]
STREAM_DEEP, STREAM_WIDE = 0.16, 0.62  # the depth of the stream, and half its width
# The foot of the ridge from south to north. The ridge begins at the first corner and gets higher towards the north.
FOOT = [
    (-21.0, -25.0), (-17.5, -20.5), (-15.2, -15.5), (-14.2, -10.5), (-14.25, -6.5), (-13.6, -2.5), (-14.2, 1.0), (-12.9, 4.6),
    (-14.3, 8.7), (-12.95, 9.95), (-12.05, 10.5), (-12.5, 13.1), (-11.75, 14.3), (-13.0, 17.4), (-14.9, 23.2), (-19.0, 26.0),
]
TOP = 3.1
# The height of the ridge's edge above the land behind it, for each corner of the foot, as a value for the full height
# of the ridge.
RISE = [0, 0.12, -0.1, 0.2, -0.05, 0.22, -0.1, 0.1, 0.0, 0.22, -0.08, -0.25, 0.5, 0.12, 0.4, 0.2]
CREST = 0.4  # the distance between the foot of the ridge and its upper edge
# Characters can hop over the edge up to this height. The hop begins and ends at these distances before and behind the
# foot.
HOP, BEFORE, BEHIND = 0.6, 0.3, 0.5
# The remaining part of the road to the town: half its width, and its length beyond the edge of the land.
SPUR_WIDE, SPUR_LONG = 1.75, 2.0


def spline(points, pieces=24):
    """Returns a smooth line through points, with a number of pieces between two of them."""
    line = []
    ends = [points[0], *points, points[-1]]
    for i in range(1, len(ends) - 2):
        a, b, c, d = (Vector(p) for p in ends[i - 1 : i + 3])
        for k in range(pieces):
            t = k / pieces
            line.append(
                0.5 * (2 * b + (c - a) * t + (2 * a - 5 * b + 4 * c - d) * t * t + (3 * b - a - 3 * c + d) * t**3)
            )
    return [*line, Vector(points[-1])]


PATH_LINE, BROOK_LINE, STREAM_LINE = spline(PATH), spline(BROOK), spline(STREAM, 6)
_path, _brook, _stream = (numpy.array([tuple(p) for p in line]) for line in (PATH_LINE, BROOK_LINE, STREAM_LINE))


def distance_to(x, y, line):
    return float(numpy.sqrt(((line - (x, y)) ** 2).sum(1).min()))


def from_path(x, y):
    return distance_to(x, y, _path)


def from_brook(x, y):
    return distance_to(x, y, _brook)


def from_stream(x, y):
    return distance_to(x, y, _stream)


def pool(x, y):
    """Returns the distance from the centre of the pool, as a share of the shore's distance: below 1 inside the pool."""
    a = math.atan2(y - POOL.y, x - POOL.x)
    return math.hypot(x - POOL.x, y - POOL.y) / pool_reach(a)


def pool_reach(angle):
    """Returns the distance of the shore from the centre in a direction."""
    scale = 1 + 0.07 * math.sin(3 * angle + 1) + 0.05 * math.sin(5 * angle)
    return scale / math.hypot(math.cos(angle) / 4.9, math.sin(angle) / 2.75)


def rim(x):
    """Returns the y of the land's northern edge."""
    r = 14.0 + 8.6 * smoothstep(0.5, 7.5, x) + 10 * smoothstep(-10.0, -13.5, x)
    return r + 0.5 * math.sin(x * 0.55 + 0.6) + 0.3 * math.sin(x * 1.27)


def spur_end(x):
    """Returns how far the remaining road extends beyond the edge. Its end is irregular."""
    i = math.floor(x / 0.55)
    a, b = (math.sin(k * 2.3) * (0.1 + 0.3 * (k % 2)) for k in (i, i + 1))
    return SPUR_LONG + a + (b - a) * (x / 0.55 - i)


def ridge_top(y):
    """Returns the height of the ridge. It rises from south to north, so that players can walk up there."""
    return TOP * smoothstep(-27, -5, y)


def behind_foot(depth):
    """
    Returns the corners of a line at a distance behind the foot of the ridge. The distance is smaller where the ridge is
    low.
    """
    foot, corners = [Vector(p) for p in FOOT], []
    directions = [(b - a).normalized() for a, b in zip(foot, foot[1:])]
    for p, before, after in zip(foot, [directions[0], *directions], [*directions, directions[-1]]):
        along = (before + after).normalized()
        corners.append(p + Vector((-along.y, along.x)) * depth * min(1, ridge_top(p.y)))
    return corners


def _outline(line):
    """Returns the outline of the ridge. `line` is its eastern side, and the other corners are far in the west."""
    return numpy.array([*map(tuple, line), (-90, 26), (-90, -25)], float)


_ridge, _crest = _outline(FOOT), _outline(behind_foot(CREST))


def _nearest(x, y, outline):
    """
    Returns the distance of a point from the eastern side of the ridge, the number of the corner before the nearest
    point, and the position between this corner and the next one, from 0 to 1.
    """
    a, b = outline[: len(FOOT) - 1], outline[1 : len(FOOT)]
    ab, p = b - a, numpy.array((x, y))
    t = numpy.clip(((p - a) * ab).sum(1) / (ab * ab).sum(1), 0, 1)
    distance = numpy.hypot(*(a + ab * t[:, None] - p).T)
    i = int(distance.argmin())
    return float(distance[i]), i, float(t[i])


def _is_in(x, y, outline):
    """Does the same as `sheet.is_in`, for an array of corners."""
    a, b = outline, numpy.roll(outline, -1, 0)
    crosses = (a[:, 1] > y) != (b[:, 1] > y)
    crossing_x = a[:, 0] + (y - a[:, 1]) * (b[:, 0] - a[:, 0]) / numpy.where(crosses, b[:, 1] - a[:, 1], 1)
    return (crosses & (x < crossing_x)).sum() % 2 == 1


def into_ridge(x, y):
    """Returns the distance of a point behind the foot of the ridge. It is negative in front of the foot."""
    distance = _nearest(x, y, _ridge)[0]
    return distance if _is_in(x, y, _ridge) else -distance


def is_on_ridge(x, y):
    """Returns whether a point is on the ridge. Points exactly on its edge count too."""
    return _is_in(x, y, _crest) or _nearest(x, y, _crest)[0] < 0.003


def get_distance_outside(x, y):
    """Returns how far a position is outside the meadow in the west, east or south. It is negative on the meadow."""
    return max(WEST - x, x - EAST, SOUTH - y)


def _meadow(x, y):
    """Returns the exact height of the meadow and of the woods around it."""
    z = 0.16 * noise.noise(Vector((x * 0.13, y * 0.13, 2))) - 0.008 * max(0, y - 9) + 0.05 * max(0, x - 9)
    # The land rises a little towards the south, and much more in the woods.
    z += 0.045 * max(0, -6 - y)
    out = max(get_distance_outside(x, y), 0)
    return z + 7 * smoothstep(0, 16, out) + 0.1 * out * smoothstep(0, 4, out)


def _ridge_floor(x, y):
    """Returns the exact height of the land on the ridge, above the meadow's height."""
    return ridge_top(y) + (0.06 * max(0, -x - 13) + 0.3 * noise.noise(Vector((x * 0.12, y * 0.12, 8)))) * smoothstep(-22, -6, y)


def _crest_rise(x, y):
    """Returns the height of the ridge's round edge above the land behind it."""
    distance, i, t = _nearest(x, y, _crest)
    rise = (RISE[i] + (RISE[i + 1] - RISE[i]) * t) * ridge_top(y) / TOP
    return rise * smoothstep(1.0, 0, distance) - 0.1 * min(1, ridge_top(y)) * smoothstep(0.35, 0, distance)


_corner_heights = {}


def _flat(of, x, y):
    """
    Returns a height that is interpolated between the corners of the grid. `of` is the function for the exact height.
    """
    i, j = math.floor(x / CELL), math.floor(y / CELL)
    u, v = x / CELL - i, y / CELL - j

    def corner(di, dj):
        key = of, i + di, j + dj
        if key not in _corner_heights:
            _corner_heights[key] = of((i + di) * CELL, (j + dj) * CELL)
        return _corner_heights[key]

    a, c = corner(0, 0), corner(1, 1)
    if u > v:
        b = corner(1, 0)
        return a + (b - a) * u + (c - b) * v
    d = corner(0, 1)
    return a + (c - d) * u + (d - a) * v


def floor(x, y):
    """
    Returns the height on which characters walk, on the meadow and on the ridge. Between both, there is a short slope
    where they hop.
    """
    share = (into_ridge(x, y) + BEFORE) / (BEFORE + BEHIND)
    return _flat(_meadow, x, y) + _flat(_ridge_floor, x, y) * max(0, min(1, share))


def hops():
    """
    Returns the lines at which this slope begins and ends. They only cover the first part of the ridge, because the rest
    is too high for a hop.
    """
    a, b = (Vector(p) for p in FOOT[:2])
    direction = (b - a).normalized()
    return [[p + Vector((-direction.y, direction.x)) * depth for p in (a, b)] for depth in (-BEFORE, BEHIND)]


def height(x, y):
    """Returns the height of the visible ground."""
    z = _flat(_meadow, x, y)
    if is_on_ridge(x, y):
        stream_depth = STREAM_DEEP * smoothstep(STREAM_WIDE + 0.3, STREAM_WIDE - 0.1, from_stream(x, y))
        z += _flat(_ridge_floor, x, y) + _crest_rise(x, y) - stream_depth
    else:
        # The bed of the pool and of the brook is half a metre below the water. `wet` is 1 there, and 0 on dry land.
        wet = 0
        if abs(x + 5.6) < 8 and abs(y - 8) < 6:
            wet = smoothstep(1.12, 0.80, pool(x, y))
        if x < 0:
            wet = max(wet, smoothstep(1.25, 0.5, from_brook(x, y)))
        z = z * (1 - wet) + (WATER - 0.5) * wet
    # The remaining part of the road is bent down.
    return z - 0.5 * max(0, y - rim(x))


def can_stand(x, y):
    """Returns whether characters can stand at a position. Objects on the meadow don't count."""
    if not (WEST + 1.1 < x < EAST - 1.1 and SOUTH + 1.1 < y < rim(x) - 1.9):
        return False
    behind_ridge_foot = into_ridge(x, y)
    if -0.6 < behind_ridge_foot < 1.3 and ridge_top(y) > HOP:
        return False
    if pool(x, y) < 1.16:
        return False
    if behind_ridge_foot >= 0:
        return True
    is_in_brook = x < 0 and from_brook(x, y) < 1.35
    is_behind_brook = x < -3 and y > 9 + 0.35 * abs(x + 5.6) - 1  # nobody can get there
    return not is_in_brook and not is_behind_brook

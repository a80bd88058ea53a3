"""The valley's ground, cliff and water. The ground contains the shadows of all objects that never move."""

import math
import random

import brink
from land import (
    CELL, CREST, EAST, FOOT, PATH_LINE, POOL, RISE, SOUTH, STREAM_DEEP, STREAM_LINE, STREAM_WIDE, SUN, TOP, WATER, WEST,
    behind_foot, can_stand, floor, from_brook, from_stream, height, hops, into_ridge, pool, pool_reach, ridge_top, rim,
)
from mathutils import Vector, noise

from kit.palette import GOLD, LEAF, NIGHT, PARCHMENT, SKY, mix, rgb
from kit.scenery import STONE, rock
from kit.sheet import Sheet, hull, is_in, navigation_mesh, simplify, union
from kit.solid import Solid, smoothstep

SAND = mix(PARCHMENT, GOLD, 0.30)
BARE = mix(STONE, PARCHMENT, 0.5)
SOIL = mix(mix(GOLD, LEAF, 0.42), NIGHT, 0.42)
# The colours of the path in the sun and in the shade. The path in the shade gets a warmer colour and a little sunlight,
# because it would look grey with only the blue light of the sky.
PATH, DIM_PATH, WARMTH = mix(PARCHMENT, GOLD, 0.4), mix(GOLD, PARCHMENT, 0.25), 0.2
# Clouds that cast shadows on the corners of the clearing: centre, half the width, half the depth.
CLOUDS = [
    (-8.9, -3.3, 6.0, 4.0), (10.6, -3.0, 5.4, 2.7), (-24, 2, 6, 8), (21, 4, 5, 6), (-4, -27, 7, 4), (18, -22, 7, 5), (27, 18, 5, 4),
]
BROOK_END = rim(-2.9)
BLOCK = 0.95  # the approximate width of the blocks in the cliff, in metres
EDGE = 1.2  # the width of the soft edge of a cloud's shadow
LIP = 0.3  # the minimum width of the bare stone along the edge of the ridge
BARE_TRUNK = 0.31  # the share of a larch's height without branches, so that riders can pass below
SPOT, SPOT_EDGE = 1.0, 1.5  # the radius of the dark spot below a tree of the woods, and the width of its soft edge
GROWN = 1.4  # the factor for the size of such a spot below a larch on the meadow
ALONG = SUN.to_2d().normalized()
ACROSS = Vector((-ALONG.y, ALONG.x))
HEM = 0.9  # the width of the soft edge of the cliff's shadow
STEEP = 0.62  # the ground is rock where the z of its normal is below this


def grass_density(x, y):
    """Returns the density of the grass. Above 0.1, the ground is covered."""
    return noise.noise(Vector((x * 0.16, y * 0.16, 11)))


def meadow_colour(x, y):
    """Returns the colour of the grass at a position."""
    patch = noise.noise(Vector((x * 0.10, y * 0.10, 5)))
    c = mix(LEAF, NIGHT, 0.13 * smoothstep(-0.02, -0.32, patch))
    c = mix(c, GOLD, 0.06 + 0.16 * smoothstep(-0.02, 0.28, patch))
    # Ground below dense grass is darker and greener.
    c = mix(c, mix(LEAF, NIGHT, 0.35), 0.5 * smoothstep(0.0, 0.3, grass_density(x, y)))
    # The clearing in the middle, where fights happen.
    return mix(c, mix(mix(LEAF, GOLD, 0.40), PARCHMENT, 0.28), 0.46 * smoothstep(1.25, 0.35, math.hypot((x - 1.0) / 4.6, (y - 0.9) / 2.5)))


def path_width(i, side):
    """Returns the distance from the middle of the path to one of its irregular sides. `side` is -1 or 1."""
    return 0.96 + 0.10 * math.sin(i * 0.21 + side * 2) + 0.05 * math.sin(i * 0.53 + side)


def path_side(i, side, more=0.0):
    """Returns a point on a side of the path, or `more` metres beside the path."""
    line = PATH_LINE
    direction = (line[min(i + 1, len(line) - 1)] - line[max(i - 1, 0)]).normalized()
    return line[i] + Vector((direction.y, -direction.x)) * side * (path_width(i, side) + more)


def cloud_edge(cloud, more):
    """Returns the outline of a cloud's shadow, or a line `more` metres around it."""
    x, y, half_width, half_depth = cloud
    corners = []
    for i in range(26):
        a = 2 * math.pi * i / 26
        r = 1 + 0.16 * math.sin(2 * a + x) + 0.09 * math.sin(5 * a + y)
        corners.append((x + (half_width * r + more) * math.cos(a), y + (half_depth * r + more) * math.sin(a)))
    return corners


def under_clouds(x, y):
    """Returns the share of the sunlight that clouds block."""
    dark = 0.0
    for cloud in CLOUDS:
        cx, cy, half_width, half_depth = cloud
        if abs(x - cx) > half_width * 1.4 + 1 or abs(y - cy) > half_depth * 1.4 + 1:
            continue
        a = math.atan2((y - cy) / half_depth, (x - cx) / half_width)
        r = 1 + 0.16 * math.sin(2 * a + cx) + 0.09 * math.sin(5 * a + cy)
        out = math.hypot((x - cx) / half_width, (y - cy) / half_depth) - r
        dark = max(dark, smoothstep(EDGE / min(half_width, half_depth), 0, out))
    return dark


class Shade:
    """The shadows of all objects that never move, as outlines on the ground."""

    def __init__(self):
        self.outlines = []
        # The outlines of the cliff's shadow, and the line at which it ends.
        self.cliffs, self.hem = [], []
        # Trees with soft shadows: position and size.
        self.spots = []

    def project(self, points, ground):
        """Returns the shadows of points on ground with the given height."""
        return [(p.x + SUN.x / -SUN.z * (p.z - ground), p.y + SUN.y / -SUN.z * (p.z - ground)) for p in points]

    def body(self, obj, ground):
        """
        Adds the shadow of an object. Objects in the shadow of a cloud get none, so that the soft edge of this shadow
        stays visible.
        """
        if under_clouds(*obj.matrix_world.translation.xy) > 0.5:
            return
        corners = [obj.matrix_world @ v.co for v in obj.data.vertices]
        outline = hull(self.project([p for p in corners if p.z > ground - 0.4], ground))
        if len(outline) > 2:
            self.outlines.append(simplify([Vector(p) for p in outline], 0.05))

    def larch(self, x, y, size, tall=9.0, tiers=6):
        """
        Adds the shadow of a larch from `scenery.larch`, with an outline for each layer of branches. Larches in the
        shadow of a cloud get none. If the shadow reaches the soft edge of another one, it is a soft spot instead.
        """
        if under_clouds(x, y) > 0.5:
            return
        along = Vector((SUN.x, SUN.y)) / -SUN.z
        direction, across = along.normalized(), Vector((-along.y, along.x)).normalized()
        foot = Vector((x, y))
        trunk = along * tall * (BARE_TRUNK + 0.05) * size
        side = across * 0.2 * size
        outlines = [[foot - side, foot + trunk - side, foot + trunk + side, foot + side]]
        for i in range(tiers):
            # The radius of the layer, and the heights of its lower end and of the layer itself. See `scenery.larch`.
            t = i / (tiers - 1)
            r = tall * (0.21 * (1 - t) ** 0.9 + 0.035) * size
            low = tall * (BARE_TRUNK + (0.85 - BARE_TRUNK) * t) * size
            rise = tall * (0.26 - 0.07 * t) * size
            hem, tip = foot + along * (low - 0.1 * rise), foot + along * (low + rise)
            # The ends of the branches form an irregular edge.
            around = [(math.radians(66 + 19 * k), r * (0.68 if k % 2 else 1.04)) for k in range(13)]
            outlines.append([tip] + [hem + (direction * math.cos(a) + across * math.sin(a)) * far for a, far in around])
        if any(self.soft(*p) > 0 for outline in outlines for p in outline):
            self.wood(x, y, GROWN * size)
        else:
            self.outlines += outlines

    def wood(self, x, y, size):
        """
        Adds the shadow of a tree that players can't reach: a soft spot beside its foot. Complete shadows would cover
        the whole ground of the woods, and sharp ones would look like patches on a steep slope.
        """
        self.spots.append((x, y, size))

    def rims(self):
        """Generates two outlines for each soft spot: one around its dark centre, and one at its outer edge."""
        for x, y, size in self.spots:
            for far, count in ((SPOT, 4), (SPOT + SPOT_EDGE, 6)):
                yield [Vector((x, y)) + (ALONG * (0.9 + 1.5 * far * math.cos(a)) + ACROSS * far * math.sin(a)) * size
                       for a in (math.tau * i / count for i in range(count))]

    def under_trees(self, x, y):
        """Returns the share of the sunlight that trees with soft shadows block."""
        dark = 0.0
        for cx, cy, size in self.spots:
            if max(abs(x - cx), abs(y - cy)) < 5 * size:
                p = Vector((x - cx, y - cy)) / size
                dark = max(dark, 0.8 * smoothstep(SPOT + SPOT_EDGE, SPOT, math.hypot((p.dot(ALONG) - 0.9) / 1.5, p.dot(ACROSS))))
        return dark

    def soft(self, x, y):
        """Returns the share of the sunlight that clouds and trees with soft shadows block."""
        return max(under_clouds(x, y), self.under_trees(x, y))

    def cliff(self, tops):
        """Adds the shadow of the cliff. It also has a soft edge, because it would otherwise end in a straight line."""
        along = Vector((SUN.x, SUN.y)) / -SUN.z
        for (a, b), (low, high) in zip(zip(FOOT, FOOT[1:]), zip(tops, tops[1:])):
            a, b = Vector(a), Vector(b)
            far = [a + along * low, b + along * high]
            self.cliffs.append([a, b, *far[::-1]])
            self.hem += [p + ALONG * HEM for p in far]
        self.outlines += self.cliffs

    def beside_cliff(self, x, y):
        """Returns the share of the sunlight that the cliff blocks in the soft edge of its shadow."""
        if not min(p.x for p in self.hem) < x < max(p.x for p in self.hem):
            return 0.0
        # Find out how far the position is from the sharp shadow, as a share of the edge's width.
        for distance in (0.01, 0.25, 0.5, 0.75):
            if any(is_in(x - ALONG.x * HEM * distance, y - ALONG.y * HEM * distance, outline) for outline in self.cliffs):
                return 1 - distance
        return 0.0

    def contains(self, x, y):
        return any(is_in(x, y, outline) for outline in self.outlines)

    def sun(self, x, y):
        """Returns the share of the sunlight that reaches a position."""
        return 0.0 if self.contains(x, y) else self.beside(x, y)

    def beside(self, x, y):
        """Returns the same share for a position outside all outlines."""
        return 1 - max(self.soft(x, y), self.beside_cliff(x, y))


def colour(p, slope):
    """Returns the colour of the ground at a point. `slope` is 1 on level ground, and 0 on a vertical face."""
    is_steep = slope < STEEP
    is_near_water = pool(p.x, p.y) < 1.5 or (p.x < 0 and from_brook(p.x, p.y) < 2.2)
    if is_steep and is_near_water and into_ridge(p.x, p.y) < 0 and p.y < rim(p.x) - 0.01:
        # Steep banks consist of sand and stone.
        band = noise.noise(Vector((p.x * 1.1, p.y * 1.1, p.z * 0.25)))
        return mix(mix(STONE, GOLD, 0.2), PARCHMENT if band > 0 else NIGHT, min(0.3, abs(band) * 0.9))
    if into_ridge(p.x, p.y) > 0.3 and from_stream(p.x, p.y) < STREAM_WIDE + 0.2:
        # The bed of the stream on the ridge.
        return mix(mix(STONE, GOLD, 0.2), PARCHMENT, 0.25 + 0.5 * noise.noise(Vector((p.x * 1.3, p.y * 1.3, 2))))
    is_at_waterfall = is_near_water and p.z < WATER - 0.1 and p.y > rim(p.x) - 0.8
    if is_steep or is_at_waterfall:
        return mix(STONE, NIGHT, 0.22 + 0.2 * noise.noise(Vector((p.x * 0.5, p.y * 0.5, p.z * 0.25))))
    c = meadow_colour(p.x, p.y)
    if is_near_water and p.z < WATER + 0.4:
        c = mix(c, SAND, 0.85 * smoothstep(WATER + 0.30, WATER + 0.06, p.z))
    return c


def is_carved(x, y):
    """Returns whether a position is near water, the ridge or the edge of the land."""
    if -3.5 < y - rim(x) < 0.5 or (x < -11 and from_stream(x, y) < 1.6):
        return True
    if x >= 3:
        return False  # the ridge, the pool and the brook are in the west
    is_near_ridge = abs(into_ridge(x, y) - 0.5) < 3.5 and y > -27
    return is_near_ridge or from_brook(x, y) < 4 or pool(x, y) < 1.9


def refine_line(line, closed=True):
    """Adds corners to a line where the ground isn't flat."""
    corners = []
    for p, q in zip(line, [*line[1:], line[0]] if closed else line[1:]):
        count = math.ceil((q - p).length / 0.7)
        positions = [p.lerp(q, i / count) for i in range(count)]
        corners += [position for i, position in enumerate(positions) if i == 0 or is_carved(*position)]
    return corners if closed else [*corners, line[-1]]


def divide_ground(shade):
    """Returns a sheet with all borders between the colours of the ground, and with additional points where it isn't flat."""
    def get_pieces(x, y):
        """Returns into how many pieces an edge of the grid is split."""
        if y > rim(x) + 1:
            return 0  # there is no land
        if is_carved(x, y):
            return 5
        # Large triangles would give soft shadows straight edges.
        return 2 if shade.under_trees(x, y) > 0.1 else 1

    sheet = Sheet()
    sheet.lattice(CELL, (WEST - 18, SOUTH - 16), (EAST + 18, 28), get_pieces)
    end = brink.outline()
    sheet.area("land", [(end[0].x, SOUTH - 16), *end, (end[-1].x, SOUTH - 16)])
    # Add points near the edge of the land, and where colours change gradually.
    for i in range(-70, 72):
        for j in range(-76, 120):
            x, y = i * 0.7 + 0.35 * (j % 2), j * 0.62
            to_edge = rim(x) - y
            if to_edge < 0.3:
                continue
            is_near_edge = to_edge < 1 and (i + j) % 2 == 1
            is_near_pool = abs(pool(x, y) - 1) * 3 < 1.2 or (-12.5 < x < 1.5 and 4 < y < 15)
            is_near_ridge_or_brook = x < 0 and min(abs(into_ridge(x, y) - 0.5), from_brook(x, y) - 0.4) < 1.2
            is_on_meadow = i % 4 == 0 and j % 4 == 0 and abs(x) < 34 and y > -38
            if is_near_edge or is_near_pool or is_near_ridge_or_brook or is_on_meadow:
                sheet.point(x, y)

    # The edge of the ridge, the stream and the path.
    below, outer, inner = crest(CREST - 0.04), crest(), grass_edge()
    for i in range(len(outer) - 1):
        sheet.area("crest", [below[i], below[i + 1], outer[i + 1], outer[i]])
        sheet.area("crest", [outer[i], outer[i + 1], inner[i + 1], inner[i]])
    for distance in (STREAM_WIDE - 0.1, STREAM_WIDE + 0.2, STREAM_WIDE + 0.3):
        for aside in (-distance, distance):
            sheet.line([stream_side(i, aside) for i in range(len(STREAM_LINE) - 6)])
    path_points = range(0, len(PATH_LINE), 4)
    for kind, more in (("lip", 0.11), ("path", 0)):
        for i, j in zip(path_points, path_points[1:]):
            sheet.area(kind, [path_side(i, -1, more), path_side(i, 1, more), path_side(j, 1, more), path_side(j, -1, more)])

    # The shadows.
    for line in shade.rims():
        if all(p.y < rim(p.x) - 0.5 for p in line):
            sheet.line(line, closed=True)
    sheet.line(refine_line(shade.hem, closed=False))
    # The union removes small gaps of light between the shadows of two trees.
    for outline in union(shade.outlines, 0.05, 3.0):
        sheet.area("shade", refine_line(outline))
    for cloud in CLOUDS:
        for more in (0, EDGE):
            sheet.line(cloud_edge(cloud, more), closed=True)
    return sheet


def ground(shade):
    """Returns the mesh of the ground."""
    flat, triangles = divide_ground(shade).triangles()
    shape = Solid()
    shape.points = [Vector((p.x, p.y, height(p.x, p.y))) for p in flat]
    straighten(shape.points)
    known = {}  # the colour of the ground and the sunlight, by the point and by whether the triangle is steep
    for face, kinds in triangles:
        a, b, c = (shape.points[i] for i in face)
        if "land" not in kinds or (b - a).cross(c - a).length < 1e-5:
            continue
        slope = (b - a).cross(c - a).normalized().z
        if slope < 0:
            face, slope = face[::-1], -slope
        corners = []
        for i in face:
            p = shape.points[i]
            key = i, slope < STEEP
            if key not in known:
                known[key] = rgb(colour(p, slope)), shade.beside(p.x, p.y)
            paint, sun = known[key]
            if kinds.count("shade") % 2:
                sun = 0.0
            if "crest" in kinds:
                # At the beginning of the ridge, its edge is only a fold in the grass.
                paint = mix(paint, BARE, smoothstep(0.3, 1.1, ridge_top(p.y)))
            elif slope < STEEP:
                pass  # the end of the broken path
            elif "path" in kinds:
                paint, sun = mix(DIM_PATH, PATH, sun), max(sun, WARMTH)
            elif "lip" in kinds:
                paint = SOIL
            corners.append((*paint, sun))
        shape.faces.append(list(face))
        shape.colours.append(corners)
    return shape


def cliff_tops():
    """Returns the height of the ridge above each corner of its foot."""
    return [max(0.02, ridge_top(p[1]) * (1 + r / TOP)) for p, r in zip(FOOT, RISE)]


def count_blocks():
    """Returns the number of blocks in each plane of the cliff."""
    return [max(1, round(math.dist(p, q) / BLOCK)) for p, q in zip(FOOT, FOOT[1:])]


def split_line(corners):
    """Returns a line along the cliff with a corner between neighbouring blocks."""
    line = []
    for a, b, count in zip(corners, corners[1:], count_blocks()):
        line += [a.lerp(b, k / count) for k in range(count)]
    return line + corners[-1:]


def crest(depth=CREST):
    """Returns the outline of the ridge's edge."""
    return split_line(behind_foot(depth))


def edge():
    """Returns the points of the ridge's edge, which the meshes of the cliff and of the ground share."""
    return [Vector((p.x, p.y, height(*p))) for p in crest()]


def straighten(points):
    """
    Moves points of the ground between two corners of an edge to the straight line between these corners. The rock below
    has no corner there, so there would be gaps otherwise.
    """
    for line in edge(), [Vector((*p, height(*p))) for p in brink.outline()]:
        for a, b in zip(line, line[1:]):
            low, direction = a.to_2d(), (b - a).to_2d()
            for p in points:
                past = p.to_2d() - low
                t = past.dot(direction) / direction.length_squared
                if 0 < t < 1 and abs(direction.cross(past)) < 0.002 * direction.length:
                    p.z = a.z + (b.z - a.z) * t


def grass_edge():
    """
    Returns the line behind the ridge's edge at which the grass begins. The bare stone before it shows players on the
    ridge where it ends.
    """
    near, far = crest(CREST + LIP), crest(CREST + 2.4 * LIP)
    return [p.lerp(q, 0.5 + 0.5 * math.sin(i * 2.4)) for i, (p, q) in enumerate(zip(near, far))]


def without_sun(shape):
    """Changes a mesh so that the sun never reaches it."""
    shape.colours = [[(*colour, 0.0) for colour in corners] for corners in shape.colours]
    return shape


def cliff():
    """
    Returns the cliff: large planes, which consist of smaller faces. Faces that point up are light, others are dark.
    """
    shape, rng, top = Solid(), random.Random(5), edge()
    near, far = (split_line([Vector((*p, height(*q))) for p, q in zip(behind_foot(depth), behind_foot(-0.8))]) for depth in (0, 1))
    planes = [i for i, count in enumerate(count_blocks()) for _ in range(count)]
    tones = (0.0, 0.12, 0.04, 0.16, 0.02, 0.12, 0.06, 0.14, 0.0, 0.06, 0.34, 0.0, 0.16, 0.22, 0.16)
    # Planes that face away from the sun are in the shade, including their ledges.
    shady = [(q[0] - p[0]) * SUN.y < (q[1] - p[1]) * SUN.x for p, q in zip(FOOT, FOOT[1:])]

    def row(share, depth, rough, ledge=(0, 0)):
        """
        Returns a line along the cliff at a share of its height. It hardly overhangs, so that the cliff looks like one
        surface from above. In some places, `ledge` changes its height and its depth.
        """
        line = []
        for i, (a, b, high) in enumerate(zip(near, far, top)):
            has_ledge = smoothstep(0.0, 0.15, noise.noise(Vector((i * 0.21, 3, 1))))  # from 0 to 1
            p = a.lerp(b, depth + ledge[1] * has_ledge + rng.uniform(-rough, rough))
            p.z = a.z + (high.z - a.z) * (share + ledge[0] * has_ledge + rng.uniform(-rough, rough))
            if 0 < i < len(top) - 1:
                p += (top[i + 1] - top[i - 1]).to_2d().to_3d() * rng.uniform(-rough, rough) * 1.6
            line.append(p)
        return line

    foot = [a.lerp(b, -0.3) for a, b in zip(near, far)]
    for p in foot:
        p.z = min(p.z, 0) - 1.3
    rows = [foot, row(0.12, -0.08, 0.06), row(0.42, 0.06, 0.12, (0.05, -0.14)), row(0.74, 0.2, 0.1, (-0.16, 0.06)), top]
    for bed, low, high in zip(brink.BEDS, rows, rows[1:]):
        for i, plane in enumerate(planes):
            a, b, c, d = low[i], low[i + 1], high[i + 1], high[i]
            for face in ((a, b, c), (a, c, d)) if rng.random() < 0.5 else ((a, b, d), (b, c, d)):
                colour = rock_colour(face, 0.7 * tones[plane] + bed, (face[0].z - near[i].z) / max(1, top[i].z - near[i].z))
                facet = Solid().add(face, [(0, 1, 2)], colour)
                shape.put(without_sun(facet) if shady[plane] else facet)
    for i, p in enumerate(at_foot(0.05)):
        if i % 5 in (0, 1, 3):
            shape.put(without_sun(rock(i, rng.uniform(0.2, 0.36), 0)), (p.x, p.y, height(*p) + 0.04), 70 * i)
    return shape


def edge_rocks(shade):
    """Returns rocks along the ridge's edge, so that players on the ridge see from a distance where it ends."""
    stones, rng = Solid(), random.Random(12)
    for i, p in enumerate(split_line(behind_foot(CREST + 0.3))):
        ridge_height = ridge_top(p.y)
        is_gap = i % 7 in (2, 5)
        if ridge_height < 0.15 or from_stream(*p) < STREAM_WIDE + 0.7 or is_gap:
            continue
        size = rng.uniform(0.24, 0.46) * min(1, 0.4 + ridge_height / TOP)
        stone = rock(i, size, 0)
        stones.put(stone if shade.sun(*p) > 0.5 else without_sun(stone), (p.x, p.y, height(*p) + 0.1 * size), 70 * i, (1.3, 1, 1))
    return stones


def at_foot(before):
    """
    Returns positions along the foot of the cliff where players walk past it. They have the given distance from the
    cliff.
    """
    return [p for p in split_line(behind_foot(-before)) if -19 < p.y < 9 and pool(*p) > 1.3]


def rock_colour(face, tone, height_share):
    """
    Returns the colour of a face of the cliff. `tone` is the darkness of its layer. Faces at the foot of the cliff are
    darker, too.
    """
    a, b, c = face
    middle, normal = (a + b + c) / 3, (b - a).cross(c - a).normalized()
    light = normal.dot(Vector((0.45, -0.5, 0.74)))
    stone = mix(mix(STONE, NIGHT, tone), NIGHT, 0.3 * smoothstep(0.6, 0, height_share))
    stone = mix(stone, NIGHT, 0.3 * smoothstep(0.6, 0, light))
    stone = mix(stone, PARCHMENT, 0.25 * smoothstep(0.45, 0.9, light))
    # Moss grows on faces that aren't too steep.
    stone = mix(stone, brink.MOSS, 0.85 * smoothstep(0.42, 0.62, normal.z))
    # Where the ridge begins, the cliff looks like the meadow.
    return mix(meadow_colour(middle.x, middle.y), stone, smoothstep(0.2, 0.8, ridge_top(middle.y)))


def water():
    """
    Returns the surface of the pool and of the brook that leaves it. It extends below the banks. The alpha of its vertex
    colours is the depth of the water.
    """
    # Only the brook reaches the edge of the land, where it falls down.
    sheet, xs = Sheet(), [-12.0 + 0.5 * i for i in range(27)]
    bank = [(x, min(rim(x), 14.6) - 0.9) for x in xs]
    west, east = [p for p in bank if p[0] <= -4], [p for p in bank if p[0] >= -2]
    sheet.area("water", [(xs[-1], 3.5), *east[::-1], (-2, BROOK_END), (-4, BROOK_END), *west[::-1], (xs[0], 3.5)])
    for part in (0.98, 0.84, 0.5):
        sheet.line([shore(part, math.tau * i / 24) for i in range(24)], closed=True)
    flat, triangles = sheet.triangles()
    surface = Solid()
    surface.points = [Vector((p.x, p.y, WATER)) for p in flat]
    for face, kinds in triangles:
        if kinds:
            surface.faces.append(list(face))
            surface.colours.append([(1.0, 1.0, 1.0, smoothstep(0.98, 0.5, pool(*flat[i]))) for i in face])
    return surface


def shore(part, angle):
    """
    Returns a point on a line around the pool. `part` is the line's distance from the centre, as a share of the shore's
    distance.
    """
    return POOL + Vector((math.cos(angle), math.sin(angle))) * part * pool_reach(angle)


def falls():
    """
    Returns the stream on the ridge, its waterfall into the pool, and the waterfall of the brook at the edge of the
    land.
    """
    # The last point of the stream before the ridge's edge.
    last = min(range(len(STREAM_LINE)), key=lambda i: abs(into_ridge(*STREAM_LINE[i]) - CREST - 0.05))

    def water_at(i):
        return height(*STREAM_LINE[i]) + STREAM_DEEP * 0.6

    def stream(t, s):
        p = stream_side(round(t * last), s * (STREAM_WIDE + 0.05) * min(1, 0.3 + 3 * t))
        return Vector((p.x, p.y, water_at(round(t * last))))

    def fall(t, s):
        edge = stream(1, s)
        foot = Vector((-11.4, 11.7 + s * (STREAM_WIDE + 0.2), -0.55))
        return Vector((edge.x + (foot.x - edge.x) * t**0.7, edge.y + (foot.y - edge.y) * t, edge.z + (foot.z - edge.z) * t**1.7))

    return [
        ribbons(stream, last, lambda t: 0.45 + 0.55 * smoothstep(0.75, 1, t)),
        ribbons(fall, 8),
        ribbons(lambda t, s: Vector((-2.9 - s * (1 + 0.2 * t), BROOK_END + 3.6 * t**0.5, WATER + 0.005 - 26 * t**1.6))),
    ]


def stream_side(i, aside):
    """Returns a point beside a point of the stream, at a distance in metres."""
    line = STREAM_LINE
    direction = (line[min(i + 1, len(line) - 1)] - line[max(i - 1, 0)]).normalized()
    return line[i] + Vector((-direction.y, direction.x)) * aside


def ribbons(at, count=7, white=lambda t: 1.0):
    """
    Returns flowing water, which consists of five lighter and darker stripes. `at(t, s)` returns a point. `t` is its
    position along the water from 0 to 1, and `s` from one side to the other from -1 to 1. `white(t)` is the brightness.
    """
    stripes = ((-1, -0.62, 0.30), (-0.62, -0.1, 0.78), (-0.1, 0.16, 0.45), (0.16, 0.66, 0.88), (0.66, 1, 0.55))
    sheet = Solid()
    for i in range(count):
        t, u = i / count, (i + 1) / count
        for a, b, brightness in stripes:
            sheet.add([at(t, a), at(t, b), at(u, b), at(u, a)], [(0, 1, 2, 3)], mix(SKY, "FFFFFF", brightness * white(t)))
    return sheet


def foam():
    """Returns the foam below the waterfall into the pool."""
    rng, heap = random.Random(4), Solid()
    for _ in range(16):
        x, y, r = rng.gauss(0, 0.36), rng.gauss(0, 0.26), rng.uniform(0.1, 0.26)
        high = max(0, 0.3 - math.hypot(x, y) * 0.5)
        heap.put(Solid().ball(r, mix(SKY, "FFFFFF", 0.9), 1, 0.3, rng.random() * 9), (x - 11.45, y + 11.6, WATER + high))
    return heap


def walkable(holes, kept):
    """
    Returns the mesh for navigation. `holes` are outlines of obstacles, and `kept` are positions between them that
    players must be able to reach.
    """
    return navigation_mesh(can_stand, floor, (WEST, SOUTH), (EAST, 24), CELL, holes, 3.5, kept, hops())

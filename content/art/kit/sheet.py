"""Ground as a sheet of triangles in which lines of any shape separate colours, without a blur and without layers."""

import math

import numpy
from mathutils import Vector
from mathutils.geometry import delaunay_2d_cdt

from .solid import Solid

# What people leave on each side of them, in metres, and a little more.
ROOM = 0.5


class Sheet:
    """Collects points, lines and areas; `triangles` joins them all."""

    def __init__(self):
        self.points, self.lines, self.areas, self.kinds = [], [], [], []

    def point(self, x, y):
        self.points.append(Vector((x, y)))

    def line(self, corners, closed=False):
        first = len(self.points)
        self.points += [Vector(p[:2]) for p in corners]
        self.lines += [(first + i, first + i + 1) for i in range(len(corners) - 1)]
        if closed:
            self.lines.append((first + len(corners) - 1, first))

    def area(self, kind, corners):
        """Triangles in it will bear the name of its kind."""
        first, around = len(self.points), list(range(len(corners)))
        if sum(a[0] * b[1] - a[1] * b[0] for a, b in zip(corners, [*corners[1:], corners[0]])) < 0:
            around.reverse()  # the other way round, all that lies outside would be in it
        self.points += [Vector(p[:2]) for p in corners]
        self.areas.append([first + i for i in around])
        self.kinds.append(kind)

    def lattice(self, cell, low, high, pieces=lambda x, y: 1):
        """Squares with a diagonal each, between two corners. Pieces(x, y) says in how many an edge is cut there; none, where it isn't needed."""
        (a, b), (c, d) = ([math.floor(v / cell) for v in low], [math.ceil(v / cell) for v in high])
        for i in range(a, c + 1):
            for j in range(b, d + 1):
                for di, dj in ((1, 0), (0, 1), (1, 1)):
                    if i + di > c or j + dj > d:
                        continue
                    count = pieces((i + di / 2) * cell, (j + dj / 2) * cell)
                    if count:
                        self.line([((i + di * k / count) * cell, (j + dj * k / count) * cell) for k in range(count + 1)])

    def triangles(self):
        """The points, and for each triangle its corners and the kind of each area that it lies in."""
        points, _, faces, _, _, origins = delaunay_2d_cdt(self.points, self.lines, self.areas, 0, 1e-3, True)
        return points, [(face, [self.kinds[i] for i in origin]) for face, origin in zip(faces, origins)]


def union(outlines, near=0.05, hole=0.0):
    """
    The borders of all that lies in any of the outlines. Holes have borders of their own, if they are as large as that: who is in two
    is outside.
    """
    sheet = Sheet()
    for outline in outlines:
        sheet.area("", outline)
    points, triangles = sheet.triangles()
    edges = {}
    for face, kinds in triangles:
        if kinds:
            for a, b in zip(face, [*face[1:], face[0]]):
                if edges.pop((b, a), None) is None:
                    edges[a, b] = True
    ways = {}
    for a, b in edges:
        ways.setdefault(a, []).append(b)
    lines = []
    while ways:
        first = at = next(iter(ways))
        line = []
        while at in ways:
            line.append(points[at])
            step = ways[at].pop()
            if not ways[at]:
                del ways[at]
            at = step
            if at == first:
                break
        lines.append(simplify(line, near))
    return [line for line in lines if len(line) > 2 and not -max(hole, 0.02) < _area(line) < 0.02]


def _area(line):
    return sum(a[0] * b[1] - a[1] * b[0] for a, b in zip(line, [*line[1:], line[0]])) / 2


def footing(can_stand, height, low, high, cell, holes, notch=0.0, kept=(), folds=()):
    """
    The mesh for navigation: few large triangles over all that one can stand on. Holes are outlines to walk around. Where these and
    other borders leave a notch, wide as it may be, they are joined, so that whoever runs along them isn't caught. Folds are lines at
    which the ground bends.
    """
    holds = without_notches(can_stand, low, high, holes, notch, kept) if notch else can_stand
    sheet = Sheet()
    sheet.lattice(cell, low, high)
    for outline in contours(holds, low, high, *((0.25, 0.04) if notch else ())):
        sheet.line(outline, True)
    for hole in [] if notch else holes:
        sheet.area("hole", hole)
    for fold in folds:
        sheet.line(fold)
    flat, triangles = sheet.triangles()
    shape, shared = Solid(), {}
    for face, kinds in triangles:
        middle = sum((flat[i] for i in face), Vector((0, 0))) / 3
        if "hole" in kinds or not holds(*middle):
            continue
        for i in face:
            if i not in shared:
                shared[i] = len(shape.points)
                shape.points.append(Vector((flat[i].x, flat[i].y, height(flat[i].x, flat[i].y))))
        shape.faces.append([shared[i] for i in face])
        shape.colours.append([(1.0, 1.0, 1.0)] * 3)
    # A narrow triangle on a bank can be too steep to stand on, and would part the ground on both sides of it.
    for face in shape.faces:
        low, middle, high = sorted((shape.points[i] for i in face), key=lambda p: p.z)
        if abs((middle - low).cross(high - low).normalized().z) < 0.75:
            low.z = middle.z
    return shape


def without_notches(can_stand, low, high, holes, notch, kept, cell=0.2):
    """
    Where one can stand and a disc as wide as that fits, too. Ways that are narrower stay if they lead on, or to a place that is kept.
    Returns a function like the one it got.
    """
    from scipy import ndimage

    columns, rows = (round((high[i] - low[i]) / cell) + 1 for i in (0, 1))
    free = numpy.array([[0 < i < columns - 1 and 0 < j < rows - 1 and bool(can_stand(low[0] + i * cell, low[1] + j * cell)) for j in range(rows)]
                        for i in range(columns)])
    for hole in holes:
        (a, b), (c, d) = ([pick(p[k] for p in hole) for k in (0, 1)] for pick in (min, max))
        for i in range(max(0, math.floor((a - low[0]) / cell)), min(columns, math.ceil((c - low[0]) / cell) + 1)):
            for j in range(max(0, math.floor((b - low[1]) / cell)), min(rows, math.ceil((d - low[1]) / cell) + 1)):
                if free[i, j] and is_in(low[0] + i * cell, low[1] + j * cell, hole):
                    free[i, j] = False
    # Metres to what is in the way, and from where there is room back to there.
    far = ndimage.distance_transform_edt(free) * cell
    inside = notch / 2 - ndimage.distance_transform_edt(far < notch / 2) * cell
    pieces, _ = ndimage.label((far > ROOM) & (inside <= 0))
    for piece, where in enumerate(ndimage.find_objects(pieces), 1):
        where = tuple(slice(max(0, part.start - 4), part.stop + 4) for part in where)
        own = pieces[where] == piece
        beside = ndimage.binary_dilation(own, numpy.ones((3, 3))) & (inside[where] > 0)
        if ndimage.label(beside, numpy.ones((3, 3)))[1] > 1:
            own = ndimage.binary_dilation(own, iterations=round(ROOM / cell)) & (inside[where] <= 0)
            inside[where][own] = far[where][own]
    # What stands by itself is round, or one would have to turn back from its hollows. What has met another thing by it is one with it.
    filled, count = inside <= 0, -1
    while count != numpy.count_nonzero(filled):
        count = numpy.count_nonzero(filled)
        fill_hollows(filled, int(ROOM / cell), [((x - low[0]) / cell, (y - low[1]) / cell) for x, y in kept], 1.4 / cell)
    inside = numpy.minimum(inside, (ndimage.distance_transform_edt(~filled) - ndimage.distance_transform_edt(filled)) * cell)

    for x, y in kept:
        for i, j in numpy.argwhere(free):
            if math.hypot(low[0] + i * cell - x, low[1] + j * cell - y) < 1.4:
                inside[i, j] = max(inside[i, j], 5 * cell)
    inside = ndimage.gaussian_filter(inside, 1.0)

    def holds(x, y):
        u, v = (x - low[0]) / cell, (y - low[1]) / cell
        i, j = min(max(int(u), 0), columns - 2), min(max(int(v), 0), rows - 2)
        u, v = u - i, v - j
        return (inside[i, j] * (1 - u) + inside[i + 1, j] * u) * (1 - v) + (inside[i, j + 1] * (1 - u) + inside[i + 1, j + 1] * u) * v > 0
    return holds


def fill_hollows(filled, near, kept, room):
    """Blocks become their hulls, with those that are near, but for hollows around a place that is kept."""
    from scipy import ndimage

    blocks, _ = ndimage.label(ndimage.binary_dilation(filled, iterations=near))
    for block, where in enumerate(ndimage.find_objects(blocks), 1):
        if any(part.start < 2 or part.stop > size - 2 for part, size in zip(where, filled.shape)):
            continue
        corners = hull(numpy.argwhere(filled & (blocks == block)))
        hollow = numpy.zeros(filled.shape, bool)
        for i in range(where[0].start, where[0].stop):
            for j in range(where[1].start, where[1].stop):
                hollow[i, j] = not filled[i, j] and len(corners) > 2 and is_in(i, j, corners)
        pieces, count = ndimage.label(hollow)
        for piece in range(1, count + 1):
            spots = numpy.argwhere(pieces == piece)
            if all(numpy.hypot(*(spots - spot).T).min() > room for spot in kept):
                filled[pieces == piece] = True


def contours(holds, low, high, cell=0.5, near=0.12):
    """The outlines of where something holds, as closed lines."""
    columns, rows = (round((high[i] - low[i]) / cell) + 1 for i in (0, 1))
    inside = {
        (i, j): 0 < i < columns - 1 and 0 < j < rows - 1 and holds(low[0] + i * cell, low[1] + j * cell)
        for i in range(columns)
        for j in range(rows)
    }
    ways = {}

    def edge(a, b):
        """Where the border crosses the line between two points, to a sixteenth of a cell."""
        (ai, aj), (bi, bj) = a, b
        p, q = (Vector((low[0] + i * cell, low[1] + j * cell)) for i, j in ((ai, aj), (bi, bj)))
        for _ in range(4):
            middle = (p + q) / 2
            if holds(*middle) == inside[a]:
                p = middle
            else:
                q = middle
        return (p + q) / 2

    found = {}
    for i in range(columns - 1):
        for j in range(rows - 1):
            corners = [(i, j), (i + 1, j), (i + 1, j + 1), (i, j + 1)]
            cuts = []
            for k in range(4):
                a, b = corners[k], corners[(k + 1) % 4]
                if inside[a] != inside[b]:
                    cuts.append((tuple(sorted((a, b))), inside[a]))
            # The inside lies to the left of the way.
            starts, ends = [c for c, leaving in cuts if leaving], [c for c, leaving in cuts if not leaving]
            for start, end in zip(starts, ends):
                ways[start] = end
    lines = []
    while ways:
        key, line = next(iter(ways)), []
        while key in ways:
            if key not in found:
                found[key] = edge(*key)
            line.append(found[key])
            key = ways.pop(key)
        if len(line) > 2:
            lines.append(simplify(line, near))
    return [line for line in lines if len(line) > 2]


def simplify(line, near):
    """Leaves out corners of a closed line that lie near the straight way past them."""
    kept, spans = {0, len(line) // 2, len(line) - 1}, [(0, len(line) // 2), (len(line) // 2, len(line) - 1)]
    while spans:
        first, last = spans.pop()
        if last - first < 2:
            continue
        a, way = line[first], line[last] - line[first]
        far = [abs(way.cross(p - a)) / max(way.length, 1e-6) for p in line[first + 1 : last]]
        worst = max(range(len(far)), key=far.__getitem__)
        if far[worst] > near:
            middle = first + 1 + worst
            kept.add(middle)
            spans += [(first, middle), (middle, last)]
    return [line[i] for i in sorted(kept)]


def hull(points):
    """The outline around points."""
    points = sorted({(round(p[0], 4), round(p[1], 4)) for p in points})

    def half(points):
        chain = []
        for p in points:
            while len(chain) > 1 and _turn(chain[-2], chain[-1], p) <= 0:
                chain.pop()
            chain.append(p)
        return chain[:-1]

    return half(points) + half(points[::-1])


def _turn(a, b, c):
    return (b[0] - a[0]) * (c[1] - a[1]) - (b[1] - a[1]) * (c[0] - a[0])


def is_in(x, y, outline):
    odd = False
    for (ax, ay), (bx, by) in zip(outline, [*outline[1:], outline[0]]):
        if (ay > y) != (by > y) and x < ax + (y - ay) * (bx - ax) / (by - ay):
            odd = not odd
    return odd

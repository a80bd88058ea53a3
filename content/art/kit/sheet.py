"""
Builds the ground as a mesh of triangles. The borders between its colours can have any shape and stay sharp, without
textures or additional layers.
"""

import math

import numpy
from mathutils import Vector
from mathutils.geometry import delaunay_2d_cdt

from .solid import Solid

# The distance that people keep from obstacles, in metres, with a small reserve.
ROOM = 0.5


class Sheet:
    """Collects points, lines and areas. `triangles` creates a triangulation that contains all of them."""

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
        """Adds an area. `triangles` returns the name `kind` for each triangle in it."""
        first, around = len(self.points), list(range(len(corners)))
        if sum(a[0] * b[1] - a[1] * b[0] for a, b in zip(corners, [*corners[1:], corners[0]])) < 0:
            around.reverse()  # in the opposite order, everything outside the outline would belong to the area
        self.points += [Vector(p[:2]) for p in corners]
        self.areas.append([first + i for i in around])
        self.kinds.append(kind)

    def lattice(self, cell, low, high, pieces=lambda x, y: 1):
        """
        Adds a grid of squares with a diagonal each, between two corners. `pieces(x, y)` returns the number of parts
        into which an edge is split at that position. With 0, the edge is left out.
        """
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
        """
        Returns the points of the triangulation. Also returns for each triangle the numbers of its corners and the kinds
        of all areas that contain it.
        """
        points, _, faces, _, _, origins = delaunay_2d_cdt(self.points, self.lines, self.areas, 0, 1e-3, True)
        return points, [(face, [self.kinds[i] for i in origin]) for face, origin in zip(faces, origins)]


def union(outlines, near=0.05, hole=0.0):
    """
    Returns the borders of the union of all outlines. Holes in the union have borders of their own if their area is at
    least `hole`.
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
    next_points = {}
    for a, b in edges:
        next_points.setdefault(a, []).append(b)
    lines = []
    while next_points:
        first = at = next(iter(next_points))
        line = []
        while at in next_points:
            line.append(points[at])
            step = next_points[at].pop()
            if not next_points[at]:
                del next_points[at]
            at = step
            if at == first:
                break
        lines.append(simplify(line, near))
    return [line for line in lines if len(line) > 2 and not -max(hole, 0.02) < _area(line) < 0.02]


def _area(line):
    return sum(a[0] * b[1] - a[1] * b[0] for a, b in zip(line, [*line[1:], line[0]])) / 2


def footing(can_stand, height, low, high, cell, holes, notch=0.0, kept=(), folds=()):
    """
    Returns the mesh for navigation: few large triangles that cover the whole area where characters can stand. `holes`
    are outlines of obstacles. `folds` are lines at which the slope of the ground changes. With `notch`, gaps between
    obstacles are closed if they are narrower than this, so that players who run along the obstacles don't get caught in
    them.
    """
    contains = without_notches(can_stand, low, high, holes, notch, kept) if notch else can_stand
    sheet = Sheet()
    sheet.lattice(cell, low, high)
    for outline in contours(contains, low, high, *((0.25, 0.04) if notch else ())):
        sheet.line(outline, True)
    for hole in [] if notch else holes:
        sheet.area("hole", hole)
    for fold in folds:
        sheet.line(fold)
    flat, triangles = sheet.triangles()
    shape, shared = Solid(), {}
    for face, kinds in triangles:
        middle = sum((flat[i] for i in face), Vector((0, 0))) / 3
        if "hole" in kinds or not contains(*middle):
            continue
        for i in face:
            if i not in shared:
                shared[i] = len(shape.points)
                shape.points.append(Vector((flat[i].x, flat[i].y, height(flat[i].x, flat[i].y))))
        shape.faces.append([shared[i] for i in face])
        shape.colours.append([(1.0, 1.0, 1.0)] * 3)
    # A narrow triangle on a bank can be too steep to stand on. It would separate the ground on both sides of it, so
    # make it flatter.
    for face in shape.faces:
        low, middle, high = sorted((shape.points[i] for i in face), key=lambda p: p.z)
        if abs((middle - low).cross(high - low).normalized().z) < 0.75:
            low.z = middle.z
    return shape


def without_notches(can_stand, low, high, holes, notch, kept, cell=0.2):
    """
    Returns a function that says where characters can stand, without narrow gaps. A position stays free if a disc with
    the diameter `notch` fits there. Narrower passages stay free if they connect two free areas, or if they lead to a
    position in `kept`.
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
    # `far` is the distance to the next obstacle. `inside` is positive where a disc fits, and says how far it is to the
    # border of this area. All distances are in metres.
    far = ndimage.distance_transform_edt(free) * cell
    inside = notch / 2 - ndimage.distance_transform_edt(far < notch / 2) * cell
    pieces, _ = ndimage.label((far > ROOM) & (inside <= 0))
    for piece, region in enumerate(ndimage.find_objects(pieces), 1):
        region = tuple(slice(max(0, part.start - 4), part.stop + 4) for part in region)
        passage = pieces[region] == piece
        beside = ndimage.binary_dilation(passage, numpy.ones((3, 3))) & (inside[region] > 0)
        if ndimage.label(beside, numpy.ones((3, 3)))[1] > 1:
            passage = ndimage.binary_dilation(passage, iterations=round(ROOM / cell)) & (inside[region] <= 0)
            inside[region][passage] = far[region][passage]
    # Fill hollows in the outline of separate obstacles, because players would have to turn back there. This can connect
    # obstacles with each other, so repeat it until nothing changes.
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

    def contains(x, y):
        u, v = (x - low[0]) / cell, (y - low[1]) / cell
        i, j = min(max(int(u), 0), columns - 2), min(max(int(v), 0), rows - 2)
        u, v = u - i, v - j
        return (inside[i, j] * (1 - u) + inside[i + 1, j] * u) * (1 - v) + (inside[i, j + 1] * (1 - u) + inside[i + 1, j + 1] * u) * v > 0
    return contains


def fill_hollows(filled, near, kept, room):
    """Replaces each group of close obstacles with its convex hull, except for hollows around a position in `kept`."""
    from scipy import ndimage

    blocks, _ = ndimage.label(ndimage.binary_dilation(filled, iterations=near))
    for block, region in enumerate(ndimage.find_objects(blocks), 1):
        if any(part.start < 2 or part.stop > size - 2 for part, size in zip(region, filled.shape)):
            continue
        corners = hull(numpy.argwhere(filled & (blocks == block)))
        hollow = numpy.zeros(filled.shape, bool)
        for i in range(region[0].start, region[0].stop):
            for j in range(region[1].start, region[1].stop):
                hollow[i, j] = not filled[i, j] and len(corners) > 2 and is_in(i, j, corners)
        pieces, count = ndimage.label(hollow)
        for piece in range(1, count + 1):
            positions = numpy.argwhere(pieces == piece)
            if all(numpy.hypot(*(positions - position).T).min() > room for position in kept):
                filled[pieces == piece] = True


def contours(contains, low, high, cell=0.5, near=0.12):
    """Returns the outlines of the area in which `contains` returns true, as closed lines."""
    columns, rows = (round((high[i] - low[i]) / cell) + 1 for i in (0, 1))
    inside = {
        (i, j): 0 < i < columns - 1 and 0 < j < rows - 1 and contains(low[0] + i * cell, low[1] + j * cell)
        for i in range(columns)
        for j in range(rows)
    }
    next_points = {}

    def edge(a, b):
        """Returns where the border crosses the line between two points, with a precision of a sixteenth of a cell."""
        (ai, aj), (bi, bj) = a, b
        p, q = (Vector((low[0] + i * cell, low[1] + j * cell)) for i, j in ((ai, aj), (bi, bj)))
        for _ in range(4):
            middle = (p + q) / 2
            if contains(*middle) == inside[a]:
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
            # The area is on the left side of its outline.
            starts, ends = [c for c, leaving in cuts if leaving], [c for c, leaving in cuts if not leaving]
            for start, end in zip(starts, ends):
                next_points[start] = end
    lines = []
    while next_points:
        key, line = next(iter(next_points)), []
        while key in next_points:
            if key not in found:
                found[key] = edge(*key)
            line.append(found[key])
            key = next_points.pop(key)
        if len(line) > 2:
            lines.append(simplify(line, near))
    return [line for line in lines if len(line) > 2]


def simplify(line, near):
    """Removes corners of a closed line if they are close to a straight line between the remaining ones."""
    kept, spans = {0, len(line) // 2, len(line) - 1}, [(0, len(line) // 2), (len(line) // 2, len(line) - 1)]
    while spans:
        first, last = spans.pop()
        if last - first < 2:
            continue
        a, direction = line[first], line[last] - line[first]
        far = [abs(direction.cross(p - a)) / max(direction.length, 1e-6) for p in line[first + 1 : last]]
        worst = max(range(len(far)), key=far.__getitem__)
        if far[worst] > near:
            middle = first + 1 + worst
            kept.add(middle)
            spans += [(first, middle), (middle, last)]
    return [line[i] for i in sorted(kept)]


def hull(points):
    """Returns the convex hull of points."""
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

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
# Metres around a position that must stay accessible.
KEPT_RADIUS = 1.4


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


def union(outlines, tolerance=0.05, min_hole=0.0):
    """
    Returns the borders of the union of all outlines. They can be `tolerance` metres away from the exact ones. Holes in
    the union have borders of their own if their area is at least `min_hole`.
    """
    sheet = Sheet()
    for outline in outlines:
        sheet.area("", outline)
    points, triangles = sheet.triangles()
    # An edge inside the union belongs to two triangles, which have it in opposite directions. Keep only the others.
    edges = {}
    for face, kinds in triangles:
        if kinds:
            for a, b in zip(face, [*face[1:], face[0]]):
                if (b, a) in edges:
                    del edges[b, a]
                else:
                    edges[a, b] = True

    # Connect the edges to closed lines.
    next_points = {}
    for a, b in edges:
        next_points.setdefault(a, []).append(b)
    lines = []
    while next_points:
        first = point = next(iter(next_points))
        line = []
        while point in next_points:
            line.append(points[point])
            following = next_points[point].pop()
            if not next_points[point]:
                del next_points[point]
            point = following
            if point == first:
                break
        lines.append(simplify(line, tolerance))

    # The areas of holes are negative. Parts and holes below 0.02 square metres are only inaccuracies.
    return [line for line in lines if len(line) > 2 and (_area(line) >= 0.02 or _area(line) <= -max(min_hole, 0.02))]


def _area(line):
    """Returns the area inside a closed line. It is negative if the line runs clockwise."""
    return sum(a[0] * b[1] - a[1] * b[0] for a, b in zip(line, [*line[1:], line[0]])) / 2


def navigation_mesh(can_stand, height, low, high, cell, holes, notch=0.0, kept=(), folds=()):
    """
    Returns the mesh for navigation: few large triangles that cover the whole area where characters can stand, between
    the corners `low` and `high`. `can_stand(x, y)` says whether a position belongs to it, and `height(x, y)` returns its
    z. `holes` are outlines of obstacles. `folds` are lines at which the slope of the ground changes. With `notch`, gaps
    between obstacles are closed if they are narrower than this, so that players who run along the obstacles don't get
    caught in them. Positions in `kept` stay accessible.
    """
    sheet = Sheet()
    sheet.lattice(cell, low, high)
    if notch:
        contains = without_notches(can_stand, low, high, holes, notch, kept)
        outlines = contours(contains, low, high, cell=0.25, tolerance=0.04)
        holes = []  # the outlines already contain them
    else:
        contains = can_stand
        outlines = contours(contains, low, high)
    for outline in outlines:
        sheet.line(outline, closed=True)
    for hole in holes:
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
        a, b, c = sorted((shape.points[i] for i in face), key=lambda p: p.z)
        if abs((b - a).cross(c - a).normalized().z) < 0.75:
            a.z = b.z
    return shape


def without_notches(can_stand, low, high, holes, notch, kept, cell=0.2):
    """
    Returns a function that says where characters can stand, without narrow gaps. A position stays free if a disc with
    the diameter `notch` fits there. Narrower passages stay free if they connect two free areas, or if they lead to a
    position in `kept`.
    """
    from scipy import ndimage

    # Find out for each point of a grid whether a character can stand there. The border of the grid is never free.
    columns, rows = (round((high[i] - low[i]) / cell) + 1 for i in (0, 1))
    free = numpy.zeros((columns, rows), bool)
    for i in range(1, columns - 1):
        for j in range(1, rows - 1):
            free[i, j] = can_stand(low[0] + i * cell, low[1] + j * cell)
    for hole in holes:
        xs, ys = ([p[k] for p in hole] for k in (0, 1))
        first_column, last_column = math.floor((min(xs) - low[0]) / cell), math.ceil((max(xs) - low[0]) / cell)
        first_row, last_row = math.floor((min(ys) - low[1]) / cell), math.ceil((max(ys) - low[1]) / cell)
        for i in range(max(0, first_column), min(columns, last_column + 1)):
            for j in range(max(0, first_row), min(rows, last_row + 1)):
                if free[i, j] and is_in(low[0] + i * cell, low[1] + j * cell, hole):
                    free[i, j] = False

    # `to_obstacle` is the distance to the next obstacle. `inside` is positive where a disc fits, and says how far it is
    # to the border of this area. All distances are in metres.
    to_obstacle = ndimage.distance_transform_edt(free) * cell
    inside = notch / 2 - ndimage.distance_transform_edt(to_obstacle < notch / 2) * cell

    # Keep the narrow passages that touch more than one free area.
    passages, _ = ndimage.label((to_obstacle > ROOM) & (inside <= 0))
    for number, region in enumerate(ndimage.find_objects(passages), 1):
        region = tuple(slice(max(0, part.start - 4), part.stop + 4) for part in region)
        passage = passages[region] == number
        beside = ndimage.binary_dilation(passage, numpy.ones((3, 3))) & (inside[region] > 0)
        _, free_areas = ndimage.label(beside, numpy.ones((3, 3)))
        if free_areas > 1:
            passage = ndimage.binary_dilation(passage, iterations=round(ROOM / cell)) & (inside[region] <= 0)
            inside[region][passage] = to_obstacle[region][passage]

    # Fill hollows in the outline of separate obstacles, because players would have to turn back there. This can connect
    # obstacles with each other, so repeat it until nothing changes.
    filled, count = inside <= 0, -1
    while count != numpy.count_nonzero(filled):
        count = numpy.count_nonzero(filled)
        fill_hollows(filled, int(ROOM / cell), [((x - low[0]) / cell, (y - low[1]) / cell) for x, y in kept], KEPT_RADIUS / cell)
    inside = numpy.minimum(inside, (ndimage.distance_transform_edt(~filled) - ndimage.distance_transform_edt(filled)) * cell)

    for x, y in kept:
        for i, j in numpy.argwhere(free):
            if math.hypot(low[0] + i * cell - x, low[1] + j * cell - y) < KEPT_RADIUS:
                inside[i, j] = max(inside[i, j], 5 * cell)
    inside = ndimage.gaussian_filter(inside, 1.0)

    def contains(x, y):
        # Interpolate between the four nearest points of the grid.
        u, v = (x - low[0]) / cell, (y - low[1]) / cell
        i, j = min(max(int(u), 0), columns - 2), min(max(int(v), 0), rows - 2)
        u, v = u - i, v - j
        front = inside[i, j] * (1 - u) + inside[i + 1, j] * u
        back = inside[i, j + 1] * (1 - u) + inside[i + 1, j + 1] * u
        return front * (1 - v) + back * v > 0
    return contains


def fill_hollows(filled, near, kept, room):
    """
    Replaces each group of close obstacles with its convex hull, except for hollows that are less than `room` away from a
    position in `kept`. Obstacles are close if the gap between them is at most twice `near`. All lengths are in cells of
    the grid.
    """
    from scipy import ndimage

    blocks, _ = ndimage.label(ndimage.binary_dilation(filled, iterations=near))
    for block, region in enumerate(ndimage.find_objects(blocks), 1):
        if any(part.start < 2 or part.stop > size - 2 for part, size in zip(region, filled.shape)):
            continue  # this is the border of the whole area, not a separate obstacle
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


def contours(contains, low, high, cell=0.5, tolerance=0.12):
    """
    Returns the outlines of the area in which `contains` returns true, as closed lines. They can be `tolerance` metres
    away from the exact ones.
    """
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

    for i in range(columns - 1):
        for j in range(rows - 1):
            # Find the sides of the cell at which a walk around it leaves or enters the area. The outline runs between
            # them, with the area on its left side.
            corners = [(i, j), (i + 1, j), (i + 1, j + 1), (i, j + 1)]
            leaving, entering = [], []
            for a, b in zip(corners, [*corners[1:], corners[0]]):
                if inside[a] != inside[b]:
                    (leaving if inside[a] else entering).append(tuple(sorted((a, b))))
            next_points.update(zip(leaving, entering))

    found = {}
    lines = []
    while next_points:
        key, line = next(iter(next_points)), []
        while key in next_points:
            if key not in found:
                found[key] = edge(*key)
            line.append(found[key])
            key = next_points.pop(key)
        if len(line) > 2:
            lines.append(simplify(line, tolerance))
    return [line for line in lines if len(line) > 2]


def simplify(line, tolerance):
    """
    Removes corners of a closed line if they are within `tolerance` of a straight line between the remaining ones.
    """
    kept, spans = {0, len(line) // 2, len(line) - 1}, [(0, len(line) // 2), (len(line) // 2, len(line) - 1)]
    while spans:
        first, last = spans.pop()
        if last - first < 2:
            continue
        a, direction = line[first], line[last] - line[first]
        distances = [abs(direction.cross(p - a)) / max(direction.length, 1e-6) for p in line[first + 1 : last]]
        if max(distances) > tolerance:
            middle = first + 1 + distances.index(max(distances))
            kept.add(middle)
            spans += [(first, middle), (middle, last)]
    return [line[i] for i in sorted(kept)]


def hull(points):
    """Returns the convex hull of points."""
    points = sorted({(round(p[0], 4), round(p[1], 4)) for p in points})

    def half(points):
        """Returns the lower half, or the upper one if the points are in the opposite order."""
        chain = []
        for p in points:
            while len(chain) > 1 and _turn(chain[-2], chain[-1], p) <= 0:
                chain.pop()
            chain.append(p)
        return chain[:-1]

    return half(points) + half(points[::-1])


def _turn(a, b, c):
    """Returns a positive value if the way from a over b to c turns left, and a negative one if it turns right."""
    return (b[0] - a[0]) * (c[1] - a[1]) - (b[1] - a[1]) * (c[0] - a[0])


def is_in(x, y, outline):
    """Returns whether a point is inside an outline. From there, a line to the right crosses the outline an odd number of times."""
    is_odd = False
    for (ax, ay), (bx, by) in zip(outline, [*outline[1:], outline[0]]):
        if (ay > y) != (by > y) and x < ax + (y - ay) * (bx - ax) / (by - ay):
            is_odd = not is_odd
    return is_odd

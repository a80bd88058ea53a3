"""Ground for walking on: level terraces with banks between them, joined by ramps along a path.

The sheet of the ground and the mesh for navigation come from the same lines, so feet and grass always agree.
"""

import math

from mathutils import Vector
from mathutils.geometry import delaunay_2d_cdt

from .solid import Solid, step

BANK = 0.16  # how far a bank leans back


class Terraces:
    """
    Lies between y = -reach and reach. `levels` are the heights from south to north, `edges` the lines y(x) between them,
    `path` is x(y), `ramp` the length of the slope on each side of an edge.
    """

    def __init__(self, levels, edges, path, width=1.3, ramp=3.4, reach=48):
        self.levels, self.edges, self.path = levels, edges, path
        self.width, self.ramp, self.reach = width, ramp, reach

    def x(self, u, y):
        """Columns near the path follow its bends, those further off run straight."""
        return u + self.path(y) * step(24, 3, abs(u))

    def column(self, x, y):
        """Which u runs through a point."""
        u = x
        for _ in range(12):
            u = x - self.path(y) * step(24, 3, abs(u))
        return u

    def borders(self, u):
        """Where the column u crosses the edges, with the ends of the ground at both sides."""
        found = [-self.reach]
        for edge in self.edges:
            y = edge(u)
            for _ in range(4):
                y = edge(self.x(u, y))
            found.append(y)
        return found + [self.reach]

    def on_ramp(self, u):
        return step(self.width + 1.4, self.width + 0.7, abs(u))

    def height(self, u, y, level, borders):
        """The height of a point that belongs to a level."""
        slope = flat = self.levels[level]
        for other, border in ((level - 1, borders[level]), (level + 1, borders[level + 1])):
            if 0 <= other < len(self.levels):
                middle = (self.levels[other] + flat) / 2
                away = min(abs(y - border) / self.ramp, 1)
                slope += (middle - flat) * (1 - away)
        return flat + (slope - flat) * self.on_ramp(u)

    def level_at(self, x, y):
        return sum(y > edge(x) for edge in self.edges)

    def z(self, x, y):
        """The height of the ground under a point."""
        u = self.column(x, y)
        return self.height(u, y, self.level_at(x, y), self.borders(u))

    def sheet(self, columns, spacing, paint, bank):
        """The ground. Paint(x, y, u, level) gives a corner's colour, and bank(x, y) that of a stretch of the steps
        between levels."""
        ground = Solid()
        spans = self.borders(0)
        counts = [max(2, round((b - a) / spacing)) for a, b in zip(spans, spans[1:])]
        for left, right in zip(columns, columns[1:]):
            rims = {u: self.borders(u) for u in (left, right)}
            for level in range(len(self.levels)):
                rows = counts[level]
                sides = []
                for u in (left, right):
                    low = rims[u][level] + (BANK * (1 - self.on_ramp(u)) if level else 0)
                    ys = [low + (rims[u][level + 1] - low) * i / rows for i in range(rows + 1)]
                    sides.append([Vector((self.x(u, y), y, self.height(u, y, level, rims[u]))) for y in ys])
                for a, b, c, d in zip(sides[0], sides[1], sides[1][1:], sides[0][1:]):
                    ground.add([a, b, c, d], [(0, 1, 2, 3)], lambda p: paint(p.x, p.y, self.column(p.x, p.y), level))
                if level:
                    feet = [
                        Vector(
                            (self.x(u, rims[u][level]), rims[u][level], self.height(u, rims[u][level], level - 1, rims[u]))
                        )
                        for u in (left, right)
                    ]
                    if max(sides[0][0].z - feet[0].z, sides[1][0].z - feet[1].z) > 0.01:
                        middle = (feet[0] + feet[1]) / 2
                        ground.add([*feet, sides[1][0], sides[0][0]], [(0, 1, 2, 3)], bank(middle.x, middle.y))
        return ground

    def walkable(self, limit, holes, margin=0.75):
        """Few large triangles over all that one can stand on, within |x|, |y| <= limit; holes are closed outlines."""
        points, lines = [], []

        def line(corners, closed=False):
            first = len(points)
            points.extend(corners)
            lines.extend((first + i, first + i + 1) for i in range(len(corners) - 1))
            if closed:
                lines.append((first + len(corners) - 1, first))

        line([(-limit, -limit), (limit, -limit), (limit, limit), (-limit, limit)], True)
        inner, outer = self.width + 0.7, self.width + 1.4
        across = [limit * 1.3 * i / 26 for i in range(27) if limit * 1.3 * i / 26 > outer]
        for number in range(1, len(self.edges) + 1):

            def run(us, offsets):
                line(
                    [(self.x(u, y), y) for u, y in ((u, self.borders(u)[number] + offset) for u, offset in zip(us, offsets))]
                )

            for side in (-1, 1):
                for offset in (-margin, margin):  # a bank and the wall upon it keep people off
                    run([side * u for u in [outer] + across], [offset] * 99)
                for u in (inner, outer):  # and so do the flanks of a ramp
                    run([side * u] * 9, [self.ramp * i / 4 for i in range(-4, 5)])
            for offset in (-self.ramp, 0, self.ramp):
                run([-outer, -inner, 0, inner, outer], [offset] * 5)
        for hole in holes:
            line(hole, True)

        flat, _, triangles, *_ = delaunay_2d_cdt([Vector(p) for p in points], lines, [], 0, 1e-4)
        mesh, shared = Solid(), {}
        for triangle in triangles:
            corners = [flat[i] for i in triangle]
            middle = sum(corners, Vector((0, 0))) / 3
            if max(abs(middle.x), abs(middle.y)) > limit or any(_inside(middle, hole) for hole in holes):
                continue
            if self._on_bank(middle, margin):
                continue
            level, face = self.level_at(middle.x, middle.y), []
            for index, p in zip(triangle, corners):
                u = self.column(p.x, p.y)
                rims = self.borders(u)
                z = self.height(u, min(max(p.y, rims[level]), rims[level + 1]), level, rims)
                key = index, round(z, 3)
                if key not in shared:
                    shared[key] = len(mesh.points)
                    mesh.points.append(Vector((p.x, p.y, z)))
                face.append(shared[key])
            mesh.faces.append(face)
            mesh.colours.append([(1.0, 1.0, 1.0)] * 3)
        return mesh

    def _on_bank(self, point, margin):
        u = abs(self.column(point.x, point.y))
        room = 0 if u < self.width + 0.7 else self.ramp if u < self.width + 1.4 else margin
        return any(abs(point.y - border) < room for border in self.borders(self.column(point.x, point.y))[1:-1])


def ring(x, y, radius, sides=7):
    """The outline of something round to walk around."""
    return [
        (x + radius * math.cos(2 * math.pi * i / sides), y + radius * math.sin(2 * math.pi * i / sides))
        for i in range(sides)
    ]


def _inside(point, outline):
    odd = False
    for (ax, ay), (bx, by) in zip(outline, outline[1:] + outline[:1]):
        if (ay > point.y) != (by > point.y) and point.x < ax + (point.y - ay) * (bx - ax) / (by - ay):
            odd = not odd
    return odd

"""
The rock of the hollow: a round chamber under a vault, the hall that leads into it, and the way up to the evening. The game leaves out
whole parts of it that stand before the hero, so a camera that looks in from outside sees nothing but its inside.
"""

import math
import random

from mathutils import Matrix, Vector, noise
from mathutils.geometry import delaunay_2d_cdt

from kit.palette import GOLD, INK, MANA, NIGHT, PARCHMENT, mix
from kit.solid import Solid, place, shade, step

ROCK = mix(mix(PARCHMENT, NIGHT, 0.55), MANA, 0.06)
SLAB = mix(mix(PARCHMENT, NIGHT, 0.61), GOLD, 0.03)
JOINT = mix(SLAB, INK, 0.42)
DARK = mix(NIGHT, INK, 0.35)

CENTRE, RADIUS = Vector((0, 4, 0)), 16.0
# Openings in the chamber's wall, in its far side towards the evening and in the near one to the hall: half their width,
# and the height at which they become round.
ARCH, ARCH_R, ARCH_Z = 20.0, 6.3, 3.3
MOUTH, MOUTH_R, MOUTH_Z = -12.0, 4.2, 3.4
# Round gates: out into the evening at the top of the stairs, and back into the valley at the hall's end.
EVENING, EVENING_R = Vector((-4.5, 46, 7.1)), 3.1
BACK, BACK_R = Vector((0, -37, 1.5)), 1.94
HALL, HIGH = 9.0, 10.5  # half the hall's width, and its height
DOOR = MOUTH - 1.3  # where it begins, behind the chamber's wall
STAIRS, RISE = 12, 1.05  # how many there are, and how deep each is
FOOT = EVENING.y - 1.2 - STAIRS * RISE  # where they begin
LOW = 4.7  # how high they lead: into the gate, whose lowest stones lie in the ground

# Towards the sun, as hollow.scene turns it.
TURN, RISEN = math.radians(-7.1), math.radians(9.2)
SUN = Vector((math.sin(TURN) * math.cos(RISEN), math.cos(TURN) * math.cos(RISEN), math.sin(RISEN)))


def sees_sun(p):
    """Whether any of it may get past the arch and the opening to the hall, as rock.shader has it, or a hand's breadth beside that."""
    beside = 0.15
    if p.y > ARCH - beside:
        return True
    at = p + SUN * ((ARCH - p.y) / SUN.y)
    if math.hypot(at.x, max(at.z - ARCH_Z, 0)) > ARCH_R + 0.5 + beside:
        return False
    return p.y > MOUTH - 0.8 - beside or abs((p + SUN * ((MOUTH - p.y) / SUN.y)).x) < MOUTH_R + 0.2 + beside


def tell_sun(shape):
    """Gives no alpha to faces on which the sun never shines: the game has less to do there."""
    for number, face in enumerate(shape.faces):
        first, *rest = (shape.points[i] for i in face)
        normal = (rest[0] - first).cross(rest[1] - first).normalized()
        shines = normal.dot(SUN) > -0.06 or normal.z > 0
        shines = shines and any(sees_sun(p) for b, c in zip(rest, rest[1:]) for p in spread(first, b, c))
        shape.colours[number] = [(*colour[:3], float(shines)) for colour in shape.colours[number]]
    return shape


def spread(a, b, c, step=0.3):
    """Points all over a triangle, its corners among them."""
    count = math.ceil(max((b - a).length, (c - b).length, (a - c).length) / step)
    return (a + (b - a) * (i / count) + (c - a) * (j / count) for i in range(count + 1) for j in range(count + 1 - i))


def inward(shape, eye):
    """Turns faces towards a point, or to the one that a function gives for their middle."""
    for number, face in enumerate(shape.faces):
        a, b, c = (shape.points[i] for i in face[:3])
        middle = (a + b + c) / 3
        if (b - a).cross(c - a).dot((eye(middle) if callable(eye) else eye) - middle) < 0:
            shape.faces[number] = face[::-1]
            shape.colours[number] = shape.colours[number][::-1]
    return shape


def rockface(points, dice, dim=lambda p: 0.0):
    """A skin of facets over columns of points. Dim says how much darker than usual it is at a place."""
    shape = Solid()
    for i in range(len(points) - 1):
        for j in range(len(points[i]) - 1):
            a, b, c, d = points[i][j], points[i + 1][j], points[i + 1][j + 1], points[i][j + 1]
            for face in (((a, b, c), (a, c, d)) if (i + j) % 2 else ((a, b, d), (b, c, d))):
                middle = sum(face, Vector()) / 3
                shape.add(face, [(0, 1, 2)], shade(ROCK, dice.uniform(-0.10, 0.06) - dim(middle)))
    return shape


def slabs():
    """
    The floor: slabs laid in rings in the chamber and in rows in the hall, with dark joints between them. It goes on a little beyond
    the walls, for whoever looks in from there; the last row ends along the outermost ring.
    """
    dice, shape = random.Random(3), Solid()
    radii = [0, 1.5, 3.1, 4.9, 6.8, 8.9, 11.0, 13.2, 15.4, 17.8]
    y, end, ring = BACK.y - 14.0, DOOR + 0.9, radii[-1] + 0.035

    while y < end - 0.1:
        far, near = min(end, y + dice.uniform(1.5, 2.2)), max(y, BACK.y - 0.6)
        x = -20 + dice.uniform(-1, 1)
        while x < 20:
            wide = dice.uniform(1.7, 3.4)
            bends = 4 if far > CENTRE.y - ring else 1
            back = [x + (wide - 0.07) * (1 - i / bends) for i in range(bends + 1)]
            slab = [(x, near, 0), (back[0], near, 0)]
            slab += [(at, min(far - 0.07, CENTRE.y - math.sqrt(max(0, ring**2 - at**2))), 0) for at in back]
            tone = shade(SLAB, dice.uniform(-0.10, 0.07))
            if far > near and min(abs(x), abs(x + wide)) < HALL + 1.5:
                shape.add(slab, [tuple(range(len(slab)))], tone)
            x += wide
        y = far
    for inner, outer in zip(radii, radii[1:]):
        count = max(6, round(math.tau * (inner + outer) / 2 / 2.6))
        turn = dice.uniform(0, 1)
        edges = [turn + (i + dice.uniform(-0.14, 0.14)) / count * math.tau for i in range(count)]
        for a, b in zip(edges, [*edges[1:], edges[0] + math.tau]):
            bends = max(2, round((b - a) * outer / 1.1))
            gap = 0.035
            near, far = gap / max(inner, 0.4), gap / outer
            rim = [(outer - gap, a + far + (b - a - 2 * far) * j / bends) for j in range(bends + 1)]
            rim += [(inner + gap, b - near - (b - a - 2 * near) * j / bends) for j in range(bends + 1)]
            top = [CENTRE + Vector((r * math.cos(t), r * math.sin(t), 0)) for r, t in rim]
            shape.add(top, [tuple(range(len(top)))], shade(SLAB, dice.uniform(-0.10, 0.07)))
    # What lies below them comes last: then it is drawn only where it shows. It has corners wherever light and air may change.
    sides, rings = 32, [0, 3.1, 6.8, 11, 15.4, 17.9]
    points = [CENTRE + Vector((r * math.cos(t), r * math.sin(t), -0.01)) for r in rings for t in (math.tau * i / sides for i in range(sides))]
    shape.add(points, [(i, sides + i, sides + (i + 1) % sides) for i in range(sides)], JOINT)
    shape.add(points, [(j + i, j + sides + i, j + sides + (i + 1) % sides, j + (i + 1) % sides)
                       for j in range(sides, sides * 5, sides) for i in range(sides)], JOINT)
    for colour, x, start, end in ((JOINT, HALL + 1.5, BACK.y - 0.6, DOOR + 1), (SLAB, 16, ARCH - 2, EVENING.y + 14)):
        across, along = (round(length / 2.6) for length in (2 * x, end - start))
        points = [(-x + 2 * x * i / across, start + (end - start) * j / along, -0.02) for j in range(along + 1) for i in range(across + 1)]
        row = across + 1
        shape.add(points, [(k, k + 1, k + 1 + row, k + row) for j in range(along) for k in range(j * row, j * row + across)], colour)
    return shape


def parted(shape, key):
    """Its faces by what a function says of each one's number and middle."""
    parts = {}
    for number, (face, colours) in enumerate(zip(shape.faces, shape.colours)):
        points = [shape.points[i] for i in face]
        part = parts.setdefault(key(number, sum(points, Vector()) / len(points)), Solid())
        part.add(points, [range(len(points))], JOINT)
        part.colours[-1] = colours
    return parts


def part(name, shape, front=None):
    """
    A part of a room's wall or vault. It stands on a plane before which all of the room lies, and looks where that is: so the game
    knows from where it would be seen from behind.
    """
    low = max(0, min(p.z for p in shape.points)) + 9  # hardly a camera gets higher beside a wall
    faces = [[shape.points[i] for i in face] for face in shape.faces]
    faces = [face for face in faces if max(p.z for p in face) < low]
    front = (front or sum(((b - a).cross(c - a) for a, b, c, *_ in faces), Vector())).normalized()
    points = [p for face in faces for p in face]
    middle = sum(points, Vector()) / len(points)
    at = middle + front * max((p - middle).dot(front) for p in points)
    return thing(name, shape, Matrix.Translation(at) @ front.to_track_quat("-Y", "Z").to_matrix().to_4x4())


def thing(name, shape, stands=Matrix()):
    """With where the sun shines on it."""
    shape, back = tell_sun(shape), stands.inverted()
    shape.points = [back @ p for p in shape.points]
    made = place(shape.mesh(name))
    made.matrix_world = stands
    return made


def parts(name, shape, key):
    return [part(f"{name} {number}", piece) for number, (_, piece) in enumerate(sorted(parted(shape, key).items()))]


def side_of(number, rows, high):
    """Whether a face of a skin that leads over from wall to wall belongs to one, to the vault or to the other; these are so many rows high."""
    row = number // 2 % rows
    return (row >= high) + (row >= rows - high),


def walls():
    """The chamber's wall between its two openings, leaning in to a vault."""
    dice, things = random.Random(8), []
    for side, name in ((-1, "chamber a"), (1, "chamber b")):
        grid = half_round(side)
        shape, rows = inward(rockface(grid, dice, vault), CENTRE + Vector((0, 0, 4))), len(grid[0]) - 1
        things += parts(name, shape, lambda number, _: number // (2 * rows) * 5 // (len(grid) - 1))
    return things


def partitions():
    """
    What parts the chamber from the way up and from the hall: a wall on both sides of each opening, wider than the rooms, so that nobody
    sees past it into the other one. Each half is a part of its own.
    """
    wide, narrow = above(ARCH_R, ARCH_Z), above(MOUTH_R, MOUTH_Z)
    far = (arch(ARCH_R, ARCH_Z, has_back=True), ARCH, 0), (wide, ARCH, 0), (wide, ARCH + 1.38, 180)
    near = (arch(MOUTH_R, MOUTH_Z), MOUTH, 180), (narrow, MOUTH - 0.7, 180), (arch(MOUTH_R, MOUTH_Z, 0.2), DOOR, 0), (narrow, DOOR, 0)
    things = []
    for name, sheets in (("arch", far), ("mouth", near)):
        for side, end in ((0, "left"), (1, "right")):
            half = Solid()
            for halves, y, turn in sheets:
                half.put(halves[1 - side if turn else side], (0, y, 0), turn)
            things.append(thing(f"{name} {end}", half))
    return things


def half_round(side):
    """The chamber's wall on one side, from the arch to the opening to the hall."""
    far, near, columns = math.asin((ARCH_R + 1.0) / RADIUS), math.asin((MOUTH_R + 1.0) / RADIUS), 30
    turns = (math.pi / 2 + side * (far + (math.pi - far - near) * i / (columns - 1)) for i in range(columns))
    return [[on_wall(t, -0.5 + j * 1.75, 0 < i < columns - 1) for j in range(13)] for i, t in enumerate(turns)]


def vault(p):
    """Towards the top it gets darker, never black."""
    return 0.42 * step(3, 17, p.z)


def on_wall(t, z, rough=True):
    r = RADIUS + 0.6 - 0.05 * max(0, z - 5) ** 1.75
    p = Vector((math.cos(t) * 5, math.sin(t) * 5, z * 0.3))
    if rough:
        # Nobody gets behind a bulge.
        r += max(-1.4, 2.2 * noise.noise(p * 0.55) + 1.1 * noise.noise(p * 1.4 + Vector((9, 1, 4))))
        z += 0.7 * noise.noise(p * 1.7)
    return CENTRE + Vector((r * math.cos(t), r * math.sin(t), z))


def arch(radius, spring, deep=1.2, has_back=False):
    """
    Hewn stones around an opening that is looked through along y, its front towards -y, and perhaps from both sides: the half towards
    greater x, with the stone in the middle, and the other one.
    """
    dice, halves = random.Random(5), (Solid(), Solid())
    inner, outer = radius, radius + 0.9 + 0.1 * radius

    def block(corners, out, colour):
        front = [Vector((x, -out, z)) for x, z in corners]
        middle = sum(front, Vector()) / 4
        face = [middle + (p - middle) * 0.86 - Vector((0, 0.16, 0)) for p in front]
        back = [Vector((x, deep, z)) for x, z in corners]
        part = Solid().add(face, [(0, 1, 2, 3)], colour)
        if has_back:
            part.add(back, [(0, 1, 2, 3)], shade(colour, -0.1))
        for i in range(4):
            j = (i + 1) % 4
            part.add([front[i], front[j], face[j], face[i]], [(0, 1, 2, 3)], shade(colour, 0.10))
            part.add([back[i], back[j], front[j], front[i]], [(0, 1, 2, 3)], shade(colour, -0.04))
        # All of it is seen from before it.
        halves[middle.x < -0.01].put(inward(part, lambda p: 2 * p - middle - Vector((0, (deep + out) / 2, 0))))

    for side in (-1, 1):
        z = -0.3
        while z < spring - 0.05:
            high = min(spring, z + dice.uniform(0.85, 1.3))
            high = spring if spring - high < 0.5 else high
            block([(side * inner, z), (side * (outer + dice.uniform(-0.1, 0.35)), z), (side * (outer + 0.1), high), (side * inner, high)],
                  dice.uniform(0.55, 0.8), shade(ROCK, dice.uniform(0.02, 0.2)))
            z = high
    count = 13 if radius > 4 else 9
    for i in range(count):
        a, b = (math.pi * (i + k) / count for k in (0, 1))
        key = 0.5 if i == count // 2 else dice.uniform(0, 0.2)
        corners = [(r * math.cos(t), spring + r * math.sin(t)) for r, t in ((inner, a), (outer + key, a), (outer + key, b), (inner, b))]
        block(corners, 0.95 if i == count // 2 else dice.uniform(0.55, 0.8), shade(ROCK, dice.uniform(0.02, 0.2)))
    return halves


def above(radius, spring):
    """The wall around an arch, up to the vault and on past the sides of all rooms, in two halves."""
    dice, grid, outer = random.Random(6), [], radius + 0.6 + 0.1 * radius
    for i in range(17):
        t = math.pi * i / 16
        column = []
        for j in range(12):
            r = outer + j * (26 - outer) / 11
            x, z = r * math.cos(t), spring + r * math.sin(t)
            # It is flat where only a camera outside sees it, from its edge.
            jag = 1.1 * noise.noise(Vector((x * 0.3, z * 0.3, 3))) * step(radius + 5, radius + 2, abs(x)) if j else 0
            column.append(Vector((x, 0.2 - 0.06 * min(j, 7) ** 2 * math.sin(t) + jag, max(z, -0.5))))
        grid.append(column)
    # Down to the ground beside it.
    grid = [[Vector((p.x, p.y, -0.5)) for p in grid[0]], *grid, [Vector((p.x, p.y, -0.5)) for p in grid[-1]]]
    halves = parted(inward(rockface(grid, dice, vault), Vector((0, -30, 4))), lambda _, p: p.x < 0)
    return halves[False], halves[True]


def evening_way():
    """From the arch to the stairs, and up to the round gate that lets the evening in."""
    dice, grid = random.Random(21), way_round()
    start, end = ARCH + 0.5, EVENING.y
    shape = inward(rockface(grid, dice), lambda p: Vector((EVENING.x * (p.y - start) / (end - start), p.y, 3)))
    return [*parts("way", shape, lambda number, _: (*side_of(number, 12, 3), number // 24 // 6)), part("way end", around(EVENING, EVENING_R, 30))]


def way_round():
    """Its walls and vault, from one side to the other."""
    start, end, grid = ARCH + 0.5, EVENING.y, []
    for i in range(12):
        share = i / 11
        wide = 7.8 + 3.4 * math.sin(math.pi * min(0.75, share))
        column = []
        for j in range(13):
            t = math.pi * j / 12
            r = wide + (2.0 * noise.noise(Vector((share * 5, t * 2.2, 7))) if i else 0)
            wide_here = r * math.copysign(abs(math.cos(t)) ** 0.6, math.cos(t))
            column.append(Vector((EVENING.x * share + wide_here, start + (end - start) * share, -0.5 + r * 1.45 * math.sin(t))))
        grid.append(column)
    return grid


def stairs():
    """
    Broad steps between two low walls. They rise a little on their way, as horses like them, so that feet that go straight from edge
    to edge neither float nor sink in.
    """
    dice, shape = random.Random(9), Solid()
    lip, wide, worn = 0.1, 3.1, mix(SLAB, PARCHMENT, 0.36)
    low, high = EVENING.x - wide, EVENING.x + wide
    for i in range(STAIRS):
        near = FOOT + i * RISE
        edge, far = near + 0.17, near + RISE if i < STAIRS - 1 else EVENING.y
        front, back = LOW * i / STAIRS, LOW * (i + 1) / STAIRS - lip
        level = front + (back - front) * 0.17 / RISE
        cuts = [low, *(EVENING.x + wide * (side + dice.uniform(-0.2, 0.2)) for side in (-0.5, 0.1, 0.6)), high]
        for a, b in zip(cuts, cuts[1:]):
            slab = shade(SLAB, dice.uniform(-0.1, 0.08))
            shape.add([(a, near, front), (b, near, front), (b, edge, level), (a, edge, level)], [(0, 1, 2, 3)], shade(worn, dice.uniform(-0.06, 0.04)))
            shape.add([(a, edge, level), (b, edge, level), (b, far, back), (a, far, back)], [(0, 1, 2, 3)], slab)
        shape.add([(low, near, front - lip - 0.1), (high, near, front - lip - 0.1), (high, near, front), (low, near, front)], [(0, 1, 2, 3)], shade(SLAB, -0.22))
    for inner, outer in ((low, low - 0.55), (high, high + 0.55)):
        a, b = min(inner, outer), max(inner, outer)
        ends = [(y, z + 0.42) for y, z in ((FOOT - 0.5, 0), (FOOT, 0.05), (FOOT + STAIRS * RISE, LOW), (EVENING.y, LOW))]
        for (y, z), (far, up) in zip(ends, ends[1:]):
            tone = shade(SLAB, 0.1)
            shape.add([(a, y, z), (b, y, z), (b, far, up), (a, far, up)], [(0, 1, 2, 3)], tone)
            shape.add([(a, y, -0.2), (a, far, -0.2), (a, far, up), (a, y, z)], [(3, 2, 1, 0)], shade(SLAB, -0.2))
            shape.add([(b, y, -0.2), (b, far, -0.2), (b, far, up), (b, y, z)], [(0, 1, 2, 3)], shade(SLAB, -0.2))
        y, z = ends[0]
        shape.add([(a, y, -0.2), (b, y, -0.2), (b, y, z), (a, y, z)], [(0, 1, 2, 3)], shade(SLAB, -0.1))
    return shape


def around(gate, radius, far):
    """The wall around a round gate; it looks towards -y."""
    dice, grid = random.Random(22), []
    for i in range(33):
        t = math.tau * i / 32
        column = []
        for share, out in ((0, 0), (0.3, 0.5), (0.75, 0.9), (1.5, 0.3), (3, 0), (far / radius, 0)):
            r = radius * (1 + share)
            column.append(gate + Vector((r * math.cos(t), -out * (1 + 0.5 * noise.noise(Vector((math.cos(t) * 3, math.sin(t) * 3, share)))), r * math.sin(t))))
        grid.append(column)
    return inward(rockface(grid, dice), gate - Vector((0, 60, 0)))


def hall():
    """From the valley's gate to the chamber: upright walls under a low vault."""
    shape = inward(rockface(hall_round(), random.Random(27), lambda p: 0.3 * step(3, 11, p.z)), lambda p: Vector((0, p.y, 3)))
    end = Solid().put(around(Vector((0, 0, BACK.z)), BACK_R, 26), (0, BACK.y, 0), 180)
    return [*parts("hall", shape, lambda number, _: side_of(number, 14, 4)), part("hall end", end)]


def hall_round():
    """Its walls and vault, from one side to the other."""
    start, end, columns, grid = BACK.y, DOOR + 0.1, 12, []
    for i in range(columns):
        share = i / (columns - 1)
        column = []
        for j in range(15):
            t = math.pi * j / 14
            c, s = math.cos(t), math.sin(t)
            rough = 1 + (0.24 * noise.noise(Vector((share * 6, t * 2.6, 17))) if 0 < i < columns - 1 else 0)
            # Wider than it is rough, so that whoever walks along the wall doesn't walk into it.
            wide = (HALL + 0.5) * math.copysign(abs(c) ** 0.45, c) * max(rough, 0.93)
            column.append(Vector((wide, start + (end - start) * share, -0.5 + HIGH * s ** 0.8 * rough)))
        grid.append(column)
    return grid


def spikes():
    """Stalactites on both sides of the vault, paler towards their tips: they leave the middle free."""
    dice, shape = random.Random(12), Solid()
    for x, y, z, long, wide in (
        (-11.2, 8.6, 11.4, 3.0, 1.5), (-9.2, 9.0, 11.6, 3.9, 1.9), (-7.2, 9.8, 12.0, 2.7, 1.4), (6.9, 9.8, 12.0, 2.3, 1.3), (8.7, 9.2, 11.7, 3.3, 1.7),
        (10.6, 8.6, 11.5, 4.0, 2.0), (-10.5, 1, 11.5, 3.2, 1.6), (11, 0, 11.6, 2.9, 1.5), (-6.5, -5.5, 11.8, 2.6, 1.4), (7.2, -5, 12, 3.4, 1.7),
    ):
        bend = [dice.uniform(0.9, 1.1) for _ in range(2)]
        rings = [(0.02, -long), (0.15 * wide * bend[0], -long * 0.72), (0.34 * wide * bend[1], -long * 0.34), (1.0 * wide, 0.5), (1.5 * wide, 3.5)]
        shape.put(Solid().lathe(rings, 6, lambda p: mix(DARK, ROCK, 0.25 + 0.6 * min(1, max(0, -p.z / long))), turn=dice.uniform(0, 1), capped=False), (x, y, z))
    return shape


def feet():
    """Where the walls of all rooms stand on the ground: one line around them, against the clock."""
    def foot(column):
        a, b = next((a, b) for a, b in zip(column, column[1:]) if b.z > 0)
        return a.lerp(b, max(0, -a.z) / (b.z - a.z)).to_2d()

    def side(right):
        at, sign = (0, 1) if right else (-1, -1)
        line = [foot(column if right else column[::-1]) for column in hall_round()]
        line += [Vector((sign * x, y)) for x, y in ((MOUTH_R + 0.9, DOOR + 0.1), (MOUTH_R + 0.1, DOOR), (MOUTH_R + 0.1, MOUTH + 0.4))]
        line += [foot(column) for column in half_round(-sign)[::-1]]
        line += [Vector((sign * x, y)) for x, y in ((ARCH_R + 0.1, ARCH - 0.4), (ARCH_R + 0.1, ARCH + 1))]
        return line + [foot(column if right else column[::-1]) for column in way_round()[1:]]

    return side(True) + side(False)[::-1]


def is_within(line, p):
    """Whether a place lies in what a closed line surrounds."""
    crossed = (a.x + (p.y - a.y) / (b.y - a.y) * (b.x - a.x) > p.x for a, b in zip(line, [*line[1:], line[0]]) if (a.y > p.y) != (b.y > p.y))
    return sum(crossed) % 2 == 1


def mountain():
    """
    What a camera outside sees beside the room into which it looks: the cave goes on in the dark. Where the walls stood their feet are
    left, as flat as the floor, for nothing may stand before whoever is in the room; far behind them more rock rises.
    """
    dice, grid, columns = random.Random(41), [], 40
    for i in range(columns + 1):
        t = math.tau * i / columns
        column = []
        for j in range(8):
            r = 1 - 0.012 * j * j + (0.13 * noise.noise(Vector((math.cos(t) * 4, math.sin(t) * 4, j * 0.7))))
            column.append(Vector((36 * r * math.cos(t), 4 + 66 * r * math.sin(t), -0.5 + 4.5 * j)))
        grid.append(column)
    # The lantern's light is found at corners, so none is far from the next one near the rooms.
    shape, line, corners = Solid(), [], feet()
    for a, b in zip(corners, [*corners[1:], corners[0]]):
        parts = math.ceil((b - a).length / 1.6)
        line += [a.lerp(b, i / parts) for i in range(parts)]
    count = len(line)
    rim = []
    for i, p in enumerate(line):
        along = line[(i + 1) % count] - line[i - 1]
        rim.append(p + Vector((along.y, -along.x)).normalized() * dice.uniform(0.5, 1.1))
    loose = []
    for apart, near, far in ((2.0, 1.2, 4.5), (3.4, 5.5, 99)):
        for i in range(round(78 / apart)):
            for j in range(round(138 / apart)):
                p = Vector((apart * (i + dice.uniform(-0.3, 0.3)) - 39, apart * (j + dice.uniform(-0.3, 0.3)) - 65))
                if near < min((p - q).length for q in (*line, *rim)) < far and math.hypot(p.x / 39, (p.y - 4) / 69) < 1:
                    loose.append(p)
    edges = [(first + i, first + (i + 1) % count) for first in (0, count) for i in range(count)]
    points, _, faces, *_ = delaunay_2d_cdt([*line, *rim, *loose], edges, [], 0, 1e-4)
    for face in faces:
        middle = sum((points[i] for i in face), Vector((0, 0))) / 3
        isRoom, isFoot = is_within(line, middle), is_within(rim, middle)
        tone = dice.uniform(0.1, 0.24) if isFoot and not isRoom else dice.uniform(-0.42, 0.16)
        # What one sees through the gate has a ground of its own.
        isLow = isRoom or middle.y < BACK.y - (0 if abs(middle.x) < 2.5 else 1.2)
        shape.add([(*points[i], -0.05 if isLow else 0.015) for i in face], [(0, 1, 2)], shade(ROCK, tone))
    return inward(shape.put(rockface(grid, dice, vault)), CENTRE + Vector((0, 0, 9))).put(outcrops(line, dice))


def outcrops(line, dice):
    """
    What breaks the ground outside: stones too low to stand before anybody, and columns of dripstone where hardly a camera comes.
    """
    shape = Solid()
    for number in range(2400):
        p = Vector((dice.uniform(-37, 37), dice.uniform(-62, 70)))
        away = min((p - q).length for q in line)
        if away < 1.6 or is_within(line, p) or p.y < BACK.y + 2 or math.hypot(p.x / 36, (p.y - 4) / 66) > 0.97:
            continue
        if away > 15:
            if dice.random() < 0.12:
                tall, wide = dice.uniform(2, 8), dice.uniform(0.7, 1.5)
                rings = [(wide * 1.9, -0.2), (wide * 1.2, 0.6), (wide * 0.7, tall * 0.45), (wide * 0.55, tall * 0.8), (0.15, tall)]
                shape.put(Solid().lathe(rings, 6, shade(ROCK, dice.uniform(-0.3, 0)), capped=False), (*p, 0), dice.uniform(0, 360))
        elif dice.random() < (0.4 if away < 8 else 0.15):
            size, tone = dice.uniform(0.3, 1.0), dice.uniform(0, 0.25)
            stone = Solid().ball(size, lambda p: shade(ROCK, tone if p.z > 0.1 else tone - 0.25), 0, rough=0.8, seed=number, squash=0.45)
            shape.put(stone, (*p, 0), dice.uniform(0, 360))
    # What lies in the ground is seen by nobody.
    seen = [number for number, face in enumerate(shape.faces) if max(shape.points[i].z for i in face) > 0.02]
    shape.faces, shape.colours = [shape.faces[i] for i in seen], [shape.colours[i] for i in seen]
    return shape


def height(x, y):
    """Where feet go: level ground, and the stairs as a slope."""
    return LOW * min(1, max(0, (y - FOOT) / (STAIRS * RISE)))


def can_stand(x, y):
    if math.hypot(x - CENTRE.x, y - CENTRE.y) < RADIUS - 1.6:
        return True
    if BACK.y + 0.5 < y < CENTRE.y and abs(x) < (HALL - 1.8 if y < DOOR - 0.9 else MOUTH_R - 0.2):
        return True
    if y < CENTRE.y or y > EVENING.y - 0.2:
        return False
    middle = EVENING.x * step(ARCH + 1, FOOT - 1, y)
    # The stairs lead into the gate's middle.
    return abs(x - middle) < (ARCH_R - 0.4 if y < FOOT - 3 else 2.6 - 1.5 * step(EVENING.y - 5, EVENING.y - 1.5, y))

"""The first scene: a meadow above the clouds with everything on it, and the landscape around it."""

import json
import math
import os
import random
import sys

import bpy
from mathutils import Vector, noise

HERE = os.path.dirname(os.path.abspath(__file__))
sys.path[:0] = [os.path.join(HERE, ".."), HERE]

import brink
import ground
import land
from kit import barriers, glb, greenery, scenery, stonework
from kit.palette import GOLD, LEAF, MANA, NIGHT, PARCHMENT, SKY, TERRACOTTA, mix
from kit.scenery import NEEDLE, STONE
from kit.shape import material
from kit.sheet import hull
from kit.solid import Solid, place, smoothstep
from kit.surroundings import surroundings

# These objects are loaded separately, while players walk around.
APART = "larch", "rock", "shrub", "banner"
PLANTS = "grass", "flowers", "clover"
# The materials, by the beginning of the mesh's name. Other meshes have the default material.
LOOKS = {
    **dict.fromkeys(("grass", "flowers", "clover", "pebbles", "slabs", "verge", "reeds", "skirt"), "Scene/Valley/grass.mat"),
    **dict.fromkeys(("ground", "brink", "cliff", "kerb", "rock"), "Scene/Valley/ground.mat"),
    **dict.fromkeys(("cloud", "heap", "foam"), "Scene/Valley/cloud.mat"),
    "cloth": "Scene/Valley/cloth.mat",
    "fall": "Scene/Valley/fall.mat",
    "pool": "Scene/Valley/pool.mat",
    "cairn": "Scene/Valley/ground.mat",
    "veil": "Scene/Hollow/veil.mat",
    # These are drawn after the hero. Otherwise the hero would show as a silhouette behind thin parts of them.
    **dict.fromkeys(("fence", "barred", "larch"), "Scene/Valley/timber.mat"),
}
GATE_R = 1.7
# Obstacles count up to this height above the ground, and characters keep this distance from them, so that the legs of a
# horse don't enter them. Both are in metres.
LEGS, ROOM = 0.7, 0.6
# The colours of the larches: needles, and how golden their tips are.
LARCHES = [
    (NEEDLE, 0.25),
    (mix(NEEDLE, GOLD, 0.3), 0.6),
    (mix(mix(GOLD, TERRACOTTA, 0.3), LEAF, 0.2), 1),
    (mix(NEEDLE, LEAF, 0.4), 0.35),
]


def get_obstacle_points(obj, ground):
    """Returns the points of an object that are low enough to be an obstacle."""
    corners = [obj.matrix_world @ v.co for v in obj.data.vertices]
    return [(p.x, p.y) for p in corners if p.z < ground + LEGS]


def around(points, room):
    """Returns an outline around points, at a distance of `room`."""
    return hull([(x + room * math.cos(a), y + room * math.sin(a)) for x, y in points for a in (math.tau * i / 7 for i in range(7))])


class Meadow:
    """Places objects on the ground. Collects the obstacles and shadows that result from them."""

    def __init__(self):
        self.holes, self.taken, self.objects, self.shade = [], [], [], ground.Shade()
        # The posts of the fences around the meadow, and the plants behind the fences.
        self.fence, self.beyond = [], []

    def put(self, mesh, x, y, turn=0.0, scale=1.0, radius=0.0, sink=0.0, dark=True, room=ROOM, is_gate=False, is_wall=False):
        """
        Places a mesh on the ground, or `sink` metres below it. With `radius` or `is_wall`, it is an obstacle, from which
        characters keep the distance `room`. With `radius`, `is_free` also keeps other objects away from it. Without
        `dark`, it has no shadow.
        """
        z = land.height(x, y)
        obj = place(mesh, (x, y, z - sink), turn, scale)
        self.objects.append(obj)
        size = scale if isinstance(scale, (int, float)) else max(scale)
        if radius or dark:
            bpy.context.view_layer.update()
        if radius:
            # This is a point on the eastern edge of the object.
            self.taken.append((x + radius * size, y))
        if is_gate:
            self.holes.append(around([(x, y)], radius))  # only the middle of a gate is an obstacle
        elif radius or is_wall:
            self.holes.append(around(get_obstacle_points(obj, z), room))
        if dark and mesh.name.startswith("larch"):
            self.shade.larch(x, y, size)
        elif dark:
            self.shade.body(obj, z)
        return obj

    def is_free(self, x, y, room):
        """Returns whether a position is on level ground and far enough from the path, the water and other objects."""
        if land.from_path(x, y) < 1.25 + room or land.pool(x, y) < 1.14 + 0.2 * room:
            return False
        if x < 0 and land.from_brook(x, y) < 1.3 + room:
            return False
        if not land.SOUTH - 2 < y < land.rim(x) - 0.8 - room:
            return False
        if y > -23 and -0.7 - room < land.into_ridge(x, y) < 1.5 + room:
            return False
        return all(math.dist((x, y), place) > room + 0.8 for place in self.taken)


def add_objects(meadow):
    """Adds everything that is larger than plants: rocks, trees, bushes, the wall, the standing stones and the fences."""
    rng = random.Random(21)
    add_cairn(meadow, 21.0, 3.4, -46)
    rocks = [scenery.rock(i, 1.0, 1).mesh(f"rock{i}") for i in range(4)]
    dim_rocks = [ground.without_sun(scenery.rock(i, 1.0, 1)).mesh(f"rock{i}shade") for i in range(4)]
    larches = [scenery.larch(i, tiers=6, sides=10, gold=gold, needle=needle, bare=ground.BARE_TRUNK).mesh(f"larch{i}")
               for i, (needle, gold) in enumerate(LARCHES)]

    # Rocks: the position and the size.
    for i, (x, y, size) in enumerate((
        (-10.9, 6.0, 0.8), (-10.2, 5.3, 0.4), (-10.1, 7.3, 0.62), (-0.9, 9.6, 0.5), (-0.3, 9.0, 0.28), (12.2, 10.4, 0.9),
        (13.3, 9.9, 0.5), (-10.9, 12.2, 0.7), (-1.4, 13.6, 0.45), (-4.0, 13.7, 0.5), (-4.8, 13.5, 0.28), (-8.9, 12.6, 0.6),
        (20.5, -11, 1.3), (22, -12.2, 0.7), (-4.5, -17, 1.0), (-5.7, -16.2, 0.55), (25.5, 8, 1.2), (-24, 9, 1.1), (-22.4, 9.6, 0.6),
        (12.5, -28, 1.2), (-13, -30, 1.1), (-28, -16, 1.3),
    )):
        rock = rocks[i % 4] if meadow.shade.sun(x, y) > 0.5 else dim_rocks[i % 4]
        meadow.put(rock, x, y, i * 50, size, radius=1.05, sink=-0.12 * size)

    # Larches: the position, the size and the kind.
    for x, y, size, kind in (
        (-17.4, 12.5, 1.12, 0), (-19.8, 15, 1.2, 3), (-16.6, 17.5, 1.12, 1), (-22, 19, 1.12, 2), (-20.5, 21.5, 1.12, 0),
        (-17.6, 7.4, 1.12, 0), (17.2, 13.5, 1.12, 1), (19.8, 16, 1.15, 0), (21.5, 13, 1.12, 2), (16.8, 18.2, 1.12, 3),
        (24, 18.5, 1.12, 0),
    ):
        meadow.put(larches[kind], x, y, rng.uniform(0, 360), size, radius=0.45, sink=0.2)
    # Groups of larches: the position, their number, and how far they are apart. None of them hides the round gate from
    # players on the path.
    for cx, cy, count, spread in (
        (-26, -4, 5, 5), (29, -9, 5, 3), (22, -26, 6, 6), (-10, -30, 6, 6), (-27, 5, 4, 4), (28, 12, 3, 4), (-20, -32, 5, 6),
        (12, -33, 4, 4),
    ):
        for _ in range(count * 6):
            x, y = rng.gauss(cx, spread * 0.5), rng.gauss(cy, spread * 0.5)
            if count and meadow.is_free(x, y, 1.6):
                kind, turn, size = rng.choice(larches), rng.uniform(0, 360), rng.uniform(1.06, 1.28)
                count -= 1
                # Trees on the ridge stand along the fence in the west, so that players can look over the valley from
                # there.
                if land.into_ridge(x, y) > 0:
                    x = land.WEST + 2 + 0.25 * (x - land.WEST)
                    if not meadow.is_free(x, y, 1.6):
                        continue
                meadow.put(kind, x, y, turn, size, radius=0.45, sink=0.2)

    shrubs = [scenery.shrub(i, 0.75, colour).mesh(f"shrub{i}") for i, colour in enumerate((LEAF, mix(LEAF, GOLD, 0.2)))]
    for _ in range(40):
        x, y = rng.uniform(-31, 31), rng.uniform(-34, 20)
        if meadow.is_free(x, y, 1.0) and noise.noise(Vector((x * 0.06, y * 0.06, 7))) > 0.05 and math.hypot(x - 1, y) > 11:
            meadow.put(rng.choice(shrubs), x, y, rng.uniform(0, 360), rng.uniform(0.7, 1.2), radius=0.7, sink=-0.2)

    build_wall(meadow)
    for x, y, turn in ((5.8, 5.0, 0), (11.2, -15.8, 30), (-23.5, 11.5, -20)):
        add_banner_stone(meadow, x, y, turn)

    # Woods hide the land behind them in the west, east and south.
    woods = [scenery.larch(i, tiers=4, sides=6, gold=gold, needle=needle).mesh(f"wood{i}") for i, (needle, gold) in enumerate(LARCHES)]
    for _ in range(900):
        x, y = rng.uniform(-50, 50), rng.uniform(-51, 24)
        out = land.get_distance_outside(x, y)
        is_in_woods = 1 < out < 15 and land.from_path(x, y) > 3.4 and y < land.rim(x) - 2
        if is_in_woods and all((x - t.location.x) ** 2 + (y - t.location.y) ** 2 > 14 for t in meadow.objects):
            obj = meadow.put(rng.choice(woods), x, y, rng.uniform(0, 360), rng.uniform(0.8, 1.2), sink=0.2, dark=False)
            meadow.shade.wood(x, y, obj.scale.x)
            meadow.beyond.append(obj)
    add_borders(meadow)


def add_borders(meadow):
    """
    Adds visible borders of the valley: logs on the broken road to the town, a felled tree on the path in the woods, and
    fences.
    """
    town, woods = get_path_exit(), min(land.PATH_LINE, key=lambda p: abs(p.y - land.SOUTH))
    meadow.put(barriers.crossed_logs(3.0).mesh("barred"), town.x, land.rim(town.x) - 1.2, is_wall=True)
    meadow.put(scenery.felled_trunk().mesh("felled"), woods.x, woods.y, 12, sink=-0.24, is_wall=True)
    west, east, south, wall = land.WEST + 0.3, land.EAST - 0.3, land.SOUTH + 0.3, town.x + 21.4
    corners = [
        (wall, land.rim(wall) - 1.2), (east, land.rim(east) - 1.4), (east, 3), (east, -16), (east, south),
        (woods.x + 3, south), (woods.x - 3, south), (-15, south), (west, south), (west, -16), (west, 3), (west, land.rim(west) - 0.8),
    ]
    bushes = [scenery.shrub(i, 0.75, mix(LEAF, GOLD, 0.2 * i)).mesh(f"bush{i}") for i in range(2)]
    rng = random.Random(3)
    for i, (a, b) in enumerate(zip(corners, corners[1:])):
        if a[0] == woods.x + 3:
            continue  # the felled tree is the border here
        a, b = Vector(a), Vector(b)
        count = max(1, round((b - a).length / 2.5))
        positions = [a.lerp(b, k / count) for k in range(count + 1)]
        meadow.fence += positions[1:]
        fence = barriers.fence([Vector((p.x, p.y, land.height(*p))) for p in positions], i)
        meadow.objects.append(place(fence.mesh(f"fence{i}")))
        # Bushes behind the fence.
        out = Vector((b.y - a.y, a.x - b.x)).normalized()
        for k in range(count // 2):
            x, y = a.lerp(b, (2 * k + rng.random()) / count) - out * rng.uniform(0.9, 2.6)
            if land.from_path(x, y) > 2 and y < land.rim(x) - 1:
                bush = meadow.put(rng.choice(bushes), x, y, rng.uniform(0, 360), rng.uniform(0.8, 1.5), sink=-0.2, dark=False)
                meadow.beyond.append(bush)
                meadow.shade.wood(x, y, 0.4 * bush.scale.x)
    # Add bushes between the trees, too.
    for tree in [obj for obj in meadow.beyond if obj.data.name.startswith("wood")][::4]:
        x, y = tree.location.x + rng.uniform(-2.2, 2.2), tree.location.y + rng.uniform(1.2, 2.4) * rng.choice((-1, 1))
        if 2.5 < land.get_distance_outside(x, y) < 11 and land.from_path(x, y) > 3 and y < land.rim(x) - 3:
            meadow.beyond.append(meadow.put(rng.choice(bushes), x, y, rng.uniform(0, 360), rng.uniform(1.0, 1.7), sink=-0.1, dark=False))


def get_path_exit():
    """Returns the point at which the path leaves the meadow towards the town."""
    return min(land.PATH_LINE, key=lambda p: abs(p.y - land.rim(p.x) + 1.2))


def build_wall(meadow):
    """Adds a wall along the edge of the land, with a gap for the path, and some banners."""
    walls = [stonework.parapet(i).mesh(f"wall{i}") for i in range(4)]
    piers = [stonework.pier(i).mesh(f"pier{i}") for i in range(2)]
    gap = get_path_exit()
    for side, count in ((-1, 1), (1, 8)):
        x = gap.x + side * 1.8
        meadow.put(piers[side > 0], x, land.rim(x) - 1.2, 0, 1.1, radius=0.6, sink=-0.05)
        for k in range(count):
            a, b = (x + side * (0.35 + 2.4 * (k + end)) for end in (0, 1))
            p, q = (Vector((u, land.rim(u) - 1.2, 0)) for u in sorted((a, b)))
            middle, direction = (p + q) / 2, math.degrees(math.atan2(q.y - p.y, q.x - p.x))
            meadow.put(walls[k % 4], middle.x, middle.y, direction, ((q - p).length / 2.4, 1, 1), sink=-0.02, is_wall=True)
    banner = scenery.banner(5.0, TERRACOTTA, 2.7, 1.0, seed=1, backed=False).mesh("banner0")
    meadow.put(banner, gap.x + 7.4, land.rim(gap.x + 7.4) - 1.9, -10, radius=0.3)
    blue = scenery.banner(5.2, MANA, 2.8, 1.0, seed=2, backed=False).mesh("banner1")
    for x, y in ((17.4, -14.0), (-2.4, -31.5)):
        meadow.put(blue if y > -28 else banner, x, y, -12, radius=0.3)


def attach(obj, on):
    """Makes an object a child of another one without moving it, so that both fade out together."""
    bpy.context.view_layer.update()
    obj.parent, obj.matrix_parent_inverse = on, on.matrix_world.inverted()


def add_banner_stone(meadow, x, y, turn):
    """Adds a standing stone with moss, ribbons and a glowing sign."""
    mesh = bpy.data.meshes.get("stone") or stonework.banner_stone().mesh("stone")
    obj = meadow.put(mesh, x, y, turn, radius=0.75, room=0.45)  # players must be able to come close enough to touch it
    for i, (cloth, at, aside) in enumerate(stonework.cloths()):
        mesh = bpy.data.meshes.get(f"cloth{i}") or cloth.mesh(f"cloth{i}")
        bpy.context.view_layer.update()
        ribbon = place(mesh, obj.matrix_world @ Vector(at), turn + aside)
        attach(ribbon, obj)
        meadow.objects.append(ribbon)
        bpy.context.view_layer.update()
        meadow.shade.body(ribbon, land.height(x, y))


def add_cairn(meadow, x, y, turn):
    """Adds the Old Cairn: a heap of large rocks over a round gate, which leads to the hollow below."""
    along, across = (Vector((math.cos(math.radians(turn + a)), math.sin(math.radians(turn + a)), 0)) for a in (90, 0))
    ground_colour, parts = mix(LEAF, GOLD, 0.15), []
    for seed, (side, back, high, size, flat) in enumerate((
        (-3.0, 1.3, 0.5, 2.1, 0.85), (3.1, 1.5, 0.4, 2.2, 0.8), (-1.6, 3.4, 0.8, 2.4, 0.8), (1.9, 3.7, 0.7, 2.5, 0.8),
        (0.1, 2.0, 3.5, 2.5, 0.55), (-0.1, 2.2, 5.0, 1.6, 0.5), (0.15, 2.1, 6.0, 1.1, 0.55), (0.0, 2.2, 6.8, 0.65, 0.7),
        (-4.7, -0.1, 0.1, 0.8, 0.8), (4.8, 0.3, 0.1, 0.7, 0.8),
    )):
        def paint(p, size=size):
            stone = mix(mix(STONE, NIGHT, 0.38), mix(STONE, PARCHMENT, 0.12), min(1, max(0, 0.5 + p.z / size)))
            return mix(stone, ground_colour, 0.8 * smoothstep(0.42, 0.6, p.z / size / flat)) if size > 1 else stone

        boulder = Solid().ball(size, paint, 2 if size > 1 else 1, rough=0.42, seed=seed + 40, squash=flat)
        position = Vector((x, y, 0)) + across * side + along * back
        parts.append(meadow.put(boulder.mesh(f"cairn{seed}"), position.x, position.y, turn + 40 * seed,
                                radius=size * 0.9 if high < 1 else 0, sink=-high))
    gate = stonework.ring(GATE_R, mix(STONE, PARCHMENT, 0.15), 2).mesh("cairngate")
    parts.append(meadow.put(gate, x, y, turn, radius=0.5, sink=-GATE_R + 0.25, is_gate=True))
    parts.append(place(stonework.veil(GATE_R + 0.1, SKY).mesh("veil"), (x, y, land.height(x, y) + GATE_R - 0.25), turn))
    meadow.objects.append(parts[-1])
    bpy.context.view_layer.update()
    for boulder in parts[:-2]:
        clear_gate_opening(boulder, parts[-2])
    for part in parts[1:]:
        attach(part, parts[0])


def clear_gate_opening(boulder, gate):
    """
    Moves the points of a rock back if they would be inside the round gate. Points near the gate's centre are moved
    further.
    """
    to_gate = gate.matrix_world.inverted() @ boulder.matrix_world
    to_boulder = to_gate.inverted()
    for vertex in boulder.data.vertices:
        point = to_gate @ vertex.co
        beside = math.hypot(point.x, point.z) - GATE_R
        if beside < 0.6:
            point.y = max(point.y, 0.4 - beside)
            vertex.co = to_boulder @ point


def add_plants(meadow):
    """Adds grass, flowers, reeds and pebbles. The clearing in the middle stays free of dense grass."""
    rng = random.Random(8)
    meshes = {}

    def sow(kind, seed, x, y, size=1.0, turn=None, sink=0.0):
        """
        Adds a patch of plants or stones. `kind` is the function of `greenery` that creates it. Without `turn`, it faces a
        random direction.
        """
        is_shady = meadow.shade.sun(x, y) < 0.5
        key = kind, seed, is_shady
        if key not in meshes:
            patch = ground.without_sun(kind(seed)) if is_shady else kind(seed)
            name = f"{kind.__name__}{seed}" + ("shade" if is_shady else "")
            meshes[key] = patch.mesh(name, upright=kind not in (greenery.pebbles, greenery.slabs))
        turn = rng.uniform(0, 360) if turn is None else turn
        meadow.objects.append(place(meshes[key], (x, y, land.height(x, y) - sink), turn, size))

    for _ in range(5200):
        x, y = rng.uniform(-32, 32), rng.uniform(-35, 24)
        is_clearing = math.hypot((x - 1.0) / 4.6, (y - 0.8) / 2.8) <= 1
        if is_clearing:
            continue
        # There is less grass to the west and east of the clearing.
        min_density = 0.06 + 0.10 * rng.random() + 0.14 * smoothstep(6, 1, abs(y))
        if ground.grass_density(x, y) > min_density and meadow.is_free(x, y, 0.3):
            sow(greenery.grass, rng.randrange(4), x, y, rng.uniform(0.7, 1.1))
    # Elsewhere there are single tufts, so that no large area is bare. They have random numbers of their own, so that
    # their number doesn't change the positions of other plants.
    tuft_rng = random.Random(31)
    for _ in range(250):
        x, y = tuft_rng.uniform(-32, 32), tuft_rng.uniform(-35, 24)
        if math.hypot((x - 1.0) / 4.6, (y - 0.8) / 2.8) > 1.3 and -0.34 < ground.grass_density(x, y) < 0.08 and meadow.is_free(x, y, 0.3):
            sow(greenery.skirt, 0, x, y, tuft_rng.uniform(0.8, 1.15), tuft_rng.uniform(0, 360))

    def is_off_path(x, y):
        """Returns whether a position is away from the path and from the edge of the land."""
        return land.from_path(x, y) > 1.6 and y < land.rim(x) - 2

    # The grass continues behind the fences.
    for _ in range(1400):
        x, y = rng.uniform(-38, 38), rng.uniform(-41, 20)
        out = land.get_distance_outside(x, y)
        if 0 < out < 5 - 3 * rng.random() and ground.grass_density(x, y) > 0.0 and is_off_path(x, y):
            sow(greenery.skirt, 0, x, y, rng.uniform(0.8, 1.2))
    # On the slopes there are larger single tufts, because they are only seen from a distance.
    for _ in range(600):
        x, y = tuft_rng.uniform(-44, 44), tuft_rng.uniform(-46, 20)
        out = land.get_distance_outside(x, y)
        if 1 < out < 11 - 5 * tuft_rng.random() and ground.grass_density(x, y) < 0.25 and is_off_path(x, y):
            sow(greenery.skirt, 0, x, y, tuft_rng.uniform(1.3, 1.9), tuft_rng.uniform(0, 360))
    for i, position in enumerate(meadow.fence):
        sow(greenery.grass, i % 4, *position, 0.9 + 0.1 * (i % 3), 70 * i)
    for i, obj in enumerate(meadow.beyond):
        x, y = obj.location[:2]
        if not obj.data.name.startswith("wood"):
            # Put the grass on the side that faces the meadow, because bushes are only seen from there.
            x, y = Vector((x, y)) * (1 - 0.9 * obj.scale.x / math.hypot(x, y))
        sow(greenery.skirt, 0, x, y, turn=70 * i)
    for i, position in enumerate(ground.at_foot(0.5)):
        if i % 5 in (1, 2):
            sow(greenery.grass, i % 4, *position, 0.5 + 0.1 * (i % 3), 70 * i)
    for cx, cy, kind in (
        (-4.6, 2.6, 0), (-9.5, 3.4, 3), (3.6, 6.2, 2), (10.6, 5.5, 1), (10, 12, 0), (0.5, 12, 2), (11, -1.5, 2), (-6.5, -1.5, 1),
        (5, -12, 0), (10, -19, 3), (-1, -20, 2), (18, -3, 0), (-8, -10, 3), (20, 6, 2), (-22, 0, 0), (-18, 17, 3), (-25, -20, 1),
        (3, -9, 2),
    ):
        for _ in range(7):
            x, y = rng.gauss(cx, 0.9), rng.gauss(cy, 0.6)
            if meadow.is_free(x, y, 0.1):
                sow(greenery.flowers, kind, x, y, rng.uniform(0.9, 1.2))
    line = land.PATH_LINE
    for i in range(60, len(line) - 100, 5):
        for side in (-1, 1):
            if rng.random() < 0.5:
                p, direction = ground.path_side(i, side, 0.12), (line[i + 1] - line[i]).normalized()
                turn = math.degrees(math.atan2(direction.y, direction.x)) + (180 if side > 0 else 0)
                sow(greenery.verge, rng.randrange(4), p.x, p.y, turn=turn)
        if i % 3 == 0:
            sow(greenery.slabs, rng.randrange(4), *line[i])
    add_gate_path(meadow, sow)
    for i in range(44):
        a = rng.uniform(0, math.tau)
        x, y = -5.6 + 5.45 * math.cos(a), 8.0 + 3.1 * math.sin(a)
        if noise.noise(Vector((a * 1.7, 4, 1))) > 0.0:
            sow(greenery.pebbles, rng.randrange(3), x, y, 1.3)
        elif rng.random() < 0.75:
            for _ in range(2):
                sow(greenery.reeds, rng.randrange(3), x + rng.gauss(0, 0.25), y + rng.gauss(0, 0.12), rng.uniform(0.8, 1.2), sink=0.05)


def clear_gate(meadow):
    """Removes plants near the round gate and inside its rocks."""
    gate = next(obj for obj in meadow.objects if obj.data.name == "cairngate")
    stones = [(obj.location, max(obj.dimensions[:2]) / 2) for obj in meadow.objects if obj.data.name.startswith("cairn") and obj != gate]

    def is_clear(plant):
        if (plant.location - gate.location).length <= 3.4:
            return False
        return all((plant.location - position).to_2d().length > radius + 0.4 for position, radius in stones)

    meadow.objects = [obj for obj in meadow.objects if not obj.data.name.startswith(PLANTS) or is_clear(obj)]


def add_gate_path(meadow, sow):
    """Adds flat stones between the path and the round gate."""
    gate = next(obj for obj in meadow.objects if obj.data.name == "cairngate")
    start, direction = gate.location.to_2d(), Vector((math.sin(gate.rotation_euler.z), -math.cos(gate.rotation_euler.z)))
    for i in range(9):
        position = start + direction * (0.9 + 0.75 * i)
        if land.from_path(*position) > 1.2:
            sow(greenery.slabs, i % 4, position.x, position.y, 1.15)


def add_spring(meadow):
    """Adds rocks at the spring of the stream, and removes plants from its bed."""
    meadow.objects = [obj for obj in meadow.objects if not obj.data.name.startswith(PLANTS)
                      or land.from_stream(*obj.location[:2]) > land.STREAM_WIDE + 0.35]
    x, y = land.STREAM_LINE[0]
    for i, (dx, dy, size) in enumerate(((0.5, 0.8, 0.28), (0.1, -0.85, 0.42), (1.5, -1.0, 0.25), (2.9, 0.95, 0.22))):
        kind = f"rock{i % 4}" + ("" if meadow.shade.sun(x + dx, y + dy) > 0.5 else "shade")
        mesh = next(obj.data for obj in meadow.objects if obj.data.name == kind)
        meadow.put(mesh, x + dx, y + dy, i * 70, size, radius=1.05 if size > 0.3 else 0, sink=-0.12 * size)


def clear_rim(meadow):
    """Removes plants that would partly hang over the edge of the land."""
    def is_safe(x, y):
        return all(y + 1.5 * math.sin(a) < land.rim(x + 1.5 * math.cos(a)) for a in (math.tau * i / 8 for i in range(8)))

    meadow.objects = [obj for obj in meadow.objects if not obj.data.name.startswith(PLANTS) or is_safe(*obj.location[:2])]


def build():
    """Returns all objects of the meadow, and the mesh for navigation."""
    meadow = Meadow()
    meadow.shade.cliff(ground.cliff_tops())
    add_objects(meadow)
    add_plants(meadow)
    add_spring(meadow)
    clear_gate(meadow)
    clear_rim(meadow)
    sheet = ground.ground(meadow.shade)
    walkable = place(ground.walkable(meadow.holes, [(20.6, 3.1), (-22.5, 11.1)]).mesh("walkable", smooth=True))
    crag = brink.crag(lambda x, y: (ground.meadow_colour(x, y), 1 - ground.under_clouds(x, y)))
    objects = [
        place(sheet.mesh("ground", upright=ground.STEEP)),
        place(crag.mesh("brink", upright=0.8)),
        place(ground.cliff().mesh("cliff", upright=0.8)),
        place(ground.edge_rocks(meadow.shade).mesh("kerb")),
        *(place(fall.mesh(f"fall{i}")) for i, fall in enumerate(ground.falls())),
        place(ground.foam().mesh("foam", smooth=True)),
    ]
    return [*objects, *meadow.objects], walkable


def save(path, objects):
    for obj in objects:
        if not obj.data.materials:
            obj.data.materials.append(material())
    glb.save(path, objects, clips=False, looks=LOOKS)


def save_things(folder, objects):
    """
    Writes the objects that are loaded separately: a template for each kind, and another one with their positions.
    Objects that can hide characters get colliders, so that the game can detect them in front of the camera and fade
    them out.
    """
    trunk = {"type": "CapsuleCollider", "center": [0, 3.6, 0], "radius": 2.3, "height": 10.4}
    # Players can look and walk below the branches of larches on the meadow.
    crown = {"type": "CapsuleCollider", "center": [0, 5.5, 0], "radius": 2.3, "height": 7}
    stem = {"type": "CapsuleCollider", "center": [0, 1.5, 0], "radius": 0.3, "height": 4}
    banner = {"type": "BoxCollider", "center": [-1.2, 3.4, 0], "size": [3.6, 4.6, 1.8]}
    solid = {"larch": [crown, stem], "wood": [trunk], "banner": [banner]}
    meshes = {thing.data.name: thing.data for thing in objects}
    model = f"{folder}/kinds.glb"
    save(model, [place(mesh) for mesh in meshes.values()])
    for name in meshes:
        kind = name.removesuffix("shade").rstrip("0123456789")
        look = LOOKS.get("cloth" if kind == "banner" else kind, f"{model}#colour")
        renderer = {"type": "MeshRenderer", "mesh": f"{model}#{name}", "sharedMaterials": [look]}
        write_json(f"{folder}/{name}.prefab", {"components": [renderer, *solid.get(kind, [])]})

    def numbers(*values):
        return [round(value, 3) for value in values]

    children = [
        {
            "name": thing.name,
            "from": f"{folder}/{thing.data.name}.prefab",
            "position": numbers(-thing.location.x, thing.location.z, -thing.location.y),
            "rotation": numbers(0, -math.degrees(thing.rotation_euler.z), 0),
            "scale": round(thing.scale.x, 3),
        }
        for thing in sorted(objects, key=lambda thing: thing.name)
    ]
    write_json(f"{folder}/things.prefab", {"children": children})


def write_json(path, content):
    """Writes a JSON object that contains a single list, with one line for each element."""
    lines = ",\n".join("    " + json.dumps(part) for part in next(iter(content.values())))
    with open(os.path.join(glb.RESOURCES, path), "w") as file:
        file.write(f'{{\n  "{next(iter(content))}": [\n{lines}\n  ]\n}}\n')


if __name__ == "__main__":
    glb.start()
    near, walkable = build()
    things, woods = ([thing for thing in near if thing.name.startswith(names)] for names in (APART, "wood"))
    save("Scene/Valley/meadow.glb", [thing for thing in near if thing not in things and thing not in woods])
    save_things("Scene/Valley/Things", things)
    save_things("Scene/Valley/Woods", woods)
    save("Scene/Valley/walkable.glb", [walkable])
    save("Scene/Valley/pool.glb", [place(ground.water().mesh("pool"))])
    save("Scene/Valley/backdrop.glb", surroundings())

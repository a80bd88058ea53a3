"""The meadow of the valley, 60 by 60 metres of terraces to walk on, and all that one sees around it."""

import json
import math
import os
import random
import sys

import bpy
from mathutils import Vector, noise
from mathutils.bvhtree import BVHTree

sys.path.insert(0, os.path.join(os.path.dirname(os.path.abspath(__file__)), ".."))

from kit import glb, greenery, scenery, stonework
from kit.greenery import SHADOW
from kit.palette import GOLD, LEAF, MANA, NIGHT, PARCHMENT, SKY, TERRACOTTA, mix
from kit.scenery import NEEDLE, STONE
from kit.shape import material
from kit.solid import Solid, place, step
from kit.surroundings import surroundings
from kit.terrace import Terraces, ring

SIZE = 30
SUN = -Vector((0.76, 0.48, -0.52)).normalized()  # towards it
# Too low to throw a shadow.
LOW = "grass", "flowers", "clover", "pebbles", "verge", "slabs", "barley"
# Comes by itself, while one walks.
APART = "larch", "rock", "shrub", "banner"
# Colours of needles, and how golden their tips are.
LARCHES = [
    (NEEDLE, 0.25),
    (mix(NEEDLE, GOLD, 0.3), 0.6),
    (mix(mix(GOLD, TERRACOTTA, 0.3), LEAF, 0.2), 1),
    (mix(NEEDLE, LEAF, 0.4), 0.35),
]

land = Terraces(
    levels=[-1.3, 0.0, 1.3, 2.8],
    edges=[
        lambda x: -15.5 + 2.2 * math.sin(x * 0.11 + 0.4),
        lambda x: 8 + 2.4 * math.sin(x * 0.10 + 2.2),
        lambda x: 20 + 1.8 * math.sin(x * 0.13 + 4),
    ],
    path=lambda y: 4.6 * math.sin(y * 0.085 + 0.5),
)


def fall(x, y):
    """Beyond the meadow the ground drops into the clouds, except in the north, where it climbs."""
    out = max(abs(x), -y) + 2.5 * noise.noise(Vector((x * 0.08, y * 0.08, 4)))
    return -26 * step(SIZE + 4, SIZE + 22, out) ** 1.4 + 3 * step(SIZE + 1, SIZE + 18, y) * step(SIZE + 14, SIZE, abs(x))


def grass(x, y, u, level):
    """The path, fields of barley, and grass whose greens run into one another."""
    edge = path_edge(u, y)
    path = step(edge + 0.28, edge - 0.12, abs(u))
    if path > 0:
        return mix(meadow_colour(x, y), mix(PARCHMENT, GOLD, 0.34 + 0.12 * step(0.7, 1.3, abs(u))), path)
    if is_field(x, y, level):
        return mix(GOLD, LEAF, 0.32)
    return meadow_colour(x, y)


def path_edge(u, y):
    """The path's half width on the side of u; it wanders."""
    return land.width + 0.3 * noise.noise(Vector((math.copysign(9, u), y * 0.5, 2)))


def meadow_colour(x, y):
    patch = noise.noise(Vector((x * 0.09, y * 0.09, 5)))
    return mix(mix(LEAF, NIGHT, 0.14 * step(-0.05, -0.30, patch)), GOLD, 0.30 * step(0.0, 0.25, patch))


def is_field(x, y, level):
    return level == 2 and 9 < x < 27 or level == 0 and -26 < x < -10


def bank(x, y):
    """What shows between the stones of the walls; beside a ramp it's grass."""
    return meadow_colour(x, y) if abs(land.column(x, y)) < land.width + 1.5 else stonework.JOINT


class Meadow:
    """Places things on the ground and remembers what stands in the way."""

    def __init__(self):
        self.holes = []
        self.objects = []

    def put(self, mesh, x, y, turn=0.0, scale=1.0, radius=0.0, sink=0.0):
        thing = place(mesh, (x, y, land.z(x, y) + fall(x, y) - sink), turn, scale)
        self.objects.append(thing)
        if radius and max(abs(x), abs(y)) < SIZE:
            self.holes.append(ring(x, y, radius * (scale if isinstance(scale, (int, float)) else max(scale))))
        return thing

    def is_free(self, x, y, room):
        """Off the path, off the banks, and away from what stands there."""
        u = land.column(x, y)
        if abs(u) < land.width + room or any(abs(y - border) < room + 0.6 for border in land.borders(u)[1:-1]):
            return False
        return all(math.dist((x, y), hole[0]) > room + 0.8 for hole in self.holes)


def furnish(meadow):
    dice = random.Random(12)
    larches = [
        scenery.larch(i, tiers=6, sides=10, gold=gold, needle=needle).mesh(f"larch{i}")
        for i, (needle, gold) in enumerate(LARCHES)
    ]
    rocks = [scenery.rock(i, 1.0, 1).mesh(f"rock{i}") for i in range(3)]
    shrubs = [scenery.shrub(i, 0.75, colour).mesh(f"shrub{i}") for i, colour in enumerate((LEAF, mix(LEAF, GOLD, 0.4)))]
    slabs = paving().mesh("slabs")

    build_walls(meadow, dice)
    banners = [
        scenery.banner(5.2, colour, 2.8, 1.0, seed=i, backed=False).mesh(f"banner{i}")
        for i, colour in enumerate((TERRACOTTA, MANA))
    ]
    for i, (u, number) in enumerate(((-3.4, 1), (3.4, 1), (-3.4, 0), (3.4, 2))):
        y = land.borders(u)[number + 1] + 1.5
        meadow.put(banners[i % 2], land.x(u, y), y, -12, radius=0.3)

    for x, y, size in (
        (-14, 1, 1.2),
        (-15.4, 2.0, 0.7),
        (16, -5, 1.5),
        (17.8, -6, 0.8),
        (-22, -20, 1.3),
        (9, -24, 1.0),
        (-9, 14.5, 0.9),
        (24, 3, 1.1),
        (-26, 5, 1.7),
        (12, 25, 1.2),
        (-12, 26, 0.9),
        (26, -26, 1.4),
    ):
        meadow.put(dice.choice(rocks), x, y, dice.uniform(0, 360), size, radius=1.05, sink=-0.1 * size)
    groves = [
        (-20, -5, 5, 5),
        (22, -12, 4, 5),
        (-22, 15, 5, 5),
        (-17, 26, 6, 6),
        (20, 26, 7, 6),
        (-27, -27, 4, 5),
        (27, 14, 3, 4),
    ]
    for cx, cy, count, spread in groves:
        for _ in range(count * 6):
            x, y = dice.gauss(cx, spread * 0.5), dice.gauss(cy, spread * 0.5)
            if count and meadow.is_free(x, y, 1.6):
                meadow.put(dice.choice(larches), x, y, dice.uniform(0, 360), dice.uniform(0.75, 1.15), radius=0.45)
                count -= 1
    for _ in range(34):
        x, y = dice.uniform(-SIZE, SIZE), dice.uniform(-SIZE, SIZE)
        if meadow.is_free(x, y, 1.0) and noise.noise(Vector((x * 0.06, y * 0.06, 7))) > 0:
            meadow.put(dice.choice(shrubs), x, y, dice.uniform(0, 360), dice.uniform(0.7, 1.2), radius=0.7, sink=-0.2)
    barley = [crop(i).mesh(f"barley{i}", upright=True) for i in range(3)]
    for row in range(-12, 13):
        for x in range(-26, 28, 2):
            y = row * 2.3 + 0.4 * math.sin(x)
            level = land.level_at(x, y)
            if (
                is_field(x - 1.3, y, level)
                and is_field(x + 1.3, y, level)
                and meadow.is_free(x, y, 1.3)
                and dice.random() < 0.94
            ):
                meadow.put(dice.choice(barley), x, y, dice.choice((0, 180)), (1, 1, dice.uniform(0.9, 1.15)))
    for _ in range(16):
        y = dice.uniform(-SIZE, SIZE)
        meadow.put(slabs, land.x(dice.uniform(-0.5, 0.5), y), y, dice.uniform(0, 360), dice.uniform(0.8, 1.2))
    woods = [
        scenery.larch(i, tiers=5, sides=6, gold=gold, needle=needle).mesh(f"wood{i}") for i, (needle, gold) in enumerate(LARCHES)
    ]
    # Woods close the view to the sides and stand on the rise behind it, but for a gap through which the town shows.
    rise = [(x + dice.uniform(-1.6, 1.6), dice.uniform(33, 44)) for x in (*range(-33, 4, 4), 22, 26, 30)]
    rims = [(side * dice.uniform(32, 37), y + dice.uniform(-3, 3)) for side in (-1, 1) for y in range(-18, 34, 12)]
    for x, y in rise + rims:
        if abs(land.column(x, y)) > land.width + 2:
            meadow.put(dice.choice(woods), x, y, dice.uniform(0, 360), dice.uniform(0.7, 1.1), sink=0.2)


def build_walls(meadow, dice):
    """Dry-stone walls hold the terraces. Their parapets have a few openings, with a pier at each side."""
    parapets = [stonework.parapet(i).mesh(f"wall{i}") for i in range(4)]
    facings = [stonework.facing(i).mesh(f"facing{i}") for i in range(4)]
    piers = [stonework.pier(i).mesh(f"pier{i}") for i in range(2)]
    for number in range(len(land.edges)):
        level, drop = land.levels[number + 1], land.levels[number + 1] - land.levels[number]

        def lip(u):
            y = land.borders(u)[number + 1]
            return Vector((land.x(u, y), y, level + fall(land.x(u, y), y)))

        for side in (-1, 1):
            stands, near, u = False, land.width + 1.4, land.width + 2.3
            while u < SIZE + 4:
                far = u + 1.21
                ends = sorted((lip(side * near), lip(side * far)), key=lambda p: p.x)
                middle, way = (ends[0] + ends[1]) / 2, ends[1] - ends[0]
                turn, stretch = math.degrees(math.atan2(way.y, way.x)), way.xy.length / stonework.LENGTH
                piece = len(meadow.objects) % 4
                meadow.objects.append(place(facings[piece], middle, turn, (stretch, 1, drop / 1.3)))
                middle.y += 0.42
                stood, stands = stands, noise.noise(Vector((side * u * 0.16, number * 5.0, 1))) > -0.18
                if stands:
                    half = dice.choice((0, 180))
                    meadow.objects.append(place(dice.choice(parapets), middle, turn + half, (stretch, 1, 1)))
                beside_path = u < land.width + 3
                if stands != stood or beside_path:
                    foot = lip(side * (near - 0.22 * beside_path)) + Vector((0, 0.26, 0))
                    meadow.objects.append(place(piers[piece % 2], foot, turn))
                near, u = far, u + 2.42


def plant(meadow):
    """Grass, clover, drifts of flowers and pebbles: in the shade darker ones."""
    dice = random.Random(5)
    tree = solids(meadow.objects)
    kinds = {}

    def sow(kind, seed, x, y, turn, scale=1.0):
        z = land.z(x, y) + fall(x, y)
        shady = tree.ray_cast(Vector((x, y, z + 0.2)), SUN, 40)[0] is not None
        if (kind, seed, shady) not in kinds:
            name = f"{kind.__name__}{seed}{'shade' if shady else ''}"
            kinds[kind, seed, shady] = kind(seed, shady).mesh(name, upright=kind is not greenery.pebbles)
        meadow.objects.append(place(kinds[kind, seed, shady], (x, y, z), turn, scale))

    # Along both edges of the path, denser here and there.
    for side in (-1, 1):
        y = -SIZE - 2.0
        while y < SIZE + 4:
            u = side * (path_edge(side, y) + 0.08)
            x, ahead = land.x(u, y), land.x(u, y + 0.5) - land.x(u, y - 0.5)
            sow(greenery.verge, dice.randrange(6), x, y, math.degrees(math.atan2(1, ahead)) + (180 if side > 0 else 0))
            y += dice.choice((0.9, 1.0, 1.2, 2.0))
    # Drifts of one flower each lead the eye along the path.
    for drift in range(15):
        side, y, kind = dice.choice((-1, 1)), -SIZE + 4.2 * drift, dice.randrange(4)
        for _ in range(5):
            u = side * dice.uniform(2.4, 4.8)
            x = land.x(u, y)
            if meadow.is_free(x, y, 0.3):
                sow(greenery.flowers, kind, x, y, dice.uniform(0, 360), dice.uniform(0.85, 1.15))
            y += dice.uniform(0.5, 1.1)
    # Everywhere else grass in loose crowds, with clover and pebbles in them.
    crowds = [(greenery.grass, 4)] * 7 + [(greenery.clover, 3), (greenery.flowers, 4), (greenery.pebbles, 3)]
    for row in range(-15, 16):
        for column in range(-15, 16):
            x, y = column * 2.05 + dice.uniform(-1, 1), row * 2.05 + dice.uniform(-1, 1)
            crowd = 0.8 * noise.noise(Vector((x * 0.13, y * 0.13, 11))) + dice.uniform(-0.25, 0.25)
            level = land.level_at(x, y)
            if crowd < (-0.5, -0.5, -0.3, -0.1)[level] or is_field(x, y, level) or not meadow.is_free(x, y, 0.8):
                continue
            kind, seeds = dice.choice(crowds)
            sow(kind, dice.randrange(seeds), x, y, dice.uniform(0, 360), dice.uniform(0.85, 1.25))


def crop(seed):
    """Two metres of barley in rows, up to the hip."""
    dice = random.Random(seed)
    field = Solid()
    for row in range(4):
        for i in range(7):
            x, y, tall = (
                -0.9 + i * 0.3 + dice.uniform(-0.08, 0.08),
                -0.85 + row * 0.57 + dice.uniform(-0.08, 0.08),
                dice.uniform(0.5, 0.72),
            )
            lean = dice.uniform(0.02, 0.16)
            for dx, dy in ((0.13, 0.02), (-0.02, 0.13)):
                field.add(
                    [(x - dx, y - dy, 0), (x + dx, y + dy, 0), (x + lean, y, tall)],
                    [(0, 1, 2)],
                    lambda p, t=tall: mix(mix(LEAF, GOLD, 0.45), mix(GOLD, PARCHMENT, 0.25), p.z / t),
                )
    return field


def paving():
    """Flat stones that lie in the path."""
    dice = random.Random(3)
    stones = Solid()
    for _ in range(5):
        top = Solid().lathe(
            [(dice.uniform(0.14, 0.24), 0), (0.12, 0.035)], dice.choice((5, 6)), mix(mix(PARCHMENT, STONE, 0.55), GOLD, 0.14)
        )
        stones.put(top, (dice.gauss(0, 0.4), dice.gauss(0, 0.5), 0), dice.uniform(0, 90))
    return stones


def solids(objects, ground=None):
    """All that throws a shadow, for rays to meet."""
    points, faces = (list(ground.points), list(ground.faces)) if ground else ([], [])
    for thing in objects:
        if thing.name.startswith(LOW):
            continue
        first = len(points)
        points += [thing.matrix_world @ v.co for v in thing.data.vertices]
        faces += [[first + i for i in p.vertices] for p in thing.data.polygons]
    return BVHTree.FromPolygons(points, faces)


def shadowed(ground, objects):
    """Bakes the sun's shadows and the dimness of nooks into the colours of the ground."""
    tree = solids(objects, ground)
    dice = random.Random(1)
    rays = [(SUN + Vector([dice.gauss(0, 0.035) for _ in range(3)])).normalized() for _ in range(10)]
    dome = [Vector((math.cos(a) * 0.75, math.sin(a) * 0.75, 0.66)) for a in (math.pi * i / 4 for i in range(8))]
    known = {}

    def dim(p):
        key = (round(p.x, 3), round(p.y, 3), round(p.z, 2))
        if key not in known:
            start = p + Vector((0, 0, 0.05))
            sun = sum(tree.ray_cast(start, ray, 40)[0] is None for ray in rays) / len(rays)
            sky = sum(tree.ray_cast(start, ray, 2.5)[0] is None for ray in dome) / len(dome)
            known[key] = 0.62 * (1 - sun) + 0.30 * (1 - sky)
        return known[key]

    ground.colours = [
        [mix(colour, SHADOW, min(0.75, dim(ground.points[i]))) for i, colour in zip(face, colours)]
        for face, colours in zip(ground.faces, ground.colours)
    ]


def build(shadows=True):
    """The things on the meadow, and the mesh for navigation."""
    meadow = Meadow()
    furnish(meadow)
    near = [0.85, 1.2, 1.55, land.width + 0.7, land.width + 1.4]
    far = [near[-1] + i for i in range(1, 13)] + [near[-1] + 12 + 1.8 * i for i in range(1, 10)] + [34, 39, 45, 52]
    columns = [-u for u in reversed(near + far)] + [0] + near + far
    ground = land.sheet(columns, 1.25, grass, bank)
    for p in ground.points:
        p.z += fall(p.x, p.y)
    bpy.context.view_layer.update()
    plant(meadow)
    if shadows:
        shadowed(ground, meadow.objects)
    walkable = place(land.walkable(SIZE, meadow.holes).mesh("walkable", smooth=True))
    return [place(ground.mesh("ground", upright=0.3)), *meadow.objects], walkable


def save(path, objects):
    for thing in objects:
        if not thing.data.materials:
            thing.data.materials.append(material())
    glb.save(path, objects, clips=False, looks=dict.fromkeys(LOW, "Scene/Valley/grass.mat"))


def save_things(folder, things):
    """
    Writes what stands on the meadow apart from it: a template for each kind, and where they stand. What can hide people is
    solid, so that the game finds it before the camera and lets it fade.
    """
    trunk = {"type": "CapsuleCollider", "center": [0, 4.4, 0], "radius": 1.2, "height": 8.8}
    meshes = {thing.data.name: thing.data for thing in things}
    model = f"{folder}/kinds.glb"
    save(model, [place(mesh) for mesh in meshes.values()])
    for kind in meshes:
        look = "Scene/Valley/cloth.mat" if kind.startswith("banner") else f"{model}#colour"
        shape = {"type": "MeshRenderer", "mesh": f"{model}#{kind}", "sharedMaterials": [look]}
        write_json(f"{folder}/{kind}.prefab", {"components": [shape] + [trunk] * kind.startswith("larch")})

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
        for thing in sorted(things, key=lambda thing: thing.name)
    ]
    write_json(f"{folder}/things.prefab", {"children": children})


def write_json(path, content):
    """One line for each part of a list."""
    lines = ",\n".join("    " + json.dumps(part) for part in next(iter(content.values())))
    with open(os.path.join(glb.RESOURCES, path), "w") as file:
        file.write(f'{{\n  "{next(iter(content))}": [\n{lines}\n  ]\n}}\n')


if __name__ == "__main__":
    glb.start()
    near, walkable = build()
    things = [thing for thing in near if thing.name.startswith(APART)]
    save("Scene/Valley/meadow.glb", [thing for thing in near if thing not in things])
    save_things("Scene/Valley/Things", things)
    save("Scene/Valley/walkable.glb", [walkable])
    save("Scene/Valley/backdrop.glb", surroundings())

"""Renders the pictures of the launch and loading pages: the highland valley above the clouds on a golden morning."""

import math
import os
import random
import sys

import bpy
from mathutils import Vector, noise

sys.path.insert(0, os.path.join(os.path.dirname(os.path.abspath(__file__)), ".."))

from kit import cast, glb, landscape, painting, pixels, scenery
from kit.landscape import woods
from kit.morning import morning
from kit.palette import GOLD, LEAF, MANA, NIGHT, PARCHMENT, SKY, TERRACOTTA, mix
from kit.scenery import STONE
from kit.solid import Solid, ground, place, shade, smoothstep
from kit.town import town

CONTENT = os.path.join(os.path.dirname(os.path.abspath(__file__)), "../..")
SUN = Vector((0.76, 0.48, -0.40))  # the direction of the sunlight
TOWN = Vector((30, 150, 30))

# For each picture: the position and target of the camera, its focal length, the positions of the kites, and the files.
# The upper left stays free for the name, and the bottom for a progress bar. Everything important is also visible if the
# picture is cropped to 4:3.
PICTURES = {
    "arrival": (
        (0, -8, 42),
        (3, 100, 41.5),
        30,
        ((14, 150, 86), (50, 150, 90), (8, 170, 64)),
        ["package/LaunchUI/bg_launch.jpg", "package/loadingBg.jpg"],
    ),
    "flight": (
        (-44, 34, 62),
        (8, 160, 42),
        27,
        ((14, 150, 86), (50, 150, 90), (0, 170, 66)),
        ["resources/Loading/loadingDefault.jpg"],
    ),
    "gate": ((-34, 84, 33), (34, 150, 48), 26, ((55, 137, 82), (50, 150, 90), (1, 180, 59)), ["package/loginBg.jpg"]),
}


def ledge(trees):
    """Adds the foreground: a ledge with a path and a traveller, a hill on the left, and a chasm between them."""
    rng = random.Random(4)

    def path(y):
        """Returns the x of the path."""
        return -2.6 + 0.021 * (18 - y) ** 2 + 0.7 * math.sin(y * 0.35)

    def z(x, y):
        """Returns the height of the ground."""
        edge = 19 + 3 * math.sin(x * 0.2 + 1) + 0.25 * max(0, x - 4)
        gap = smoothstep(-5.2, -3.8, x + 0.5 * math.sin(y * 0.9)) + smoothstep(-7.4, -8.8, x)  # 0 above the chasm
        edge = edge * gap + (1 + 0.4 * x) * (1 - gap)  # the y at which the ledge ends
        top = 36.4 + 0.5 * noise.noise(Vector((x * 0.09, y * 0.09, 2))) + 0.07 * max(0, abs(x - 1) - 7) - 0.02 * y
        return top - 40 * smoothstep(edge, edge + 9, y) ** 1.2

    def turf(p, slope):
        if slope < 0.6:
            return mix(mix(STONE, GOLD, 0.15), NIGHT, 0.12 * (math.floor(p.z / 1.3 + 0.3 * math.sin(p.x)) % 3))
        patch = noise.noise(Vector((p.x * 0.12, p.y * 0.12, 5)))
        return mix(LEAF, GOLD, 0.28) if patch > 0.12 else mix(LEAF, NIGHT, 0.12) if patch < -0.2 else LEAF

    place(ground((-45, -8), (45, 42), 0.3, z, turf).mesh("ledge"))
    track = Solid()
    for i in range(100):
        corners = []
        for y, side in ((i, -1), (i, 1), (i + 1, 1), (i + 1, -1)):
            y = -8 + y * 0.255
            x = path(y) + side * (1.05 + 0.16 * math.sin(y * 1.9 + side))
            corners.append((x, y, z(x, y) + 0.07))
        track.add(corners, [(0, 1, 2, 3)], mix(PARCHMENT, GOLD, 0.32))
    for i in range(46):
        y = rng.uniform(-7, 17)
        x = path(y) + rng.uniform(-0.8, 0.8)
        slab = Solid().lathe(
            [(rng.uniform(0.16, 0.3), 0), (0.15, 0.05)], rng.choice((5, 6, 7)), shade(mix(PARCHMENT, STONE, 0.5), 0.1)
        )
        track.put(slab, (x, y, z(x, y) + 0.07), rng.uniform(0, 90))
    place(track.mesh("track"))
    tufts = [scenery.tuft(i).mesh(f"tuft{i}") for i in range(5)]
    for _ in range(1500):
        y = rng.uniform(-6, 24)
        x = rng.uniform(-1, 1) * (10 + y * 0.8)
        if abs(x - path(y)) > 1.5 and z(x, y) > 35:
            place(rng.choice(tufts), (x, y, z(x, y)), rng.uniform(0, 360), rng.uniform(0.6, 1.2))
    rocks = [
        (-9.4, 8, 0.7),
        (-0.2, 14.4, 0.5),
        (0.4, 19.5, 0.6),
        (4.5, 20, 0.45),
        (8.2, 12, 0.9),
        (9.4, 11.4, 0.5),
        (15, 17, 1.4),
        (16.8, 16, 0.8),
        (-17, 14, 1.2),
    ]
    for seed, (x, y, size) in enumerate(rocks):
        place(scenery.rock(seed).mesh("rock"), (x, y, z(x, y) + 0.15 * size), seed * 50, size)
    larches = [(-11.6, 14.6), (-14.5, 17), (-17, 15), (14.6, 17), (18, 20), (19, 15)]
    woods(trees, [(x, y, z(x, y)) for x, y in larches], (0.95, 1.35), 8)
    cast.pose("Prefab/Role/Dancer/dancer.glb", "stand", 0.2, (path(17), 17, z(path(17), 17)), 205, 1.65)
    place(scenery.banner(5.6, TERRACOTTA, 3.4, 1.2, seed=1).mesh("banner"), (10.0, 16.5, z(10, 16.5)), -10)


def valley(trees):
    """Adds terraced hills that rise out of the clouds, with a town on the middle one."""
    hills = [
        ((TOWN.x, TOWN.y, 8), 68, 8, 2.75, 1, 31, 1.12),
        ((-78, 165, 6), 64, 11, 3.3, 2, 5, 1.0),
        ((-30, 300, 4), 80, 8, 3.8, 3, 10, 1.5),
        ((132, 215, 6), 80, 12, 3.8, 4, 6, 1.0),
        ((60, 390, 4), 110, 8, 5.6, 5, 10, 1.6),
        ((-190, 330, 4), 130, 13, 5.8, 6, 6, 1.0),
    ]
    for centre, radius, levels, rise, seed, top, stretch in hills:
        positions = landscape.terraces(centre, radius, levels, rise, seed, top, stretch)
        # Keep the trees above the clouds, and on the first hill also below the town.
        highest = 23 if seed == 1 else math.inf
        woods(trees, [position for position in positions if 12 < position[2] < highest], (0.5, 0.9), seed)
    place(town().mesh("town"), TOWN - Vector((0, 0, 0.8)))

    landscape.clouds(230, 48, 260, 230, 13, 21, (5, 11))
    landscape.clouds(420, 240, 1500, 950, 13, 22, (10, 20))
    for i, (x, y, z, size) in enumerate(
        (
            (-1650, 2300, 330, 120),
            (-1420, 2350, 350, 80),
            (1500, 2300, 640, 100),
            (1290, 2300, 615, 70),
            (330, 2500, 1010, 90),
            (140, 2500, 1000, 60),
            (-560, 2600, 1060, 70),
        )
    ):
        place(bpy.data.meshes[f"cloud{i % 6}"], (x, y, z), 0, (size * 1.5, size, size * 0.8))
    sea = Solid().add(
        [(-9000, 30, 11), (9000, 30, 11), (9000, 14000, 11), (-9000, 14000, 11)], [(0, 1, 2, 3)], landscape.CLOUD
    )
    place(sea.mesh("sea"))
    landscape.peaks(760, 1500, 150, 2, mix(NIGHT, LEAF, 0.35), 0.80)
    landscape.peaks(1500, 2700, 330, 5, mix(NIGHT, SKY, 0.25), 0.62)
    landscape.peaks(2900, 4600, 640, 8, mix(NIGHT, SKY, 0.4), 0.50)

    bird = place(scenery.kestrel(0.55).mesh("kestrel"), (9.4, 12, 45.6), 0, 2.2)
    bird.rotation_euler = [math.radians(angle) for angle in (52, -128, 20)]


def kites():
    looks = ((TERRACOTTA, PARCHMENT, 3.0, 10), (MANA, PARCHMENT, 2.6, -14), (GOLD, TERRACOTTA, 2.2, 18))
    return [
        place(scenery.kite(size, colour, second, seed=size).mesh("kite"), turn=turn) for colour, second, size, turn in looks
    ]


def take(name, flying, draft):
    """Renders one picture. A draft is small and quick, and is saved in the temporary folder."""
    eye, target, lens, positions, files = PICTURES[name]
    for kite, position in zip(flying, positions):
        kite.location = position
    width, height, times = (960, 540, 1) if draft else (1920, 1080, 2)
    camera = painting.add_camera(eye, target, lens)
    bpy.context.view_layer.update()
    passes = painting.render_passes(width * times, height * times, 8 if draft else 12)
    image = pixels.shrink(morning(passes, camera), times)
    for file in [f"/tmp/{name}.png"] if draft else [os.path.join(CONTENT, file) for file in files]:
        pixels.save(image, file)


if __name__ == "__main__":
    options = sys.argv[sys.argv.index("--") + 1 :] if "--" in sys.argv else []
    glb.start()
    larches = [scenery.larch(i, gold=0.2 + 0.14 * (i % 4)).mesh(f"larch{i}") for i in range(6)]
    ledge(larches)
    valley(larches)
    flying = kites()
    painting.sunlight(SUN)
    for name in [option for option in options if option in PICTURES] or PICTURES:
        take(name, flying, "--draft" in options)

"""The launch and loading pictures: the highland valley above the clouds on a golden morning."""

import math
import os
import random
import sys

import bpy
import numpy as np
from mathutils import Vector, noise

sys.path.insert(0, os.path.join(os.path.dirname(os.path.abspath(__file__)), ".."))

from kit import landscape, painting, scenery
from kit.landscape import woods
from kit.painting import blend, soft, tint
from kit.palette import GOLD, INK, LEAF, MANA, NIGHT, PARCHMENT, SKY, TERRACOTTA, mix
from kit.scenery import STONE
from kit.solid import Solid, ground, place, shade, step
from kit.town import town

CONTENT = os.path.join(os.path.dirname(os.path.abspath(__file__)), "../..")
SUN = Vector((0.76, 0.48, -0.40))  # the way its light travels
DAWN = np.array((-0.60, 0.80, 0.06))  # where the horizon glows
TOWN = Vector((30, 150, 30))

# Where the camera stands, what it looks at, its lens, and the files that get the picture. The upper left stays free for the
# name, the foot for a progress bar, and nothing that matters lies outside a 4:3 cut.
PICTURES = {
    "arrival": ((0, -8, 42), (3, 100, 44), 30, ["package/LaunchUI/bg_launch.jpg", "package/loadingBg.jpg"]),
    "flight": ((-44, 34, 62), (8, 160, 42), 27, ["resources/Loading/loadingDefault.jpg"]),
    "gate": ((-34, 84, 33), (34, 150, 48), 26, ["package/loginBg.jpg"]),
}


def traveller():
    """A spear dancer on her way, seen from behind."""
    cloak, skin, hair = TERRACOTTA, mix(PARCHMENT, TERRACOTTA, 0.35), mix(INK, TERRACOTTA, 0.35)
    her = Solid()
    for side in (-1, 1):
        her.lathe([(0.10, 0.0), (0.085, 0.1), (0.07, 0.6)], 7, mix(INK, TERRACOTTA, 0.4))
        for p in her.points[-21:]:
            p.x += side * 0.11
    her.lathe([(0.34, 0.42), (0.36, 0.5), (0.25, 0.95), (0.15, 1.24), (0.10, 1.30)], 9,
              lambda p: mix(mix(cloak, INK, 0.25), cloak, min(1, max(0, p.z - 0.35))), turn=0.2)
    her.lathe([(0.20, 1.12), (0.21, 1.19), (0.12, 1.31)], 9, GOLD)
    her.put(Solid().ball(0.205, hair, 2, 0.12), (0, 0, 1.47), scale=(1, 1, 1.05))
    her.put(Solid().ball(0.18, skin, 1), (0, 0.05, 1.44))
    her.put(ribbon_tail(hair), (0, -0.16, 1.52), 0)
    her.put(scenery.ribbon(1.2, 0.15, GOLD, 0.3, waves=1.1, depth=0.2, seed=2), (0.1, -0.16, 1.24), -14)
    her.put(Solid().ball(0.075, skin, 1), (0.42, 0.06, 1.0))
    her.put(Solid().lathe([(0.05, 0), (0.075, 0.42)], 6, mix(cloak, INK, 0.12)), (0.42, 0.06, 1.0), lean=0, turn=0)
    for p in her.points[-12:]:
        p.x -= (p.z - 1.0) * 0.62
    spear = Solid().lathe([(0.022, 0), (0.022, 2.25)], 6, scenery.TIMBER).lathe([(0.03, 2.2), (0.075, 2.36), (0.002, 2.72)], 4, mix(SKY, PARCHMENT, 0.6))
    spear.put(scenery.ribbon(0.5, 0.13, TERRACOTTA, 0.5, depth=0.06, pieces=6), (0, 0, 2.1), -14)
    return her.put(spear, (0.44, 0.07, 0))


def ribbon_tail(colour):
    return Solid().lathe([(0.015, -0.62), (0.075, -0.4), (0.085, -0.1), (0.05, 0.03)], 6, colour)


def ledge(trees):
    """The ground in front: a spur with a path and a traveller, a knoll on the left, an abyss between them."""
    dice = random.Random(4)

    def path(y):
        return -2.6 + 0.021 * (18 - y) ** 2 + 0.7 * math.sin(y * 0.35)

    def z(x, y):
        edge = 19 + 3 * math.sin(x * 0.2 + 1) + 0.25 * max(0, x - 4)
        gap = step(-5.2, -3.8, x + 0.5 * math.sin(y * 0.9)) + step(-7.4, -8.8, x)  # 0 over the abyss between spur and knoll
        edge = edge * gap + (1 + 0.4 * x) * (1 - gap)
        top = 36.4 + 0.5 * noise.noise(Vector((x * 0.09, y * 0.09, 2))) + 0.07 * max(0, abs(x - 1) - 7) - 0.02 * y
        return top - 40 * step(edge, edge + 9, y) ** 1.2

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
        y = dice.uniform(-7, 17)
        x = path(y) + dice.uniform(-0.8, 0.8)
        slab = Solid().lathe([(dice.uniform(0.16, 0.3), 0), (0.15, 0.05)], dice.choice((5, 6, 7)), shade(mix(PARCHMENT, STONE, 0.5), 0.1))
        track.put(slab, (x, y, z(x, y) + 0.07), dice.uniform(0, 90))
    place(track.mesh("track"))
    tufts = [scenery.tuft(i).mesh(f"tuft{i}") for i in range(5)]
    for _ in range(1500):
        y = dice.uniform(-6, 24)
        x = dice.uniform(-1, 1) * (10 + y * 0.8)
        if abs(x - path(y)) > 1.5 and z(x, y) > 35:
            place(dice.choice(tufts), (x, y, z(x, y)), dice.uniform(0, 360), dice.uniform(0.6, 1.2))
    rocks = [(-9.4, 8, 0.7), (-0.2, 14.4, 0.5), (0.4, 19.5, 0.6), (4.5, 20, 0.45), (8.2, 12, 0.9), (9.4, 11.4, 0.5),
             (15, 17, 1.4), (16.8, 16, 0.8), (-17, 14, 1.2)]
    for seed, (x, y, size) in enumerate(rocks):
        place(scenery.rock(seed).mesh("rock"), (x, y, z(x, y) + 0.15 * size), seed * 50, size)
    larches = [(-11.6, 14.6), (-14.5, 17), (-17, 15), (14.6, 17), (18, 20), (19, 15)]
    woods(trees, [(x, y, z(x, y)) for x, y in larches], (0.95, 1.35), 8)
    her_y = 17
    place(traveller().mesh("traveller"), (path(her_y), her_y, z(path(her_y), her_y)), 4, 1.3)
    place(scenery.banner(5.6, TERRACOTTA, 3.4, 1.2, seed=1).mesh("banner"), (10.0, 16.5, z(10, 16.5)), -10)


def valley(trees):
    """Terraced hills that rise out of the clouds, the town on the one in the middle, kites above it."""
    hills = [((TOWN.x, TOWN.y, 8), 68, 8, 2.75, 1, 31, 1.12), ((-78, 165, 6), 64, 11, 3.3, 2, 5, 1.0),
             ((-30, 300, 4), 80, 8, 3.8, 3, 10, 1.5), ((132, 215, 6), 80, 12, 3.8, 4, 6, 1.0),
             ((60, 390, 4), 110, 8, 5.6, 5, 10, 1.6), ((-190, 330, 4), 130, 13, 5.8, 6, 6, 1.0)]
    for centre, radius, levels, tread, seed, top, stretch in hills:
        spots = landscape.terraces(centre, radius, levels, tread, seed, top, stretch)
        woods(trees, [s for s in spots if 12 < s[2] and (seed != 1 or s[2] < 23)], (0.5, 0.9), seed)
    place(town().mesh("town"), TOWN - Vector((0, 0, 0.8)))

    for colour, second, spot, size, turn in ((TERRACOTTA, PARCHMENT, (6, 150, 78), 3.0, 10), (GOLD, TERRACOTTA, (4, 150, 92), 2.5, -14),
                                             (MANA, PARCHMENT, (78, 150, 70), 2.3, 6), (PARCHMENT, TERRACOTTA, (-12, 170, 68), 2.1, 18)):
        place(scenery.kite(size, colour, second, seed=size).mesh("kite"), spot, turn)

    landscape.clouds(230, 48, 260, 230, 13, 21, (5, 11))
    landscape.clouds(420, 240, 1500, 950, 13, 22, (10, 20))
    for i, (x, y, z, size) in enumerate(((-1650, 2300, 330, 120), (-1420, 2350, 350, 80), (1500, 2300, 640, 100), (1290, 2300, 615, 70),
                                         (330, 2500, 1010, 90), (140, 2500, 1000, 60), (-560, 2600, 1060, 70))):
        place(bpy.data.meshes[f"cloud{i % 6}"], (x, y, z), 0, (size * 1.5, size, size * 0.8))
    sea = Solid().add([(-9000, 30, 11), (9000, 30, 11), (9000, 14000, 11), (-9000, 14000, 11)], [(0, 1, 2, 3)], landscape.CLOUD)
    place(sea.mesh("sea"))
    landscape.peaks(760, 1500, 150, 2, mix(NIGHT, LEAF, 0.35), 0.80)
    landscape.peaks(1500, 2700, 330, 5, mix(NIGHT, SKY, 0.25), 0.62)
    landscape.peaks(2900, 4600, 640, 8, mix(NIGHT, SKY, 0.4), 0.50)

    bird = place(scenery.kestrel(0.3).mesh("kestrel"), (8.6, 12, 47.6), 0, 2.7)
    bird.rotation_euler = [math.radians(angle) for angle in (64, 118, -14)]


def paint(passes, eye, camera, width, height):
    """Light, fog, sky and glow."""
    rays = sight(camera, width, height)
    facing = np.clip((rays * DAWN / np.linalg.norm(DAWN)).sum(-1), 0, 1)
    warm = facing ** 4

    up = np.clip(rays[..., 2], -0.1, 1)
    sky = blend(tint(mix(PARCHMENT, GOLD, 0.22)), tint(mix(SKY, PARCHMENT, 0.50)), soft(0.0, 0.16, up))
    sky = blend(sky, tint(mix(SKY, PARCHMENT, 0.10)), soft(0.12, 0.30, up))
    sky = blend(sky, tint(mix(SKY, MANA, 0.42)), soft(0.24, 0.55, up))
    sky = blend(sky, tint(mix(GOLD, PARCHMENT, 0.5)), 0.9 * warm * (1 - soft(0.06, 0.42, up)))
    sky = blend(sky, tint(mix(TERRACOTTA, PARCHMENT, 0.55)), 0.35 * facing ** 2 * soft(0.0, 0.08, up) * (1 - soft(0.08, 0.24, up)))

    place = passes["place"] / np.maximum(passes["cover"][..., :1], 1e-3)
    offset = place - np.array(eye)
    away = np.sqrt((offset ** 2).sum(-1))
    fog = blend(tint(mix(SKY, PARCHMENT, 0.42)), tint(mix(PARCHMENT, GOLD, 0.30)), np.clip(warm * 1.3 + 0.08, 0, 1))
    fog = blend(fog, tint(mix(PARCHMENT, GOLD, 0.16)), soft(2000, 9000, away))
    thick = 1 - np.exp(-np.clip(away - 70, 0, None) / 1400)
    high_clouds = soft(280, 420, place[..., 2]) * soft(1900, 2200, away) * soft(2700, 2600, away)
    thick *= 1 - 0.62 * high_clouds
    low = soft(25, 11, place[..., 2]) * soft(45, 150, away) * 0.62
    wash = soft(260, 0, place[..., 2]) * soft(500, 1600, away) * 0.5
    amount = 1 - (1 - thick) * (1 - low) * (1 - wash)
    surface = blend(painting.light(passes), fog, amount)

    picture = blend(sky, surface, passes["cover"][..., 0])
    picture = painting.glow(picture, 0.93, 0.8, width / 400)
    picture += 0.20 * (facing ** 12)[..., None] * tint(GOLD)
    return picture


def sight(camera, width, height):
    """The direction of sight through each pixel."""
    corners = [camera.matrix_world.to_3x3() @ p for p in camera.data.view_frame(scene=bpy.context.scene)]
    right_top, right_low, left_low, left_top = (np.array(c) for c in corners)
    across = (np.arange(width) + 0.5)[None, :, None] / width
    down = (np.arange(height) + 0.5)[:, None, None] / height
    rays = left_top + across * (right_top - left_top) + down * (left_low - left_top)
    return rays / np.linalg.norm(rays, axis=-1, keepdims=True)


def take(name, draft):
    """Takes one picture; a draft is small, quick and goes to the temporary folder."""
    eye, target, lens, files = PICTURES[name]
    width, height, times = (960, 540, 1) if draft else (1920, 1080, 2)
    camera = painting.look(eye, target, lens)
    bpy.context.view_layer.update()
    passes = painting.measure(width * times, height * times, 8 if draft else 12)
    picture = painting.shrink(paint(passes, eye, camera, width * times, height * times), times)
    for file in [f"/tmp/{name}.png"] if draft else [os.path.join(CONTENT, file) for file in files]:
        painting.save(picture, file)


if __name__ == "__main__":
    options = sys.argv[sys.argv.index("--") + 1:] if "--" in sys.argv else []
    bpy.ops.wm.read_factory_settings(use_empty=True)
    larches = [scenery.larch(i, gold=0.2 + 0.14 * (i % 4)).mesh(f"larch{i}") for i in range(6)]
    ledge(larches)
    valley(larches)
    painting.sunlight(SUN)
    for name in [option for option in options if option in PICTURES] or PICTURES:
        take(name, "--draft" in options)

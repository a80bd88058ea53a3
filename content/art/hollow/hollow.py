"""The hollow under the Old Cairn: its rock, the way stones that shine in it, its mist and its beams of light."""

import math
import os
import random
import sys

import numpy
from mathutils import Vector
from mathutils.geometry import tessellate_polygon

HERE = os.path.dirname(os.path.abspath(__file__))
sys.path[:0] = [os.path.join(HERE, ".."), HERE]

import cavern
from cavern import ARCH, BACK, BACK_R, CENTRE, EVENING, EVENING_R, RADIUS, ROCK
from kit import glb
from kit.palette import GOLD, LEAF, MANA, PARCHMENT, SKY, mix
from kit.sheet import footing
from kit.shape import material
from kit.solid import Solid, place, shade
from outlook import EVENING_HOUR, MORNING_HOUR, outlook
from signs import SIGNS

GLOW = mix(MANA, SKY, 0.55)
LOOKS = {
    "stone": "Scene/Hollow/stone.mat",
    "rubble": "Scene/Hollow/stone.mat",
    "sign": "Scene/Hollow/sign.mat",
    "halo": "Scene/Hollow/shine.mat",
    "beam": "Scene/Hollow/shine.mat",
    "mist": "Scene/Hollow/mist.mat",
    "mountain": "Scene/Hollow/mountain.mat",
    "evening view": "Scene/Hollow/view.mat",
    "morning view": "Scene/Hollow/morning.mat",
}
ROCKS = "Scene/Hollow/rock.mat"
# Which signs stand on which way stone, from top to bottom: neighbours differ.
COLUMNS = [("sun", "kite", "wave"), ("kite", "peaks", "bellflower"), ("wing", "sun", "peaks"), ("wave", "wing", "kite"), ("peaks", "bellflower", "sun"),
           ("wing", "wave", "sun"), ("bellflower", "kite", "peaks"), ("peaks", "wing", "bellflower"), ("sun", "wave", "wing")]
# Where they stand: degrees around the chamber, height, width, and how far from the wall.
STONES = (
    (124, 5.0, 1.9, 0), (144, 6.3, 2.2, 0.3), (161, 4.7, 1.9, 0), (181, 5.8, 2.1, 0.4), (202, 4.6, 1.8, 0), (226, 5.6, 2.0, 0.2), (246, 4.8, 1.8, 0),
    (56, 5.4, 2.0, 0), (40, 4.6, 1.8, 0.2), (23.5, 6.0, 2.2, 0.5), (2, 4.9, 1.9, 0), (-20, 5.4, 2.0, 0), (-43, 5.9, 2.1, 0.3), (-64, 4.7, 1.8, 0),
)
# And in the hall: how far along it, on which side, height and width.
HALL_STONES = ((-18.5, 1, 4.9, 1.9), (-18.0, -1, 5.3, 2.0), (-29.5, 1, 5.2, 1.9), (-30.2, -1, 4.6, 1.8))


def way_stone(seed, tall, wide, signs):
    """A standing stone with a flat front towards -y, the signs on it, and the light around them."""
    dice, deep = random.Random(seed), wide * 0.62
    body, shine, halo = Solid(), Solid(), Solid()
    levels = [(-0.4, 1.08), (tall * 0.35, 1.0), (tall * 0.72, 0.93), (tall * dice.uniform(0.9, 0.95), 0.76), (tall, 0.42)]
    corner = [(-1, -0.55), (-0.7, -1), (0.7, -1), (1, -0.55), (0.9, 0.9), (-0.9, 0.9)]
    rings = []
    for number, (z, share) in enumerate(levels):
        slip = dice.uniform(-0.06, 0.06) * wide
        rings.append([(x * wide / 2 * share * dice.uniform(0.95, 1.05) + slip, y * deep / 2 * (share if y > 0 else 0.55 + 0.45 * share),
                       z + (dice.uniform(-0.12, 0.12) * wide if number > 2 else 0)) for x, y in corner])
    for low, high in zip(rings, rings[1:]):
        for j in range(6):
            k = (j + 1) % 6
            tone = shade(ROCK, dice.uniform(-0.05, 0.1) + (0.12 if j in (0, 2) else 0))
            # The front takes the colour of what shines on it.
            body.add([low[j], low[k], high[k], high[j]], [(0, 1, 2), (0, 2, 3)], mix(tone, GLOW, 0.42 if j == 1 else 0.16))
    body.add(rings[-1], [(0, 1, 2, 3, 4, 5)], mix(shade(ROCK, 0.2), LEAF, 0.25))
    size = wide * 0.225

    def front(z):
        share = numpy.interp(z, [level[0] for level in levels], [level[1] for level in levels])
        return -deep / 2 * (0.55 + 0.45 * share) - 0.045

    middle = tall * 0.76 - size
    for name in signs:
        for outline in SIGNS[name]:
            flat = [Vector((x * size, 0, middle + y * size)) for x, y in outline]
            faces = [f if (flat[f[1]] - flat[f[0]]).cross(flat[f[2]] - flat[f[0]]).y < 0 else f[::-1] for f in tessellate_polygon([flat])]
            shine.add([(p.x, front(p.z), p.z) for p in flat], faces, mix(GLOW, "FFFFFF", 0.25))
        halo.put(disc(size * 2.3, (*GLOW, 0.34)), (0, front(middle) - 0.05, middle))
        middle -= size * 2.55
    return body, shine, halo


def disc(radius, colour, sides=10):
    """A spot of light that looks towards -y and fades out to its rim."""
    points = [(0, 0, 0)] + [(radius * math.cos(math.tau * i / sides), 0, radius * math.sin(math.tau * i / sides)) for i in range(sides)]
    shape = Solid()
    for i in range(sides):
        shape.add([points[0], points[i + 1], points[(i + 1) % sides + 1]], [(0, 1, 2)], colour)
        shape.colours[-1] = [colour, (*colour[:3], 0.0), (*colour[:3], 0.0)]
    return shape


def way_stones():
    """All around the chamber, and along the hall; returns them, and outlines to walk around."""
    things, holes = [], []
    places = []
    for angle, tall, wide, off in STONES:
        t, r = math.radians(angle), RADIUS - 2.4 - off
        places.append((CENTRE + Vector((r * math.cos(t), r * math.sin(t), 0)), angle, tall, wide))
    places += [(Vector((side * (cavern.HALL - 1.4), y, 0)), 90 - 90 * side, tall, wide) for y, side, tall, wide in HALL_STONES]
    for seed, (spot, angle, tall, wide) in enumerate(places):
        for kind, part in zip(("stone", "sign", "halo"), way_stone(seed + 11, tall, wide, COLUMNS[seed % len(COLUMNS)])):
            thing = place(part.mesh(f"{kind}{seed}"), spot, angle - 90)
            thing.rotation_euler = (math.radians(2), math.radians((seed * 37 % 7) - 3), math.radians(angle - 90))
            things.append(thing)
        holes.append([spot + Vector((wide * 0.75 * math.cos(a), wide * 0.75 * math.sin(a), 0)) for a in (math.tau * i / 6 for i in range(6))])
    return things, holes


def rubble():
    """Stones that fell from the wall, at its foot. They look away from it, by which the game knows when they go with it."""
    dice, things = random.Random(31), []
    meshes = [Solid().ball(1, lambda p: mix(shade(ROCK, -0.2), mix(shade(ROCK, 0.18), LEAF, 0.12), min(1, max(0, 0.5 + p.z))), 1, rough=0.8, seed=i, squash=0.7)
              .mesh(f"rubble{i}") for i in range(5)]
    for _ in range(80):
        t = dice.uniform(0, math.tau)
        if min(abs((t - at + math.pi) % math.tau - math.pi) - free for at, free in ((math.pi / 2, 0.45), (-math.pi / 2, 0.26))) < 0:
            continue
        r, size = RADIUS - dice.uniform(-0.2, 1.4), dice.uniform(0.2, 0.95)
        things.append(place(dice.choice(meshes), CENTRE + Vector((r * math.cos(t), r * math.sin(t), 0.1 * size)), math.degrees(t) - 90 + dice.uniform(-50, 50), size))
    for i in range(34):
        side, size = 1 - 2 * (i % 2), dice.uniform(0.2, 0.9)
        spot = side * (cavern.HALL - dice.uniform(-0.2, 0.9)), dice.uniform(BACK.y + 1, cavern.DOOR - 1), 0.1 * size
        things.append(place(dice.choice(meshes), spot, -90 * side + dice.uniform(-50, 50), size))
    return things


def beams():
    """The evening's light in the dust, from the gate to the chamber's floor: sheets that fade towards all their edges."""
    shape, light = Solid(), mix(GOLD, PARCHMENT, 0.55)
    along, across = [0, 0.15, 0.35, 0.6, 0.8, 1], [0, 0.18, 0.36, 0.5, 0.64, 0.82, 1]
    for x, wide in ((-4.6, 2.6), (-2.6, 3.4), (-0.8, 2.2), (1.2, 3.8), (3.4, 2.8)):
        top = 0.9 * math.sqrt(cavern.ARCH_R**2 - x * x) + 2.8
        start, end = Vector((x, ARCH - 0.5, top)), Vector((x + 2.2, ARCH - 17, max(0.6, top - 5.2)))
        # Each leans, so that none is seen from its edge.
        side = Vector((wide * 0.55, 0, -wide))

        def at(a, b, start=start, end=end, side=side):
            return start.lerp(end, a) + side * (b * (1 + 0.5 * a))

        def strong(a, b):
            return 0.085 * math.sin(math.pi * a ** 0.7) ** 1.5 * math.sin(math.pi * b) ** 2
        for a, c in zip(along, along[1:]):
            for b, d in zip(across, across[1:]):
                corners = ((a, b), (c, b), (c, d), (a, d))
                shape.add([at(*corner) for corner in corners], [(0, 1, 2, 3)], light)
                shape.colours[-1] = [(*light, strong(*corner)) for corner in corners]
    return place(shape.mesh("beams"))


def mist():
    """Sheets that hang a knee high along the wall; the middle stays clear."""
    shape, sides = Solid(), 40
    for high, inner, strong in ((0.25, 8.6, 0.5), (0.65, 10.2, 0.5), (1.1, 11.2, 0.5), (1.6, 12.6, 0.4)):
        rims = [(inner, 0.0), (inner + 2.2, strong), (RADIUS - 0.2, strong)]
        for (r, a), (s, b) in zip(rims, rims[1:]):
            for i in range(sides):
                t, u = math.tau * i / sides, math.tau * (i + 1) / sides
                corners = [CENTRE + Vector((d * math.cos(v), d * math.sin(v), high)) for d, v in ((r, t), (s, t), (s, u), (r, u))]
                shape.add(corners, [(0, 1, 2, 3)], SKY)
                shape.colours[-1] = [(*mix(SKY, MANA, 0.12), alpha) for alpha in (a, b, b, a)]
    return place(shape.mesh("mist"))


def build():
    stones, holes = way_stones()
    things = [
        *(cavern.thing(name, make()) for name, make in
          (("floor", cavern.slabs), ("stairs", cavern.stairs), ("mountain", cavern.mountain))),
        cavern.part("chamber spikes", cavern.spikes(), Vector((0, 0, -1))), *cavern.walls(), *cavern.partitions(), *cavern.hall(), *cavern.evening_way(),
        place(outlook(EVENING_HOUR).mesh("evening view"), EVENING),
        place(outlook(MORNING_HOUR).mesh("morning view"), BACK, 180, BACK_R / EVENING_R),
        *rubble(), *stones,
    ]
    walkable = footing(cavern.can_stand, cavern.height, (-18, BACK.y), (18, EVENING.y), 4, holes)
    return things, place(walkable.mesh("walkable", smooth=True))


def ground():
    """What one clicks on, and what the camera keeps above."""
    shape = Solid()
    xs, ys = (-45, 45), (BACK.y - 25, cavern.FOOT, cavern.FOOT + cavern.STAIRS * cavern.RISE, EVENING.y + 25)
    for a, b in zip(ys, ys[1:]):
        shape.add([(xs[0], a, cavern.height(0, a)), (xs[1], a, cavern.height(0, a)), (xs[1], b, cavern.height(0, b)), (xs[0], b, cavern.height(0, b))], [(0, 1, 2, 3)], ROCK)
    return place(shape.mesh("ground"))


def save(path, objects):
    for thing in objects:
        if not thing.data.materials:
            thing.data.materials.append(material())
    glb.save(path, objects, clips=False, look=ROCKS, looks=LOOKS)


if __name__ == "__main__":
    glb.start()
    rock, walkable = build()
    save("Scene/Hollow/hollow.glb", rock)
    save("Scene/Hollow/air.glb", [mist(), beams()])
    save("Scene/Hollow/ground.glb", [ground()])
    save("Scene/Hollow/walkable.glb", [walkable])

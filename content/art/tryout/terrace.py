"""
A round terrace above the clouds, on which developers try out features of the engine, and the parts of its stations.
"""

import math
import os
import random
import sys

from mathutils import Vector

HERE = os.path.dirname(os.path.abspath(__file__))
sys.path.insert(0, os.path.join(HERE, ".."))

from kit import glb, scenery, stonework
from kit.palette import GOLD, INK, LEAF, MANA, NIGHT, PARCHMENT, TERRACOTTA, mix
from kit.scenery import STONE, TIMBER
from kit.shape import material
from kit.sheet import navigation_mesh
from kit.solid import Solid, place, shade

RADIUS = 16.0
SLAB = mix(mix(STONE, PARCHMENT, 0.25), NIGHT, 0.12)
JOINT = mix(SLAB, NIGHT, 0.3)
# The stations stand in a circle. The angles are in degrees, and 0 is the far side, where the video screen stands.
RING = 12.0
PLINTHS = (-84, -60, -36, 36, 56, 72, 88)
SCREEN = (7.6, 4.4)  # the width and height of the screen, including its frame
STEP = 0.45  # the height of a plinth
POOL = 1.55


def on_ring(degrees, radius=RING):
    t = math.radians(degrees)
    return Vector((radius * math.sin(t), radius * math.cos(t), 0))


def floor():
    """
    Returns the floor: rings of slabs around a pool. It is a little lower than the height 0, so that lines which are
    drawn at this height are visible.
    """
    rng, shape, low = random.Random(5), Solid(), -0.02
    radii = [0, 1.6, 3.4, 5.3, 7.3, 9.3, 11.3, 13.5, RADIUS + 0.3]
    shape.lathe([(0.01, low - 0.02), (RADIUS + 0.3, low - 0.02)][::-1], 48, JOINT, capped=False)
    for outline in stonework.round_slabs(rng, radii, width=2.5, variation=0.12, edge=1.0, gap=0.03):
        points = [(r * math.cos(t), r * math.sin(t), low) for r, t in outline]
        shape.add(points, [tuple(range(len(points)))], shade(SLAB, rng.uniform(-0.05, 0.09)))
    return shape.lathe([(POOL + 0.2, low), (POOL + 0.17, 0.05), (POOL, 0.05), (POOL - 0.03, low)], 32, shade(SLAB, -0.1), capped=False)


def rim():
    """Returns the low wall around the terrace, the wall below it, and the green hill under both."""
    shape, pieces = Solid(), 42
    walls = [stonework.parapet(i) for i in range(4)]
    banks = [stonework.facing(i) for i in range(4)]
    for i in range(pieces):
        t = math.tau * i / pieces
        out = math.degrees(t) + 90
        shape.put(walls[i * 7 % 4], (RADIUS * math.cos(t), RADIUS * math.sin(t), 0), out)
        shape.put(banks[i * 5 % 4], ((RADIUS + 0.3) * math.cos(t), (RADIUS + 0.3) * math.sin(t), 0), out)
    rng = random.Random(9)
    grass = [shade(mix(LEAF, GOLD, 0.25), rng.uniform(-0.12, 0.08)) for _ in range(40)]
    profile = [(62, -40), (46, -19), (34, -9), (25, -4), (20, -2), (RADIUS + 0.1, -1.15)]
    for (r, z), (s, y) in zip(profile, profile[1:]):
        shape.lathe([(r, z), (s, y)], 40, rng.choice(grass), capped=False)
    return shape


def water():
    return Solid().lathe([(POOL, -0.01), (0.01, -0.01)], 32, SLAB, capped=False)


def plinth():
    rng, shape = random.Random(2), Solid()
    shape.lathe([(1.5, -0.05), (1.5, 0.12), (1.42, 0.15)], 12, shade(SLAB, -0.1))
    return shape.lathe([(1.3, 0.12), (1.3, STEP - 0.03), (1.24, STEP)], 12, shade(SLAB, rng.uniform(0.1, 0.16)))


def board():
    """Returns a low board for a label. It leans back, and its front faces -y."""
    shape = Solid()
    for x in (-0.9, 0.9):
        shape.box((x - 0.05, 0.12, 0), (x + 0.05, 0.22, 0.24), TIMBER)
    plank = Solid().box((-1.31, -0.04, -0.02), (1.31, 0.02, 1.08), TIMBER).box((-1.25, -0.05, 0.04), (1.25, -0.03, 1.02), PARCHMENT)
    return shape.put(plank, (0, 0, 0.16), lean=-48)


def screen():
    """Returns the frame of the video screen, between two posts with flags. Its front faces -y."""
    width, high = SCREEN
    low, shape = 0.9, Solid()
    for side in (-1, 1):
        x = side * (width / 2 + 0.12)
        shape.put(Solid().lathe([(0.17, 0), (0.13, low + high + 0.7)], 8, TIMBER), (x, 0, 0))
        shape.put(Solid().ball(0.2, GOLD, 1), (x, 0, low + high + 0.75))
        cloth = scenery.ribbon(1.5, 0.5, TERRACOTTA if side > 0 else mix(NIGHT, MANA, 0.7), tail=0.3, seed=side + 3)
        shape.put(cloth, (x, 0, low + high + 0.35), 0 if side > 0 else 180)
    shape.box((-width / 2, -0.06, low), (width / 2, 0.1, low + high), TIMBER)
    inner = 0.18
    return shape.box((-width / 2 + inner, -0.09, low + inner), (width / 2 - inner, -0.05, low + high - inner), INK)


def walkable():
    """Returns the mesh for navigation: the whole terrace except its stations."""
    holes = [[on_ring(at) + Vector((2 * math.cos(t), 2 * math.sin(t), 0)) for t in (math.tau * i / 8 for i in range(8))] for at in PLINTHS]
    half_width = SCREEN[0] / 2 + 0.5
    holes.append([Vector(p) for p in ((-half_width, RING - 0.5, 0), (half_width, RING - 0.5, 0), (half_width, RING + 0.5, 0),
                                      (-half_width, RING + 0.5, 0))])
    reach = RADIUS + 1
    return navigation_mesh(lambda x, y: math.hypot(x, y) < RADIUS - 0.4, lambda x, y: 0, (-reach, -reach), (reach, reach), 8, holes)


def save(name, *shapes, look=None):
    objects = [place(shape.mesh(f"{name}{i or ''}")) for i, shape in enumerate(shapes)]
    for obj in objects:
        obj.data.materials.append(material())
    glb.save(f"Scene/Tryout/{name}.glb", objects, clips=False, look=look)


if __name__ == "__main__":
    glb.start()
    save("terrace", floor(), rim())
    save("pool", water(), look="Scene/Tryout/pool.mat")
    save("plinth", plinth())
    save("board", board())
    save("screen", screen())
    save("walkable", walkable())

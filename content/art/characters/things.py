"""Things that players find in the valley: skybells, which are flowers to pick, things that monsters drop, and kites."""

import math
import os
import sys

sys.path.insert(0, os.path.join(os.path.dirname(os.path.abspath(__file__)), ".."))

from mathutils import Vector

from kit import glb, scenery
from kit.palette import GOLD, LEAF, MANA, NIGHT, PARCHMENT, SKY, TERRACOTTA, mix
from kit.solid import Solid, place, shade

FOLDER, SHAPES = "Prefab/Role/things", "Prefab/Effect/Shapes"
KITE = (0, 1.1, 4.6)  # the position of the flying kite, relative to the lower end of its line
CORD = mix(PARCHMENT, GOLD, 0.3)


def cord(shape, start, end, radius, colour):
    """Adds a thin cord or stalk with three sides."""
    corners = [Vector((radius * math.cos(i * 2.094), radius * math.sin(i * 2.094), 0)) for i in range(3)]
    faces = [(i, (i + 1) % 3, (i + 1) % 3 + 3, i + 3) for i in range(3)]
    return shape.add([Vector(start) + r for r in corners] + [Vector(end) + r for r in corners], faces, colour)


def bell(size):
    """Returns a blue flower that hangs down from the origin."""
    rings = [(0.125 * size, -0.2 * size), (0.082 * size, -0.14 * size), (0.074 * size, -0.06 * size), (0.03 * size, 0.0)]
    return Solid().lathe(rings, 8, lambda p: mix(mix(SKY, "FFFFFF", 0.5), MANA, min(1, max(0, 1 + p.z / (0.2 * size))) ** 1.5))


def skybell():
    """Returns a skybell: three tall stalks with blue flowers, and a few leaves."""
    flower = Solid()
    for turn, height, lean in ((0, 0.98, 0.22), (125, 0.80, 0.24), (245, 0.66, 0.22)):
        stalk = Solid()
        line = [Vector((lean * t * t * 1.4, 0, height * math.sin(t * 1.75) / math.sin(1.5))) for t in (0, 0.25, 0.5, 0.75, 1)]
        for a, b in zip(line, line[1:]):
            cord(stalk, a, b, 0.017, mix(LEAF, NIGHT, 0.1))
        for at, size in ((line[-1] + Vector((0.02, 0, 0)), 1.25), (line[-2] + Vector((0.11, 0.03, -0.02)), 1.0),
                         (line[-3] + Vector((-0.10, -0.03, 0.04)), 0.8)):
            stalk.put(bell(size), at)
        flower.put(stalk, turn=turn)
    for i in range(6):
        a = i * 1.05
        x, y = math.cos(a), math.sin(a)
        flower.add([(-0.03 * y, 0.03 * x, 0), (0.03 * y, -0.03 * x, 0), (0.34 * x, 0.34 * y, 0.2)], [(0, 1, 2), (2, 1, 0)],
                   mix(LEAF, GOLD, 0.2))
    return flower


def feather():
    """Returns a slightly bent feather of a windling, a monster."""
    shape = Solid()
    for i in range(6):
        a, b = i / 6, (i + 1) / 6
        widths = [0.11 * math.sin(math.pi * min(1, t + 0.08)) ** 0.7 for t in (a, b)]
        line = [(0.62 * t - 0.31, 0.05 + 0.16 * t * t) for t in (a, b)]
        for side in (-1, 1):
            corners = [(line[0][0], 0, line[0][1]), (line[1][0], 0, line[1][1]), (line[1][0] - 0.05, side * widths[1], line[1][1] + 0.03),
                       (line[0][0] - 0.05, side * widths[0], line[0][1] + 0.03)]
            shape.add(corners, [(0, 1, 2, 3), (3, 2, 1, 0)], mix(TERRACOTTA, GOLD, 0.3) if i < 4 else PARCHMENT)
    return shape.put(Solid().lathe([(0.012, 0), (0.006, 0.3)], 5, PARCHMENT), (-0.3, 0, 0.04), turn=90, lean=75)


def back_kite():
    """Returns a small kite that characters wear on their back."""
    return scenery.kite(0.36, GOLD, MANA, backed=True, tail=1.3)


def horn():
    """Returns the curled horn of a mossram, lying on its side."""
    shape, rings = Solid(), 15
    points, faces = [], []
    for i in range(rings):
        t = i / (rings - 1)
        angle, far, thickness = t * 7.2, 0.22 - 0.15 * t, 0.085 * (1 - 0.85 * t) + 0.004
        for j in range(6):
            turn = j * math.tau / 6
            out = far + thickness * math.cos(turn)
            points.append((out * math.cos(angle), out * math.sin(angle), 0.09 + thickness * math.sin(turn) + 0.07 * t))
    for i in range(rings - 1):
        faces += [(i * 6 + j, i * 6 + 6 + j, i * 6 + 6 + (j + 1) % 6, i * 6 + (j + 1) % 6) for j in range(6)]
    faces.append(tuple(range(6)))
    for i, face in enumerate(faces):
        shape.add([points[k] for k in face], [tuple(range(len(face)))], shade(mix(GOLD, PARCHMENT, 0.4), -0.12 if i // 6 % 2 else 0.1))
    return shape


def hat():
    """Returns a straw hat."""
    straw = mix(GOLD, PARCHMENT, 0.3)
    brim = Solid().lathe([(0.02, 0.02), (0.27, 0.0), (0.27, 0.02), (0.13, 0.045), (0.12, 0.14), (0.05, 0.17)], 14, straw)
    return brim.put(Solid().lathe([(0.138, 0.046), (0.129, 0.085)], 14, TERRACOTTA, capped=False))


def line():
    """Returns the line of a large kite, from a peg in the ground to the kite, with a bar to hold on to."""
    wood = mix(TERRACOTTA, NIGHT, 0.5)
    shape = Solid().lathe([(0.09, -0.2), (0.07, 0.28), (0.09, 0.3), (0.05, 0.38)], 6, wood)
    cord(shape, (0, 0, 0.3), (0, 0.25, 1.5), 0.022, CORD)
    cord(shape, (0, 0.25, 1.5), KITE, 0.016, CORD)
    for side in (-1, 1):
        shape.put(Solid().lathe([(0.032, 0), (0.026, 0.3)], 6, wood), (0, 0.25, 1.5), turn=90 * side, lean=90)
        shape.put(Solid().lathe([(0.036, 0.2), (0.036, 0.29)], 6, TERRACOTTA), (0, 0.25, 1.5), turn=90 * side, lean=90)
    return shape


def small_kite():
    """
    Returns a kite that carries a character. The origin is the character's hand. The kite is above and in front of the
    character.
    """
    nose, size = (0, -0.3, 0.95), 0.62
    shape = cord(Solid(), (0, 0, -0.05), nose, 0.012, CORD)
    return shape.put(scenery.kite(size, MANA, PARCHMENT, backed=True), (0, nose[1] - 0.2 * size, nose[2] - 0.2 * size), turn=180, lean=-25)


if __name__ == "__main__":
    for make in (skybell, feather, horn, hat, back_kite):
        glb.start()
        # With `look`, `glb.save` would also darken the corners of these things.
        looks = {make.__name__: f"{SHAPES}/bright.mat" if make is skybell else glb.CREATURE}
        glb.save(f"{FOLDER}/{make.__name__}.glb", [place(make().mesh(make.__name__))], clips=False, looks=looks)
    glb.start()
    glb.save(f"{FOLDER}/kite.glb", [place(line().mesh("line")), place(scenery.kite(0.95, MANA, PARCHMENT).mesh("kite"), KITE)], clips=False,
             looks={"kite": "Scene/Valley/cloth.mat", "": glb.CREATURE})
    glb.start()
    glb.save(f"{SHAPES}/kite.glb", [place(small_kite().mesh("kite"))], clips=False, look=glb.CREATURE)

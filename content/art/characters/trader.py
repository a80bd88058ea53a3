"""The trader, who carries his goods on his back."""

import os
import sys

sys.path.insert(0, os.path.join(os.path.dirname(__file__), ".."))

from mathutils import Vector

from kit import glb, human, wardrobe
from kit.human import RIGHT_GRIP, SKELETON, THUMB
from kit.moves import blink, breeze, get_clip_adder, run_clip
from kit.palette import GOLD, INK, LEAF, NIGHT, PARCHMENT, SKY, TERRACOTTA, mix
from kit.shape import Bands, Shape, build_both_sides, loft, ribbon, ring, tube
from kit.solid import smoothstep
from kit.stance import REST, create_pose

FOLDER = "Prefab/Role/npc/Trader"
SKIN = mix(human.SKIN, TERRACOTTA, 0.14)
BEARD = mix(PARCHMENT, SKY, 0.18)
COAT = mix(TERRACOTTA, INK, 0.22)
TROUSERS = mix(NIGHT, TERRACOTTA, 0.3)
LEATHER = mix(TERRACOTTA, INK, 0.6)
X, Y, Z = Vector((1, 0, 0)), Vector((0, 1, 0)), Vector((0, 0, 1))


def make_head():
    shape = human.head(Shape(), SKIN)
    tree = shape.tree()
    human.face(shape, brow=BEARD, skin=SKIN)
    human.hair_cap(shape, tree, BEARD, lambda a: 30 + 72 * smoothstep(40, 95, a) + 26 * smoothstep(100, 150, a), thick=0.018)
    tube(shape, [((0, -0.15, 1.405), 0.022, 0.02), ((0, -0.196, 1.4), 0.03, 0.027)], mix(SKIN, TERRACOTTA, 0.35), "Bip001 Head", sides=8,
         round_end=0.8)
    # A full beard and a moustache.
    rows = ((-0.115, 1.352, 0.128, 0.045), (-0.155, 1.3, 0.13, 0.045), (-0.168, 1.22, 0.098, 0.036), (-0.155, 1.13, 0.045, 0.036))
    rings = [ring(Vector((0, y, z)), X, Vector((0, 0.95, 0.3)), width, thickness, 12) for y, z, width, thickness in rows]
    loft(shape, rings + [[Vector((0, -0.145, 1.08))]], BEARD, "Bip001 Head")
    for s in (-1, 1):
        human.lock(shape, [(s * 0.012, -0.187, 1.378), (s * 0.06, -0.186, 1.376), (s * 0.11, -0.162, 1.362), (s * 0.155, -0.135, 1.385)],
                   [0.022, 0.03, 0.022, 0], 0.018, BEARD)
        human.lock(shape, [human.on_head(tree, s * a, d, 0.014) for a, d in ((64, 78), (62, 100), (56, 118), (44, 132))],
                   [0.03, 0.045, 0.05, 0], 0.016, BEARD)
        human.lock(shape, [(s * 0.035, -0.163, 1.53), (s * 0.07, -0.168, 1.545), (s * 0.112, -0.15, 1.53), (s * 0.135, -0.135, 1.505)],
                   [0.012, 0.02, 0.014, 0], 0.014, BEARD)
    return shape.join(cap())


def cap():
    """Returns a soft cap that hangs down on one side."""
    shape = Shape()
    up = Vector((0.12, 0.16, 1)).normalized()
    side = up.cross(Y).normalized()
    back = up.cross(side)
    base = Vector((0, 0.012, 1.585))
    rows = [(0.0, 0.15, 0), (-0.012, 0.178, 0), (0.008, 0.188, 0), (0.036, 0.184, 0), (0.042, 0.17, 0), (0.07, 0.196, 0.012),
            (0.115, 0.19, 0.03), (0.15, 0.135, 0.06)]
    rings = [ring(base + up * h + X * lean, side, back, r, r, 18) for h, r, lean in rows]
    loft(shape, rings + [[base + up * 0.16 + X * 0.08]], [GOLD] * 4 + [COAT] * 5, "Bip001 Head")
    return tube(shape, [(base + up * 0.145 + X * 0.09, 0.012, 0.012), (base + up * 0.175 + X * 0.1, 0.03, 0.03)], GOLD, "Bip001 Head",
                sides=8, round_start=0.6, round_end=0.8)


def make_body():
    shape = wardrobe.tunic(Shape(), COAT, GOLD)
    wardrobe.sash(shape, mix(LEAF, NIGHT, 0.3), GOLD)
    # An apron over a big belly.
    rows = [(1.13, -0.052, 0.07, 0.05), (1.08, -0.058, 0.105, 0.075), (1.0, -0.066, 0.125, 0.092), (0.92, -0.066, 0.135, 0.1),
            (0.83, -0.06, 0.14, 0.115), (0.74, -0.06, 0.135, 0.122), (0.735, -0.055, 0.12, 0.11)]
    loft(shape, wardrobe.rings(rows, 14), [PARCHMENT] * 4 + [mix(PARCHMENT, GOLD, 0.5)] * 2,
         lambda p: wardrobe.hem(p) if p.z < 0.93 else {"Bip001 Spine": 1.0})
    for part in (lambda left: wardrobe.sleeve(left, COAT, GOLD),
                 lambda left: wardrobe.forearm(left, PARCHMENT, mix(PARCHMENT, GOLD, 0.5), SKIN),
                 lambda left: wardrobe.breeches(left, TROUSERS), lambda left: wardrobe.boot(left, LEATHER, mix(LEATHER, GOLD, 0.4)), strap):
        shape.join(build_both_sides(part))
    return shape.join(pack())


def strap(shape):
    line = [(0.085, 0.09, 1.235), (0.086, 0.03, 1.262), (0.085, -0.045, 1.235), (0.082, -0.1, 1.16), (0.09, -0.1, 1.07),
            (0.112, -0.05, 0.99)]
    looks = [(0, 0.6, 1), (0, 0, 1), (0, -0.6, 1), (0, -1, 0.3), (0.2, -1, 0), (0.7, -1, 0)]
    return ribbon(shape, line, [0.021] * 6, 0.016, lambda i: looks[i], LEATHER, "Bip001 Spine1")


def pack():
    """Returns the goods on his back: a trunk, a rolled blanket, a pan, a lantern and a flag."""
    shape, bone = Shape(), "Bip001 Spine1"
    rows = [(0.84, 0.12, 0.08), (0.85, 0.17, 0.105), (0.9, 0.195, 0.12), (1.15, 0.2, 0.125), (1.27, 0.19, 0.12), (1.31, 0.15, 0.095)]
    loft(shape, [ring(Vector((0, 0.225, z)), X, Y, w, d, 14, 4) for z, w, d in rows],
         [LEATHER, mix(LEATHER, TERRACOTTA, 0.35), mix(LEATHER, TERRACOTTA, 0.35), GOLD, LEATHER], bone)
    for x in (-0.1, 0.1):
        tube(shape, [((x, 0.35, 0.88), 0.016, 0.008), ((x, 0.358, 1.0), 0.016, 0.009), ((x, 0.36, 1.24), 0.016, 0.009)], LEATHER, bone,
             sides=4, turn=0.5)
        tube(shape, [((x, 0.352, 1.08), 0.026, 0.026), ((x, 0.374, 1.08), 0.026, 0.026)], GOLD, bone, sides=4, turn=0.5, across=(1, 0, 0))
    tube(shape, [((-0.31, 0.2, 1.375), 0.05, 0.05), ((-0.3, 0.2, 1.375), 0.07, 0.07), ((-0.2, 0.2, 1.375), 0.072, 0.072),
                 ((-0.16, 0.2, 1.375), 0.072, 0.072), ((0.16, 0.2, 1.375), 0.072, 0.072),
                 ((0.2, 0.2, 1.375), 0.072, 0.072), ((0.3, 0.2, 1.375), 0.07, 0.07), ((0.31, 0.2, 1.375), 0.05, 0.05)],
                 [PARCHMENT, SKY, GOLD, SKY, GOLD, SKY, PARCHMENT], bone, sides=10, across=Y)
    # The pan and the lantern hang at the sides.
    tube(shape, [((-0.205, 0.23, 1.08), 0.085, 0.085), ((-0.235, 0.23, 1.08), 0.095, 0.095), ((-0.236, 0.23, 1.08), 0.078, 0.078),
                 ((-0.215, 0.23, 1.08), 0.07, 0.07)],
         [mix(INK, SKY, 0.3)] * 2 + [mix(INK, SKY, 0.18)], bone, sides=14, across=Y)
    tube(shape, [((-0.22, 0.23, 1.165), 0.014, 0.01), ((-0.225, 0.23, 1.3), 0.018, 0.01)], mix(INK, SKY, 0.3), bone, sides=6, across=Y)
    lamp = Vector((0.27, 0.23, 1.05))
    tube(shape, [(lamp + Z * 0.14, 0.008, 0.008), (lamp + Z * 0.07, 0.012, 0.012), (lamp + Z * 0.06, 0.045, 0.045),
                 (lamp + Z * 0.045, 0.05, 0.05)], INK, bone, sides=8)
    tube(shape, [(lamp + Z * 0.046, 0.036, 0.036), (lamp, 0.046, 0.046), (lamp - Z * 0.05, 0.036, 0.036)], mix(GOLD, PARCHMENT, 0.45), bone,
         sides=8)
    tube(shape, [(lamp - Z * 0.045, 0.05, 0.05), (lamp - Z * 0.065, 0.05, 0.05)], INK, bone, sides=8)
    pole = Vector((0.16, 0.3, 1.2))
    tube(shape, [(pole, 0.011, 0.011), (pole + Vector((0.03, 0.03, 0.72)), 0.011, 0.011)], LEATHER, bone, sides=6, round_end=1)
    top = pole + Vector((0.027, 0.027, 0.66))
    return ribbon(shape, [top, top + Vector((0.05, 0.1, -0.01)), top + Vector((0.09, 0.2, 0.005)), top + Vector((0.14, 0.29, -0.01))],
                  [0.06, 0.055, 0.045, 0.012], 0.01, (1, -0.45, 0),
                  Bands(lambda p: GOLD if p.y < top.y + 0.06 else LEAF), bone, tip=0.02)


def make_staff():
    """Returns a walking stick."""
    wood = mix(LEATHER, GOLD, 0.3)
    points = [(-0.83, 0.014, 0.0), (-0.4, 0.018, 0.008), (0.0, 0.02, 0.0), (0.3, 0.021, 0.01), (0.42, 0.026, 0.0), (0.5, 0.036, -0.012),
              (0.56, 0.026, -0.03)]
    return tube(Shape(), [(RIGHT_GRIP + THUMB * a + X * x, r, r) for a, r, x in points], wood, "Bip001 Prop1", sides=8, round_start=0.6,
                round_end=0.8)


STANCE = {
    **REST, "hips": (0, 0.03, -0.03), "hipsTurn": (6, 0, -4), "spine": (6, 0, 2), "chest": (4, 0, 2), "look": (2, 0, 0),
    "footL": (0.03, -0.03, 0), "footLTurn": (0, 0, 26),
    "footR": (-0.04, 0.02, 0), "footRTurn": (0, 0, -24), "kneeL": 6, "kneeR": -6, "spear": (-0.32, -0.22, 0.84), "aim": (0, 88),
    "carried": 0, "elbowR": (-0.8, 0.6, -0.4),
    "handL": (0.12, -0.13, 1.13), "fingersL": (-1, -0.25, 0.1), "thumbL": (0, -0.3, 1), "elbowL": (1, 0.5, -0.5), "fistL": 0.7,
}


def main():
    glb.start()
    armature = SKELETON.to_armature("trader")
    parts = {"head": make_head(), "body": make_body(), "weaponRight": make_staff()}
    objects = [armature] + [shape.to_object(name, armature) for name, shape in parts.items()]

    add = get_clip_adder(armature, STANCE, create_pose)
    add("stand", 3.6, {
        0.0: STANCE, 1.1: {"hips": (0.012, 0.03, -0.038), "look": (4, 0, 14), "chest": (2, 0, 4)},
        1.8: {"spine": (4, 0, 2), "shrugL": (0, -3, 0), "shrugR": (0, 3, 0)},
        2.6: {"hips": (-0.012, 0.03, -0.036), "look": (0, 4, -14), "chest": (3, 0, 0)},
        **blink(0.6), **blink(2.0), **blink(2.2)}, loop=True)
    # He waves, points at his goods with an open hand, and nods.
    add("show", 2.6, {
        0.0: STANCE,
        0.35: {"handL": (0.34, -0.16, 1.46), "fingersL": (0.15, -0.1, 1), "thumbL": (-1, 0.1, 0.1), "elbowL": (0.9, 0.3, -0.7), "fistL": 0,
               "chest": (-2, 3, 8), "look": (-4, -6, 4), "shrugL": (0, -10, 0)},
        0.55: {"handL": (0.42, -0.14, 1.42), "fingersL": (0.5, -0.1, 1)}, 0.75: {"handL": (0.3, -0.16, 1.46), "fingersL": (-0.05, -0.1, 1)},
        0.95: {"handL": (0.42, -0.14, 1.42), "fingersL": (0.5, -0.1, 1)},
        1.15: {"handL": (0.32, -0.16, 1.45), "fingersL": (0.1, -0.1, 1), "thumbL": (-1, 0.1, 0.1), "look": (-2, 6, 4)},
        1.55: {"handL": (0.36, -0.3, 1.1), "fingersL": (0.5, -1, 0.1), "thumbL": (1, 0.5, 0.1), "spine": (14, 0, 4), "chest": (12, 0, 6),
               "look": (18, 0, 4), "shrugL": (0, 0, 0)},
        1.85: {"handL": (0.38, -0.3, 1.12), "look": (12, 0, 4)},
        2.6: STANCE, **blink(1.5, 0.25)}, wind=breeze(3.6))
    run_clip(armature, {0.22: {"spear": (-0.27, -0.2, 0.98), "aim": (6, 70), "handL": (0.27, 0.14, 0.98), "fingersL": (0.05, -0.3, -1),
                               "thumbL": (-0.2, -1, 0.3)},
                        0.72: {"spear": (-0.29, -0.04, 0.94), "aim": (2, 62), "handL": (0.15, -0.27, 1.08), "fingersL": (-0.25, -1, 0.45),
                               "thumbL": (-0.3, 0.4, 1)}})
    glb.save(f"{FOLDER}/trader.glb", objects, look=glb.CREATURE)


main()

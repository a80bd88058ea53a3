"""Another head and another weapon for the dancer, and hats. They fit all characters with the same skeleton."""

import math
import os
import sys

sys.path.insert(0, os.path.join(os.path.dirname(__file__), ".."))

from mathutils import Vector

from kit import glb, human
from kit.human import RIGHT_GRIP, SKELETON
from kit.palette import GOLD, INK, LEAF, NIGHT, PARCHMENT, SKY, TERRACOTTA, mix
from kit.shape import Shape, build_both_sides, loft, ribbon, ring, tube
from kit.solid import smoothstep


def make_crescent():
    """Returns a spear with a crescent-shaped blade and green ribbons."""
    shape = Shape()
    grip, bone = RIGHT_GRIP, "Bip001 Prop1"

    def at(along, x=0.0, z=0.0):
        return grip + Vector((x, -along, z))

    tube(shape, [(at(-0.95), 0.012, 0.012), (at(-0.86), 0.02, 0.02), (at(-0.84), 0.015, 0.015), (at(0.82), 0.015, 0.015)],
         [GOLD, GOLD, mix(NIGHT, INK, 0.3)], bone,
         sides=8, round_start=0.8)
    tube(shape, [(at(0.78), 0.018, 0.018), (at(0.8), 0.03, 0.03), (at(0.88), 0.03, 0.03), (at(0.91), 0.018, 0.018)], GOLD, bone, sides=8)
    # The blade, from one tip of the crescent to the other. Its middle is on the shaft.
    rings = []
    for i in range(11):
        angle = math.radians(-118 + 236 * i / 10)
        middle = at(1.06 - 0.135 * math.cos(angle), 0.135 * math.sin(angle))
        out = Vector((math.sin(angle), math.cos(angle), 0))
        thickness = 0.052 * math.cos(math.radians(-86 + 172 * i / 10)) + 0.002
        rings.append([middle + out * thickness, middle + Vector((0, 0, 0.013)) * min(1, thickness * 40), middle - out * thickness * 0.8,
                      middle - Vector((0, 0, 0.013)) * min(1, thickness * 40)])
    loft(shape, rings, mix(PARCHMENT, SKY, 0.5), bone)
    tube(shape, [(at(1.06), 0.001, 0.001), (at(1.09), 0.026, 0.026), (at(1.12), 0.026, 0.026), (at(1.15), 0.001, 0.001)], GOLD, bone,
         sides=8)
    steps = (0.0, 0.06, 0.12, 0.18, 0.24, 0.3)
    for side in (-1, 1):
        ribbon(shape, [at(0.78 + side * 0.022, z=z) for z in steps], [0.012, 0.022, 0.03, 0.034, 0.034, 0.028], 0.01, (1, 0, 0),
               LEAF if side > 0 else mix(LEAF, PARCHMENT, 0.45),
               SKELETON.along("Bip001 Prop1", "Bip001 Banner1", "Bip001 Banner2", "Bip001 Banner3", soft=0.08), tip=0.05)
    return shape


def make_traveller(hair, skin=human.SKIN, rosy=True):
    """Returns a head with braids under a wide straw hat."""
    straw = mix(GOLD, PARCHMENT, 0.35)
    shape = human.head(Shape(), skin)
    tree = shape.tree()
    human.face(shape, brow=hair, skin=skin, rosy=rosy)
    human.hair_cap(shape, tree, hair, lambda a: 54 + 46 * smoothstep(30, 90, a) + 36 * smoothstep(95, 140, a))
    for line, widths in (([(0, 20), (-14, 46), (-30, 64), (-50, 84)], [0.03, 0.046, 0.04]),
                         ([(0, 20), (14, 46), (30, 64), (50, 84)], [0.03, 0.046, 0.04]),
                         ([(0, 24), (-3, 52), (-8, 74)], [0.03, 0.036]), ([(-30, 50), (-52, 72), (-76, 96)], [0.04, 0.04]),
                         ([(30, 50), (52, 72), (76, 96)], [0.04, 0.04])):
        human.lock(shape, [human.on_head(tree, a, d, 0.018) for a, d in line], widths, 0.014, hair)
    return shape.join(build_both_sides(lambda left: braid(left, tree, hair))).join(hat(straw))


def braid(shape, tree, colour):
    """Adds the left braid. It starts above the ear, hangs in front of the shoulder, and ends in a ribbon."""
    sway = SKELETON.along("Bip001 Head", "Bip001 L Hair", soft=0.1)
    top = Vector((0.158, -0.03, 1.4))
    stations = [(human.on_head(tree, around, down, 0.008), width, thickness)
                for around, down, width, thickness in ((92, 70, 0.03, 0.016), (90, 84, 0.034, 0.02), (86, 98, 0.032, 0.022))]
    for i in range(4):
        knot = top + Vector((0.006 * i, -0.03 * min(i, 2), -0.062 * i))
        fat = 0.036 - 0.003 * i
        stations += [(knot, fat * 0.7, fat * 0.62), (knot + Vector((0, -0.006, -0.028)), fat, fat * 0.85)]
    end = stations[-1][0]
    tube(shape, stations + [(end + Vector((0, 0, -0.03)), 0.016, 0.016)], colour, sway, sides=8)
    tube(shape, [(end + Vector((0, 0, -0.018)), 0.02, 0.02), (end + Vector((0, 0, -0.04)), 0.021, 0.021)], SKY, sway, sides=8)
    return tube(shape, [(end + Vector((0, 0, -0.036)), 0.014, 0.014), (end + Vector((0, 0, -0.062)), 0.024, 0.02),
                        (end + Vector((0, 0, -0.105)), 0.003, 0.003)], colour, sway, sides=8)


def hat(colour):
    """Returns a straw hat with a band and a feather. It is tilted back a little."""
    shape, x = Shape(), Vector((1, 0, 0))
    up = Vector((0, 0.2, 1)).normalized()
    back = x.cross(up) * -1
    base = Vector((0, 0.018, 1.595))
    rows = [(0.0, 0.15), (-0.008, 0.21), (-0.026, 0.264), (-0.02, 0.271), (-0.008, 0.265), (0.016, 0.212), (0.026, 0.182), (0.05, 0.178),
            (0.062, 0.176), (0.115, 0.142), (0.15, 0.085)]
    rings = [ring(base + up * h, x, back, r, r, 22) for h, r in rows]
    band = mix(TERRACOTTA, INK, 0.05)
    loft(shape, rings + [[base + up * 0.166]], [mix(colour, INK, 0.25)] * 2 + [GOLD] * 2 + [colour] * 2 + [band] * 2 + [colour] * 4,
         "Bip001 Head")
    root = base + up * 0.05 + Vector((0.165, -0.03, 0))
    ribbon(shape, [root, root + Vector((0.035, 0.04, 0.07)), root + Vector((0.05, 0.1, 0.13)), root + Vector((0.045, 0.17, 0.17))],
           [0.012, 0.03, 0.032, 0.018], 0.01,
           (1, -0.2, -0.4), SKY, "Bip001 Head", tip=0.04)
    return shape


# The face and hair of the archer, for his head with the hat.
ARCHERS = {"hair": mix(PARCHMENT, SKY, 0.12), "skin": mix(mix(TERRACOTTA, PARCHMENT, 0.34), INK, 0.18), "rosy": False}

for file, name, shape in (
    ("Dancer/head_traveller", "head", make_traveller(mix(TERRACOTTA, INK, 0.12))),
    ("Dancer/head_hat", "head", make_traveller(mix(NIGHT, INK, 0.35))),
    ("Archer/head_hat", "head", make_traveller(**ARCHERS)), ("Dancer/weapon_crescent", "weaponRight", make_crescent()),
):
    glb.start()
    armature = SKELETON.to_armature(os.path.basename(file))
    glb.save(f"Prefab/Role/{file}.glb", [armature, shape.to_object(name, armature)], clips=False, look=glb.PLAYER)

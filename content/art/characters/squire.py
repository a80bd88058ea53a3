"""The head, clothes and shield of the squire, a companion who has the same skeleton as the dancer."""

import os
import sys

sys.path.insert(0, os.path.join(os.path.dirname(__file__), ".."))

from mathutils import Vector

from kit import glb, human, wardrobe
from kit.human import SKELETON
from kit.palette import GOLD, INK, LEAF, PARCHMENT, TERRACOTTA, mix
from kit.shape import Shape, build_both_sides, loft, tube
from kit.solid import smoothstep

HAIR = mix(TERRACOTTA, GOLD, 0.42)
MANTLE = mix(LEAF, GOLD, 0.12)
CLOTH = mix(PARCHMENT, LEAF, 0.14)
BREECHES = mix(TERRACOTTA, INK, 0.45)
LEATHER = mix(TERRACOTTA, INK, 0.6)


def make_head():
    shape = human.head(Shape())
    tree = shape.tree()
    human.face(shape, brow=mix(HAIR, INK, 0.3))
    human.hair_cap(shape, tree, HAIR, lambda a: 52 + 46 * smoothstep(28, 85, a) + 24 * smoothstep(95, 145, a), thick=0.03)
    shape.join(build_both_sides(human.ear))
    for line, widths in (([(-4, 18), (-16, 44), (-30, 62), (-50, 80)], [0.03, 0.05, 0.042]),
                         ([(4, 18), (14, 44), (22, 62), (34, 76)], [0.03, 0.046, 0.038]),
                         ([(30, 40), (50, 64), (70, 92)], [0.04, 0.042]), ([(-34, 44), (-56, 70), (-74, 96)], [0.04, 0.04])):
        human.lock(shape, [human.on_head(tree, a, d, 0.022) for a, d in line], widths, 0.015, HAIR)
    return shape.join(build_both_sides(bun))


def bun(shape):
    """Adds the left bun of hair, with a green band."""
    direction = Vector((0.5, 0.28, 1)).normalized()
    root = Vector((0.088, 0.045, 1.62))

    def at(far):
        return root + direction * far

    tube(shape, [(at(0), 0.04, 0.04), (at(0.02), 0.056, 0.056), (at(0.045), 0.056, 0.056), (at(0.06), 0.044, 0.044)], MANTLE, "Bip001 Head",
         sides=10)
    return tube(shape, [(at(0.045), 0.046, 0.046), (at(0.075), 0.076, 0.076), (at(0.115), 0.084, 0.084), (at(0.155), 0.066, 0.066),
                        (at(0.178), 0.03, 0.03)],
                [HAIR, HAIR, mix(HAIR, GOLD, 0.25), mix(HAIR, GOLD, 0.25)], "Bip001 Head", sides=10, round_end=0.6)


def make_body():
    shape = wardrobe.tunic(Shape(), MANTLE, GOLD)
    wardrobe.sash(shape, BREECHES, GOLD)
    # A short cape over the shoulders.
    loft(shape, wardrobe.rings([(1.298, 0.004, 0.075, 0.07), (1.285, 0, 0.1, 0.094), (1.25, 0, 0.122, 0.11), (1.222, 0.004, 0.168, 0.122),
                                (1.175, 0.004, 0.208, 0.134), (1.14, 0.002, 0.22, 0.142), (1.145, 0.002, 0.206, 0.128),
                                (1.2, 0.004, 0.14, 0.095)], 18, 2.1),
         [CLOTH] * 4 + [GOLD] * 2 + [CLOTH] * 2, wardrobe.over_shoulders)
    tube(shape, [((0, -0.112, 1.236), 0.03, 0.03), ((0, -0.132, 1.232), 0.03, 0.03), ((0, -0.142, 1.23), 0.018, 0.018)], GOLD,
         "Bip001 Spine1", sides=8)
    for part in (lambda left: wardrobe.sleeve(left, MANTLE, GOLD, CLOTH), lambda left: wardrobe.forearm(left, LEATHER),
                 lambda left: wardrobe.breeches(left, BREECHES), lambda left: wardrobe.boot(left, LEATHER)):
        shape.join(build_both_sides(part))
    return shape


def make_shield():
    """Returns a round shield on the left forearm: green, with two golden rings."""
    rows = [(0.04, 0.2), (0.042, 0.262), (0.054, 0.276), (0.07, 0.272), (0.076, 0.25), (0.074, 0.242), (0.094, 0.15), (0.1, 0.128),
            (0.108, 0.12), (0.116, 0.066), (0.136, 0.05)]
    return wardrobe.shield(rows, 0.146, [LEATHER, GOLD, GOLD, GOLD, GOLD, MANTLE, MANTLE, PARCHMENT, PARCHMENT, GOLD, GOLD], 20)


for file, name, shape in (("head_squire", "head", make_head()), ("body_squire", "body", make_body()),
                          ("shield_squire", "weaponLeft", make_shield())):
    glb.start()
    armature = SKELETON.to_armature(file)
    glb.save(f"Prefab/Role/Dancer/{file}.glb", [armature, shape.to_object(name, armature)], clips=False, look=glb.PLAYER)

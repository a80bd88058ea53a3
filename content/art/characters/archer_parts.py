"""Another bow for the archer. It has the same style as the dancer's crescent spear."""

import os
import sys

sys.path.insert(0, os.path.join(os.path.dirname(__file__), ".."))

from kit import glb
from kit.human import FINGERS, GRIP, PALM, SKELETON, THUMB
from kit.palette import GOLD, INK, LEAF, NIGHT, PARCHMENT, SKY, mix
from kit.shape import Shape, ribbon, tube


def make_moon_bow():
    """Returns a bow of two steel crescents with a golden grip between them."""
    shape, bone = Shape(), "Bip001 Prop2"
    steel, dark = mix(PARCHMENT, SKY, 0.5), mix(NIGHT, INK, 0.3)

    def at(up, forward, aside=0.0):
        return GRIP + THUMB * up + FINGERS * forward + PALM * aside

    tube(shape, [(at(-0.1, 0), 0.02, 0.02), (at(-0.07, 0), 0.024, 0.024), (at(0.07, 0), 0.024, 0.024), (at(0.1, 0), 0.02, 0.02)],
         [GOLD, dark, GOLD], bone, sides=8, across=PALM)
    for sign in (1, -1):
        # Distance from the grip, offset to the front, width and thickness. The crescent is widest in its middle. The
        # upper end must stay below the eyes while the character stands.
        points = [(0.08, 0.004, 0.02, 0.02), (0.12, 0.03, 0.034, 0.018), (0.17, 0.066, 0.052, 0.015), (0.235, 0.086, 0.062, 0.012),
                  (0.305, 0.07, 0.058, 0.011), (0.375, 0.018, 0.046, 0.01), (0.43, -0.06, 0.032, 0.009), (0.475, -0.15, 0.018, 0.008),
                  (0.5, -0.23, 0.003, 0.003)]
        tube(shape, [(at(sign * u, f), w, t) for u, f, w, t in points], [GOLD] + [steel] * 7, bone, sides=6, across=PALM)
        tube(shape, [(at(sign * 0.46, -0.13), 0.003, 0.003), (at(sign * 0.475, -0.15), 0.026, 0.02),
                     (at(sign * 0.49, -0.17), 0.003, 0.003)],
             GOLD, bone, sides=6, across=PALM)
        string, tip = SKELETON.heads["Bip001 String"], at(sign * 0.475, -0.158)

        def follow(point, string=string, tip=tip):
            share = (point - tip).length / (string - tip).length
            return {bone: 1 - share, "Bip001 String": share}
        tube(shape, [(tip, 0.005, 0.005), (string + THUMB * sign * 0.004, 0.005, 0.005)], PARCHMENT, follow, sides=4, across=PALM)
    ribbon(shape, [at(-0.1, 0.01), at(-0.15, 0.0), at(-0.2, -0.02), at(-0.25, -0.05)], [0.01, 0.022, 0.028, 0.02], 0.008, PALM, LEAF, bone,
           tip=0.04)
    return shape


if __name__ == "__main__":
    glb.start()
    armature = SKELETON.to_armature("weapon_moon_bow")
    glb.save("Prefab/Role/Archer/weapon_moon_bow.glb", [armature, make_moon_bow().to_object("weaponLeft", armature)], clips=False,
             look=glb.PLAYER)

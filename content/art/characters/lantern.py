"""The hero's lantern, which floats beside him: a glass between two caps of copper."""

import math
import os
import sys

sys.path.insert(0, os.path.join(os.path.dirname(os.path.abspath(__file__)), ".."))

from kit import glb
from kit.clips import Track, bake
from kit.palette import GOLD, INK, PARCHMENT, TERRACOTTA, mix
from kit.rig import Pose, Skeleton, turn
from kit.shape import Shape, tube

HIGH = 1.55
SKELETON = Skeleton({"lantern": (None, (0, 0, HIGH), (0, 0, HIGH + 0.3))}, moving=("lantern",))


def lathe(shape, rings, colour):
    return tube(shape, [((0, 0, HIGH + z), r, r) for r, z in rings], colour, "lantern", sides=8)


def main():
    copper = mix(GOLD, TERRACOTTA, 0.35)
    dark = mix(copper, INK, 0.35)
    case, glass = Shape(), Shape()
    lathe(case, [(0.05, -0.2), (0.125, -0.175), (0.125, -0.14)], dark)
    lathe(case, [(0.135, 0.14), (0.1, 0.2), (0.035, 0.26), (0.02, 0.29)], copper)
    for i in range(4):
        x, y = (0.118 * f(math.tau * (i + 0.5) / 4) for f in (math.cos, math.sin))
        tube(case, [((x, y, HIGH - 0.15), 0.012, 0.012), ((x, y, HIGH + 0.15), 0.012, 0.012)], dark, "lantern", sides=4)
    ring = [((0.05 * math.cos(math.tau * i / 8), 0, HIGH + 0.33 + 0.05 * math.sin(math.tau * i / 8)), 0.01, 0.01) for i in range(9)]
    tube(case, ring, dark, "lantern", sides=4, across=(0, 1, 0))
    lathe(glass, [(0.07, -0.145), (0.105, 0.0), (0.08, 0.145)], [mix(GOLD, PARCHMENT, 0.6), mix(GOLD, PARCHMENT, 0.35)])

    glb.start()
    armature = SKELETON.to_armature("lantern")
    objects = [armature, case.to_object("case", armature, crease=40), glass.to_object("glass", armature, crease=80)]
    track = Track({0.0: {"high": 0.0, "lean": 4}, 0.75: {"lean": 0}, 1.5: {"high": 0.09, "lean": -4}, 2.25: {"lean": 0}}, 3.0)

    def pose(time):
        made = Pose(SKELETON)
        made.set("lantern", turn(track("lean", time), track("lean", time + 0.6), 0), (0, 0, HIGH + track("high", time)))
        return made
    bake(armature, "stand", 3.0, pose, loop=True)
    glb.save("Prefab/Role/things/lantern.glb", objects, look="Prefab/Role/things/lantern.mat", looks={"glass": "Prefab/Effect/Shapes/bright.mat"})


main()

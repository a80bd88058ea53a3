"""
The hero's lantern, a creature that follows the hero. It consists of a glass between two copper caps, with the wings of
a moth and the tail of a kite.
"""

import math
import os
import sys

sys.path.insert(0, os.path.join(os.path.dirname(os.path.abspath(__file__)), ".."))

from kit import glb
from kit.clips import Track, bake
from kit.palette import GOLD, INK, PARCHMENT, TERRACOTTA, mix
from kit.rig import Pose, Skeleton, turn
from kit.shape import Bands, Shape, ribbon, tube

HIGH = 1.55  # the height of the lantern's centre
LOW = HIGH - 0.19  # the height at which its tail begins
SKELETON = Skeleton({
    "lantern": (None, (0, 0, HIGH), (0, 0, HIGH + 0.3)),
    **{f"wing {side}": ("lantern", (x * 0.06, 0.1, HIGH + 0.12), (x * 0.5, 0.14, HIGH + 0.3)) for side, x in (("L", 1), ("R", -1))},
    "tail 0": ("lantern", (0, 0, LOW), (0, 0, LOW - 0.2)),
    "tail 1": ("tail 0", (0, 0, LOW - 0.2), (0, 0, LOW - 0.5)),
}, moving=("lantern",))
# The duration of a wing beat, in seconds.
BEAT = 0.5


def lathe(shape, rings, colour):
    return tube(shape, [((0, 0, HIGH + z), r, r) for r, z in rings], colour, "lantern", sides=8)


def wings(shape):
    """Adds two wings on each side, which glow like the glass."""
    pale, warm = mix(GOLD, PARCHMENT, 0.7), mix(GOLD, TERRACOTTA, 0.15)
    for side, x in (("L", 1), ("R", -1)):
        for line, widths in (
            ([(0.07, 0.1, 0.1), (0.2, 0.115, 0.2), (0.36, 0.13, 0.3), (0.47, 0.14, 0.35)], [0.025, 0.085, 0.11, 0.05]),
            ([(0.07, 0.1, 0.06), (0.17, 0.12, 0.0), (0.28, 0.13, -0.07), (0.34, 0.14, -0.11)], [0.02, 0.06, 0.07, 0.03]),
        ):
            ribbon(shape, [(x * a, b, HIGH + c) for a, b, c in line], widths, 0.008, (0, -1, 0),
                   Bands(lambda p: pale if abs(p.x) < 0.3 else warm), f"wing {side}", tip=0.03)


def make_parts():
    """Returns the case with the tail, and the glass with the wings."""
    copper = mix(GOLD, TERRACOTTA, 0.35)
    dark = mix(copper, INK, 0.35)
    case, glass = Shape(), Shape()
    lathe(case, [(0.05, -0.2), (0.125, -0.175), (0.125, -0.14)], dark)
    lathe(case, [(0.135, 0.14), (0.1, 0.2), (0.035, 0.26), (0.02, 0.29)], copper)
    # Four bars around the glass, and a ring at the top.
    for i in range(4):
        x, y = (0.118 * f(math.tau * (i + 0.5) / 4) for f in (math.cos, math.sin))
        tube(case, [((x, y, HIGH - 0.15), 0.012, 0.012), ((x, y, HIGH + 0.15), 0.012, 0.012)], dark, "lantern", sides=4)
    ring = [((0.05 * math.cos(math.tau * i / 8), 0, HIGH + 0.33 + 0.05 * math.sin(math.tau * i / 8)), 0.01, 0.01) for i in range(9)]
    tube(case, ring, dark, "lantern", sides=4, across=(0, 1, 0))
    lathe(glass, [(0.07, -0.145), (0.105, 0.0), (0.08, 0.145)], [mix(GOLD, PARCHMENT, 0.6), mix(GOLD, PARCHMENT, 0.35)])

    wings(glass)
    line = [(0, 0, LOW), (0, 0, LOW - 0.12), (0, 0, LOW - 0.25), (0, 0, LOW - 0.38), (0, 0, LOW - 0.5)]
    ribbon(case, line, [0.02, 0.03, 0.035, 0.035, 0.03], 0.01, (0, -1, 0), TERRACOTTA, SKELETON.along("tail 0", "tail 1", soft=0.1),
           notch=0.06)
    return case, glass


def main():
    glb.start()
    armature = SKELETON.to_armature("lantern")
    case, glass = make_parts()
    objects = [armature, case.to_object("case", armature, crease=40), glass.to_object("glass", armature, crease=80)]
    track = Track({0.0: {"high": 0.0, "lean": 5}, 0.75: {"lean": 0}, 1.5: {"high": 0.14, "lean": -5}, 2.25: {"lean": 0}}, 3.0)

    def pose(time):
        result = Pose(SKELETON)
        result.set("lantern", turn(track("lean", time), track("lean", time + 0.6), 0),
                   (0, 0, HIGH + track("high", time) - 0.012 * math.sin(math.tau * time / BEAT)))
        beat = math.sin(math.tau * time / BEAT)
        for side, x in (("L", 1), ("R", -1)):
            result.set(f"wing {side}", turn(0, 0, x * (18 + 34 * beat)))
        for i in range(2):
            sway = math.tau * (time / 1.5 - 0.2 * i)
            result.set(f"tail {i}", turn(14 * math.sin(sway), 9 * math.cos(sway), 0))
        return result
    bake(armature, "stand", 3.0, pose, loop=True)
    glb.save("Prefab/Role/things/lantern.glb", objects, look="Prefab/Role/things/lantern.mat",
             looks={"glass": "Prefab/Effect/Shapes/bright.mat"})


main()

"""
The bronze bars that close both exits of the hollow during a fight. They rise from the ground and sink back into it.
"""

import math
import os
import sys

HERE = os.path.dirname(os.path.abspath(__file__))
sys.path[:0] = [os.path.join(HERE, ".."), HERE]

from mathutils import Vector

from cavern import BACK, BACK_R, EVENING, EVENING_R, LOW, shadow
from kit import glb
from kit.clips import Track, bake
from kit.palette import GOLD, INK, NIGHT, mix
from kit.rig import Pose, Skeleton, turn
from kit.shape import Shape, tube

BRONZE, KNOB = mix(mix(NIGHT, INK, 0.5), GOLD, 0.10), mix(GOLD, NIGHT, 0.3)
FOLDER = "Prefab/Role/doodad/Bars"
GAP, THICK = 0.85, 0.075
SKELETON = Skeleton({"bars": (None, (0, 0, 0), (0, 0, 1))}, moving=("bars",))


def bars(radius):
    """Returns the x of each bar in a ring of this radius, and half the bar's height."""
    count = int(radius / GAP)
    return [(i * GAP, math.sqrt(radius**2 - (i * GAP) ** 2) + 0.1) for i in range(-count, count + 1)]


def shades():
    """Generates the outlines of the shadows that the bars of the northern ring cast on the floor."""
    for x, far in bars(EVENING_R):
        yield shadow([EVENING + Vector((x + side, 0, z)) for side in (-0.11, 0.11) for z in (-far, far)])


def grate(radius, middle):
    """Returns the bars of a ring. `middle` is the height of the ring's centre."""
    shape = Shape()
    for x, far in bars(radius):
        tube(shape, [((x, 0, middle - far), THICK, THICK), ((x, 0, middle + far), THICK, THICK)], BRONZE, "bars", sides=6)
        tube(shape, [((x, 0, middle - 0.18), 0.05, 0.05), ((x, 0, middle), 0.19, 0.19), ((x, 0, middle + 0.18), 0.05, 0.05)], KNOB, "bars",
             sides=6)
    for high in (-0.45 * radius, 0.45 * radius):
        half_width = math.sqrt(radius**2 - high**2)
        tube(shape, [((-half_width, 0.02, middle + high), 0.08, 0.08), ((half_width, 0.02, middle + high), 0.08, 0.08)], BRONZE, "bars",
             sides=4, across=(0, 1, 0), turn=0.5)
    return shape


def build(name, radius, middle):
    glb.start()
    armature = SKELETON.to_armature(name)
    obj = grate(radius, middle).to_object("grate", armature, crease=30)
    below = -(radius + middle + 0.6)

    def clip(motion, seconds, keys):
        track = Track(keys)

        def pose(time):
            result = Pose(SKELETON)
            result.set("bars", turn(), (0, 0, track("high", time)))
            return result
        bake(armature, motion, seconds, pose, stays=True)

    # The bars rise quickly, a little too far, and then fall back into their final position.
    clip("appear", 0.7, {0.0: {"high": below}, 0.42: {"high": 0.3}, 0.6: {"high": -0.04}, 0.7: {"high": 0.0}})
    clip("disappear", 1.6, {0.0: {"high": 0.0}, 0.2: {"high": -0.15}, 1.6: {"high": below}})
    glb.save(f"{FOLDER}/{name}.glb", [armature, obj], look=f"{FOLDER}/bars.mat")


if __name__ == "__main__":
    build("north", EVENING_R, EVENING.z - LOW)
    build("south", BACK_R, BACK.z)

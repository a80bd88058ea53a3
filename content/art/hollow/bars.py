"""The bars that close the hollow's chamber: spears of dark bronze, which shoot up from the ground and sink back into it."""

import math
import os
import sys

HERE = os.path.dirname(os.path.abspath(__file__))
sys.path[:0] = [os.path.join(HERE, ".."), HERE]

import cavern
from kit import glb
from kit.clips import Track, bake
from kit.palette import GOLD, INK, NIGHT, mix
from kit.rig import Pose, Skeleton, turn
from kit.shape import Shape, tube

BRONZE, KNOB = mix(mix(NIGHT, INK, 0.5), GOLD, 0.10), mix(GOLD, NIGHT, 0.3)
FOLDER = "Prefab/Role/doodad/Bars"
GAP, THICK = 0.95, 0.075
SKELETON = Skeleton({"bars": (None, (0, 0, 0), (0, 0, 1))}, moving=("bars",))


def grate(radius, spring):
    """Fills an arch of half that width, which becomes round at that height."""
    shape, count = Shape(), int(radius / GAP)
    for i in range(-count, count + 1):
        x = i * GAP
        top = spring + math.sqrt(max(0, radius ** 2 - x * x)) + 0.1
        tube(shape, [((x, 0, -0.3), THICK, THICK), ((x, 0, top), THICK, THICK)], BRONZE, "bars", sides=6)
        tube(shape, [((x, 0, 2.42), 0.05, 0.05), ((x, 0, 2.6), 0.19, 0.19), ((x, 0, 2.78), 0.05, 0.05)], KNOB, "bars", sides=6)
    for high in (1.4, spring + 1.6):
        wide = math.sqrt(radius ** 2 - max(0, high - spring) ** 2)
        tube(shape, [((-wide, 0.02, high), 0.08, 0.08), ((wide, 0.02, high), 0.08, 0.08)], BRONZE, "bars", sides=4, across=(0, 1, 0), turn=0.5)
    return shape


def build(name, radius, spring):
    glb.start()
    armature = SKELETON.to_armature(name)
    thing = grate(radius, spring).to_object("grate", armature, crease=30)
    below = -(radius + spring + 0.6)

    def clip(motion, seconds, keys):
        track = Track(keys)

        def pose(time):
            made = Pose(SKELETON)
            made.set("bars", turn(), (0, 0, track("high", time)))
            return made
        bake(armature, motion, seconds, pose, stays=True)

    # They shoot up, and fall back a hand's breadth into their sockets.
    clip("appear", 0.7, {0.0: {"high": below}, 0.42: {"high": 0.3}, 0.6: {"high": -0.04}, 0.7: {"high": 0.0}})
    clip("disappear", 1.6, {0.0: {"high": 0.0}, 0.2: {"high": -0.15}, 1.6: {"high": below}})
    glb.save(f"{FOLDER}/{name}.glb", [armature, thing], look=f"{FOLDER}/bars.mat")


if __name__ == "__main__":
    build("arch", cavern.ARCH_R, cavern.ARCH_Z)
    build("mouth", cavern.MOUTH_R, cavern.MOUTH_Z)

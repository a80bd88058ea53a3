"""The kestrel, a pet. It nearly always hovers in the air, as real kestrels do."""

import math
import os
import sys

sys.path.insert(0, os.path.join(os.path.dirname(__file__), ".."))

from mathutils import Vector

from kit import glb
from kit.clips import Track, bake
from kit.palette import GOLD, INK, NIGHT, PARCHMENT, SKY, TERRACOTTA, mix
from kit.rig import Pose, Skeleton, turn
from kit.shape import Bands, Shape, build_both_sides, decal, loft, oval, ribbon, tube

FOLDER = "Prefab/Role/pet/Kestrel"
SLATE, BACK, BELLY = mix(SKY, NIGHT, 0.5), mix(TERRACOTTA, GOLD, 0.12), mix(PARCHMENT, GOLD, 0.12)
HIGH = 1.25


def side_bones(side):
    x, b = (1 if side == "L" else -1), f"Bip001 {side} "
    return {
        b + "UpperArm": ("Bip001 Spine", (x * 0.05, -0.04, HIGH + 0.045), (x * 0.19, -0.075, HIGH + 0.05)),
        b + "Forearm": (b + "UpperArm", (x * 0.19, -0.075, HIGH + 0.05), (x * 0.33, -0.07, HIGH + 0.05)),
        b + "Hand": (b + "Forearm", (x * 0.33, -0.07, HIGH + 0.05), (x * 0.56, 0.03, HIGH + 0.045)),
        b + "Foot": ("Bip001 Pelvis", (x * 0.035, 0.0, HIGH - 0.06), (x * 0.038, -0.01, HIGH - 0.15)),
    }


SKELETON = Skeleton({
    "Bip001": (None, (0, 0, HIGH), (0, 0, HIGH + 0.1)),
    "Bip001 Pelvis": ("Bip001", (0, 0.06, HIGH - 0.01), (0, 0, HIGH)),
    "Bip001 Tail": ("Bip001 Pelvis", (0, 0.13, HIGH - 0.03), (0, 0.36, HIGH - 0.08)),
    "Bip001 Spine": ("Bip001", (0, 0, HIGH), (0, -0.1, HIGH + 0.04)),
    "Bip001 Head": ("Bip001 Spine", (0, -0.1, HIGH + 0.05), (0, -0.2, HIGH + 0.1)),
    "effect1": ("Bip001 Head", (0, -0.24, HIGH + 0.07), (0, -0.3, HIGH + 0.07)),
    **side_bones("L"),
    **side_bones("R"),
})


def make_body():
    shape = Shape()
    trunk = SKELETON.along("Bip001 Pelvis", "Bip001 Spine", soft=0.1)
    tube(shape, [((0, 0.16, HIGH - 0.035), 0.03, 0.025), ((0, 0.09, HIGH - 0.025), 0.066, 0.06), ((0, 0.0, HIGH - 0.005), 0.086, 0.082),
                 ((0, -0.08, HIGH + 0.03), 0.08, 0.078), ((0, -0.13, HIGH + 0.055), 0.062, 0.06)],
                 Bands(lambda p: BACK if p.z > HIGH - 0.005 - p.y * (0.44 if p.y < 0 else 0.2) else BELLY), trunk, sides=12,
                 round_start=0.5, round_end=0.3)
    for aside in (-0.05, 0.0, 0.05):
        line = [(aside * 0.5, 0.12, HIGH - 0.03 + (0.006 if not aside else 0)), (aside, 0.24, HIGH - 0.05),
                (aside * 1.35, 0.31, HIGH - 0.065), (aside * 1.6, 0.345, HIGH - 0.075), (aside * 1.7, 0.37, HIGH - 0.08)]
        ribbon(shape, line, [0.02, 0.034, 0.038, 0.038, 0.034], 0.01, (0, 0, 1),
               Bands(lambda p: SLATE if p.y < 0.31 else INK if p.y < 0.345 else PARCHMENT), "Bip001 Tail", tip=0.02)
    return shape.join(build_both_sides(wing)).join(build_both_sides(foot)).join(make_head())


def wing(shape):
    """Adds the left wing. It is narrow and pointed, with brown feathers at the shoulder and dark ones at the tip."""
    bones = SKELETON.along("Bip001 L UpperArm", "Bip001 L Forearm", "Bip001 L Hand", soft=0.06)
    # Cross sections from the shoulder to the tip: x, leading edge, trailing edge, thickness.
    rows = [(0.04, -0.07, 0.09, 0.02), (0.12, -0.095, 0.12, 0.018), (0.2, -0.11, 0.115, 0.016), (0.28, -0.112, 0.12, 0.013),
            (0.35, -0.102, 0.125, 0.011), (0.43, -0.07, 0.105, 0.009), (0.51, -0.02, 0.085, 0.007)]
    rings = []
    for x, front, rear, thickness in rows:
        z = HIGH + 0.048
        rings.append([Vector((x, front, z)), Vector((x, front * 0.4 + rear * 0.15, z + thickness)), Vector((x, rear, z - 0.004)),
                      Vector((x, front * 0.4 + rear * 0.15, z - thickness * 0.5))])
    colours = [BACK, BACK, BACK, mix(INK, NIGHT, 0.4), mix(INK, NIGHT, 0.4), mix(INK, NIGHT, 0.4), mix(INK, NIGHT, 0.4)]
    return loft(shape, rings + [[Vector((0.6, 0.07, HIGH + 0.044))]], colours, bones)


def foot(shape):
    top, low = SKELETON.heads["Bip001 L Foot"], SKELETON.tails["Bip001 L Foot"]
    tube(shape, [(top, 0.026, 0.03), (top.lerp(low, 0.45), 0.018, 0.02)], BELLY, "Bip001 L Foot", sides=7, round_start=0.5, round_end=0.4)
    tube(shape, [(top.lerp(low, 0.4), 0.009, 0.009), (low, 0.009, 0.009)], GOLD, "Bip001 L Foot", sides=5)
    for aside, ahead in ((-0.018, -0.04), (0.006, -0.048), (0.026, -0.036), (0.002, 0.03)):
        tube(shape, [(low, 0.009, 0.008), (low + Vector((aside, ahead, -0.01)), 0.007, 0.007),
                     (low + Vector((aside * 1.2, ahead * 1.25, -0.026)), 0.002, 0.002)], GOLD, "Bip001 L Foot", sides=4)
    return shape


def make_head():
    shape, bone, middle = Shape(), "Bip001 Head", Vector((0, -0.165, HIGH + 0.085))
    tube(shape, [(middle + Vector((0, 0.07, -0.025)), 0.05, 0.05), (middle + Vector((0, 0.025, 0)), 0.076, 0.074),
                 (middle + Vector((0, -0.025, 0.002)), 0.074, 0.07),
                 (middle + Vector((0, -0.065, -0.008)), 0.045, 0.042)], Bands(lambda p: SLATE if p.z > middle.z - 0.028 else BELLY), bone,
                 sides=12, round_start=0.3, round_end=0.35)
    tree = shape.tree()
    for s in (-1, 1):
        decal(shape, tree, oval(s * 0.044, middle.z + 0.012, 0.017, 0.02, 10), GOLD, bone, lift=0.003)
        decal(shape, tree, oval(s * 0.044, middle.z + 0.012, 0.0125, 0.0155, 10), INK, bone, lift=0.006)
        decal(shape, tree, oval(s * 0.044 - 0.004, middle.z + 0.018, 0.0045, 0.005, 6), PARCHMENT, bone, lift=0.009)
        # The dark mark below the eye, which all falcons have.
        decal(shape, tree, [(s * 0.04, middle.z - 0.008), (s * 0.053, middle.z - 0.008), (s * 0.047, middle.z - 0.034),
                            (s * 0.04, middle.z - 0.026)], INK, bone, lift=0.003)
    return tube(shape, [(middle + Vector((0, -0.068, -0.002)), 0.02, 0.02), (middle + Vector((0, -0.095, -0.008)), 0.015, 0.016),
                        (middle + Vector((0, -0.112, -0.03)), 0.002, 0.002)],
                [GOLD, mix(INK, NIGHT, 0.4)], bone, sides=6)


# The radius of the circle on which it flies, and its height above the normal position. Both are in metres.
CIRCLE, ABOVE = 1.3, 2.1
REST = {"hips": (0, 0, 0), "hipsTurn": (-24, 0, 0), "look": (4, 0, 0), "tail": 16, "feet": 30, "power": 34, "fold": 0, "lift": 8}


def create_pose(values, time, stroke, circle_angle=None):
    """
    Returns the pose for the values of a track at a time. `stroke` is the phase of the wing beat. The track's value
    "power" says how far the wings move, "lift" how high they are held, and "fold" how far they are folded.
    `circle_angle` is the kestrel's position on its circle, in degrees. With None, it stays in the middle.
    """
    def get(name):
        return values(name, time)

    pose = Pose(SKELETON)
    power, fold, lift = get("power"), get("fold"), get("lift")
    rotation = turn(0, 0, 0 if circle_angle is None else circle_angle)
    on_circle = Vector() if circle_angle is None else rotation @ Vector((CIRCLE, 0, 0))
    # The body moves a little against the wings.
    swing = Vector((0, 0, -0.0005 * power * math.sin(stroke - 0.6)))
    pose.set("Bip001", rotation @ turn(*get("hipsTurn")), SKELETON.heads["Bip001"] + on_circle + get("hips") + swing)
    pose.set_world("Bip001 Head", rotation @ turn(*get("look")))
    pose.set("Bip001 Tail", turn(get("tail") + 0.1 * power * math.sin(stroke)))
    for side, s in (("L", 1), ("R", -1)):
        # Each part of the wing moves a little later than the one before it.
        for bone, height, lag, folded in (("UpperArm", 0.8, 0.0, 62), ("Forearm", 0.45, 0.7, -50), ("Hand", 0.75, 1.5, 72)):
            up = power * height * math.sin(stroke - lag) + (lift if bone == "UpperArm" else 0)
            pose.set(f"Bip001 {side} {bone}", turn(0, -s * up, s * fold * folded))
        pose.set(f"Bip001 {side} Foot", turn(get("feet")))
    return pose


def clip(armature, name, seconds, beats, keys, loop=False, circles=False):
    """Adds a clip with a number of wing beats. In a loop, this must be an integer."""
    track = Track(keys, seconds if loop else None, REST)

    def pose_at(time):
        # The circle doesn't begin at exactly 0 degrees. Otherwise the last digits in the file would change.
        circle_angle = 1e-6 - 360 * time / seconds if circles else None
        return create_pose(track, time, 2 * math.pi * beats * time / seconds, circle_angle)

    bake(armature, name, seconds, pose_at, loop=loop, stays=name == "die")


def main():
    glb.start()
    armature = SKELETON.to_armature("kestrel")
    objects = [armature, make_body().to_object("body", armature)]
    # It hovers: the wings beat, and the head hardly moves.
    clip(armature, "stand", 2.4, 9, {
        0.0: {"hips": (0, 0, 0), "tail": 16}, 0.8: {"hips": (0.012, 0.01, 0.01), "hipsTurn": (-27, 3, 0), "tail": 24, "power": 26},
        1.6: {"hips": (-0.01, 0, -0.006), "hipsTurn": (-22, -3, 0), "tail": 12, "look": (14, 0, 16), "power": 40}}, loop=True)
    clip(armature, "run", 0.8, 3, {
        0.0: {"hips": (0, 0, 0.01), "hipsTurn": (4, 4, 0), "tail": 0, "feet": 72, "power": 40, "look": (6, 0, 0)},
        0.4: {"hips": (0, 0, -0.01), "hipsTurn": (7, -4, 0)}}, loop=True)
    # It circles above its owner. It beats its wings for a while, then glides and leans into the curve.
    clip(armature, "circle", 4.8, 14, {
        0.0: {"hips": (0, 0, ABOVE), "hipsTurn": (2, -24, 0), "tail": 4, "feet": 72, "power": 34, "lift": 6, "look": (10, -8, 0)},
        1.4: {"hips": (0, 0, ABOVE + 0.12), "hipsTurn": (0, -20, 0), "power": 30}, 1.9: {"power": 2, "lift": 10, "tail": 14},
        3.8: {"hips": (0, 0, ABOVE - 0.1), "hipsTurn": (5, -30, 0), "power": 2, "lift": 12, "look": (30, -4, -10)},
        4.3: {"power": 30, "lift": 6}}, loop=True, circles=True)
    clip(armature, "follow", 0.8, 3, {
        0.0: {"hips": (0, 0, ABOVE), "hipsTurn": (4, 4, 0), "tail": 0, "feet": 72, "power": 40, "look": (6, 0, 0)},
        0.4: {"hips": (0, 0, ABOVE - 0.02), "hipsTurn": (7, -4, 0)}}, loop=True)
    # It sits on a wall, at the same height at which it hovers. It looks around and shakes its feathers.
    clip(armature, "perch", 5.0, 0, {
        0.0: {"hips": (0, 0, 0), "hipsTurn": (-42, 0, 0), "tail": -8, "feet": 44, "power": 0, "lift": -26, "fold": 1, "look": (0, 0, 30)},
        1.3: {"look": (4, 0, 34)}, 1.6: {"look": (0, 0, -28)}, 3.0: {"look": (6, 0, -34), "hipsTurn": (-42, 0, 0), "lift": -26},
        3.2: {"hipsTurn": (-30, 6, 0), "lift": -8}, 3.4: {"hipsTurn": (-30, -6, 0), "lift": -14},
        3.7: {"hipsTurn": (-42, 0, 0), "lift": -26},
        4.2: {"look": (0, 0, 26)}}, loop=True)
    # It rises, folds its wings, dives at its target with the feet in front, and returns.
    clip(armature, "attack", 0.9, 4, {
        0.0: REST, 0.2: {"hips": (0, 0.12, 0.2), "hipsTurn": (-34, 0, 0), "lift": 30, "power": 30, "fold": 0, "feet": 40,
                         "look": (24, 0, 0)},
        0.36: {"hips": (0, -0.22, -0.1), "hipsTurn": (38, 0, 0), "fold": 0.95, "power": 3, "lift": 10, "feet": 20, "look": (36, 0, 0)},
        0.44: {"hips": (0, -0.55, -0.36), "hipsTurn": (-44, 0, 0), "fold": 0.2, "lift": 46, "power": 8, "feet": -46, "tail": 34,
               "look": (14, 0, 0)},
        0.54: {"hips": (0, -0.5, -0.3), "feet": -30, "power": 44, "lift": 16, "fold": 0}, 0.9: REST})
    clip(armature, "hit", 0.45, 2, {
        0.0: REST, 0.08: {"hips": (0.04, 0.14, -0.05), "hipsTurn": (-50, 34, 16), "fold": 0.4, "lift": 34, "power": 10,
                          "look": (-26, 16, 18), "tail": 36},
        0.2: {"hips": (0.02, 0.12, -0.1), "hipsTurn": (-20, -14, -6), "fold": 0, "power": 46}, 0.45: REST})
    # It falls down and lies on its back.
    clip(armature, "die", 1.2, 2.5, {
        0.0: REST, 0.1: {"hips": (0.03, 0.1, 0.05), "hipsTurn": (-40, 20, 0), "fold": 0.3, "power": 10, "lift": 40, "look": (-30, 10, 0)},
        0.4: {"hips": (0.06, 0.1, -0.45), "hipsTurn": (-80, 80, 40), "fold": 0.8, "power": 8, "look": (-60, 70, 30)},
        0.66: {"hips": (0.05, 0.06, -1.08), "hipsTurn": (0, 172, 20), "fold": 0.3, "power": 0, "lift": -14, "feet": 0, "tail": 0,
               "look": (-6, 176, 20)},
        0.78: {"hips": (0.05, 0.06, -1.05), "hipsTurn": (-6, 184, 24), "lift": -22, "look": (0, 186, 30)},
        0.9: {"hips": (0.05, 0.06, -1.14), "hipsTurn": (0, 180, 22), "lift": -3, "look": (0, 180, 40), "feet": 10},
        1.2: {"feet": 40, "lift": -2, "fold": 0.2}})
    glb.save(f"{FOLDER}/kestrel.glb", objects, look=glb.CREATURE)


main()

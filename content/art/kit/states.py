"""Clips for other states in a fight: stunned, thrown into the air, on the ground, rolling and jumping."""

import math

from mathutils import Vector

from .moves import LYING, calm, change, get_clip_adder, run_clip

# Rolled up, with the feet at the hips.
BALLED = {"curl": 1, "spine": (34, 0, 0), "chest": (28, 0, 0), "look": (30, 0, 0), "footL": (0, -0.2, 0.4), "footR": (0, -0.2, 0.4),
          "footLTurn": (30, 0, 0), "footRTurn": (30, 0, 0)}


def add_states(armature, stance, hands, arms, pose_of):
    """
    Adds these clips for a person. `stance` contains the values of its normal stance, and `arms` the movement of its arms
    while running. `hands` contains the values of the hands for some situations: "ready" is for movement, "across" for a
    roll, "lying", "waking" and "rising" are for the ground, and "kneeling" is for collecting things.
    """
    ready, lying = hands["ready"], change(LYING, **hands["lying"])
    low = change(stance, **ready, hips=(0, 0, -0.16), hipsTurn=(12, 0, 0), spine=(8, 0, 0), chest=(6, 0, 0), look=(6, 0, 0),
                 footL=(0.03, -0.08, 0), footR=(-0.03, 0.1, 0), footLTurn=(0, 0, 6), footRTurn=(14, 0, -10))

    add = get_clip_adder(armature, stance, pose_of)

    run_clip(armature, arms, pose_of, "run_quick", 0.4667, lean=9, stride=1.12)

    add("hit_slight", 0.3333, {
        0.0: stance, 0.08: {"hips": (0, 0.03, -0.03), "spine": (-6, 0, -5), "chest": (-7, 0, -6), "look": (-10, 4, -10), "lids": 1},
        0.16: {"lids": 1}, 0.17: {"lids": 0}, 0.3333: stance})

    # The time, the turn of the body in degrees, and the height of the hips.
    rolling = ((0.1, 74, -0.15), (0.17, 128, -0.07), (0.24, 186, -0.2), (0.31, 242, -0.36), (0.39, 300, -0.42))
    add("roll", 0.5333, {
        0.0: low,
        **{time: change(BALLED, hips=(0, -0.03, z), hipsTurn=(degrees, 0, 0), **hands["across"]) for time, degrees, z in rolling},
        0.5333: change(low, hipsTurn=(372, 0, 0)),
    }, wind=lambda t, link: Vector((0, 6, 0)))

    air = {"curl": 1, "kneeL": 8, "kneeR": -8}
    add("jump", 0.8, {
        0.0: low,
        0.08: {"hips": (0, 0, -0.24), "hipsTurn": (22, 0, 0), "curl": 0},
        0.2: change(air, hips=(0, -0.02, 0.03), hipsTurn=(6, 0, 0), spine=(-6, 0, 0), chest=(-8, 0, 0), look=(-8, 0, 0),
                    footL=(0, 0.16, 0.08), footR=(0, -0.12, 0.26), footLTurn=(50, 0, 0), footRTurn=(16, 0, 0)),
        0.45: change(air, hips=(0, 0, 0.05), hipsTurn=(10, 0, 0), spine=(6, 0, 0), chest=(4, 0, 0), look=(4, 0, 0), footL=(0, 0.08, 0.3),
                     footR=(0, -0.16, 0.34), footLTurn=(46, 0, 0), footRTurn=(10, 0, 0)),
        0.66: change(air, hips=(0, 0, 0.0), footL=(0, -0.06, 0.03), footR=(0, 0.06, 0.06), footLTurn=(16, 0, 0), footRTurn=(20, 0, 0),
                     look=(14, 0, 0)),
        0.72: change(low, curl=0.0),
        0.8: change(low, hips=(0, 0, -0.22)),
    }, wind=lambda t, link: Vector((0, 8, 10 * math.sin(7 * t))))

    # The body sways in a circle. The spine and the head follow the hips a little later.
    def sway(degrees):
        cosine, sine = ([f(math.radians(degrees - delay)) for delay in (0, 30, 80)] for f in (math.cos, math.sin))
        return change(stance, handL=(0.22, -0.08, 0.8), fingersL=(0, -0.25, -1), thumbL=(-0.3, -1, 0.1), lids=1, kneeL=10, kneeR=-8,
                      hips=(0.02 * sine[0], 0.015 * cosine[0], -0.06), hipsTurn=(4 + 4 * cosine[0], 5 * sine[0], 0),
                      spine=(5 + 5 * cosine[1], 5 * sine[1], 0), look=(14 + 14 * cosine[2], 16 * sine[2], 0))

    add("stun", 1.6, {0.0: sway(0), 0.4: sway(90), 0.8: sway(180), 1.2: sway(270)}, loop=True)

    thrown = {**ready, "curl": 1, "hips": (0, 0, 0.02), "hipsTurn": (-66, 0, 0), "spine": (16, 0, 0), "chest": (12, 0, 0),
              "look": (14, 0, 0), "handL": (0.4, -0.26, 1.3), "fingersL": (0.6, -0.8, 0.4), "footL": (0.02, -0.24, 0.12),
              "footR": (-0.02, -0.12, 0.2), "footLTurn": (30, 0, 0), "footRTurn": (40, 0, 0), "lids": 1}
    add("float", 0.8, {0.0: thrown, 0.4: change(thrown, hipsTurn=(-74, 4, 0), handL=(0.42, -0.2, 1.36), footL=(0.02, -0.16, 0.18),
                                                footR=(-0.02, -0.22, 0.14))}, loop=True,
        wind=lambda t, link: Vector((0, 0, 14)))
    add("fly", 0.6, {0.0: change(thrown, hipsTurn=(-38, 0, 0), spine=(28, 0, 0), chest=(22, 0, 0)),
                     0.3: change(thrown, hipsTurn=(-44, -4, 0), spine=(24, 0, 0), chest=(22, 0, 0))}, loop=True,
        wind=lambda t, link: Vector((0, -16, 4)))

    add("floor_down", 0.5, {
        0.0: change(lying, hips=(0, 0.22, -0.5), hipsTurn=(-70, 0, 0), look=(-40, -20, 0), footL=(0.05, -0.36, 0.2),
                    footR=(-0.03, -0.2, 0.16), lids=1),
        0.1: change(lying, lids=1), 0.2: {"hips": (0, 0.25, -0.63), "hipsTurn": (-80, -4, 4)}, 0.32: change(lying, lids=1)}, stays=True,
        wind=calm)

    add("climb_up", 0.9, {
        0.0: change(lying, lids=1), 0.1: {"lids": 1}, 0.11: {"lids": 0}, 0.14: hands["waking"],
        0.34: {**ready, **hands["rising"], "hips": (0.02, 0.17, -0.62), "hipsTurn": (-22, 0, -10), "spine": (14, 0, 0), "chest": (16, 0, 0),
               "look": (10, 0, 0), "footL": (0.03, -0.2, 0), "footLTurn": (0, 0, 14), "footR": (-0.03, -0.14, 0)},
        0.56: change(low, aim=(6, 46), hips=(0, 0.02, -0.36), hipsTurn=(24, 0, -4), look=(8, 0, 0), footL=(0.03, -0.12, 0),
                     footR=(-0.03, 0.04, 0)),
        0.9: stance})

    add("collect", 1.6, {
        0.0: {**change(stance, hips=(0.02, -0.02, -0.42), hipsTurn=(16, 0, 6), spine=(14, 0, 0), chest=(14, 0, 6), look=(36, 0, 10),
                       footL=(0.03, -0.2, 0), footLTurn=(0, 0, 14), footR=(-0.02, 0.2, 0), footRTurn=(52, 0, -6), handL=(0.2, -0.44, 0.86),
                       fingersL=(-0.1, -0.7, -1), thumbL=(-1, 0, 0.2), fistL=0.2, elbowL=(1, 0, 0.2)), **hands["kneeling"]},
        0.4: {"handL": (0.13, -0.47, 0.8), "fistL": 0.8}, 0.8: {"handL": (0.2, -0.4, 0.92), "spine": (11, 0, 0), "fistL": 0.8},
        1.2: {"handL": (0.25, -0.42, 0.84), "fistL": 0.2}}, loop=True)

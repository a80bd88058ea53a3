"""
Clips that don't belong to normal fights: long jumps, attacks with help of the valley, waving, dancing and meditating.
"""

import math

from mathutils import Vector

from . import glb
from .human import SKELETON
from .moves import change, get_clip_adder


def add_pastimes(armature, stance, hands, pose_of):
    """
    Adds all of these clips except waving, which is in a file of its own. `hands` contains the values of the hands for
    some situations: "ready" is for movement, "resting" for sitting, and "hanging" for the flight with a kite.
    """
    moving = change(stance, **hands["ready"])
    add = get_clip_adder(armature, stance, pose_of)

    # Falling, with the legs ready for landing.
    falling = change(moving, curl=1, hips=(0, 0, 0.03), hipsTurn=(8, 0, 0), spine=(4, 0, 0), chest=(-4, 0, 0), look=(22, 0, 0),
                     footL=(0.02, -0.12, 0.16), footR=(-0.02, 0.1, 0.24), footLTurn=(24, 0, 0), footRTurn=(40, 0, 0), kneeL=8, kneeR=-8,
                     handL=(0.46, -0.05, 1.3), fingersL=(1, -0.2, 0.3), thumbL=(0, -1, 0.2))
    add("jump_decline", 0.6, {
        0.0: falling, 0.3: {"handL": (0.47, 0.02, 1.24), "footL": (0.02, -0.1, 0.19), "footR": (-0.02, 0.13, 0.21), "chest": (-2, 0, 4)},
    }, loop=True, wind=lambda t, link: Vector((2 * math.sin(2 * math.pi * t / 0.6 - link), 6, 24)))

    # Flying up while one arm holds a kite. The legs swing behind the body.
    hanging = change(moving, curl=1, hips=(0, 0, 0.06), hipsTurn=(4, 0, 0), spine=(-4, 0, 0), chest=(-4, 0, 0), look=(-12, 0, 0),
                     footL=(0.02, 0.06, 0.1), footR=(-0.02, 0.12, 0.16), footLTurn=(44, 0, 0), footRTurn=(50, 0, 0), kneeL=8, kneeR=-8,
                     **hands["hanging"])
    add("soar", 1.6, {
        0.0: change(hanging, hips=(0, 0, -0.04), footL=(0.02, 0, 0.02), footR=(-0.02, 0.04, 0.04)),
        0.25: change(hanging, hipsTurn=(20, 0, 0), footL=(0.02, 0.3, 0.24), footR=(-0.02, 0.36, 0.34)),
        0.7: change(hanging, hipsTurn=(6, 0, 3), footL=(0.02, 0.12, 0.12), footR=(-0.02, 0.02, 0.2)),
        1.1: change(hanging, hipsTurn=(-6, 0, -2), footL=(0.02, -0.14, 0.14), footR=(-0.02, -0.04, 0.1)), 1.6: hanging,
    }, wind=lambda t, link: Vector((2 * math.sin(6 * t - link), 8, -4)))

    crouch = change(moving, aim=(6, 52), hips=(0, -0.02, -0.34), hipsTurn=(30, 0, 0), spine=(14, 0, 0), chest=(10, 0, 0), look=(6, 0, 0),
                    footL=(0.04, -0.08, 0), footR=(-0.04, 0.08, 0), footLTurn=(0, 0, 10), footRTurn=(12, 0, -10))
    add("jump_down", 0.6, {
        0.0: change(falling, hips=(0, 0, 0), footL=(0.02, -0.06, 0.04), footR=(-0.02, 0.06, 0.06), footLTurn=(12, 0, 0),
                    footRTurn=(16, 0, 0)),
        0.05: change(crouch, hips=(0, 0, -0.12), hipsTurn=(14, 0, 0)), 0.14: crouch, 0.22: {"hips": (0, -0.02, -0.33)}, 0.6: stance,
    }, wind=lambda t, link: Vector((0, 3, 16 * max(0.0, 1 - 5 * t))))

    # Sitting with crossed legs, a straight back and closed eyes.
    sitting = change({**stance, **hands["resting"]}, hips=(0, 0.03, -0.735), hipsTurn=(-4, 0, 0), spine=(4, 0, 0), chest=(2, 0, 0),
                     look=(8, 0, 0), curl=0, footL=(-0.2, -0.3, 0.03), footR=(0.12, -0.4, 0.02), footLTurn=(0, 30, 62),
                     footRTurn=(0, -30, -62), kneeL=28, kneeR=-28, carried=1, lids=1)
    add("meditation", 4.0, {
        0.0: sitting, 2.0: {"spine": (1.5, 0, 0), "chest": (-1, 0, 0), "shrugL": (0, -2.5, 0), "shrugR": (0, 2.5, 0), "look": (6, 0, 0)},
    }, loop=True)

    add_dance(add, moving)
    add_valley_attacks(add, moving)


def add_valley_attacks(add, moving):
    """
    Adds two attacks in which the valley helps: in one, the hero shows the kestrel its target; in the other, the hero
    raises the wind.
    """
    high = {"handL": (0.26, -0.06, 1.72), "fingersL": (0, -0.1, 1), "thumbL": (-1, -0.2, 0), "elbowL": (1, 0.3, 0), **open_hand(moving)}
    ahead = {"handL": (0.2, -0.52, 1.3), "fingersL": (0, -1, 0.05), "thumbL": (-1, 0, 0.2), "elbowL": (0.8, 0.2, -0.5), **open_hand(moving)}
    add("attack3", 0.95, {
        0.0: moving, 0.22: change(moving, look=(-14, 0, 0), chest=(-6, 0, 6), shrugL=(0, -10, 0), **high),
        0.42: change(moving, hips=(0, -0.04, -0.04), chest=(6, 0, -12), look=(0, 0, 0), **ahead),
        0.62: {"hips": (0, -0.04, -0.04)}, 0.95: moving,
    })
    low = {"handL": (0.42, -0.2, 0.86), "fingersL": (0.3, -0.6, -0.6), "thumbL": (0, -1, 0), "elbowL": (0.8, 0.6, 0), **open_hand(moving)}
    add("attack4", 1.0, {
        0.0: moving, 0.2: change(moving, hips=(0, 0, -0.13), hipsTurn=(14, 0, 0), chest=(8, 0, 0), look=(6, 0, 0), **low),
        0.38: change(moving, hips=(0, 0, 0.0), hipsTurn=(-2, 0, 0), chest=(-8, 0, 0), look=(-12, 0, 0), shrugL=(0, -10, 0), **high),
        0.6: {"hips": (0, 0, 0.0)}, 1.0: moving,
    })


def add_dance(add, moving):
    """
    Adds a dance: a step and a hop with the free hand raised, then the same to the other side, and a turn at the end.
    """
    beat = 0.4
    up = {"handL": (0.24, -0.08, 1.72), "fingersL": (-0.3, -0.2, 1), "thumbL": (-1, -0.2, 0), "elbowL": (1, 0.3, 0), **open_hand(moving)}
    low = {"handL": (0.36, -0.02, 0.98), "fingersL": (0.7, -0.4, -0.6), "thumbL": (0, -1, 0), "elbowL": (0.6, 0.8, 0), **open_hand(moving)}
    keys = {}
    for i in range(8):
        side = 1 if i % 2 == 0 else -1
        free, still = ("footR", "footL") if side > 0 else ("footL", "footR")
        arm = up if i % 4 < 2 else low
        # The dancer turns during the second half, by 90 degrees per beat.
        whirl = -90 * max(0, i - 4)
        keys[i * beat] = change(moving, aim=(8, 72), hips=(0.07 * side, 0, -0.1), hipsTurn=(4, 5 * side, 8 * side),
                                chest=(0, -6 * side, -8 * side),
                                look=(-4, 4 * side, 6 * side), **{free: (-0.03 * side, -0.04, 0.1), still: (0.03 * side, 0, 0)},
                                footLTurn=(0, 0, 14), footRTurn=(0, 0, -14), whirl=whirl, **arm)
        keys[(i + 0.5) * beat] = {"hips": (0.03 * side, 0, 0.03), "hipsTurn": (0, 0, 0), free: (-0.02 * side, -0.2, 0.3),
                                  still: (0.02 * side, 0, 0.05), free + "Turn": (24, 0, 0), still + "Turn": (22, 0, 0),
                                  "whirl": whirl - 20 if i >= 4 else 0}
    add("dance", 8 * beat, keys, loop=True, wind=lambda t, link: Vector((4 * math.sin(5 * t - link), 2,
                                                                         3 + 5 * abs(math.sin(math.pi * t / beat)))))


def open_hand(stance):
    """Returns the values for an open left hand. They are empty if this hand holds an object."""
    return {} if stance["fistL"] == 1 else {"fistL": 0}


def save_gestures(path, stance, hands, pose_of):
    """Writes a file with clips for gestures, without a model."""
    glb.start()
    armature = SKELETON.to_armature("gestures")
    add = get_clip_adder(armature, stance, pose_of)
    add_wave(add, stance)
    add_dance(add, change(stance, **hands["ready"]))
    glb.save(path, [armature])


def add_wave(add, stance):
    """
    Adds a clip of waving with the free arm. It ends with a pause, because it repeats until another player has seen it.
    """
    high = {"handL": (0.42, -0.12, 1.55), "fingersL": (0.1, -0.1, 1), "thumbL": (-1, -0.2, 0), "elbowL": (1, 0.3, -0.3),
            **open_hand(stance), "shrugL": (0, -10, 0), "look": (-4, 2, 4), "chest": (-3, 3, 4), "hipsTurn": (0, -5, -6)}
    keys = {0.0: stance, 0.3: high, 1.55: {"shrugL": (0, -10, 0), "look": (-4, 2, 4)}, 2.0: stance, 2.9: stance}
    for i in range(5):
        keys[0.42 + 0.24 * i] = {"handL": (0.52 if i % 2 else 0.32, -0.13, 1.54), "fingersL": (0.5 if i % 2 else -0.3, -0.1, 1)}
    add("wave", 3.6, keys, loop=True)

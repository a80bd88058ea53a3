"""Clips that all people share, and the hair, cloth and wind for them."""

import math

from mathutils import Vector

from .clips import Capsule, Strand, Track, bake
from .human import SKELETON
from .solid import smoothstep
from .stance import REST, create_pose

STRANDS = [
    Strand(["Bip001 Ponytail1", "Bip001 Ponytail11", "Bip001 Ponytail12", "Bip001 Ponytail13"], stiff=0.07, drag=0.1, weight=0.5, airy=0.75,
           radius=0.07),
    Strand(["Bip001 L Hair"], stiff=0.2, weight=0.3, airy=0.4),
    Strand(["Bip001 R Hair"], stiff=0.2, weight=0.3, airy=0.4),
    Strand([f"Bip001 L Sash{i}" for i in (1, 2, 3, 4)], stiff=0.02, even=0.04, drag=0.07, weight=0.8, airy=0.8, radius=0.025),
    Strand([f"Bip001 R Sash{i}" for i in (1, 2, 3, 4)], stiff=0.02, even=0.04, drag=0.07, weight=0.8, airy=0.8, radius=0.025),
    Strand([f"Bip001 Banner{i}" for i in (1, 2, 3)], stiff=0.003, even=0.12, drag=0.05, weight=0.5, airy=1.6),
]

CAPSULES = [
    Capsule("Bip001 Head", (0, 0.02, 1.44), (0, 0.01, 1.52), 0.175),
    Capsule("Bip001 Spine1", (0, 0.0, 1.0), (0, 0.01, 1.2), 0.1),
    Capsule("Bip001 Pelvis", (-0.05, 0, 0.84), (0.05, 0, 0.84), 0.14),
    Capsule("Bip001 L Thigh", SKELETON.heads["Bip001 L Thigh"], SKELETON.tails["Bip001 L Thigh"], 0.09),
    Capsule("Bip001 R Thigh", SKELETON.heads["Bip001 R Thigh"], SKELETON.tails["Bip001 R Thigh"], 0.09),
    Capsule("Bip001 L Calf", SKELETON.heads["Bip001 L Calf"], SKELETON.tails["Bip001 L Calf"], 0.08),
    Capsule("Bip001 R Calf", SKELETON.heads["Bip001 R Calf"], SKELETON.tails["Bip001 R Calf"], 0.08),
]


def breeze(seconds, strength=2.6):
    """
    Returns a wind from the front right. Its strength changes, and it moves the cloth in waves. The wind repeats after
    the given seconds, so that a looped clip has no jump.
    """
    def wind(time, link):
        t = 2 * math.pi * time / seconds
        wave = math.sin(3 * t - 1.3 * link) * (0.5 + 0.5 * link)
        return Vector((0.75 + 0.3 * math.sin(t) - 0.5 * wave, 1 + 0.2 * math.sin(2 * t) + 0.4 * wave,
                       0.55 + 0.25 * math.sin(2 * t - link))) * strength
    return wind


def fading_breeze(time, link):
    """Returns the wind for a character who dies: a breeze that ends within a second."""
    return breeze(3.2)(time, link) * (1 - smoothstep(0, 1, time))


def calm(time, link):
    return Vector()


def blink(time, seconds=0.1):
    """Returns keys that close the eyes for a moment."""
    return {time - 0.01: {"lids": 0}, time: {"lids": 1}, time + seconds: {"lids": 1}, time + seconds + 0.01: {"lids": 0}}


def change(key, **values):
    """Returns a copy of a key with other values."""
    return {**key, **values}


def get_clip_adder(armature, stance, pose_of):
    """
    Returns a function that adds a clip with a name, its length in seconds and its keys. The character is in its normal
    stance where the keys don't say anything else.
    """
    def add(name, seconds, keys, loop=False, stays=False, wind=None):
        track = Track(keys, seconds if loop else None, stance)
        bake(armature, name, seconds, lambda t: pose_of(track, t), STRANDS, CAPSULES, loop, wind or breeze(seconds if loop else 3.2), stays)
    return add


# The arms while running, by the share of the clip's time. The right hand holds the spear low.
SPEAR_LOW = {
    0.22: {"spear": (-0.26, -0.17, 0.97), "aim": (6, 16), "handL": (0.27, 0.17, 0.98), "fingersL": (0.05, -0.3, -1),
           "thumbL": (-0.2, -1, 0.3)},
    0.72: {"spear": (-0.29, 0.05, 0.92), "aim": (2, 9), "handL": (0.15, -0.27, 1.08), "fingersL": (-0.25, -1, 0.45),
           "thumbL": (-0.3, 0.4, 1)},
}
# The clip with the same run for stone floors. The tables give this name other sounds of steps.
ON_STONE = "run_stone"


def run_clip(armature, arms=SPEAR_LOW, pose_of=create_pose, name="run", length=0.6, lean=0, stride=1.0):
    """
    Adds a running clip for a speed of 4.5 metres per second: a foot on the ground moves back at this speed. The arms
    swing against the legs.
    """
    # The movement of one foot: the share of the clip's time, y and z of its offset, and how far it is tipped forwards.
    foot = [(0.0, -0.25, 0.0, -14), (0.04, -0.17, 0, 0), (0.1, -0.01, 0, 2), (0.22, 0.3, 0, 32), (0.34, 0.44, 0.2, 68),
            (0.5, 0.3, 0.37, 66), (0.66, -0.06, 0.3, 34), (0.82, -0.36, 0.16, -4), (0.94, -0.34, 0.04, -18)]
    keys = {}
    for side, shift in (("L", 0.0), ("R", 0.5)):
        inwards = -0.035 if side == "L" else 0.035
        for phase, y, z, pitch in foot:
            keys.setdefault((phase + shift) % 1 * length, {}).update(
                {"foot" + side: (inwards, y * stride, z), f"foot{side}Turn": (pitch, 0, 0)})
    body = {
        0.1: {"hips": (0.012, -0.02, -0.085), "hipsTurn": (17, -2.5, 2), "chest": (6, 2, 3)},
        0.25: {"hips": (0, -0.02, -0.045), "hipsTurn": (16, 0, 11), "chest": (4, 0, -20), "shrugL": (0, 0, 8), "shrugR": (0, 0, 8)},
        0.37: {"hips": (0, -0.02, 0.0), "hipsTurn": (14, 1, 9), "chest": (3, 0, -17)},
        0.6: {"hips": (-0.012, -0.02, -0.085), "hipsTurn": (17, 2.5, -2), "chest": (6, -2, -3)},
        0.75: {"hips": (0, -0.02, -0.045), "hipsTurn": (16, 0, -11), "chest": (4, 0, 20), "shrugL": (0, 0, -8), "shrugR": (0, 0, -8)},
        0.87: {"hips": (0, -0.02, 0.0), "hipsTurn": (14, -1, -9), "chest": (3, 0, 17)},
    }
    for phase, values in [*body.items(), *arms.items()]:
        keys.setdefault(phase * length, {}).update(values)
    track = Track(keys, length, change(REST, look=(5, 0, 0), spine=(4 + lean, 0, 0), elbowL=(0.35, 1, -0.3), elbowR=(-0.4, 1, -0.2),
                                       fistL=0.85))
    bake(armature, name, length, lambda t: pose_of(track, t), STRANDS, CAPSULES, True,
         lambda t, link: Vector((2 * math.sin(4 * math.pi * t / length - link), 22,
                                 4 + 2 * math.sin(4 * math.pi * t / length - 1.2 * link))))


# Lying on the back, with one knee up and one arm stretched out.
LYING = {"footR": (-0.03, -0.16, 0), "footL": (0.05, -0.42, 0), "footLTurn": (-48, 0, 30), "footRTurn": (0, 0, -8), "kneeR": 6,
         "hips": (0, 0.25, -0.69), "hipsTurn": (-85, -6, 4), "spine": (2, 0, 0), "chest": (4, 0, 0), "look": (-70, -56, 0),
         "spear": (-0.44, 0.03, 1.26), "aim": (-80, 0), "carried": 1, "handL": (0.47, 0.06, 1.24), "fingersL": (1, -0.1, 0.25),
         "thumbL": (0.1, 0, -1), "elbowL": (0.2, 0.1, -1), "elbowR": (-0.2, 0.1, -1), "fistL": 0.3}


def create_death_track(stance):
    """
    Returns a track of dying. The character staggers, its knees give way, and it falls on its back with closed eyes.
    """
    return Track({
        0.0: stance,
        0.13: {"hips": (-0.01, 0.06, -0.05), "hipsTurn": (-8, -2, -6), "spine": (-10, 2, 2), "chest": (-14, 2, 2), "look": (-24, 4, 4),
               "fistR": 0.2, "spear": (-0.36, -0.24, 1.12), "aim": (-30, 60), "carried": 0.5, "handL": (0.3, -0.2, 1.15),
               "fingersL": (0.3, -0.6, 0.8), "thumbL": (0.4, 0.3, 0.5)},
        0.42: {"hips": (0, 0.06, -0.3), "hipsTurn": (4, 0, -4), "spine": (10, 0, 0), "chest": (12, 0, 0), "look": (24, 0, -4),
               "spear": (-0.34, -0.1, 0.98), "aim": (-10, 20), "carried": 1, "handL": (0.32, -0.12, 0.95), "thumbL": (0.7, -1, 0.5),
               "footL": (0.06, -0.08, 0), "footR": (-0.03, 0, 0), "kneeL": 10, "kneeR": -10},
        0.5: {"lids": 0}, 0.51: {"lids": 1},
        0.68: {"hips": (0, 0.2, -0.62), "hipsTurn": (-34, 0, 0), "spine": (-2, 0, 0), "chest": (4, 0, 0), "look": (-18, 0, 0),
               "thumbL": (0.7, -1, -0.3),
               "footR": (-0.03, -0.16, 0), "footL": (0.06, -0.3, 0.06), "footLTurn": (-48, 0, 30), "footRTurn": (0, 0, -8), "kneeR": 6},
        0.86: change(LYING, hips=(0, 0.25, -0.66), hipsTurn=(-80, 0, 4), spine=(4, 0, 0), chest=(6, 0, 0), look=(-66, -30, 0),
                     spear=(-0.44, -0.06, 1.24), aim=(-60, 10), handL=(0.46, -0.06, 1.2)),
        0.96: {"hips": (0, 0.25, -0.67), "hipsTurn": (-80, 0, 4), "look": (-58, -44, 0), "footL": (0.06, -0.42, 0.03)},
        1.1: change(LYING, fistR=0.3),
        1.6: {"look": (-71, -60, 0), "footR": (-0.02, -0.2, 0), "hips": (0, 0.25, -0.695)},
    }, None, REST)

"""The dancer, a player character with a spear: her body, weapons and clips."""

import os
import sys

sys.path.insert(0, os.path.join(os.path.dirname(__file__), ".."))

from mathutils import Vector

from kit import glb, human, wardrobe
from kit.clips import Track, bake
from kit.human import RIGHT_GRIP, SKELETON
from kit.moves import CAPSULES, ON_STONE, SPEAR_LOW, STRANDS, blink, change, create_death_track, fading_breeze, get_clip_adder, run_clip
from kit.palette import GOLD, INK, MANA, NIGHT, PARCHMENT, SKY, TERRACOTTA, mix
from kit.pastimes import add_pastimes, save_gestures
from kit.shape import Bands, Shape, build_both_sides, loft, ribbon, tube
from kit.solid import smoothstep
from kit.stance import REST, create_pose, get_direction
from kit.states import add_states

FOLDER = "Prefab/Role/Dancer"
HAIR = mix(NIGHT, INK, 0.35)
CLOTH = mix(PARCHMENT, GOLD, 0.08)
TROUSERS = mix(NIGHT, MANA, 0.22)
LEATHER = mix(TERRACOTTA, INK, 0.55)


def tail_colour(point):
    """Returns the colour of the hair at a point: dark at the top, bluish at the tip."""
    return mix(HAIR, MANA, 0.55 * smoothstep(1.5, 1.2, point.z))


def make_head():
    shape = human.head(Shape())
    tree = shape.tree()
    human.face(shape, brow=HAIR)
    human.hair_cap(shape, tree, HAIR, lambda a: 50 + 50 * smoothstep(30, 90, a) + 32 * smoothstep(95, 145, a))
    shape.join(build_both_sides(human.ear))
    # The fringe falls to both sides of a parting, which is left of the middle.
    for line, widths in (([(12, 14), (-4, 38), (-28, 60), (-56, 78), (-82, 104)], [0.03, 0.05, 0.052, 0.04]),
                         ([(10, 28), (-4, 50), (-17, 66), (-36, 84)], [0.025, 0.04, 0.032]),
                         ([(12, 14), (24, 38), (42, 60), (64, 78), (84, 104)], [0.03, 0.046, 0.048, 0.036]),
                         ([(14, 28), (20, 48), (31, 64), (48, 80)], [0.022, 0.034, 0.028])):
        human.lock(shape, [human.on_head(tree, a, d, 0.018) for a, d in line], widths, 0.014, HAIR)
    for s in (-1, 1):
        roots = [human.on_head(tree, s * a, d, 0.016) for a, d in ((70, 68), (72, 86), (70, 104))]
        human.lock(shape, roots + [(s * 0.17, -0.078, 1.385), (s * 0.158, -0.095, 1.275)], [0.018, 0.028, 0.027, 0.021], 0.0125,
                   tail_colour,
                   SKELETON.along("Bip001 Head", f"Bip001 {'L' if s > 0 else 'R'} Hair", soft=0.08))
    tail = SKELETON.along("Bip001 Head", "Bip001 Ponytail1", "Bip001 Ponytail11", "Bip001 Ponytail12", "Bip001 Ponytail13", soft=0.07)
    tube(shape, [((0, 0.125, 1.62), 0.03, 0.03), ((0, 0.19, 1.637), 0.044, 0.04), ((0, 0.24, 1.636), 0.062, 0.054),
                 ((0, 0.288, 1.605), 0.074, 0.062), ((0, 0.325, 1.55), 0.08, 0.066), ((0, 0.347, 1.48), 0.077, 0.062),
                 ((0, 0.354, 1.4), 0.064, 0.051), ((0, 0.35, 1.31), 0.042, 0.034), ((0, 0.335, 1.2), 0.006, 0.006)],
         tail_colour, tail, sides=10, round_end=0.5)
    tube(shape, [((0, 0.148, 1.622), 0.04, 0.04), ((0, 0.155, 1.624), 0.048, 0.048), ((0, 0.175, 1.628), 0.048, 0.048),
                 ((0, 0.182, 1.63), 0.04, 0.04)],
         GOLD, "Bip001 Ponytail1", sides=10)
    return shape


def make_body():
    shape = wardrobe.tunic(Shape(), CLOTH, TERRACOTTA)
    wardrobe.scarf(shape, TERRACOTTA)
    wardrobe.sash(shape, TERRACOTTA, GOLD)
    for part in (lambda left: wardrobe.sleeve(left, CLOTH, TERRACOTTA), lambda left: wardrobe.forearm(left, LEATHER),
                 lambda left: wardrobe.breeches(left, TROUSERS), lambda left: wardrobe.boot(left, LEATHER)):
        shape.join(build_both_sides(part))
    return shape


def make_spear():
    """Returns a spear with a long blade, a golden ring and a small flag."""
    shape = Shape()
    grip, bone = RIGHT_GRIP, "Bip001 Prop1"

    def at(along, x=0.0, z=0.0):
        return grip + Vector((x, -along, z))

    wood = mix(LEATHER, GOLD, 0.25)
    tube(shape, [(at(-0.95), 0.011, 0.011), (at(-0.9), 0.017, 0.017), (at(0.86), 0.016, 0.016)], [GOLD, wood], bone, sides=8,
         round_start=0.8)
    tube(shape, [(at(0.82), 0.02, 0.02), (at(0.83), 0.028, 0.028), (at(0.86), 0.028, 0.028), (at(0.9), 0.018, 0.018)], GOLD, bone, sides=8)
    blade = [(0.87, 0.014, 0.012), (0.92, 0.05, 0.014), (0.97, 0.058, 0.014), (1.06, 0.042, 0.012)]
    rings = [[at(a, w), at(a, 0, t), at(a, -w), at(a, 0, -t)] for a, w, t in blade]
    loft(shape, rings + [[at(1.2)]], mix(PARCHMENT, SKY, 0.35), bone)
    # The flag is so short that it never reaches her face, whatever the direction of the wind is.
    steps = (0.0, 0.05, 0.1, 0.15, 0.2, 0.25, 0.3)
    ribbon(shape, [at(0.78, z=z) for z in steps], [0.02, 0.034, 0.045, 0.052, 0.055, 0.056, 0.054], 0.01, (1, 0, 0),
           Bands(lambda p: GOLD if p.z > grip.z + 0.22 else SKY), SKELETON.along("Bip001 Prop1", "Bip001 Banner1", "Bip001 Banner2",
                                                                                 "Bip001 Banner3", soft=0.08),
           tip=-0.045, notch=0.025)
    tube(shape, [(at(0.75), 0.019, 0.019), (at(0.76), 0.024, 0.024), (at(0.8), 0.024, 0.024), (at(0.81), 0.019, 0.019)], TERRACOTTA, bone,
         sides=8)
    return shape


def make_buckler():
    """Returns a small round shield on the left forearm."""
    rows = [(0.04, 0.1), (0.045, 0.128), (0.055, 0.14), (0.066, 0.138), (0.072, 0.122), (0.07, 0.115), (0.084, 0.07), (0.088, 0.046),
            (0.104, 0.034)]
    return wardrobe.shield(rows, 0.112, [GOLD, GOLD, GOLD, GOLD, TERRACOTTA, SKY, GOLD, GOLD, GOLD], 16)


# The normal stance, with which all other clips start: the spear stands beside her, and one hand is on her hip.
STANCE = {
    **REST, "hips": (-0.018, 0, -0.012), "hipsTurn": (0, -4, -8), "spine": (-1, 3, 4), "chest": (1, 3, 4), "look": (2, -3, 0),
    "footL": (0.05, -0.03, 0), "footLTurn": (0, 0, 24), "footR": (-0.02, 0.02, 0), "footRTurn": (0, 0, -12), "kneeL": 6,
    "spear": (-0.31, -0.13, 0.962), "aim": (0, 89), "carried": 0, "elbowR": (-0.8, 0.6, -0.5),
    "handL": (0.178, 0.005, 0.9), "fingersL": (-0.35, -1, -0.35), "thumbL": (0, -0.3, 1), "elbowL": (1, 0.55, 0.1), "fistL": 0.3,
}


HANDS = {
    "ready": {"carried": 1, "spear": (-0.28, -0.1, 0.95), "aim": (6, 16), "elbowR": (-0.4, 1, -0.2), "handL": (0.27, -0.16, 1.02),
              "fingersL": (-0.15, -1, -0.1), "thumbL": (-0.3, 0, 1), "elbowL": (0.4, 1, -0.3), "fistL": 0.8, "slide": 0},
    "across": {"carried": 1, "spear": (-0.16, -0.3, 0.98), "aim": (-90, 0), "slide": 0.1, "handL": (0.2, -0.3, 0.98),
               "fingersL": (-1, -0.6, 0), "thumbL": (0, 0, 1)},
    "hanging": {"spear": (-0.3, 0.02, 0.92), "aim": (-20, -24), "handL": (0.3, -0.07, 1.7), "fingersL": (-0.1, -0.2, 1),
                "thumbL": (-1, -0.2, 0), "elbowL": (1, 0.3, 0), "fistL": 1, "shrugL": (0, -14, 0)},
    "lying": {"slide": 0.7},
    "waking": {},
    "rising": {"slide": 0.7, "aim": (-50, 6), "handL": (0.36, 0.2, 0.9), "fingersL": (0.3, 0.4, -1), "thumbL": (-0.9, 0.3, -0.1),
               "fistL": 0},
    "kneeling": {},
    "resting": {"spear": (-0.2, -0.3, 0.9), "aim": (-84, 2), "slide": -0.2, "elbowR": (-0.8, 0.6, -0.3), "handL": (0.24, -0.3, 0.86),
                "fingersL": (-0.2, -1, -0.3), "thumbL": (-1, 0, 0.3), "elbowL": (0.8, 0.6, -0.3), "fistL": 0.2},
}


def stand_clip(add):
    add("stand", 3.2, {
        0.0: STANCE,
        1.5: {"hips": (-0.02, 0, -0.019), "spine": (-2.5, 3, 4), "chest": (-1, 2.5, 4.5), "look": (1, -3, 3),
              "handL": (0.184, 0.005, 0.906), "shrugL": (0, -2.5, 0), "shrugR": (0, 2.5, 0)},
        2.3: {"look": (2, -2, 2)},
        **blink(1.0), **blink(2.55), **blink(2.85),
    }, loop=True)


def attack_clip(add):
    """Adds the first attack. She raises the spear over her right shoulder and swings it across in front of her."""
    both_hands = {"hold": 1, "carried": 0.0, "elbowL": (0.5, 0.2, -0.8), "elbowR": (-0.5, -0.2, -0.8)}
    add("attack", 1.05, {
        0.0: STANCE,
        0.1: {"hold": 0, "handL": (0.1, -0.25, 1.04), "fingersL": (-0.85, -0.5, -0.1), "thumbL": (-0.4, 0.2, 0.9), "fistL": 0.6},
        0.24: change(both_hands, hips=(-0.06, 0.09, -0.12), hipsTurn=(0, -5, -40), spine=(0, -5, -18), chest=(-4, -5, -24), look=(4, 0, -8),
                     footL=(0.03, -0.1, 0.0), footLTurn=(8, 0, 10), footR=(-0.06, 0.16, 0), footRTurn=(0, 0, -50),
                     spear=(-0.3, 0.0, 1.16), aim=(-132, 16), slide=0.05, gap=0.36),
        0.31: {"hips": (-0.06, 0.11, -0.14), "aim": (-142, 18), "spear": (-0.3, 0.03, 1.17), "footL": (0.05, -0.2, 0.07),
               "footLTurn": (-8, 0, 14), "chest": (0, -4, -26)},
        0.39: {"hips": (0.02, -0.1, -0.15), "hipsTurn": (12, 0, 4), "aim": (-70, 4), "spear": (-0.21, -0.33, 1.05), "slide": 0.3,
               "footL": (0.06, -0.34, 0), "footLTurn": (0, 0, 16), "spine": (6, 0, 0), "chest": (4, 0, -6), "footR": (-0.06, 0.16, 0)},
        0.46: {"aim": (24, -4), "spear": (0.1, -0.43, 0.99), "hipsTurn": (10, 3, 24), "chest": (4, 0, 16), "slide": 0.36, "gap": 0.34},
        0.54: {"hips": (0.05, -0.16, -0.17), "aim": (98, 0), "spear": (0.27, -0.31, 1.0), "hipsTurn": (14, 4, 40), "spine": (8, 0, 16),
               "chest": (4, 2, 26), "look": (4, 0, 16), "footR": (-0.04, 0.16, 0), "footRTurn": (34, 0, -14), "slide": 0.32},
        0.68: {"aim": (118, 10), "spear": (0.27, -0.26, 1.04), "hipsTurn": (8, 4, 40), "hips": (0.05, -0.12, -0.12), "hold": 1, "gap": 0.34,
               "look": (3, 0, 10)},
        0.8: {"hold": 0, "footL": (0.06, -0.3, 0), "footR": (-0.04, 0.12, 0.04), "footRTurn": (20, 0, -14), "aim": (60, 50),
              "spear": (-0.02, -0.38, 1.08), "slide": 0.12},
        1.05: change(STANCE, hold=0, slide=0, gap=0.42),
    })


def back_clip(add):
    """
    Adds a second hit that follows the first attack. It starts at the end of that movement and swings the spear back.
    """
    add("attack5", 0.95, {
        0.0: change(STANCE, hold=1, gap=0.34, elbowL=(0.5, 0.2, -0.8), elbowR=(-0.5, -0.2, -0.8), hips=(0.05, -0.12, -0.12),
                    hipsTurn=(8, 4, 40), spine=(6, 0, 16), chest=(3, 2, 26), look=(3, 0, 10), footL=(0.06, -0.34, 0), footLTurn=(0, 0, 16),
                    footR=(-0.04, 0.16, 0), footRTurn=(30, 0, -14), spear=(0.27, -0.26, 1.04), aim=(118, 10), slide=0.32),
        0.14: {"hips": (0.06, -0.06, -0.15), "hipsTurn": (4, 4, 46), "spine": (2, 0, 18), "chest": (0, 2, 32), "look": (3, 0, 6),
               "aim": (138, 16), "spear": (0.29, -0.16, 1.08), "footR": (-0.05, 0.14, 0), "footRTurn": (14, 0, -18)},
        0.24: {"aim": (76, 2), "spear": (0.2, -0.35, 1.03), "hipsTurn": (11, 2, 24), "chest": (4, 0, 14), "hips": (0.03, -0.15, -0.17)},
        0.31: {"aim": (-20, -4), "spear": (-0.06, -0.43, 0.99), "hipsTurn": (12, 0, 0), "spine": (6, 0, 0), "chest": (4, 0, -6),
               "footRTurn": (24, 0, -14)},
        0.4: {"aim": (-96, 0), "spear": (-0.26, -0.28, 1.0), "hipsTurn": (12, -4, -22), "spine": (8, 0, -10), "chest": (4, -2, -22),
              "hips": (-0.02, -0.16, -0.17), "look": (4, 0, -12), "slide": 0.2},
        0.54: {"aim": (-116, 10), "spear": (-0.28, -0.2, 1.05), "hipsTurn": (8, -4, -26), "hips": (-0.02, -0.12, -0.13), "hold": 1,
               "gap": 0.34, "look": (3, 0, -8), "slide": 0.12},
        0.68: {"hold": 0, "footL": (0.06, -0.3, 0), "footR": (-0.04, 0.12, 0.04), "footRTurn": (20, 0, -14), "aim": (-70, 46),
               "spear": (-0.3, -0.28, 1.04), "slide": 0.05},
        0.95: change(STANCE, hold=0, slide=0, gap=0.42),
    })


def turn_clip(add):
    """Adds the second attack, a full turn with the spear held out horizontally."""
    add("attack2", 1.2, {
        0.0: STANCE,
        0.24: {"hips": (0.02, 0.03, -0.15), "hipsTurn": (4, 0, 26), "spine": (4, 0, 14), "chest": (2, 0, 20), "look": (4, 0, 10),
               "footL": (0.09, -0.05, 0), "footR": (-0.08, 0.08, 0), "footRTurn": (10, 0, -14), "carried": 1, "spear": (0.02, -0.4, 1.04),
               "aim": (70, 4), "slide": 0.2, "elbowR": (-0.6, 0.2, -0.6), "handL": (0.36, 0.05, 1.1), "fingersL": (0.6, 0.4, -0.6),
               "thumbL": (0.3, -1, 0.3), "whirl": 0},
        0.38: {"hips": (-0.03, -0.02, -0.1), "hipsTurn": (6, -4, 0), "spine": (2, 0, -6), "chest": (2, 0, -12),
               "spear": (-0.42, -0.24, 1.04), "aim": (-74, -4), "slide": 0.42, "whirl": -80, "footR": (-0.04, -0.06, 0.12),
               "footRTurn": (26, 0, 0), "handL": (0.5, 0.0, 1.2), "fingersL": (1, 0.1, 0), "thumbL": (0, -0.3, 1), "look": (4, 0, -30)},
        0.52: {"hips": (-0.02, 0, -0.06), "whirl": -240, "aim": (-84, 0), "spear": (-0.44, -0.2, 1.06), "look": (4, 0, -24),
               "footR": (-0.05, 0.1, 0.16)},
        0.66: {"hips": (0, -0.04, -0.2), "hipsTurn": (14, 0, -14), "spine": (6, 0, -8), "chest": (4, 0, -16), "whirl": -360,
               "aim": (-96, 4), "spear": (-0.42, -0.16, 1.04), "slide": 0.38, "footL": (0.09, -0.14, 0), "footR": (-0.1, 0.14, 0),
               "footRTurn": (24, 0, -24), "look": (6, 0, 0), "handL": (0.42, -0.1, 1.15)},
        0.84: {"hips": (0, -0.04, -0.19), "aim": (-104, 10), "slide": 0.34},
        1.2: change(STANCE, whirl=-360),
    })


def hit_clip(add):
    add("hit", 0.5, {
        0.0: STANCE,
        0.09: {"hips": (-0.03, 0.09, -0.05), "hipsTurn": (-12, -6, -16), "spine": (-10, -4, -8), "chest": (-12, -4, -10),
               "look": (-16, 8, -20), "shrugL": (0, -12, 0), "shrugR": (0, 12, 0), "handL": (0.17, -0.26, 1.14),
               "fingersL": (-0.5, -0.1, 1), "thumbL": (1, 0, 0.4), "elbowL": (0.8, 0.2, -0.7), "footR": (-0.03, 0.12, 0.03),
               "footRTurn": (12, 0, -20), "spear": (-0.36, -0.14, 1.04), "aim": (30, 72), "fistL": 0.5},
        0.2: {"hips": (-0.03, 0.11, -0.08), "hipsTurn": (-2, -5, -14), "chest": (4, -2, -4), "look": (6, 4, -10), "footR": (-0.04, 0.19, 0),
              "footRTurn": (0, 0, -26), "aim": (22, 79), "handL": (0.17, -0.27, 1.1)},
        0.34: {"footR": (-0.03, 0.1, 0.025)},
        0.5: STANCE, **blink(0.06, 0.16),
    })


def die_clip(armature):
    """
    Adds the clip of dying. She falls on her back. The spear stands for a moment and then falls beside her. It must not
    fall across her feet, because it would seem to stand upright when seen from its end.
    """
    track = create_death_track(STANCE)
    fall = Track({0.0: {"up": 89}, 0.25: {"up": 90}, 0.5: {"up": 80}, 0.72: {"up": 55}, 0.95: {"up": 2.6}, 1.02: {"up": 6},
                  1.1: {"up": 2.6}})
    start = create_pose(track, 0)
    place, held = start.get_transform("Bip001 Prop1")
    butt = place - get_direction((0, 89)) * 0.95

    def pose_at(time):
        pose = create_pose(track, time)
        direction = get_direction((-152, fall("up", time)))
        swing = get_direction((0, 89)).rotation_difference(direction)
        pose.set_world("Bip001 Prop1", swing @ held, butt + direction * 0.95 + Vector((0, 0, 0.018)) * smoothstep(50, 0, fall("up", time)))
        return pose

    bake(armature, "die", 1.6, pose_at, STRANDS, CAPSULES, stays=True, wind=fading_breeze)


def show_clip(add):
    """
    Adds a clip for the role window. She spins the spear in front of her, jumps around with it, puts it on the ground
    and smiles.
    """
    front = {"carried": 0.3, "fistR": 0.85, "elbowR": (-0.9, 0.2, -0.6)}
    add("show", 3.0, {
        0.0: STANCE,
        0.28: change(front, hips=(0, 0, -0.06), hipsTurn=(4, 0, 4), chest=(2, 0, 8), look=(4, 0, -4), spear=(-0.14, -0.4, 1.2),
                     aim=(90, 82), slide=-0.12, twirl=0, handL=(0.3, 0.14, 1.0), fingersL=(0.5, 0.3, -1), thumbL=(0, -1, -0.2),
                     elbowL=(0.4, 1, -0.2), footL=(0.08, -0.02, 0), footR=(-0.06, 0.02, 0)),
        0.75: {"hips": (0.01, 0, -0.03), "twirl": 380, "spear": (-0.1, -0.43, 1.24), "look": (2, 0, 0)},
        1.15: {"hips": (0, 0, -0.05), "twirl": 720, "spear": (-0.16, -0.38, 1.2), "aim": (60, 80), "slide": -0.12, "chest": (2, 0, 4),
               "look": (4, 0, 0), "whirl": 0},
        1.34: {"hips": (0, 0.02, -0.16), "hipsTurn": (10, 0, -14), "chest": (6, 0, -22), "look": (6, 0, -10), "spear": (-0.4, -0.32, 1.12),
               "aim": (-112, 8), "slide": 0.4, "whirl": -8, "handL": (0.3, -0.2, 1.1), "fingersL": (0.6, -1, 0), "thumbL": (0, 0, 1),
               "footL": (0.08, -0.02, 0), "footR": (-0.06, 0.02, 0), "footLTurn": (0, 0, 24), "footRTurn": (0, 0, -12)},
        1.5: {"hips": (0, 0, 0.1), "hipsTurn": (0, 0, 0), "chest": (-4, 0, 10), "footL": (0.0, 0.0, 0.12), "footR": (0.02, 0.12, 0.24),
              "footLTurn": (30, 0, 4), "footRTurn": (50, 0, 0),
              "look": (0, 0, 14), "handL": (0.42, 0.05, 1.25), "fingersL": (1, 0, 0.3), "thumbL": (0, -0.4, 1), "whirl": 120},
        1.66: {"hips": (0, 0, 0.1), "footL": (0.02, 0.0, 0.14), "footR": (0.0, 0.1, 0.2), "aim": (-106, 16), "spear": (-0.42, -0.28, 1.16),
               "slide": 0.4, "whirl": 270},
        1.84: {"hips": (0, 0.02, -0.17), "hipsTurn": (12, 0, -6), "chest": (8, 0, 0), "look": (14, 0, 0), "footL": (0.1, -0.05, 0),
               "footR": (-0.07, 0.05, 0), "footLTurn": (0, 0, 26), "footRTurn": (0, 0, -20), "whirl": 360, "spear": (-0.36, -0.2, 0.962),
               "aim": (-20, 84), "slide": 0, "carried": 0, "handL": (0.36, 0.1, 1.1)},
        2.12: change(STANCE, hips=(-0.03, 0, 0.0), chest=(-6, 6, 10), look=(-7, -8, 8), twirl=720, whirl=360, fistL=0, shrugL=(0, -8, 0),
                     handL=(0.47, -0.14, 1.38), fingersL=(0.8, -0.3, 0.7), thumbL=(-0.4, -0.9, 0.3), elbowL=(0.3, 0.5, -1)),
        2.45: {"hips": (-0.026, 0, -0.004), "look": (-2, -10, 6), "handL": (0.48, -0.13, 1.35), "fistL": 0.05},
        3.0: change(STANCE, twirl=720, whirl=360), **blink(1.8, 0.12), **blink(2.3, 0.3),
    })


def main():
    glb.start()
    armature = SKELETON.to_armature("dancer")
    parts = {"head": make_head(), "body": make_body(), "weaponLeft": make_buckler(), "weaponRight": make_spear()}
    objects = [armature] + [shape.to_object(name, armature) for name, shape in parts.items()]
    add = get_clip_adder(armature, STANCE, create_pose)
    stand_clip(add)
    run_clip(armature)
    attack_clip(add)
    back_clip(add)
    turn_clip(add)
    hit_clip(add)
    die_clip(armature)
    show_clip(add)
    run_clip(armature, name=ON_STONE)
    add_states(armature, STANCE, HANDS, SPEAR_LOW, create_pose)
    add_pastimes(armature, STANCE, HANDS, create_pose)
    glb.save(f"{FOLDER}/dancer.glb", objects, look=glb.PLAYER)
    save_gestures(f"{FOLDER}/motion_dancer_emoji.glb", STANCE, HANDS, create_pose)


main()

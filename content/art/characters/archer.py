"""
The archer, a player character. He has the same skeleton as the dancer, a hood with a long tail, and a very large bow.
"""

import os
import sys

sys.path.insert(0, os.path.join(os.path.dirname(__file__), ".."))

from mathutils import Vector

from kit import glb, human, wardrobe
from kit.clips import bake
from kit.human import FINGERS, GRIP, PALM, RIGHT_GRIP, SKELETON, THUMB
from kit.moves import CAPSULES, ON_STONE, STRANDS, blink, change, create_death_track, fading_breeze, get_clip_adder, run_clip
from kit.palette import GOLD, INK, LEAF, MANA, NIGHT, PARCHMENT, SKY, TERRACOTTA, mix
from kit.pastimes import add_pastimes, save_gestures
from kit.shape import Shape, build_both_sides, decal, loft, tube
from kit.solid import smoothstep
from kit.stance import REST, create_pose
from kit.states import add_states

FOLDER = "Prefab/Role/Archer"
SKIN = mix(mix(TERRACOTTA, PARCHMENT, 0.34), INK, 0.18)
HAIR = mix(PARCHMENT, SKY, 0.12)
HOOD = mix(NIGHT, MANA, 0.3)
CLOTH = mix(mix(SKY, PARCHMENT, 0.62), NIGHT, 0.06)
TROUSERS = mix(mix(LEAF, NIGHT, 0.5), INK, 0.1)
LEATHER = mix(TERRACOTTA, INK, 0.62)
GLOW = mix(MANA, SKY, 0.55)


def make_head():
    shape = human.head(Shape(), SKIN)
    tree = shape.tree()
    human.face(shape, brow=HAIR, skin=SKIN, rosy=False)
    # Glowing signs on the cheekbones.
    for x, z, size in ((0.112, 1.4, 0.017), (0.092, 1.383, 0.011)):
        for s in (-1, 1):
            decal(shape, tree, [(s * x - size, z), (s * x, z + size * 0.8), (s * x + size, z), (s * x, z - size * 0.8)], GLOW,
                  "Bip001 Head", lift=0.004)
    for line, widths in (([(8, 24), (-6, 50), (-22, 68), (-44, 86)], [0.03, 0.048, 0.042]),
                         ([(8, 24), (16, 50), (28, 66), (46, 84)], [0.03, 0.042, 0.036]),
                         ([(6, 26), (2, 54), (-3, 78)], [0.03, 0.036]), ([(-34, 46), (-54, 74), (-64, 104)], [0.04, 0.038]),
                         ([(34, 46), (54, 74), (64, 104)], [0.04, 0.038])):
        human.lock(shape, [human.on_head(tree, a, d, 0.018) for a, d in line], widths, 0.014, HAIR)
    human.hair_cap(shape, tree, [HOOD] * 5 + [GOLD] * 2, lambda a: 44 + 96 * smoothstep(28, 82, a), thick=0.046)
    tail = SKELETON.along("Bip001 Head", "Bip001 Ponytail1", "Bip001 Ponytail11", "Bip001 Ponytail12", "Bip001 Ponytail13", soft=0.07)
    tube(shape, [((0, 0.05, 1.62), 0.12, 0.1), ((0, 0.14, 1.645), 0.095, 0.08), ((0, 0.22, 1.645), 0.07, 0.06),
                 ((0, 0.29, 1.6), 0.056, 0.05), ((0, 0.335, 1.52), 0.047, 0.042),
                 ((0, 0.352, 1.42), 0.04, 0.036), ((0, 0.352, 1.3), 0.034, 0.03)], HOOD, tail, sides=10)
    tube(shape, [((0, 0.352, 1.315), 0.03, 0.03), ((0, 0.352, 1.305), 0.045, 0.045), ((0, 0.352, 1.275), 0.045, 0.045),
                 ((0, 0.351, 1.265), 0.03, 0.03)], GOLD,
         "Bip001 Ponytail13", sides=9)
    return tube(shape, [((0, 0.351, 1.275), 0.024, 0.024), ((0, 0.35, 1.23), 0.036, 0.036), ((0, 0.35, 1.17), 0.004, 0.004)], GLOW,
                "Bip001 Ponytail13", sides=8)


def make_body():
    shape = wardrobe.tunic(Shape(), CLOTH, GOLD)
    wardrobe.sash(shape, HOOD, GOLD)
    # The collar of the hood covers the shoulders.
    loft(shape, wardrobe.rings([(1.298, 0.004, 0.075, 0.07), (1.285, 0, 0.1, 0.094), (1.25, 0, 0.122, 0.11), (1.222, 0.004, 0.168, 0.122),
                                (1.175, 0.004, 0.212, 0.134), (1.125, 0.002, 0.228, 0.142), (1.13, 0.002, 0.214, 0.128),
                                (1.2, 0.004, 0.14, 0.095)], 18, 2.1),
         [HOOD] * 4 + [GOLD] * 2 + [HOOD] * 2, wardrobe.over_shoulders)
    tube(shape, [((0, -0.112, 1.236), 0.03, 0.03), ((0, -0.132, 1.232), 0.03, 0.03), ((0, -0.142, 1.23), 0.018, 0.018)], GLOW,
         "Bip001 Spine1", sides=6)
    for part in (lambda left: wardrobe.sleeve(left, CLOTH, GOLD, HOOD), lambda left: wardrobe.forearm(left, LEATHER, GOLD, SKIN),
                 lambda left: wardrobe.breeches(left, TROUSERS), lambda left: wardrobe.boot(left, LEATHER, mix(LEATHER, PARCHMENT, 0.45))):
        shape.join(build_both_sides(part))
    return quiver(shape)


def quiver(shape):
    """Adds a quiver with three arrows at the right hip."""
    low, high = Vector((-0.165, -0.01, 0.7)), Vector((-0.2, 0.075, 1.0))
    tube(shape, [(low, 0.034, 0.034), (low.lerp(high, 0.08), 0.044, 0.044), (low.lerp(high, 0.8), 0.052, 0.052),
                 (low.lerp(high, 0.84), 0.06, 0.06), (high, 0.06, 0.06),
                 (low.lerp(high, 0.97), 0.046, 0.046)], [LEATHER, LEATHER, GOLD, GOLD, INK], "Bip001 Pelvis", sides=9)
    direction = (high - low).normalized()
    for x, y in ((0.022, 0.01), (-0.02, 0.014), (0.0, -0.022)):
        fletch(shape, high + Vector((x, y, -0.02)), high + Vector((x * 1.6, y * 1.6, 0)) + direction * 0.13, "Bip001 Pelvis")
    return shape


def fletch(shape, start, end, bone):
    """Adds the end of an arrow: a shaft with two crossed vanes of feathers."""
    direction = (end - start).normalized()
    tube(shape, [(start, 0.008, 0.008), (end, 0.008, 0.008)], PARCHMENT, bone, sides=5)
    side = direction.orthogonal().normalized()
    for across in (side, direction.cross(side)):
        thin = direction.cross(across) * 0.004
        rings = [[p + across * w + thin, p + across * w - thin, p - across * w - thin, p - across * w + thin]
                 for p, w in ((start.lerp(end, 0.35), 0.008), (start.lerp(end, 0.55), 0.026), (start.lerp(end, 1.05), 0.028))]
        loft(shape, rings, SKY, bone)


def make_bow():
    """Returns the bow. Its shape is similar to a pair of wings, with a glowing stone in each half."""
    shape, bone = Shape(), "Bip001 Prop2"

    def at(up, forward, aside=0.0):
        return GRIP + THUMB * up + FINGERS * forward + PALM * aside

    def half(sign):
        points = [(0.0, 0.0, 0.02, 0.022), (0.07, 0.002, 0.021, 0.024), (0.1, 0.01, 0.028, 0.027), (0.17, 0.034, 0.034, 0.025),
                  (0.25, 0.048, 0.037, 0.022), (0.34, 0.044, 0.035, 0.02), (0.43, 0.016, 0.032, 0.018), (0.51, -0.036, 0.028, 0.016),
                  (0.58, -0.1, 0.022, 0.014), (0.635, -0.15, 0.018, 0.013), (0.685, -0.168, 0.015, 0.012), (0.725, -0.155, 0.01, 0.01),
                  (0.755, -0.12, 0.003, 0.003)]
        wood = mix(TERRACOTTA, INK, 0.35)
        tube(shape, [(at(sign * u, f), w, t) for u, f, w, t in points], [LEATHER, GOLD] + [wood] * 7 + [GOLD] * 3, bone, sides=8,
             across=PALM)
        stone = [(at(sign * 0.25, 0.048), 0.004, 0.004), (at(sign * 0.295, 0.05), 0.046, 0.036), (at(sign * 0.355, 0.04), 0.004, 0.004)]
        tube(shape, stone, GLOW, bone, sides=6, across=PALM)
        string = SKELETON.heads["Bip001 String"]
        tip = at(sign * 0.645, -0.158)

        def follow(point):
            share = (point - tip).length / (string - tip).length
            return {bone: 1 - share, "Bip001 String": share}
        tube(shape, [(tip, 0.005, 0.005), (string + THUMB * sign * 0.004, 0.005, 0.005)], PARCHMENT, follow, sides=4, across=PALM)

    half(1)
    half(-1)
    return shape


def make_arrow():
    shape, bone = Shape(), "Bip001 Prop1"

    def at(along):
        return RIGHT_GRIP + THUMB * along

    fletch(shape, at(0.16), at(-0.05), bone)
    tube(shape, [(at(0.0), 0.009, 0.009), (at(0.62), 0.009, 0.009)], PARCHMENT, bone, sides=6)
    return tube(shape, [(at(0.58), 0.01, 0.01), (at(0.62), 0.034, 0.026), (at(0.74), 0.002, 0.002)], GLOW, bone, sides=4, across=(1, 0, 0))


# The normal stance. The archer has an arrow in the right hand, so "spear" and "aim" are the arrow's position and direction.
# There are three more values than for other people. "nocked" is 1 if the arrow lies on the bow. "drawn" is 1 if the string
# is at the right hand. "flown" is the distance that the arrow has flown, in metres. Below 0, the arrow is hidden, because the
# game shows a separate flying arrow in a fight.
STANCE = {
    **REST, "nocked": 0, "drawn": 0, "flown": 0,
    "hips": (0.02, 0, -0.012), "hipsTurn": (0, 4, 10), "spine": (0, -3, -4), "chest": (0, -3, -4), "look": (2, 3, -4),
    "footL": (0.02, 0.02, 0), "footLTurn": (0, 0, 14), "footR": (-0.05, -0.04, 0), "footRTurn": (0, 0, -24), "kneeR": -6,
    "spear": (-0.3, -0.06, 0.83), "aim": (-14, -38), "elbowR": (-0.7, 0.8, 0), "handL": (0.29, -0.17, 0.9), "fingersL": (0.22, -1, -0.55),
    "thumbL": (0.12, -0.5, 1),
    "elbowL": (0.9, 0.6, -0.2), "fistL": 1, "fistR": 0.95,
}


HANDS = {
    "ready": {"spear": (-0.29, -0.08, 0.97), "aim": (-16, 8), "elbowR": (-0.4, 1, -0.2), "handL": (0.25, -0.2, 1.0),
              "fingersL": (0, -1, -0.2), "thumbL": (0.25, -0.5, 1), "elbowL": (0.4, 1, -0.3)},
    "across": {"spear": (-0.16, -0.28, 0.98), "aim": (-90, 0), "handL": (0.16, -0.32, 0.98), "fingersL": (0, -1, -0.3),
               "thumbL": (1, 0, 0)},
    "hanging": {"spear": (-0.36, -0.12, 1.9), "aim": (0, 84), "elbowR": (-1, 0.3, 0), "shrugR": (0, 14, 0), "flown": -1},
    "lying": {"fistL": 0.8},
    "waking": {"handL": (0.28, -0.34, 1.1), "fingersL": (0, -1, 0.1), "thumbL": (1, -0.1, 0)},
    "rising": {"thumbL": (1, -0.3, 0.3)},
    "kneeling": {"aim": (-30, 20), "fistL": 1, "thumbL": (1, 0.2, 0.5)},
    "resting": {"spear": (-0.22, -0.3, 0.88), "aim": (-40, 0), "elbowR": (-0.8, 0.6, -0.3), "handL": (0.22, -0.32, 0.9),
                "fingersL": (-0.3, -1, -0.2), "thumbL": (1, -0.2, 0), "elbowL": (0.8, 0.6, -0.3)},
}


def create_archer_pose(values, time):
    """Returns the pose for the values of a track at a time, with the arrow and the string in the right places."""
    pose = create_pose(values, time)
    nocked, drawn, flown = (values(name, time) for name in ("nocked", "drawn", "flown"))
    hand, held = pose.get_transform("Bip001 Prop1")
    bow, gripped = pose.get_transform("Bip001 Prop2")
    rest = pose.get_transform("Bip001 String")[0]
    if flown < 0:
        # Hide the arrow inside the body.
        low, high = pose.get_transform("Bip001 Pelvis")[0], pose.get_transform("Bip001 Head")[0]
        pose.set_world("Bip001 Prop1", THUMB.rotation_difference(high - low), low)
    elif nocked > 0:
        direction = (bow - hand).normalized()
        along = (held @ THUMB).rotation_difference(direction) @ held
        pose.set_world("Bip001 Prop1", held.slerp(along, nocked), hand + direction * flown)
    pose.set_world("Bip001 String", gripped, rest.lerp(hand, drawn))
    return pose


def stand_clip(add):
    add("stand", 3.2, {
        0.0: STANCE,
        1.5: {"hips": (0.022, 0, -0.019), "spine": (-1.5, -3, -4), "chest": (-2, -2.5, -5), "look": (1, 2, -8),
              "handL": (0.295, -0.17, 0.906), "shrugL": (0, -2.5, 0), "shrugR": (0, 2.5, 0)},
        2.4: {"look": (3, 3, 6)},
        **blink(0.7), **blink(1.95),
    }, loop=True)


# Aiming: the left side faces the target, and the string is at the cheek. The positions are relative to the chest, so
# the target is to its left.
AIMED = {"hips": (0, 0.02, -0.06), "hipsTurn": (0, 0, -46), "spine": (0, 0, -17), "chest": (0, 0, -24), "look": (0, 4, -6),
         "footL": (0.01, -0.15, 0), "footLTurn": (0, 0, 4), "footR": (-0.04, 0.17, 0), "footRTurn": (0, 0, -66),
         "handL": (0.51, -0.215, 1.235), "fingersL": (1, -0.02, 0.03), "thumbL": (0, 0.12, 1), "elbowL": (0.1, 0.6, -0.8), "fistR": 0.8}


def attack_clip(add):
    """
    Adds the first attack. The archer draws the string to his cheek, releases the arrow at 0.36 s, and then takes the
    next one.
    """
    add("attack", 1.1, {
        0.0: STANCE,
        0.11: change(AIMED, spear=(0.3, -0.25, 1.2), aim=(20, 60), elbowR=(-0.6, 0.2, -0.6), nocked=1, drawn=0),
        0.14: {"drawn": 1, "nocked": 1, "spear": (0.3, -0.25, 1.24)},
        0.27: {"spear": (-0.05, -0.22, 1.3), "aim": (-10, 80), "elbowR": (-0.8, 0.5, 0.25), "drawn": 1, "hipsTurn": (0, -3, -46),
               "look": (1, 6, -6)},
        0.34: {"spear": (-0.07, -0.22, 1.3), "drawn": 1, "nocked": 1},
        0.36: {"flown": 0}, 0.37: {"flown": -1},
        0.38: {"drawn": 0, "handL": (0.53, -0.215, 1.225)},
        0.42: {"spear": (-0.2, -0.1, 1.28), "aim": (-60, 60), "fistR": 0.2, "look": (0, 2, -4), "drawn": 0},
        0.5: {"spear": (-0.2, -0.1, 1.28), "aim": (-60, 60), "hipsTurn": (0, -3, -46)},
        0.66: {"spear": (-0.25, 0.05, 1.0), "aim": (-20, -70), "fistR": 0.9, "flown": -1, "nocked": 1, "elbowR": (-0.8, 0.7, 0.2)},
        # The next arrow appears, in the hand above the quiver.
        0.67: {"flown": 0, "nocked": 0},
        0.8: {"hipsTurn": (0, 0, -26), "footR": (-0.04, 0.14, 0.03)},
        1.1: STANCE,
    })


def rune_clip(add):
    """
    Adds the second attack. The archer kneels, draws the string further, and releases the arrow at 0.9 s. The recoil
    pushes him back.
    """
    kneel = change(AIMED, hips=(0, 0.05, -0.36), footL=(0.02, -0.24, 0), footR=(-0.04, 0.26, 0), footRTurn=(50, 0, -50), kneeR=-10)
    add("attack2", 1.5, {
        0.0: STANCE,
        0.28: change(kneel, spear=(0.3, -0.25, 1.2), aim=(20, 60), elbowR=(-0.6, 0.2, -0.6), nocked=1, drawn=0),
        0.34: {"drawn": 1, "nocked": 1, "spear": (0.3, -0.25, 1.24)},
        0.62: {"spear": (-0.07, -0.22, 1.3), "aim": (-10, 80), "elbowR": (-0.8, 0.5, 0.25), "drawn": 1, "hipsTurn": (-3, -4, -46),
               "spine": (-3, 0, -17), "look": (1, 6, -6)},
        0.88: {"spear": (-0.09, -0.22, 1.3), "drawn": 1, "nocked": 1, "hips": (0, 0.07, -0.37)},
        0.9: {"flown": 0}, 0.91: {"flown": -1},
        0.92: {"drawn": 0},
        0.96: {"hips": (0, 0.17, -0.32), "hipsTurn": (-12, -4, -40), "spear": (-0.28, 0.0, 1.28), "aim": (-60, 60), "fistR": 0.2,
               "drawn": 0, "look": (-6, 2, -4), "handL": (0.5, -0.18, 1.3)},
        1.0: {"flown": -1, "nocked": 1}, 1.01: {"flown": 0, "nocked": 0},
        1.16: {"hips": (0, 0.09, -0.3), "hipsTurn": (2, 0, -26), "spear": (-0.25, 0.05, 1.0), "aim": (-20, -70), "fistR": 0.9,
               "elbowR": (-0.8, 0.7, 0.2), "look": (4, 0, 0)},
        1.5: STANCE,
    })


def hit_clip(add):
    add("hit", 0.5, {
        0.0: STANCE,
        0.09: {"hips": (0.03, 0.09, -0.05), "hipsTurn": (-10, 6, 16), "spine": (-10, 4, 8), "chest": (-12, 4, 10), "look": (-16, -8, 20),
               "handL": (0.36, -0.2, 1.0),
               "spear": (-0.32, -0.16, 1.02), "aim": (20, 10), "footL": (0.03, 0.12, 0.03), "footLTurn": (12, 0, 20)},
        0.2: {"hips": (0.03, 0.11, -0.08), "hipsTurn": (-2, 5, 14), "chest": (4, 2, 4), "look": (6, -4, 10), "footL": (0.04, 0.19, 0),
              "footLTurn": (0, 0, 26)},
        0.34: {"footL": (0.03, 0.1, 0.025)},
        0.5: STANCE, **blink(0.06, 0.16),
    })


def die_clip(armature):
    track = create_death_track(STANCE)
    bake(armature, "die", 1.6, lambda t: create_archer_pose(track, t), STRANDS, CAPSULES, stays=True, wind=fading_breeze)


def show_clip(add):
    """
    Adds a clip for the role window. The archer shoots an arrow into the sky, watches it, and nods. The bow is
    horizontal while it passes his face.
    """
    flat = {"handL": (0.46, -0.24, 0.96), "fingersL": (-0.2, -0.2, -1), "thumbL": (1, -0.1, -0.2)}
    add("show", 3.0, {
        0.0: STANCE, 0.14: flat, 0.3: {**flat, "hipsTurn": (0, 0, -42), "spine": (0, 0, -15), "chest": (0, 0, -21)},
        0.5: change(AIMED, spear=(0.3, -0.25, 1.2), aim=(20, 60), elbowR=(-0.6, 0.2, -0.6), nocked=1, drawn=0, flown=0, look=(8, 0, 0)),
        0.56: {"drawn": 1},
        0.95: {"spear": (-0.05, -0.22, 1.3), "aim": (-10, 80), "elbowR": (-0.8, 0.5, 0.25), "hipsTurn": (-8, 0, -46),
               "spine": (-12, 0, -17), "chest": (-14, 0, -24), "look": (-30, 6, -6)},
        1.35: {"spear": (-0.07, -0.22, 1.3), "drawn": 1, "flown": 0, "nocked": 1, "look": (-32, 6, -6)},
        1.39: {"drawn": 0, "flown": 1.4}, 1.43: {"spear": (-0.2, -0.1, 1.28), "aim": (-60, 60), "fistR": 0.2, "flown": 8, "drawn": 0,
                                                 "nocked": 1}, 1.49: {"flown": 8, "nocked": 1},
        1.5: {"flown": 0, "nocked": 0},
        1.72: {**flat, "hipsTurn": (-6, 0, -42), "spine": (-9, 0, -15), "chest": (-11, 0, -21)},
        1.9: {"spear": (-0.25, 0.05, 1.0), "aim": (-20, -70), "fistR": 0.9, "hipsTurn": (-2, 0, -20), "spine": (-4, 0, -6),
              "chest": (-6, 0, -8), "look": (-26, 0, 2), "footR": (-0.04, 0.1, 0.03)},
        2.1: flat,
        2.3: change(STANCE, look=(-8, 4, 4)),
        2.55: {"look": (14, 2, 0)}, 2.8: {"look": (0, 4, -4)},
        3.0: STANCE, **blink(2.45, 0.2),
    })


BOW_SIDE = {
    0.22: {"spear": (-0.27, -0.24, 1.04), "aim": (-8, 14), "handL": (0.27, 0.12, 0.95), "fingersL": (0.1, -0.45, -1),
           "thumbL": (0.1, -1, 0.5)},
    0.72: {"spear": (-0.31, 0.1, 0.95), "aim": (-26, -4), "handL": (0.22, -0.24, 1.0), "fingersL": (0, -1, -0.2),
           "thumbL": (0.25, -0.5, 1)},
}


def main():
    glb.start()
    armature = SKELETON.to_armature("archer")
    parts = {"head": make_head(), "body": make_body(), "weaponLeft": make_bow(), "weaponRight": make_arrow()}
    objects = [armature] + [shape.to_object(name, armature) for name, shape in parts.items()]
    add = get_clip_adder(armature, STANCE, create_archer_pose)
    stand_clip(add)
    arms = {phase: {**values, "nocked": 0, "drawn": 0, "flown": 0, "fistL": 1} for phase, values in BOW_SIDE.items()}
    run_clip(armature, arms, create_archer_pose)
    run_clip(armature, arms, create_archer_pose, ON_STONE)
    attack_clip(add)
    rune_clip(add)
    hit_clip(add)
    die_clip(armature)
    show_clip(add)
    add_states(armature, STANCE, HANDS, arms, create_archer_pose)
    add_pastimes(armature, STANCE, HANDS, create_archer_pose)
    glb.save(f"{FOLDER}/archer.glb", objects, look=glb.PLAYER)

    # The flying arrow is a separate model.
    arrow = make_arrow()
    arrow.points = [point - RIGHT_GRIP for point in arrow.points]
    glb.save("Prefab/Effect/Arrow/arrow.glb", [arrow.to_object("arrow")], clips=False)
    save_gestures(f"{FOLDER}/motion_archer_emoji.glb", STANCE, HANDS, create_archer_pose)


main()

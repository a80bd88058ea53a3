"""The mossram, a stout monster of the high meadows. Moss and mushrooms grow on it."""

import math
import os
import sys

sys.path.insert(0, os.path.join(os.path.dirname(__file__), ".."))

from mathutils import Matrix, Vector

from kit import quadruped, glb
from kit.clips import Capsule, Strand, Track, bake
from kit.palette import GOLD, INK, LEAF, NIGHT, PARCHMENT, TERRACOTTA, mix
from kit.rig import Skeleton
from kit.shape import Shape, build_both_sides, decal, flat_lock, loft, oval, ring, stroke, tube
from kit.solid import smoothstep

FOLDER = "Prefab/Role/monster/Mossram"
MOSS, YOUNG, OLD = mix(LEAF, NIGHT, 0.12), mix(LEAF, GOLD, 0.35), mix(LEAF, NIGHT, 0.42)
HIDE, HOOF, HORN = mix(NIGHT, TERRACOTTA, 0.22), INK, mix(PARCHMENT, GOLD, 0.45)


def side_bones(side):
    x, b = (1 if side == "L" else -1), f"Bip001 {side} "
    return {
        b + "UpperArm": ("Bip001 Spine1", (x * 0.2, -0.36, 0.6), (x * 0.205, -0.31, 0.34)),
        b + "Forearm": (b + "UpperArm", (x * 0.205, -0.31, 0.34), (x * 0.21, -0.36, 0.1)),
        b + "Hand": (b + "Forearm", (x * 0.21, -0.36, 0.1), (x * 0.21, -0.44, 0.02)),
        b + "Thigh": ("Bip001 Pelvis", (x * 0.2, 0.34, 0.6), (x * 0.205, 0.28, 0.34)),
        b + "Calf": (b + "Thigh", (x * 0.205, 0.28, 0.34), (x * 0.21, 0.38, 0.1)),
        b + "Foot": (b + "Calf", (x * 0.21, 0.38, 0.1), (x * 0.21, 0.3, 0.02)),
        b + "Ear": ("Bip001 Head", (x * 0.15, -0.72, 0.98), (x * 0.33, -0.7, 0.93)),
        b + "Moss1": ("Bip001 Spine1", (x * 0.36, -0.24, 0.72), (x * 0.43, -0.25, 0.4)),
        b + "Moss2": ("Bip001 Pelvis", (x * 0.36, 0.24, 0.72), (x * 0.43, 0.25, 0.4)),
    }


SKELETON = Skeleton({
    "Bip001": (None, (0, 0, 0.72), (0, 0, 0.82)),
    "Bip001 Pelvis": ("Bip001", (0, 0.3, 0.74), (0, 0.12, 0.76)),
    "Bip001 Spine": ("Bip001 Pelvis", (0, 0.12, 0.76), (0, -0.1, 0.78)),
    "Bip001 Spine1": ("Bip001 Spine", (0, -0.1, 0.78), (0, -0.4, 0.84)),
    "Bip001 Neck": ("Bip001 Spine1", (0, -0.4, 0.84), (0, -0.6, 0.92)),
    "Bip001 Head": ("Bip001 Neck", (0, -0.6, 0.92), (0, -0.94, 0.78)),
    "effect1": ("Bip001 Head", (0, -0.86, 1.02), (0, -0.96, 1.02)),
    "Bip001 Tail": ("Bip001 Pelvis", (0, 0.54, 0.86), (0, 0.68, 0.82)),
    "Bip001 Sprout": ("Bip001 Spine", (0.06, 0.06, 1.15), (0.06, 0.06, 1.36)),
    **side_bones("L"),
    **side_bones("R"),
})

TRUNK = SKELETON.along("Bip001 Pelvis", "Bip001 Spine", "Bip001 Spine1", "Bip001 Neck", soft=0.2)


def make_body():
    shape = Shape()
    rows = [(0.6, 0.78, 0.12, 0.12), (0.56, 0.78, 0.24, 0.23), (0.44, 0.78, 0.345, 0.32), (0.26, 0.78, 0.385, 0.355),
            (0.05, 0.785, 0.37, 0.345), (-0.16, 0.8, 0.385, 0.36),
            (-0.34, 0.83, 0.365, 0.345), (-0.48, 0.855, 0.285, 0.27), (-0.58, 0.88, 0.19, 0.19)]
    stations = [((0, y, z), w, h) for y, z, w, h in rows]
    tube(shape, stations, lambda p: mix(OLD, mix(MOSS, YOUNG, smoothstep(0.95, 1.15, p.z) * 0.8), smoothstep(0.5, 0.95, p.z)), TRUNK,
         sides=18,
         round_start=0.25, round_end=0.3)
    tree = shape.tree()
    # Two layers of moss. The upper one has a tuft less, and begins further up.
    for layer, (count, start, length, colour) in enumerate(((7, 66, 66, OLD), (6, 36, 52, MOSS))):
        for i in range(count):
            y = 0.47 - 0.155 * i - 0.06 * layer
            for side in (1, -1):
                shape.join(tuft(tree, y, start + 4 * (i % 2), length + 5 * (i % 2), side, colour, 0.115))
    shape.join(build_both_sides(foreleg)).join(build_both_sides(hindleg)).join(mushrooms())
    tube(shape, [((0, 0.54, 0.86), 0.05, 0.05), ((0, 0.65, 0.89), 0.1, 0.09), ((0, 0.76, 0.85), 0.075, 0.07),
                 ((0, 0.84, 0.77), 0.01, 0.01)], YOUNG, "Bip001 Tail", sides=8,
         round_start=0.5, round_end=0.5)
    return shape


def tuft(tree, y, start, length, side, colour, width):
    """
    Returns a strip of moss that hangs down the side of the body. `start` is the angle around the body at which it
    starts, and `length` the angle that it covers, both in degrees from the top.
    """
    line = []
    for i, lift in enumerate((0.012, 0.026, 0.04, 0.052, 0.05)):
        angle = math.radians(start + length * i / 4)
        direction = Vector((side * math.sin(angle), 0, math.cos(angle)))
        hit = tree.ray_cast(Vector((0, y, 0.78)) + direction * 2, -direction)[0]
        line.append(hit + direction * lift + Vector((0, 0.012 * i, 0)))
    widths = (0.75, 1.0, 0.95, 0.62)
    rings = []
    for i, point in enumerate(line[:-1]):
        direction = (line[i + 1] - line[max(i - 1, 0)]).normalized()
        out = Vector((point.x, 0, point.z - 0.78))
        out = (out - direction * out.dot(direction)).normalized()
        rings.append(ring(point, direction.cross(out), out, width * widths[i], 0.024, 6))
    name = "L" if side > 0 else "R"

    def skin(point):
        loose = smoothstep(0.78, 0.45, point.z) * 0.8
        front = smoothstep(0.12, -0.12, point.y)
        return {**{b: w * (1 - loose) for b, w in TRUNK(point).items()}, f"Bip001 {name} Moss1": loose * front,
                f"Bip001 {name} Moss2": loose * (1 - front)}

    return loft(Shape(), rings + [[line[-1]]], colour, skin, lambda p: Vector((p.x, 0.2 * p.y, p.z - 0.72)))


def foreleg(shape):
    return leg(shape, "UpperArm", "Forearm", "Hand")


def hindleg(shape):
    return leg(shape, "Thigh", "Calf", "Foot")


def leg(shape, *bones):
    names = [f"Bip001 L {b}" for b in bones]
    top, middle, low = (SKELETON.heads[n] for n in names)
    skin = SKELETON.along(*names, soft=0.08)
    tube(shape, [(top + Vector((0, 0, 0.04)), 0.11, 0.14), (top.lerp(middle, 0.5), 0.1, 0.12), (middle, 0.078, 0.086),
                 (middle.lerp(low, 0.5), 0.06, 0.064), (low, 0.056, 0.06)],
         HIDE, skin, sides=9, round_start=0.7)
    tube(shape, [(low + Vector((0, 0, 0.035)), 0.066, 0.07), (low + Vector((0, 0, 0.0)), 0.082, 0.088),
                 (low + Vector((0, -0.012, -0.08)), 0.09, 0.1), (low + Vector((0, -0.012, -0.1)), 0.08, 0.09)],
         HOOF, names[2], sides=9)
    return shape


def mushrooms():
    """Returns two mushrooms for its back."""
    shape, up, x, y = Shape(), Vector((0.08, 0.05, 1)).normalized(), Vector((1, 0, 0)), Vector((0, 1, 0))
    for base, size in ((Vector((0.06, 0.05, 1.1)), 1.0), (Vector((-0.06, 0.15, 1.09)), 0.65)):
        tube(shape, [(base, 0.034 * size, 0.034 * size), (base + up * 0.12 * size, 0.026 * size, 0.026 * size)], PARCHMENT, "Bip001 Sprout",
             sides=7)
        rows = [(0.105, 0.03), (0.095, 0.1), (0.11, 0.112), (0.145, 0.098), (0.185, 0.056)]
        rings = [ring(base + up * h * size, x, y, r * size, r * size, 11) for h, r in rows]
        loft(shape, rings + [[base + up * 0.2 * size]], [PARCHMENT, TERRACOTTA, TERRACOTTA, TERRACOTTA, TERRACOTTA], "Bip001 Sprout")
    return shape


def make_head():
    """Returns the head: a long dark face under some moss, between two large curled horns."""
    shape, bone = Shape(), "Bip001 Head"
    tube(shape, [((0, -0.56, 0.93), 0.12, 0.13), ((0, -0.66, 0.945), 0.155, 0.155), ((0, -0.76, 0.92), 0.155, 0.15),
                 ((0, -0.86, 0.865), 0.122, 0.125), ((0, -0.95, 0.805), 0.1, 0.1),
                 ((0, -1.01, 0.77), 0.088, 0.08)], [HIDE, HIDE, HIDE, mix(HIDE, PARCHMENT, 0.62), mix(HIDE, PARCHMENT, 0.62)], bone,
                 sides=12, square=2.3, round_start=0.4, round_end=0.45)
    tree = shape.tree()
    for s in (-1, 1):
        decal(shape, tree, oval(s * 0.086, 0.945, 0.03, 0.034, 12), GOLD, bone, lift=0.005)
        decal(shape, tree, oval(s * 0.082, 0.942, 0.014, 0.024, 10), INK, bone, lift=0.009)
        stroke(shape, tree, [(s * 0.046, 0.962), (s * 0.082, 0.982), (s * 0.122, 0.976)], [0.011, 0.012, 0.006], INK, bone, lift=0.012)
        decal(shape, tree, oval(s * 0.038, 0.785, 0.013, 0.01, 8, 25 * s), INK, bone, lift=0.004)
    stroke(shape, tree, [(-0.045, 0.742), (0, 0.735), (0.045, 0.742)], [0.003, 0.005, 0.003], INK, bone, lift=0.004)
    # Three locks of moss on the forehead.
    for line, width, colour in (([(0, -0.6, 1.1), (0.0, -0.76, 1.09), (0.01, -0.845, 1.0), (0.015, -0.865, 0.93)], 0.07, YOUNG),
                                ([(0.05, -0.6, 1.09), (0.075, -0.74, 1.075), (0.1, -0.82, 1.0)], 0.055, MOSS),
                                ([(-0.05, -0.6, 1.09), (-0.08, -0.74, 1.075), (-0.105, -0.81, 0.99)], 0.058, MOSS)):
        flat_lock(shape, line, [width * share for share in (0.8, 1, 0.75)], 0.028, colour, bone, Vector((0, -0.68, 0.9)))
    # The whole head becomes larger, starting from its joint.
    joint = SKELETON.heads["Bip001 Head"]
    larger = Matrix.Translation(joint) @ Matrix.Scale(1.16, 4) @ Matrix.Translation(-joint)
    return shape.join(build_both_sides(horn)).join(build_both_sides(ear)).moved(larger)


def horn(shape):
    """Adds the left horn. It has about one and a half turns, and rings of two colours."""
    rings, count = [], 19
    line = []
    for i in range(count + 1):
        t = i / count
        angle = math.radians(65 - 470 * t)
        radius = 0.165 - 0.085 * t
        line.append(Vector((0.115 + 0.17 * t ** 0.8 + 0.04 * math.sin(math.pi * t), -0.66 + math.cos(angle) * radius,
                            0.955 + math.sin(angle) * radius)))
    for i, p in enumerate(line[:-1]):
        direction = (line[i + 1] - line[max(i - 1, 0)]).normalized()
        side = (Vector((1, 0, 0)) - direction * direction.x).normalized()
        thickness = 0.074 * (1 - i / count) ** 0.8 + 0.008
        rings.append(ring(p, side, direction.cross(side), thickness, thickness, 8, 2.4))
    colours = [HORN if (i // 2) % 2 else mix(HORN, TERRACOTTA, 0.28) for i in range(count)]
    return loft(shape, rings + [[line[-1]]], colours, "Bip001 Head")


def ear(shape):
    head, tail = SKELETON.heads["Bip001 L Ear"], SKELETON.tails["Bip001 L Ear"]
    return tube(shape, [(head, 0.02, 0.03), (head.lerp(tail, 0.45), 0.018, 0.05), (head.lerp(tail, 0.8), 0.014, 0.04),
                        (tail, 0.004, 0.006)], mix(HIDE, TERRACOTTA, 0.25), "Bip001 L Ear",
                sides=7, across=(0, -0.5, 0.5), round_end=0.5)


STRANDS = [Strand([f"Bip001 {side} Moss{i}"], stiff=0.12, drag=0.1, weight=0.6, airy=0.5) for side in "LR" for i in (1, 2)]
STRANDS += [Strand([f"Bip001 {side} Ear"], stiff=0.25, drag=0.12, weight=0.2, airy=0.3) for side in "LR"]
STRANDS += [Strand(["Bip001 Tail"], stiff=0.22, drag=0.08, weight=0.2),
            Strand(["Bip001 Sprout"], stiff=0.3, drag=0.07, weight=0.0, airy=0.3)]
CAPSULES = [Capsule("Bip001 Spine", (0, 0.25, 0.74), (0, -0.25, 0.76), 0.34)]

REST, create_pose = quadruped.REST, quadruped.get_pose_function(SKELETON)


def breeze(seconds):
    def wind(time, link):
        t = 2 * math.pi * time / seconds
        return Vector((2 * math.sin(t), 1.5 + 1.5 * math.sin(2 * t), 0))
    return wind


def stand_clip(armature):
    length = 3.6
    track = Track({
        0.0: REST,
        0.9: {"hips": (0.012, 0, -0.008), "look": (5, 0, 10), "neck": (2, 0, 6)},
        1.15: {"ears": 0}, 1.22: {"ears": 24}, 1.32: {"ears": -6}, 1.4: {"ears": 18}, 1.55: {"ears": 0},
        1.8: {"hips": (0, 0, -0.018), "spine": (1.5, 0, 0), "look": (9, 0, 8), "neck": (5, 0, 4)},
        2.7: {"hips": (-0.012, 0, -0.006), "look": (2, 3, -9), "neck": (0, 0, -6)},
    }, length, REST)
    bake(armature, "stand", length, lambda t: create_pose(track, t), STRANDS, CAPSULES, True, breeze(length))


def walk_clip(armature):
    """Adds a slow walk for a speed of 1.2 metres per second. Only one foot moves at a time, and the head nods."""
    length = 0.9
    keys = quadruped.steps(length, (("hindL", 0.0), ("foreL", 0.25), ("hindR", 0.5), ("foreR", 0.75)),
                       [(0.0, -0.33, 0.0, 0), (0.31, 0.0, 0.0, 0), (0.62, 0.34, 0.0, 14), (0.7, 0.39, 0.05, 40), (0.82, 0.04, 0.12, 30),
                        (0.93, -0.34, 0.05, 4), (0.97, -0.36, 0.02, -4)])
    for phase, side in ((0.12, 1), (0.62, -1)):
        keys.setdefault(phase * length, {}).update({"hips": (0.016 * side, 0, -0.03), "hipsTurn": (0, 2.5 * side, 2 * side),
                                                    "chest": (0, -2 * side, -3 * side), "neck": (6, 0, 0), "look": (17, 0, 0)})
        keys.setdefault((phase + 0.25) * length, {}).update({"hips": (0, 0, -0.005), "neck": (2, 0, 0), "look": (11, 0, 0)})
    track = Track(keys, length, REST)
    bake(armature, "run", length, lambda t: create_pose(track, t), STRANDS, CAPSULES, True, lambda t, link: Vector((0, 3, 0)))


def run_clip(armature):
    """Adds a run for a speed of 3 metres per second."""
    gallop(armature, "run_quick", 0.8667)


def charge_clip(armature):
    """Adds a charge with lowered horns, for a speed of 6.5 metres per second."""
    gallop(armature, "attack2", 0.4, neck=16, look=34)


def gallop(armature, name, length, neck=0, look=0):
    keys = quadruped.steps(length, (("hindL", 0.0), ("hindR", 0.1), ("foreL", 0.46), ("foreR", 0.58)),
                       [(0.0, -0.3, 0.0, 0), (0.26, 0.4, 0.0, 20), (0.38, 0.46, 0.13, 62), (0.58, 0.14, 0.25, 50), (0.8, -0.3, 0.2, 8),
                        (0.93, -0.38, 0.05, -6)])
    for phase, values in {
        0.08: {"hips": (0, 0, -0.05), "hipsTurn": (-7, 0, 0), "spine": (7, 0, 0), "chest": (6, 0, 0), "neck": (-2, 0, 0),
               "look": (10, 0, 0)},
        0.34: {"hips": (0, -0.03, 0.05), "hipsTurn": (1, 0, 0), "spine": (-3, 0, 0), "chest": (-3, 0, 0), "neck": (-4, 0, 0),
               "look": (0, 0, 0)},
        0.64: {"hips": (0, 0, -0.05), "hipsTurn": (9, 0, 0), "spine": (-1, 0, 0), "chest": (-2, 0, 0), "neck": (6, 0, 0),
               "look": (12, 0, 0)},
        0.88: {"hips": (0, 0.02, 0.02), "hipsTurn": (1, 0, 0), "spine": (6, 0, 0), "chest": (4, 0, 0), "neck": (4, 0, 0),
               "look": (16, 0, 0)},
    }.items():
        low = {"neck": (values["neck"][0] + neck, 0, 0), "look": (values["look"][0] + look, 0, 0)}
        keys.setdefault(phase * length, {}).update({**values, **low})
    track = Track(keys, length, REST)
    bake(armature, name, length, lambda t: create_pose(track, t), STRANDS, CAPSULES, True, lambda t, link: Vector((0, 9, 0)))


def attack_clip(armature):
    """
    Adds the attack. The mossram lowers its head and scrapes the ground as a warning. Then it thrusts its horns forwards
    and up.
    """
    track = Track({
        0.0: REST,
        0.3: {"hips": (0, 0.17, -0.07), "hipsTurn": (-6, 0, 0), "spine": (4, 0, 0), "chest": (10, 0, 0), "neck": (20, 0, 0),
              "look": (46, 0, 0), "foreL": (0, 0.0, 0), "foreR": (0, 0.02, 0), "hindL": (0, 0, 0), "hindR": (0, 0, 0), "ears": 20},
        0.42: {"hips": (0, 0.18, -0.07), "look": (48, 0, 0), "foreL": (0, -0.16, 0.13), "foreLTip": 26},
        0.56: {"hips": (0, 0.2, -0.1), "look": (52, 0, 0), "neck": (23, 0, 0), "foreL": (0, 0.12, 0.0), "foreLTip": 0},
        0.66: {"hips": (0, 0.2, -0.09), "look": (50, 0, 0), "foreL": (0, -0.12, 0.12), "foreLTip": 26},
        0.8: {"hips": (0, 0.23, -0.12), "look": (54, 0, 0), "neck": (24, 0, 0), "foreL": (0, -0.06, 0.1), "foreLTip": 20},
        0.9: {"hips": (0, -0.3, 0.02), "hipsTurn": (5, 0, 0), "chest": (-2, 0, 0), "neck": (4, 0, 0), "look": (34, 0, 0),
              "foreL": (0, -0.42, 0.0), "foreLTip": 0, "foreR": (0, -0.3, 0.06), "foreRTip": 10, "hindLTip": 30, "hindRTip": 34},
        0.98: {"hips": (0, -0.36, -0.02), "hipsTurn": (2, 0, 0), "chest": (-8, 0, 0), "neck": (-18, 0, 0), "look": (-22, 0, 0),
               "foreR": (0, -0.36, 0), "foreRTip": 0, "hindL": (0, 0, 0)},
        1.12: {"hips": (0, -0.3, -0.03), "look": (-14, 0, 0), "neck": (-12, 0, 0), "hindL": (0, -0.16, 0.07), "hindLTip": 24},
        1.26: {"hindL": (0, -0.06, 0), "hindLTip": 0, "foreL": (0, -0.2, 0.07), "foreLTip": 20, "hindR": (0, 0, 0), "hindRTip": 0,
               "foreR": (0, -0.34, 0)},
        1.37: {"foreR": (0, -0.14, 0.07), "foreRTip": 20, "foreL": (0, 0, 0), "foreLTip": 0},
        1.52: REST,
    }, None, REST)
    bake(armature, "attack", 1.52, lambda t: create_pose(track, t), STRANDS, CAPSULES, wind=breeze(3.6))


def hit_clip(armature):
    track = Track({
        0.0: REST,
        0.09: {"hips": (0.03, 0.11, -0.05), "hipsTurn": (-4, 5, 4), "chest": (-6, 0, 8), "neck": (-14, 0, 12), "look": (-20, 12, 22),
               "ears": -20},
        0.22: {"hips": (0.02, 0.1, -0.08), "hipsTurn": (0, 2, 2), "chest": (4, 0, 0), "neck": (8, 0, -4), "look": (18, -4, -6), "ears": 16},
        0.5: REST,
    }, None, REST)
    bake(armature, "hit", 0.5, lambda t: create_pose(track, t), STRANDS, CAPSULES, wind=breeze(3.6))


# Lying on its side with stretched legs.
LYING = {"hips": (0.28, 0, -0.28), "hipsTurn": (0, 86, 0), "neck": (0, 0, 0), "look": (6, 6, 0), "limp": 1, "ears": 10,
         "foreL": (-0.03, -0.04, 0.06), "foreR": (0, -0.02, 0.08), "hindL": (-0.03, 0.04, 0.06), "hindR": (0, 0.02, 0.08)}


def thrown_clip(armature, name, length, high):
    """Adds a clip in which it is thrown into the air, turns over and lands on its side."""
    track = Track({
        0.0: REST,
        0.07: {"hips": (0, 0, -0.06), "look": (-10, 0, 0), "limp": 0.1},
        0.3 * length: {"hips": (0.06, 0, 0.7 * high), "hipsTurn": (-12, 16, 6), "neck": (-16, 0, 0), "look": (-24, 8, 0), "ears": -20,
                       "limp": 1, "foreL": (0.04, -0.16, 0.12), "foreR": (-0.04, 0.06, 0.2), "hindL": (0.04, 0.16, 0.08),
                       "hindR": (-0.04, -0.06, 0.18)},
        0.55 * length: {"hips": (0.14, 0, high), "hipsTurn": (-6, 44, 2), "look": (-10, 10, 10),
                        "foreL": (0, 0.06, 0.2), "foreR": (0, -0.16, 0.1), "hindL": (0, -0.06, 0.18), "hindR": (0, 0.14, 0.08)},
        length: LYING,
    }, None, REST)
    bake(armature, name, length, lambda t: create_pose(track, t), STRANDS, CAPSULES, stays=True, wind=breeze(3.6))


def float_clip(armature):
    thrown_clip(armature, "float", 0.9, 1.1)


def fly_clip(armature):
    thrown_clip(armature, "fly", 0.6, 0.45)


def lie_clip(armature):
    track = Track({0.0: LYING, 0.09: {"hips": (0.28, 0, -0.22), "hipsTurn": (0, 78, 0), "look": (-6, -6, 0)}, 0.22: LYING, 0.7: LYING},
                  None, REST)
    bake(armature, "floor_down", 0.7, lambda t: create_pose(track, t), STRANDS, CAPSULES, stays=True, wind=breeze(3.6))


def rise_clip(armature):
    """Adds a clip in which it rolls onto its knees, gets up and shakes its head."""
    track = Track({
        0.0: LYING,
        0.3: {"hips": (0.14, 0, -0.28), "hipsTurn": (4, 34, 0), "look": (10, 0, 0), "limp": 0.7},
        0.5: {"hips": (0.02, 0.02, -0.17), "hipsTurn": (12, 4, 0), "neck": (10, 0, 0), "look": (22, 0, 0), "limp": 0,
              "foreL": (0, 0, 0), "foreR": (0, 0, 0), "hindL": (0, 0, 0), "hindR": (0, 0, 0)},
        0.7: {"hips": (0, 0, -0.03), "hipsTurn": (0, 0, 0), "look": (8, 0, 16), "ears": -16},
        0.82: {"look": (6, 0, -14), "ears": 16},
        1.0: REST,
    }, None, REST)
    bake(armature, "climb_up", 1.0, lambda t: create_pose(track, t), STRANDS, CAPSULES, wind=breeze(3.6))


def die_clip(armature):
    """Adds the clip of dying. Its knees give way, and it falls on its side with stretched legs."""
    track = Track({
        0.0: REST,
        0.14: {"hips": (0, 0.07, 0.0), "hipsTurn": (-5, 0, 0), "neck": (-14, 0, 0), "look": (-26, 0, 0), "ears": -16, "limp": 0},
        0.45: {"hips": (0.03, -0.02, -0.2), "hipsTurn": (9, -5, 0), "neck": (12, 0, 0), "look": (26, -8, 0), "limp": 0},
        0.62: {"hips": (-0.04, 0, -0.16), "hipsTurn": (4, 10, 0), "look": (16, 10, 0), "limp": 0.1, "foreL": (0, 0, 0), "hindL": (0, 0, 0)},
        0.72: {"hips": (0.08, 0, 0.02), "hipsTurn": (2, 44, 0), "limp": 0.8},
        0.9: {"hips": (0.28, 0, -0.27), "hipsTurn": (0, 84, 0), "neck": (0, 0, 0), "look": (0, 0, 0), "limp": 1,
              "foreL": (0.02, -0.1, 0.03), "foreR": (0, -0.02, 0.08), "hindL": (0.02, 0.08, 0.03), "hindR": (0, 0.02, 0.08)},
        1.0: {"hips": (0.28, 0, -0.23), "hipsTurn": (0, 76, 0), "look": (-6, -8, 0), "foreL": (-0.06, -0.14, 0.04),
              "hindL": (-0.06, 0.12, 0.04)},
        1.14: {"hips": (0.28, 0, -0.28), "hipsTurn": (0, 86, 0), "look": (0, 4, 0), "limp": 1, "foreL": (0, -0.08, 0.04),
               "hindL": (0, 0.08, 0.04)},
        1.5: LYING,
    }, None, REST)
    bake(armature, "die", 1.5, lambda t: create_pose(track, t), STRANDS, CAPSULES, stays=True, wind=breeze(3.6))


def main():
    glb.start()
    armature = SKELETON.to_armature("mossram")
    objects = [armature, make_head().to_object("head", armature), make_body().to_object("body", armature)]
    for clip in (stand_clip, walk_clip, run_clip, attack_clip, charge_clip, hit_clip, float_clip, fly_clip, lie_clip, rise_clip, die_clip):
        clip(armature)
    glb.save(f"{FOLDER}/mossram.glb", objects, look=glb.CREATURE)


main()

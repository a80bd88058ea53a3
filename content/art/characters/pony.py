"""The pony, a mount with a saddle, and the clips of its riders."""

import math
import os
import sys

sys.path.insert(0, os.path.join(os.path.dirname(__file__), ".."))

from mathutils import Vector

from kit import glb, human, quadruped, stance
from kit.clips import Capsule, Strand, Track, bake
from kit.moves import CAPSULES, STRANDS, change
from kit.palette import GOLD, INK, PARCHMENT, SKY, TERRACOTTA, mix
from kit.rig import Skeleton
from kit.shape import Shape, build_both_sides, decal, flat_lock, loft, oval, ribbon, ring, stroke, tube
from kit.solid import smoothstep

FOLDER = "Prefab/Role/mount/Pony"
COAT, MANE = mix(mix(GOLD, TERRACOTTA, 0.3), PARCHMENT, 0.3), mix(PARCHMENT, GOLD, 0.1)
MUZZLE, HOOF, LEATHER = mix(COAT, INK, 0.4), mix(INK, TERRACOTTA, 0.2), mix(TERRACOTTA, INK, 0.5)
B = "Bip002 "  # the beginning of the bones' names
SEAT = 1.26  # the height of the second seat, behind the saddle


def side_bones(side):
    x, b = (1 if side == "L" else -1), f"{B}{side} "
    return {
        b + "UpperArm": (B + "Spine1", (x * 0.165, -0.4, 0.86), (x * 0.172, -0.42, 0.48)),
        b + "Forearm": (b + "UpperArm", (x * 0.172, -0.42, 0.48), (x * 0.175, -0.4, 0.14)),
        b + "Hand": (b + "Forearm", (x * 0.175, -0.4, 0.14), (x * 0.175, -0.48, 0.03)),
        b + "Thigh": (B + "Pelvis", (x * 0.165, 0.4, 0.88), (x * 0.172, 0.44, 0.5)),
        b + "Calf": (b + "Thigh", (x * 0.172, 0.44, 0.5), (x * 0.175, 0.42, 0.14)),
        b + "Foot": (b + "Calf", (x * 0.175, 0.42, 0.14), (x * 0.175, 0.34, 0.03)),
        b + "Ear": (B + "Head", (x * 0.07, -0.72, 1.7), (x * 0.1, -0.72, 1.86)),
    }


SKELETON = Skeleton({
    "Bip002": (None, (0, 0, 1.0), (0, 0, 1.1)),
    B + "Pelvis": ("Bip002", (0, 0.35, 1.02), (0, 0.14, 1.02)),
    B + "Spine": (B + "Pelvis", (0, 0.14, 1.02), (0, -0.12, 1.02)),
    B + "Spine1": (B + "Spine", (0, -0.12, 1.02), (0, -0.42, 1.1)),
    B + "Neck": (B + "Spine1", (0, -0.42, 1.12), (0, -0.7, 1.52)),
    B + "Head": (B + "Neck", (0, -0.7, 1.52), (0, -1.1, 1.3)),
    B + "Mane1": (B + "Neck", (0, -0.56, 1.56), (0, -0.36, 1.36)),
    B + "Mane2": (B + "Neck", (0, -0.42, 1.36), (0, -0.24, 1.14)),
    B + "Tail1": (B + "Pelvis", (0, 0.6, 1.12), (0, 0.76, 1.02)),
    B + "Tail2": (B + "Tail1", (0, 0.76, 1.02), (0, 0.84, 0.8)),
    B + "Tail3": (B + "Tail2", (0, 0.84, 0.8), (0, 0.85, 0.52)),
    **side_bones("L"),
    **side_bones("R"),
    "multi_mount_1": (B + "Pelvis", (0, 0.46, SEAT), (0, 0.46, SEAT + 0.1)),
}, moving=("Bip002",))

TRUNK = SKELETON.along(B + "Pelvis", B + "Spine", B + "Spine1", soft=0.2)


def make_body():
    shape = Shape()
    rows = [(0.6, 1.04, 0.12, 0.13), (0.52, 1.02, 0.235, 0.23), (0.36, 0.99, 0.285, 0.275), (0.14, 0.965, 0.275, 0.27),
            (-0.1, 0.965, 0.275, 0.272), (-0.3, 0.985, 0.285, 0.285), (-0.46, 1.03, 0.24, 0.26), (-0.57, 1.08, 0.15, 0.18)]
    tube(shape, [((0, y, z), w, h) for y, z, w, h in rows], COAT, TRUNK, sides=16, round_start=0.4, round_end=0.3)
    neck = SKELETON.along(B + "Spine1", B + "Neck", B + "Head", soft=0.2)
    tube(shape, [((0, -0.3, 1.06), 0.17, 0.26), ((0, -0.46, 1.18), 0.155, 0.225), ((0, -0.58, 1.34), 0.125, 0.175),
                 ((0, -0.68, 1.49), 0.11, 0.145), ((0, -0.74, 1.58), 0.1, 0.12)], COAT, neck, sides=12,
         round_end=0.5)
    for part in (make_head(), make_mane(), make_tail(), build_both_sides(foreleg), build_both_sides(hindleg), make_saddle()):
        shape.join(part)
    return shape


def make_head():
    shape, bone = Shape(), B + "Head"
    tube(shape, [((0, -0.66, 1.56), 0.1, 0.125), ((0, -0.76, 1.535), 0.118, 0.138), ((0, -0.88, 1.46), 0.105, 0.12),
                 ((0, -0.99, 1.385), 0.084, 0.094), ((0, -1.07, 1.335), 0.086, 0.088),
                 ((0, -1.13, 1.3), 0.078, 0.074)], [COAT, COAT, COAT, MUZZLE, MUZZLE], bone, sides=12, square=2.4, round_start=0.4,
                 round_end=0.45)
    tree = shape.tree()
    for s in (-1, 1):
        decal(shape, tree, oval(s * 0.088, 1.555, 0.019, 0.03, 12), INK, bone, lift=0.005)
        decal(shape, tree, oval(s * 0.083, 1.567, 0.006, 0.009, 6), PARCHMENT, bone, lift=0.009)
        decal(shape, tree, oval(s * 0.038, 1.315, 0.013, 0.01, 8, 30 * s), INK, bone, lift=0.004)
    decal(shape, tree, [(0, 1.6), (0.026, 1.55), (0.017, 1.46), (0, 1.4), (-0.017, 1.46), (-0.026, 1.55)], MANE, bone, lift=0.005)
    stroke(shape, tree, [(-0.04, 1.266), (0, 1.26), (0.04, 1.266)], [0.003, 0.005, 0.003], INK, bone, lift=0.004)
    # A bridle that consists of one broad strap.
    rings = [ring(Vector((0, -0.985, 1.39)) + Vector((0, -0.54, -0.3)) * a, Vector((1, 0, 0)), Vector((0, -0.49, 0.87)), w, w * 1.12, 12,
                  2.4) for a, w in ((-0.03, 0.086), (-0.03, 0.094), (0.03, 0.092), (0.03, 0.084))]
    loft(shape, rings, SKY, bone)
    return shape.join(build_both_sides(ear))


def ear(shape):
    head, tail = SKELETON.heads[B + "L Ear"], SKELETON.tails[B + "L Ear"]
    return tube(shape, [(head + Vector((0, 0, -0.04)), 0.03, 0.024), (head.lerp(tail, 0.4), 0.038, 0.02), (tail, 0.004, 0.004)], COAT,
                B + "L Ear", sides=6)


def make_mane():
    """Returns the mane, which hangs down on the left side, and the hair between the ears."""
    shape = Shape()
    for i, (y, z) in enumerate(((-0.62, 1.66), (-0.53, 1.56), (-0.45, 1.45), (-0.37, 1.33), (-0.29, 1.22))):
        bone = B + ("Mane1" if i < 2 else "Mane2")
        line = [(-0.03, y - 0.01, z), (0.06, y + 0.02, z - 0.005), (0.15, y + 0.03, z - 0.11), (0.185, y + 0.05, z - 0.24),
                (0.17, y + 0.09, z - 0.36)]

        def skin(point, bone=bone, top=z):
            loose = smoothstep(top, top - 0.3, point.z) * 0.8
            return {bone: loose, B + "Neck": 1 - loose}

        flat_lock(shape, line, [0.06, 0.085, 0.09, 0.06], 0.026, MANE if i % 2 else mix(MANE, GOLD, 0.18), skin, Vector((0, y, z - 0.2)))
    line = [(0, -0.62, 1.69), (0.0, -0.75, 1.69), (0.015, -0.855, 1.61), (0.03, -0.9, 1.52)]
    return flat_lock(shape, line, [0.06, 0.065, 0.045], 0.022, MANE, B + "Head", Vector((0, -0.74, 1.5)))


def make_tail():
    bones = [B + "Tail1", B + "Tail2", B + "Tail3"]
    return tube(Shape(), [((0, 0.56, 1.13), 0.045, 0.045), ((0, 0.67, 1.1), 0.07, 0.065), ((0, 0.77, 1.0), 0.092, 0.08),
                          ((0, 0.83, 0.85), 0.1, 0.085), ((0, 0.855, 0.68), 0.085, 0.07), ((0, 0.85, 0.5), 0.04, 0.034),
                          ((0, 0.84, 0.4), 0.004, 0.004)], lambda p: mix(mix(MANE, GOLD, 0.25), MANE, smoothstep(1.05, 0.7, p.z)),
                          SKELETON.along(B + "Pelvis", *bones, soft=0.1), sides=9)


def foreleg(shape):
    return leg(shape, "Spine1", "UpperArm", "Forearm", "Hand")


def hindleg(shape):
    return leg(shape, "Pelvis", "Thigh", "Calf", "Foot")


def leg(shape, trunk, *bones):
    """Adds a left leg. It is strong at the top and slim at the bottom, with long hair over the hoof."""
    names = [f"{B}L {b}" for b in bones]
    top, middle, low = (SKELETON.heads[n] for n in names)
    skin = SKELETON.along(B + trunk, *names, soft=0.1)
    tube(shape, [(top + Vector((-0.01, 0, 0.1)), 0.1, 0.17), (top, 0.105, 0.16), (top.lerp(middle, 0.5), 0.085, 0.105),
                 (middle, 0.066, 0.074), (middle.lerp(low, 0.5), 0.05, 0.054), (low, 0.052, 0.056)], COAT, skin,
         sides=9, round_start=0.6)
    tube(shape, [(low + Vector((0, 0, 0.13)), 0.048, 0.05), (low + Vector((0, 0, 0.07)), 0.074, 0.08),
                 (low + Vector((0, 0, -0.01)), 0.105, 0.115), (low + Vector((0, 0, -0.07)), 0.118, 0.13),
                 (low + Vector((0, 0, -0.075)), 0.08, 0.09)],
         MANE, SKELETON.along(names[1], names[2], soft=0.08), sides=9)
    return tube(shape, [(low + Vector((0, -0.015, -0.05)), 0.085, 0.095), (low + Vector((0, -0.02, -0.14)), 0.096, 0.11)], HOOF, names[2],
                sides=9)


def make_saddle():
    """Returns a saddle on a blanket with golden edges."""
    shape, count = Shape(), 12

    def arch(y, reach, lift):
        points = []
        for i in range(count + 1):
            angle = math.radians(reach * (2 * i / count - 1))
            half_width, high, middle = 0.285 + lift, 0.285 + lift, 0.975
            points.append(Vector((math.sin(angle) * half_width, y, middle + math.cos(angle) * high)))
        return points

    def shell(ys, reach, lifts, colours):
        """Adds a layer over the back, from one side to the other."""
        outer, inner = [arch(y, reach, l) for y, l in zip(ys, lifts)], [arch(y, reach - 1, 0.0) for y in ys]
        rings = [o + i[::-1] for o, i in zip(outer, inner)]
        return loft(shape, rings, colours, TRUNK)

    shell((0.3, 0.29, 0.25, -0.25, -0.29, -0.3), 96, (0.006, 0.014, 0.016, 0.016, 0.014, 0.006), [GOLD, GOLD, SKY, GOLD, GOLD])
    shell((0.21, 0.2, 0.15, 0.05, -0.07, -0.15, -0.17), 62, (0.02, 0.075, 0.085, 0.04, 0.045, 0.095, 0.02), LEATHER)
    for s in (-1, 1):
        ribbon(shape, [(s * 0.295, -0.03, 1.06), (s * 0.325, -0.03, 0.9), (s * 0.33, -0.035, 0.74)], [0.016, 0.016, 0.016], 0.012,
               (s, 0, 0), LEATHER, B + "Spine")
        tube(shape, [((s * 0.27, -0.035, 0.71), 0.05, 0.014), ((s * 0.38, -0.035, 0.71), 0.05, 0.014)], GOLD, B + "Spine", sides=6,
             across=(0, 1, 0))
    return shape


PONY_STRANDS = [Strand([B + f"Tail{i}" for i in (1, 2, 3)], stiff=0.06, even=0.05, drag=0.08, weight=0.7, radius=0.06),
                Strand([B + "Mane1"], stiff=0.16, weight=0.3, airy=0.5), Strand([B + "Mane2"], stiff=0.16, weight=0.3, airy=0.5)]
FLANKS = [Capsule(B + "Spine", (0, 0.4, 1.0), (0, -0.3, 1.0), 0.28)]
create_pony_pose, REST = quadruped.get_pose_function(SKELETON, "Bip002", (-1, 1)), quadruped.REST

IDLE = Track({
    0.0: REST, 1.0: {"hips": (0.014, 0, -0.008), "look": (6, 0, 12), "neck": (4, 0, 4)}, 1.3: {"ears": 0}, 1.37: {"ears": 22},
    1.46: {"ears": -4}, 1.6: {"ears": 0},
    2.0: {"hips": (0, 0, -0.015), "look": (16, 0, 8), "neck": (12, 0, 2)}, 2.8: {"look": (2, 4, -10), "neck": (0, 0, -5)},
    3.1: {"foreL": (0, 0, 0), "foreLTip": 0}, 3.3: {"foreL": (0, -0.05, 0.12), "foreLTip": 34},
    3.55: {"foreL": (0, 0, 0), "foreLTip": 0}}, 4.0, REST)


def canter():
    """Returns a track of a canter for a speed of 7 metres per second."""
    length = 0.6
    step = [(0.0, -0.42, 0.0, 0), (0.2, 0.42, 0.0, 20), (0.34, 0.52, 0.16, 70), (0.56, 0.16, 0.36, 62), (0.78, -0.36, 0.3, 16),
            (0.93, -0.5, 0.06, -6)]
    keys = quadruped.steps(length, (("hindL", 0.0), ("hindR", 0.14), ("foreL", 0.4), ("foreR", 0.56)), step)
    for phase, values in {0.08: {"hips": (0, 0, -0.05), "hipsTurn": (-7, 0, 0), "spine": (4, 0, 0), "neck": (4, 0, 0), "look": (8, 0, 0)},
                           0.33: {"hips": (0, -0.02, 0.04), "hipsTurn": (0, 0, 0), "neck": (12, 0, 0)},
                           0.6: {"hips": (0, 0, -0.03), "hipsTurn": (7, 0, 0), "spine": (-1, 0, 0), "neck": (8, 0, 0), "look": (16, 0, 0)},
                           0.85: {"hips": (0, 0.02, 0.06), "hipsTurn": (0, 0, 0), "neck": (0, 0, 0)}}.items():
        keys.setdefault(phase * length, {}).update(values)
    return Track(keys, length, REST)


CANTER = canter()


def gust(strength):
    return lambda time, link: Vector((0.3 * strength * math.sin(5 * time), strength, 0.2 * strength))


def make_pony():
    glb.start()
    armature = SKELETON.to_armature("pony")
    objects = [armature, make_body().to_object("body", armature)]
    for name, seconds, track, wind in (("mount_stand", 4.0, IDLE, 2), ("mount_run", 0.6, CANTER, 12)):
        bake(armature, name, seconds, lambda t: create_pony_pose(track, t), PONY_STRANDS, FLANKS, True, gust(wind))
    glb.save(f"{FOLDER}/pony.glb", objects, look=glb.CREATURE)


def make_rider(profession, hands, holding):
    """
    Creates a file with the clips of a rider, without a model. The rider moves up and down with the saddle, or sits
    behind another rider. `hands` contains the values of the hands while riding, and `holding` those while holding the
    other rider.
    """
    glb.start()
    armature = human.SKELETON.to_armature(profession)
    astride = change(stance.REST, **hands, curl=1, footL=(0.24, -0.16, 0.3), footR=(-0.24, -0.16, 0.3), footLTurn=(-6, 0, 14),
                     footRTurn=(-6, 0, -14), kneeL=34, kneeR=-34)

    def ride(name, seconds, mount, lean, wind):
        track = Track({0.0: change(astride, spine=(2 + lean, 0, 0)), seconds / 2: {"spine": (5 + lean, 0, 0), "look": (2, 0, 0)}}, seconds,
                      astride)

        def pose_at(time):
            pose = stance.create_pose(track, time)
            position, rotation = create_pony_pose(mount, time).get_transform(B + "Spine")
            seat = position + rotation @ (Vector((0, 0.03, 1.315)) - SKELETON.heads[B + "Spine"])
            pose.set("Bip001", rotation.slerp(pose.turns["Bip001"], 0.5), seat + Vector((0, 0, 0.09)))
            return pose
        bake(armature, name, seconds, pose_at, STRANDS, CAPSULES, True, gust(wind))

    def sit_behind(time):
        pose = stance.create_pose(behind, time)
        pose.set("Bip001", pose.turns["Bip001"], (0, 0, SEAT + 0.09))
        return pose

    ride("ride_stand", 4.0, IDLE, 0, 2)
    ride("ride_run", 0.6, CANTER, 14, 16)
    behind = Track({0.0: change(astride, **holding), 2.0: {"spine": (-1, 0, 0), "look": (0, 3, 32)}}, 4.0, change(astride, **holding))
    bake(armature, "ride_behind", 4.0, sit_behind, STRANDS, CAPSULES, True, gust(4))
    glb.save(f"{FOLDER}/{profession}_pony.glb", [armature])


make_pony()
HOLDING = {"spine": (-3, 0, 0), "look": (0, 0, 24), "handL": (0.13, -0.33, 0.98), "fingersL": (-0.2, -1, -0.1), "thumbL": (0.1, 0, 1),
           "elbowL": (0.8, 0.5, -0.5), "fistL": 0.4, "spear": (-0.15, -0.39, 0.98), "aim": (0, 90), "elbowR": (-0.8, 0.5, -0.5),
           "fistR": 0.4, "carried": 1}
REINS = {"handL": (0.06, -0.34, 0.98), "fingersL": (-0.5, -1, 0), "thumbL": (0.1, 0, 1), "elbowL": (0.8, 0.6, -0.6), "fistL": 1, "fistR": 1,
         "carried": 1, "elbowR": (-0.8, 0.6, -0.6)}
# One hand holds the reins or the other rider, and the other hand holds a weapon beside the horse.
SPEAR = {"spear": (-0.42, -0.14, 1.0), "aim": (-6, 66), "fistR": 1}
BOW = {"handL": (0.3, -0.2, 0.98), "fingersL": (0.2, -1, -0.4), "thumbL": (0.2, -0.4, 1), "fistL": 1}
make_rider("dancer", change(REINS, **SPEAR), change(HOLDING, **SPEAR))
make_rider("archer", change(REINS, spear=(-0.1, -0.34, 0.98), aim=(-30, 40), **BOW), change(HOLDING, **BOW))

"""The Old Cairn, a giant monster made of stones. The light that holds them together is visible between them."""

import math
import os
import sys

sys.path.insert(0, os.path.join(os.path.dirname(__file__), ".."))

import bmesh
from mathutils import Quaternion, Vector

from kit import glb, quadruped
from kit.clips import Track, bake
from kit.palette import GOLD, LEAF, MANA, NIGHT, PARCHMENT, SKY, mix
from kit.rig import Pose, Skeleton, turn
from kit.shape import Bands, Shape, decal, oval, stroke, tube
from kit.solid import smoothstep
from kit.stonework import CAIRN

FOLDER = "Prefab/Role/boss/Cairn"
STONE, DEEP, MOSS = mix(CAIRN, NIGHT, 0.42), mix(PARCHMENT, NIGHT, 0.82), mix(LEAF, NIGHT, 0.3)
GLOW = mix(mix(MANA, SKY, 0.55), "FFFFFF", 0.4)


def side_bones(side):
    x, b = (1 if side == "L" else -1), f"Bip001 {side} "
    return {
        b + "UpperArm": ("Bip001 Spine1", (x * 0.72, 0, 1.9), (x * 0.94, 0.02, 1.4)),
        b + "Forearm": (b + "UpperArm", (x * 0.94, 0.02, 1.4), (x * 1.0, -0.04, 0.9)),
        b + "Hand": (b + "Forearm", (x * 1.0, -0.04, 0.9), (x * 1.0, -0.08, 0.45)),
        b + "Thigh": ("Bip001 Pelvis", (x * 0.27, 0, 0.98), (x * 0.31, -0.03, 0.62)),
        b + "Calf": (b + "Thigh", (x * 0.31, -0.03, 0.62), (x * 0.33, 0, 0.3)),
        b + "Foot": (b + "Calf", (x * 0.33, 0, 0.3), (x * 0.33, -0.3, 0.12)),
    }


BONES = {
    "Bip001": (None, (0, 0, 1.0), (0, 0, 1.2)),
    "Bip001 Pelvis": ("Bip001", (0, 0, 1.0), (0, 0, 1.2)),
    "Bip001 Spine": ("Bip001 Pelvis", (0, 0, 1.2), (0, 0, 1.42)),
    "Bip001 Spine1": ("Bip001 Spine", (0, 0, 1.42), (0, 0, 2.1)),
    "Bip001 Head": ("Bip001 Spine1", (0, -0.12, 2.16), (0, -0.12, 2.6)),
    "Bip001 Top": ("Bip001 Head", (0, -0.1, 2.55), (0, -0.1, 2.9)),
    **side_bones("L"),
    **side_bones("R"),
    "effect1": ("Bip001 R Hand", (-1.0, -0.1, 0.5), (-1.0, -0.1, 0.7)),
    "effect2": ("Bip001 L Hand", (1.0, -0.1, 0.5), (1.0, -0.1, 0.7)),
}
SKELETON = Skeleton(BONES, moving=tuple(b for b in BONES if b.startswith("Bip001")))


def stone(shape, middle, size, bone, seed, moss=0.45, colour=STONE):
    """Adds a stone with flat faces. Moss covers the faces at its top."""
    mesh = bmesh.new()
    bmesh.ops.create_icosphere(mesh, subdivisions=2, radius=1)
    middle, size, points = Vector(middle), Vector(size), []
    for vertex in mesh.verts:
        direction = vertex.co.normalized()
        # The shape is between a ball and a cube, with different dents for each stone.
        block = 1 / max(abs(direction.x), abs(direction.y), abs(direction.z)) ** 0.55
        dent = 1 + 0.07 * math.sin(seed * 7.1 + direction.x * 3.1 + direction.y * 4.7)
        dent += 0.06 * math.sin(seed * 3.7 + direction.z * 4.3 - direction.x * 2.2)
        points.append(middle + direction * block * dent * 0.9 * size)
    faces = [[v.index for v in face.verts] for face in mesh.faces]
    mesh.free()

    def pick(point):
        up = (point.z - middle.z) / size.z + 0.09 * math.sin(seed * 5 + point.x * 9 + point.y * 7)
        return MOSS if up > moss else mix(colour, DEEP, smoothstep(0.1, -0.9, up) * 0.8)
    return shape.add(points, faces, Bands(pick), bone)


def gem(shape, middle, size, bone, across=(1, 0, 0)):
    middle = Vector(middle)
    return tube(shape, [(middle - Vector((0, 0, size)), 0.002, 0.002), (middle, size * 0.62, size * 0.62),
                        (middle + Vector((0, 0, size)), 0.002, 0.002)], GLOW, bone, sides=6, across=across)


def make_body():
    """Returns the stones, and a separate mesh with the lights between them."""
    shape, shine = Shape(), Shape()
    stone(shape, (0, 0, 1.02), (0.36, 0.28, 0.19), "Bip001 Pelvis", 1, 2)
    stone(shape, (0, -0.01, 1.33), (0.42, 0.33, 0.15), "Bip001 Spine", 2, 2)
    stone(shape, (0, 0.02, 1.79), (0.66, 0.46, 0.34), "Bip001 Spine1", 3, 0.42)
    stone(shape, (0, -0.13, 2.31), (0.27, 0.25, 0.19), "Bip001 Head", 4, 0.6)
    stone(shape, (0.01, -0.1, 2.6), (0.18, 0.17, 0.11), "Bip001 Top", 5, 2, mix(STONE, PARCHMENT, 0.15))
    stone(shape, (-0.02, -0.1, 2.77), (0.11, 0.11, 0.075), "Bip001 Top", 6, 2)
    tree = shape.tree()
    for s, side in ((1, "L"), (-1, "R")):
        b = f"Bip001 {side} "
        stone(shape, (s * 0.78, 0.01, 1.93), (0.3, 0.28, 0.25), b + "UpperArm", 7 + s, 0.3)
        stone(shape, (s * 0.91, 0.01, 1.54), (0.16, 0.16, 0.17), b + "UpperArm", 9 + s, 2)
        stone(shape, (s * 0.98, -0.02, 1.14), (0.23, 0.22, 0.25), b + "Forearm", 12 + s, 0.75)
        stone(shape, (s * 1.0, -0.08, 0.66), (0.31, 0.3, 0.27), b + "Hand", 15 + s, 2)
        stone(shape, (s * 0.3, -0.02, 0.72), (0.2, 0.2, 0.19), b + "Thigh", 18 + s, 2)
        stone(shape, (s * 0.33, -0.07, 0.24), (0.28, 0.34, 0.24), b + "Foot", 21 + s, 0.62)
        # Eyes, brows, and the lights in the joints.
        decal(shine, tree, oval(s * 0.1, 2.3, 0.055, 0.036, 10, 10 * s), mix(GOLD, PARCHMENT, 0.3), "Bip001 Head", lift=0.012)
        stone(shape, (s * 0.105, -0.34, 2.372), (0.13, 0.07, 0.034), "Bip001 Head", 24 + s, 2, DEEP)
        gem(shine, (s * 0.93, 0, 1.35), 0.13, b + "Forearm")
        gem(shine, (s * 1.0, -0.05, 0.92), 0.12, b + "Hand")
        gem(shine, (s * 0.32, -0.02, 0.5), 0.11, b + "Calf")
    gem(shine, (0, -0.02, 1.19), 0.15, "Bip001 Spine")
    gem(shine, (0, -0.03, 2.12), 0.13, "Bip001 Head")
    # An old sign for travellers.
    for points in (((-0.17, 1.9), (0, 1.7), (0.17, 1.9)), ((-0.17, 1.74), (0, 1.54), (0.17, 1.74))):
        sign(shine, tree, points)
    return shape, shine


def sign(shape, tree, points):
    line = []
    for a, b in zip(points, points[1:]):
        line += [(a[0] + (b[0] - a[0]) * i / 3, a[1] + (b[1] - a[1]) * i / 3) for i in range(3)]
    line.append(points[-1])
    return stroke(shape, tree, line, [0.04] * len(line), GLOW, "Bip001 Spine1", lift=0.03)


REST = {"hips": (0, 0, 0), "hipsTurn": (0, 0, 0), "spine": (0, 0, 0), "chest": (0, 0, 0), "look": (0, 0, 0), "apart": 0, "footL": (0, 0, 0),
        "footR": (0, 0, 0), "footLTip": 0, "footRTip": 0, "handL": (0.98, -0.16, 0.92), "handR": (-0.98, -0.16, 0.92), "fall": 0}


def create_pose(values, time):
    """
    Returns the pose for the values of a track at a time. The positions of the hands are relative to the chest. `apart`
    is the distance between the stones.
    """
    def get(name):
        return values(name, time)

    pose, heads = Pose(SKELETON), SKELETON.heads
    apart = get("apart")
    pose.set("Bip001", turn(*get("hipsTurn")), heads["Bip001"] + get("hips"))
    for bone, name, gap in (("Spine", "spine", 0.5), ("Spine1", "chest", 1.0)):
        pose.set(f"Bip001 {bone}", turn(*get(name)))
        position, rotation = pose.get_transform(f"Bip001 {bone}")
        pose.set(f"Bip001 {bone}", turn(*get(name)), position + rotation @ Vector((0, 0, apart * gap)))
    pose.set_world("Bip001 Head", turn(*get("look")), pose.get_transform("Bip001 Head")[0] + Vector((0, 0, apart * 0.8)))
    pose.set("Bip001 Top", turn(0, apart * 90, apart * 160), pose.get_transform("Bip001 Top")[0] + Vector((0, 0, apart * 1.2)))
    position, chest = pose.get_transform("Bip001 Spine1")
    for side, s in (("L", 1), ("R", -1)):
        b = f"Bip001 {side} "
        foot = heads[b + "Foot"]
        edge = Vector((foot.x, -0.32, 0))
        tip = turn(get(f"foot{side}Tip"))
        pose.reach(b + "Thigh", b + "Calf", b + "Foot", edge + tip @ (foot - edge) + get("foot" + side), (s * 0.3, -1, 0), (0, -1, 0))
        pose.set_world(b + "Foot", tip)
        hand = position + chest @ (Vector(get("hand" + side)) - heads["Bip001 Spine1"])
        pose.reach(b + "UpperArm", b + "Forearm", b + "Hand", hand, chest @ Vector((s, 0.35, 0.25)), (0, 1, 0))
    return pose


HALF_GRAVITY = 4.9
# For each bone: the centre of its largest stone, the height of this centre once the stone lies on the ground, and how
# far the stone rolls.
HEAP = {"Pelvis": ((0, 0, 1.02), 0.2, 0.1), "Spine": ((0, -0.01, 1.33), 0.18, 0.5), "Spine1": ((0, 0.02, 1.79), 0.4, 0.25),
        "Head": ((0, -0.13, 2.31), 0.21, 1.0), "Top": ((0.01, -0.1, 2.6), 0.14, 1.3)}
for x, name in ((1, "L"), (-1, "R")):
    HEAP |= {f"{name} UpperArm": ((x * 0.78, 0.01, 1.93), 0.26, 0.35), f"{name} Forearm": ((x * 0.98, -0.02, 1.14), 0.22, 0.3),
             f"{name} Hand": ((x * 1.0, -0.08, 0.66), 0.28, 0.1),
             f"{name} Thigh": ((x * 0.3, -0.02, 0.72), 0.19, 0.25), f"{name} Foot": ((x * 0.33, -0.07, 0.24), 0.24, 0)}


def crumble(pose, time):
    """
    Changes a pose so that the stones fall into a heap. Each stone falls by itself, higher ones later, then bounces once
    and rolls a little.
    """
    transforms = {name: pose.get_transform(f"Bip001 {name}") for name in HEAP}
    for number, (name, (position, rotation)) in enumerate(transforms.items()):
        stone_centre, final_height, distance = HEAP[name]
        # The centre of the stone, relative to the bone and in the world.
        offset = Vector(stone_centre) - SKELETON.heads[f"Bip001 {name}"]
        centre = position + rotation @ offset

        fall_time = max(0.0, time - 0.26 - 0.12 * centre.z)
        drop = max(0.0, centre.z - final_height)
        height = centre.z - HALF_GRAVITY * fall_time ** 2
        if height < final_height:
            bounce_time = fall_time - math.sqrt(drop / HALF_GRAVITY)
            speed = 1.1 * min(1.0, drop)
            height = final_height + max(0.0, speed * bounce_time - HALF_GRAVITY * bounce_time ** 2)

        # The stone rolls away from the middle. If it is in the middle, its number decides the direction.
        out = Vector((centre.x, centre.y + 0.15 * math.sin(number * 2.4), 0))
        out = out.normalized() if out.length > 0.05 else Vector((math.sin(number * 2.1), math.cos(number * 2.1), 0))
        rolled = smoothstep(0, 0.8, fall_time) * min(1.0, drop * 1.5)
        new_centre = Vector((centre.x, centre.y, height)) + out * rolled * distance
        roll = Quaternion(Vector((out.y, -out.x, 0.25)).normalized(), -rolled * (0.7 + 0.3 * (number % 4))) @ rotation
        pose.set_world(f"Bip001 {name}", roll, new_centre - roll @ offset)
    return pose


def main():
    glb.start()
    armature = SKELETON.to_armature("cairn")
    body, shine = make_body()
    objects = [armature, body.to_object("body", armature, crease=4), shine.to_object("shine", armature, crease=4)]

    def clip(name, seconds, keys, loop=False):
        track = Track(keys, seconds if loop else None, REST)
        bake(armature, name, seconds, lambda t: create_pose(track, t), loop=loop)

    clip("stand", 4.0, {0.0: REST, 1.0: {"apart": 0.02, "look": (3, 0, 10)},
                        2.0: {"apart": 0.05, "hips": (0, 0, -0.02), "handL": (1.02, -0.18, 0.98), "handR": (-1.02, -0.18, 0.98),
                              "look": (0, 0, 6)},
                        3.0: {"apart": 0.025, "look": (4, 0, -10)}}, True)
    # A heavy walk for a speed of 1.6 metres per second.
    keys = quadruped.steps(1.0, (("footL", 0.0), ("footR", 0.5)),
                           [(0.0, -0.36, 0, -8), (0.08, -0.27, 0, 0), (0.5, 0.4, 0, 16), (0.62, 0.44, 0.1, 34), (0.8, 0.0, 0.2, 10),
                            (0.94, -0.38, 0.07, -10)])
    for phase, values in {
        0.08: {"hips": (0.07, 0, -0.1), "hipsTurn": (5, 5, 6), "chest": (6, -3, -10), "apart": 0.0},
        0.3: {"hips": (0.05, 0, -0.03), "apart": 0.03}, 0.58: {"hips": (-0.07, 0, -0.1), "hipsTurn": (5, -5, -6), "chest": (6, 3, 10),
                                                               "apart": 0.0},
        0.8: {"hips": (-0.05, 0, -0.03), "apart": 0.03},
        0.05: {"handL": (0.98, 0.2, 1.0), "handR": (-0.94, -0.52, 1.12)}, 0.55: {"handL": (0.94, -0.52, 1.12), "handR": (-0.98, 0.2, 1.0)},
    }.items():
        keys.setdefault(phase, {}).update(values)
    clip("run", 1.0, keys, True)
    # Raises both fists behind the head and hits the ground with them.
    clip("attack", 2.7, {
        0.0: REST,
        1.0: {"hips": (0, 0.1, 0.0), "hipsTurn": (-8, 0, 0), "spine": (-8, 0, 0), "chest": (-14, 0, 0), "look": (-12, 0, 0),
              "handL": (0.5, -0.42, 2.66), "handR": (-0.5, -0.42, 2.66), "apart": 0.06, "footL": (0, -0.06, 0), "footR": (0, 0.08, 0)},
        1.68: {"hips": (0, 0.13, 0.02), "handL": (0.48, -0.3, 2.74), "handR": (-0.48, -0.3, 2.74), "apart": 0.08},
        1.9: {"hips": (0, -0.22, -0.3), "hipsTurn": (18, 0, 0), "spine": (16, 0, 0), "chest": (20, 0, 0), "look": (22, 0, 0),
              "handL": (0.34, -0.9, 1.02), "handR": (-0.34, -0.9, 1.02), "apart": -0.02, "footRTip": 14},
        2.0: {"hips": (0, -0.22, -0.24), "apart": 0.05}, 2.15: {"hips": (0, -0.2, -0.27), "apart": 0.0, "handL": (0.36, -0.88, 1.04),
                                                                "handR": (-0.36, -0.88, 1.04), "look": (12, 0, 0)},
        2.7: REST})
    # Swings one fist from far back along the ground. The effect of this attack runs ahead in a line.
    clip("attack2", 2.7, {
        0.0: REST,
        1.0: {"hips": (0, 0.08, -0.12), "hipsTurn": (4, 0, -14), "chest": (4, 0, -30), "look": (0, 0, 20), "handR": (-1.0, 0.62, 1.15),
              "handL": (0.8, -0.55, 1.3), "apart": 0.06, "footL": (0, -0.12, 0), "footR": (0, 0.1, 0)},
        1.68: {"hips": (0, 0.1, -0.14), "handR": (-1.02, 0.68, 1.2), "apart": 0.08},
        1.9: {"hips": (0, -0.24, -0.3), "hipsTurn": (18, 0, 12), "spine": (12, 0, 0), "chest": (16, 0, 26), "look": (16, 0, -10),
              "handR": (-0.4, -0.98, 0.98), "handL": (0.95, 0.1, 1.1), "apart": -0.02},
        2.2: {"hips": (0, -0.2, -0.24), "handR": (-0.36, -0.95, 1.1), "apart": 0.02}, 2.7: REST})
    # Lets the stones drift apart, and then pulls all of them together at once.
    clip("attack3", 2.7, {
        0.0: REST,
        1.25: {"hips": (0, 0.03, 0.08), "chest": (-10, 0, 0), "look": (-14, 0, 0), "apart": 0.15, "handL": (1.2, -0.2, 1.7),
               "handR": (-1.2, -0.2, 1.7)},
        1.76: {"apart": 0.18, "hips": (0, 0.03, 0.1)},
        1.9: {"hips": (0, -0.04, -0.24), "hipsTurn": (8, 0, 0), "chest": (12, 0, 0), "look": (14, 0, 0), "apart": -0.03,
              "handL": (0.62, -0.62, 1.25), "handR": (-0.62, -0.62, 1.25)},
        2.2: {"hips": (0, -0.04, -0.2), "apart": 0.01}, 2.7: REST})
    clip("hit", 0.5, {0.0: REST, 0.09: {"hips": (0.04, 0.12, -0.03), "hipsTurn": (-5, 0, 8), "chest": (-10, 0, 12), "look": (-10, 6, 16),
                                        "apart": 0.13}, 0.22: {"apart": -0.01, "hips": (0.02, 0.1, -0.08)},
                      0.5: REST})
    reel = Track({0.0: REST, 0.18: {"hips": (0, 0.1, 0.0), "chest": (-12, 0, 8), "look": (-24, 0, 0), "apart": 0.1},
                  0.4: {"apart": 0.03, "chest": (8, 0, 0), "look": (20, 0, 0), "hips": (0, 0.04, -0.05)}},
                 None, REST)
    bake(armature, "die", 1.8, lambda t: crumble(create_pose(reel, t), t), stays=True)
    bake(armature, "appear", 1.8, lambda t: crumble(create_pose(reel, 1.8 - t), 1.8 - t))
    bake(armature, "lie", 1.0, lambda t: crumble(create_pose(reel, 1.8), 1.8), stays=True)
    glb.save(f"{FOLDER}/cairn.glb", objects, look=glb.CREATURE,
             looks={"body": f"{FOLDER}/stones.mat", "shine": "Prefab/Effect/Shapes/bright.mat"})


main()

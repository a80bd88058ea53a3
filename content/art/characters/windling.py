"""The windling, a monster. It is a kite that lost its line long ago and became wild."""

import math
import os
import sys

sys.path.insert(0, os.path.join(os.path.dirname(__file__), ".."))

from mathutils import Vector

from kit import glb
from kit.clips import Strand, Track, bake
from kit.palette import DANGER, GOLD, INK, NIGHT, PARCHMENT, SKY, TERRACOTTA, mix
from kit.rig import Pose, Skeleton, turn
from kit.shape import Shape, build_both_sides, decal, oval, ribbon, stroke, tube

FOLDER = "Prefab/Role/monster/Windling"
HIGH = 1.72  # the height at which the windling flies
CROSS = 0.12  # the height of the point where the poles of the kite cross, relative to this
SAIL, PALE, WOOD = mix(DANGER, TERRACOTTA, 0.35), mix(PARCHMENT, GOLD, 0.1), mix(TERRACOTTA, INK, 0.5)
TAIL = [f"Bip001 Tail{i}" for i in range(1, 7)]


def side_bones(side):
    x, b = (1 if side == "L" else -1), f"Bip001 {side} "
    return {
        b + "Hand": ("Bip001 Spine", (x * 0.2, 0.0, HIGH + 0.12), (x * 0.56, 0.03, HIGH + 0.12)),
        b + "Tassel": (b + "Hand", (x * 0.56, 0.03, HIGH + 0.12), (x * 0.58, 0.1, HIGH - 0.12)),
    }


SKELETON = Skeleton({
    "Bip001": (None, (0, 0, HIGH), (0, 0, HIGH + 0.1)),
    "Bip001 Spine": ("Bip001", (0, 0, HIGH), (0, 0, HIGH + 0.12)),
    "Bip001 Head": ("Bip001 Spine", (0, 0, HIGH + 0.12), (0, 0, HIGH + 0.5)),
    "effect1": ("Bip001 Head", (0, -0.2, HIGH + 0.12), (0, -0.2, HIGH + 0.2)),
    **side_bones("L"),
    **side_bones("R"),
    **{bone: (TAIL[i - 1] if i else "Bip001 Spine", (0, 0.02 + 0.05 * i, HIGH - 0.52 - 0.17 * i),
              (0, 0.07 + 0.05 * i, HIGH - 0.69 - 0.17 * i)) for i, bone in enumerate(TAIL)},
})


def make_body():
    """Returns the kite, with a face on its front. The wind curves the sail forwards."""
    shape, columns, rows = Shape(), 10, 10
    top, low, wide = 0.5, -0.52, 0.56

    def at(u, v, lift=0.0):
        """
        Returns a point of the sail. `u` is the position from one side to the other, and `v` from the bottom to the top,
        both from -1 to 1.
        """
        z = top * v if v > 0 else -low * v
        # The sail is widest where its two poles cross, and narrower above and below.
        share = (top - z) / (top - CROSS) if z > CROSS else (z - low) / (CROSS - low)
        belly = (1 - u * u) * (1 - v * v)
        return Vector((u * wide * share, 0.06 * u * u * share - 0.16 * belly - lift, HIGH + z))

    def skin(point):
        side = min(1.0, max(0.0, (abs(point.x) - 0.14) / 0.3))
        up = min(1.0, max(0.0, (point.z - HIGH - 0.05) / 0.3)) * (1 - side)
        return {f"Bip001 {'L' if point.x > 0 else 'R'} Hand": side, "Bip001 Head": up, "Bip001 Spine": 1 - side - up}

    # Two grids of points, for the front and the back of the cloth.
    points, faces, colours = [], [], []
    for lift in (0.012, -0.012):
        for j in range(rows + 1):
            for i in range(columns + 1):
                points.append(at(2 * i / columns - 1, 0.985 * (2 * j / rows - 1), lift))
    width = columns + 1
    back = (rows + 1) * width  # the difference between the indices of a point on the back and on the front
    for j in range(rows):
        for i in range(columns):
            a = j * width + i
            b, c, d = a + 1, a + width + 1, a + width
            middle = (points[a] + points[c]) / 2
            # The four quarters of the kite have two colours in turn.
            front = SAIL if (middle.x > 0) == (middle.z > HIGH + CROSS) else PALE
            faces += [[a, b, c, d], [a + back, d + back, c + back, b + back]]
            colours += [front, mix(front, NIGHT, 0.25)]
    # A golden edge connects both grids: along the bottom, up on one side, along the top, and down on the other side.
    edge = [*range(columns), *(width * (j + 1) - 1 for j in range(rows)), *(rows * width + i for i in range(columns, 0, -1)),
            *(width * j for j in range(rows, 0, -1))]
    for a, b in zip(edge, edge[1:] + edge[:1]):
        faces.append([a, a + back, b + back, b])
        colours.append(GOLD)
    shape.add(points, faces, colours, skin)
    tree = shape.tree()
    for s in (-1, 1):
        decal(shape, tree, oval(s * 0.135, HIGH + 0.13, 0.062, 0.075, 14, 14 * s), mix(PARCHMENT, GOLD, 0.55), "Bip001 Spine", lift=0.008)
        decal(shape, tree, oval(s * 0.12, HIGH + 0.12, 0.03, 0.048, 12), INK, "Bip001 Spine", lift=0.015)
        stroke(shape, tree, [(s * 0.05, HIGH + 0.175), (s * 0.13, HIGH + 0.215), (s * 0.215, HIGH + 0.235)], [0.014, 0.02, 0.008], INK,
               "Bip001 Spine", lift=0.02)
    stroke(shape, tree, [(-0.15, HIGH - 0.05), (-0.1, HIGH - 0.1), (-0.05, HIGH - 0.075), (0, HIGH - 0.115), (0.05, HIGH - 0.075),
                         (0.1, HIGH - 0.1), (0.15, HIGH - 0.05)],
           [0.004, 0.013, 0.013, 0.014, 0.013, 0.013, 0.004], INK, "Bip001 Spine", lift=0.01)
    # The vertical pole behind the sail.
    tube(shape, [((0, 0.02, HIGH - 0.53), 0.015, 0.015), ((0, -0.07, HIGH - 0.2), 0.016, 0.016), ((0, -0.1, HIGH + 0.12), 0.016, 0.016),
                 ((0, 0.02, HIGH + 0.53), 0.015, 0.015)], WOOD,
         lambda p: {"Bip001 Spine": 1.0}, sides=6, round_start=1, round_end=1)
    return shape.join(build_both_sides(tassel)).join(make_tail())


def tassel(shape):
    bone = "Bip001 L Tassel"
    top = SKELETON.heads[bone]
    tube(shape, [(top + Vector((0, 0, 0.012)), 0.024, 0.024), (top + Vector((0, 0, -0.02)), 0.024, 0.024)], GOLD, bone, sides=7,
         round_start=0.8, round_end=0.4)
    return tube(shape, [(top + Vector((0, 0.01, -0.03)), 0.016, 0.016), (top + Vector((0.012, 0.05, -0.14)), 0.042, 0.042),
                        (top + Vector((0.02, 0.07, -0.24)), 0.028, 0.028)], SKY, bone, sides=7, round_end=0.2)


def make_tail():
    """Returns a long cord with a bow at the end of each bone."""
    shape = Shape()
    skin = SKELETON.along("Bip001 Spine", *TAIL, soft=0.08)
    line = [SKELETON.heads[TAIL[0]], *(SKELETON.tails[b] for b in TAIL)]
    tube(shape, [(p, 0.011, 0.011) for p in line], PARCHMENT, skin, sides=5)
    for i, bone in enumerate(TAIL):
        knot, size = SKELETON.tails[bone], 0.15 - 0.013 * i
        for s in (-1, 1):
            wing = [knot + Vector((s * 0.008, 0, 0)), knot + Vector((s * size * 0.5, 0, 0.012)), knot + Vector((s * size, 0, 0.02))]
            ribbon(shape, wing, [0.014, size * 0.3, size * 0.42], 0.012, (0, -1, 0.3), (SKY, GOLD, SAIL)[i % 3], bone)
    return shape


REST = {"hips": (0, 0, 0), "hipsTurn": (-8, 0, 0), "bend": 0, "cup": 0}
STRANDS = [Strand(TAIL, stiff=0.004, even=0.05, drag=0.05, weight=0.7, airy=0.9, radius=0.02),
           *(Strand([f"Bip001 {s} Tassel"], stiff=0.05, drag=0.06, weight=0.8, airy=0.8) for s in "LR")]


def create_pose(values, time):
    """
    Returns the pose for the values of a track at a time. `bend` tilts the upper part of the sail, and `cup` folds its
    sides forwards.
    """
    def get(name):
        return values(name, time)

    pose = Pose(SKELETON)
    pose.set("Bip001", turn(*get("hipsTurn")), SKELETON.heads["Bip001"] + get("hips"))
    pose.set("Bip001 Head", turn(get("bend")))
    for side, s in (("L", 1), ("R", -1)):
        pose.set(f"Bip001 {side} Hand", turn(0, 0, -s * get("cup")))
    return pose


def main():
    glb.start()
    armature = SKELETON.to_armature("windling")
    objects = [armature, make_body().to_object("body", armature)]

    def clip(name, seconds, keys, loop=False, gale=(0.6, 3.0, 0.8)):
        track = Track(keys, seconds if loop else None, REST)

        def wind(time, link):
            t = 2 * math.pi * time / (seconds if loop else 2.4)
            return Vector(gale) + Vector((3 * math.sin(2 * t - link), 1.2 * math.sin(3 * t - 0.8 * link), math.sin(t)))
        bake(armature, name, seconds, lambda t: create_pose(track, t), STRANDS, (), loop, wind, name == "die")

    clip("stand", 2.4, {0.0: REST, 0.6: {"hips": (0.05, 0.02, 0.07), "hipsTurn": (-14, 6, 8), "cup": 10, "bend": 4},
                        1.2: {"hips": (0, 0, 0.02), "hipsTurn": (-6, 0, 0), "cup": -4},
                        1.8: {"hips": (-0.05, 0.02, 0.08), "hipsTurn": (-14, -6, -8), "cup": 10, "bend": 5}}, True)
    clip("run", 0.8, {0.0: {"hips": (0, 0, 0), "hipsTurn": (34, 5, 0), "cup": -12, "bend": -6},
                      0.4: {"hips": (0, 0, 0.05), "hipsTurn": (40, -5, 0), "cup": 8, "bend": 2}}, True, (0, 11, 1))
    # It rises in the wind, then hits downwards and turns once around its own axis.
    clip("attack", 1.0, {
        0.0: REST, 0.3: {"hips": (0, 0.22, 0.3), "hipsTurn": (-48, 0, -30), "cup": -26, "bend": -16},
        0.44: {"hips": (0, -0.42, -0.25), "hipsTurn": (52, 0, 180), "cup": 40, "bend": 20},
        0.54: {"hips": (0, -0.62, -0.4), "hipsTurn": (30, 0, 330), "cup": 30, "bend": 14},
        0.66: {"hips": (0, -0.5, -0.3), "hipsTurn": (-20, 0, 372), "cup": -10, "bend": 0},
        1.0: {**REST, "hipsTurn": (-8, 0, 360)}})
    clip("hit", 0.5, {0.0: REST, 0.09: {"hips": (0.05, 0.3, 0.02), "hipsTurn": (-52, 22, 24), "cup": 48, "bend": 26},
                      0.24: {"hips": (0.02, 0.2, -0.06), "hipsTurn": (10, -12, -10), "cup": -16, "bend": -8}, 0.5: REST})
    # The wind stops: it floats down like a leaf and lies flat on the ground.
    clip("die", 1.6, {
        0.0: REST, 0.12: {"hips": (0, 0.16, 0.06), "hipsTurn": (-50, 0, 10), "cup": 40, "bend": 20},
        0.5: {"hips": (0.3, 0.1, -0.4), "hipsTurn": (-70, 26, 20), "cup": 10, "bend": 0},
        0.85: {"hips": (-0.22, 0.12, -1.05), "hipsTurn": (-78, -24, 6), "cup": -8},
        1.15: {"hips": (0.04, 0.1, -1.58), "hipsTurn": (-88, 8, 14), "cup": 4},
        1.3: {"hips": (0, 0.1, -1.62), "hipsTurn": (-90, 0, 12), "cup": 0, "bend": 0}, 1.6: {"cup": -2}}, gale=(0, 0.5, 0))
    glb.save(f"{FOLDER}/windling.glb", objects, look=glb.CREATURE)


main()

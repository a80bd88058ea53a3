"""
The skeleton that all people share, which is 1.7 m tall, and the parts of the body that are the same for all of them.
"""

import math

from mathutils import Matrix, Vector

from .palette import GOLD, INK, PARCHMENT, TERRACOTTA, mix
from .rig import Skeleton
from .shape import Shape, decal, flat_lock, loft, oval, ring, stroke, tube

SKIN = mix(PARCHMENT, TERRACOTTA, 0.32)
BLUSH = mix(SKIN, TERRACOTTA, 0.42)

# The left hand in the rest pose: the direction of its fingers, the side of its thumb, and the palm.
FINGERS, THUMB = Vector((0.7071, 0, -0.7071)), Vector((0, -1, 0))
PALM = FINGERS.cross(THUMB)
WRIST = Vector((0.418, 0.01, 0.907))
GRIP = WRIST + FINGERS * 0.088 + PALM * 0.034


def side_bones(side):
    x = 1 if side == "L" else -1

    def at(px, py, pz):
        return x * px, py, pz

    def hand(fingers, thumb, palm):
        """Returns a point at these distances from the wrist, in the three directions of the hand."""
        point = WRIST + FINGERS * fingers + THUMB * thumb + PALM * palm
        return x * point.x, point.y, point.z

    b = f"Bip001 {side} "
    grip = Vector((x * GRIP.x, GRIP.y, GRIP.z))
    return {
        b + "Clavicle": ("Bip001 Spine1", at(0.03, 0.01, 1.2), at(0.13, 0.01, 1.195)),
        b + "UpperArm": (b + "Clavicle", at(0.13, 0.01, 1.195), at(0.277, 0.01, 1.048)),
        b + "Forearm": (b + "UpperArm", at(0.277, 0.01, 1.048), at(0.418, 0.01, 0.907)),
        b + "Hand": (b + "Forearm", at(0.418, 0.01, 0.907), hand(0.08, 0, 0)),
        b + "Finger0": (b + "Hand", hand(0.025, 0.03, 0.008), hand(0.075, 0.07, 0.02)),
        b + "Finger1": (b + "Hand", hand(0.08, 0, 0), hand(0.125, 0, 0)),
        b + "Finger11": (b + "Finger1", hand(0.125, 0, 0), hand(0.17, 0, 0)),
        "effect2" if side == "L" else "effect1": (b + "Hand", grip, grip + THUMB * 0.1),
        b + "Thigh": ("Bip001 Pelvis", at(0.082, 0, 0.8), at(0.094, -0.008, 0.45)),
        b + "Calf": (b + "Thigh", at(0.094, -0.008, 0.45), at(0.1, 0.015, 0.1)),
        b + "Foot": (b + "Calf", at(0.1, 0.015, 0.1), at(0.108, -0.1, 0.03)),
        b + "Toe0": (b + "Foot", at(0.108, -0.1, 0.03), at(0.112, -0.18, 0.03)),
        b + "Hair": ("Bip001 Head", at(0.15, -0.085, 1.47), at(0.165, -0.09, 1.3)),
        b + "Sash1": ("Bip001 Pelvis", at(0.045, 0.095, 0.935), at(0.065, 0.155, 0.82)),
        b + "Sash2": (b + "Sash1", at(0.065, 0.155, 0.82), at(0.08, 0.19, 0.69)),
        b + "Sash3": (b + "Sash2", at(0.08, 0.19, 0.69), at(0.092, 0.21, 0.56)),
        b + "Sash4": (b + "Sash3", at(0.092, 0.21, 0.56), at(0.1, 0.22, 0.43)),
    }


RIGHT_GRIP = Vector((-GRIP.x, GRIP.y, GRIP.z))
STRING = GRIP - FINGERS * 0.15  # the middle of a bow's string while nobody draws it

SKELETON = Skeleton({
    "Bip001": (None, (0, 0, 0.84), (0, 0, 0.92)),
    "Bip001 Pelvis": ("Bip001", (0, 0, 0.84), (0, 0, 0.93)),
    "Bip001 Spine": ("Bip001 Pelvis", (0, 0, 0.93), (0, 0.005, 1.07)),
    "Bip001 Spine1": ("Bip001 Spine", (0, 0.005, 1.07), (0, 0.01, 1.24)),
    "Bip001 Neck": ("Bip001 Spine1", (0, 0.01, 1.24), (0, 0, 1.32)),
    "Bip001 Head": ("Bip001 Neck", (0, 0, 1.32), (0, 0, 1.68)),
    "Bip001 Lids": ("Bip001 Head", (0, 0, 1.45), (0, 0, 1.5)),
    "Bip001 Ponytail1": ("Bip001 Head", (0, 0.14, 1.62), (0, 0.235, 1.635)),
    "Bip001 Ponytail11": ("Bip001 Ponytail1", (0, 0.235, 1.635), (0, 0.32, 1.55)),
    "Bip001 Ponytail12": ("Bip001 Ponytail11", (0, 0.32, 1.55), (0, 0.35, 1.41)),
    "Bip001 Ponytail13": ("Bip001 Ponytail12", (0, 0.35, 1.41), (0, 0.35, 1.24)),
    **side_bones("L"),
    **side_bones("R"),
    "Bip001 Prop1": ("Bip001 R Hand", RIGHT_GRIP, RIGHT_GRIP + THUMB * 0.12),
    "Bip001 Prop2": ("Bip001 L Hand", GRIP, GRIP + THUMB * 0.12),
    "Bip001 String": ("Bip001 Prop2", STRING, STRING + THUMB * 0.08),
    "Bip001 Banner1": ("Bip001 Prop1", RIGHT_GRIP + Vector((0, -0.78, 0)), RIGHT_GRIP + Vector((0, -0.78, 0.18))),
    "Bip001 Banner2": ("Bip001 Banner1", RIGHT_GRIP + Vector((0, -0.78, 0.18)), RIGHT_GRIP + Vector((0, -0.78, 0.36))),
    "Bip001 Banner3": ("Bip001 Banner2", RIGHT_GRIP + Vector((0, -0.78, 0.36)), RIGHT_GRIP + Vector((0, -0.78, 0.54))),
}, moving=("Bip001", "Bip001 Lids", "Bip001 Prop1", "Bip001 String"))


def hand(shape, skin=SKIN):
    """Adds the left hand. Its four fingers close together, and only the thumb moves by itself."""
    def at(fingers, thumb, palm=0.0):
        """Returns a point at these distances from the wrist, in the three directions of the hand."""
        return WRIST + FINGERS * fingers + THUMB * thumb * 1.08 + PALM * palm

    arm = SKELETON.along("Bip001 L Forearm", "Bip001 L Hand", soft=0.03)
    fingers = SKELETON.along("Bip001 L Hand", "Bip001 L Finger1", "Bip001 L Finger11", soft=0.02)
    tube(shape, [(at(-0.03, 0), 0.03, 0.026), (at(0.012, 0.001), 0.038, 0.027), (at(0.05, 0.002), 0.054, 0.029),
                 (at(0.084, 0), 0.054, 0.025)],
         skin, arm, sides=8, across=THUMB, square=2.6, round_end=0.35)
    for offset, length in ((0.036, 0.155), (0.012, 0.17), (-0.012, 0.162), (-0.035, 0.142)):
        tube(shape, [(at(0.07, offset), 0.0135, 0.016), (at(0.122, offset * 1.04), 0.0145, 0.016),
                     (at(length, offset * 1.02), 0.0125, 0.0135)],
             skin, fingers, sides=6, across=THUMB, round_end=0.9)
    tube(shape, [(at(0.018, 0.026, 0.006), 0.018, 0.018), (at(0.05, 0.056, 0.014), 0.0175, 0.0175),
                 (at(0.082, 0.075, 0.022), 0.014, 0.014)],
         skin, "Bip001 L Finger0", sides=6, across=PALM, round_end=0.9)
    return shape


# The shape of the head from chin to crown: height, half width, front, back.
FACE = [(1.312, 0.052, -0.098, -0.005), (1.335, 0.098, -0.138, 0.05), (1.38, 0.14, -0.16, 0.1), (1.435, 0.162, -0.168, 0.138),
        (1.495, 0.168, -0.168, 0.157), (1.555, 0.16, -0.157, 0.157), (1.61, 0.136, -0.13, 0.135), (1.65, 0.094, -0.088, 0.095)]
CROWN, MIDDLE = Vector((0, 0, 1.672)), Vector((0, 0.005, 1.5))
# Metres by which open eyelids are moved into the head, where they are hidden. Blinking moves them to the front.
LIDS_INSIDE = 0.035


def head(shape, skin=SKIN):
    """Adds the head and the neck, without hair and face."""
    rings = [[Vector((0, -0.045, 1.3))]]
    for z, width, front, back in FACE:
        rings.append(ring(Vector((0, (front + back) / 2, z)), Vector((1, 0, 0)), Vector((0, 1, 0)), width, (back - front) / 2, 18, 2.15))
    loft(shape, rings + [[CROWN]], skin, "Bip001 Head")
    neck = SKELETON.along("Bip001 Spine1", "Bip001 Neck", "Bip001 Head", soft=0.05)
    return tube(shape, [((0, 0.012, 1.2), 0.05, 0.05), ((0, 0.008, 1.27), 0.042, 0.042), ((0, 0, 1.34), 0.044, 0.044)], skin, neck,
                sides=10)


def face(shape, brow=INK, skin=SKIN, rosy=True):
    """Adds eyes, eyelids, brows, mouth, nose and cheeks to a head."""
    tree = shape.tree()
    bone = "Bip001 Head"
    for s in (-1, 1):
        if rosy:
            decal(shape, tree, oval(s * 0.108, 1.395, 0.027, 0.017), BLUSH, bone, lift=0.002)
        decal(shape, tree, oval(s * 0.07, 1.451, 0.0245, 0.038, 14, -4 * s), INK, bone, lift=0.003)
        decal(shape, tree, oval(s * 0.07 - 0.007, 1.468, 0.0085, 0.011, 8), PARCHMENT, bone, lift=0.0055)
        stroke(shape, tree, [(s * 0.045, 1.481), (s * 0.066, 1.493), (s * 0.088, 1.487), (s * 0.109, 1.471)],
               [0.0035, 0.006, 0.006, 0.002], INK, bone, lift=0.0045)
        lid = Shape()
        decal(lid, tree, oval(s * 0.07, 1.451, 0.029, 0.043, 12, -4 * s), skin, "Bip001 Lids", lift=0.007)
        stroke(lid, tree, [(s * 0.04, 1.442), (s * 0.056, 1.43), (s * 0.074, 1.427), (s * 0.092, 1.433), (s * 0.106, 1.446)],
               [0.003, 0.006, 0.007, 0.006, 0.002],
               INK, "Bip001 Lids", lift=0.009)
        shape.join(lid.moved(Matrix.Translation((0, LIDS_INSIDE, 0))))
        stroke(shape, tree, [(s * 0.044, 1.524), (s * 0.07, 1.536), (s * 0.1, 1.528)], [0.0065, 0.007, 0.003], brow, bone)
    stroke(shape, tree, [(-0.026, 1.366), (-0.012, 1.3595), (0.004, 1.358), (0.018, 1.362), (0.03, 1.37)],
           [0.002, 0.0045, 0.005, 0.0045, 0.002], mix(TERRACOTTA, INK, 0.45), bone)
    nose = [Vector((0, -0.163, 1.43)), Vector((0.013, -0.162, 1.402)), Vector((-0.013, -0.162, 1.402)), Vector((0, -0.185, 1.408)),
            Vector((0, -0.16, 1.396))]
    shape.add(nose, [[0, 3, 1], [0, 2, 3], [1, 3, 4], [3, 2, 4], [0, 1, 4, 2]], mix(skin, TERRACOTTA, 0.12), bone)
    return shape


def ear(shape, skin=SKIN, ring_colour=GOLD):
    """Adds the left ear with a golden earring."""
    tube(shape, [((0.158, -0.004, 1.405), 0.012, 0.01), ((0.176, 0.004, 1.43), 0.024, 0.013), ((0.182, 0.012, 1.462), 0.022, 0.012)],
         skin, "Bip001 Head", sides=7, across=(0, 1, 0), round_start=0.6, round_end=0.6)
    return tube(shape, [((0.174, 0, 1.397), 0.006, 0.006), ((0.176, 0, 1.372), 0.0125, 0.0125)], ring_colour, "Bip001 Head", sides=6,
                round_start=0.6, round_end=0.8)


def on_head(tree, around, down, lift):
    """
    Returns a point at a distance from the head's surface. Its position is given in degrees around the head (0 in front,
    positive to the character's left) and down from the crown.
    """
    around, down = math.radians(around), math.radians(down)
    direction = Vector((math.sin(down) * math.sin(around), -math.sin(down) * math.cos(around), math.cos(down)))
    return tree.ray_cast(MIDDLE + direction, -direction)[0] + direction * lift


def hair_cap(shape, tree, colour, line, thick=0.024, sides=26, rows=6):
    """
    Adds hair that lies close to the head. `line` is a function that returns for an angle around the head how far down
    the hair reaches, in degrees.
    """
    rings = [[on_head(tree, 0, 0, thick * 1.1)]]
    for row in range(1, rows + 2):
        # The last ring is inside the head, so that the edge of the hair looks thick.
        lift = -0.012 if row > rows else thick * (1 - 0.35 * (row / rows) ** 4)
        angles = [360 * i / sides for i in range(sides)]
        rings.append([on_head(tree, a, line(min(a, 360 - a)) * min(row, rows) / rows, lift) for a in angles])
    return loft(shape, rings, colour, "Bip001 Head")


def lock(shape, line, widths, thickness, colour, skin="Bip001 Head", sides=6):
    """Adds a flat lock of hair that lies on the head and ends in a point."""
    return flat_lock(shape, line, widths, thickness, colour, skin, MIDDLE, sides, lambda p: p - MIDDLE)

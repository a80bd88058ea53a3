"""Clothes for the skeleton that all people share. Each character chooses its own colours."""

from mathutils import Vector

from . import human
from .human import SKELETON
from .palette import GOLD, INK, mix
from .shape import Bands, Shape, build_both_sides, loft, ribbon, ring, tube
from .solid import smoothstep


def rings(rows, sides=16, square=2.2):
    """
    Returns horizontal rings around the body. A row contains the height, the centre's y, half the width and half the
    depth.
    """
    return [ring(Vector((0, middle, z)), Vector((1, 0, 0)), Vector((0, 1, 0)), width, depth, sides, square) for z, middle, width,
            depth in rows]


def hem(point):
    """
    Returns the bone weights for the lower part of the tunic. It hangs from the hips, and the thighs move it a little.
    """
    low = smoothstep(0.93, 0.79, point.z) * 0.62
    left = smoothstep(-0.08, 0.08, point.x)
    return {"Bip001 Pelvis": 1 - low, "Bip001 L Thigh": low * left, "Bip001 R Thigh": low * (1 - left)}


def over_shoulders(point):
    """Returns the bone weights for a cape or a collar. It moves with the chest, and at the sides also with the upper arms."""
    side = smoothstep(0.1, 0.21, abs(point.x)) * 0.65
    return {"Bip001 Spine1": 1 - side, f"Bip001 {'L' if point.x > 0 else 'R'} UpperArm": side}


def shield(rows, tip, colours, sides):
    """
    Returns a round shield on the left forearm. A row contains the distance from the middle of the arm and the radius, and
    `tip` is the distance of the shield's tip.
    """
    elbow, wrist = SKELETON.heads["Bip001 L Forearm"], SKELETON.heads["Bip001 L Hand"]
    direction = (wrist - elbow).normalized()
    out = Vector((-direction.z, 0, direction.x)) * (1 if direction.z < 0 else -1)
    middle = elbow.lerp(wrist, 0.6)
    rings = [ring(middle + out * distance, direction, Vector((0, 1, 0)), radius, radius, sides) for distance, radius in rows]
    return loft(Shape(), rings + [[middle + out * tip]], colours, "Bip001 L Forearm")


def tunic(shape, cloth, trim):
    trunk = SKELETON.along("Bip001 Pelvis", "Bip001 Spine", "Bip001 Spine1", soft=0.08)
    loft(shape, rings([(0.9, 0, 0.1, 0.08), (0.97, 0, 0.094, 0.074), (1.03, -0.002, 0.1, 0.078), (1.11, -0.004, 0.118, 0.088),
                       (1.17, 0.004, 0.128, 0.084), (1.215, 0.01, 0.112, 0.07), (1.245, 0.012, 0.06, 0.055)]), cloth, trunk)
    return loft(shape, rings([(0.95, 0, 0.098, 0.08), (0.9, 0, 0.128, 0.108), (0.84, 0, 0.158, 0.138), (0.8, 0, 0.174, 0.156),
                              (0.775, 0, 0.18, 0.162),
                              (0.78, 0, 0.168, 0.15), (0.86, 0, 0.13, 0.11)]), [cloth, cloth, cloth, trim, trim, mix(cloth, INK, 0.5)], hem)


def scarf(shape, colour, clasp=GOLD):
    """Adds a thick scarf around the neck. A clasp holds its ends."""
    loft(shape, rings([(1.205, 0.004, 0.085, 0.075), (1.215, 0, 0.112, 0.1), (1.25, -0.004, 0.118, 0.108), (1.285, -0.002, 0.1, 0.094),
                       (1.298, 0, 0.078, 0.07),
                       (1.27, 0, 0.05, 0.05)], 14, 2), colour, SKELETON.along("Bip001 Spine1", "Bip001 Neck", soft=0.1))
    for aside, low, width in ((0.026, 1.08, 0.027), (0.094, 1.105, 0.024)):
        ribbon(shape, [(0.05 + (aside - 0.06) * 0.5, -0.104, 1.225), (aside, -0.108, 1.17), (0.06 + (aside - 0.06) * 1.5, -0.1, low)],
               [width * 0.7, width, width * 1.15], 0.013, (0.15, -1, 0),
               mix(colour, INK, 0.1), "Bip001 Spine1", tip=0.025)
    return tube(shape, [((0.05, -0.1, 1.236), 0.026, 0.026), ((0.051, -0.117, 1.236), 0.026, 0.026),
                        ((0.052, -0.124, 1.236), 0.018, 0.018)], clasp, "Bip001 Spine1", sides=10)


def sash(shape, colour, tips):
    """Adds a sash with a knot and two long ends at the back."""
    loft(shape, rings([(0.905, 0, 0.108, 0.09), (0.915, 0, 0.124, 0.103), (0.945, 0, 0.122, 0.101), (0.975, 0, 0.112, 0.092),
                       (0.985, 0, 0.096, 0.078)]),
         colour, "Bip001 Pelvis")
    tube(shape, [((-0.05, 0.112, 0.945), 0.03, 0.022), ((0, 0.118, 0.945), 0.024, 0.026), ((0.05, 0.112, 0.945), 0.03, 0.022)], colour,
         "Bip001 Pelvis",
         sides=8, across=(0, 0, 1), round_start=0.7, round_end=0.7)
    return shape.join(build_both_sides(lambda left: tail(left, colour, tips)))


def tail(shape, colour, tips, widths=(0.03, 0.038, 0.046, 0.052, 0.056, 0.058, 0.058, 0.056, 0.05)):
    """Adds the left one of the two strips behind the hips."""
    bones = [f"Bip001 L Sash{i}" for i in (1, 2, 3, 4)]
    line = [SKELETON.heads[bones[0]]]
    for bone in bones:
        head, tail = SKELETON.heads[bone], SKELETON.tails[bone]
        line += [head.lerp(tail, 0.5), tail]
    return ribbon(shape, line, widths, 0.012, (0.25, 1, 0.1), Bands(lambda p: tips if p.z < 0.5 else colour),
                  SKELETON.along("Bip001 Pelvis", *bones, soft=0.06), tip=0.05)


def sleeve(shape, cloth, trim, shoulder=None):
    upper, lower = SKELETON.heads["Bip001 L UpperArm"], SKELETON.heads["Bip001 L Forearm"]
    skin = SKELETON.along("Bip001 L Clavicle", "Bip001 L UpperArm", "Bip001 L Forearm", soft=0.06)
    return tube(shape, [(upper.lerp(lower, -0.12), 0.048, 0.046), (upper.lerp(lower, 0.2), 0.051, 0.05),
                        (upper.lerp(lower, 0.54), 0.05, 0.05), (upper.lerp(lower, 0.64), 0.049, 0.049),
                        (upper.lerp(lower, 0.63), 0.036, 0.036)], [shoulder or cloth, cloth, trim, trim], skin, sides=10, across=(0, 1, 0),
                 round_start=0.8)


def forearm(shape, leather, metal=GOLD, skin=human.SKIN):
    """Adds the lower arm with a bracer, and the hand."""
    upper, lower, wrist = (SKELETON.heads[f"Bip001 L {b}"] for b in ("UpperArm", "Forearm", "Hand"))
    bend = SKELETON.along("Bip001 L Clavicle", "Bip001 L UpperArm", "Bip001 L Forearm", soft=0.06)
    tube(shape, [(upper.lerp(lower, 0.4), 0.03, 0.03), (upper.lerp(lower, 0.8), 0.031, 0.031), (lower, 0.031, 0.031),
                 (lower.lerp(wrist, 0.3), 0.033, 0.033), (lower.lerp(wrist, 0.95), 0.029, 0.027)], skin, bend, sides=9, across=(0, 1, 0))
    tube(shape, [(lower.lerp(wrist, 0.28), 0.034, 0.034), (lower.lerp(wrist, 0.31), 0.041, 0.041), (lower.lerp(wrist, 0.42), 0.042, 0.042),
                 (lower.lerp(wrist, 0.84), 0.043, 0.04), (lower.lerp(wrist, 0.97), 0.045, 0.042), (lower.lerp(wrist, 1.0), 0.034, 0.032)],
                [metal, metal, leather, metal, metal], "Bip001 L Forearm", sides=10, across=(0, 1, 0))
    return human.hand(shape, skin)


def breeches(shape, cloth):
    """Adds the left leg of wide trousers, which are narrow below the knee."""
    hip, knee, ankle = (SKELETON.heads[f"Bip001 L {b}"] for b in ("Thigh", "Calf", "Foot"))
    skin = SKELETON.along("Bip001 Pelvis", "Bip001 L Thigh", "Bip001 L Calf", soft=0.08)
    return tube(shape, [(hip + Vector((-0.014, 0, 0.08)), 0.05, 0.06), (hip + Vector((-0.006, 0, 0.01)), 0.072, 0.084),
                        (hip.lerp(knee, 0.25), 0.081, 0.09), (hip.lerp(knee, 0.5), 0.09, 0.096), (hip.lerp(knee, 0.74), 0.093, 0.097),
                        (hip.lerp(knee, 0.92), 0.08, 0.084), (knee.lerp(ankle, 0.06), 0.062, 0.064), (knee.lerp(ankle, 0.24), 0.05, 0.052)],
         cloth, skin, sides=12, turn=0.5)


def boot(shape, leather, metal=GOLD):
    knee, ankle = SKELETON.heads["Bip001 L Calf"], SKELETON.heads["Bip001 L Foot"]
    foot = SKELETON.along("Bip001 L Calf", "Bip001 L Foot", soft=0.05)
    tube(shape, [(knee.lerp(ankle, 0.13), 0.05, 0.052), (knee.lerp(ankle, 0.15), 0.063, 0.065), (knee.lerp(ankle, 0.18), 0.067, 0.069),
                 (knee.lerp(ankle, 0.28), 0.064, 0.066), (knee.lerp(ankle, 0.31), 0.057, 0.059), (knee.lerp(ankle, 0.7), 0.047, 0.05),
                 (ankle, 0.049, 0.056), (ankle + Vector((0, -0.005, -0.05)), 0.05, 0.06)],
         [metal, metal, metal, metal, leather, leather, leather], foot, sides=10)
    toes = SKELETON.along("Bip001 L Foot", "Bip001 L Toe0", soft=0.05)
    heel = Vector((0.1, 0.06, 0.048))
    return tube(shape, [(heel, 0.046, 0.046), (heel + Vector((0.002, -0.07, 0.006)), 0.056, 0.054),
                        (heel + Vector((0.006, -0.145, 0.0)), 0.066, 0.048),
                        (heel + Vector((0.01, -0.205, -0.004)), 0.062, 0.044)], leather, toes, sides=10, square=2.5, round_start=0.5,
                        round_end=0.8)

"""
Better hats, spears and bows, which players win one after another. Each has a look of its own, and is richer than the one
before: the ranger's, the captain's and the hero's hat, and weapons of wind, thunder and dawn.

The first hat and the first weapons come from `dancer_parts.py` and `archer_parts.py`. This script changes their models, and
doesn't need Blender: `python3 content/art/characters/gear.py` is enough.
"""

import os
import sys

import numpy as np

sys.path.insert(0, os.path.join(os.path.dirname(os.path.abspath(__file__)), ".."))

from kit.palette import DANGER, GOLD, INK, LEAF, MANA, NIGHT, PARCHMENT, SKY, TERRACOTTA, mix
from kit.parts import Part, Solid

WHITE = mix(PARCHMENT, "FFFFFF", 0.4)
LEATHER = mix(TERRACOTTA, INK, 0.55)
X, Y, Z = np.eye(3)

# The head under a hat: the position of the hat, and its axes to the left, up and to the front. It is tilted back a little.
HAT = np.array((0, 1.595, -0.018))
HAT_AXES = np.array((X, (0, 0.9806, -0.1961), (0, 0.1961, 0.9806)))
# All pieces of a head that reach higher than this belong to its hat.
HAIR_TOP = 1.72

# The right hand around a spear, which points to the front.
SPEAR = np.array((-0.4562, 0.8208, -0.01))
SPEAR_BONE, SHAFT = "Bip001 Prop1", mix(NIGHT, INK, 0.3)

# The left hand around a bow. The axes are the directions of the back of the hand, from the grip to the upper end, and of the arrow.
BOW = np.array((0.4562, 0.8208, -0.01))
BOW_AXES = np.array(((0.7071, 0.7071, 0), Z, (0.7071, -0.7071, 0)))
BOW_BONE = "Bip001 Prop2"


def put(solid, origin, axes):
    """Moves a mesh from the coordinates of a hat or weapon to those of the character."""
    solid.points = solid.points @ axes + origin
    solid.normals = solid.normals @ axes
    return solid


def lathe(solid, rows, colours, shape=lambda turn, height, radius: (height, radius), sides=24):
    """
    Adds a surface around the y axis. `rows` contains heights, radii, and optionally how far the ring is moved back. `shape`
    can change height and radius for each direction, which begins at the front.
    """
    turns = np.arange(sides) * 2 * np.pi / sides
    rings = []
    for height, radius, *back in rows:
        places = [(turn, *shape(turn, height, radius)) for turn in (turns if radius else turns[:1])]
        rings.append(np.array([(r * np.sin(turn), h, r * np.cos(turn) - sum(back)) for turn, h, r in places]))
    return solid.loft(rings, colours)


def feather(solid, line, width, colour, tip, across):
    """Adds a feather along a line. Its last part has another colour."""
    shares = np.linspace(0, 1, len(line))
    widths = width * np.sin(np.pi * (0.12 + 0.8 * shares) ** 1.2) + 0.004
    stations = [(point, w, max(0.004, w * 0.22)) for point, w in zip(line, widths)]
    end = np.array(line[-1]) + (np.array(line[-1]) - np.array(line[-2])) * 0.5
    return solid.tube([*stations, (end, 0, 0)], [colour] * (len(line) - 2) + [tip], across, sides=4)


def gem(solid, centre, size, colour, along=Z):
    """Adds a gem with a pointed front and back."""
    centre, along = np.array(centre, float), np.array(along, float)
    return solid.tube([(centre - along * size * 0.6, 0, 0), (centre, size, size), (centre + along * size * 0.6, 0, 0)],
                      [mix(colour, NIGHT, 0.15), mix(colour, "FFFFFF", 0.2)], X if abs(along[0]) < 0.9 else Y, sides=6)


def make_ranger_hat():
    """
    Returns a pointed green hat. Its brim is long at the front and turned up behind. Two feathers of a windling are in its
    band.
    """
    felt, dark, hat = mix(LEAF, NIGHT, 0.12), mix(LEAF, NIGHT, 0.45), Solid()

    def brim(turn, height, radius):
        out, behind = np.clip((radius - 0.176) / 0.1, 0, 1), (1 - np.cos(turn)) / 2
        rise = 0.085 * out ** 1.5 * behind ** 0.8 - 0.012 * out * (1 - behind)
        return height + rise, radius + out * (0.05 * (1 - behind) ** 2 - 0.035 * behind)

    lathe(hat, [(0.0, 0.15), (-0.008, 0.21), (-0.018, 0.268), (-0.006, 0.272), (0.006, 0.262), (0.024, 0.2), (0.034, 0.18)],
          [dark] * 2 + [mix(felt, GOLD, 0.35)] * 2 + [felt], brim)
    lathe(hat, [(0.0, 0.178), (0.07, 0.174), (0.12, 0.15, 0.01), (0.165, 0.105, 0.045), (0.205, 0.055, 0.085), (0.222, 0, 0.11)], felt)
    lathe(hat, [(0.024, 0.176), (0.026, 0.186), (0.062, 0.183), (0.064, 0.17)], LEATHER)
    gem(hat, (0.1, 0.045, 0.158), 0.024, GOLD, (0.53, 0, 0.85))
    for length, width, colour, side in ((1.0, 0.028, TERRACOTTA, 0.0), (0.72, 0.024, PARCHMENT, 0.022)):
        line = [(0.172 + side + 0.035 * t, 0.045 + 0.2 * t * length, 0.02 - 0.27 * t * t * length) for t in np.linspace(0, 1, 6)]
        feather(hat, line, width, colour, mix(colour, NIGHT, 0.5) if colour == TERRACOTTA else SKY, Z)
    return hat


def make_captain_hat():
    """
    Returns a blue hat with golden edges, a golden sun and a white plume. Its brim is turned up at the front and behind.
    """
    cloth, dark, hat = mix(NIGHT, MANA, 0.22), mix(NIGHT, INK, 0.4), Solid()

    def brim(turn, height, radius):
        out, folded = np.clip((radius - 0.18) / 0.09, 0, 1), np.cos(turn) ** 2
        return height + out * (0.165 * folded ** 0.8 - 0.012), radius + out * (0.035 * (1 - folded) - 0.062 * folded)

    lathe(hat, [(0.0, 0.15), (-0.006, 0.19), (0.0, 0.235), (0.004, 0.262), (0.006, 0.274), (0.016, 0.27), (0.012, 0.235), (0.02, 0.19)],
          [dark, cloth, cloth, GOLD, GOLD, GOLD, cloth, cloth], brim)
    lathe(hat, [(0.0, 0.178), (0.07, 0.174), (0.12, 0.152), (0.16, 0.1), (0.178, 0)], cloth)
    sun = np.array((0, 0.098, 0.222))
    for i in range(8):
        turn = np.pi * i / 4
        ray = np.array((np.sin(turn), np.cos(turn), -0.16 * np.cos(turn)))
        hat.tube([(sun, 0.012, 0.008), (sun + ray * (0.05 if i % 2 == 0 else 0.036), 0, 0)], GOLD, np.cross(ray, Z), sides=4)
    gem(hat, sun + Z * 0.006, 0.017, DANGER)
    line = [(0.12 - 0.02 * t + 0.1 * t * t, 0.1 + 0.17 * np.sin(t * 2.2), -0.02 - 0.26 * t) for t in np.linspace(0, 1, 7)]
    return feather(hat, line, 0.045, WHITE, SKY, X)


def make_hero_hat():
    """Returns a white hat with a golden crown, a blue gem and a golden wing at each side."""
    felt, hat = mix(PARCHMENT, "FFFFFF", 0.25), Solid()

    def brim(turn, height, radius):
        out = np.clip((radius - 0.18) / 0.09, 0, 1)
        return height + out ** 2 * 0.05 * np.sin(turn) ** 2, radius

    lathe(hat, [(0.0, 0.15), (-0.008, 0.21), (-0.02, 0.252), (-0.018, 0.276), (-0.004, 0.276), (0.0, 0.252), (0.018, 0.205), (0.028, 0.18)],
          [mix(felt, NIGHT, 0.3)] * 2 + [GOLD] * 3 + [felt], brim)
    lathe(hat, [(0.0, 0.178), (0.07, 0.174), (0.12, 0.15), (0.16, 0.1), (0.178, 0)], felt)
    lathe(hat, [(0.02, 0.172), (0.022, 0.19), (0.066, 0.188), (0.068, 0.166)], GOLD)
    for i in range(8):
        turn = 2 * np.pi * i / 8
        out = np.array((np.sin(turn), 0, np.cos(turn)))
        height = 0.085 if i == 0 else 0.05
        hat.tube([(out * 0.183 + Y * 0.06, 0.05, 0.01), (out * 0.178 + Y * (0.066 + height), 0, 0)], mix(GOLD, PARCHMENT, 0.25),
                 np.cross(Y, out), sides=4)
    gem(hat, (0, 0.062, 0.192), 0.03, MANA)
    wing = Solid()
    for i, (length, rise) in enumerate(((0.25, 0.85), (0.21, 0.5), (0.16, 0.12))):
        line = [(0.188 + 0.05 * t + 0.012 * i, 0.05 + length * (rise * t + 0.1 * t * t), 0.04 - length * t * (1.15 - 0.35 * rise))
                for t in np.linspace(0, 1, 6)]
        feather(wing, line, 0.034, WHITE if i else mix(GOLD, WHITE, 0.3), GOLD, Y)
    gem(wing, (0.196, 0.05, 0.035), 0.026, GOLD, X)
    return hat.join(wing).join(wing.mirrored())


def make_gale_spear():
    """Returns a slender blade between two curls of wind."""
    spear, steel = Solid(), mix(SKY, "FFFFFF", 0.35)
    spear.tube([((0, 0, 0.88), 0.014, 0.014), ((0, 0, 0.95), 0.034, 0.016), ((0, 0, 1.01), 0.046, 0.016),
                ((0, 0, 1.09), 0.03, 0.01), ((0, 0, 1.19), 0, 0)],
               [steel, steel, WHITE, WHITE], X, sides=4)
    curl = Solid()
    line = [(0.105 - (0.082 - 0.014 * t) * np.cos(t), 0, 0.96 + (0.082 - 0.014 * t) * np.sin(t)) for t in np.linspace(-0.5, 4.4, 12)]
    curl.tube([(point, 0.026 * np.sin(0.35 + 2.5 * i / 11) + 0.002, 0.011) for i, point in enumerate(line[:-1])] + [(line[-1], 0, 0)],
              [SKY] * 7 + [WHITE] * 4, Y, sides=4)
    return spear.join(curl).join(curl.mirrored())


def make_thunder_spear():
    """Returns a golden flash of lightning between two dark prongs."""
    spear, dark = Solid(), mix(NIGHT, MANA, 0.3)
    bolt = [(0, 0.9, 0.012), (0.034, 0.96, 0.034), (-0.03, 1.005, 0.036), (0.032, 1.06, 0.03), (-0.012, 1.1, 0.026), (0.012, 1.2, 0)]
    spear.tube([((x, 0, z), width, width * 0.5) for x, z, width in bolt], [GOLD, mix(GOLD, PARCHMENT, 0.6)], X, sides=4)
    prong = Solid().tube([((0.0, 0, 0.885), 0.02, 0.014), ((0.07, 0, 0.9), 0.026, 0.014), ((0.115, 0, 0.955), 0.028, 0.012),
                          ((0.098, 0, 1.02), 0.022, 0.01), ((0.135, 0, 1.12), 0, 0)], [dark, dark, dark, MANA], Y, sides=4)
    gem(spear, (0, 0, 0.84), 0.042, MANA, Y)
    return spear.join(prong).join(prong.mirrored())


def make_dawn_spear():
    """Returns a white blade that rises from a golden sun."""
    spear, centre = Solid(), np.array((0, 0, 0.98))
    for i, turn in enumerate(np.linspace(0.6, 2 * np.pi - 0.6, 9)):
        ray = np.array((np.sin(turn), 0, np.cos(turn)))
        spear.tube([(centre + ray * 0.055, 0.03, 0.012), (centre + ray * (0.13 if i % 2 else 0.17), 0, 0)], GOLD, np.cross(ray, Y), sides=4)
    turns = np.arange(16) * np.pi / 8
    rim = np.array([(np.sin(t), 0, np.cos(t)) for t in turns])
    spear.loft([centre + rim * r + Y * y for r, y in ((0.055, 0.018), (0.078, 0.012), (0.078, -0.012), (0.055, -0.018))],
               [GOLD, mix(GOLD, TERRACOTTA, 0.4), GOLD])
    gem(spear, centre, 0.05, TERRACOTTA, Y)
    return spear.tube([((0, 0, 1.02), 0.03, 0.016), ((0, 0, 1.08), 0.042, 0.016), ((0, 0, 1.21), 0, 0)],
                      [mix(GOLD, PARCHMENT, 0.5), WHITE], X, sides=4)


def limb(solid, points, colours, sides=6):
    """Adds both limbs of a bow. A point contains its distance from the grip, its offset to the front, width and thickness."""
    for sign in (1, -1):
        solid.tube([((0, sign * up, front), width, thickness) for up, front, width, thickness in points], colours, X, sides=sides)
    return solid


def make_gale_bow():
    """Returns a bow of two wings."""
    bow = Solid()
    limb(bow, [(0.08, 0.004, 0.02, 0.02), (0.16, 0.05, 0.024, 0.02), (0.25, 0.07, 0.024, 0.018), (0.34, 0.045, 0.02, 0.016),
               (0.42, -0.04, 0.016, 0.013), (0.49, -0.18, 0, 0)], [GOLD, mix(SKY, NIGHT, 0.15)])
    for sign in (1, -1):
        for i, (up, front, length) in enumerate(((0.14, 0.04, 0.15), (0.2, 0.06, 0.18), (0.26, 0.065, 0.19), (0.32, 0.05, 0.18),
                                                 (0.375, 0.01, 0.15))):
            # The feathers point to both sides, so that the wing is also visible from behind.
            side = 0.35 if i % 2 else -0.35
            line = [(side * length * t, sign * (up + length * 0.8 * t), front + length * (0.75 * t - 0.5 * t * t))
                    for t in np.linspace(0, 1, 5)]
            feather(bow, line, 0.042, WHITE, SKY, np.array((side, -sign * 0.5, 0.85)))
    return bow


def make_thunder_bow():
    """Returns a bow whose limbs are flashes of lightning."""
    bow, bright, dark = Solid(), mix(GOLD, PARCHMENT, 0.3), mix(NIGHT, MANA, 0.4)
    limb(bow, [(0.08, 0.004, 0.022, 0.022), (0.15, 0.09, 0.036, 0.036), (0.21, 0.035, 0.042, 0.042), (0.3, 0.115, 0.042, 0.042),
               (0.345, 0.02, 0.036, 0.036), (0.43, 0.0, 0.026, 0.026), (0.49, -0.18, 0, 0)],
         [GOLD, dark, GOLD, dark, bright, GOLD], sides=4)
    for sign in (1, -1):
        for up, front, length in ((0.15, 0.09, 0.1), (0.3, 0.115, 0.13)):
            tip = (0, sign * (up + length * 0.5), front + length)
            bow.tube([((0, sign * up, front - 0.02), 0.036, 0.036), (tip, 0, 0)], MANA, X, sides=4)
    return bow


def make_dawn_bow():
    """Returns a white bow with the golden rays of a rising sun."""
    bow = Solid()
    points = [(0.08, 0.004, 0.022, 0.022), (0.13, 0.04, 0.036, 0.028), (0.2, 0.08, 0.05, 0.034), (0.28, 0.085, 0.052, 0.034),
              (0.36, 0.04, 0.044, 0.028), (0.43, -0.05, 0.032, 0.018), (0.49, -0.18, 0, 0)]
    limb(bow, points, [GOLD, WHITE, WHITE, WHITE, WHITE, TERRACOTTA])
    ups, fronts = zip(*(point[:2] for point in points))
    for sign in (1, -1):
        for i, up in enumerate((0.14, 0.22, 0.3, 0.38)):
            root = np.array((0, sign * up, np.interp(up, ups, fronts)))
            ray = root - (0, 0, -0.14)
            ray /= np.linalg.norm(ray)
            bow.tube([(root + ray * 0.012, 0.034, 0.04), (root + ray * (0.18 if i % 2 else 0.12), 0, 0)], GOLD, X, sides=4)
    return bow


# The hats, from the first to the best.
HATS = {"ranger": make_ranger_hat, "captain": make_captain_hat, "hero": make_hero_hat}
# The spears: the blade, the colours of the shaft, the socket and the two ribbons.
SPEARS = {
    "gale": (make_gale_spear, mix(LEATHER, PARCHMENT, 0.25), SKY, SKY, WHITE),
    "thunder": (make_thunder_spear, mix(NIGHT, MANA, 0.15), GOLD, GOLD, mix(NIGHT, MANA, 0.4)),
    "dawn": (make_dawn_spear, WHITE, GOLD, TERRACOTTA, GOLD),
}
# The bows: the limbs, the colours of the grip and the ribbon.
BOWS = {
    "gale": (make_gale_bow, mix(LEATHER, PARCHMENT, 0.25), SKY),
    "thunder": (make_thunder_bow, mix(NIGHT, MANA, 0.15), mix(NIGHT, MANA, 0.4)),
    "dawn": (make_dawn_bow, WHITE, TERRACOTTA),
}


def save_hats():
    for name, make in HATS.items():
        for calling in ("Dancer", "Archer"):
            head = Part(f"Prefab/Role/{calling}/head_hat.glb").remove(lambda low, high: high[1] > HAIR_TOP)
            head.add(put(make(), HAT, HAT_AXES), "Bip001 Head", is_shaded=True).save(f"Prefab/Role/{calling}/head_{name}.glb")
        hat = make()
        hat.points[:, 1] -= hat.points[:, 1].min()
        hat.save(f"Prefab/Role/things/hat_{name}.glb", "hat")


def save_weapons():
    for name, (make, shaft, socket, left, right) in SPEARS.items():
        spear = Part("Prefab/Role/Dancer/weapon_crescent.glb").remove(lambda low, high: low[2] > 0.84)
        spear.recolour([(SHAFT, shaft), (GOLD, socket), (LEAF, left), (mix(LEAF, PARCHMENT, 0.45), right)])
        spear.add(put(make(), SPEAR, np.eye(3)), SPEAR_BONE).save(f"Prefab/Role/Dancer/weapon_{name}_spear.glb")
    for name, (make, grip, ribbon) in BOWS.items():
        bow = Part("Prefab/Role/Archer/weapon_moon_bow.glb").remove(lambda low, high: high[0] - low[0] > 0.2)
        bow.recolour([(SHAFT, grip), (LEAF, ribbon)])
        bow.add(put(make(), BOW, BOW_AXES), BOW_BONE).save(f"Prefab/Role/Archer/weapon_{name}_bow.glb")


if __name__ == "__main__":
    save_hats()
    save_weapons()

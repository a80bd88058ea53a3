"""Draws the icons of skills, states and goods."""

import math
import os
import sys

import numpy as np

sys.path.insert(0, os.path.join(os.path.dirname(os.path.abspath(__file__)), ".."))

from interface.skin import Sprite, write
from kit.palette import GOLD, LEAF, MANA, NIGHT, PARCHMENT, SKY, TERRACOTTA, mix

OUT = os.path.join(os.path.dirname(os.path.abspath(__file__)), "../../resources/UI/Skin/icons")
SIZE = 96
PALE, DEEP = mix(PARCHMENT, "FFFFFF", 0.3), mix(GOLD, TERRACOTTA, 0.5)


def icon(name, size=SIZE):
    return Sprite(name, size, size, 0, PARCHMENT)


def turned(points, angle, x=0, y=0):
    """Returns points after a turn around the origin and a movement by x and y. The angle is in degrees."""
    c, s = math.cos(math.radians(angle)), math.sin(math.radians(angle))
    return [(x + px * c - py * s, y + px * s + py * c) for px, py in points]


def blade(sprite, x, y, angle, size=1.0, colour=PALE):
    """Draws a blade that points in a direction."""
    # One half is darker. The corners must be in counterclockwise order.
    for half, shade in (([(-9, 0), (0, -9), (22, 0)], colour), ([(22, 0), (0, 9), (-9, 0)], mix(colour, NIGHT, 0.25))):
        sprite.fill(sprite.polygon(turned([(a * size, b * size) for a, b in half], angle, x, y)), shade)
    return sprite


def skills():
    lunge = icon("lunge")
    lunge.fill(lunge.stroke([(-30, -30), (12, 12)], 6), GOLD)
    for a, b in (((-34, -4), (-14, 16)), ((-4, -34), (16, -14))):
        lunge.fill(lunge.stroke([a, b], 4), PALE, 0.7)
    yield blade(lunge, 14, 14, 45)
    turn = icon("turn")
    sweep = np.degrees(np.arctan2(turn.y, turn.x)) % 360
    turn.fill(np.abs(turn.disc(27)) - 1 - 5 * np.clip(sweep / 300, 0, 1), PALE, np.clip(sweep / 250, 0, 1) * (sweep < 302))
    turn.fill(turn.disc(7), GOLD)
    yield blade(turn, 18, -20, 45, 0.9, GOLD)
    dive = icon("dive")
    dive.fill(dive.polygon([(-36, 26), (-8, -6), (6, 8)]), TERRACOTTA).fill(dive.polygon([(30, 36), (-2, 14), (10, -2)]), TERRACOTTA)
    dive.fill(dive.polygon([(-36, 26), (-24, 12), (-16, 18)]), PALE).fill(dive.polygon([(30, 36), (20, 29), (24, 24)]), PALE)
    yield blade(dive, 0, 2, -45, 1.5)
    kite = icon("kite")
    for corners, shade in (
        ([(4, 38), (-16, 14), (8, 10)], PALE),
        ([(4, 38), (8, 10), (28, 20)], GOLD),
        ([(-16, 14), (12, -18), (8, 10)], GOLD),
        ([(8, 10), (12, -18), (28, 20)], PALE),
    ):
        kite.fill(kite.polygon(corners), shade)
    tail = [(12 - 8 * math.sin(t / 2.2) - 2.2 * t, -18 - 1.6 * t) for t in range(15)]
    yield kite.fill(kite.stroke(tail, 3), PALE)
    for name, colour in (("arrow", PALE), ("rune", SKY)):
        arrow = icon(name)
        arrow.fill(arrow.stroke([(-28, -28), (16, 16)], 5), GOLD)
        for at in (-30, -22, -14):
            arrow.fill(arrow.stroke([(at - 6, at + 8), (at + 2, at + 2), (at + 8, at - 6)], 4), TERRACOTTA)
        if name == "rune":
            arrow.line(arrow.disc(20, 14, 14), 3, SKY)
            arrow.fill(arrow.stroke([(-2, 30), (30, -2)], 3), SKY, 0.6)
        yield blade(arrow, 16, 16, 45, 1, colour)


def more_skills():
    """Draws the icons of the archer's third skill, of the banner stone's gifts, and of states that enemies cause."""
    volley = icon("volley")
    for angle in (15, 45, 75):
        shaft = [turned([(at, 0)], angle, -26, -26)[0] for at in (8, 46)]
        volley.fill(volley.stroke(shaft, 4), GOLD)
        blade(volley, *turned([(50, 0)], angle, -26, -26)[0], angle, 0.62)
    yield volley
    wind = icon("tailwind")
    for y, long, colour in ((14, 20, PALE), (0, 28, SKY), (-14, 14, PALE)):
        wind.fill(wind.stroke([(-30, y), (long - 6, y)], 5), colour)
        wind.fill(wind.stroke(turned([(8 * math.cos(t / 3), 8 * math.sin(t / 3)) for t in range(-5, 6)], 0, long - 6, y + 8), 5), colour)
    yield wind
    weight = icon("weight")
    for corners, colour in (([(-28, -22), (28, -22), (20, 4), (-20, 4)], GOLD), ([(-18, 8), (18, 8), (10, 26), (-12, 24)], PALE)):
        weight.fill(weight.polygon(corners), colour)
    yield weight
    coat = icon("ram")
    for side in (-1, 1):
        curl = [(side * (14 + (16 - 0.9 * t) * math.cos(t / 2.4)), 6 + (16 - 0.9 * t) * math.sin(t / 2.4)) for t in range(14)]
        coat.fill(coat.stroke(curl, 6), GOLD)
    yield coat.fill(coat.polygon([(-6, -28), (6, -28), (11, 16), (-11, 16)]), PALE)
    mist = icon("mist")
    for x, y, size in ((-14, -2, 15), (12, 0, 17), (0, 10, 17)):
        mist.fill(mist.disc(size, x, y), PALE)
    yield mist.fill(mist.stroke([(-30, -20), (26, -20)], 5), SKY).fill(mist.stroke([(-18, -31), (34, -31)], 5), SKY, 0.7)
    hands = icon("hands")
    for x in (-20, 2):
        hands.fill(hands.stroke([(x, 24), (x + 18, 0), (x, -24)], 8), GOLD if x < 0 else PALE)
    yield hands
    stun = icon("stunned")
    # Stars with four points. Each consists of eight triangles.
    for x, y, size in ((-16, 6, 17), (15, 14, 13), (8, -18, 15)):
        radii = [size if i % 2 == 0 else size * 0.34 for i in range(8)]
        corners = [(x + r * math.cos(i * math.pi / 4), y + r * math.sin(i * math.pi / 4)) for i, r in enumerate(radii)]
        for i in range(8):
            stun.fill(stun.polygon([(x, y), corners[i], corners[(i + 1) % 8]]), GOLD if i % 2 else PALE)
    yield stun
    frozen = icon("frozen")
    for i in range(6):
        for line, width in (([(0, 0), (32, 0)], 5), ([(16, 0), (25, 9)], 4), ([(16, 0), (25, -9)], 4)):
            frozen.fill(frozen.stroke(turned(line, 60 * i + 30), width), SKY)
    yield frozen


def things():
    """Draws small icons for use in texts."""
    bell = icon("skybell", 48)
    bell.fill(bell.stroke([(-8, 20), (2, 16), (6, 6)], 3), LEAF)
    bell.fill(bell.polygon([(-12, -14), (14, -14), (9, 4), (3, 8), (-4, 4)]), SKY).fill(bell.disc(4, 1, -15), PALE)
    yield bell.fill(bell.polygon([(-12, -14), (-2, -14), (0, 6), (-4, 4)]), PALE, 0.5)
    feather = icon("feather", 48)
    feather.fill(feather.polygon([(-14, -16), (8, -4), (18, 18), (-4, 10)]), TERRACOTTA)
    yield feather.fill(feather.stroke([(-19, -20), (15, 15)], 3), PALE)
    horn = icon("horn", 48)
    yield horn.fill(np.abs(horn.disc(12)) - 5, GOLD, (horn.x < 4) | (horn.y > 0)).fill(horn.disc(4, 12, -3), DEEP)
    hat = icon("hat", 48)
    hat.fill(hat.stroke([(-17, -8), (17, -8)], 6), GOLD).fill(hat.polygon([(-10, -6), (10, -6), (7, 10), (-7, 10)]), GOLD)
    yield hat.fill(hat.stroke([(-9, -3), (9, -3)], 4), TERRACOTTA)
    spear = icon("spear", 48)
    yield blade(spear.fill(spear.stroke([(-18, -18), (10, 10)], 4), GOLD), 9, 9, 45, 0.62)

    bow = icon("bow", 48)
    limbs = [(-9 + 25 * math.cos(math.radians(t)), -9 + 25 * math.sin(math.radians(t))) for t in range(-20, 111, 10)]
    bow.fill(bow.stroke([limbs[0], limbs[-1]], 2), PALE).fill(bow.stroke(limbs, 6), SKY)
    yield bow.fill(bow.stroke(limbs[5:9], 8), GOLD)


def better_hats():
    """Draws the hats from `characters/gear.py`, for use in texts."""
    ranger, felt = icon("hat_ranger", 48), mix(LEAF, GOLD, 0.15)
    ranger.fill(ranger.stroke([(6, -2), (13, 10), (15, 18)], 5), TERRACOTTA)
    ranger.fill(ranger.polygon([(-11, -6), (10, -6), (6, 6), (-2, 15), (-8, 8)]), felt)
    yield ranger.fill(ranger.stroke([(-18, -5), (-8, -9), (8, -9), (19, -6)], 5), felt).fill(ranger.stroke([(-9, -3), (9, -3)], 4), DEEP)

    captain, cloth = icon("hat_captain", 48), mix(MANA, NIGHT, 0.25)
    captain.fill(captain.stroke([(8, 8), (14, 17), (19, 15)], 6), PALE)
    edge = [(-20, -8), (-11, 2), (-5, 9), (0, 11), (5, 9), (11, 2), (20, -8)]
    captain.fill(captain.polygon([(-20, -9), (20, -9), (11, 2), (5, 9), (-5, 9), (-11, 2)]), cloth).fill(captain.stroke(edge, 3), GOLD)
    yield captain.fill(captain.disc(4, 0, 0), GOLD)

    hero = icon("hat_hero", 48)
    for side in (-1, 1):
        for x, y in ((20, 16), (21, 8)):
            hero.fill(hero.stroke([(side * 10, -2), (side * x, y)], 5), GOLD)
    hero.fill(hero.polygon([(-11, -6), (11, -6), (8, 9), (3, 13), (-3, 13), (-8, 9)]), PALE)
    hero.fill(hero.stroke([(-18, -9), (18, -9)], 5), PALE).fill(hero.stroke([(-10, -3), (10, -3)], 5), GOLD)
    yield hero.fill(hero.disc(4, 0, -2), MANA)


def better_weapons():
    """Draws the spears and bows from `characters/gear.py`, for use in texts."""
    for name in ("gale", "thunder", "dawn"):
        spear = icon(f"spear_{name}", 48)
        spear.fill(spear.stroke([(-19, -19), (6, 6)], 4), PALE if name == "dawn" else GOLD)
        if name == "gale":
            for turn in (-1, 1):
                curl = [(4 + 8 * t, turn * (2 + 10 * math.sin(t * 2.6))) for t in (0, 0.3, 0.6, 0.9, 1.1)]
                spear.fill(spear.stroke(turned(curl, 45, 2, 2), 4), SKY)
            yield blade(spear, 9, 9, 45, 0.66)
        elif name == "thunder":
            for turn in (-1, 1):
                spear.fill(spear.stroke(turned([(2, 0), (7, turn * 9), (17, turn * 10)], 45, 2, 2), 4), MANA)
            yield spear.fill(spear.stroke(turned([(2, 0), (9, 4), (13, -4), (24, 1)], 45, 2, 2), 4), GOLD)
        else:
            for i in range(8):
                spear.fill(spear.stroke([(7, 7), turned([(12, 0)], 45 * i, 7, 7)[0]], 3), GOLD)
            spear.fill(spear.disc(8, 7, 7), GOLD).fill(spear.disc(4, 7, 7), TERRACOTTA)
            yield blade(spear, 14, 14, 45, 0.4)

    for name, limb_colour, grip_colour in (("gale", SKY, GOLD), ("thunder", GOLD, MANA), ("dawn", GOLD, PALE)):
        bow = icon(f"bow_{name}", 48)
        zigzag = 4 if name == "thunder" else 0
        limbs = [turned([(25 + zigzag * (-1) ** i, 0)], angle, -9, -9)[0] for i, angle in enumerate(range(-20, 111, 13))]
        bow.fill(bow.stroke([limbs[0], limbs[-1]], 2), PALE)
        if name == "gale":
            for angle in (-8, 8, 24, 66, 82, 98):
                bow.fill(bow.stroke(turned([(24, 0), (31, 4 if angle > 45 else -4)], angle, -9, -9), 5), PALE)
        if name == "dawn":
            for angle in (21, 33, 45, 57, 69):
                bow.fill(bow.stroke(turned([(24, 0), (33, 0)], angle, -9, -9), 3), TERRACOTTA)
        yield bow.fill(bow.stroke(limbs, 5), limb_colour).fill(bow.stroke(limbs[4:7], 7), grip_colour)


if __name__ == "__main__":
    # Texts also refer to icons by their position in this list, so add new ones at the end.
    write([*skills(), *things(), *more_skills(), *better_hats(), *better_weapons()], OUT)

"""Draws the icons of skills, states and goods."""

import math
import os
import sys

import numpy as np

sys.path.insert(0, os.path.join(os.path.dirname(os.path.abspath(__file__)), ".."))

from interface.skin import Sprite, write
from kit.palette import GOLD, LEAF, NIGHT, PARCHMENT, SKY, TERRACOTTA, mix

OUT = os.path.join(os.path.dirname(os.path.abspath(__file__)), "../../resources/UI/Skin/icons")
SIZE = 96
PALE, DEEP = mix(PARCHMENT, "FFFFFF", 0.3), mix(GOLD, TERRACOTTA, 0.5)


def icon(name, size=SIZE):
    return Sprite(name, size, size, 0, PARCHMENT)


def turned(points, angle, x=0, y=0):
    c, s = math.cos(math.radians(angle)), math.sin(math.radians(angle))
    return [(x + px * c - py * s, y + px * s + py * c) for px, py in points]


def blade(sprite, x, y, angle, size=1.0, colour=PALE):
    """Draws a blade that points in a direction."""
    for side, shade in ((1, colour), (-1, mix(colour, NIGHT, 0.25))):
        half = [(-9, 0), (0, -9 * side), (22, 0)]
        sprite.fill(sprite.polygon(turned([(a * size, b * size) for a, b in half][::side], angle, x, y)), shade)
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


def more():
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
    for x, y, size in ((-16, 6, 17), (15, 14, 13), (8, -18, 15)):
        tips = [((size if i % 2 == 0 else size * 0.34) * math.cos(i * math.pi / 4), (size if i % 2 == 0 else size * 0.34) * math.sin(i * math.pi / 4))
                for i in range(8)]
        for i in range(8):
            stun.fill(stun.polygon([(x, y), *((x + a, y + b) for a, b in (tips[i], tips[(i + 1) % 8]))]), GOLD if i % 2 else PALE)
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


if __name__ == "__main__":
    # Texts also refer to icons by their position in this list, so add new ones at the end.
    write([*skills(), *things(), *more()], OUT)

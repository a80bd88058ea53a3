"""
Draws the images of the interface: one file with icons and resizable frames. It has twice the resolution of the design,
so that it stays sharp.

Shapes are arrays with the distance of each pixel to the shape's edge, negative inside. This gives smooth edges at any
size.
"""

import json
import math
import os
import sys

import numpy as np

sys.path.insert(0, os.path.join(os.path.dirname(os.path.abspath(__file__)), ".."))

from kit import pixels
from kit.pixels import blend, tint
from kit.palette import DANGER, GOLD, INK, LEAF, NIGHT, PARCHMENT, TERRACOTTA, mix

OUT = os.path.join(os.path.dirname(os.path.abspath(__file__)), "../../resources/UI/Skin/skin")
WIDTH = 512
GAP = 4

BRIGHT, DEEP = mix(GOLD, PARCHMENT, 0.45), mix(GOLD, TERRACOTTA, 0.55)


class Sprite:
    """An image whose origin is in its centre, with y pointing upwards."""

    def __init__(self, name, width, height, border=0, ground=INK):
        self.name = name
        self.border = [border] * 4 if isinstance(border, int) else list(border)
        self.colour = np.zeros((height, width, 3)) + tint(ground)
        self.cover = np.zeros((height, width))
        self.x = np.arange(width)[None, :] + 0.5 - width / 2 + np.zeros((height, 1))
        self.y = height / 2 - np.arange(height)[:, None] - 0.5 + np.zeros((1, width))

    def fill(self, distance, colour, alpha=1.0, low=None):
        """
        Fills a shape. With a second colour `low`, the colour changes from `low` at the bottom to `colour` at the top.
        """
        paint = tint(colour)
        if low is not None:
            paint = blend(tint(low), paint, np.linspace(1, 0, len(self.y))[:, None] + self.x * 0)
        mask = np.clip(0.5 - distance, 0, 1) * alpha
        total = mask + self.cover * (1 - mask)
        share = (mask / np.maximum(total, 1e-6))[..., None]
        self.colour = self.colour * (1 - share) + paint * share
        self.cover = total
        return self

    def line(self, distance, width, colour, alpha=1.0):
        """Draws a line along the inner edge of a shape."""
        return self.fill(np.maximum(distance, -distance - width), colour, alpha)

    def box(self, width, height, radius, x=0, y=0):
        """Returns a rectangle with round corners. `x` and `y` are its centre."""
        dx, dy = np.abs(self.x - x) - width / 2 + radius, np.abs(self.y - y) - height / 2 + radius
        return np.hypot(np.maximum(dx, 0), np.maximum(dy, 0)) + np.minimum(np.maximum(dx, dy), 0) - radius

    def disc(self, radius, x=0, y=0):
        return np.hypot(self.x - x, self.y - y) - radius

    def stroke(self, points, width):
        """Returns a line with round ends through points."""
        distance = np.full(self.x.shape, np.inf)
        for (ax, ay), (bx, by) in zip(points, points[1:]):
            ux, uy = bx - ax, by - ay
            t = np.clip(((self.x - ax) * ux + (self.y - ay) * uy) / (ux * ux + uy * uy), 0, 1)
            distance = np.minimum(distance, np.hypot(self.x - ax - ux * t, self.y - ay - uy * t))
        return distance - width / 2

    def polygon(self, points):
        """Returns a convex polygon. Its corners must be in counterclockwise order."""
        sides = []
        for (ax, ay), (bx, by) in zip(points, points[1:] + points[:1]):
            length = math.hypot(bx - ax, by - ay)
            sides.append(((self.x - ax) * (by - ay) - (self.y - ay) * (bx - ax)) / length)
        return np.max(sides, 0)

    def arc(self, radius, width, start, end):
        """Returns a part of a ring between two angles in degrees, with round ends."""
        steps = [math.radians(start + (end - start) * i / 24) for i in range(25)]
        return self.stroke([(radius * math.cos(a), radius * math.sin(a)) for a in steps], width)


def panels():
    """Draws the backgrounds of windows and of their parts."""
    # A dialog has a more opaque background, so that its text is easy to read.
    for name, coats in (("panel", 1), ("dialog", 2)):
        panel = Sprite(name, 80, 80, 28)
        for _ in range(coats):
            panel.fill(panel.box(80, 80, 16), INK, 0.85).line(panel.box(80, 80, 16), 3, GOLD).line(panel.box(68, 68, 10), 2, GOLD, 0.18)
        yield panel
    inset = Sprite("inset", 48, 48, 18)
    yield inset.fill(inset.box(48, 48, 12), mix(INK, "000000", 0.35), 0.55).line(inset.box(48, 48, 12), 2, PARCHMENT, 0.12)
    row = Sprite("row", 48, 48, 18, NIGHT)
    yield row.fill(row.box(48, 48, 12), mix(NIGHT, PARCHMENT, 0.06), 0.75)
    chosen = Sprite("row_chosen", 48, 48, 18, NIGHT)
    yield chosen.fill(chosen.box(48, 48, 12), mix(NIGHT, PARCHMENT, 0.14), 0.95).line(chosen.box(48, 48, 12), 3, GOLD)
    focus = Sprite("focus", 64, 64, 26, PARCHMENT)
    glow = np.clip(1 - np.abs(focus.box(56, 56, 18) + 2) / 7, 0, 1)
    focus.fill(focus.box(64, 64, 22), BRIGHT, 0.5 * glow**2)
    yield focus.line(focus.box(56, 56, 18), 4, mix(PARCHMENT, "FFFFFF", 0.4))
    shadow = Sprite("shadow", 128, 128, 60)
    depth = np.clip((shadow.box(64, 64, 16) + 8) / 40, 0, 1)
    shadow.cover = 0.45 * (1 - depth) ** 2.5
    yield shadow
    divider = Sprite("divider", 160, 16, (72, 0, 72, 0), GOLD)
    fade = np.clip((80 - np.abs(divider.x)) / 64, 0, 1)
    yield divider.fill(np.abs(divider.y) - 1, GOLD, 0.75 * fade)
    gem = Sprite("gem", 24, 24, 0, GOLD)
    yield gem.fill((np.abs(gem.x) + np.abs(gem.y) - 10) * 0.707, BRIGHT, low=DEEP)


def gold_button(name, top, foot, edge, side, pressed=0, alpha=1.0):
    """
    Returns a golden button. `top` and `foot` are the colours of its face, `edge` that of the line around it, and `side`
    that of its thickness, which is visible below the face. `pressed` is the number of pixels by which the face is lower.
    """
    button = Sprite(name, 96, 96, (24, 30, 24, 24), DEEP)
    whole, face = button.box(96, 96, 16), button.box(96, 90 + pressed, 16, 0, 3 - pressed)
    button.fill(whole, side, alpha).fill(face, top, alpha, low=foot).line(face, 2, edge, 0.75 * alpha)
    return button.line(whole, 2, mix(DEEP, INK, 0.55), 0.8 * alpha)


def quiet_button(name, ground, edge, alpha=0.9):
    button = Sprite(name, 96, 96, 24, NIGHT)
    return button.fill(button.box(96, 96, 16), ground, alpha).line(button.box(96, 96, 16), 2, edge, 0.7)


def buttons():
    yield gold_button("gold", BRIGHT, GOLD, mix(PARCHMENT, "FFFFFF", 0.4), DEEP)
    yield gold_button("gold_over", mix(BRIGHT, PARCHMENT, 0.45), mix(GOLD, PARCHMENT, 0.25), "FFFFFF", DEEP)
    yield gold_button("gold_pressed", mix(GOLD, DEEP, 0.25), mix(GOLD, DEEP, 0.5), GOLD, mix(DEEP, INK, 0.3), 4)
    grey = mix(mix(GOLD, NIGHT, 0.62), PARCHMENT, 0.12)
    yield gold_button("gold_disabled", grey, mix(grey, INK, 0.15), mix(grey, PARCHMENT, 0.2), mix(grey, INK, 0.4), 0, 0.8)
    yield quiet_button("quiet", NIGHT, mix(GOLD, PARCHMENT, 0.3))
    yield quiet_button("quiet_over", mix(NIGHT, PARCHMENT, 0.14), BRIGHT)
    yield quiet_button("quiet_pressed", mix(NIGHT, INK, 0.7), GOLD)
    yield quiet_button("quiet_disabled", mix(NIGHT, INK, 0.5), mix(NIGHT, PARCHMENT, 0.3), 0.6)


def field(name, edge, width, alpha):
    result = Sprite(name, 64, 64, 22)
    result.fill(result.box(64, 64, 12), mix(INK, "000000", 0.25), 0.9)
    return result.line(result.box(64, 64, 12), width, edge, alpha)


def bar(name, height, colour, low, alpha=1.0, edge=None):
    result = Sprite(name, height * 2, height, (height - 1, 0, height - 1, 0), low)
    shape = result.box(height * 2, height, height / 2)
    result.fill(shape, colour, alpha, low=low)
    return result.line(shape, 2, edge, 0.9) if edge else result


def controls():
    yield field("field", mix(GOLD, PARCHMENT, 0.3), 2, 0.45)
    yield field("field_focus", GOLD, 3, 1.0)
    yield bar("slider_track", 16, mix(INK, "000000", 0.4), mix(NIGHT, INK, 0.5), 0.95)
    yield bar("slider_fill", 16, BRIGHT, GOLD)
    knob = Sprite("slider_knob", 56, 56, 0, DEEP)
    yield knob.fill(knob.disc(27), mix(DEEP, INK, 0.5)).fill(
        knob.disc(25), mix(PARCHMENT, "FFFFFF", 0.3), low=mix(PARCHMENT, GOLD, 0.4)
    ).fill(knob.disc(9), GOLD)
    for name, lit in (("toggle_off", False), ("toggle_on", True)):
        box = Sprite(name, 56, 56)
        box.fill(box.box(56, 56, 12), mix(INK, "000000", 0.25), 0.9).line(box.box(56, 56, 12), 3, GOLD, 1.0 if lit else 0.55)
        if lit:
            box.fill(box.stroke([(-14, 0), (-4, -11), (15, 12)], 8), BRIGHT)
        yield box
    frame = Sprite("progress_frame", 64, 40, (24, 0, 24, 0))
    yield frame.fill(frame.box(64, 40, 20), INK, 0.85).line(frame.box(64, 40, 20), 3, GOLD)
    yield bar("progress_fill", 24, BRIGHT, mix(GOLD, TERRACOTTA, 0.35))
    # Health bars above characters are as thin as possible.
    yield bar("life_track", 14, mix(INK, "000000", 0.5), INK, 0.85)
    yield bar("life_friend", 8, mix(LEAF, PARCHMENT, 0.3), LEAF)
    yield bar("life_foe", 8, mix(DANGER, PARCHMENT, 0.25), DANGER)
    for name, colour, low in (
        ("scroll_track", mix(INK, "000000", 0.4), mix(INK, "000000", 0.4)),
        ("scroll_thumb", GOLD, GOLD),
    ):
        result = Sprite(name, 12, 40, (0, 8, 0, 8), low)
        yield result.fill(result.box(12, 40, 6), colour, 0.5 if name == "scroll_track" else 0.9)
    slot = Sprite("slot", 96, 96, 24)
    yield slot.fill(slot.box(96, 96, 16), INK, 0.75).line(slot.box(96, 96, 16), 3, mix(GOLD, PARCHMENT, 0.2), 0.8)
    wait = Sprite("wait", 128, 128, 0, GOLD)
    turn = (np.degrees(np.arctan2(wait.y, wait.x)) + 360) % 360
    # A ring that becomes more opaque towards its end, and a bright dot at this end.
    wait.fill(np.abs(wait.disc(50)) - 6, GOLD, np.clip(turn / 330, 0, 1) ** 1.4)
    yield wait.fill(wait.disc(6, 50 * math.cos(math.radians(-1)), 50 * math.sin(math.radians(-1))), BRIGHT)


def above_the_game():
    """Draws parts that are shown over the world without a window around them."""
    frame = Sprite("frame", 64, 64, 24, GOLD)
    yield frame.line(frame.box(64, 64, 15), 2, mix(GOLD, INK, 0.45)).line(frame.box(61, 61, 14), 3, mix(GOLD, PARCHMENT, 0.35))
    badge = Sprite("badge", 40, 40, 16, GOLD)
    yield badge.fill(badge.box(40, 40, 12), mix(DEEP, INK, 0.45)).fill(badge.box(36, 36, 10), BRIGHT, low=GOLD)
    ground = Sprite("bar", 32, 32, 15)
    yield ground.fill(ground.box(32, 32, 11), INK, 0.85).line(ground.box(32, 32, 11), 2, mix(GOLD, INK, 0.3), 0.7)
    life = Sprite("bar_fill", 24, 24, 11, "FFFFFF")
    yield life.fill(life.box(24, 24, 8), "FFFFFF", low="CFC9C2")
    skill = Sprite("skill", 96, 96, 24, NIGHT)
    yield skill.fill(skill.box(96, 96, 14), mix(NIGHT, PARCHMENT, 0.1), 0.88, low=mix(NIGHT, INK, 0.3)).line(
        skill.box(96, 96, 14), 3, mix(GOLD, PARCHMENT, 0.3), 0.75
    )
    shade = Sprite("skill_shade", 112, 112)
    yield shade.fill(shade.box(112, 112, 16), INK, 0.72)
    disc = Sprite("round", 144, 144, 0, NIGHT)
    yield disc.fill(disc.disc(71), mix(NIGHT, PARCHMENT, 0.1), 0.8, low=mix(NIGHT, INK, 0.3)).line(
        disc.disc(71), 3, mix(GOLD, PARCHMENT, 0.3), 0.75
    )
    round_shade = Sprite("round_shade", 144, 144)
    yield round_shade.fill(round_shade.disc(69), INK, 0.72)
    strip = Sprite("parchment", 96, 96, 40, PARCHMENT)
    strip.fill(strip.box(96, 96, 14), mix(GOLD, INK, 0.45)).fill(strip.box(92, 92, 12), mix(PARCHMENT, "FFFFFF", 0.15),
                                                                 low=mix(PARCHMENT, GOLD, 0.12))
    yield strip.line(strip.box(80, 80, 8), 2, GOLD, 0.5)


def icon(name):
    return Sprite(name, 64, 64, 0, PARCHMENT)


def speaker(name):
    result = icon(name)
    result.fill(result.box(14, 20, 3, -20, 0), PARCHMENT)
    return result.fill(result.polygon([(-18, -8), (-2, -21), (-2, 21), (-18, 8)]), PARCHMENT)


def icons():
    """Draws icons in the colour of parchment, so that windows can tint them."""
    close = icon("close")
    yield close.fill(np.minimum(close.stroke([(-15, -15), (15, 15)], 8), close.stroke([(-15, 15), (15, -15)], 8)), PARCHMENT)
    sound = speaker("sound")
    yield sound.fill(sound.arc(13, 5, -42, 42), PARCHMENT).fill(sound.arc(24, 5, -42, 42), PARCHMENT)
    mute = speaker("sound_off")
    yield mute.fill(np.minimum(mute.stroke([(9, -9), (25, 9)], 5), mute.stroke([(9, 9), (25, -9)], 5)), PARCHMENT)
    image = icon("picture")
    image.line(image.box(54, 44, 8), 5, PARCHMENT).fill(image.disc(5, 11, 8), PARCHMENT)
    hills = np.minimum(image.polygon([(-21, -16), (6, -16), (-8, 6)]), image.polygon([(-4, -16), (21, -16), (9, -2)]))
    yield image.fill(hills, PARCHMENT)
    gear = icon("settings")
    teeth = np.minimum.reduce(
        [gear.stroke([(0, 0), (23 * math.cos(a), 23 * math.sin(a))], 11) for a in (math.pi * i / 4 for i in range(8))]
    )
    yield gear.fill(np.maximum(np.minimum(gear.disc(20), teeth), -gear.disc(9)), PARCHMENT)
    for name, points in (
        ("arrow_right", [(-7, 14), (8, 0), (-7, -14)]),
        ("arrow_down", [(-14, 7), (0, -8), (14, 7)]),
        ("check", [(-17, 0), (-5, -13), (18, 14)]),
    ):
        result = icon(name)
        yield result.fill(result.stroke(points, 8), PARCHMENT)
    person = icon("person")
    shoulders = np.maximum(person.disc(24, 0, -26), -24 - person.y)  # the upper part of a disc
    yield person.fill(person.disc(12, 0, 13), PARCHMENT).fill(shoulders, PARCHMENT)


def server_states():
    """Draws the states of a server, which differ in shape and colour."""
    grey = mix(NIGHT, PARCHMENT, 0.5)
    for name, colour in (("server_smooth", LEAF), ("server_busy", GOLD), ("server_full", DANGER), ("server_closed", grey)):
        result = Sprite(name, 40, 40, 0, colour)
        result.fill(result.disc(18), colour, 0.28)
        if name == "server_smooth":
            result.fill(result.disc(11), mix(colour, PARCHMENT, 0.15))
        elif name == "server_busy":
            result.line(result.disc(12), 4, colour).fill(np.maximum(result.disc(12), result.y), colour)
        elif name == "server_full":
            result.fill(result.disc(12), colour).fill(result.stroke([(-5, 0), (5, 0)], 4), PARCHMENT)
        else:
            result.line(result.disc(12), 4, colour).fill(result.stroke([(-7, -7), (7, 7)], 4), colour)
        yield result


def pack(sprites):
    """
    Arranges the images in rows, starting with the highest ones. Returns the left and upper edge of each image, and the
    height of all rows.
    """
    x, y, row, places = GAP, GAP, 0, {}
    for sprite in sorted(sprites, key=lambda s: -s.cover.shape[0]):
        height, width = sprite.cover.shape
        if x + width + GAP > WIDTH:
            x, y, row = GAP, y + row + GAP, 0
        places[sprite.name] = (x, y)
        x, row = x + width + GAP, max(row, height)
    return places, y + row + GAP


def write(sprites, out):
    """Writes a file with all images, and another one with their positions."""
    places, size = pack(sprites)
    image = np.zeros((size, WIDTH, 4))
    entries = []
    for sprite in sprites:
        (x, y), (height, width) = places[sprite.name], sprite.cover.shape
        image[y : y + height, x : x + width] = np.dstack((sprite.colour, sprite.cover))
        entry = {"name": sprite.name, "rect": [x, size - y - height, width, height]}
        if any(sprite.border):
            entry["border"] = sprite.border
        entries.append(entry)
    pixels.save(image, out + ".png")
    with open(out + ".sprites.json", "w") as file:
        rows = ",\n".join("    " + json.dumps(entry) for entry in entries)
        file.write('{\n  "pixelsPerUnit": 200,\n  "sprites": [\n' + rows + "\n  ]\n}\n")


if __name__ == "__main__":
    write([*panels(), *buttons(), *controls(), *above_the_game(), *icons(), *server_states()], OUT)

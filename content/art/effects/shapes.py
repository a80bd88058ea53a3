"""Draws the shapes that particles are made of: white, in two flat tones, so that an effect can give them any colour."""

import math
import os

import numpy as np
from PIL import Image

OUT = os.path.join(os.path.dirname(os.path.abspath(__file__)), "../../resources/Prefab/Effect/Shapes")
SHADE, RIM = 0.8, 0.4


class Sheet:
    """A square from -1 to 1, with its middle in the middle."""

    def __init__(self, size=64):
        self.size = size
        y, x = np.mgrid[0:size, 0:size]
        self.x, self.y = (x + 0.5) / size * 2 - 1, 1 - (y + 0.5) / size * 2
        self.far, self.angle = np.hypot(self.x, self.y), np.degrees(np.arctan2(self.y, self.x)) % 360

    def cover(self, distance):
        """From the distance to an edge, negative inside, to a smooth edge of a pixel and a half."""
        return np.clip(0.5 - distance * self.size / 3, 0, 1)

    def circle(self, cx, cy, radius):
        return np.hypot(self.x - cx, self.y - cy) - radius

    def ring(self, radius, half):
        return self.cover(np.abs(self.far - radius) - half)

    def arrow(self, half, wide):
        """The distance to the edge of one that points up."""
        return np.maximum(np.abs(np.abs(self.x) * 0.8 + self.y - 0.3) - half, np.abs(self.x) - wide)

    def save(self, name, cover, shaded=0.0, shade=SHADE):
        tone = (1 - (1 - shade) * shaded) * np.ones_like(self.x)
        picture = np.dstack([tone, tone, tone, np.clip(cover, 0, 1)])
        Image.fromarray((picture * 255 + 0.5).astype(np.uint8)).save(os.path.join(OUT, name + ".png"), optimize=True)


def small():
    s = Sheet()
    # A slender leaf whose fold catches the light on one side.
    s.save("petal", s.cover(np.abs(s.x) - 0.42 * (1 - np.abs(s.y) ** 1.7) + 0.04), s.cover(-s.x))
    # Three round heaps, darker below.
    puff = np.minimum.reduce([s.circle(-0.35, -0.15, 0.5), s.circle(0.38, -0.2, 0.45), s.circle(0.02, 0.25, 0.55)])
    lit = np.maximum.reduce([-s.circle(-0.25, 0.05, 0.5), -s.circle(0.42, 0.0, 0.42), -s.circle(0.1, 0.4, 0.5)])
    s.save("puff", s.cover(puff), s.cover(lit))
    s.save("ring", s.ring(0.82, 0.09))
    # Four points, for what twinkles.
    s.save("star", s.cover(np.abs(s.x) ** 0.55 + np.abs(s.y) ** 0.55 - 0.96))
    # What shines: it adds light, so it may be soft.
    s.save("glow", np.clip(1 - s.far, 0, 1) ** 2)
    # An arrow on the ground, for what comes along there.
    s.save("arrow", s.cover(s.arrow(0.26, 0.86)))
    # A flake of snow: six arms, with a pair of twigs each.
    arm = np.abs((s.angle + 30) % 60 - 30) * math.pi / 180
    along, aside = s.far * np.cos(arm), s.far * np.sin(arm)
    twigs = np.minimum(np.abs(aside - (along - 0.32) * 0.8), np.abs(aside - (along - 0.58) * 0.8)) - 0.05
    twigs = np.maximum(twigs, np.maximum(aside - 0.24, -aside))
    s.save("flake", s.cover(np.minimum(np.maximum(aside - 0.075, along - 0.92), twigs)))


def large():
    """What is several metres wide in the game, or has fine lines."""
    s = Sheet(128)
    # An arrow that leads the hero: its dark rim parts it from ground of its own colour.
    s.save("way", s.cover(s.arrow(0.3, 0.9)), s.cover(-s.arrow(0.215, 0.815)), RIM)
    # The air behind a blade that goes round against the clock: faint at its end, pointed where the blade is.
    way = np.clip(s.angle / 260, 0, 1) * (s.angle < 260)
    half = 0.075 * way * np.sqrt(np.clip((1 - way) / 0.16, 0, 1))
    s.save("slash", s.cover(np.abs(s.far - 0.9) - half) * way**1.3 * (half > 0.006))
    # "Stay away": a ring with teeth that point inwards, on a faint disc.
    s = Sheet(256)
    tooth = np.abs((s.angle % 15) - 7.5) / 7.5
    teeth = np.maximum(0.70 + 0.13 * tooth - s.far, s.far - 0.84)
    cover = 0.14 + 0.16 * np.clip(s.far, 0, 1) ** 3
    for part, strength in ((s.ring(0.95, 0.025), 1), (s.ring(0.645, 0.008), 0.8), (s.cover(teeth), 0.6)):
        cover = np.maximum(cover, part * strength)
    s.save("warning", cover * s.cover(s.far - 0.975))
    # The same for a way as broad as a beast, which goes along it: in place of teeth two arrows.
    s = Sheet(128)
    across, along = np.abs(s.x) - 0.42, np.abs(s.y) - 0.65
    edge = np.hypot(np.maximum(across, 0), np.maximum(along, 0)) + np.minimum(np.maximum(across, along), 0) - 0.3
    cover = 0.2 + 0.2 * np.clip(1 + edge / 0.72, 0, 1) ** 3
    for tip in (0.08, 0.72):
        arrow = np.maximum(np.abs(np.abs(s.x) * 0.8 + s.y - tip + 0.11) - 0.11, np.abs(s.x) - 0.5)
        cover = np.maximum(cover, 0.6 * s.cover(arrow))
    s.save("warning_way", np.maximum(cover, s.cover(np.abs(edge + 0.045) - 0.035)) * s.cover(edge))


if __name__ == "__main__":
    os.makedirs(OUT, exist_ok=True)
    small()
    large()

"""
Draws the textures of particles. They are white with two brightness levels, so that each effect can choose the colour.
"""

import math
import os

import numpy as np
from PIL import Image

OUT = os.path.join(os.path.dirname(os.path.abspath(__file__)), "../../resources/Prefab/Effect/Shapes")
SHADE, RIM = 0.8, 0.4


class Sheet:
    """A square image with coordinates from -1 to 1, and the origin in its centre."""

    def __init__(self, size=64):
        self.size = size
        y, x = np.mgrid[0:size, 0:size]
        self.x, self.y = (x + 0.5) / size * 2 - 1, 1 - (y + 0.5) / size * 2
        self.radius, self.angle = np.hypot(self.x, self.y), np.degrees(np.arctan2(self.y, self.x)) % 360

    def cover(self, distance):
        """
        Converts the distance to an edge, which is negative inside, to an opacity. The edge is about one and a half
        pixels soft.
        """
        return np.clip(0.5 - distance * self.size / 3, 0, 1)

    def circle(self, cx, cy, radius):
        """Returns the distance to the edge of a circle."""
        return np.hypot(self.x - cx, self.y - cy) - radius

    def ring(self, radius, half_width):
        """Returns the opacity of a ring around the centre."""
        return self.cover(np.abs(self.radius - radius) - half_width)

    def arrow(self, half_height, half_width):
        """Returns the distance to the edge of an arrow that points upwards."""
        return np.maximum(np.abs(np.abs(self.x) * 0.8 + self.y - 0.3) - half_height, np.abs(self.x) - half_width)

    def save(self, name, cover, shaded=0.0, shade=SHADE):
        """
        Saves an image with an opacity for each pixel. `shaded` says from 0 to 1 which pixels are darker, and `shade` is
        their brightness.
        """
        tone = (1 - (1 - shade) * shaded) * np.ones_like(self.x)
        image = np.dstack([tone, tone, tone, np.clip(cover, 0, 1)])
        Image.fromarray((image * 255 + 0.5).astype(np.uint8)).save(os.path.join(OUT, name + ".png"), optimize=True)


def draw_small():
    s = Sheet()
    # A narrow leaf with one brighter half.
    s.save("petal", s.cover(np.abs(s.x) - 0.42 * (1 - np.abs(s.y) ** 1.7) + 0.04), s.cover(-s.x))
    # A cloud of three round parts, which is darker at the bottom.
    puff = np.minimum.reduce([s.circle(-0.35, -0.15, 0.5), s.circle(0.38, -0.2, 0.45), s.circle(0.02, 0.25, 0.55)])
    lit = np.maximum.reduce([-s.circle(-0.25, 0.05, 0.5), -s.circle(0.42, 0.0, 0.42), -s.circle(0.1, 0.4, 0.5)])
    s.save("puff", s.cover(puff), s.cover(lit))
    s.save("ring", s.ring(0.82, 0.09))
    # A star with four points, for sparkles.
    s.save("star", s.cover(np.abs(s.x) ** 0.55 + np.abs(s.y) ** 0.55 - 0.96))
    # A soft spot of light.
    s.save("glow", np.clip(1 - s.radius, 0, 1) ** 2)
    # An arrow on the ground, for attacks that move along it.
    s.save("arrow", s.cover(s.arrow(0.26, 0.86)))
    # A snowflake: six arms with a pair of small branches each.
    arm = np.abs((s.angle + 30) % 60 - 30) * math.pi / 180
    along, aside = s.radius * np.cos(arm), s.radius * np.sin(arm)
    twigs = np.minimum(np.abs(aside - (along - 0.32) * 0.8), np.abs(aside - (along - 0.58) * 0.8)) - 0.05
    twigs = np.maximum(twigs, np.maximum(aside - 0.24, -aside))
    s.save("flake", s.cover(np.minimum(np.maximum(aside - 0.075, along - 0.92), twigs)))


def draw_large():
    """Draws the textures that are several metres wide in the game or have fine lines."""
    s = Sheet(128)
    # An arrow that shows the hero the way. Its dark edge keeps it visible on ground of a similar colour.
    s.save("way", s.cover(s.arrow(0.3, 0.9)), s.cover(-s.arrow(0.215, 0.815)), RIM)
    # The trail of a blade that moves counterclockwise: nearly transparent at its end, and pointed at the blade.
    progress = np.clip(s.angle / 260, 0, 1) * (s.angle < 260)
    half = 0.075 * progress * np.sqrt(np.clip((1 - progress) / 0.16, 0, 1))
    s.save("slash", s.cover(np.abs(s.radius - 0.9) - half) * progress**1.3 * (half > 0.006))
    # The warning for a round area: a ring with teeth that point inwards, on a nearly transparent disc.
    s = Sheet(256)
    tooth = np.abs((s.angle % 15) - 7.5) / 7.5
    teeth = np.maximum(0.70 + 0.13 * tooth - s.radius, s.radius - 0.84)
    cover = 0.14 + 0.16 * np.clip(s.radius, 0, 1) ** 3
    for part, strength in ((s.ring(0.95, 0.025), 1), (s.ring(0.645, 0.008), 0.8), (s.cover(teeth), 0.6)):
        cover = np.maximum(cover, part * strength)
    s.save("warning", cover * s.cover(s.radius - 0.975))
    # The warning for the path of a charging monster, with two arrows instead of teeth.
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
    draw_small()
    draw_large()

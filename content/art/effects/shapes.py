"""Draws the shapes that particles are made of: white, in two flat tones, so that an effect can give them any colour."""

import os

import numpy as np
from PIL import Image

OUT = os.path.join(os.path.dirname(os.path.abspath(__file__)), "../../resources/Prefab/Effect/Shapes")
SIZE = 64
SHADE = 0.8

y, x = np.mgrid[0:SIZE, 0:SIZE]
x, y = (x + 0.5) / SIZE * 2 - 1, 1 - (y + 0.5) / SIZE * 2


def cover(distance):
    """From the distance to an edge, negative inside, to a smooth edge of a pixel and a half."""
    return np.clip(0.5 - distance * SIZE / 3, 0, 1)


def save(name, distance, shaded):
    tone = 1 - (1 - SHADE) * shaded
    picture = np.dstack([tone, tone, tone, cover(distance)])
    Image.fromarray((picture * 255 + 0.5).astype(np.uint8)).save(os.path.join(OUT, name + ".png"), optimize=True)


def circle(cx, cy, radius):
    return np.hypot(x - cx, y - cy) - radius


os.makedirs(OUT, exist_ok=True)
# A slender leaf whose fold catches the light on one side.
save("petal", np.abs(x) - 0.42 * (1 - np.abs(y) ** 1.7) + 0.04, cover(-x))
# Three round heaps, darker below.
puff = np.minimum.reduce([circle(-0.35, -0.15, 0.5), circle(0.38, -0.2, 0.45), circle(0.02, 0.25, 0.55)])
save("puff", puff, cover(np.maximum.reduce([-circle(-0.25, 0.05, 0.5), -circle(0.42, 0.0, 0.42), -circle(0.1, 0.4, 0.5)])))
save("ring", np.abs(circle(0, 0, 0.82)) - 0.09, 0 * x)
# Four points, for what twinkles.
save("star", np.abs(x) ** 0.55 + np.abs(y) ** 0.55 - 0.96, 0 * x)

"""Paints the image of northern lights that a hero with full power reflects. It covers all directions."""

import os
import sys

import numpy as np
from PIL import Image

sys.path.insert(0, os.path.join(os.path.dirname(os.path.abspath(__file__)), ".."))

from kit.palette import GOLD, MANA, NIGHT, PARCHMENT, SKY, rgb

TARGET = os.path.join(os.path.dirname(os.path.abspath(__file__)), "../../resources/CharacterSet/flow.cubemap")
WIDTH, HEIGHT = 256, 128

# The direction of each pixel: the angle around the vertical axis, and the height from -1 to 1.
around = (np.arange(WIDTH) + 0.5) / WIDTH * 2 * np.pi
up = 1 - (np.arange(HEIGHT)[:, None] + 0.5) / HEIGHT * 2


def veil(middle, width, waves, start):
    """
    Returns the opacity of a wavy band of light around the whole sky. Its lower edge is sharp, and its upper edge soft.
    """
    distance = up - middle - 0.16 * np.sin(waves * around + start) - 0.07 * np.sin((waves + 2) * around)
    return np.clip(1 - distance / width, 0, 1) * np.clip(distance * HEIGHT / 3, 0, 1)


picture = np.broadcast_to(np.array(rgb(NIGHT)), (HEIGHT, WIDTH, 3))
for colour, share in ((MANA, veil(-0.5, 0.7, 2, 0.0)), (SKY, veil(-0.05, 0.5, 3, 1.0)), (GOLD, veil(0.3, 0.3, 2, 2.5)),
                      (PARCHMENT, veil(0.55, 0.25, 3, 4.0))):
    picture = picture + (np.array(rgb(colour)) - picture) * share[..., None]

os.makedirs(os.path.dirname(TARGET), exist_ok=True)
Image.fromarray((picture * 255 + 0.5).astype(np.uint8)).save(TARGET, format="PNG", optimize=True)

"""
Draws the icon of the window: a kestrel in front of a morning sky and hills. It must be recognisable with a size of 16
pixels.
"""

import os
import sys

import numpy as np
from scipy.ndimage import zoom

sys.path.insert(0, os.path.join(os.path.dirname(os.path.abspath(__file__)), ".."))

from interface.skin import Sprite
from kit import pixels
from kit.palette import GOLD, INK, LEAF, MANA, PARCHMENT, SKY, mix
from launch.logo import bird, blend_over, grow

OUT = os.path.join(os.path.dirname(os.path.abspath(__file__)), "../../package/icon.png")
SIZE, TIMES = 256, 2
# The size of the bird, as a share of the icon.
SPAN = 0.84


def ground(size):
    """Returns a rounded tile with a golden border."""
    tile = Sprite("icon", size, size, 0, INK)
    shape = tile.box(size, size, size * 0.2)
    tile.fill(shape, mix(SKY, MANA, 0.35), low=mix(PARCHMENT, GOLD, 0.35))
    for x, y, radius, colour in (
        (-0.42, -0.86, 0.62, mix(LEAF, SKY, 0.3)),
        (0.40, -1.02, 0.72, LEAF),
    ):
        tile.fill(np.maximum(shape, tile.disc(size * radius, size * x, size * y)), colour)
    return tile.line(shape, size * 0.03, GOLD)


def centred(feathers, shape, size):
    """Returns the bird with the right size, in the centre of a square."""
    rows, columns = (np.flatnonzero(shape.max(axis) > 0.5) for axis in (1, 0))
    half = int(max(np.ptp(rows), np.ptp(columns)) / SPAN / 2)  # half the width of the square around the bird
    y, x = (rows[0] + rows[-1]) // 2, (columns[0] + columns[-1]) // 2
    result = np.dstack((feathers * shape[..., None], shape))
    # With a margin of this width on all sides, the square begins at x and y.
    result = np.pad(result, ((half, half), (half, half), (0, 0)))[y : y + 2 * half, x : x + 2 * half]
    result = zoom(result, (size / len(result), size / len(result), 1), order=1)
    return result[..., :3] / np.maximum(result[..., 3:], 1e-6), result[..., 3]


def draw():
    size = SIZE * TIMES
    tile = ground(size)
    feathers, shape = centred(*bird(int(size * 1.5)), size)
    outline = grow(shape, size * 0.022)
    canvas, total = blend_over(tile.colour, tile.cover, pixels.tint(INK), outline * tile.cover)
    canvas, total = blend_over(canvas, total, feathers, shape * tile.cover)
    return pixels.shrink(np.dstack((canvas * total[..., None], total)), TIMES)


if __name__ == "__main__":
    picture = draw()
    picture[..., :3] /= np.maximum(picture[..., 3:], 1e-6)
    pixels.save(picture, OUT)

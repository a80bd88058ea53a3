"""The window's icon: the kestrel before a morning sky, over the valley's hills. It has to be known at 16 pixels too."""

import os
import sys

import numpy as np
from scipy.ndimage import zoom

sys.path.insert(0, os.path.join(os.path.dirname(os.path.abspath(__file__)), ".."))

from interface.skin import Sprite
from kit import painting
from kit.palette import GOLD, INK, LEAF, PARCHMENT, SKY, mix
from launch.logo import bird, grown, lay

OUT = os.path.join(os.path.dirname(os.path.abspath(__file__)), "../../package/icon.png")
SIZE, TIMES = 256, 2
# The bird's larger side in the tile.
SPAN = 0.84


def ground(size):
    """A rounded tile with a golden rim."""
    tile = Sprite("icon", size, size, 0, INK)
    shape = tile.box(size, size, size * 0.2)
    tile.fill(shape, mix(SKY, "4C8DD8", 0.35), low=mix(PARCHMENT, GOLD, 0.35))
    for x, y, radius, colour in (
        (-0.42, -0.86, 0.62, mix(LEAF, SKY, 0.3)),
        (0.40, -1.02, 0.72, LEAF),
    ):
        tile.fill(np.maximum(shape, tile.disc(size * radius, size * x, size * y)), colour)
    return tile.line(shape, size * 0.03, GOLD)


def centred(feathers, shape, size):
    """The bird as large as it shall be, in the middle of a square."""
    rows, columns = (np.flatnonzero(shape.max(axis) > 0.5) for axis in (1, 0))
    reach = int(max(np.ptp(rows), np.ptp(columns)) / SPAN / 2)
    y, x = (rows[0] + rows[-1]) // 2, (columns[0] + columns[-1]) // 2
    made = np.dstack((feathers * shape[..., None], shape))
    made = np.pad(made, ((reach, reach), (reach, reach), (0, 0)))[y : y + 2 * reach, x : x + 2 * reach]
    made = zoom(made, (size / len(made), size / len(made), 1), order=1)
    return made[..., :3] / np.maximum(made[..., 3:], 1e-6), made[..., 3]


def draw():
    size = SIZE * TIMES
    tile = ground(size)
    feathers, shape = centred(*bird(int(size * 1.5)), size)
    outline = grown(shape, size * 0.022)
    canvas, total = lay(tile.colour, tile.cover, painting.tint(INK), outline * tile.cover)
    canvas, total = lay(canvas, total, feathers, shape * tile.cover)
    return painting.shrink(np.dstack((canvas * total[..., None], total)), TIMES)


if __name__ == "__main__":
    picture = draw()
    picture[..., :3] /= np.maximum(picture[..., 3:], 1e-6)
    painting.save(picture, OUT)

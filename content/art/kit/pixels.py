"""
Paints images from the passes of a rendered scene, and saves them. This module doesn't need Blender. The modules
`painting` and `snapshot` render the passes.
"""

import os

import numpy as np
from PIL import Image

from .palette import rgb


def soft(low, high, x):
    t = np.clip((x - low) / (high - low), 0, 1)
    return t * t * (3 - 2 * t)


def blend(a, b, t):
    return a + (b - a) * (t[..., None] if np.ndim(t) == 2 else t)


def display(linear):
    linear = np.clip(linear, 0, 1)
    return np.where(linear <= 0.0031308, linear * 12.92, 1.055 * linear ** (1 / 2.4) - 0.055)


def light(passes, key=(1.14, 1.03, 0.82), shadow=(0.58, 0.63, 0.84)):
    """Returns the colours of the surfaces with light in two soft steps, without fog."""
    cover = np.maximum(passes["cover"][..., :1], 1e-3)
    colour = display(passes["colour"] / cover)
    sun = passes["sun"].mean(-1) / cover[..., 0]
    nook = soft(0.15, 0.95, passes["nook"].mean(-1) / cover[..., 0])
    lit = 0.72 * soft(0.10, 0.30, sun) + 0.28 * soft(0.50, 0.80, sun)
    tone = blend(np.array(shadow), np.array(key), lit) * blend(np.array((0.66, 0.68, 0.84)), np.ones(3), nook)
    return colour * tone


def shrink(image, times):
    height, width = image.shape[0] // times, image.shape[1] // times
    return image.reshape(height, times, width, times, -1).mean((1, 3))


def save(picture, path, quality=90):
    os.makedirs(os.path.dirname(path), exist_ok=True)
    image = Image.fromarray((np.clip(picture, 0, 1) * 255 + 0.5).astype(np.uint8))
    image.save(path, **({"quality": quality, "subsampling": 0, "optimize": True} if path.endswith(".jpg") else {}))


def tint(colour):
    return np.array(rgb(colour))

"""
Paints images from the passes of a rendered scene, and saves them. This module doesn't need Blender. The modules
`painting` and `snapshot` render the passes.
"""

import os

import numpy as np
from PIL import Image

from .palette import rgb


def smoothstep(low, high, x):
    """Does the same as `solid.smoothstep`, for a whole array."""
    t = np.clip((x - low) / (high - low), 0, 1)
    return t * t * (3 - 2 * t)


def blend(a, b, t):
    """Returns a mixture of two images or colours: `a` where t is 0, `b` where t is 1."""
    return a + (b - a) * (t[..., None] if np.ndim(t) == 2 else t)


def to_display(linear):
    """Converts linear values to those that a screen shows. This is the inverse of `palette.linear`."""
    linear = np.clip(linear, 0, 1)
    return np.where(linear <= 0.0031308, linear * 12.92, 1.055 * linear ** (1 / 2.4) - 0.055)


def light(passes, key=(1.14, 1.03, 0.82), shadow=(0.58, 0.63, 0.84)):
    """Returns the colours of the surfaces with light in two soft steps, without fog."""
    cover = np.maximum(passes["cover"][..., :1], 1e-3)
    colour = to_display(passes["colour"] / cover)
    sun = passes["sun"].mean(-1) / cover[..., 0]
    openness = smoothstep(0.15, 0.95, passes["openness"].mean(-1) / cover[..., 0])
    lit = 0.72 * smoothstep(0.10, 0.30, sun) + 0.28 * smoothstep(0.50, 0.80, sun)
    tone = blend(np.array(shadow), np.array(key), lit) * blend(np.array((0.66, 0.68, 0.84)), np.ones(3), openness)
    return colour * tone


def shrink(image, times):
    """Returns an image with a fraction of its width and height. Images are drawn larger, so that edges become smooth."""
    height, width = image.shape[0] // times, image.shape[1] // times
    return image.reshape(height, times, width, times, -1).mean((1, 3))


def save(picture, path, quality=90):
    """Saves an image as .png or .jpg. `quality` is only for .jpg."""
    os.makedirs(os.path.dirname(path), exist_ok=True)
    image = Image.fromarray((np.clip(picture, 0, 1) * 255 + 0.5).astype(np.uint8))
    if path.endswith(".jpg"):
        image.save(path, quality=quality, subsampling=0, optimize=True)
    else:
        image.save(path)


def tint(colour):
    """Returns a colour of the palette as an array."""
    return np.array(rgb(colour))

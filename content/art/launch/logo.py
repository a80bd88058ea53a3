"""Draws the logo: the game's name and a kestrel, on a transparent background."""

import math
import os
import sys
from xml.etree import ElementTree

import bpy
import numpy as np
from PIL import Image, ImageDraw, ImageFont
from scipy.ndimage import distance_transform_edt, gaussian_filter

sys.path.insert(0, os.path.join(os.path.dirname(os.path.abspath(__file__)), ".."))

from kit import painting, pixels, scenery
from kit.pixels import blend, smoothstep, tint
from kit.palette import GOLD, INK, PARCHMENT, TERRACOTTA, mix
from kit.solid import place

CONTENT = os.path.join(os.path.dirname(os.path.abspath(__file__)), "../..")
FACE = os.path.join(CONTENT, "resources/Fonts/AveriaSerif-Bold.ttf")
NAME = ElementTree.parse(os.path.join(CONTENT, "../Directory.Build.props")).findtext("PropertyGroup/Product")
WIDTH, HEIGHT, TIMES = 1024, 384, 2
# The width and height of the separate image of the kestrel, and how far it extends beyond the logo at the top and on
# the right.
BIRD, MARGIN = (384, 384), 64


def bird(size):
    """Renders the kestrel. Returns its colours and its opacity."""
    bpy.ops.wm.read_factory_settings(use_empty=True)
    obj = place(scenery.kestrel(0.25).mesh("kestrel"))
    obj.rotation_euler = [math.radians(angle) for angle in (62, 126, -10)]
    painting.sunlight((0.5, 0.7, -0.5))
    painting.add_camera((0, -4, 0), (0, 0, 0), 90)
    bpy.context.view_layer.update()
    passes = painting.render_passes(size, size, 24)
    return pixels.light(passes), passes["cover"][..., 0]


def letters(width, height, text, size, left, base):
    """Returns the mask of a text. The text is smaller than `size` if it wouldn't fit otherwise."""
    size *= min(1, (width - 1.5 * left) / ImageFont.truetype(FACE, size).getlength(text))
    mask = Image.new("L", (width, height))
    ImageDraw.Draw(mask).text((left, base), text, 255, ImageFont.truetype(FACE, int(size)), anchor="ls")
    return np.asarray(mask, np.float32) / 255


def grow(mask, by):
    """Returns a mask that extends further by a number of pixels."""
    return np.clip(by + 0.5 - distance_transform_edt(mask < 0.5), 0, 1)


def blend_over(canvas, cover, colour, mask):
    """Paints a colour on the canvas. The mask is its opacity."""
    total = mask + cover * (1 - mask)
    share = (mask / np.maximum(total, 1e-6))[..., None]
    return canvas * (1 - share) + colour * share, total


def layers():
    """
    Returns the mask of the name, and the colours and the mask of the kestrel. All of them have the size of the whole
    logo.
    """
    width, height = WIDTH * TIMES, HEIGHT * TIMES
    name = letters(width, height, NAME, 250 * TIMES, 46 * TIMES, 318 * TIMES)
    size = 330 * TIMES
    colours, cover = bird(size)
    feathers, shape = np.zeros((height, width, 3)), np.zeros((height, width))
    # The kestrel begins above the logo, and ends to the right of it. These parts are cut off.
    x, above = 706 * TIMES, 54 * TIMES
    visible_width, visible_height = min(size, width - x), size - above
    feathers[:visible_height, x : x + visible_width] = colours[above:, :visible_width]
    shape[:visible_height, x : x + visible_width] = cover[above:, :visible_width]
    return name, feathers, shape


def draw(name, feathers, shape):
    """Returns the logo with a shadow and an outline. The parameters are the results of `layers`."""
    height, width = name.shape
    outline = grow(np.maximum(name, shape), 7 * TIMES)
    canvas, total = np.zeros((height, width, 3)) + tint(INK), np.zeros((height, width))
    canvas, total = blend_over(canvas, total, tint(INK), 0.45 * gaussian_filter(np.roll(outline, 6 * TIMES, 0), 9 * TIMES))
    canvas, total = blend_over(canvas, total, tint(INK), outline)
    rise = np.linspace(1, 0, height)[:, None] * np.ones((1, width))
    gold = blend(tint(mix(GOLD, TERRACOTTA, 0.42)), tint(GOLD), smoothstep(0.16, 0.42, rise))
    gold = blend(gold, tint(mix(GOLD, PARCHMENT, 0.85)), smoothstep(0.42, 0.74, rise))
    canvas, total = blend_over(canvas, total, gold, name)
    inner = np.clip(name - np.roll(name, 3 * TIMES, 0), 0, 1)
    canvas, total = blend_over(canvas, total, tint("FFFFFF"), 0.55 * inner)
    if shape.any():
        canvas, total = blend_over(canvas, total, tint(INK), grow(shape, 5 * TIMES))
    canvas, total = blend_over(canvas, total, feathers, shape)
    image = pixels.shrink(np.dstack((canvas * total[..., None], total)), TIMES)
    image[..., :3] /= np.maximum(image[..., 3:], 1e-6)
    return image


if __name__ == "__main__":
    name, feathers, shape = layers()
    picture = draw(name, feathers, shape)
    for folder in ("resources/Loading", "package"):
        pixels.save(picture, os.path.join(CONTENT, folder, "logo.png"))
    # The login page shows the name and the kestrel as separate images, because the kestrel moves there.
    nothing = np.zeros_like(name)
    pixels.save(draw(name, feathers, nothing), os.path.join(CONTENT, "resources/Loading/name.png"))
    margins = ((MARGIN * TIMES, MARGIN * TIMES), (0, MARGIN * TIMES))
    kestrel = draw(np.pad(nothing, margins), np.pad(feathers, (*margins, (0, 0))), np.pad(shape, margins))
    pixels.save(kestrel[: BIRD[1], -BIRD[0] :], os.path.join(CONTENT, "resources/Loading/kestrel.png"))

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
from kit.pixels import blend, soft, tint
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
    x, y = 706 * TIMES, -54 * TIMES
    top = max(0, -y)
    right = min(size, width - x)
    feathers[: size + y, x : x + right] = colours[top : top + height, :right]
    shape[: size + y, x : x + right] = cover[top : top + height, :right]
    return name, feathers, shape


def draw(name, feathers, shape):
    height, width = name.shape
    outline = grow(np.maximum(name, shape), 7 * TIMES)
    canvas, total = np.zeros((height, width, 3)) + tint(INK), np.zeros((height, width))
    canvas, total = blend_over(canvas, total, tint(INK), 0.45 * gaussian_filter(np.roll(outline, 6 * TIMES, 0), 9 * TIMES))
    canvas, total = blend_over(canvas, total, tint(INK), outline)
    rise = np.linspace(1, 0, height)[:, None] * np.ones((1, width))
    gold = blend(tint(mix(GOLD, TERRACOTTA, 0.42)), tint(GOLD), soft(0.16, 0.42, rise))
    gold = blend(gold, tint(mix(GOLD, PARCHMENT, 0.85)), soft(0.42, 0.74, rise))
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
    pixels.save(draw(name, feathers, 0 * shape), os.path.join(CONTENT, "resources/Loading/name.png"))
    room = ((MARGIN * TIMES,) * 2, (0, MARGIN * TIMES))
    alone = draw(np.pad(0 * name, room), np.pad(feathers, (*room, (0, 0))), np.pad(shape, room))
    pixels.save(alone[: BIRD[1], -BIRD[0] :], os.path.join(CONTENT, "resources/Loading/kestrel.png"))

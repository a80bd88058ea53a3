"""The sky, fog and light of the launch pictures: a golden morning above the clouds."""

import bpy
import numpy as np

from .painting import glow
from .palette import GOLD, MANA, PARCHMENT, SKY, TERRACOTTA, mix
from .pixels import blend, light, soft, tint

DAWN = np.array((-0.60, 0.80, 0.06))  # the direction in which the horizon glows


def morning(passes, camera, clouds=(25, 11), clear=70, reach=1400):
    """
    Paints light, fog, sky and glow of a golden morning, and returns the picture. `clouds` contains the two heights
    between which the sea of clouds begins. The air is clear up to the distance `clear`, and the fog increases over
    `reach` metres behind it.
    """
    height, width = passes["cover"].shape[:2]
    eye = camera.location
    rays = sight(camera, width, height)
    facing = np.clip((rays * DAWN / np.linalg.norm(DAWN)).sum(-1), 0, 1)
    warm = facing**4

    up = np.clip(rays[..., 2], -0.1, 1)
    sky = blend(tint(mix(PARCHMENT, GOLD, 0.22)), tint(mix(SKY, PARCHMENT, 0.50)), soft(0.0, 0.16, up))
    sky = blend(sky, tint(mix(SKY, PARCHMENT, 0.10)), soft(0.12, 0.30, up))
    sky = blend(sky, tint(mix(SKY, MANA, 0.42)), soft(0.24, 0.55, up))
    sky = blend(sky, tint(mix(GOLD, PARCHMENT, 0.5)), 0.9 * warm * (1 - soft(0.06, 0.42, up)))
    sky = blend(
        sky, tint(mix(TERRACOTTA, PARCHMENT, 0.55)), 0.35 * facing**2 * soft(0.0, 0.08, up) * (1 - soft(0.08, 0.24, up))
    )

    place = passes["place"] / np.maximum(passes["cover"][..., :1], 1e-3)
    offset = place - np.array(eye)
    distance = np.sqrt((offset**2).sum(-1))
    fog = blend(tint(mix(SKY, PARCHMENT, 0.42)), tint(mix(PARCHMENT, GOLD, 0.30)), np.clip(warm * 1.3 + 0.08, 0, 1))
    fog = blend(fog, tint(mix(PARCHMENT, GOLD, 0.16)), soft(2000, 9000, distance))
    thickness = 1 - np.exp(-np.clip(distance - clear, 0, None) / reach)
    high_clouds = soft(280, 420, place[..., 2]) * soft(1900, 2200, distance) * soft(2700, 2600, distance)
    thickness *= 1 - 0.62 * high_clouds
    low = soft(*clouds, place[..., 2]) * soft(clear * 0.65, clear * 2.1, distance) * 0.62
    wash = soft(260, 0, place[..., 2]) * soft(500, 1600, distance) * 0.5
    amount = 1 - (1 - thickness) * (1 - low) * (1 - wash)
    surface = blend(light(passes), fog, amount)

    image = blend(sky, surface, passes["cover"][..., 0])
    image = glow(image, 0.93, 0.8, width / 400)
    image += 0.20 * (facing**12)[..., None] * tint(GOLD)
    return image


def sight(camera, width, height):
    """Returns the viewing direction of each pixel."""
    corners = [camera.matrix_world.to_3x3() @ p for p in camera.data.view_frame(scene=bpy.context.scene)]
    right_top, right_low, left_low, left_top = (np.array(c) for c in corners)
    across = (np.arange(width) + 0.5)[None, :, None] / width
    down = (np.arange(height) + 0.5)[:, None, None] / height
    rays = left_top + across * (right_top - left_top) + down * (left_low - left_top)
    return rays / np.linalg.norm(rays, axis=-1, keepdims=True)

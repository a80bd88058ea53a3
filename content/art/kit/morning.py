"""The sky, fog and light of the launch pictures: a golden morning above the clouds."""

import bpy
import numpy as np

from .painting import glow
from .palette import GOLD, MANA, PARCHMENT, SKY, TERRACOTTA, mix
from .pixels import blend, light, smoothstep, tint

DAWN = np.array((-0.60, 0.80, 0.06))  # the direction in which the horizon glows


def morning(passes, camera, clouds=(25, 11), clear=70, reach=1400):
    """
    Paints light, fog, sky and glow of a golden morning, and returns the picture. `clouds` contains the two heights
    between which the sea of clouds begins. The air is clear up to the distance `clear`, and the fog increases over
    `reach` metres behind it.
    """
    height, width = passes["cover"].shape[:2]
    eye = camera.location
    rays = get_view_directions(camera, width, height)
    facing = np.clip((rays * DAWN / np.linalg.norm(DAWN)).sum(-1), 0, 1)  # 1 in the direction of the dawn
    warm = facing**4

    # The sky, from the horizon upwards.
    up = np.clip(rays[..., 2], -0.1, 1)
    sky = blend(tint(mix(PARCHMENT, GOLD, 0.22)), tint(mix(SKY, PARCHMENT, 0.50)), smoothstep(0.0, 0.16, up))
    sky = blend(sky, tint(mix(SKY, PARCHMENT, 0.10)), smoothstep(0.12, 0.30, up))
    sky = blend(sky, tint(mix(SKY, MANA, 0.42)), smoothstep(0.24, 0.55, up))
    sky = blend(sky, tint(mix(GOLD, PARCHMENT, 0.5)), 0.9 * warm * (1 - smoothstep(0.06, 0.42, up)))
    sky = blend(
        sky, tint(mix(TERRACOTTA, PARCHMENT, 0.55)), 0.35 * facing**2 * smoothstep(0.0, 0.08, up) * (1 - smoothstep(0.08, 0.24, up))
    )

    position = passes["position"] / np.maximum(passes["cover"][..., :1], 1e-3)
    offset = position - np.array(eye)
    distance = np.sqrt((offset**2).sum(-1))
    altitude = position[..., 2]
    fog = blend(tint(mix(SKY, PARCHMENT, 0.42)), tint(mix(PARCHMENT, GOLD, 0.30)), np.clip(warm * 1.3 + 0.08, 0, 1))
    fog = blend(fog, tint(mix(PARCHMENT, GOLD, 0.16)), smoothstep(2000, 9000, distance))
    # There is fog everywhere, but less in front of the high clouds, which are about 2 to 2.6 km away.
    general = 1 - np.exp(-np.clip(distance - clear, 0, None) / reach)
    high_clouds = smoothstep(280, 420, altitude) * smoothstep(1900, 2200, distance) * smoothstep(2700, 2600, distance)
    general *= 1 - 0.62 * high_clouds
    # There is additional fog above the sea of clouds, and at the foot of distant mountains.
    above_clouds = smoothstep(*clouds, altitude) * smoothstep(clear * 0.65, clear * 2.1, distance) * 0.62
    below_mountains = smoothstep(260, 0, altitude) * smoothstep(500, 1600, distance) * 0.5
    amount = 1 - (1 - general) * (1 - above_clouds) * (1 - below_mountains)
    surface = blend(light(passes), fog, amount)

    image = blend(sky, surface, passes["cover"][..., 0])
    image = glow(image, 0.93, 0.8, width / 400)
    image += 0.20 * (facing**12)[..., None] * tint(GOLD)
    return image


def get_view_directions(camera, width, height):
    """Returns the viewing direction of each pixel."""
    corners = [camera.matrix_world.to_3x3() @ p for p in camera.data.view_frame(scene=bpy.context.scene)]
    right_top, right_low, left_low, left_top = (np.array(c) for c in corners)
    across = (np.arange(width) + 0.5)[None, :, None] / width
    down = (np.arange(height) + 0.5)[:, None, None] / height
    rays = left_top + across * (right_top - left_top) + down * (left_low - left_top)
    return rays / np.linalg.norm(rays, axis=-1, keepdims=True)

"""Renders the portraits of characters and monsters for the interface: heads in front of a morning sky."""

import os
import sys

import bpy
import numpy as np

sys.path.insert(0, os.path.join(os.path.dirname(os.path.abspath(__file__)), ".."))

from interface.skin import Sprite, write
from kit import cast, glb, painting
from kit.palette import GOLD, INK, NIGHT, PARCHMENT, SKY, mix

OUT = os.path.join(os.path.dirname(os.path.abspath(__file__)), "../../resources/UI/Skin/portraits")
SIZE, TIMES = 112, 3
# The distance between the upper edge of the portrait and the tip of a spear, as a share of the portrait's height.
ABOVE = 0.06

# The model, the moment of its clip "stand", its angle, the height of its face, the x of its face, the size of the
# visible area, and other parts that it wears.
SITTERS = {
    "dancer": ("Dancer/dancer", 0, 24, 1.42, -0.03, 0.66),
    "archer": ("Archer/archer", 0, -24, 1.44, 0, 0.68),
    "dancer_spear": ("Dancer/dancer", 0, 24, 1.42, -0.03, 0.66, "Dancer/weapon_crescent"),
    "archer_bow": ("Archer/archer", 0, -24, 1.44, 0, 0.68, "Archer/weapon_moon_bow"),
    "dancer_hat": ("Dancer/dancer", 0, 24, 1.46, -0.03, 0.74, "Dancer/head_hat"),
    "archer_hat": ("Archer/archer", 0, -24, 1.48, 0, 0.76, "Archer/head_hat"),
    "dancer_hat_spear": ("Dancer/dancer", 0, 24, 1.46, -0.03, 0.74, "Dancer/head_hat", "Dancer/weapon_crescent"),
    "archer_hat_bow": ("Archer/archer", 0, -24, 1.48, 0, 0.76, "Archer/head_hat", "Archer/weapon_moon_bow"),
    "dancer_squire": ("Dancer/dancer", 0, 24, 1.48, -0.03, 0.76, "Dancer/head_squire", "Dancer/body_squire"),
    "mossram": ("monster/Mossram/mossram", 0, 48, 0.86, 0.62, 0.95),
    "windling": ("monster/Windling/windling", 0, 20, 1.62, 0, 1.40),
    "cairn": ("boss/Cairn/cairn", 0, 24, 2.34, 0, 1.10),
    "trader": ("npc/Trader/trader", 0, 24, 1.50, 0.04, 0.72),
    "kestrel": ("pet/Kestrel/kestrel", 0, 40, 1.32, 0.12, 0.48),
}


def lower_spear(parts, top):
    """Moves a spear down so that its tip is visible, because otherwise different spears would look the same."""
    for part in parts:
        if "weaponRight" in part.name:
            part.matrix_world.translation.z -= max(0, max(vertex.co.z for vertex in part.data.vertices) - top)


def paint(model, moment, turn, height, aside, span, *wear):
    """Returns the colours and the opacity of a square picture."""
    bpy.ops.wm.read_factory_settings(use_empty=True)
    glb.start()
    parts = cast.pose(f"Prefab/Role/{model}.glb", "stand", moment, turn=turn, wear=[f"Prefab/Role/{part}.glb" for part in wear])
    lower_spear(parts, height + (0.5 - ABOVE) * span)
    painting.sunlight((0.5, 0.6, -0.5))
    camera = painting.add_camera((aside, -12, height + 0.5), (aside, 0, height), 36 / span * 12)
    camera.data.sensor_width = 36
    bpy.context.view_layer.update()
    passes = painting.render_passes(SIZE * TIMES, SIZE * TIMES)
    return np.clip(painting.light(passes), 0, 1), np.clip(passes["cover"][..., 0], 0, 1)


def add_background(name, colour, cover, high=mix(SKY, PARCHMENT, 0.1), low=mix(PARCHMENT, GOLD, 0.2)):
    """Returns a portrait on a rounded tile with the colours of a morning sky."""
    tile = Sprite(name, SIZE * TIMES, SIZE * TIMES, 0, INK)
    shape = tile.box(SIZE * TIMES, SIZE * TIMES, 13 * TIMES)
    tile.fill(shape, high, low=low)
    image = painting.blend(tile.colour, colour, cover)
    result = painting.shrink(np.dstack((image * tile.cover[..., None], tile.cover)), TIMES)
    tile.colour, tile.cover = result[..., :3] / np.maximum(result[..., 3:], 1e-6), result[..., 3]
    return tile


if __name__ == "__main__":
    # An empty tile with a night sky, for characters without a portrait.
    nobody = np.zeros((SIZE * TIMES, SIZE * TIMES))
    plain = add_background("plain", np.dstack([nobody] * 3), nobody, mix(NIGHT, SKY, 0.3), mix(NIGHT, SKY, 0.15))
    write([add_background(name, *paint(*sitter)) for name, sitter in SITTERS.items()] + [plain], OUT)

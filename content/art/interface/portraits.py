"""Portraits of the valley's people and beasts, for the windows above the game: heads before a morning sky."""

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
# Part of the picture between its upper edge and a spear.
ABOVE = 0.06

# Model, moment of its clip "stand", how it is turned, the height of its face, how far aside that is, how much is seen, and
# perhaps other parts.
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
    """What one can tell a spear by is at its upper end, which would be above the picture."""
    for part in parts:
        if "weaponRight" in part.name:
            part.matrix_world.translation.z -= max(0, max(vertex.co.z for vertex in part.data.vertices) - top)


def paint(model, moment, turn, height, aside, span, *wear):
    """A square, as colours and their cover."""
    bpy.ops.wm.read_factory_settings(use_empty=True)
    glb.start()
    parts = cast.pose(f"Prefab/Role/{model}.glb", "stand", moment, turn=turn, wear=[f"Prefab/Role/{part}.glb" for part in wear])
    lower_spear(parts, height + (0.5 - ABOVE) * span)
    painting.sunlight((0.5, 0.6, -0.5))
    camera = painting.look((aside, -12, height + 0.5), (aside, 0, height), 36 / span * 12)
    camera.data.sensor_width = 36
    bpy.context.view_layer.update()
    passes = painting.measure(SIZE * TIMES, SIZE * TIMES)
    return np.clip(painting.light(passes), 0, 1), np.clip(passes["cover"][..., 0], 0, 1)


def framed(name, colour, cover, high=mix(SKY, PARCHMENT, 0.1), low=mix(PARCHMENT, GOLD, 0.2)):
    """On a rounded tile, which is the sky of a morning."""
    tile = Sprite(name, SIZE * TIMES, SIZE * TIMES, 0, INK)
    shape = tile.box(SIZE * TIMES, SIZE * TIMES, 13 * TIMES)
    tile.fill(shape, high, low=low)
    picture = painting.blend(tile.colour, colour, cover)
    made = painting.shrink(np.dstack((picture * tile.cover[..., None], tile.cover)), TIMES)
    tile.colour, tile.cover = made[..., :3] / np.maximum(made[..., 3:], 1e-6), made[..., 3]
    return tile


if __name__ == "__main__":
    # For those who have none: a tile at night, on which nobody is to be seen.
    nobody = np.zeros((SIZE * TIMES, SIZE * TIMES))
    plain = framed("plain", np.dstack([nobody] * 3), nobody, mix(NIGHT, SKY, 0.3), mix(NIGHT, SKY, 0.15))
    write([framed(name, *paint(*sitter)) for name, sitter in SITTERS.items()] + [plain], OUT)

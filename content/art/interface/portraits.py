"""Draws the portraits of characters and monsters for the interface: heads in front of a morning sky. Doesn't need Blender."""

import os
import sys
from multiprocessing import Pool

import numpy as np

sys.path.insert(0, os.path.join(os.path.dirname(os.path.abspath(__file__)), ".."))

from interface.skin import Sprite, write
from kit import pixels, snapshot
from kit.palette import GOLD, INK, NIGHT, PARCHMENT, SKY, mix

OUT = os.path.join(os.path.dirname(os.path.abspath(__file__)), "../../resources/UI/Skin/portraits")
SIZE, TIMES = 112, 3
# The distance between the upper edge of the portrait and the tip of a spear, as a share of the portrait's height.
ABOVE = 0.06
SUN = (0.5, -0.5, -0.6)

# The model, its angle, the height of its face, the x of its face, the size of the visible area, and other parts that it
# wears.
SITTERS = {
    "dancer_squire": ("Dancer/dancer", 24, 1.48, -0.03, 0.76, "Dancer/head_squire", "Dancer/body_squire"),
    "mossram": ("monster/Mossram/mossram", 48, 0.86, 0.62, 0.95),
    "windling": ("monster/Windling/windling", 20, 1.62, 0, 1.40),
    "cairn": ("boss/Cairn/cairn", 24, 2.34, 0, 1.10),
    "trader": ("npc/Trader/trader", 24, 1.50, 0.04, 0.72),
    "kestrel": ("pet/Kestrel/kestrel", 40, 1.32, 0.12, 0.48),
}
# Heroes have a portrait with each hat and weapon. Its name contains the calling and the names of these files.
HATS = ("hat", "ranger", "captain", "hero")
WEAPONS = {"dancer": ("crescent", "gale_spear", "thunder_spear", "dawn_spear"),
           "archer": ("moon_bow", "gale_bow", "thunder_bow", "dawn_bow")}


def get_heroes():
    """Returns the portraits of heroes, in the form of `SITTERS`."""
    # For each hero: the name, the folder, the angle, and the x of the face. Then the height of the face and the size of the
    # visible area, once without a hat and once with one.
    result = {}
    for name, folder, turn, aside, bare, hatted in (("dancer", "Dancer", 24, -0.03, (1.42, 0.66), (1.46, 0.74)),
                                                    ("archer", "Archer", -24, 0, (1.44, 0.68), (1.48, 0.76))):
        for hat in (None, *HATS):
            height, span = hatted if hat else bare
            for weapon in (None, *WEAPONS[name]):
                portrait, wear = name, []
                if hat:
                    portrait += f"_{hat}"
                    wear.append(f"{folder}/head_{hat}")
                if weapon:
                    portrait += f"_{weapon}"
                    wear.append(f"{folder}/weapon_{weapon}")
                result[portrait] = (f"{folder}/{name}", turn, height, aside, span, *wear)
    return result


def paint(model, turn, height, aside, span, *wear):
    """Returns the colours and the opacity of a square picture."""
    parts = snapshot.pose(f"Prefab/Role/{model}.glb", "stand", 0, [f"Prefab/Role/{part}.glb" for part in wear])
    if "weaponRight" in parts:
        # Move a spear down so that its tip is visible, because otherwise different spears would look the same.
        spear = parts["weaponRight"]
        parts["weaponRight"] = spear.moved((0, -max(0, spear.points[..., 1].max() - height - (0.5 - ABOVE) * span), 0))
    figure = snapshot.join(parts.values()).turned(turn)
    passes = snapshot.render_passes(figure, (aside, height + 0.5, 12), (aside, height, 0), span, SIZE * TIMES, SIZE * TIMES, SUN)
    return np.clip(pixels.light(passes), 0, 1), passes["cover"][..., 0]


def add_background(name, colour, cover, high=mix(SKY, PARCHMENT, 0.1), low=mix(PARCHMENT, GOLD, 0.2)):
    """Returns a portrait on a rounded tile with the colours of a morning sky."""
    tile = Sprite(name, SIZE * TIMES, SIZE * TIMES, 0, INK)
    shape = tile.box(SIZE * TIMES, SIZE * TIMES, 13 * TIMES)
    tile.fill(shape, high, low=low)
    image = pixels.blend(tile.colour, colour, cover)
    result = pixels.shrink(np.dstack((image * tile.cover[..., None], tile.cover)), TIMES)
    tile.colour, tile.cover = result[..., :3] / np.maximum(result[..., 3:], 1e-6), result[..., 3]
    return tile


if __name__ == "__main__":
    # An empty tile with a night sky, for characters without a portrait.
    nothing = np.zeros((SIZE * TIMES, SIZE * TIMES))
    plain = add_background("plain", np.dstack([nothing] * 3), nothing, mix(NIGHT, SKY, 0.3), mix(NIGHT, SKY, 0.15))
    sitters = {**get_heroes(), **SITTERS}
    with Pool() as pool:
        pictures = pool.starmap(paint, sitters.values())
    write([add_background(name, *picture) for name, picture in zip(sitters, pictures)] + [plain], OUT)

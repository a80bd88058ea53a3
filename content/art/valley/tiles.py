"""Paints pictures for the valley's ground: a tile for each of four kinds, with its bumps, rings of rain, and where each kind
lies. The game as it is played needs none of them; tests of quality show the ground with them."""

import json
import os
import struct

import numpy as np
from PIL import Image, ImageDraw

HERE = os.path.dirname(os.path.abspath(__file__))
SCENE = os.path.join(HERE, "../../resources/Scene/Valley")
TARGET = os.path.join(SCENE, "Tiles")
SIZE = 128
# As "_Area" of the ground's shaders: the smallest x and z, and how far it reaches from there.
LEFT, BACK, AREA, MAP = -56, -56, 120, 256

dice = np.random.default_rng(7)


def away_from(points):
    """How far each pixel is from each point, on a sheet whose sides meet."""
    y, x = np.mgrid[0:SIZE, 0:SIZE] / SIZE
    return np.stack([np.hypot((x - px + 0.5) % 1 - 0.5, (y - py + 0.5) % 1 - 0.5) for px, py in points])


def strokes(count, length, width):
    """Short strokes of a brush, most of them upright."""
    sheet = Image.new("L", (SIZE * 3, SIZE * 3), 90)
    draw = ImageDraw.Draw(sheet)
    for _ in range(count):
        x, y, lean = dice.uniform(0, SIZE), dice.uniform(0, SIZE), dice.normal(0, length / 4)
        for dx in range(0, SIZE * 3, SIZE):
            for dy in range(0, SIZE * 3, SIZE):
                draw.line([x + dx, y + dy, x + dx + lean, y + dy - length], fill=int(150 + 105 * (y * 7 % 1)), width=width)
    return np.asarray(sheet)[SIZE:SIZE * 2, SIZE:SIZE * 2] / 255


def stones(count, gap):
    near, next_one = np.sort(away_from(dice.uniform(0, 1, (count, 2))), axis=0)[:2]
    return np.clip((next_one - near) / gap, 0, 1)


def ripples():
    y, x = np.mgrid[0:SIZE, 0:SIZE] / SIZE * 2 * np.pi
    return 0.5 + 0.5 * np.sin(5 * y + 1.4 * np.sin(x) + 0.6 * np.sin(2 * x + 1))


def save(name, picture, wrap="Repeat"):
    picture = (np.clip(picture, 0, 1) * 255 + 0.5).astype(np.uint8)
    Image.fromarray(picture).save(os.path.join(TARGET, name + ".png"), optimize=True)
    with open(os.path.join(TARGET, name + ".sprites.json"), "w", encoding="utf-8") as file:
        file.write(f'{{ "wrap": "{wrap}", "mipmaps": true }}\n')


def bumps(height, strength):
    """Which way each pixel looks."""
    x = (np.roll(height, 1, 1) - np.roll(height, -1, 1)) * strength
    y = (np.roll(height, 1, 0) - np.roll(height, -1, 0)) * strength
    way = np.stack([x, y, np.ones_like(x)], -1)
    return way / np.linalg.norm(way, axis=-1, keepdims=True) * 0.5 + 0.5


def kinds(colours):
    """How much grass, path, rock and shore there is in a colour."""
    r, g = colours[..., 0], colours[..., 1]
    grass = np.clip((g - r) * 12, 0, 1)
    path = np.clip((r - 0.65) * 8, 0, 1) * (1 - grass)
    rock = np.clip((0.12 - np.ptp(colours, axis=-1)) * 20, 0, 1) * (1 - grass - path)
    return np.stack([grass, path, rock, 1 - grass - path - rock], -1)


def read_ground():
    """Its corners, triangles and display colours."""
    with open(os.path.join(SCENE, "meadow.glb"), "rb") as file:
        data = file.read()
    length = struct.unpack_from("<I", data, 12)[0]
    tree, start = json.loads(data[20:20 + length]), 28 + length
    mesh = next(mesh for mesh in tree["meshes"] if mesh["name"] == "ground")["primitives"][0]

    def read(accessor):
        part = tree["accessors"][accessor]
        view = tree["bufferViews"][part["bufferView"]]
        kind = {5123: "<u2", 5125: "<u4", 5126: "<f4"}[part["componentType"]]
        width = {"SCALAR": 1, "VEC3": 3, "VEC4": 4}[part["type"]]
        place = start + view.get("byteOffset", 0) + part.get("byteOffset", 0)
        return np.frombuffer(data, kind, part["count"] * width, place).reshape(-1, width)

    colours = read(mesh["attributes"]["COLOR_0"])[:, :3] / 65535
    return read(mesh["attributes"]["POSITION"]), read(mesh["indices"]).reshape(-1, 3), colours ** (1 / 2.2)


def paint_map():
    places, triangles, colours = read_ground()
    sheet = Image.new("RGB", (MAP, MAP), (90, 120, 60))
    draw = ImageDraw.Draw(sheet)
    # The game's x is the other way round, and pictures begin above.
    spots = np.stack([-places[:, 0] - LEFT, AREA - (places[:, 2] - BACK)], -1) * (MAP / AREA)
    # From above one sees the highest.
    for triangle in triangles[places[triangles, 1].mean(axis=1).argsort()]:
        colour = colours[triangle].mean(axis=0)
        draw.polygon([tuple(spots[i]) for i in triangle], fill=tuple(int(part * 255) for part in colour))
    return kinds(np.asarray(sheet) / 255)


os.makedirs(TARGET, exist_ok=True)
heights = {"grass": strokes(420, 15, 3), "path": stones(60, 0.05), "rock": stones(14, 0.12), "shore": ripples()}
for name, height in heights.items():
    save(name, np.repeat((0.72 + 0.28 * height)[..., None], 3, -1))
    save(name + "Bumps", bumps(height, 1.5))
save("kinds", paint_map(), "Clamp")

# Each drop is a ring that grows: red says how far from its middle a pixel is, green when it falls.
away = away_from(dice.uniform(0, 1, (24, 2)))
nearest = away.argmin(axis=0) / len(away)
save("rain", np.stack([np.clip(away.min(axis=0) * 6, 0, 1), nearest, np.zeros_like(nearest)], -1))

"""
Paints textures for the valley's ground: one for each of four kinds with its normal map, the rings of raindrops, and a
map that says where each kind is visible. The normal game doesn't use them. Only the quality panel shows the ground with
them.
"""

import os
import sys

import numpy as np
from PIL import Image, ImageDraw

HERE = os.path.dirname(os.path.abspath(__file__))
sys.path.insert(0, os.path.join(HERE, ".."))

from kit import gltf

SCENE = os.path.join(HERE, "../../resources/Scene/Valley")
TARGET = os.path.join(SCENE, "Tiles")
SIZE = 128
# The same values as "_Area" in the shaders of the ground: the smallest x and z, and the length of its sides. The last
# value is the size of the map in pixels.
LEFT, BACK, AREA, MAP = -56, -56, 120, 256

rng = np.random.default_rng(7)


def get_distances(points):
    """Returns the distance of each pixel from each point, for a texture that repeats."""
    y, x = np.mgrid[0:SIZE, 0:SIZE] / SIZE
    return np.stack([np.hypot((x - px + 0.5) % 1 - 0.5, (y - py + 0.5) % 1 - 0.5) for px, py in points])


def strokes(count, length, width):
    """Returns short, mostly vertical brush strokes."""
    # Draw nine copies, and return the one in the middle. It contains the strokes that reach into it from its neighbours.
    sheet = Image.new("L", (SIZE * 3, SIZE * 3), 90)
    draw = ImageDraw.Draw(sheet)
    for _ in range(count):
        x, y, lean = rng.uniform(0, SIZE), rng.uniform(0, SIZE), rng.normal(0, length / 4)
        for dx in range(0, SIZE * 3, SIZE):
            for dy in range(0, SIZE * 3, SIZE):
                draw.line([x + dx, y + dy, x + dx + lean, y + dy - length], fill=int(150 + 105 * (y * 7 % 1)), width=width)
    return np.asarray(sheet)[SIZE:SIZE * 2, SIZE:SIZE * 2] / 255


def stones(count, gap):
    """Returns flat stones with gaps between them. The gaps are where two centres are equally far away."""
    nearest, second = np.sort(get_distances(rng.uniform(0, 1, (count, 2))), axis=0)[:2]
    return np.clip((second - nearest) / gap, 0, 1)


def ripples():
    """Returns wavy lines, as in sand."""
    y, x = np.mgrid[0:SIZE, 0:SIZE] / SIZE * 2 * np.pi
    return 0.5 + 0.5 * np.sin(5 * y + 1.4 * np.sin(x) + 0.6 * np.sin(2 * x + 1))


def save(name, image, wrap="Repeat"):
    image = (np.clip(image, 0, 1) * 255 + 0.5).astype(np.uint8)
    Image.fromarray(image).save(os.path.join(TARGET, name + ".png"), optimize=True)
    with open(os.path.join(TARGET, name + ".sprites.json"), "w", encoding="utf-8") as file:
        file.write(f'{{ "wrap": "{wrap}", "mipmaps": true }}\n')


def bumps(height, strength):
    """Returns the normal map of a height map."""
    x = (np.roll(height, 1, 1) - np.roll(height, -1, 1)) * strength
    y = (np.roll(height, 1, 0) - np.roll(height, -1, 0)) * strength
    direction = np.stack([x, y, np.ones_like(x)], -1)
    return direction / np.linalg.norm(direction, axis=-1, keepdims=True) * 0.5 + 0.5


def get_kinds(colours):
    """Returns how much a colour belongs to grass, path, rock and shore. The sum is 1."""
    r, g = colours[..., 0], colours[..., 1]
    grass = np.clip((g - r) * 12, 0, 1)
    path = np.clip((r - 0.65) * 8, 0, 1) * (1 - grass)
    rock = np.clip((0.12 - np.ptp(colours, axis=-1)) * 20, 0, 1) * (1 - grass - path)
    return np.stack([grass, path, rock, 1 - grass - path - rock], -1)


def read_ground():
    """Returns the points, triangles and display colours of the ground."""
    document, data = gltf.read(os.path.join(SCENE, "meadow.glb"))
    mesh = next(mesh for mesh in document["meshes"] if mesh["name"] == "ground")["primitives"][0]
    colours = data[mesh["attributes"]["COLOR_0"]][:, :3] / 65535
    return data[mesh["attributes"]["POSITION"]], data[mesh["indices"]].reshape(-1, 3), colours ** (1 / 2.2)


def paint_map():
    """Returns the map: how much each of its pixels belongs to each kind."""
    points, triangles, colours = read_ground()
    sheet = Image.new("RGB", (MAP, MAP), (90, 120, 60))
    draw = ImageDraw.Draw(sheet)
    # The x of the game points in the opposite direction, and the first row of an image is its top.
    positions = np.stack([-points[:, 0] - LEFT, AREA - (points[:, 2] - BACK)], -1) * (MAP / AREA)
    # Draw the highest triangles last, because they are visible from above.
    for triangle in triangles[points[triangles, 1].mean(axis=1).argsort()]:
        colour = colours[triangle].mean(axis=0)
        draw.polygon([tuple(positions[i]) for i in triangle], fill=tuple(int(part * 255) for part in colour))
    return get_kinds(np.asarray(sheet) / 255)


os.makedirs(TARGET, exist_ok=True)
heights = {"grass": strokes(420, 15, 3), "path": stones(60, 0.05), "rock": stones(14, 0.12), "shore": ripples()}
for name, height in heights.items():
    save(name, np.repeat((0.72 + 0.28 * height)[..., None], 3, -1))
    save(name + "Bumps", bumps(height, 1.5))
save("kinds", paint_map(), "Clamp")

# Each raindrop is a growing ring. Red is the distance of a pixel from its centre, and green the time when the drop
# falls.
distances = get_distances(rng.uniform(0, 1, (24, 2)))
times = distances.argmin(axis=0) / len(distances)
save("rain", np.stack([np.clip(distances.min(axis=0) * 6, 0, 1), times, np.zeros_like(times)], -1))

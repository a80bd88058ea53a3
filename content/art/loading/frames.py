"""Draws the white round-cornered panel and its edge, which the loading screens tint and stretch."""
import json
import os
import struct
import zlib

SIZE = 48
RADIUS = 16
EDGE = 3
SAMPLES = 4
OUT = os.path.join(os.path.dirname(os.path.abspath(__file__)), "../../resources/Loading")


def inside(x, y, margin):
    """Whether a point lies in the rounded square, so much smaller on every side."""
    radius = RADIUS - margin
    nearest = (min(max(x, RADIUS), SIZE - RADIUS), min(max(y, RADIUS), SIZE - RADIUS))
    return (x - nearest[0]) ** 2 + (y - nearest[1]) ** 2 <= radius ** 2


def coverage(x, y, covers):
    steps = [(i + 0.5) / SAMPLES for i in range(SAMPLES)]
    return sum(covers(x + dx, y + dy) for dx in steps for dy in steps) / SAMPLES ** 2


def chunk(kind, data):
    return struct.pack(">I", len(data)) + kind + data + struct.pack(">I", zlib.crc32(kind + data))


def draw(name, covers):
    rows = b"".join(
        b"\0" + b"".join(bytes((255, 255, 255, round(255 * coverage(x, y, covers)))) for x in range(SIZE))
        for y in range(SIZE))
    with open(os.path.join(OUT, name + ".png"), "wb") as file:
        file.write(b"\x89PNG\r\n\x1a\n" + chunk(b"IHDR", struct.pack(">IIBBBBB", SIZE, SIZE, 8, 6, 0, 0, 0)) +
                   chunk(b"IDAT", zlib.compress(rows, 9)) + chunk(b"IEND", b""))
    with open(os.path.join(OUT, name + ".sprites.json"), "w") as file:
        json.dump({"pixelsPerUnit": 200, "sprites": [{"border": [RADIUS + 2] * 4}]}, file)
        file.write("\n")


draw("panel", lambda x, y: inside(x, y, 0))
draw("panel_edge", lambda x, y: inside(x, y, 0) and not inside(x, y, EDGE))

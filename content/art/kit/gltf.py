"""Reads and writes `.glb` files. This module doesn't need Blender."""

import json
import os
import struct

import numpy

RESOURCES = os.path.join(os.path.dirname(os.path.abspath(__file__)), "..", "..", "resources")
# The material files for players and for other characters.
PLAYER = "Prefab/Role/Common/player.mat"
CREATURE = "Prefab/Role/Common/creature.mat"
# The numbers that the file format uses for types, and how many numbers a value consists of.
UINT8, UINT16, UINT32, FLOAT32 = 5121, 5123, 5125, 5126
COMPONENTS = {UINT8: numpy.uint8, UINT16: numpy.uint16, UINT32: numpy.uint32, FLOAT32: numpy.float32}
WIDTHS = {"SCALAR": 1, "VEC2": 2, "VEC3": 3, "VEC4": 4, "MAT4": 16}
# A file consists of a header, the JSON document and the binary data. Each of the latter begins with its length and type.
FILE_HEADER, PART_HEADER = 12, 8


def read(target):
    """Returns the JSON document of a file, and an array with the values of each accessor."""
    with open(target, "rb") as file:
        raw = file.read()
    start = FILE_HEADER + PART_HEADER
    end = start + struct.unpack_from("<I", raw, FILE_HEADER)[0]
    document, binary = json.loads(raw[start:end]), raw[end + PART_HEADER:]
    data = []
    for accessor in document.get("accessors", []):
        view = document["bufferViews"][accessor["bufferView"]]
        width = WIDTHS[accessor["type"]]
        offset = view.get("byteOffset", 0) + accessor.get("byteOffset", 0)
        data.append(numpy.frombuffer(binary, COMPONENTS[accessor["componentType"]], accessor["count"] * width, offset)
                    .reshape(-1, width).copy())
    return document, data


def pack_colours(colours):
    """Returns colours with 16 bits per channel, which is more precise than any screen."""
    return (numpy.clip(colours, 0, 1) * 65535 + 0.5).astype(numpy.uint16)


def write(target, document, data):
    """Writes the file with only those accessors that are still in use."""
    used = {}  # the new index of each accessor, by its old one

    def keep(index):
        """Keeps an accessor, and returns its new index."""
        return used.setdefault(index, len(used))

    for mesh in document.get("meshes", []):
        for part in mesh["primitives"]:
            part["attributes"] = {name: keep(i) for name, i in part["attributes"].items()}
            part["indices"] = keep(part["indices"])
    for skin in document.get("skins", []):
        skin["inverseBindMatrices"] = keep(skin["inverseBindMatrices"])
    for clip in document.get("animations", []):
        for sampler in clip["samplers"]:
            sampler["input"], sampler["output"] = keep(sampler["input"]), keep(sampler["output"])
    binary, accessors, views = b"", [], []
    for index in used:
        accessor, values = document["accessors"][index], data[index]
        raw = values.tobytes()
        accessors.append({**accessor, "bufferView": len(views), "count": len(values)})
        views.append({"buffer": 0, "byteOffset": len(binary), "byteLength": len(raw)})
        binary += raw + b"\0" * (-len(raw) % 4)
    document["accessors"], document["bufferViews"], document["buffers"] = accessors, views, [{"byteLength": len(binary)}]
    text = json.dumps(document, separators=(",", ":")).encode()
    text += b" " * (-len(text) % 4)
    version, size = 2, FILE_HEADER + 2 * PART_HEADER + len(text) + len(binary)
    with open(target, "wb") as file:
        file.write(struct.pack("<4sII", b"glTF", version, size))
        file.write(struct.pack("<I4s", len(text), b"JSON") + text)
        file.write(struct.pack("<I4s", len(binary), b"BIN\0") + binary)

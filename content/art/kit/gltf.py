"""Reads and writes `.glb` files. This module doesn't need Blender."""

import json
import os
import struct

import numpy

RESOURCES = os.path.join(os.path.dirname(os.path.abspath(__file__)), "..", "..", "resources")
# The material files for players and for other characters.
PLAYER = "Prefab/Role/Common/player.mat"
CREATURE = "Prefab/Role/Common/creature.mat"
COMPONENTS = {5121: numpy.uint8, 5123: numpy.uint16, 5125: numpy.uint32, 5126: numpy.float32}
WIDTHS = {"SCALAR": 1, "VEC2": 2, "VEC3": 3, "VEC4": 4, "MAT4": 16}


def read(target):
    """Returns the JSON document of a file, and an array with the values of each accessor."""
    with open(target, "rb") as file:
        raw = file.read()
    length = struct.unpack_from("<I", raw, 12)[0]
    document, binary = json.loads(raw[20:20 + length]), raw[28 + length:]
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
    used = {}

    def keep(index):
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
    with open(target, "wb") as file:
        file.write(struct.pack("<III", 0x46546C67, 2, 28 + len(text) + len(binary)))
        file.write(struct.pack("<II", len(text), 0x4E4F534A) + text)
        file.write(struct.pack("<II", len(binary), 0x004E4942) + binary)

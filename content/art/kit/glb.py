"""Writes models as `.glb`, small and in the form in which the engine wants them."""

import json
import os
import struct

import bpy
import numpy

from . import nooks

RESOURCES = os.path.join(os.path.dirname(__file__), "..", "..", "resources")
# What these files say is how the engine draws those who have them.
PLAYER = "Prefab/Role/Common/player.mat"
CREATURE = "Prefab/Role/Common/creature.mat"
# Others keep colours in another way, and their exporter has other parts than "corner_colours" stands in for.
BLENDER = (3, 4)
COMPONENTS = {5121: numpy.uint8, 5123: numpy.uint16, 5125: numpy.uint32, 5126: numpy.float32}
WIDTHS = {"SCALAR": 1, "VEC2": 2, "VEC3": 3, "VEC4": 4, "MAT4": 16}


if bpy.app.version[:2] != BLENDER:
    raise SystemExit(f"Models can only be built with Blender {'.'.join(map(str, BLENDER))}; this is {bpy.app.version_string}.")


def corner_colours(creator, attribute):
    """Reads colours by face corner. Blender 3.4's own version picks them by the point's number, which mixes them up."""
    mesh = creator.blender_mesh
    colours = numpy.empty(len(mesh.loops) * 4, numpy.float32)
    mesh.color_attributes[mesh.color_attributes.render_color_index].data.foreach_get("color", colours)
    for i in range(4):
        creator.dots[attribute["gltf_attribute_name"] + str(i)] = colours[i::4]


def start():
    """An empty scene."""
    bpy.ops.wm.read_factory_settings(use_empty=True)
    bpy.context.scene.render.fps = 30


def save(path, objects, clips=True, look=None, looks={}):
    """
    Writes objects under a path of content/resources and says how large the result is. "look" is the file of their
    material, "looks" has others by what the names of their meshes begin with; without any, the engine decides.
    """
    target = os.path.normpath(os.path.join(RESOURCES, path))
    os.makedirs(os.path.dirname(target), exist_ok=True)
    from io_scene_gltf2.blender.exp.gltf2_blender_gather_primitives_extract import PrimitiveCreator
    PrimitiveCreator._PrimitiveCreator__get_color_attribute = corner_colours
    if look in (PLAYER, CREATURE):
        nooks.shade(objects)
    bpy.ops.object.select_all(action='DESELECT')
    for item in objects:
        item.select_set(True)
    bpy.ops.export_scene.gltf(
        filepath=target, export_format='GLB', use_selection=True, export_texcoords=False, export_colors=True,
        export_animations=clips, export_nla_strips=True, export_optimize_animation_size=True, export_apply=False)
    document, data = read(target)
    fit_skins(document, data)
    drop_still_channels(document, data)
    drop_needless_keys(document, data)
    for clip in document.get("animations", []):
        clip["extras"] = {"wrap": bpy.data.actions[clip["name"]]["wrap"]}
    halve_colours(document, data)
    weld(document, data)
    dress(document, look, looks)
    write(target, document, data)
    triangles = sum(document["accessors"][p["indices"]]["count"] // 3 for m in document.get("meshes", []) for p in m["primitives"])
    print(f"{path}: {triangles} triangles, {os.path.getsize(target) // 1024} KB")


def read(target):
    """A file's description, and the numbers of each accessor as an array."""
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


def fit_skins(document, data):
    """
    Gives each mesh a skin with only the bones that move it, so that joined parts stay within few bones. The root stays,
    for by it other programs know the skeleton.
    """
    skins = []
    for node in document["nodes"]:
        if "skin" not in node:
            continue
        whole = document["skins"][node["skin"]]
        attributes = [p["attributes"] for p in document["meshes"][node["mesh"]]["primitives"]]
        below = {child for joint in whole["joints"] for child in document["nodes"][joint].get("children", [])}
        root = next(place for place, joint in enumerate(whole["joints"]) if joint not in below)
        used = sorted({root} | {int(j) for a in attributes for j in data[a["JOINTS_0"]][data[a["WEIGHTS_0"]] > 0]})
        places = {joint: place for place, joint in enumerate(used)}
        for a in attributes:
            joints = data[a["JOINTS_0"]]
            data[a["JOINTS_0"]] = numpy.vectorize(lambda j: places.get(j, 0))(joints).astype(joints.dtype)
        data.append(data[whole["inverseBindMatrices"]][used])
        document["accessors"].append({"componentType": 5126, "type": "MAT4"})
        node["skin"] = len(skins)
        skins.append({"joints": [whole["joints"][j] for j in used], "inverseBindMatrices": len(data) - 1, "name": node["name"]})
    if skins:
        document["skins"] = skins


def drop_still_channels(document, data):
    """
    Leaves out scales, and places of bones that no clip moves. A bone that one clip moves stays in all of them, or it
    would keep its place when another clip takes over.
    """
    def key(channel):
        return channel["target"]["node"], channel["target"]["path"]

    moved = set()
    for clip in document.get("animations", []):
        for channel in clip["channels"]:
            rest = document["nodes"][channel["target"]["node"]].get("translation", [0, 0, 0])
            values = data[clip["samplers"][channel["sampler"]]["output"]]
            if key(channel)[1] == "rotation" or key(channel)[1] == "translation" and abs(values - rest).max() > 1e-4:
                moved.add(key(channel))
    for clip in document.get("animations", []):
        kept = [channel for channel in clip["channels"] if key(channel) in moved]
        clip["samplers"] = [clip["samplers"][c["sampler"]] for c in kept]
        clip["channels"] = [{**c, "sampler": i} for i, c in enumerate(kept)]


def halve_colours(document, data):
    """Stores colours in 16 bits a channel, which is more than any screen shows."""
    for accessor in {p["attributes"]["COLOR_0"] for m in document.get("meshes",
                                                                      []) for p in m["primitives"] if "COLOR_0" in p["attributes"]}:
        data[accessor] = (numpy.clip(data[accessor], 0, 1) * 65535 + 0.5).astype(numpy.uint16)
        document["accessors"][accessor].update(componentType=5123, normalized=True)


def weld(document, data):
    """Lets triangles share corners that are the same; Blender tells them apart by the last digit of their normals."""
    for mesh in document.get("meshes", []):
        for part in mesh["primitives"]:
            names = sorted(part["attributes"])
            if "JOINTS_0" in names or "targets" in part:
                continue
            columns = [data[part["attributes"][name]] for name in names]
            keys = [numpy.round(c * 200).astype(numpy.int64) if n == "NORMAL" else numpy.round(c * 4000).astype(numpy.int64) if n == "POSITION"
                    else c.astype(numpy.int64) for n, c in zip(names, columns)]
            _, kept, places = numpy.unique(numpy.hstack(keys), axis=0, return_index=True, return_inverse=True)
            order = numpy.argsort(kept)
            rank = numpy.empty_like(order)
            rank[order] = numpy.arange(len(order))
            part["attributes"] = dict(part["attributes"])
            for name, column in zip(names, columns):
                part["attributes"][name] = add(document, data, document["accessors"][part["attributes"][name]], column[kept[order]])
            corners = rank[places.reshape(-1)][data[part["indices"]].reshape(-1)].reshape(-1, 1)
            kind = {"componentType": 5123 if len(kept) < 65536 else 5125}
            part["indices"] = add(document, data, {**document["accessors"][part["indices"]], **kind},
                                  corners.astype(COMPONENTS[kind["componentType"]]))


def add(document, data, accessor, values):
    data.append(values)
    document["accessors"].append(accessor)
    return len(data) - 1


def dress(document, look, looks):
    """A material that is called like a file stands for what that file says."""
    used = []
    for mesh in document.get("meshes", []):
        file = next((file for start, file in looks.items() if mesh["name"].startswith(start)), look)
        material = {"name": file} if file else document["materials"][0]
        if material not in used:
            used.append(material)
        for part in mesh["primitives"]:
            part["material"] = used.index(material)
    if used:
        document["materials"] = used


def drop_needless_keys(document, data):
    """Keeps the keys between which a straight line comes within a hair of all others."""
    moments = {}
    for clip in document.get("animations", []):
        for channel in clip["channels"]:
            sampler = clip["samplers"][channel["sampler"]]
            times, values = data[sampler["input"]], data[sampler["output"]]
            if channel["target"]["path"] == "rotation":
                # A turn has two spellings. Neighbours keep to one, for a straight line to lead from each to the next.
                signs = numpy.sign((values[1:] * values[:-1]).sum(axis=1))
                values[1:] *= numpy.cumprod(numpy.where(signs < 0, -1, 1))[:, None]
            near = 0.0012 if channel["target"]["path"] == "rotation" else 0.0006
            kept = needed(times[:, 0], values, near)
            name = times[kept].tobytes()
            if name not in moments:
                moments[name] = len(data)
                data.append(times[kept])
                ends = {"min": times[kept[0]].tolist(), "max": times[kept[-1]].tolist()}
                document["accessors"].append({**document["accessors"][sampler["input"]], **ends})
            sampler["input"], sampler["interpolation"] = moments[name], "LINEAR"
            data[sampler["output"]] = values[kept]


def needed(times, values, near):
    kept, spans = {0, len(times) - 1}, [(0, len(times) - 1)]
    while spans:
        first, last = spans.pop()
        if last - first < 2:
            continue
        share = ((times[first + 1:last] - times[first]) / (times[last] - times[first]))[:, None]
        away = abs(values[first] * (1 - share) + values[last] * share - values[first + 1:last]).max(axis=1)
        worst = int(away.argmax()) + first + 1
        if away.max() > near:
            kept.add(worst)
            spans += [(first, worst), (worst, last)]
    return sorted(kept)


def write(target, document, data):
    """Writes only the accessors that are still in use."""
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

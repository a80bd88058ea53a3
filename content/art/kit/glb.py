"""Writes models as small `.glb` files that the engine can read."""

import os

import bpy
import numpy

from . import occlusion
from .gltf import COMPONENTS, CREATURE, PLAYER, RESOURCES, pack_colours, read, write

# The required version of Blender. Other versions store colours in a different way, and their exporter has no function
# that `corner_colours` could replace.
BLENDER = (3, 4)


if bpy.app.version[:2] != BLENDER:
    raise SystemExit(f"Models can only be built with Blender {'.'.join(map(str, BLENDER))}; this is {bpy.app.version_string}.")


def corner_colours(creator, attribute):
    """
    Reads the colours of the face corners. This replaces a function of Blender 3.4, which looks them up by the number of
    the point and therefore mixes them up.
    """
    mesh = creator.blender_mesh
    colours = numpy.empty(len(mesh.loops) * 4, numpy.float32)
    mesh.color_attributes[mesh.color_attributes.render_color_index].data.foreach_get("color", colours)
    for i in range(4):
        creator.dots[attribute["gltf_attribute_name"] + str(i)] = colours[i::4]


def start():
    """Creates an empty scene."""
    bpy.ops.wm.read_factory_settings(use_empty=True)
    bpy.context.scene.render.fps = 30


def save(path, objects, clips=True, look=None, looks={}):
    """
    Exports objects to a path in content/resources and prints the size of the result. `look` is the material file for
    all meshes. `looks` contains other material files for meshes whose name begins with a key. Without a material file,
    the engine chooses the material.
    """
    target = os.path.normpath(os.path.join(RESOURCES, path))
    os.makedirs(os.path.dirname(target), exist_ok=True)
    from io_scene_gltf2.blender.exp.gltf2_blender_gather_primitives_extract import PrimitiveCreator
    PrimitiveCreator._PrimitiveCreator__get_color_attribute = corner_colours
    if look in (PLAYER, CREATURE):
        occlusion.darken(objects)
    bpy.ops.object.select_all(action='DESELECT')
    for item in objects:
        item.select_set(True)
    bpy.ops.export_scene.gltf(
        filepath=target, export_format='GLB', use_selection=True, export_texcoords=False, export_colors=True,
        export_animations=clips, export_nla_strips=True, export_optimize_animation_size=True, export_apply=False)
    document, data = read(target)
    reduce_skins(document, data)
    drop_still_channels(document, data)
    drop_needless_keys(document, data)
    for clip in document.get("animations", []):
        clip["extras"] = {"wrap": bpy.data.actions[clip["name"]]["wrap"]}
    compress_colours(document, data)
    merge_corners(document, data)
    set_materials(document, look, looks)
    write(target, document, data)
    triangles = sum(document["accessors"][p["indices"]]["count"] // 3 for m in document.get("meshes", []) for p in m["primitives"])
    print(f"{path}: {triangles} triangles, {os.path.getsize(target) // 1024} KB")


def reduce_skins(document, data):
    """
    Creates a skin for each mesh that only contains the bones which move it, because the number of bones per mesh is
    limited. The root always stays, because other programs identify the skeleton by it.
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
    Removes the channels for scales, and for positions of bones that no clip moves. If one clip moves a bone, all clips
    keep its position. Otherwise the bone would stay displaced when another clip starts.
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


def compress_colours(document, data):
    """Stores colours with 16 bits per channel."""
    for accessor in {p["attributes"]["COLOR_0"] for m in document.get("meshes",
                                                                      []) for p in m["primitives"] if "COLOR_0" in p["attributes"]}:
        data[accessor] = pack_colours(data[accessor])
        document["accessors"][accessor].update(componentType=5123, normalized=True)


def merge_corners(document, data):
    """
    Merges corners that are practically equal. Blender exports them separately because their normals differ in the last
    digits.
    """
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
                part["attributes"][name] = add_accessor(document, data, document["accessors"][part["attributes"][name]], column[kept[order]])
            corners = rank[places.reshape(-1)][data[part["indices"]].reshape(-1)].reshape(-1, 1)
            kind = {"componentType": 5123 if len(kept) < 65536 else 5125}
            part["indices"] = add_accessor(document, data, {**document["accessors"][part["indices"]], **kind},
                                  corners.astype(COMPONENTS[kind["componentType"]]))


def add_accessor(document, data, accessor, values):
    data.append(values)
    document["accessors"].append(accessor)
    return len(data) - 1


def set_materials(document, look, looks):
    """Sets the materials. If a material is named like a material file, the engine uses that file instead."""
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
    """Removes keys that differ only a little from a straight line between the remaining keys."""
    moments = {}
    for clip in document.get("animations", []):
        for channel in clip["channels"]:
            sampler = clip["samplers"][channel["sampler"]]
            times, values = data[sampler["input"]], data[sampler["output"]]
            if channel["target"]["path"] == "rotation":
                # A rotation can be written as two opposite quaternions. Neighbouring keys must use the same one,
                # because values are interpolated linearly between them.
                signs = numpy.sign((values[1:] * values[:-1]).sum(axis=1))
                values[1:] *= numpy.cumprod(numpy.where(signs < 0, -1, 1))[:, None]
            tolerance = 0.0012 if channel["target"]["path"] == "rotation" else 0.0006
            kept = find_needed_keys(times[:, 0], values, tolerance)
            name = times[kept].tobytes()
            if name not in moments:
                moments[name] = len(data)
                data.append(times[kept])
                ends = {"min": times[kept[0]].tolist(), "max": times[kept[-1]].tolist()}
                document["accessors"].append({**document["accessors"][sampler["input"]], **ends})
            sampler["input"], sampler["interpolation"] = moments[name], "LINEAR"
            data[sampler["output"]] = values[kept]


def find_needed_keys(times, values, tolerance):
    kept, spans = {0, len(times) - 1}, [(0, len(times) - 1)]
    while spans:
        first, last = spans.pop()
        if last - first < 2:
            continue
        share = ((times[first + 1:last] - times[first]) / (times[last] - times[first]))[:, None]
        distance = abs(values[first] * (1 - share) + values[last] * share - values[first + 1:last]).max(axis=1)
        worst = int(distance.argmax()) + first + 1
        if distance.max() > tolerance:
            kept.add(worst)
            spans += [(first, worst), (worst, last)]
    return sorted(kept)

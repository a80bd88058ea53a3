"""Writes models as small `.glb` files that the engine can read."""

import os

import bpy
import numpy

from . import occlusion
from .gltf import COMPONENTS, CREATURE, FLOAT32, PLAYER, RESOURCES, UINT16, UINT32, pack_colours, read, write

# The required version of Blender. Other versions store colours in a different way, and their exporter has no function
# that `corner_colours` could replace.
BLENDER = (3, 4)
# Corners count as equal if their values are equal after a multiplication with these factors and rounding. For positions,
# this means a quarter of a millimetre.
PRECISION = {"NORMAL": 200, "POSITION": 4000}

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
    the engine chooses the material. If `look` is the material of characters, the objects also get the ambient occlusion
    of characters.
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
        skin = document["skins"][node["skin"]]
        attributes = [p["attributes"] for p in document["meshes"][node["mesh"]]["primitives"]]

        # Joints are positions in the skin's list of bones. The root is the only bone that isn't the child of another one.
        children = {child for bone in skin["joints"] for child in document["nodes"][bone].get("children", [])}
        used = {next(joint for joint, bone in enumerate(skin["joints"]) if bone not in children)}
        for a in attributes:
            used.update(int(joint) for joint in data[a["JOINTS_0"]][data[a["WEIGHTS_0"]] > 0])
        used = sorted(used)

        new_joints = {old: new for new, old in enumerate(used)}
        for a in attributes:
            joints = data[a["JOINTS_0"]]
            data[a["JOINTS_0"]] = numpy.vectorize(lambda joint: new_joints.get(joint, 0))(joints).astype(joints.dtype)
        data.append(data[skin["inverseBindMatrices"]][used])
        document["accessors"].append({"componentType": FLOAT32, "type": "MAT4"})
        node["skin"] = len(skins)
        skins.append({"joints": [skin["joints"][joint] for joint in used], "inverseBindMatrices": len(data) - 1, "name": node["name"]})
    if skins:
        document["skins"] = skins


def drop_still_channels(document, data):
    """
    Removes the channels for scales, and for positions of bones that no clip moves. If one clip moves a bone, all clips
    keep its position. Otherwise the bone would stay displaced when another clip starts.
    """
    def get_target(channel):
        return channel["target"]["node"], channel["target"]["path"]

    needed = set()
    for clip in document.get("animations", []):
        for channel in clip["channels"]:
            node, path = get_target(channel)
            if path == "rotation":
                needed.add((node, path))
            elif path == "translation":
                rest = document["nodes"][node].get("translation", [0, 0, 0])
                positions = data[clip["samplers"][channel["sampler"]]["output"]]
                if abs(positions - rest).max() > 1e-4:  # a tenth of a millimetre
                    needed.add((node, path))
    for clip in document.get("animations", []):
        kept = [channel for channel in clip["channels"] if get_target(channel) in needed]
        clip["samplers"] = [clip["samplers"][c["sampler"]] for c in kept]
        clip["channels"] = [{**c, "sampler": i} for i, c in enumerate(kept)]


def compress_colours(document, data):
    """Stores colours with 16 bits per channel."""
    attributes = [p["attributes"] for mesh in document.get("meshes", []) for p in mesh["primitives"]]
    for accessor in {a["COLOR_0"] for a in attributes if "COLOR_0" in a}:
        data[accessor] = pack_colours(data[accessor])
        document["accessors"][accessor].update(componentType=UINT16, normalized=True)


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
            keys = [numpy.round(column * PRECISION.get(name, 1)).astype(numpy.int64) for name, column in zip(names, columns)]
            # `first` is the first corner of each group of equal ones, and `groups` the group of each corner.
            _, first, groups = numpy.unique(numpy.hstack(keys), axis=0, return_index=True, return_inverse=True)
            # The groups are sorted by their values. Bring them into the order in which they appear in the mesh.
            order = numpy.argsort(first)
            new_indices = numpy.empty_like(order)
            new_indices[order] = numpy.arange(len(order))

            part["attributes"] = dict(part["attributes"])
            for name, column in zip(names, columns):
                part["attributes"][name] = add_accessor(document, data, document["accessors"][part["attributes"][name]],
                                                        column[first[order]])
            corners = new_indices[groups.reshape(-1)][data[part["indices"]].reshape(-1)].reshape(-1, 1)
            component = UINT16 if len(first) < 65536 else UINT32
            accessor = {**document["accessors"][part["indices"]], "componentType": component}
            part["indices"] = add_accessor(document, data, accessor, corners.astype(COMPONENTS[component]))


def add_accessor(document, data, accessor, values):
    """Adds an array of values and its description to the file, and returns its index."""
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
    known_times = {}  # the accessors of times, by the times themselves, because many channels have the same
    for clip in document.get("animations", []):
        for channel in clip["channels"]:
            sampler = clip["samplers"][channel["sampler"]]
            times, values = data[sampler["input"]], data[sampler["output"]]
            if channel["target"]["path"] == "rotation":
                # A rotation can be written as two opposite quaternions. Neighbouring keys must use the same one,
                # because values are interpolated linearly between them.
                signs = numpy.sign((values[1:] * values[:-1]).sum(axis=1))
                values[1:] *= numpy.cumprod(numpy.where(signs < 0, -1, 1))[:, None]
            # About 0.14 degrees, or 0.6 mm.
            tolerance = 0.0012 if channel["target"]["path"] == "rotation" else 0.0006
            kept = find_needed_keys(times[:, 0], values, tolerance)
            kept_times = times[kept]
            key = kept_times.tobytes()
            if key not in known_times:
                ends = {"min": kept_times[0].tolist(), "max": kept_times[-1].tolist()}
                known_times[key] = add_accessor(document, data, {**document["accessors"][sampler["input"]], **ends}, kept_times)
            sampler["input"], sampler["interpolation"] = known_times[key], "LINEAR"
            data[sampler["output"]] = values[kept]


def find_needed_keys(times, values, tolerance):
    """
    Returns the indices of the keys that must stay. It begins with the first and the last one, and adds the key with the
    largest distance from the line between its neighbours until all distances are within the tolerance.
    """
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

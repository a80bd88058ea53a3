"""Places the game's own characters in a picture, in the pose of one moment of a clip."""

import math
import os

import bpy
import numpy
from mathutils import Matrix

from .glb import RESOURCES

numpy.bool = bool  # Blender 3.4's importer uses this name, which newer versions of numpy don't have


def read_model(path):
    """Adds a model from the resources to the scene. Returns its objects, and the skeleton among them."""
    before = set(bpy.data.objects)
    bpy.ops.import_scene.gltf(filepath=os.path.join(RESOURCES, path))
    objects = [obj for obj in bpy.data.objects if obj not in before]
    return objects, next(obj for obj in objects if obj.type == "ARMATURE")


def pose(path, clip, moment, at=(0, 0, 0), turn=0.0, scale=1.0, lean=0.0, wear=()):
    """
    Reads a model from the resources and places a copy of it in the scene. The copy has the pose of a clip at `moment`,
    from 0 for the start to 1 for the end. It faces -y if `turn` is 0. `wear` lists other model files, whose parts
    replace the model's parts of the same names.
    """
    objects, skeleton = read_model(path)
    for file in wear:
        parts, _ = read_model(file)
        for part in parts:
            # Blender adds a number such as ".001" to a name that exists already.
            name = part.name.split(".")[0]
            for replaced in [obj for obj in objects if obj.type == part.type == "MESH" and obj.name == name]:
                objects.remove(replaced)
                bpy.data.objects.remove(replaced)
            for modifier in part.modifiers:
                modifier.object = skeleton
        objects += parts

    tracks = {track.name: track for track in skeleton.animation_data.nla_tracks}
    action = tracks[clip].strips[0].action
    for track in tracks.values():
        track.mute = True
    skeleton.animation_data.action = action
    first, last = action.frame_range
    bpy.context.scene.frame_set(round(first + (last - first) * moment))
    graph = bpy.context.evaluated_depsgraph_get()
    matrix = (
        Matrix.Translation(at)
        @ Matrix.Rotation(math.radians(turn), 4, "Z")
        @ Matrix.Rotation(math.radians(lean), 4, "X")
        @ Matrix.Scale(scale, 4)
    )

    # Keep copies of the meshes in this pose, and remove everything else.
    copies = []
    for obj in objects:
        if obj.type == "MESH" and obj.data.color_attributes:
            mesh = bpy.data.meshes.new_from_object(obj.evaluated_get(graph), preserve_all_data_layers=True, depsgraph=graph)
            mesh.color_attributes[0].name = "colour"
            copy = bpy.data.objects.new(f"{clip} {obj.name}", mesh)
            copy.matrix_world = matrix @ obj.matrix_world
            bpy.context.scene.collection.objects.link(copy)
            copies.append(copy)
    for obj in objects:
        bpy.data.objects.remove(obj)
    for action in list(bpy.data.actions):
        bpy.data.actions.remove(action)
    return copies

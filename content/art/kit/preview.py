"""
Renders pictures of a finished model: from several sides, and in eight moments of each clip.

    xvfb-run -a blender -b --factory-startup --python content/art/kit/preview.py -- model.glb out/folder [part.glb …] [clip …]

The script reads the same file as the game, so mistakes of the export are visible too.
"""

import math
import os
import sys

import bpy
import numpy
from mathutils import Matrix, Vector


numpy.bool = bool  # Blender 3.4's importer uses this name, which newer versions of numpy don't have

# The clips that repeat. Their last pose is the same as the first, so it isn't shown.
LOOPS = ("stand", "run", "run_quick", "stun", "float", "fly", "collect", "jump_decline", "meditation", "dance", "wave")


def add_lights():
    """Sets up the renderer, and adds a sky and two lights."""
    scene = bpy.context.scene
    scene.render.engine = 'BLENDER_EEVEE'
    scene.eevee.taa_render_samples = 8
    scene.eevee.use_gtao = False
    scene.view_settings.view_transform = 'Standard'
    scene.world = bpy.data.worlds.new("sky")
    scene.world.use_nodes = True
    scene.world.node_tree.nodes["Background"].inputs[0].default_value = (0.33, 0.47, 0.36, 1)
    for turn, colour, power in (((50, 0, -38), (1, 0.95, 0.85), 2.6), ((60, 0, 140), (0.6, 0.75, 1), 0.5)):
        sun = bpy.data.objects.new("sun", bpy.data.lights.new("sun", 'SUN'))
        sun.rotation_euler = [math.radians(a) for a in turn]
        sun.data.color, sun.data.energy = colour, power
        scene.collection.objects.link(sun)


def toon(material):
    """Gives a material two steps of light over the vertex colours, similar to the game's shaders."""
    nodes, links = material.node_tree.nodes, material.node_tree.links
    nodes.clear()
    add = nodes.new
    light, rgb, ramp = add("ShaderNodeBsdfDiffuse"), add("ShaderNodeShaderToRGB"), add("ShaderNodeValToRGB")
    colour, times = add("ShaderNodeVertexColor"), add("ShaderNodeMixRGB")
    glow, out = add("ShaderNodeEmission"), add("ShaderNodeOutputMaterial")
    light.inputs[0].default_value = (1, 1, 1, 1)
    ramp.color_ramp.elements[0].position, ramp.color_ramp.elements[0].color = 0.6, (0.42, 0.45, 0.62, 1)
    ramp.color_ramp.elements[1].position, ramp.color_ramp.elements[1].color = 0.68, (1, 1, 1, 1)
    times.blend_type, times.inputs[0].default_value = 'MULTIPLY', 1
    colour.layer_name = bpy.data.meshes[0].color_attributes[0].name
    links.new(light.outputs[0], rgb.inputs[0])
    links.new(rgb.outputs[0], ramp.inputs[0])
    links.new(ramp.outputs[0], times.inputs[1])
    links.new(colour.outputs[0], times.inputs[2])
    links.new(times.outputs[0], glow.inputs[0])
    links.new(glow.outputs[0], out.inputs[0])


def copy_frozen(models, where, turn):
    """Adds copies of the models in their current pose, at another position, and returns them."""
    graph = bpy.context.evaluated_depsgraph_get()
    copies = []
    for model in models:
        done = model.evaluated_get(graph)
        copy = bpy.data.objects.new("copy", bpy.data.meshes.new_from_object(done))
        copy.matrix_world = Matrix.Translation(where) @ Matrix.Rotation(math.radians(turn), 4, 'Z') @ done.matrix_world
        bpy.context.scene.collection.objects.link(copy)
        copies.append(copy)
    return copies


def measure_feet(models, action):
    """
    Returns the lowest point of a clip, with its frame and its mesh, and the height of the lowest point in the frame in
    which the models are highest.
    """
    depths = []
    for frame in range(int(action.frame_range[0]), int(action.frame_range[1]) + 1):
        bpy.context.scene.frame_set(frame)
        graph = bpy.context.evaluated_depsgraph_get()
        for model in models:
            done = model.evaluated_get(graph)
            points = numpy.empty(len(done.data.vertices) * 3, numpy.float32)
            done.data.vertices.foreach_get("co", points)
            heights = points.reshape(-1, 3) @ numpy.array(done.matrix_world)[2, :3] + done.matrix_world[2][3]
            depths.append((round(float(heights.min()), 3), frame, model.name))
    return min(depths), max(min(d for d in depths if d[1] == f) for f in {d[1] for d in depths})


def render_view(target, left, right, bottom, top, pixels, tilt=8):
    camera = bpy.data.objects.new("camera", bpy.data.cameras.new("camera"))
    camera.data.type, camera.data.clip_end = 'ORTHO', 200
    camera.data.ortho_scale = max(right - left, top - bottom)
    angle = math.radians(tilt)
    middle = Vector(((left + right) / 2, 0, (bottom + top) / 2))
    camera.location = middle + Vector((0, -50 * math.cos(angle), 50 * math.sin(angle)))
    camera.rotation_euler = (math.pi / 2 - angle, 0, 0)
    scene = bpy.context.scene
    scene.collection.objects.link(camera)
    scene.camera = camera
    scene.render.resolution_x = pixels
    scene.render.resolution_y = round(pixels * (top - bottom) / (right - left))
    scene.render.filepath = os.path.abspath(target)
    bpy.ops.render.render(write_still=True)
    bpy.data.objects.remove(camera)


def replace_parts(models, armature, path):
    """Returns the models after those of another file have replaced the ones with the same names."""
    before = set(bpy.data.objects)
    bpy.ops.import_scene.gltf(filepath=path)
    for part in [o for o in set(bpy.data.objects) - before if o.type == 'MESH' and o.parent]:
        name = part.name.split(".")[0]
        replaced = [m for m in models if m.name.split(".")[0] == name]
        models = [m for m in models if m not in replaced] + [part]
        part.modifiers[0].object = armature
        for m in replaced:
            m.hide_render = True
    return models


def main():
    arguments = sys.argv[sys.argv.index("--") + 1:]
    path, folder = arguments[:2]
    other_files = [a for a in arguments[2:] if a.endswith(".glb")]
    wanted = [a for a in arguments[2:] if not a.endswith(".glb")]

    bpy.ops.wm.read_factory_settings(use_empty=True)
    bpy.context.scene.render.fps = 30
    bpy.ops.import_scene.gltf(filepath=path)
    armature = next(o for o in bpy.data.objects if o.type == 'ARMATURE')
    models = [o for o in bpy.data.objects if o.type == 'MESH' and o.parent == armature]
    clips = {t.name: t.strips[0].action for t in armature.animation_data.nla_tracks} if armature.animation_data else {}
    for file in other_files:
        models = replace_parts(models, armature, file)
    print("bones", len(armature.data.bones), "triangles", {m.name: sum(len(p.vertices) - 2 for p in m.data.polygons) for m in models})

    add_lights()
    for material in bpy.data.materials:
        toon(material)
    if armature.animation_data:
        armature.animation_data.action = None
        for track in armature.animation_data.nla_tracks:
            track.mute = True

    # Measure the model in its rest pose, to find the visible area of the pictures.
    armature.data.pose_position = 'REST'
    bpy.context.view_layer.update()
    corners = [m.matrix_world @ Vector(c) for m in models for c in m.bound_box]
    low, high = min(c.z for c in corners), max(c.z for c in corners) + 0.2
    armature.data.pose_position = 'POSE'
    is_flying = low > 0.5
    low = low - 0.3 if is_flying else -0.15
    width = 1.1 if is_flying else max(2.2, 1.15 * (max(c.x for c in corners) - min(c.x for c in corners)))

    os.makedirs(folder, exist_ok=True)
    for o in models:
        o.hide_render = True  # the pictures only show copies of them
    if not wanted or "turn" in wanted:
        if "stand" in clips:
            armature.animation_data.action = clips["stand"]
        render_sides(models, folder, width, low, high)
    for name, action in clips.items():
        if wanted and name not in wanted:
            continue
        armature.animation_data.action = action
        first, last = action.frame_range
        print("clip", name, f"{(last - first) / 30:.2f} s, lowest and highest foot:", *measure_feet(models, action))
        column, row = (width, high - low) if is_flying else (width - 0.1, high + 0.1)
        render_clip(models, folder, name, action, column, row, low, high)


def render_sides(models, folder, width, low, high):
    """Renders the models from five sides in one picture, and from three of them in pictures of their own."""
    bpy.context.scene.frame_set(0)
    copies = []
    for i, turn in enumerate((0, 45, 90, 180, 225)):
        copies += copy_frozen(models, Vector((i * width, 0, 0)), turn)
    render_view(f"{folder}/turn.png", -width / 2, 4.5 * width, low, high, 2000)
    for name, middle in (("front", 0), ("side", 1), ("back", 4)):
        render_view(f"{folder}/{name}.png", (middle - 0.5) * width, (middle + 0.5) * width, low, high, 1000)
    for copy in copies:
        bpy.data.objects.remove(copy)


def render_clip(models, folder, name, action, column, row, low, high):
    """Renders eight moments of a clip, in two rows with the given size of a cell, once from the front and once from the side."""
    first, last = action.frame_range
    for view, turn in (("", 35), ("-side", 110)):
        copies = []
        for i in range(8):
            time = first + (last - first) * i / (7 if name not in LOOPS else 8)
            bpy.context.scene.frame_set(int(time), subframe=time % 1)
            copies += copy_frozen(models, Vector((i % 4 * column, 0, -(i // 4) * row)), turn)
        render_view(f"{folder}/{name}{view}.png", -column / 2, 3.5 * column, low - row, high, 1560)
        for copy in copies:
            bpy.data.objects.remove(copy)


main()

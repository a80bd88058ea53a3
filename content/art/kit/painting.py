"""
Renders a scene like an illustration in a picture book: with flat colours, light in soft steps, and soft fog.

Cycles only computes the colour, the sunlight, the ambient occlusion and the position of each pixel. The picture is then
painted from these values in display colours, like in the game, so that the colours of the palette don't change.
"""

import os
import tempfile

import bpy
import numpy as np
from mathutils import Vector
from scipy.ndimage import gaussian_filter

# The names that Blender has for the passes. "openness" is the share of the sky that is visible from a point, and "cover"
# the opacity of the pixel.
PASSES = {"colour": "DiffCol", "sun": "DiffDir", "openness": "AO", "position": "Position", "cover": "Alpha"}


def paper(thin=False):
    """
    Returns the material of all meshes. It shows the vertex colours on both sides. Thin things such as grass are lit
    like the ground, so their normal always points upwards.
    """
    name = "grass" if thin else "paper"
    material = bpy.data.materials.get(name) or bpy.data.materials.new(name)
    material.use_nodes = True
    nodes, links = material.node_tree.nodes, material.node_tree.links
    nodes.clear()
    colour = nodes.new("ShaderNodeVertexColor")
    colour.layer_name = "colour"
    surface = nodes.new("ShaderNodeBsdfDiffuse")
    links.new(colour.outputs["Color"], surface.inputs["Color"])
    if thin:
        front, back, surface = surface, nodes.new("ShaderNodeBsdfTranslucent"), nodes.new("ShaderNodeMixShader")
        links.new(colour.outputs["Color"], back.inputs["Color"])
        for index, (side, up) in enumerate(((front, 1), (back, -1)), start=1):
            normal = nodes.new("ShaderNodeCombineXYZ")
            normal.inputs["Z"].default_value = up
            links.new(normal.outputs[0], side.inputs["Normal"])
            links.new(side.outputs[0], surface.inputs[index])  # input 0 is the share of both sides
    links.new(surface.outputs[0], nodes.new("ShaderNodeOutputMaterial").inputs["Surface"])
    return material


def sunlight(direction, softness=1.5):
    """Adds a sun that shines in a direction. `softness` is its visible size in degrees."""
    lamp = bpy.data.objects.new("sun", bpy.data.lights.new("sun", "SUN"))
    lamp.data.energy = np.pi  # a white surface that faces the sun then has the brightness 1
    lamp.data.angle = np.radians(softness)
    lamp.rotation_euler = Vector(direction).to_track_quat("-Z", "Y").to_euler()
    bpy.context.scene.collection.objects.link(lamp)


def add_camera(eye, target, lens, shift=0.0):
    """Adds the scene's camera at a position and turns it towards a target."""
    camera = bpy.data.objects.new("camera", bpy.data.cameras.new("camera"))
    camera.location = eye
    camera.rotation_euler = (Vector(target) - Vector(eye)).to_track_quat("-Z", "Y").to_euler()
    camera.data.lens, camera.data.clip_end, camera.data.shift_y = lens, 20000, shift
    bpy.context.scene.collection.objects.link(camera)
    bpy.context.scene.camera = camera
    return camera


def render_passes(width, height, samples=12):
    """Renders the passes and returns an array for each of them. The first row of an array is the top of the picture."""
    materials = {thin: paper(thin) for thin in (False, True)}
    for mesh in bpy.data.meshes:
        mesh.materials.clear()
        mesh.materials.append(materials[mesh.get("thin", False)])
    scene = bpy.context.scene
    scene.render.engine = "CYCLES"
    scene.render.resolution_x, scene.render.resolution_y, scene.render.resolution_percentage = width, height, 100
    scene.render.film_transparent = True
    scene.cycles.samples, scene.cycles.use_denoising, scene.cycles.max_bounces = samples, False, 0
    scene.cycles.use_adaptive_sampling = False
    scene.world = scene.world or bpy.data.worlds.new("world")
    scene.world.use_nodes = True
    scene.world.node_tree.nodes["Background"].inputs["Strength"].default_value = 0  # all light comes from the sun
    scene.world.light_settings.distance = 3  # metres up to which a surface hides the sky from others
    layer = scene.view_layers[0]
    layer.use_pass_diffuse_color = layer.use_pass_diffuse_direct = True
    layer.use_pass_ambient_occlusion = layer.use_pass_position = True
    scene.use_nodes = True
    tree = scene.node_tree
    tree.nodes.clear()
    rendered = tree.nodes.new("CompositorNodeRLayers")
    with tempfile.TemporaryDirectory() as folder:
        files = tree.nodes.new("CompositorNodeOutputFile")
        files.base_path = folder
        files.format.file_format, files.format.color_depth = "OPEN_EXR", "32"
        files.file_slots.clear()
        for name, source in PASSES.items():
            files.file_slots.new(name)
            tree.links.new(rendered.outputs[source], files.inputs[name])
        tree.links.new(rendered.outputs["Image"], tree.nodes.new("CompositorNodeComposite").inputs[0])
        bpy.ops.render.render()
        return {name: _read(folder, name, width, height) for name in PASSES}


def _read(folder, name, width, height):
    """Returns the pass that Blender has saved in a folder."""
    file = next(f for f in os.listdir(folder) if f.startswith(name))
    image = bpy.data.images.load(os.path.join(folder, file))
    image.colorspace_settings.name = "Non-Color"
    pixels = np.empty(width * height * 4, np.float32)
    image.pixels.foreach_get(pixels)
    bpy.data.images.remove(image)
    return pixels.reshape(height, width, 4)[::-1, :, :3]


def glow(image, threshold, strength, radius):
    """Adds a glow around areas that are brighter than `threshold`. `radius` is in pixels."""
    bright = np.clip(image - threshold, 0, None)
    halo = sum(gaussian_filter(bright, (radius * k, radius * k, 0)) for k in (1, 3, 8)) / 3
    return image + halo * strength

"""
Models for effects: flying rocks and spikes, objects that circle around a character, and the ice around a frozen one.
"""

import math
import os
import random
import sys

sys.path.insert(0, os.path.join(os.path.dirname(os.path.abspath(__file__)), ".."))

import bpy
from mathutils import Vector

from kit import glb
from kit.palette import GOLD, MANA, PARCHMENT, SKY, mix
from kit.solid import Solid, place, shade
from kit.stonework import CAIRN

FOLDER = "Prefab/Effect/Shapes"
SECONDS = 1.6  # the duration of one circle around a character's head


def colour_faces(shape, seed=1, strength=0.16):
    """
    Gives each face a slightly different colour, and makes upper faces brighter. Particles need this, because they
    aren't lit by the sun.
    """
    rng = random.Random(seed)
    for number, face in enumerate(shape.faces):
        a, b, c = (shape.points[i] for i in face[:3])
        up = (b - a).cross(c - a).normalized().z
        shape.colours[number] = [shade(c, strength * up + rng.uniform(-0.05, 0.05)) for c in shape.colours[number]]
    return shape


def rock(seed=3):
    return colour_faces(Solid().ball(0.5, CAIRN, 0, rough=0.5, seed=seed, squash=0.85))


def spike(height=1.0, width=0.16):
    """Returns an upright crystal."""
    return colour_faces(Solid().lathe([(width * 0.7, -0.1 * height), (width, 0.35 * height), (0.0, height)], 5,
                                      mix(mix(SKY, MANA, 0.25), "FFFFFF", 0.25), capped=False), 2, 0.3)


def turn_forwards(shape):
    """
    Turns a model so that its top points forwards. Particles fly forwards, so the crystal then comes out of the ground
    with its tip first.
    """
    shape.points = [Vector((p.x, -p.z, p.y)) for p in shape.points]
    return shape


def ice():
    """
    Returns crystals around the legs of a character. They are higher behind the character, where they don't hide it.
    """
    rng, shape = random.Random(4), Solid()
    for i in range(13):
        angle = i / 13 * math.tau + rng.uniform(-0.15, 0.15)
        back = 0.5 + 0.5 * math.sin(angle)
        height, far = rng.uniform(0.3, 0.45) + 0.35 * back * rng.random(), rng.uniform(0.34, 0.5)
        shape.put(spike(height, 0.10), (far * math.cos(angle), far * math.sin(angle), 0), math.degrees(angle) + 90, lean=rng.uniform(8, 30))
    return shape


def star():
    """Returns a star with four points. It is thick in the middle, so that it looks like a star from all sides."""
    flat = [(0.13 if i % 2 == 0 else 0.045, math.tau * i / 8) for i in range(8)]
    rim = [(r * math.cos(a), 0, r * math.sin(a)) for r, a in flat]
    faces = [(i, (i + 1) % 8, 8) for i in range(8)] + [((i + 1) % 8, i, 9) for i in range(8)]
    return colour_faces(Solid().add([*rim, (0, 0.05, 0), (0, -0.05, 0)], faces, mix(GOLD, PARCHMENT, 0.35)), 3, 0.1)


def save_circling(name, shape, count, radius, heights, look):
    """Saves a model with several copies of a shape that circle around the origin."""
    glb.start()
    mesh = shape.mesh(name)
    hub = bpy.data.objects.new("around", None)
    bpy.context.scene.collection.objects.link(hub)
    objects = [hub]
    for i in range(count):
        angle = math.tau * i / count
        obj = place(mesh, (radius * math.cos(angle), radius * math.sin(angle), heights[i % len(heights)]), math.degrees(angle) + 90)
        obj.parent = hub
        objects.append(obj)
    hub.rotation_mode = "QUATERNION"
    action = bpy.data.actions.new("around")
    action["wrap"] = "Loop"
    hub.animation_data_create().action = action
    for i in range(9):
        half_angle = math.pi * i / 8  # a quaternion contains half of the angle
        hub.rotation_quaternion = (math.cos(half_angle), 0, 0, math.sin(half_angle))
        hub.keyframe_insert("rotation_quaternion", frame=round(SECONDS * 30 * i / 8))
    for curve in action.fcurves:
        for key in curve.keyframe_points:
            key.interpolation = "LINEAR"
    track = hub.animation_data.nla_tracks.new()
    track.name = action.name
    track.strips.new(action.name, 0, action)
    hub.animation_data.action = None
    glb.save(f"{FOLDER}/{name}.glb", objects, look=f"{FOLDER}/{look}.mat")


if __name__ == "__main__":
    glb.start()
    glb.save(f"{FOLDER}/pieces.glb", [place(rock().mesh("rock")), place(turn_forwards(spike()).mesh("spike"))], clips=False,
             look=f"{FOLDER}/stone.mat")
    glb.start()
    glb.save(f"{FOLDER}/ice.glb", [place(ice().mesh("ice"))], clips=False, look=f"{FOLDER}/ice.mat")
    save_circling("stars", star(), 3, 0.34, (0.0, 0.05, -0.03), "bright")
    save_circling("rocks", Solid().put(rock(), scale=0.2), 4, 0.62, (0.0, 0.12, 0.04, 0.2), "stone")

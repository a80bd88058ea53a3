"""Renders a loading picture of the meadow: the dancer and a mossram, with the town behind them."""

import math
import os
import sys

import bpy

HERE = os.path.dirname(os.path.abspath(__file__))
sys.path[:0] = [os.path.join(HERE, ".."), os.path.join(HERE, "../valley")]

import meadow
from kit import cast, glb, painting, pixels, scenery
from kit.morning import morning
from kit.palette import PARCHMENT, TERRACOTTA
from kit.solid import place
from kit.surroundings import surroundings

TARGET = os.path.join(HERE, "../../resources/Loading/skirmish.jpg")


def stage():
    _, walkable = meadow.build()
    surroundings()
    walkable.hide_render = True
    cast.pose("Prefab/Role/Dancer/dancer.glb", "attack", 0.3, (-1.6, -3.6, 0), 58)
    cast.pose("Prefab/Role/monster/Mossram/mossram.glb", "run", 0.3, (2.7, -2.6, 0), -78, 1.15)
    bird = place(scenery.kestrel(0.5).mesh("kestrel"), (-3.2, 1, 4.6), 0, 1.2)
    bird.rotation_euler = [math.radians(angle) for angle in (40, -30, 60)]
    for x, y, z, size in ((52, 140, 66, 2.6), (20, 130, 58, 2.2)):
        place(scenery.kite(size, TERRACOTTA, PARCHMENT, seed=size).mesh("kite"), (x, y, z), 12)


if __name__ == "__main__":
    draft = "--draft" in sys.argv
    glb.start()
    stage()
    painting.sunlight((0.50, 0.80, -0.50))
    camera = painting.add_camera((-0.6, -10.6, 1.7), (0.9, 0, 1.55), 30)
    bpy.context.view_layer.update()
    width, height, times = (960, 540, 1) if draft else (1920, 1080, 2)
    passes = painting.render_passes(width * times, height * times, 8 if draft else 12)
    picture = pixels.shrink(morning(passes, camera, clouds=(-9, -22), clear=40, reach=600), times)
    pixels.save(picture, "/tmp/skirmish.png" if draft else TARGET)

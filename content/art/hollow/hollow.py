"""The hollow, a cavern below the Old Cairn: its rock, standing stones with glowing signs, mist and beams of light."""

import json
import math
import os
import random
import sys

import bpy
import numpy
from mathutils import Vector
from mathutils.geometry import tessellate_polygon

HERE = os.path.dirname(os.path.abspath(__file__))
sys.path[:0] = [os.path.join(HERE, ".."), HERE]

import bars
import cavern
from cavern import BACK, BACK_R, CENTRE, EVENING, EVENING_R, RADIUS, ROCK, WATER
from kit import glb, stonework
from kit.palette import GOLD, LEAF, MANA, PARCHMENT, SKY, TERRACOTTA, mix
from kit.sheet import navigation_mesh
from kit.shape import material
from kit.solid import Solid, place, shade
from outlook import outlook
from signs import SIGNS

GLOW = mix(MANA, SKY, 0.55)
LOOKS = {
    "sign": "Scene/Hollow/sign.mat",
    "halo": "Scene/Hollow/shine.mat",
    "beam": "Scene/Hollow/shine.mat",
    "mist": "Scene/Hollow/mist.mat",
    "far": "Scene/Hollow/far.mat",
    "morning": "Scene/Hollow/morning.mat",
}
ROCKS = "Scene/Hollow/rock.mat"
# The signs on each standing stone, from top to bottom. Neighbouring stones have different signs.
COLUMNS = [
    ("sun", "kite", "wave"), ("kite", "peaks", "bellflower"), ("wing", "sun", "peaks"), ("wave", "wing", "kite"),
    ("peaks", "bellflower", "sun"), ("wing", "wave", "sun"), ("bellflower", "kite", "peaks"), ("peaks", "wing", "bellflower"),
    ("sun", "wave", "wing"),
]
# The standing stones: the angle around the floor in degrees, the height and the width.
STONES = (
    (124, 8.4, 3.0), (145, 10.0, 3.4), (165, 7.6, 2.9), (186, 9.2, 3.2), (207, 7.4, 2.8), (229, 8.8, 3.1), (252, 7.8, 2.9),
    (57, 9.0, 3.1), (38, 7.6, 2.9), (19, 9.8, 3.4), (0, 7.9, 3.0), (-20, 8.8, 3.1), (-43, 9.4, 3.2),
)


def way_stone(seed, height, width, signs):
    """Returns a standing stone whose front faces -y, the glowing signs on it, and the light around these."""
    rng, depth = random.Random(seed), width * 0.62
    body, shine, halo = Solid(), Solid(), Solid()
    # Six cross sections from the bottom to the top, as height and width. The front is between their corners 1 and 2.
    levels = [(-0.4, 1.14), (0.55, 1.08), (height * 0.35, 1.0), (height * 0.72, 0.93), (height * rng.uniform(0.9, 0.95), 0.76),
              (height, 0.42)]
    corners = [(-1, -0.55), (-0.7, -1), (0.7, -1), (1, -0.55), (0.9, 0.9), (-0.9, 0.9)]
    front_side = 1
    rings = []
    for number, (z, share) in enumerate(levels):
        slip = rng.uniform(-0.06, 0.06) * width
        rings.append([(x * width / 2 * share * rng.uniform(0.95, 1.05) + slip, y * depth / 2 * (share if y > 0 else 0.55 + 0.45 * share),
                       z + (rng.uniform(-0.12, 0.12) * width if number > 3 else 0)) for x, y in corners])
    for low, high in zip(rings, rings[1:]):
        for j in range(6):
            k = (j + 1) % 6
            # The stone is dark near the water, because it is wet there.
            tone = shade(ROCK, -0.45 if low is rings[0] else rng.uniform(-0.16, 0.12) + (0.12 if j in (0, 2) else 0))
            # The front has a tint of the glowing signs.
            body.add([low[j], low[k], high[k], high[j]], [(0, 1, 2), (0, 2, 3)], mix(tone, GLOW, 0.55 if j == front_side else 0.24))
    body.add(rings[-1], [(0, 1, 2, 3, 4, 5)], mix(shade(ROCK, 0.2), LEAF, 0.25))
    # Rocks lie around its foot. Without them, the stone would seem to float above the dark water.
    for number in range(9):
        t, large = math.tau * (number + rng.uniform(-0.3, 0.3)) / 9, width * rng.uniform(0.13, 0.26)
        boulder = Solid().ball(1, lambda p: shade(ROCK, -0.4 + 0.35 * min(1, max(0, p.z + 0.4))), 1, rough=0.8, seed=seed * 9 + number,
                               squash=0.75)
        body.put(boulder, (0.62 * width * math.cos(t), (0.62 * depth + 0.2) * math.sin(t), 0.1), rng.uniform(0, 360), large)
    size = width * 0.225

    def get_front(z):
        """Returns the y of a point slightly in front of the stone."""
        share = numpy.interp(z, [level[0] for level in levels], [level[1] for level in levels])
        return -depth / 2 * (0.55 + 0.45 * share) - 0.045

    middle = height * 0.76 - size
    for name in signs:
        for outline in SIGNS[name]:
            flat = [Vector((x * size, 0, middle + y * size)) for x, y in outline]
            faces = []
            for a, b, c in tessellate_polygon([flat]):
                faces_front = (flat[b] - flat[a]).cross(flat[c] - flat[a]).y < 0
                faces.append((a, b, c) if faces_front else (c, b, a))
            shine.add([(p.x, get_front(p.z), p.z) for p in flat], faces, mix(GLOW, "FFFFFF", 0.5))
        halo.put(disc(size * 2.3, (*GLOW, 0.55)), (0, get_front(middle) - 0.05, middle))
        middle -= size * 2.55
    return body, shine, halo


def disc(radius, colour, sides=10):
    """Returns a disc of light that faces -y and fades out at its edge."""
    points = [(0, 0, 0)] + [(radius * math.cos(math.tau * i / sides), 0, radius * math.sin(math.tau * i / sides)) for i in range(sides)]
    shape = Solid()
    for i in range(sides):
        shape.add([points[0], points[i + 1], points[(i + 1) % sides + 1]], [(0, 1, 2)], colour)
        shape.colours[-1] = [colour, (*colour[:3], 0.0), (*colour[:3], 0.0)]
    return shape


def mark_sunless_faces(shape):
    """
    Sets the alpha of the colours: 0 for faces that the sun never reaches, 1 for others. The game can draw the former
    with less effort.
    """
    for number, face in enumerate(shape.faces):
        a, b, c = (shape.points[i] for i in face[:3])
        shines = float((b - a).cross(c - a).normalized().dot(cavern.SUN) > -0.05)
        shape.colours[number] = [(*colour[:3], shines) for colour in shape.colours[number]]
    return shape


def way_stones():
    """
    Adds the standing stones in the water around the floor. The lights are children of their stones, so that they fade
    out together with these.
    """
    objects = []
    for seed, (angle, height, width) in enumerate(STONES):
        t, r = math.radians(angle), 24 + 1.5 * math.sin(seed * 2.4)
        parts = way_stone(seed + 11, height, width, COLUMNS[seed % len(COLUMNS)])
        stone, *lights = (place(part.mesh(f"{kind}{seed}")) for kind, part in zip(("menhir", "sign", "halo"), parts))
        stone.location = CENTRE + Vector((r * math.cos(t), r * math.sin(t), WATER))
        stone.rotation_euler = (math.radians(2), math.radians((seed * 37 % 7) - 3), t - math.pi / 2)
        for light in lights:
            light.parent = stone
        objects += [stone, *lights]
    return objects


def rings():
    """
    Adds the two stone rings. The evening is visible through the northern one, and the morning of the valley in the
    southern one.
    """
    south = place(stonework.ring(BACK_R, ROCK, 2).mesh("ring0"), BACK, 180)
    morning = place(stonework.veil(BACK_R + 0.1, SKY).mesh("morning"))
    morning.parent = south
    return [south, morning, place(stonework.ring(EVENING_R, ROCK, 5).mesh("ring1"), EVENING)]


def get_points(obj):
    """Returns the positions of an object's points in the world."""
    bpy.context.view_layer.update()
    return [obj.matrix_world @ vertex.co for vertex in obj.data.vertices]


def shades(objects):
    """
    Generates the outlines of the shadows on the floor: one for each standing stone, and one for each wedge of a ring.
    """
    for obj in objects:
        points = get_points(obj)
        count = 16 if obj.name.startswith("ring") else len(points)  # a wedge and the joint beside it have 8 points each
        for start in range(0, len(points), count):
            outline = cavern.shadow(points[start:start + count])
            if len(outline) > 2:
                yield outline


def rubble():
    """Adds low stones along the edge of the floor, where players can't walk."""
    rng, objects = random.Random(31), []

    def paint(p):
        return mix(shade(ROCK, -0.2), mix(shade(ROCK, 0.18), LEAF, 0.12), min(1, max(0, 0.5 + p.z)))

    stones = [Solid().ball(1, paint, 1, rough=0.8, seed=i, squash=0.7) for i in range(5)]
    meshes = [mark_sunless_faces(stone).mesh(f"rubble{i}") for i, stone in enumerate(stones)]
    for _ in range(70):
        t, r, size = rng.uniform(0, math.tau), RADIUS + rng.uniform(-1.0, 2.4), rng.uniform(0.2, 0.8)
        position = CENTRE + Vector((r * math.cos(t), r * math.sin(t), 0.05 if r < RADIUS else WATER))
        is_on_bridge = abs(position.x - BACK.x) <= 3.4 and position.y <= CENTRE.y
        is_on_stairs = abs(position.x - EVENING.x) <= 4.4 and position.y >= CENTRE.y
        if not is_on_bridge and not is_on_stairs:
            objects.append(place(rng.choice(meshes), position, rng.uniform(0, 360), size))
    return objects


def guides():
    """Adds two piles of stones beside the stairs, where players can't walk."""
    rng, objects = random.Random(7), []
    for number, (x, y) in enumerate(((-4.7, 0.3), (4.75, 0.6))):
        pile, high = Solid(), 0.0
        for i, size in enumerate((0.62, 0.5, 0.4, 0.3, 0.2)):
            stone = Solid().ball(1, lambda p: mix(shade(ROCK, -0.1 + 0.25 * p.z), LEAF, 0.3 * max(0, p.z)), 1, rough=0.4,
                                 seed=number * 9 + i, squash=0.62)
            pile.put(stone, (rng.uniform(-0.06, 0.06), rng.uniform(-0.06, 0.06), high + 0.5 * size), rng.uniform(0, 360), size)
            high += 1.02 * size
        objects.append(place(mark_sunless_faces(pile).mesh(f"guide{number}"), (EVENING.x + x, cavern.FOOT + y, 0)))
    return objects


def beams():
    """Returns beams of evening light in the dust above the floor. They fade out towards their edges."""
    shape, light = Solid(), mix(GOLD, PARCHMENT, 0.55)
    along, across = [0, 0.15, 0.35, 0.6, 0.8, 1], [0, 0.18, 0.36, 0.5, 0.64, 0.82, 1]

    def get_opacity(a, b):
        return 0.085 * math.sin(math.pi * a ** 0.7) ** 1.5 * math.sin(math.pi * b) ** 2

    for x, width in ((-15, 3.5), (-9, 5), (-3, 3), (3, 5.5), (10, 4)):
        start, end = Vector((x - 2, CENTRE.y + 30, 10)), Vector((x + 2, CENTRE.y - 4, 3))
        # Each beam is tilted, so that it is never seen from its edge.
        side = Vector((width * 0.55, 0, -width))

        def at(a, b, start=start, end=end, side=side):
            """Returns a point of the beam. `a` is the position along it, and `b` from one side to the other, from 0 to 1."""
            return start.lerp(end, a) + side * (b * (1 + 0.5 * a))

        for a, c in zip(along, along[1:]):
            for b, d in zip(across, across[1:]):
                corners = ((a, b), (c, b), (c, d), (a, d))
                shape.add([at(*corner) for corner in corners], [(0, 1, 2, 3)], light)
                shape.colours[-1] = [(*light, get_opacity(*corner)) for corner in corners]
    return place(shape.mesh("beams"))


def mist():
    """
    Returns layers of mist above the water. There is none above the floor. The higher layers begin behind the standing
    stones, because they would cut through these.
    """
    shape, sides = Solid(), 40
    blue, warm = mix(SKY, MANA, 0.12), mix(TERRACOTTA, PARCHMENT, 0.6)
    for z, inner, opacity in ((-0.25, 16.8, 0.5), (0.2, 19, 0.5), (0.8, 26.5, 0.5), (1.5, 27.5, 0.45)):
        rings = [(inner, 0.0), (inner + 3, opacity), (34, opacity), (40, 0.0)]
        for (r, r_opacity), (s, s_opacity) in zip(rings, rings[1:]):
            for i in range(sides):
                t, u = math.tau * i / sides, math.tau * (i + 1) / sides
                corners = [CENTRE + Vector((d * math.cos(v), d * math.sin(v), z)) for d, v in ((r, t), (s, t), (s, u), (r, u))]
                shape.add(corners, [(0, 1, 2, 3)], SKY)
                colours = []
                for p, alpha in zip(corners, (r_opacity, s_opacity, s_opacity, r_opacity)):
                    # The mist is warmer and thinner in the direction of the sun.
                    warmth = max(0, (p - CENTRE).normalized().dot(cavern.SUN)) ** 6
                    colours.append((*mix(blue, warm, 0.5 * warmth), alpha * (1 - 0.7 * warmth)))
                shape.colours[-1] = colours
    return place(shape.mesh("mist"))


def build():
    """
    Returns all objects of the hollow, those that need colliders, and the mesh for navigation. Ends the script with an
    error if the walls are in the way.
    """
    walkable = navigation_mesh(cavern.can_stand, cavern.height, (-18, BACK.y - 1), (18, EVENING.y + 1), 4, [])
    walls = cavern.walls().put(cavern.columns())
    cavern.check(walls, walkable)
    stones = [*way_stones(), *rings()]
    solid = [obj for obj in stones if obj.name.startswith(("menhir", "ring"))]
    floor = cavern.floor(shades(solid), list(bars.shades()))
    objects = [place(floor.mesh("floor")), place(mark_sunless_faces(cavern.stairs()).mesh("stairs")), *stones, *rubble(), *guides(),
              place(cavern.apply_evening_light(walls).put(cavern.water()).put(outlook()).mesh("far"))]
    return objects, solid, place(walkable.mesh("walkable", smooth=True))


def ground():
    """
    Returns the surface that receives clicks and above which the camera stays. It also covers the water, and is level
    except at the stairs.
    """
    shape, top, side = Solid(), cavern.FOOT + cavern.STAIRS * cavern.RISE, cavern.STAIRS_WIDE
    xs, ys = [-50, *(EVENING.x + x for x in (-side - 6, -side, side, side + 6)), 50], [-60, cavern.FOOT, top, cavern.END, EVENING.y + 8, 60]

    def at(i, j):
        return xs[i], ys[j], cavern.LOW * (i in (2, 3) and j in (2, 3))

    for i in range(5):
        for j in range(5):
            shape.add([at(i, j), at(i + 1, j), at(i + 1, j + 1), at(i, j + 1)], [(0, 1, 2), (0, 2, 3)], ROCK)
    return place(shape.mesh("ground"))


def save(path, objects):
    for obj in objects:
        if not obj.data.materials:
            obj.data.materials.append(material())
    glb.save(path, objects, clips=False, look=ROCKS, looks=LOOKS)


def save_solid(path, model, objects):
    """
    Writes a template with colliders for single stones, so that the game can detect stones in front of the camera and
    fade them out. Behind each ring, it also has a surface that receives clicks through the ring.
    """
    solid = [{"name": thing.name, "components": [{"type": "MeshCollider", "mesh": f"{model}#{thing.data.name}"}]} for thing in objects]
    for name, ring, behind, turn, radius in (("south", BACK, 0.4, 0, BACK_R), ("north", EVENING, -0.4, 180, EVENING_R)):
        # The engine's y points up, and its x and z in the opposite directions of Blender's x and y.
        position = [round(value, 3) for value in (-ring.x, ring.z, behind - ring.y)]
        solid.append({"name": f"behind {name}", "layer": "GroundNormal", "position": position, "rotation": [0, turn, 0],
                      "scale": [2 * radius, 2 * radius, 1], "components": [{"type": "MeshCollider", "mesh": "Engine/Quad"}]})
    with open(os.path.join(glb.RESOURCES, path), "w") as file:
        lines = ",\n".join("    " + json.dumps(part) for part in solid)
        file.write(f'{{\n  "from": "{model}",\n  "children": [\n{lines}\n  ]\n}}\n')


if __name__ == "__main__":
    glb.start()
    rock, solid, walkable = build()
    save("Scene/Hollow/hollow.glb", rock)
    save_solid("Scene/Hollow/hollow.prefab", "Scene/Hollow/hollow.glb", solid)
    save("Scene/Hollow/air.glb", [mist(), beams()])
    save("Scene/Hollow/ground.glb", [ground()])
    save("Scene/Hollow/walkable.glb", [walkable])

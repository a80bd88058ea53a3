"""The distant landscape: terraced hills, the sea of clouds, and mountains."""

import math
import random

from mathutils import Vector, noise

from .palette import GOLD, LEAF, NIGHT, PARCHMENT, SKY, mix, rgb
from .scenery import STONE
from .solid import Solid, place

CLOUD = mix(mix(PARCHMENT, "FFFFFF", 0.5), SKY, 0.14)


def terraces(centre, radius, levels, rise, seed, top=0.0, stretch=1.0, sides=144):
    """
    Adds a hill with terraced fields. `rise` is the height of a level, `top` the radius of the hill's top, and `stretch`
    the factor for its width along x. Returns positions for trees on the fields.
    """
    rng = random.Random(seed)
    fields = [
        mix(LEAF, GOLD, 0.22),
        LEAF,
        mix(LEAF, GOLD, 0.5),
        mix(LEAF, NIGHT, 0.14),
        mix(GOLD, PARCHMENT, 0.2),
        mix(LEAF, PARCHMENT, 0.18),
    ]
    bank = mix(mix(STONE, LEAF, 0.45), GOLD, 0.22)

    def edge(level, side):
        """Returns a point on the outer edge of a level, at the height 0."""
        angle = 2 * math.pi * side / sides
        out = top + (radius - top) * (1 - level / levels) ** 0.82
        swell = noise.noise(Vector((math.cos(angle) * 1.3, math.sin(angle) * 1.3, seed * 3.7 + level * 0.16)))
        out *= 1 + 0.34 * swell * min(1, (levels - level) / 3)
        return Vector((centre[0] + out * stretch * math.cos(angle), centre[1] + out * math.sin(angle), 0))

    # Each field rises from its stone bank to the foot of the next one, so that it is visible from below.
    hill, positions = Solid(), []
    for level in range(levels):
        foot_z = centre[2] + level * rise
        lip_z, end_z = foot_z + rise * 0.34, foot_z + rise
        remaining, field = 0, None  # the current field, and the number of sides over which it still extends
        for side in range(sides):
            if remaining == 0:
                remaining, field = rng.randint(sides // 28, sides // 11), rng.choice([f for f in fields if f != field])
            remaining -= 1
            # Two lines of points, from the foot of the bank to the end of the field.
            left, right = [], []
            for s, line in ((side, left), (side + 1, right)):
                foot, end = edge(level, s), edge(level + 1, s)
                for t, z in ((0, foot_z), (0.05, lip_z), (0.14, lip_z + 0.15), (1, end_z)):
                    line.append(foot.lerp(end, t) + Vector((0, 0, z)))
            for i, colour in enumerate((bank, mix(LEAF, GOLD, 0.12), field)):
                hill.add([left[i], right[i], right[i + 1], left[i + 1]], [(0, 1, 2, 3)], colour)
            foot = left[0]
            grove = noise.noise(Vector((foot.x * 0.03, foot.y * 0.03, seed + 3)))
            if grove > 0.14 and rng.random() < 0.5:
                positions.append(tuple(left[2].lerp(left[3], rng.uniform(0.1, 0.9))))
    top_z = centre[2] + levels * rise
    hill.add([edge(levels, s) + Vector((0, 0, top_z)) for s in range(sides)], [tuple(range(sides))], LEAF)
    place(hill.mesh(f"hill{seed}"))
    return positions


def clouds(count, near, far, width, level, seed, size=(5, 13)):
    """Adds clouds on top of the sea of clouds."""
    rng = random.Random(seed)
    puffs = []
    for kind in range(6):
        puff = Solid()
        for _ in range(9):
            x = rng.uniform(-1.7, 1.7)
            puff.put(
                Solid().ball(rng.uniform(0.5, 1.0) * (1.15 - abs(x) * 0.4), CLOUD, 3, 0.25, rng.random() * 9),
                (x, rng.uniform(-0.6, 0.6), rng.uniform(-0.1, 0.25) * (1.6 - abs(x))),
                scale=(1.25, 1, 0.62),
            )
        puffs.append(puff.mesh(f"cloud{kind}", smooth=True))
    for _ in range(count):
        t = rng.random() ** 0.8
        y = near + (far - near) * t
        reach = width * (0.35 + 0.65 * t)
        place(
            rng.choice(puffs),
            (rng.uniform(-reach, reach), y, level + rng.uniform(-2.5, 1)),
            rng.uniform(-25, 25),
            rng.uniform(*size) * (0.7 + 1.5 * t),
        )


def peaks(distance, width, height, seed, colour, snow, base=-30):
    """Adds a mountain range."""
    rng = random.Random(seed)
    shape = Solid()
    x = -width
    while x < width:
        tall = height * rng.uniform(0.45, 1.0) * (0.7 + 0.5 * abs(x / width))
        broad = tall * rng.uniform(0.9, 1.4)
        shape.put(
            peak(tall, broad, seed + x * 0.01, colour, snow), (x, distance + rng.uniform(-0.12, 0.12) * distance, base)
        )
        x += broad * rng.uniform(0.7, 1.2)
    place(shape.mesh("range"))


def peak(height, broad, seed, colour, snow):
    """Returns a mountain with bright and dark faces. It has snow above `snow`, a share of its height."""
    rings = [(broad * (1 - t) ** 1.12 + 0.2, height * t) for t in (0, 0.25, 0.45, 0.6, 0.72, 0.82, 0.91, 1)]
    shape = Solid().lathe(rings, 12, colour, capped=False)
    wild = Vector((seed, seed * 0.7, 0))
    for p in shape.points:
        # Move the tip by the same offset as the points below it. Otherwise the mountain would look like a bent horn.
        position = Vector((p.x, p.y, min(p.z, 0.8 * height))) * (2.1 / height)
        p.x += broad * 0.30 * noise.noise(position + wild)
        p.y += broad * 0.30 * noise.noise(position + wild * 2)
        p.z += height * 0.10 * noise.noise(p * (3.3 / height) + wild * 3)
    # Split each face into two triangles with different colours. The border of the snow is irregular, so that snow
    # reaches into gullies and rock sticks out on ridges.
    white, faces = mix(PARCHMENT, "FFFFFF", 0.5), []
    shape.colours = []
    for a, b, c, d in shape.faces:
        for corners in ([a, b, c], [a, c, d]):
            middle = sum((shape.points[i] for i in corners), Vector()) / 3
            rough = noise.noise(middle * (9 / height) + wild)
            if middle.z > height * snow * (1 + 0.55 * rough):
                tone = mix(white, colour, 0.06 + 0.34 * abs(rough))
            else:
                tone = mix(colour, NIGHT if rough > 0 else PARCHMENT, 0.5 * abs(rough))
            faces.append(corners)
            shape.colours.append([rgb(tone)] * 3)
    shape.faces = faces
    return shape


def woods(trees, positions, size=(0.8, 1.25), seed=3):
    """Adds a random tree at each position. `size` contains the smallest and the largest factor for their size."""
    rng = random.Random(seed)
    for x, y, z in positions:
        place(rng.choice(trees), (x, y, z - 0.3), rng.uniform(0, 360), rng.uniform(*size))

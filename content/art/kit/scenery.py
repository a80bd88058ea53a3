"""Objects of the highlands: trees, rocks, grass, banners, kites and the kestrel."""

import math
import random

from mathutils import Vector

from .palette import GOLD, INK, LEAF, MANA, NIGHT, PARCHMENT, TERRACOTTA, mix
from .solid import Solid

BARK = mix(TERRACOTTA, INK, 0.55)
SUNNY_BARK = mix(mix(TERRACOTTA, GOLD, 0.25), INK, 0.3)
STONE = mix(PARCHMENT, NIGHT, 0.36)
COOL = mix(STONE, MANA, 0.1)  # rock that looks warmer in the sunlight
TIMBER = mix(TERRACOTTA, INK, 0.6)
NEEDLE = mix(LEAF, NIGHT, 0.28)


def larch(seed, height=9.0, tiers=7, sides=14, gold=0.25, needle=NEEDLE, bare=0.17):
    """
    Returns a larch with several layers of drooping branches. The ends of the branches have a golden tint. `bare` is the
    share of the trunk below the lowest branches. Trees with a long bare trunk stand where people walk, so their lowest
    branches droop less.
    """
    rng = random.Random(seed)
    # The trunk is lighter at its foot and on every other edge, so that trunks in front of each other are easy to
    # distinguish.
    def bark(p):
        is_foot, is_light_edge = p.z < 0, math.cos(3 * math.atan2(p.y, p.x)) > 0
        return mix(BARK, SUNNY_BARK, 0.75 * is_foot + 0.25 * is_light_edge)

    tree = Solid().lathe([(0.26, -0.4), (0.17, height * 0.5), (0.05, height * 0.9)], 6, bark, capped=False)
    tip, shadow = mix(LEAF, GOLD, gold), mix(needle, NIGHT, 0.3)
    for i in range(tiers):
        t = i / (tiers - 1)
        radius = height * (0.21 * (1 - t) ** 0.9 + 0.035)
        low = height * (bare + (0.85 - bare) * t)
        rise = height * (0.26 - 0.07 * t)
        turn = rng.uniform(0, 6.28)
        points = [(0, 0, low + rise)]
        for j in range(sides):
            angle = turn + 2 * math.pi * j / sides
            # Every other corner is the end of a branch, which is longer and droops.
            is_branch = j % 2 == 1
            out = radius * rng.uniform(0.9, 1.12) * (1 if is_branch else 0.74)
            droop = (-0.06 if i == 0 and bare >= 0.2 else -0.16) if is_branch else 0.05
            hem = low + droop * rise + rng.uniform(-0.05, 0.05) * rise
            for r, z in ((out * 0.45, low + rise * 0.42), (out, hem)):
                points.append((r * math.cos(angle), r * math.sin(angle), z))
        points.append((0, 0, low + rise * 0.2))
        crown, hem, under = [], [], []
        for j in range(sides):
            a, b = 1 + j * 2, 1 + (j + 1) % sides * 2
            crown.append((0, a, b))
            hem += [(a, a + 1, b + 1), (a, b + 1, b)]
            under.append((len(points) - 1, b + 1, a + 1))
        # The upper part of each layer is dark, because it is in the shade of the next one.
        tree.add(points, crown, lambda p: needle if p.x or p.y else mix(needle, NIGHT, 0.45))
        tree.add(points, hem, lambda p, radius=radius: mix(needle, tip, min(1, math.hypot(p.x, p.y) / radius) ** 1.5))
        tree.add(points, under, shadow)
    return tree


def rock(seed, size=1.0, detail=1):
    """Returns a rock with a bright top."""

    def paint(p):
        return mix(mix(COOL, NIGHT, 0.42), mix(COOL, NIGHT, 0.06), min(1, max(0, 0.5 + p.z / size)))

    return Solid().ball(size, paint, detail, rough=0.75, seed=seed, squash=0.72)


def shrub(seed, size=0.8, colour=LEAF):
    """Returns a bush of two clumps, which are dark inside and bright at the tips of their leaves."""
    rng, bush = random.Random(seed), Solid()
    for width, beside, sides in ((0.94, -0.22, 8), (0.62, 0.66, 6)):
        clump = Solid()
        for radius, low, high in ((1.0, -0.3, 0.66), (0.7, 0.16, 1.0)):
            points, turn = [(0, 0, high)], rng.uniform(0, 6.28)
            for j in range(sides):
                angle, out = turn + 2 * math.pi * j / sides, radius * rng.uniform(0.9, 1.14) * (1 if j % 2 else 0.72)
                for r, z in ((out * 0.6, low + 0.78 * (high - low)), (out, low + (0 if j % 2 else 0.12) + rng.uniform(-0.05, 0.05))):
                    points.append((r * math.cos(angle), r * math.sin(angle), z))
            around = [(1 + j * 2, 1 + (j + 1) % sides * 2) for j in range(sides)]
            clump.add(points, [(0, a, b) for a, b in around] + [face for a, b in around for face in ((a, a + 1, b + 1), (a, b + 1, b))],
                      lambda p, r=radius: mix(mix(colour, NIGHT, 0.3), mix(colour, GOLD, 0.2), min(1, math.hypot(p.x, p.y) / r)))
        bush.put(clump, (beside * size, 0.1 * size, 0), scale=width * size)
    return bush


def tuft(seed):
    """Returns a tuft of grass. Some have a flower."""
    rng = random.Random(seed)
    shape = Solid()
    for i in range(6):
        angle, height = rng.uniform(0, 6.28), rng.uniform(0.18, 0.36)
        x, y = 0.1 * math.cos(angle), 0.1 * math.sin(angle)
        shape.add(
            [(x - 0.03, y, 0), (x + 0.03, y, 0), (x * 2.6, y * 2.6, height)],
            [(0, 1, 2)],
            lambda p, height=height: mix(LEAF, mix(LEAF, GOLD, 0.7), p.z / height),
        )
    if seed > 2:
        shape.put(Solid().ball(0.055, (PARCHMENT, GOLD, TERRACOTTA)[seed % 3], 0, squash=0.6), (0.02, 0, 0.34))
    return shape


def felled_trunk(length=7.0):
    """Returns a felled tree trunk along x, with the stumps of its branches."""
    cut = mix(PARCHMENT, TERRACOTTA, 0.3)
    trunk = Solid().lathe([(0.34, 0), (0.3, length * 0.5), (0.2, length)], 8, lambda p: mix(BARK, PARCHMENT, 0.1 + 0.12 * max(0, -p.y)),
                          capped=False)
    for at, radius in ((0, 0.34), (length, 0.2)):
        rim = [(radius * math.cos(a), radius * math.sin(a), at) for a in (math.tau * i / 8 for i in range(8))]
        trunk.add(rim, [tuple(range(8)) if at else tuple(range(8))[::-1]], cut)
    branch = Solid().lathe([(0.07, 0), (0.05, 0.75)], 5, BARK)
    for i, at in enumerate((0.25, 0.4, 0.52, 0.66, 0.8, 0.9)):
        trunk.put(branch, (0, 0, at * length), turn=i * 137, lean=60)
    lying = Solid().put(trunk, (0, 0, 0), lean=90)
    return Solid().put(lying, (-length / 2, 0, 0), turn=90)


def ribbon(length, width, colour, tail=0.0, waves=1.5, depth=0.25, seed=0, trim=None, pieces=12, backed=True, notch=0.0):
    """
    Returns a strip of cloth that flies along x, from a pole at 0. `tail` makes its end narrower, and `trim` is the
    colour of its lower edge. With `notch`, the cloth ends in two tips.
    """
    points, faces = [], []
    for i in range(pieces + 1):
        t = i / pieces
        half = width / 2 * (1 - tail * t)
        sway = depth * (0.25 + t) * math.sin(t * waves * 2 * math.pi + seed)
        sag = -0.12 * length * t * t + 0.5 * depth * t * math.sin(t * waves * 2 * math.pi + seed + 1)
        points += [(t * length, sway, sag + half), (t * length, sway, sag - half * 0.6), (t * length, sway, sag - half)]
    if notch:
        # Move the middle of the end back.
        x, y, z = ((a + b) / 2 for a, b in zip(points[-1], points[-3]))
        points[-2] = (x - notch, y, z)
    for i in range(pieces):
        a = i * 3
        faces += [((a, a + 1, a + 4, a + 3), colour), ((a + 1, a + 2, a + 5, a + 4), trim or colour)]
    cloth = Solid()
    for face, paint in faces:
        cloth.add([points[i] for i in face], [(0, 1, 2, 3)], paint)
    return cloth.two_sided() if backed else cloth


def banner(height=6.0, colour=TERRACOTTA, length=3.2, width=1.1, seed=0, backed=True):
    """Returns a pole with a flag. The flag only needs a back side if its shader doesn't draw both sides of a face."""
    pole = Solid().lathe([(0.09, -0.5), (0.06, height)], 6, TIMBER).put(Solid().ball(0.16, GOLD, 0), (0, 0, height))
    return pole.put(ribbon(length, width, colour, 0.65, seed=seed, trim=GOLD, backed=backed), (0.05, 0, height - width * 0.7))


def kite(size=1.5, colour=TERRACOTTA, second=PARCHMENT, seed=0, backed=False, tail=3.4):
    """Returns a diamond-shaped kite with a long tail. It only needs a back side if it is visible from behind."""
    top, right, low, left, nose = (0, 0, 1), (0.72, 0, 0.25), (0, 0, -1.1), (-0.72, 0, 0.25), (0, -0.16, 0.25)
    body = Solid()
    for a, b, paint in ((top, right, colour), (right, low, second), (low, left, colour), (left, top, second)):
        body.add([Vector(p) * size for p in (a, b, nose)], [(0, 2, 1)], paint)
    if backed:
        body.two_sided()
    band = ribbon(size * tail, size * 0.16, colour, 0.3, waves=1.6, depth=size * 0.34, seed=seed, notch=size * 0.14)
    return body.put(band, (0, 0, -1.1 * size), 20)


def kestrel(flap=0.2):
    """Returns a flying kestrel with a wingspan of about a metre. Its beak points to -y."""
    back, pale, dark = mix(TERRACOTTA, GOLD, 0.25), PARCHMENT, mix(INK, TERRACOTTA, 0.18)
    slate = mix(NIGHT, PARCHMENT, 0.4)

    def plumage(p):
        return pale if p.z < -0.012 else slate if p.y < -0.13 else back

    bird = Solid()
    body = Solid().lathe(
        [(0.012, -0.27), (0.052, -0.22), (0.058, -0.17), (0.05, -0.13), (0.078, -0.04), (0.066, 0.07), (0.026, 0.2)], 8, BARK
    )
    points = [(p.x, p.z, -p.y) for p in body.points]
    bird.add(points, body.faces, plumage)
    bird.add(
        [(0.016, -0.262, 0.008), (-0.016, -0.262, 0.008), (0, -0.315, -0.02), (0, -0.262, -0.022)],
        [(0, 1, 2), (1, 3, 2), (3, 0, 2)],
        GOLD,
    )
    for side in (-1, 1):
        bird.put(Solid().ball(0.013, INK, 0), (side * 0.045, -0.215, 0.018))
        # Cross sections of the wing from the shoulder to the tip: x, and the y of the leading edge, of the border
        # between coverts and flight feathers, and of the trailing edge.
        stations = [
            (0.04, -0.10, 0.01, 0.10),
            (0.14, -0.155, 0.0, 0.125),
            (0.24, -0.165, -0.01, 0.12),
            (0.35, -0.12, 0.01, 0.115),
            (0.46, -0.03, 0.05, 0.125),
            (0.55, 0.07, 0.11, 0.15),
            (0.61, 0.17, 0.185, 0.195),
        ]
        rows = [[(side * x, y, 0.02 + flap * 0.7 * x**1.2) for y in edges] for x, *edges in stations]
        for i, (near, far) in enumerate(zip(rows, rows[1:])):
            for j, paint in ((0, back if i < 3 else dark), (1, mix(back, dark, 0.35) if i < 2 else dark)):
                quad = [near[j], near[j + 1], far[j + 1], far[j]]
                face = (0, 1, 2, 3) if side < 0 else (3, 2, 1, 0)
                under = mix(pale, back, 0.12) if j == 0 else mix(pale, dark, 0.18 if i < 4 else 0.4)
                bird.add(quad, [face], paint).add([(x, y, z - 0.02) for x, y, z in quad], [tuple(reversed(face))], under)
    for low, high, paint in ((0.0, 0.76, slate), (0.76, 0.92, dark), (0.92, 1, pale)):
        near, far = 0.13 + 0.29 * low, 0.13 + 0.29 * high
        a, b = 0.04 + 0.075 * low, 0.04 + 0.075 * high
        sag = -0.03 * low, -0.03 * high
        quad = [(-a, near, 0.012 + sag[0]), (a, near, 0.012 + sag[0]), (b, far, 0.012 + sag[1]), (-b, far, 0.012 + sag[1])]
        bird.add(quad, [(0, 1, 2, 3)], paint).add(
            [(x, y, z - 0.02) for x, y, z in quad], [(3, 2, 1, 0)], mix(paint, pale, 0.45)
        )
    return bird

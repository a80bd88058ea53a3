"""
Draws characters in a pose, without Blender. The result has the same passes as `painting.render_passes`, except for the
positions. The directions are those of glTF: x to the character's left, y up, z to its front.
"""

import os

import numpy as np

from .gltf import RESOURCES, read

# The number of directions from which the light of the sky comes.
SKY_LIGHTS = 24
# The size of the images that tell which surfaces the sun or the sky reaches, and their tolerance in metres.
SHADOW_SIZE, SHADOW_TOLERANCE = 360, 0.008


class Surface:
    """Triangles with a normal and a linear colour at each corner. All arrays have the shape (triangles, 3, 3)."""

    def __init__(self, points, normals, colours):
        self.points, self.normals, self.colours = points, normals, colours

    def moved(self, offset):
        return Surface(self.points + np.array(offset), self.normals, self.colours)

    def turned(self, degrees):
        """Returns the surface after a turn to the left."""
        c, s = np.cos(np.radians(degrees)), np.sin(np.radians(degrees))
        turn = np.array(((c, 0, -s), (0, 1, 0), (s, 0, c)))
        return Surface(self.points @ turn, self.normals @ turn, self.colours)


def join(surfaces):
    surfaces = list(surfaces)
    return Surface(*(np.concatenate([getattr(surface, name) for surface in surfaces]) for name in ("points", "normals", "colours")))


def get_matrix(quaternion):
    """Returns the matrix of a rotation."""
    x, y, z, w = quaternion / np.linalg.norm(quaternion)
    return np.array([[1 - 2 * (y * y + z * z), 2 * (x * y - z * w), 2 * (x * z + y * w)],
                     [2 * (x * y + z * w), 1 - 2 * (x * x + z * z), 2 * (y * z - x * w)],
                     [2 * (x * z - y * w), 2 * (y * z + x * w), 1 - 2 * (x * x + y * y)]])


def pose(path, clip, moment, wear=()):
    """
    Returns the surfaces of a model by the names of its meshes. `moment` is a time of the clip, from 0 for its start to 1
    for its end. `wear` lists other files, whose meshes replace those with the same names.
    """
    document, data = read(os.path.join(RESOURCES, path))
    nodes = document["nodes"]
    values = {(i, key): np.array(node[key]) for i, node in enumerate(nodes) for key in ("translation", "rotation", "scale") if key in node}
    animation = next(animation for animation in document["animations"] if animation["name"] == clip)
    end = max(data[sampler["input"]].max() for sampler in animation["samplers"])
    for channel in animation["channels"]:
        sampler, target = animation["samplers"][channel["sampler"]], channel["target"]
        times, keys = data[sampler["input"]][:, 0], data[sampler["output"]]
        values[target["node"], target["path"]] = np.array([np.interp(moment * end, times, column) for column in keys.T])

    parents = {child: i for i, node in enumerate(nodes) for child in node.get("children", [])}
    transforms = {}

    def get_transform(node):
        """Returns the matrix that converts positions from a node's coordinates to those of the model."""
        if node not in transforms:
            own = np.eye(4)
            own[:3, :3] = get_matrix(values.get((node, "rotation"), np.array((0, 0, 0, 1.0)))) * values.get((node, "scale"), 1)
            own[:3, 3] = values.get((node, "translation"), 0)
            transforms[node] = get_transform(parents[node]) @ own if node in parents else own
        return transforms[node]

    bones = {node["name"]: get_transform(i) for i, node in enumerate(nodes)}
    result = get_surfaces(document, data, bones)
    for file in wear:
        result.update(get_surfaces(*read(os.path.join(RESOURCES, file)), bones))
    return result


def get_surfaces(document, data, bones):
    """Returns the surfaces of a file by the names of its meshes. `bones` contains the transforms of the bones."""
    result = {}
    for node in document["nodes"]:
        if "mesh" not in node:
            continue
        for part in document["meshes"][node["mesh"]]["primitives"]:
            points, normals, colours = (data[part["attributes"][name]] for name in ("POSITION", "NORMAL", "COLOR_0"))
            if "skin" in node:
                skin = document["skins"][node["skin"]]
                binds = data[skin["inverseBindMatrices"]].reshape(-1, 4, 4).transpose(0, 2, 1)
                matrices = np.array([bones[document["nodes"][joint]["name"]] @ bind for joint, bind in zip(skin["joints"], binds)])
                joints, weights = data[part["attributes"]["JOINTS_0"]], data[part["attributes"]["WEIGHTS_0"]]
                transforms = (matrices[joints] * weights[:, :, None, None]).sum(1)
            else:
                transforms = np.repeat(bones[node["name"]][None], len(points), 0)
            points = (transforms[:, :3, :3] @ points[:, :, None])[..., 0] + transforms[:, :3, 3]
            normals = (transforms[:, :3, :3] @ normals[:, :, None])[..., 0]
            corners = data[part["indices"]].reshape(-1, 3)
            surface = Surface(points[corners], normals[corners], colours[corners][..., :3] / 65535)
            result[node["name"]] = join([result[node["name"]], surface]) if node["name"] in result else surface
    return result


def get_view(direction):
    """Returns the axes of a camera that looks in a direction: to its right, up, and towards the viewer."""
    back = -np.array(direction, float) / np.linalg.norm(direction)
    right = np.cross((0, 1, 0) if abs(back[1]) < 0.99 else (0, 0, 1), back)
    right /= np.linalg.norm(right)
    return np.array((right, np.cross(back, right), back))


def draw(points, width, height, skip_backs=True):
    """
    Finds the nearest triangle for each pixel. `points` are in pixels, with y down and a higher z for what is nearer.
    Returns three images: the index of the triangle, or -1 if there is none, the share of each of its corners, and the z.
    """
    index, shares, depth = np.full((height, width), -1), np.zeros((height, width, 3)), np.full((height, width), -np.inf)
    (x0, y0), (x1, y1), (x2, y2) = (points[:, i, :2].T for i in range(3))
    areas = (x1 - x0) * (y2 - y0) - (x2 - x0) * (y1 - y0)  # negative if the front of the triangle is visible
    lows = np.clip(np.floor(points[..., :2].min(1) - 0.5).astype(int), 0, (width, height))
    highs = np.clip(np.ceil(points[..., :2].max(1) + 0.5).astype(int), 0, (width, height))
    is_visible = areas < -1e-9 if skip_backs else abs(areas) > 1e-9
    for i in np.flatnonzero(is_visible & (lows < highs).all(1)):
        (left, top), (right, bottom) = lows[i], highs[i]
        x, y = np.arange(left, right) + 0.5, (np.arange(top, bottom) + 0.5)[:, None]
        b = ((x - x0[i]) * (y2[i] - y0[i]) - (x2[i] - x0[i]) * (y - y0[i])) / areas[i]
        c = ((x1[i] - x0[i]) * (y - y0[i]) - (x - x0[i]) * (y1[i] - y0[i])) / areas[i]
        a = 1 - b - c
        z = a * points[i, 0, 2] + b * points[i, 1, 2] + c * points[i, 2, 2]
        window = slice(top, bottom), slice(left, right)
        seen = (a >= 0) & (b >= 0) & (c >= 0) & (z > depth[window])
        if seen.any():
            index[window][seen], depth[window][seen] = i, z[seen]
            shares[window][seen] = np.dstack((a, b, c))[seen]
    return index, shares, depth


def is_reached(surface, points, direction):
    """Returns which points are reached by light that shines in a direction."""
    view = get_view(direction)
    flat = (points @ view.T)[:, :2]
    low, high = flat.min(0), flat.max(0)
    scale = (SHADOW_SIZE - 2) / (high - low).max()  # there is a border of one pixel on each side

    def to_pixels(positions):
        positions = positions @ view.T
        return np.concatenate(((positions[..., :2] - low) * scale + 1, positions[..., 2:]), -1)

    # Light only reaches the points that are the nearest ones when seen from the light.
    depth = draw(to_pixels(surface.points), SHADOW_SIZE, SHADOW_SIZE, skip_backs=False)[2]
    pixels = to_pixels(points)
    x, y = (np.clip(pixels[..., i].astype(int), 0, SHADOW_SIZE - 1) for i in (0, 1))
    return pixels[..., 2] > depth[y, x] - SHADOW_TOLERANCE


def get_openness(surface, points, normals):
    """Returns how much of the sky is visible from each point: 0 for nothing, 1 if no surface is in the way."""
    reached, total = np.zeros(len(points)), np.zeros(len(points))
    for i in range(SKY_LIGHTS):
        up, turn = 1 - 2 * (i + 0.5) / SKY_LIGHTS, i * np.pi * (3 - 5 ** 0.5)
        light = np.array((np.cos(turn) * (1 - up * up) ** 0.5, up, np.sin(turn) * (1 - up * up) ** 0.5))
        share = np.clip(normals @ light, 0, 1)
        reached += share * is_reached(surface, points + normals * SHADOW_TOLERANCE, -light)
        total += share
    return reached / np.maximum(total, 1e-6)


def render_passes(surface, eye, target, span, width, height, sun):
    """
    Renders a surface. `span` is the height of the visible area in metres, and `sun` the direction of the sunlight. Each
    pass is an array whose first row is the top of the picture.
    """
    view = get_view(np.subtract(target, eye))
    pixels = (surface.points - np.array(target)) @ view.T * (height / span) * (1, -1, 1) + (width / 2, height / 2, 0)
    index, shares, _ = draw(pixels, width, height)
    cover = index >= 0
    hits, shares = index[cover], shares[cover]

    def mix_corners(values):
        return (values[hits] * shares[..., None]).sum(1)

    normals = mix_corners(surface.normals)
    normals /= np.linalg.norm(normals, axis=1, keepdims=True)
    points = mix_corners(surface.points)
    towards_sun = -np.array(sun) / np.linalg.norm(sun)
    sunlight = np.clip(normals @ towards_sun, 0, 1) * is_reached(surface, points + normals * SHADOW_TOLERANCE, sun)

    def to_image(values):
        image = np.zeros((height, width, 3))
        image[cover] = values if values.ndim == 2 else values[:, None]
        return image

    return {"colour": to_image(mix_corners(surface.colours)), "sun": to_image(sunlight),
            "openness": to_image(get_openness(surface, points, normals)), "cover": to_image(np.ones(len(hits)))}

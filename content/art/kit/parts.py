"""
Changes parts that characters wear, such as heads and weapons, without Blender: it removes and recolours pieces of an
existing model, and adds new ones. The directions are those of glTF: x to the character's left, y up, z to its front.
"""

import os

import numpy as np

from .gltf import CREATURE, FLOAT32, RESOURCES, UINT16, pack_colours, read, write
from .palette import linear, occlude, rgb
from .snapshot import Surface, get_openness

# Edges with a larger angle look sharp, all others smooth.
CREASE = np.cos(np.radians(60))
# Colours that differ less than this count as equal.
SAME_COLOUR = 0.03


class Solid:
    """A mesh that grows by adding closed pieces. Each face has one colour."""

    def __init__(self):
        self.points, self.normals, self.colours, self.triangles = (np.zeros((0, width)) for width in (3, 3, 4, 3))

    def add(self, points, faces, colours):
        """Adds a piece. `faces` contains the numbers of the points of each face, and `colours` a colour for each face."""
        points = np.array(points, float)
        triangles = np.array([(face[0], face[i], face[i + 1]) for face in faces for i in range(1, len(face) - 1)])
        tints = np.array([linear(colour) for face, colour in zip(faces, colours) for _ in range(len(face) - 2)])
        corners = points[triangles]
        volume = (corners[:, 0] * np.cross(corners[:, 1], corners[:, 2])).sum()
        if volume < 0:  # the triangles face inwards
            triangles, corners = triangles[:, ::-1], corners[:, ::-1]
        # The length of a normal is the size of its triangle, so that large triangles count more.
        normals = np.cross(corners[:, 1] - corners[:, 0], corners[:, 2] - corners[:, 0])
        sizes = np.linalg.norm(normals, axis=1)
        triangles, tints, normals, sizes = (values[sizes > 1e-10] for values in (triangles, tints, normals, sizes))
        directions = normals / sizes[:, None]
        is_smooth = directions @ directions.T > CREASE
        all_normals = np.zeros((len(triangles), 3, 3))
        for i in range(3):
            touches = (triangles[None] == triangles[:, i][:, None, None]).any(2)
            all_normals[:, i] = (is_smooth & touches) @ normals
        all_normals /= np.linalg.norm(all_normals, axis=2, keepdims=True)
        rows = np.hstack((points[triangles].reshape(-1, 3), all_normals.reshape(-1, 3), np.repeat(tints, 3, 0)))
        # Triangles share the corners that are equal.
        _, first, corners = np.unique(np.round(rows, 5), axis=0, return_index=True, return_inverse=True)
        points, normals, colours = np.split(rows[first], (3, 6), axis=1)
        return self.append(points, normals, colours, corners.reshape(-1, 3))

    def append(self, points, normals, colours, triangles):
        """Adds points and the triangles between them. `triangles` counts the new points from 0."""
        self.triangles = np.vstack((self.triangles, triangles + len(self.points))).astype(int)
        self.points = np.vstack((self.points, points))
        self.normals = np.vstack((self.normals, normals))
        self.colours = np.vstack((self.colours, colours))
        return self

    def loft(self, rings, colours):
        """
        Connects rings of points to a closed surface. A ring with a single point forms a tip. `colours` is one colour, or a
        list with one for each gap between two rings.
        """
        if not isinstance(colours, list):
            colours = [colours]
        sides, faces, tints, starts = max(map(len, rings)), [], [], np.cumsum([0, *map(len, rings)])
        for gap, (a, b) in enumerate(zip(starts, starts[1:-1])):
            for i in range(sides):
                j = (i + 1) % sides
                lower = [a] if len(rings[gap]) == 1 else [a + i, a + j]
                upper = [b] if len(rings[gap + 1]) == 1 else [b + j, b + i]
                faces.append(lower + upper)
                tints.append(colours[min(gap, len(colours) - 1)])
        for start, ring, colour in ((starts[0], rings[0], tints[0]), (starts[-2], rings[-1], tints[-1])):
            if len(ring) > 1:
                cap = [start + i for i in range(sides)]
                faces.append(cap[::-1] if start == 0 else cap)
                tints.append(colour)
        return self.add(np.vstack(rings), faces, tints)

    def tube(self, stations, colours, across, sides=6):
        """
        Adds a limb. `stations` contains the cross sections along its line: centre, half width, half thickness. A width of 0
        forms a tip. `across` is the direction of the width. With four sides, the limb looks like a blade.
        """
        centres, rings = np.array([station[0] for station in stations], float), []
        for i, (centre, (_, width, thickness)) in enumerate(zip(centres, stations)):
            along = centres[min(i + 1, len(centres) - 1)] - centres[max(i - 1, 0)]
            along /= np.linalg.norm(along)
            side = across - along * np.dot(across, along)
            side /= np.linalg.norm(side)
            turns = np.arange(sides)[:, None] * 2 * np.pi / sides
            ring = centre + side * width * np.cos(turns) + np.cross(along, side) * thickness * np.sin(turns)
            rings.append(ring if width > 0 else centre[None])
        return self.loft(rings, colours)

    def join(self, other):
        return self.append(other.points, other.normals, other.colours, other.triangles)

    def mirrored(self):
        """Returns the mirror image of this mesh on the other side of the character."""
        other, flip = Solid(), np.array((-1, 1, 1))
        other.points, other.normals, other.colours = self.points * flip, self.normals * flip, self.colours
        other.triangles = self.triangles[:, ::-1]
        return other

    def save(self, path, name):
        """Saves the mesh as a model without a skeleton."""
        data = [self.triangles.reshape(-1, 1).astype(np.uint16), self.points.astype(np.float32), self.normals.astype(np.float32),
                pack_colours(self.colours)]
        document = {
            "asset": {"version": "2.0"}, "scene": 0, "scenes": [{"nodes": [0]}], "nodes": [{"mesh": 0, "name": name}],
            "materials": [{"name": CREATURE}],
            "meshes": [{"name": name,
                        "primitives": [{"attributes": {"POSITION": 1, "NORMAL": 2, "COLOR_0": 3}, "indices": 0, "material": 0}]}],
            "accessors": [{"componentType": UINT16, "type": "SCALAR"},
                          {"componentType": FLOAT32, "type": "VEC3", **get_limits(self.points)},
                          {"componentType": FLOAT32, "type": "VEC3"}, {"componentType": UINT16, "type": "VEC4", "normalized": True}],
        }
        write_model(path, document, data)


class Part:
    """A part of a character that is read from a file. All its bones stay, so new pieces can follow any of them."""

    def __init__(self, path):
        self.document, self.data = read(os.path.join(RESOURCES, path))
        self.primitive = self.document["meshes"][0]["primitives"][0]
        self.columns = {name: self.data[index] for name, index in self.primitive["attributes"].items()}
        self.triangles = self.data[self.primitive["indices"]].reshape(-1, 3).astype(int)

    def get_pieces(self):
        """Returns the number of the connected piece to which each point belongs."""
        _, pieces = np.unique(np.round(self.columns["POSITION"], 5), axis=0, return_inverse=True)
        pieces = pieces.reshape(-1)
        while True:
            lowest = pieces[self.triangles].min(1)
            joined = np.arange(len(pieces))
            np.minimum.at(joined, pieces[self.triangles].reshape(-1), np.repeat(lowest, 3))
            merged = joined[pieces]
            if (merged == pieces).all():
                return pieces
            pieces = merged

    def remove(self, condition):
        """Removes the pieces for whose lowest and highest coordinates a condition is true."""
        pieces, points = self.get_pieces(), self.columns["POSITION"]
        removed = [piece for piece in np.unique(pieces) if condition(points[pieces == piece].min(0), points[pieces == piece].max(0))]
        if not removed:
            raise ValueError("no piece was removed")
        kept = ~np.isin(pieces, removed)
        numbers = np.cumsum(kept) - 1
        self.triangles = numbers[self.triangles[kept[self.triangles[:, 0]]]]
        self.columns = {name: column[kept] for name, column in self.columns.items()}
        return self

    def recolour(self, colours):
        """Replaces colours. The pairs contain the old colour and the new one."""
        values = self.columns["COLOR_0"]
        old = values.copy()
        for before, after in colours:
            same = abs(old / 65535 - np.array(linear(before))).max(1) < SAME_COLOUR
            if not same.any():
                raise ValueError(f"no point has the colour {rgb(before)}")
            values[same] = pack_colours(np.array(linear(after))[None])
        return self

    def add(self, solid, bone, is_shaded=False):
        """Adds new pieces that follow a bone. Corners that get little light from the sky can be darker."""
        joints = self.document["skins"][0]["joints"]
        joint = [self.document["nodes"][node]["name"] for node in joints].index(bone)
        only_first = np.array((1, 0, 0, 0))  # a point can follow four bones, but these only follow one
        colours = solid.colours.copy()
        if is_shaded:
            surface = Surface(*(np.vstack((self.columns[name][self.triangles], own[solid.triangles]))
                                for name, own in (("POSITION", solid.points), ("NORMAL", solid.normals))), None)
            occlude(colours, np.minimum(1, 1.15 * get_openness(surface, solid.points, solid.normals)))
        new = {"POSITION": solid.points, "NORMAL": solid.normals, "COLOR_0": pack_colours(colours),
               "JOINTS_0": np.tile(only_first * joint, (len(solid.points), 1)), "WEIGHTS_0": np.tile(only_first, (len(solid.points), 1))}
        self.triangles = np.vstack((self.triangles, solid.triangles + len(self.columns["POSITION"])))
        self.columns = {name: np.vstack((column, new[name].astype(column.dtype))) for name, column in self.columns.items()}
        return self

    def save(self, path):
        for name, index in self.primitive["attributes"].items():
            self.data[index] = self.columns[name]
        self.document["accessors"][self.primitive["attributes"]["POSITION"]].update(get_limits(self.columns["POSITION"]))
        self.data[self.primitive["indices"]] = self.triangles.reshape(-1, 1).astype(np.uint16)
        write_model(path, self.document, self.data)


def get_limits(points):
    """Returns the lowest and highest coordinates, which the file must contain."""
    points = points.astype(np.float32)
    return {"min": points.min(0).tolist(), "max": points.max(0).tolist()}


def write_model(path, document, data):
    target = os.path.normpath(os.path.join(RESOURCES, path))
    triangles = len(data[document["meshes"][0]["primitives"][0]["indices"]]) // 3
    write(target, document, data)
    print(f"{path}: {triangles} triangles, {os.path.getsize(target) // 1024} KB")

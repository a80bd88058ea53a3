"""The square on which `shadow.shader` draws the round shadow under a character."""

import os
import sys

sys.path.insert(0, os.path.join(os.path.dirname(__file__), ".."))

from mathutils import Vector

from kit import glb
from kit.palette import NIGHT
from kit.shape import Shape

corners = [Vector((x, y, 0)) for x, y in ((-1, -1), (1, -1), (1, 1), (-1, 1))]
glb.start()
glb.save("Prefab/Role/Common/spot.glb", [Shape().add(corners, [[0, 1, 2, 3]], NIGHT, "", front=Vector((0, 0, 1))).to_object("spot")],
         clips=False)

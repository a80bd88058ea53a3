"""
Skeletons and their poses. All directions are relative to the character: x points to its left, y to its back, and z up.
"""

import bpy
from mathutils import Euler, Matrix, Quaternion, Vector

import math


class Skeleton:
    """
    A skeleton. `bones` contains the parent, head and tail of each bone in the rest pose, with parents before their
    children. Only the bones in `moving` can change their position relative to their parent.
    """

    def __init__(self, bones, moving=("Bip001",)):
        self.moving = moving
        self.parents = {name: parent for name, (parent, _, _) in bones.items()}
        self.heads = {name: Vector(head) for name, (_, head, _) in bones.items()}
        self.tails = {name: Vector(tail) for name, (_, _, tail) in bones.items()}

    def direction(self, bone):
        return (self.tails[bone] - self.heads[bone]).normalized()

    def along(self, *bones, soft=0.04):
        """
        Returns a function that computes the bone weights of a point on a limb. Each point follows the nearest bone.
        Around a joint, the weights of both bones are mixed within a distance of `soft`.
        """
        def beyond(joint, point):
            before, after = bones[joint - 1], bones[joint]
            direction = self.direction(after)
            if direction.dot(self.direction(before)) > 0:
                direction = (direction + self.direction(before)).normalized()
            t = min(1.0, max(0.0, (point - self.heads[after]).dot(direction) / soft / 2 + 0.5))
            return t * t * (3 - 2 * t)

        def skin(point):
            near = min(range(len(bones)), key=lambda i: self.distance(bones[i], point))
            inside = beyond(near, point) if near > 0 else 1.0
            over = beyond(near + 1, point) if near + 1 < len(bones) else 0.0
            weights = {bones[near]: inside * (1 - over)}
            if near > 0:
                weights[bones[near - 1]] = 1 - inside
            if near + 1 < len(bones):
                weights[bones[near + 1]] = inside * over
            return weights
        return skin

    def distance(self, bone, point):
        line = self.tails[bone] - self.heads[bone]
        t = min(1.0, max(0.0, (point - self.heads[bone]).dot(line) / line.length_squared))
        return (self.heads[bone] + line * t - point).length

    def to_armature(self, name):
        """Creates the armature. Its object is the root of the model, and the bones are its direct children."""
        data = bpy.data.armatures.new(name)
        result = bpy.data.objects.new(name, data)
        bpy.context.scene.collection.objects.link(result)
        bpy.context.view_layer.objects.active = result
        bpy.ops.object.mode_set(mode='EDIT')
        for bone, parent in self.parents.items():
            edit = data.edit_bones.new(bone)
            edit.head, edit.tail = self.heads[bone], self.tails[bone]
            edit.parent = data.edit_bones[parent] if parent else None
        bpy.ops.object.mode_set(mode='OBJECT')
        for bone in result.pose.bones:
            bone.rotation_mode = 'QUATERNION'
        return result


def turn(x=0.0, y=0.0, z=0.0):
    """Returns a rotation from angles in degrees: x bends forwards, y leans to the left, z turns to the left."""
    return Euler((math.radians(x), math.radians(y), math.radians(z)), 'XYZ').to_quaternion()


class Pose:
    """
    A pose of a skeleton. It contains the rotation of each bone relative to its parent, and computes the resulting
    positions.
    """

    def __init__(self, skeleton):
        self.skeleton = skeleton
        self.turns = {}
        self.places = {}
        self.cache = {}

    def set(self, bone, turn, position=None):
        """
        Sets a bone's rotation relative to its parent. With `position`, the bone's head is there instead of where the
        parent would put it.
        """
        self.turns[bone] = turn
        if position is not None:
            self.places[bone] = Vector(position)
        self.cache.clear()

    def set_world(self, bone, turn, position=None):
        """Sets a bone's rotation in the world, whatever the rotation of its parent is."""
        parent = self.skeleton.parents[bone]
        self.set(bone, (self.get_transform(parent)[1].inverted() @ turn) if parent else turn, position)

    def get_transform(self, bone):
        """Returns the position of a bone's head and its rotation in the world."""
        if bone not in self.cache:
            parent, heads = self.skeleton.parents[bone], self.skeleton.heads
            position, rotation = self.get_transform(parent) if parent else (Vector(), Quaternion())
            carried = position + rotation @ (heads[bone] - (heads[parent] if parent else Vector()))
            self.cache[bone] = self.places.get(bone, carried), rotation @ self.turns.get(bone, Quaternion())
        return self.cache[bone]

    def tail(self, bone):
        position, rotation = self.get_transform(bone)
        return position + rotation @ (self.skeleton.tails[bone] - self.skeleton.heads[bone])

    def reach(self, upper, lower, end, target, pole, rest_pole):
        """
        Bends a limb so that the head of the bone `end` comes as close to the target as possible. `pole` is the
        direction in which the middle joint points, and `rest_pole` its direction in the rest pose.
        """
        heads = self.skeleton.heads
        long, short = (heads[lower] - heads[upper]).length, (heads[end] - heads[lower]).length
        start = self.get_transform(upper)[0]
        direction = Vector(target) - start
        distance = min(max(direction.length, abs(long - short) + 0.01), (long + short) * 0.999)
        direction.normalize()
        pole = Vector(pole)
        pole = (pole - direction * pole.dot(direction)).normalized()
        cosine = (long ** 2 + distance ** 2 - short ** 2) / (2 * long * distance)
        joint = start + direction * (long * cosine) + pole * (long * math.sqrt(max(0.0, 1 - cosine ** 2)))
        goal = start + direction * distance
        self.set_world(upper, aim(heads[lower] - heads[upper], rest_pole, joint - start, pole))
        self.set_world(lower, aim(heads[end] - heads[lower], rest_pole, goal - joint, pole))

    def apply(self, armature, frame):
        """Writes the pose as keyframes at a frame."""
        bones = armature.data.bones
        stands = {}
        for name, parent in self.skeleton.parents.items():
            rest = bones[name].matrix_local
            position, turned = self.get_transform(name)
            stands[name] = Matrix.Translation(position) @ (turned @ rest.to_quaternion()).to_matrix().to_4x4()
            bone = armature.pose.bones[name]
            if parent:
                rest_below = bones[parent].matrix_local.inverted() @ rest
                local = rest_below.inverted() @ stands[parent].inverted() @ stands[name]
            else:
                local = rest.inverted() @ stands[name]
            rotation = local.to_quaternion()
            if rotation.dot(bone.rotation_quaternion) < 0:
                rotation.negate()
            bone.location, bone.rotation_quaternion = local.to_translation(), rotation
            bone.keyframe_insert("rotation_quaternion", frame=frame)
            if name in self.skeleton.moving:
                bone.keyframe_insert("location", frame=frame)


def aim(way, side, new_way, new_side):
    """Returns the rotation that turns a direction and its side to the new ones."""
    return frame(new_way, new_side) @ frame(way, side).inverted()


def frame(way, side):
    way, side = Vector(way).normalized(), Vector(side)
    side = (side - way * side.dot(way)).normalized()
    return Matrix((way, side, way.cross(side))).transposed().to_quaternion()

"""
Skeletons and their poses. All directions are relative to the character: x points to its left, y to its back, and z up.
"""

import math

import bpy
from mathutils import Euler, Matrix, Quaternion, Vector

from .solid import smoothstep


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
        def get_share_after(joint, point):
            """Returns 0 for a point before a joint, 1 for a point after it, and values in between close to the joint."""
            before, after = bones[joint - 1], bones[joint]
            direction = self.direction(after)
            if direction.dot(self.direction(before)) > 0:
                direction = (direction + self.direction(before)).normalized()
            return smoothstep(0, 1, (point - self.heads[after]).dot(direction) / soft / 2 + 0.5)

        def get_weights(point):
            nearest = min(range(len(bones)), key=lambda i: self.distance(bones[i], point))
            has_previous, has_next = nearest > 0, nearest + 1 < len(bones)
            after_start = get_share_after(nearest, point) if has_previous else 1.0
            after_end = get_share_after(nearest + 1, point) if has_next else 0.0
            weights = {bones[nearest]: after_start * (1 - after_end)}
            if has_previous:
                weights[bones[nearest - 1]] = 1 - after_start
            if has_next:
                weights[bones[nearest + 1]] = after_start * after_end
            return weights
        return get_weights

    def distance(self, bone, point):
        """Returns the distance between a point and the nearest point of a bone."""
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
        self.positions = {}  # only of bones that aren't where their parents would put them
        self.cache = {}  # the results of `get_transform`

    def set(self, bone, turn, position=None):
        """
        Sets a bone's rotation relative to its parent. With `position`, the bone's head is there instead of where the
        parent would put it.
        """
        self.turns[bone] = turn
        if position is not None:
            self.positions[bone] = Vector(position)
        self.cache.clear()

    def set_world(self, bone, turn, position=None):
        """Sets a bone's rotation in the world, whatever the rotation of its parent is."""
        parent = self.skeleton.parents[bone]
        self.set(bone, (self.get_transform(parent)[1].inverted() @ turn) if parent else turn, position)

    def get_transform(self, bone):
        """Returns the position of a bone's head and its rotation in the world."""
        if bone not in self.cache:
            parent, heads = self.skeleton.parents[bone], self.skeleton.heads
            parent_position, rotation = self.get_transform(parent) if parent else (Vector(), Quaternion())
            position = parent_position + rotation @ (heads[bone] - (heads[parent] if parent else Vector()))
            self.cache[bone] = self.positions.get(bone, position), rotation @ self.turns.get(bone, Quaternion())
        return self.cache[bone]

    def tail(self, bone):
        """Returns the position of a bone's end in the world."""
        position, rotation = self.get_transform(bone)
        return position + rotation @ (self.skeleton.tails[bone] - self.skeleton.heads[bone])

    def reach(self, upper, lower, end, target, pole, rest_pole):
        """
        Bends a limb so that the head of the bone `end` comes as close to the target as possible. `pole` is the
        direction in which the middle joint points, and `rest_pole` its direction in the rest pose.
        """
        heads = self.skeleton.heads
        a, b = (heads[lower] - heads[upper]).length, (heads[end] - heads[lower]).length
        start = self.get_transform(upper)[0]
        direction = Vector(target) - start
        # The limb is never completely stretched or folded, because its middle joint would then have no direction.
        distance = min(max(direction.length, abs(a - b) + 0.01), (a + b) * 0.999)
        direction.normalize()
        pole = Vector(pole)
        pole = (pole - direction * pole.dot(direction)).normalized()
        # The limb forms a triangle with the sides a, b and `distance`. This is the cosine of the angle at its start.
        cosine = (a ** 2 + distance ** 2 - b ** 2) / (2 * a * distance)
        joint = start + direction * (a * cosine) + pole * (a * math.sqrt(max(0.0, 1 - cosine ** 2)))
        goal = start + direction * distance
        self.set_world(upper, turn_between(heads[lower] - heads[upper], rest_pole, joint - start, pole))
        self.set_world(lower, turn_between(heads[end] - heads[lower], rest_pole, goal - joint, pole))

    def apply(self, armature, frame):
        """Writes the pose as keyframes at a frame."""
        bones = armature.data.bones
        transforms = {}
        for name, parent in self.skeleton.parents.items():
            rest = bones[name].matrix_local
            position, turned = self.get_transform(name)
            transforms[name] = Matrix.Translation(position) @ (turned @ rest.to_quaternion()).to_matrix().to_4x4()
            # Blender expects the difference from the rest pose, relative to the parent.
            if parent:
                rest_in_parent = bones[parent].matrix_local.inverted() @ rest
                local = rest_in_parent.inverted() @ transforms[parent].inverted() @ transforms[name]
            else:
                local = rest.inverted() @ transforms[name]
            bone = armature.pose.bones[name]
            rotation = local.to_quaternion()
            # Of the two quaternions for this rotation, use the one that is closer to that of the previous keyframe.
            if rotation.dot(bone.rotation_quaternion) < 0:
                rotation.negate()
            bone.location, bone.rotation_quaternion = local.to_translation(), rotation
            bone.keyframe_insert("rotation_quaternion", frame=frame)
            if name in self.skeleton.moving:
                bone.keyframe_insert("location", frame=frame)


def turn_between(direction, side, new_direction, new_side):
    """Returns the rotation that turns a direction and its side to the new ones."""
    return turn_to(new_direction, new_side) @ turn_to(direction, side).inverted()


def turn_to(direction, side):
    """Returns the rotation that turns the x axis to a direction, and the y axis as close to `side` as possible."""
    direction, side = Vector(direction).normalized(), Vector(side)
    side = (side - direction * side.dot(direction)).normalized()
    return Matrix((direction, side, direction.cross(side))).transposed().to_quaternion()

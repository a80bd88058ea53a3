"""Skeletons, and poses of them told in the character's own directions: x to its left, y to its back, z up."""

import bpy
from mathutils import Euler, Matrix, Quaternion, Vector

import math


class Skeleton:
    """Bones by name in order from the root: parent, head and tail in rest. Only the `moving` ones leave their place."""

    def __init__(self, bones, moving=("Bip001",)):
        self.moving = moving
        self.parents = {name: parent for name, (parent, _, _) in bones.items()}
        self.heads = {name: Vector(head) for name, (_, head, _) in bones.items()}
        self.tails = {name: Vector(tail) for name, (_, _, tail) in bones.items()}

    def direction(self, bone):
        return (self.tails[bone] - self.heads[bone]).normalized()

    def along(self, *bones, soft=0.04):
        """Weights for a limb: each point follows the nearest bone, and two of them softly around a joint."""
        def beyond(joint, point):
            before, after = bones[joint - 1], bones[joint]
            way = self.direction(after)
            if way.dot(self.direction(before)) > 0:
                way = (way + self.direction(before)).normalized()
            t = min(1.0, max(0.0, (point - self.heads[after]).dot(way) / soft / 2 + 0.5))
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
        """Makes the armature; its object is the model's root, the bones lie directly below."""
        data = bpy.data.armatures.new(name)
        made = bpy.data.objects.new(name, data)
        bpy.context.scene.collection.objects.link(made)
        bpy.context.view_layer.objects.active = made
        bpy.ops.object.mode_set(mode='EDIT')
        for bone, parent in self.parents.items():
            edit = data.edit_bones.new(bone)
            edit.head, edit.tail = self.heads[bone], self.tails[bone]
            edit.parent = data.edit_bones[parent] if parent else None
        bpy.ops.object.mode_set(mode='OBJECT')
        for bone in made.pose.bones:
            bone.rotation_mode = 'QUATERNION'
        return made


def turn(x=0.0, y=0.0, z=0.0):
    """A turn in degrees: x bows forward, y leans to the left, z turns to the left."""
    return Euler((math.radians(x), math.radians(y), math.radians(z)), 'XYZ').to_quaternion()


class Pose:
    """How far each bone is turned from its rest, first relative to its parent, and where that brings it."""

    def __init__(self, skeleton):
        self.skeleton = skeleton
        self.turns = {}
        self.places = {}
        self.known = {}

    def set(self, bone, turn, place=None):
        """Turns a bone against its parent; `place` puts its head somewhere else than its parent carries it."""
        self.turns[bone] = turn
        if place is not None:
            self.places[bone] = Vector(place)
        self.known.clear()

    def set_world(self, bone, turn, place=None):
        """Turns a bone to a stand in the world, whatever its parent does."""
        parent = self.skeleton.parents[bone]
        self.set(bone, (self.at(parent)[1].inverted() @ turn) if parent else turn, place)

    def at(self, bone):
        """Where a bone's head is, and the turn that it has in the world."""
        if bone not in self.known:
            parent, heads = self.skeleton.parents[bone], self.skeleton.heads
            where, turned = self.at(parent) if parent else (Vector(), Quaternion())
            carried = where + turned @ (heads[bone] - (heads[parent] if parent else Vector()))
            self.known[bone] = self.places.get(bone, carried), turned @ self.turns.get(bone, Quaternion())
        return self.known[bone]

    def tail(self, bone):
        where, turned = self.at(bone)
        return where + turned @ (self.skeleton.tails[bone] - self.skeleton.heads[bone])

    def reach(self, upper, lower, end, target, pole, rest_pole):
        """
        Bends a limb so that the head of `end` comes to the target or as near as it can. `pole` is the way the joint
        between points, `rest_pole` the way it points in rest.
        """
        heads = self.skeleton.heads
        long, short = (heads[lower] - heads[upper]).length, (heads[end] - heads[lower]).length
        start = self.at(upper)[0]
        way = Vector(target) - start
        distance = min(max(way.length, abs(long - short) + 0.01), (long + short) * 0.999)
        way.normalize()
        pole = Vector(pole)
        pole = (pole - way * pole.dot(way)).normalized()
        cosine = (long ** 2 + distance ** 2 - short ** 2) / (2 * long * distance)
        joint = start + way * (long * cosine) + pole * (long * math.sqrt(max(0.0, 1 - cosine ** 2)))
        goal = start + way * distance
        self.set_world(upper, aim(heads[lower] - heads[upper], rest_pole, joint - start, pole))
        self.set_world(lower, aim(heads[end] - heads[lower], rest_pole, goal - joint, pole))

    def apply(self, armature, frame):
        """Writes the pose as keys at a frame."""
        bones = armature.data.bones
        stands = {}
        for name, parent in self.skeleton.parents.items():
            rest = bones[name].matrix_local
            where, turned = self.at(name)
            stands[name] = Matrix.Translation(where) @ (turned @ rest.to_quaternion()).to_matrix().to_4x4()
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
    """The turn that brings a direction and its side to new ones."""
    return frame(new_way, new_side) @ frame(way, side).inverted()


def frame(way, side):
    way, side = Vector(way).normalized(), Vector(side)
    side = (side - way * side.dot(way)).normalized()
    return Matrix((way, side, way.cross(side))).transposed().to_quaternion()

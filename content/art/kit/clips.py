"""Creates animation clips. Values are interpolated between keys, and cloth and hair are simulated."""

import math

import bpy
from mathutils import Vector

FRAMES = 30


class Track:
    """
    Named values that change over time. Keys are {seconds: {name: number or tuple}}. If a key doesn't contain a name,
    this value is interpolated between the keys before and after it.
    """

    def __init__(self, keys, length=None, rest=None):
        self.loop = length
        self.curves = {}
        for time in sorted(keys):
            for name, value in keys[time].items():
                value = tuple(value) if isinstance(value, (tuple, list)) else (value,)
                self.curves.setdefault(name, []).append((time, value))
        for name, value in (rest or {}).items():
            value = tuple(value) if isinstance(value, (tuple, list)) else (value,)
            self.curves.setdefault(name, [(0.0, value)])

    def __call__(self, name, time):
        keys = self.curves[name]
        value = self.interpolate(keys, time) if len(keys) > 1 else keys[0][1]
        return value[0] if len(value) == 1 else Vector(value)

    def interpolate(self, keys, time):
        """
        Returns a value on a smooth curve through all keys. Between two keys, the value is never outside the range of
        these keys.
        """
        if self.loop:
            time %= self.loop
            keys = [(t - self.loop, v) for t, v in keys[-2:]] + keys + [(t + self.loop, v) for t, v in keys[:2]]
        if time <= keys[0][0]:
            return keys[0][1]
        if time >= keys[-1][0]:
            return keys[-1][1]
        i = next(i for i in range(len(keys) - 1) if keys[i + 1][0] > time)
        (t0, v0), (t1, v1) = keys[i], keys[i + 1]
        span = t1 - t0
        u = (time - t0) / span
        result = []
        for axis in range(len(v0)):
            a, b = v0[axis], v1[axis]
            m0, m1 = slope(keys, i, axis) * span, slope(keys, i + 1, axis) * span
            result.append((2 * u ** 3 - 3 * u ** 2 + 1) * a + (u ** 3 - 2 * u ** 2 + u) * m0
                          + (3 * u ** 2 - 2 * u ** 3) * b + (u ** 3 - u ** 2) * m1)
        return tuple(result)


def slope(keys, i, axis):
    if i == 0 or i == len(keys) - 1:
        return 0.0
    before = (keys[i][1][axis] - keys[i - 1][1][axis]) / (keys[i][0] - keys[i - 1][0])
    after = (keys[i + 1][1][axis] - keys[i][1][axis]) / (keys[i + 1][0] - keys[i][0])
    return 0.0 if before * after <= 0 else 2 * before * after / (before + after)


class Strand:
    """
    A chain of bones that hangs and swings: hair, a sash or a banner. `stiff` pulls it towards the shape that it would
    have as a rigid part of its first bone. `even` keeps it straight. `drag` reduces its speed, `weight` scales the
    gravity, and `airy` scales the wind.
    """

    def __init__(self, bones, stiff=0.1, even=0.0, drag=0.12, weight=1.0, airy=1.0, radius=0.02):
        self.bones, self.stiff, self.even, self.drag = bones, stiff, even, drag
        self.weight, self.airy, self.radius = weight, airy, radius
        self.points = self.before = None

    def carried(self, pose):
        """Returns where the ends of the bones would be if the chain was rigid."""
        skeleton, root = pose.skeleton, self.bones[0]
        position, rotation = pose.get_transform(root)
        return [position + rotation @ (skeleton.tails[b] - skeleton.heads[root]) for b in self.bones]

    def step(self, pose, seconds, wind, solids):
        for bone in self.bones:
            pose.turns.pop(bone, None)
        pose.cache.clear()
        goal, anchor = self.carried(pose), pose.get_transform(self.bones[0])[0]
        if self.points is None:
            self.points, self.before = [p.copy() for p in goal], [p.copy() for p in goal]
        skeleton = pose.skeleton
        for i, point in enumerate(self.points):
            speed = (point - self.before[i]) * (1 - self.drag)
            self.before[i] = point.copy()
            force = Vector((0, 0, -9.8)) * self.weight + wind(i) * self.airy
            self.points[i] = point + speed + force * seconds ** 2
            self.points[i] = self.points[i].lerp(goal[i], self.stiff / (1 + i))
        line = [anchor, *self.points]
        for i in range(1, len(self.points)):
            self.points[i] = self.points[i].lerp(line[i] * 2 - line[i - 1], self.even)
        for _ in range(3):
            above = anchor
            for i, bone in enumerate(self.bones):
                for solid in solids:
                    self.points[i] = solid.push(pose, self.points[i], self.radius)
                self.points[i] = self.place_link(above, self.points[i], (skeleton.tails[bone] - skeleton.heads[bone]).length)
                above = self.points[i]

    def place_link(self, above, point, length):
        """
        Returns a point at the link's length from its start, in the direction of the given point, but not below the
        ground.
        """
        direction = (point - above).normalized()
        up = (self.radius - above.z) / length
        if direction.z < up:
            flat = Vector((direction.x, direction.y, 0)).normalized()
            up = min(1.0, up)
            direction = flat * math.sqrt(1 - up * up) + Vector((0, 0, up))
        return above + direction * length

    def bend(self, pose):
        """Turns the bones so that their ends are at the simulated points."""
        for i, bone in enumerate(self.bones):
            position, carried = pose.get_transform(bone)
            now = carried @ (pose.skeleton.tails[bone] - pose.skeleton.heads[bone])
            pose.set(bone, carried.inverted() @ now.rotation_difference(self.points[i] - position) @ carried)


class Solid:
    """A capsule that is attached to a bone. Strands stay outside it."""

    def __init__(self, bone, start, end, radius):
        self.bone, self.start, self.end, self.radius = bone, Vector(start), Vector(end), radius

    def push(self, pose, point, margin):
        position, rotation = pose.get_transform(self.bone)
        head = pose.skeleton.heads[self.bone]
        a, b = position + rotation @ (self.start - head), position + rotation @ (self.end - head)
        line = b - a
        t = min(1.0, max(0.0, (point - a).dot(line) / max(line.length_squared, 1e-9)))
        away = point - (a + line * t)
        distance = self.radius + margin
        return point if away.length >= distance else a + line * t + away.normalized() * distance


def bake(armature, name, seconds, pose_at, strands=(), solids=(), loop=False, wind=None, stays=False):
    """
    Creates a clip from the pose at each frame, and simulates the strands. The simulation of a loop runs for several
    rounds before the recording starts, so that the strands end as they began. `wind` returns the wind for a time and
    the index of a strand's link. With `stays`, the character stays in the last pose at the end of the clip.
    """
    action = bpy.data.actions.new(name)
    action["wrap"] = "Loop" if loop else "ClampForever" if stays else "Once"
    armature.animation_data_create().action = action
    for strand in strands:
        strand.points = None
    last = round(seconds * FRAMES)
    parts = 4
    warm = last * 4 if loop else FRAMES
    wind = wind or (lambda time, link: Vector())
    for frame in range(-warm, last + 1):
        for part in range(parts if strands else 1):
            time = (frame - 1 + (part + 1) / parts if strands else frame) / FRAMES
            pose = pose_at(time % seconds if loop else max(0.0, time))
            for strand in strands:
                strand.step(pose, 1 / FRAMES / parts, lambda link: wind(time, link), solids)
        if frame >= 0:
            for strand in strands:
                strand.bend(pose)
            pose.apply(armature, frame)
    for curve in action.fcurves:
        for key in curve.keyframe_points:
            key.interpolation = 'LINEAR'
        if loop:
            curve.keyframe_points[-1].co.y = curve.keyframe_points[0].co.y
    track = armature.animation_data.nla_tracks.new()
    track.name = name
    track.strips.new(name, 0, action)
    track.mute = True
    armature.animation_data.action = None
    for bone in armature.pose.bones:
        bone.location, bone.rotation_quaternion = (0, 0, 0), (1, 0, 0, 0)
    return action

"""Creates animation clips. Values are interpolated between keys, and cloth and hair are simulated."""

import math

import bpy
from mathutils import Vector

FRAMES = 30  # the number of frames per second
STEPS = 4  # the number of simulation steps per frame


class Track:
    """
    Named values that change over time. Keys are {seconds: {name: number or tuple}}. If a key doesn't contain a name,
    this value is interpolated between the keys before and after it. If the track is a loop, `length` is its duration in
    seconds. `rest` contains the values of names that no key has.
    """

    def __init__(self, keys, length=None, rest=None):
        self.length = length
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
        if self.length:
            time %= self.length
            keys = [(t - self.length, v) for t, v in keys[-2:]] + keys + [(t + self.length, v) for t, v in keys[:2]]
        if time <= keys[0][0]:
            return keys[0][1]
        if time >= keys[-1][0]:
            return keys[-1][1]
        i = next(i for i in range(len(keys) - 1) if keys[i + 1][0] > time)
        (t0, v0), (t1, v1) = keys[i], keys[i + 1]
        span = t1 - t0
        u = (time - t0) / span
        # A cubic curve from a to b, with the slopes m0 and m1 at its ends.
        result = []
        for axis in range(len(v0)):
            a, b = v0[axis], v1[axis]
            m0, m1 = slope(keys, i, axis) * span, slope(keys, i + 1, axis) * span
            result.append((2 * u ** 3 - 3 * u ** 2 + 1) * a + (u ** 3 - 2 * u ** 2 + u) * m0
                          + (3 * u ** 2 - 2 * u ** 3) * b + (u ** 3 - u ** 2) * m1)
        return tuple(result)


def slope(keys, i, axis):
    """Returns the slope of the curve at a key. It is 0 at the highest and lowest keys, so that the curve doesn't go beyond them."""
    if i == 0 or i == len(keys) - 1:
        return 0.0
    before = (keys[i][1][axis] - keys[i - 1][1][axis]) / (keys[i][0] - keys[i - 1][0])
    after = (keys[i + 1][1][axis] - keys[i][1][axis]) / (keys[i + 1][0] - keys[i][0])
    return 0.0 if before * after <= 0 else 2 * before * after / (before + after)


class Strand:
    """
    A chain of bones that hangs and swings: hair, a sash or a banner. `stiff` pulls it towards the shape that it would
    have as a rigid part of its first bone. `even` keeps it straight. `drag` reduces its speed, `weight` scales the
    gravity, and `airy` scales the wind. `radius` is half its thickness in metres.
    """

    def __init__(self, bones, stiff=0.1, even=0.0, drag=0.12, weight=1.0, airy=1.0, radius=0.02):
        self.bones, self.stiff, self.even, self.drag = bones, stiff, even, drag
        self.weight, self.airy, self.radius = weight, airy, radius
        # The ends of the bones, in this simulation step and in the previous one.
        self.points = self.previous_points = None

    def get_rigid_points(self, pose):
        """Returns where the ends of the bones would be if the chain was rigid."""
        skeleton, root = pose.skeleton, self.bones[0]
        position, rotation = pose.get_transform(root)
        return [position + rotation @ (skeleton.tails[b] - skeleton.heads[root]) for b in self.bones]

    def step(self, pose, seconds, wind, capsules):
        """Simulates a short time. `wind` returns the wind for the index of a link, and `capsules` are the parts of the body."""
        for bone in self.bones:
            pose.turns.pop(bone, None)
        pose.cache.clear()
        rigid_points, anchor = self.get_rigid_points(pose), pose.get_transform(self.bones[0])[0]
        if self.points is None:
            self.points, self.previous_points = [p.copy() for p in rigid_points], [p.copy() for p in rigid_points]
        skeleton = pose.skeleton

        # Each point goes on as in the previous step, and is moved by its weight and the wind.
        for i, point in enumerate(self.points):
            movement = (point - self.previous_points[i]) * (1 - self.drag)
            self.previous_points[i] = point.copy()
            force = Vector((0, 0, -9.8)) * self.weight + wind(i) * self.airy
            self.points[i] = point + movement + force * seconds ** 2
            self.points[i] = self.points[i].lerp(rigid_points[i], self.stiff / (1 + i))
        line = [anchor, *self.points]
        for i in range(1, len(self.points)):
            self.points[i] = self.points[i].lerp(line[i] * 2 - line[i - 1], self.even)

        # Push the points out of the body, and give the links their lengths again. Each of these can undo the other, so
        # repeat them.
        for _ in range(3):
            above = anchor
            for i, bone in enumerate(self.bones):
                for capsule in capsules:
                    self.points[i] = capsule.push(pose, self.points[i], self.radius)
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
            position, rotation = pose.get_transform(bone)
            direction = rotation @ (pose.skeleton.tails[bone] - pose.skeleton.heads[bone])
            pose.set(bone, rotation.inverted() @ direction.rotation_difference(self.points[i] - position) @ rotation)


class Capsule:
    """A capsule that is attached to a bone. Strands stay outside it."""

    def __init__(self, bone, start, end, radius):
        self.bone, self.start, self.end, self.radius = bone, Vector(start), Vector(end), radius

    def push(self, pose, point, margin):
        """Returns a point, or the nearest one that is `margin` metres outside of the capsule."""
        position, rotation = pose.get_transform(self.bone)
        head = pose.skeleton.heads[self.bone]
        a, b = position + rotation @ (self.start - head), position + rotation @ (self.end - head)
        line = b - a
        t = min(1.0, max(0.0, (point - a).dot(line) / max(line.length_squared, 1e-9)))
        away = point - (a + line * t)
        distance = self.radius + margin
        return point if away.length >= distance else a + line * t + away.normalized() * distance


def bake(armature, name, seconds, pose_at, strands=(), capsules=(), loop=False, wind=None, stays=False):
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
    wind = wind or (lambda time, link: Vector())
    # Before the recording starts, the simulation runs for four rounds of a loop, or for a second in the first pose.
    first = -last * 4 if loop else -FRAMES
    # The simulation steps of a frame end at the frame's own time.
    steps = [(i + 1) / STEPS - 1 for i in range(STEPS)] if strands else [0]
    for frame in range(first, last + 1):
        for offset in steps:
            time = (frame + offset) / FRAMES
            pose = pose_at(time % seconds if loop else max(0.0, time))
            for strand in strands:
                strand.step(pose, 1 / FRAMES / STEPS, lambda link: wind(time, link), capsules)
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

"""
Computes the pose of a person from a few values that are easy to animate, such as the positions of hips, feet and hands.
"""

import math

from mathutils import Quaternion, Vector

from .human import FINGERS, GRIP, LIDS_INSIDE, SKELETON, THUMB, WRIST
from .rig import Pose, aim, turn
from .shape import smooth

# The default of each value. Positions are in metres, turns in degrees as in `turn`. The positions of hands and spear
# are relative to the chest in its rest pose. `carried` says how much the spear moves with the chest. The feet and the
# direction of the head are relative to the world. With `curl` 1 they are relative to the body instead, and values in
# between mix both.
REST = {
    "hips": (0, 0, 0), "hipsTurn": (0, 0, 0), "spine": (0, 0, 0), "chest": (0, 0, 0), "look": (0, 0, 0),
    "footL": (0, 0, 0), "footR": (0, 0, 0), "footLTurn": (0, 0, 0), "footRTurn": (0, 0, 0), "kneeL": 0, "kneeR": 0,
    "spear": (-0.3, -0.1, 0.965), "way": (0, 90), "slide": 0, "twirl": 0, "carried": 1, "elbowR": (-0.5, 0.7, -0.4),
    "handL": (0.3, -0.05, 0.85), "fingersL": (0, -0.3, -1), "thumbL": (-0.3, -1, 0), "elbowL": (0.5, 0.7, -0.4),
    "hold": 0, "gap": 0.42, "fistL": 0.35, "fistR": 1, "shrugL": (0, 0, 0), "shrugR": (0, 0, 0), "whirl": 0, "lids": 0, "curl": 0,
}

BALL, HEEL = Vector((0.108, -0.11, 0)), Vector((0.1, 0.08, 0))


def get_direction(way):
    """
    Returns a direction from two angles in degrees: around the vertical axis (0 in front, positive to the character's
    left), and up.
    """
    around, up = (math.radians(a) for a in way)
    return Vector((math.sin(around) * math.cos(up), -math.cos(around) * math.cos(up), math.sin(up)))


def create_pose(values, time):
    """Returns the pose for the values of a track at a time."""
    pose, rest = Pose(SKELETON), SKELETON.heads
    f = lambda name: values(name, time)
    pose.set("Bip001", turn(*f("hipsTurn")), rest["Bip001"] + f("hips"))
    pose.set("Bip001 Spine", turn(*f("spine")))
    pose.set("Bip001 Spine1", turn(*f("chest")))
    chest, look, curl = pose.get_transform("Bip001 Spine1")[1], turn(*f("look")), f("curl")
    look = look.slerp(chest @ look, curl)
    pose.set_world("Bip001 Neck", chest.slerp(look, 0.5))
    pose.set_world("Bip001 Head", look)
    if f("lids") > 0.5:
        pose.set("Bip001 Lids", Quaternion(), pose.get_transform("Bip001 Lids")[0] + look @ Vector((0, -LIDS_INSIDE, 0)))
    for side, sign in (("L", 1), ("R", -1)):
        place_leg(pose, side, sign, f("foot" + side), f(f"foot{side}Turn"), f("knee" + side), curl)
        pose.set(f"Bip001 {side} Clavicle", turn(*f("shrug" + side)))
        bend_fingers(pose, side, f("fist" + side))
    place_hands(pose, f)
    for side in ("L", "R"):
        turn_forearm(pose, side)
    whirl = turn(0, 0, f("whirl"))
    # Bones with a position of their own, such as the spear in the hand, must also turn.
    pose.places = {bone: whirl @ offset for bone, offset in pose.places.items()}
    pose.set("Bip001", whirl @ pose.turns["Bip001"])
    return pose


def place_leg(pose, side, sign, offset, twist, knee, curl):
    """Places a foot. It tips over its ball or its heel, so that it never sinks into the ground."""
    foot = f"Bip001 {side} Foot"
    rotation = turn(*twist)
    pivot = Vector(BALL if twist[0] > 0 else HEEL)
    pivot.x *= sign
    ankle = pivot + rotation @ (SKELETON.heads[foot] - pivot) + offset
    position, hips = pose.get_transform("Bip001 Pelvis")
    ankle = ankle.lerp(position + hips @ (ankle - SKELETON.heads["Bip001 Pelvis"]), curl)
    body = Quaternion().slerp(hips, curl)
    forward = turn(0, 0, twist[2] + knee) @ Vector((0, -1, 0))
    pole = body @ (forward + Vector((0, 0, 0.15))) + hips @ Vector((0, -1, 0)) * 0.3
    pose.reach(f"Bip001 {side} Thigh", f"Bip001 {side} Calf", foot, ankle, pole, (0, -1, 0))
    pose.set_world(foot, body @ rotation)
    on_ground = max(0.0, 1 - max(0.0, offset.z) * 8) * (1 - curl)
    pose.set(f"Bip001 {side} Toe0", turn(-max(0.0, twist[0]) * 0.85 * on_ground))


def bend_fingers(pose, side, closed):
    """Bends the fingers: 0 for an open hand, 1 for a hand that holds a shaft."""
    bends = {"Finger1": Quaternion((0, 1, 0), math.radians(72 * closed)), "Finger11": Quaternion((0, 1, 0), math.radians(98 * closed)),
             "Finger0": Quaternion(FINGERS, math.radians(55 * closed))}
    for finger, bend in bends.items():
        pose.set(f"Bip001 {side} {finger}", bend if side == "L" else mirrored(bend))


def mirrored(rotation):
    return Quaternion((rotation.w, rotation.x, -rotation.y, -rotation.z))


def place_hands(pose, f):
    """Moves the right hand to the spear. `hold` says how much the left hand holds the spear, too."""
    position, chest = pose.get_transform("Bip001 Spine1")
    origin, share = SKELETON.heads["Bip001 Spine1"], f("carried")
    carry = Quaternion().slerp(chest, share)

    def carried(point):
        return Vector(point).lerp(position + chest @ (Vector(point) - origin), share)

    direction, grip = carry @ get_direction(f("way")), carried(f("spear"))
    place_hand(pose, "R", grip, direction, chest, f("elbowR"))
    hand = pose.get_transform("Bip001 R Hand")[1]
    spin = Quaternion(hand @ mirror(FINGERS.cross(THUMB)), math.radians(f("twirl")))
    slide = f("slide")
    held, rotation = pose.get_transform("Bip001 Prop1")
    pose.set_world("Bip001 Prop1", spin @ rotation, held + spin @ rotation @ THUMB * slide)

    wrist, held = position + chest @ (Vector(f("handL")) - origin), aim(FINGERS, THUMB, chest @ f("fingersL"), chest @ f("thumbL"))
    hold = f("hold")
    if hold > 0:
        place_hand(pose, "L", grip - direction * f("gap"), direction, chest, f("elbowL"))
        on_shaft, gripping = pose.get_transform("Bip001 L Hand")
        wrist, held = wrist.lerp(on_shaft, hold), held.slerp(gripping, hold)
    pose.reach("Bip001 L UpperArm", "Bip001 L Forearm", "Bip001 L Hand", wrist, chest @ f("elbowL"), (0, 1, 0))
    pose.set_world("Bip001 L Hand", held)


def turn_forearm(pose, side, share=0.65):
    """
    Turns the forearm together with the hand, as the two bones in a real forearm do. A shield on the forearm then faces
    the same way as the back of the hand.
    """
    arm, hand = f"Bip001 {side} Forearm", f"Bip001 {side} Hand"
    axis = FINGERS if side == "L" else mirror(FINGERS)
    rotation, held = pose.get_transform(arm)[1], pose.get_transform(hand)[1]
    between = rotation.inverted() @ held
    along = Vector((between.x, between.y, between.z)).dot(axis)
    angle = 2 * math.atan2(along, between.w)
    angle = (angle + math.pi) % (2 * math.pi) - math.pi
    # The angle jumps from 180 to -180 degrees. Reduce the turn close to these values, so that the arm doesn't jump.
    share *= 1 - smooth(1.6, math.pi, abs(angle))
    pose.set_world(arm, rotation @ Quaternion(axis, angle * share))
    pose.set_world(hand, held)


def mirror(vector):
    return Vector((-vector.x, vector.y, vector.z))


def place_hand(pose, side, grip, way, chest, elbow):
    """
    Places a hand on a shaft. The side of the thumb lies along the shaft, and the wrist stays as straight as possible.
    If the shaft runs along the arm, the fingers point down and forwards.
    """
    elbow, forward = chest @ Vector(elbow), chest @ Vector((0, -0.2, -1))
    flip = Vector if side == "L" else mirror
    arm = [f"Bip001 {side} {b}" for b in ("UpperArm", "Forearm", "Hand")]
    rest_fingers, rest_grip = flip(FINGERS), flip(GRIP - WRIST)
    along = (grip - pose.get_transform(arm[0])[0]).normalized()
    for _ in range(4):
        rotation = aim(THUMB, rest_fingers, way, along * 0.7 + forward)
        pose.reach(*arm, grip - rotation @ rest_grip, elbow, (0, 1, 0))
        along = (pose.get_transform(arm[2])[0] - pose.get_transform(arm[1])[0]).normalized()
    pose.set_world(arm[2], rotation)

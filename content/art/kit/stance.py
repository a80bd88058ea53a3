"""
Computes the pose of a person from a few values that are easy to animate, such as the positions of hips, feet and hands.
"""

import math

from mathutils import Quaternion, Vector

from .human import FINGERS, GRIP, LIDS_INSIDE, SKELETON, THUMB, WRIST
from .rig import Pose, turn, turn_between
from .solid import smoothstep

# The default of each value. Positions are in metres, and turns in degrees as in `turn`.
REST = {
    # The body. "look" is the turn of the head in the world.
    "hips": (0, 0, 0), "hipsTurn": (0, 0, 0), "spine": (0, 0, 0), "chest": (0, 0, 0), "look": (0, 0, 0),
    # The feet, relative to the ground below the character. A knee value turns the knee to the left.
    "footL": (0, 0, 0), "footR": (0, 0, 0), "footLTurn": (0, 0, 0), "footRTurn": (0, 0, 0), "kneeL": 0, "kneeR": 0,
    # The right hand with the spear: its position relative to the chest in its rest pose, the direction of the spear as in
    # `get_direction`, how far the spear is pushed forwards in the hand, its turn in the hand, how much it moves with the
    # chest (from 0 to 1), and the direction of the elbow.
    "spear": (-0.3, -0.1, 0.965), "aim": (0, 90), "slide": 0, "twirl": 0, "carried": 1, "elbowR": (-0.5, 0.7, -0.4),
    # The wrist of the left hand, relative to the chest, and the directions of its fingers, its thumb and the elbow.
    "handL": (0.3, -0.05, 0.85), "fingersL": (0, -0.3, -1), "thumbL": (-0.3, -1, 0), "elbowL": (0.5, 0.7, -0.4),
    # With "hold" 1, the left hand holds the spear, too, at the distance "gap" behind the right one.
    "hold": 0, "gap": 0.42,
    # How far the hands are closed (from 0 to 1), and the turns of the shoulders.
    "fistL": 0.35, "fistR": 1, "shrugL": (0, 0, 0), "shrugR": (0, 0, 0),
    # The turn of the whole character around its own axis. With "lids" 1, the eyes are closed.
    "whirl": 0, "lids": 0,
    # With "curl" 1, the feet and the head move with the body. With 0, they only follow their own values.
    "curl": 0,
}

# The points over which the left foot tips, when its heel or its toes are raised.
BALL, HEEL = Vector((0.108, -0.11, 0)), Vector((0.1, 0.08, 0))


def get_direction(angles):
    """
    Returns a direction from two angles in degrees: around the vertical axis (0 in front, positive to the character's
    left), and up.
    """
    around, up = (math.radians(a) for a in angles)
    return Vector((math.sin(around) * math.cos(up), -math.cos(around) * math.cos(up), math.sin(up)))


def create_pose(values, time):
    """Returns the pose for the values of a track at a time."""
    pose, rest = Pose(SKELETON), SKELETON.heads

    def get(name):
        return values(name, time)

    pose.set("Bip001", turn(*get("hipsTurn")), rest["Bip001"] + get("hips"))
    pose.set("Bip001 Spine", turn(*get("spine")))
    pose.set("Bip001 Spine1", turn(*get("chest")))
    chest, look, curl = pose.get_transform("Bip001 Spine1")[1], turn(*get("look")), get("curl")
    look = look.slerp(chest @ look, curl)
    pose.set_world("Bip001 Neck", chest.slerp(look, 0.5))
    pose.set_world("Bip001 Head", look)
    if get("lids") > 0.5:
        pose.set("Bip001 Lids", Quaternion(), pose.get_transform("Bip001 Lids")[0] + look @ Vector((0, -LIDS_INSIDE, 0)))
    for side, sign in (("L", 1), ("R", -1)):
        place_leg(pose, side, sign, get("foot" + side), get(f"foot{side}Turn"), get("knee" + side), curl)
        pose.set(f"Bip001 {side} Clavicle", turn(*get("shrug" + side)))
        bend_fingers(pose, side, get("fist" + side))
    place_hands(pose, get)
    for side in ("L", "R"):
        turn_forearm(pose, side)
    whirl = turn(0, 0, get("whirl"))
    # Bones with a position of their own, such as the spear in the hand, must also turn.
    pose.positions = {bone: whirl @ position for bone, position in pose.positions.items()}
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
    # The knee points in the direction of the foot, and a little in that of the hips.
    forward = turn(0, 0, twist[2] + knee) @ Vector((0, -1, 0))
    pole = body @ (forward + Vector((0, 0, 0.15))) + hips @ Vector((0, -1, 0)) * 0.3
    pose.reach(f"Bip001 {side} Thigh", f"Bip001 {side} Calf", foot, ankle, pole, (0, -1, 0))
    pose.set_world(foot, body @ rotation)
    # While the heel is raised, the toes stay flat on the ground. They don't bend if the foot is 12 cm above it.
    on_ground = max(0.0, 1 - max(0.0, offset.z) * 8) * (1 - curl)
    pose.set(f"Bip001 {side} Toe0", turn(-max(0.0, twist[0]) * 0.85 * on_ground))


def bend_fingers(pose, side, closed):
    """Bends the fingers: 0 for an open hand, 1 for a hand that holds a shaft."""
    bends = {"Finger1": Quaternion((0, 1, 0), math.radians(72 * closed)), "Finger11": Quaternion((0, 1, 0), math.radians(98 * closed)),
             "Finger0": Quaternion(FINGERS, math.radians(55 * closed))}
    for finger, bend in bends.items():
        pose.set(f"Bip001 {side} {finger}", bend if side == "L" else mirrored(bend))


def mirrored(rotation):
    """Returns the same rotation for the other side of the body."""
    return Quaternion((rotation.w, rotation.x, -rotation.y, -rotation.z))


def place_hands(pose, get):
    """Places the hands and the spear. `get` returns the value of a name from `REST`."""
    chest_position, chest = pose.get_transform("Bip001 Spine1")
    rest_position = SKELETON.heads["Bip001 Spine1"]

    def with_chest(point):
        """Returns where a point of the rest pose is if it moves with the chest."""
        return chest_position + chest @ (Vector(point) - rest_position)

    carried = get("carried")
    grip = Vector(get("spear")).lerp(with_chest(get("spear")), carried)
    direction = Quaternion().slerp(chest, carried) @ get_direction(get("aim"))
    place_hand(pose, "R", grip, direction, chest, get("elbowR"))
    hand = pose.get_transform("Bip001 R Hand")[1]
    twirl = Quaternion(hand @ mirror(FINGERS.cross(THUMB)), math.radians(get("twirl")))
    spear_position, spear = pose.get_transform("Bip001 Prop1")
    spear = twirl @ spear
    pose.set_world("Bip001 Prop1", spear, spear_position + spear @ THUMB * get("slide"))

    wrist = with_chest(get("handL"))
    rotation = turn_between(FINGERS, THUMB, chest @ get("fingersL"), chest @ get("thumbL"))
    hold = get("hold")
    if hold > 0:
        place_hand(pose, "L", grip - direction * get("gap"), direction, chest, get("elbowL"))
        wrist_on_spear, rotation_on_spear = pose.get_transform("Bip001 L Hand")
        wrist, rotation = wrist.lerp(wrist_on_spear, hold), rotation.slerp(rotation_on_spear, hold)
    pose.reach("Bip001 L UpperArm", "Bip001 L Forearm", "Bip001 L Hand", wrist, chest @ get("elbowL"), (0, 1, 0))
    pose.set_world("Bip001 L Hand", rotation)


def turn_forearm(pose, side, share=0.65):
    """
    Turns the forearm together with the hand, as the two bones in a real forearm do. A shield on the forearm then faces
    the same way as the back of the hand.
    """
    arm, hand = f"Bip001 {side} Forearm", f"Bip001 {side} Hand"
    axis = FINGERS if side == "L" else mirror(FINGERS)
    arm_rotation, hand_rotation = pose.get_transform(arm)[1], pose.get_transform(hand)[1]
    # The part of the hand's turn that is around the axis of the forearm, from -180 to 180 degrees.
    difference = arm_rotation.inverted() @ hand_rotation
    angle = 2 * math.atan2(Vector((difference.x, difference.y, difference.z)).dot(axis), difference.w)
    angle = (angle + math.pi) % (2 * math.pi) - math.pi
    # The angle jumps from 180 to -180 degrees. Reduce the turn close to these values, so that the arm doesn't jump.
    share *= 1 - smoothstep(1.6, math.pi, abs(angle))
    pose.set_world(arm, arm_rotation @ Quaternion(axis, angle * share))
    pose.set_world(hand, hand_rotation)


def mirror(vector):
    """Returns the same vector for the other side of the body."""
    return Vector((-vector.x, vector.y, vector.z))


def place_hand(pose, side, grip, direction, chest, elbow):
    """
    Places a hand on a shaft that points in a direction. The side of the thumb lies along the shaft, and the wrist stays
    as straight as possible. If the shaft runs along the arm, the fingers point down and forwards.
    """
    elbow, forward = chest @ Vector(elbow), chest @ Vector((0, -0.2, -1))
    flip = Vector if side == "L" else mirror
    arm = [f"Bip001 {side} {b}" for b in ("UpperArm", "Forearm", "Hand")]
    rest_fingers, rest_grip = flip(FINGERS), flip(GRIP - WRIST)
    along = (grip - pose.get_transform(arm[0])[0]).normalized()
    # The hand's rotation depends on the direction of the forearm, and the other way round. Repeat both until they fit.
    for _ in range(4):
        rotation = turn_between(THUMB, rest_fingers, direction, along * 0.7 + forward)
        pose.reach(*arm, grip - rotation @ rest_grip, elbow, (0, 1, 0))
        along = (pose.get_transform(arm[2])[0] - pose.get_transform(arm[1])[0]).normalized()
    pose.set_world(arm[2], rotation)

"""Turns a few figures that an animator thinks in (where the hips, feet and hands are) into a whole person's pose."""

import math

from mathutils import Quaternion, Vector

from .human import FINGERS, GRIP, LIDS_INSIDE, SKELETON, THUMB, WRIST
from .rig import Pose, aim, turn
from .shape import smooth

# What each figure is when a clip doesn't say otherwise. Places are in metres, turns in degrees as `turn` takes them.
# Hands and spear are told as if the chest were in rest; they move along with it by the share `carried`. Feet and gaze
# belong to the world, and to the body by the share `curl`.
REST = {
    "hips": (0, 0, 0), "hipsTurn": (0, 0, 0), "spine": (0, 0, 0), "chest": (0, 0, 0), "look": (0, 0, 0),
    "footL": (0, 0, 0), "footR": (0, 0, 0), "footLTurn": (0, 0, 0), "footRTurn": (0, 0, 0), "kneeL": 0, "kneeR": 0,
    "spear": (-0.3, -0.1, 0.965), "way": (0, 90), "slide": 0, "twirl": 0, "carried": 1, "elbowR": (-0.5, 0.7, -0.4),
    "handL": (0.3, -0.05, 0.85), "fingersL": (0, -0.3, -1), "thumbL": (-0.3, -1, 0), "elbowL": (0.5, 0.7, -0.4),
    "hold": 0, "gap": 0.42, "fistL": 0.35, "fistR": 1, "shrugL": (0, 0, 0), "shrugR": (0, 0, 0), "whirl": 0, "lids": 0, "curl": 0,
}

BALL, HEEL = Vector((0.108, -0.11, 0)), Vector((0.1, 0.08, 0))


def heading(way):
    """A direction from degrees around (0 in front, to her left) and up."""
    around, up = (math.radians(a) for a in way)
    return Vector((math.sin(around) * math.cos(up), -math.cos(around) * math.cos(up), math.sin(up)))


def stand(figures, time):
    """The pose of a track's figures at a time."""
    pose, rest = Pose(SKELETON), SKELETON.heads
    f = lambda name: figures(name, time)
    pose.set("Bip001", turn(*f("hipsTurn")), rest["Bip001"] + f("hips"))
    pose.set("Bip001 Spine", turn(*f("spine")))
    pose.set("Bip001 Spine1", turn(*f("chest")))
    chest, look, curl = pose.at("Bip001 Spine1")[1], turn(*f("look")), f("curl")
    look = look.slerp(chest @ look, curl)
    pose.set_world("Bip001 Neck", chest.slerp(look, 0.5))
    pose.set_world("Bip001 Head", look)
    if f("lids") > 0.5:
        pose.set("Bip001 Lids", Quaternion(), pose.at("Bip001 Lids")[0] + look @ Vector((0, -LIDS_INSIDE, 0)))
    for side, sign in (("L", 1), ("R", -1)):
        leg(pose, side, sign, f("foot" + side), f(f"foot{side}Turn"), f("knee" + side), curl)
        pose.set(f"Bip001 {side} Clavicle", turn(*f("shrug" + side)))
        fist(pose, side, f("fist" + side))
    spear(pose, f)
    for side in ("L", "R"):
        swivel(pose, side)
    whirl = turn(0, 0, f("whirl"))
    # What has a place of its own, as the spear in her hand, comes along.
    pose.places = {bone: whirl @ place for bone, place in pose.places.items()}
    pose.set("Bip001", whirl @ pose.turns["Bip001"])
    return pose


def leg(pose, side, sign, place, twist, knee, curl):
    """Sets a foot down; it tips over its ball or heel, so that it never sinks into the ground."""
    foot = f"Bip001 {side} Foot"
    turned = turn(*twist)
    pivot = Vector(BALL if twist[0] > 0 else HEEL)
    pivot.x *= sign
    ankle = pivot + turned @ (SKELETON.heads[foot] - pivot) + place
    where, hips = pose.at("Bip001 Pelvis")
    ankle = ankle.lerp(where + hips @ (ankle - SKELETON.heads["Bip001 Pelvis"]), curl)
    body = Quaternion().slerp(hips, curl)
    forward = turn(0, 0, twist[2] + knee) @ Vector((0, -1, 0))
    pole = body @ (forward + Vector((0, 0, 0.15))) + hips @ Vector((0, -1, 0)) * 0.3
    pose.reach(f"Bip001 {side} Thigh", f"Bip001 {side} Calf", foot, ankle, pole, (0, -1, 0))
    pose.set_world(foot, body @ turned)
    on_ground = max(0.0, 1 - max(0.0, place.z) * 8) * (1 - curl)
    pose.set(f"Bip001 {side} Toe0", turn(-max(0.0, twist[0]) * 0.85 * on_ground))


def fist(pose, side, closed):
    """Closes the fingers around the shaft, or opens the hand at 0."""
    bends = {"Finger1": Quaternion((0, 1, 0), math.radians(72 * closed)), "Finger11": Quaternion((0, 1, 0), math.radians(98 * closed)),
             "Finger0": Quaternion(FINGERS, math.radians(55 * closed))}
    for finger, bend in bends.items():
        pose.set(f"Bip001 {side} {finger}", bend if side == "L" else mirrored(bend))


def mirrored(turned):
    return Quaternion((turned.w, turned.x, -turned.y, -turned.z))


def spear(pose, f):
    """Brings the right hand to the spear, and the left one too as far as it holds on."""
    where, chest = pose.at("Bip001 Spine1")
    origin, share = SKELETON.heads["Bip001 Spine1"], f("carried")
    carry = Quaternion().slerp(chest, share)

    def carried(point):
        return Vector(point).lerp(where + chest @ (Vector(point) - origin), share)

    way, grip = carry @ heading(f("way")), carried(f("spear"))
    take(pose, "R", grip, way, chest, f("elbowR"))
    hand = pose.at("Bip001 R Hand")[1]
    spin = Quaternion(hand @ mirror(FINGERS.cross(THUMB)), math.radians(f("twirl")))
    slide = f("slide")
    held, turned = pose.at("Bip001 Prop1")
    pose.set_world("Bip001 Prop1", spin @ turned, held + spin @ turned @ THUMB * slide)

    wrist, held = where + chest @ (Vector(f("handL")) - origin), aim(FINGERS, THUMB, chest @ f("fingersL"), chest @ f("thumbL"))
    hold = f("hold")
    if hold > 0:
        take(pose, "L", grip - way * f("gap"), way, chest, f("elbowL"))
        on_shaft, gripping = pose.at("Bip001 L Hand")
        wrist, held = wrist.lerp(on_shaft, hold), held.slerp(gripping, hold)
    pose.reach("Bip001 L UpperArm", "Bip001 L Forearm", "Bip001 L Hand", wrist, chest @ f("elbowL"), (0, 1, 0))
    pose.set_world("Bip001 L Hand", held)


def swivel(pose, side, share=0.65):
    """Lets the forearm turn with the hand, as its two bones do; a shield strapped to it looks where the hand's back does."""
    arm, hand = f"Bip001 {side} Forearm", f"Bip001 {side} Hand"
    axis = FINGERS if side == "L" else mirror(FINGERS)
    turned, held = pose.at(arm)[1], pose.at(hand)[1]
    between = turned.inverted() @ held
    along = Vector((between.x, between.y, between.z)).dot(axis)
    angle = 2 * math.atan2(along, between.w)
    angle = (angle + math.pi) % (2 * math.pi) - math.pi
    # No arm turns half round: towards that it turns less again, so that it never jumps to the other side.
    share *= 1 - smooth(1.6, math.pi, abs(angle))
    pose.set_world(arm, turned @ Quaternion(axis, angle * share))
    pose.set_world(hand, held)


def mirror(vector):
    return Vector((-vector.x, vector.y, vector.z))


def take(pose, side, grip, way, chest, elbow):
    """
    Closes a hand around a shaft: the thumb's side lies along it, the wrist stays as straight as that allows. Where the
    shaft runs along the arm, the fingers reach down and forward.
    """
    elbow, forward = chest @ Vector(elbow), chest @ Vector((0, -0.2, -1))
    flip = Vector if side == "L" else mirror
    arm = [f"Bip001 {side} {b}" for b in ("UpperArm", "Forearm", "Hand")]
    rest_fingers, rest_grip = flip(FINGERS), flip(GRIP - WRIST)
    along = (grip - pose.at(arm[0])[0]).normalized()
    for _ in range(4):
        turned = aim(THUMB, rest_fingers, way, along * 0.7 + forward)
        pose.reach(*arm, grip - turned @ rest_grip, elbow, (0, 1, 0))
        along = (pose.at(arm[2])[0] - pose.at(arm[1])[0]).normalized()
    pose.set_world(arm[2], turned)

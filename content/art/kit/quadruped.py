"""Poses of monsters and animals with four legs, computed from a few values."""

from mathutils import Quaternion, Vector

from .rig import Pose, turn

# The default of each value, in metres and degrees. The turns of hips, spine, chest and neck add up. "look" is the head's
# own turn, which doesn't depend on them. Foot positions are relative to the ground. With "limp" 1 they are relative to
# the body instead, and values in between mix both.
REST = {"hips": (0, 0, 0), "hipsTurn": (0, 0, 0), "spine": (0, 0, 0), "chest": (0, 0, 0), "neck": (0, 0, 0), "look": (0, 0, 0), "limp": 0,
        "ears": 0,
        **{name: (0, 0, 0) for name in ("foreL", "foreR", "hindL", "hindR")},
        **{name + "Tip": 0 for name in ("foreL", "foreR", "hindL", "hindR")}}
LEGS = {"fore": ("UpperArm", "Forearm", "Hand"), "hind": ("Thigh", "Calf", "Foot")}


def steps(length, starts, step):
    """
    Returns keys for a walk. All feet make the same step, but each starts at a different time. `step` has the phases of
    one step: the share of the clip's time, the foot's offset to the back, its height, and how far it is tipped in
    degrees.
    """
    keys = {}
    for leg, start in starts:
        for phase, back, height, tip in step:
            keys.setdefault(round((phase + start) % 1, 4) * length, {}).update({leg: (0, back, height), leg + "Tip": tip})
    return keys


def get_pose_function(skeleton, root="Bip001", knees=(1, -1)):
    """
    Returns a function that computes the pose for the values of a track at a time. `knees` contains the direction of the
    middle joint of the front legs and of the hind legs: 1 for backwards, -1 for forwards.
    """
    heads = skeleton.heads

    def create_pose(values, time):
        def get(name):
            return values(name, time)

        pose = Pose(skeleton)
        pose.set(root, turn(*get("hipsTurn")), heads[root] + get("hips"))
        for bone, name in (("Spine", "spine"), ("Spine1", "chest"), ("Neck", "neck")):
            pose.set(f"{root} {bone}", turn(*get(name)))
        position, rotation = pose.get_transform(root)
        limp = get("limp")
        pose.set_world(f"{root} Head", Quaternion().slerp(rotation, limp) @ turn(*get("look")))
        for side, sign in (("L", 1), ("R", -1)):
            pose.set(f"{root} {side} Ear", turn(0, sign * get("ears"), 0))
            for (leg, bones), knee in zip(LEGS.items(), knees):
                upper, lower, foot = [f"{root} {side} {bone}" for bone in bones]
                offset, tip = get(leg + side), turn(get(f"{leg}{side}Tip"))
                # A hoof tips over its front edge.
                edge = Vector((heads[foot].x, heads[foot].y - 0.1, 0))
                on_ground = edge + tip @ (heads[foot] - edge) + offset
                with_body = position + rotation @ (heads[foot] + offset - heads[root])
                pose.reach(upper, lower, foot, on_ground.lerp(with_body, limp), rotation @ Vector((0, knee, 0.1)), (0, knee, 0))
                pose.set_world(foot, Quaternion().slerp(rotation, limp) @ tip)
        return pose

    return create_pose

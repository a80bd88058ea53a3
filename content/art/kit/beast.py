"""How a beast on four legs stands, told in a few figures."""

from mathutils import Quaternion, Vector

from .rig import Pose, turn

# Turns of the trunk add up from the hips to the neck; `look` is the head's own, whatever the trunk does. Where a foot is
# counts from the ground, or from the body by the share `limp`.
REST = {"hips": (0, 0, 0), "hipsTurn": (0, 0, 0), "spine": (0, 0, 0), "chest": (0, 0, 0), "neck": (0, 0, 0), "look": (0, 0, 0), "limp": 0,
        "ears": 0,
        **{name: (0, 0, 0) for name in ("foreL", "foreR", "hindL", "hindR")},
        **{name + "Tip": 0 for name in ("foreL", "foreR", "hindL", "hindR")}}
LEGS = {"fore": ("UpperArm", "Forearm", "Hand"), "hind": ("Thigh", "Calf", "Foot")}


def steps(length, starts, step):
    """Keys in which all feet do the same, each from its own moment on: part of the time, forward, high, tipped."""
    keys = {}
    for leg, start in starts:
        for phase, forward, high, tip in step:
            keys.setdefault(round((phase + start) % 1, 4) * length, {}).update({leg: (0, forward, high), leg + "Tip": tip})
    return keys


def stance(skeleton, root="Bip001", knees=(1, -1)):
    """
    A function that makes poses of a track's figures. `knees` says for fore and hind legs which way the joint in their
    middle points: 1 to the back, -1 to the front.
    """
    heads = skeleton.heads

    def stand(figures, time):
        pose = Pose(skeleton)
        f = lambda name: figures(name, time)
        pose.set(root, turn(*f("hipsTurn")), heads[root] + f("hips"))
        for bone, figure in (("Spine", "spine"), ("Spine1", "chest"), ("Neck", "neck")):
            pose.set(f"{root} {bone}", turn(*f(figure)))
        where, turned = pose.at(root)
        limp = f("limp")
        pose.set_world(f"{root} Head", Quaternion().slerp(turned, limp) @ turn(*f("look")))
        for side, sign in (("L", 1), ("R", -1)):
            pose.set(f"{root} {side} Ear", turn(0, sign * f("ears"), 0))
            for (leg, bones), knee in zip(LEGS.items(), knees):
                names = [f"{root} {side} {bone}" for bone in bones]
                place, tip = f(leg + side), turn(f(f"{leg}{side}Tip"))
                # A hoof tips over its front edge.
                edge = Vector((heads[names[2]].x, heads[names[2]].y - 0.1, 0))
                foot = edge + tip @ (heads[names[2]] - edge) + place
                carried = where + turned @ (heads[names[2]] + place - heads[root])
                pose.reach(*names, foot.lerp(carried, limp), turned @ Vector((0, knee, 0.1)), (0, knee, 0))
                pose.set_world(names[2], Quaternion().slerp(turned, limp) @ tip)
        return pose

    return stand

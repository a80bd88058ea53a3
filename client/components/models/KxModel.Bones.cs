using Engine;
using Kestrun.Config;

namespace Kestrun.Com;

/// <content>The places on the body where effects are attached.</content>
public partial class KxModel
{
    /// <summary>
    /// The bone for each place, and the name of a node below this bone to which effects are attached. If the name is
    /// null, they are attached to the bone itself. The order is that of <see cref="EffectLocType"/>, from Back on.
    /// </summary>
    private static readonly (EffectLocType Location, string Bone, string? EffectNode)[] mEffectPlaces =
    [
        (EffectLocType.Back, "Bip001 Spine", "backBone"),
        (EffectLocType.Head, "Bip001 Head", "headBone"),
        (EffectLocType.LeftHand, "Bip001 L Hand", "leftHandBone"),
        (EffectLocType.RightHand, "Bip001 R Hand", "rightHandBone"),
        (EffectLocType.LeftWeapon, "effect2", null),
        (EffectLocType.RightWeapon, "effect1", null),
    ];

    private readonly Transform?[] mBones = new Transform?[mEffectPlaces.Length];

    public Transform? GetBone(EffectLocType location)
    {
        // The bones have the order of EffectLocType, from Back on. Other locations, such as Self, are the model itself.
        int index = location - EffectLocType.Back;
        bool hasBone = index >= 0 && index < mBones.Length;
        Transform? bone = hasBone ? mBones[index] : mTransform;
        return bone.OrNull();
    }

    /// <summary>
    /// Returns a node below a bone, and creates it if necessary. Without a node name, returns the bone.
    /// </summary>
    /// <returns>Null if the model doesn't have this bone.</returns>
    protected Transform? GenTransByBone(string? partName, string boneName)
    {
        Transform? bone = CommonHelper.FindChild(mTransform, boneName);
        if (bone == null || string.IsNullOrEmpty(partName))
            return bone;
        Transform? node = CommonHelper.FindChild(bone, partName);
        if (node != null)
            return node;
        node = new SceneObject(partName) { Layer = bone.SceneObject.Layer }.Transform;
        node.SetParent(bone, keepWorld: false);
        return node;
    }

    private void CollectBones()
    {
        for (int i = 0; i < mEffectPlaces.Length; i++)
            mBones[i] = GenTransByBone(mEffectPlaces[i].EffectNode, mEffectPlaces[i].Bone);
    }

    private void ClearBones() => Array.Clear(mBones);
}

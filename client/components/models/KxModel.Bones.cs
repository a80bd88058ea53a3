using Engine;
using Kestrun.Config;

namespace Kestrun.Com;

/// <content>The places on the body where effects are attached.</content>
public partial class KxModel
{
    /// <summary>For each place the bone, and what is attached there; without such a node it is the bone itself.</summary>
    private static readonly (EffectLocType Location, string Bone, string? Node)[] mPlaces =
    [
        (EffectLocType.Back, "Bip001 Spine", "backBone"),
        (EffectLocType.Head, "Bip001 Head", "headBone"),
        (EffectLocType.LeftHand, "Bip001 L Hand", "leftHandBone"),
        (EffectLocType.RightHand, "Bip001 R Hand", "rightHandBone"),
        (EffectLocType.LeftWeapon, "effect2", null),
        (EffectLocType.RightWeapon, "effect1", null),
    ];

    private readonly Transform?[] mBones = new Transform?[mPlaces.Length];

    public Transform? GetBone(EffectLocType location)
    {
        int place = location - EffectLocType.Back;
        return (place >= 0 && place < mBones.Length ? mBones[place] : mTransform).OrNull();
    }

    /// <summary>
    /// A node below a bone, made if it isn't there; without a name for it, the bone. None if the model has no such bone.
    /// </summary>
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

    private void FindBones()
    {
        for (int i = 0; i < mPlaces.Length; i++)
            mBones[i] = GenTransByBone(mPlaces[i].Node, mPlaces[i].Bone);
    }

    private void ForgetBones() => Array.Clear(mBones);
}

using System.Numerics;
using Engine;

namespace Kestrun.Com;

/// <summary>One of the meshes that make an avatar, and the avatar's bones that move it.</summary>
public sealed class Part
{
    public const string HEAD = "head";
    public const string BODY = "body";
    public const string R_WEAPON = "weaponRight";
    public const string L_WEAPON = "weaponLeft";
    public const string MOUNT = "mount";

    private readonly Mesh mMesh;
    private readonly Material?[] mMaterials;
    private readonly Transform?[] mBones;

    /// <param name="bones">In the order of the skin's own ones; a hole stands still with the avatar.</param>
    internal Part(SkinnedMeshRenderer skin, Transform?[] bones)
    {
        mMesh = skin.Mesh!;
        mMaterials = skin.SharedMaterials;
        mBones = bones;
    }

    /// <summary>The last skin in a tree, for what is switched off doesn't count. Templates have one each.</summary>
    internal static SkinnedMeshRenderer? FindSkin(Transform root)
    {
        if (!root.SceneObject.ActiveSelf)
            return null;
        SkinnedMeshRenderer? last = root.GetComponent<SkinnedMeshRenderer>();
        if (last != null && last.Mesh == null)
            last = null;
        for (int i = 0; i < root.ChildCount; i++)
        {
            SkinnedMeshRenderer? below = FindSkin(root.GetChild(i));
            if (below != null)
                last = below;
        }
        return last;
    }

    /// <summary>Each of the mesh's surfaces keeps its material, and each of its bones its place.</summary>
    internal void AddTo(List<CombineEntry> meshes, List<Material?> materials, List<Transform?> bones)
    {
        for (int i = 0; i < mMesh.SubmeshCount; i++)
        {
            meshes.Add(new(mMesh, i, Matrix4x4.Identity));
            materials.Add(i < mMaterials.Length ? mMaterials[i] : null);
        }
        for (int i = 0; i < mMesh.BindPoses.Length; i++)
            bones.Add(i < mBones.Length ? mBones[i] : null);
    }
}

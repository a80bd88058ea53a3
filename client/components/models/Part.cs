using System.Numerics;
using Engine;

namespace Kestrun.Com;

/// <summary>
/// A mesh that is part of a character, for example its head, and the bones of the character that move it.
/// </summary>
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

    /// <param name="bones">
    /// The character's bones, in the order of the mesh's own bones. An entry is null if the character doesn't have the
    /// bone. The vertices of such a bone only move with the whole character.
    /// </param>
    internal Part(SkinnedMeshRenderer skin, Transform?[] bones)
    {
        mMesh = skin.Mesh!;
        mMaterials = skin.SharedMaterials;
        mBones = bones;
    }

    /// <summary>
    /// Returns the last skinned mesh below a node. Inactive objects are ignored. Templates have only one.
    /// </summary>
    internal static SkinnedMeshRenderer? FindSkin(Transform root)
    {
        if (!root.SceneObject.ActiveSelf)
            return null;
        // Templates normally have only one skinned mesh. If there are several, the last one counts.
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

    /// <summary>Adds the part to the lists for a combined mesh. Materials and bones keep their order.</summary>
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

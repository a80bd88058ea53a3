using System.Numerics;
using Engine;

namespace Kestrun.Com;

/// <summary>
/// A mount with its rider. The skeleton of the mount is moved to the rider's model, whose animation player then moves
/// both. The rider's collider gets the size of the mount's collider. The rest of the mount's object is inactive until
/// the rider dismounts.
/// </summary>
internal sealed class Mount
{
    private const string SKELETON = "Bip002";

    /// <summary>
    /// The names of ornaments, and the lowest quality setting at which they are visible: 1 is middle, 2 is high.
    /// </summary>
    private static readonly (string Name, int Quality)[] mOrnamentNames = [("mid", 1), ("high", 2)];

    private readonly List<(SceneObject Ornament, int Quality)> mOrnaments = [];
    private readonly CapsuleCollider? mRiderCollider;
    private readonly (Vector3 Center, float Height, float Radius) mRiderColliderSize;

    private Mount(string path, SceneObject sceneObject, Transform skeleton, SceneObject rider)
    {
        Path = path;
        ModelObject = sceneObject;
        Skeleton = skeleton;
        Skin = Part.FindSkin(sceneObject.Transform);
        foreach ((string name, int quality) in mOrnamentNames)
            foreach (Transform node in CommonHelper.FindChildList(skeleton, name)!)
                mOrnaments.Add((node.SceneObject, quality));

        // The rider's collider gets the size of the mount's.
        CapsuleCollider? body = sceneObject.GetComponent<CapsuleCollider>();
        mRiderCollider = body == null ? null : rider.GetComponent<CapsuleCollider>();
        if (mRiderCollider != null)
        {
            mRiderColliderSize = (mRiderCollider.Center, mRiderCollider.Height, mRiderCollider.Radius);
            (mRiderCollider.Center, mRiderCollider.Height, mRiderCollider.Radius) = (body!.Center, body.Height, body.Radius);
        }

        // Only the skeleton becomes a visible part of the rider's model.
        skeleton.SetParent(rider.Transform, keepWorld: false);
        CommonHelper.SetGOLayer(skeleton, rider.Layer);
        sceneObject.SetActive(false);
        sceneObject.Transform.SetParent(rider.Transform, keepWorld: false);
    }

    public string Path { get; }
    /// <summary>
    /// The object of the mount. It is inactive, and its skeleton belongs to the rider's model for now.
    /// </summary>
    public SceneObject ModelObject { get; }
    public Transform Skeleton { get; }
    public SkinnedMeshRenderer? Skin { get; }
    /// <summary>True if the mount has changed the size of its rider's collider.</summary>
    public bool ChangesCollider => mRiderCollider != null;

    /// <summary>Connects a mount to the model of its rider.</summary>
    /// <returns>Null if the object isn't a mount.</returns>
    public static Mount? TryCreate(string path, SceneObject sceneObject, SceneObject rider)
    {
        Transform? skeleton = sceneObject.Transform.Find(SKELETON);
        return skeleton == null ? null : new(path, sceneObject, skeleton, rider);
    }

    public void ShowOrnaments(int quality)
    {
        foreach ((SceneObject ornament, int minQuality) in mOrnaments)
            if (ornament != null)
                ornament.SetActive(quality >= minQuality);
    }

    /// <summary>Separates the mount from its rider and restores both.</summary>
    public void Detach()
    {
        // Show all ornaments, because the mount returns to the pool.
        ShowOrnaments(int.MaxValue);
        if (mRiderCollider != null)
            (mRiderCollider.Center, mRiderCollider.Height, mRiderCollider.Radius) = mRiderColliderSize;
        if (ModelObject == null || Skeleton == null)
            return;
        CommonHelper.SetGOLayer(Skeleton, ModelObject.Layer);
        Skeleton.SetParent(ModelObject.Transform, keepWorld: false);
    }
}

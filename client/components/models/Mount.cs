using System.Numerics;
using Engine;

namespace Kestrun.Com;

/// <summary>
/// A mount under its rider. Its skeleton hangs in his model and moves by his clips, and he is as wide as it is; the rest
/// of it waits, switched off, until he dismounts.
/// </summary>
internal sealed class Mount
{
    private const string SKELETON = "Bip002";

    /// <summary>Ornaments that only pictures of middle or high quality show.</summary>
    private static readonly (string Name, int Quality)[] mOrnamentNames = [("mid", 1), ("high", 2)];

    private readonly List<(SceneObject Thing, int Quality)> mOrnaments = [];
    private readonly CapsuleCollider? mRiderBody;
    private readonly (Vector3 Center, float Height, float Radius) mRiderShape;

    private Mount(string path, SceneObject thing, Transform skeleton, SceneObject rider)
    {
        Path = path;
        Thing = thing;
        Skeleton = skeleton;
        Skin = Part.FindSkin(thing.Transform);
        foreach ((string name, int quality) in mOrnamentNames)
            foreach (Transform node in CommonHelper.FindChildList(skeleton, name)!)
                mOrnaments.Add((node.SceneObject, quality));

        CapsuleCollider? body = thing.GetComponent<CapsuleCollider>();
        mRiderBody = body == null ? null : rider.GetComponent<CapsuleCollider>();
        if (mRiderBody != null)
        {
            mRiderShape = (mRiderBody.Center, mRiderBody.Height, mRiderBody.Radius);
            (mRiderBody.Center, mRiderBody.Height, mRiderBody.Radius) = (body!.Center, body.Height, body.Radius);
        }

        skeleton.SetParent(rider.Transform, keepWorld: false);
        CommonHelper.SetGOLayer(skeleton, rider.Layer);
        thing.SetActive(false);
        thing.Transform.SetParent(rider.Transform, keepWorld: false);
    }

    public string Path { get; }
    /// <summary>What is left of it, and waits.</summary>
    public SceneObject Thing { get; }
    public Transform Skeleton { get; }
    public SkinnedMeshRenderer? Skin { get; }
    public bool ChangesBody => mRiderBody != null;

    /// <returns>None for what can't be ridden.</returns>
    public static Mount? Saddle(string path, SceneObject thing, SceneObject rider)
    {
        Transform? skeleton = thing.Transform.Find(SKELETON);
        return skeleton == null ? null : new(path, thing, skeleton, rider);
    }

    public void ShowOrnaments(int quality)
    {
        foreach ((SceneObject thing, int wanted) in mOrnaments)
            if (thing != null)
                thing.SetActive(quality >= wanted);
    }

    /// <summary>Everything is again as it was before.</summary>
    public void Unsaddle()
    {
        ShowOrnaments(int.MaxValue);
        if (mRiderBody != null)
            (mRiderBody.Center, mRiderBody.Height, mRiderBody.Radius) = mRiderShape;
        if (Thing == null || Skeleton == null)
            return;
        CommonHelper.SetGOLayer(Skeleton, Thing.Layer);
        Skeleton.SetParent(Thing.Transform, keepWorld: false);
    }
}

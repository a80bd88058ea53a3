using Engine;

namespace Kestrun.Com;

/// <summary>
/// The model of somebody who wears things and rides. His own parts and those that he put on in their place are drawn as
/// one mesh, which is made anew when one of them has changed.
/// </summary>
public sealed partial class PlayerModel : KxModel, IPlayerModel
{
    private static readonly string[] mOwnNames = [Part.HEAD, Part.BODY, Part.L_WEAPON, Part.R_WEAPON];

    private readonly Dictionary<string, Part> mOwnParts = [];
    private readonly Dictionary<string, Part> mWornParts = [];
    /// <summary>The template for each part that was asked for, whether it is there yet or not.</summary>
    private readonly Dictionary<string, string> mWanted = [];
    /// <summary>The objects of his own parts, which don't show themselves.</summary>
    private readonly List<SceneObject> mHidden = [];
    private readonly Dictionary<string, Transform> mSkeleton = [];
    private SkinnedMeshRenderer? mBody;
    private bool mIsDirty;

    public void ChangePart(string part, string? path)
    {
        if (string.IsNullOrEmpty(path))
            return;
        mWanted[part] = path;
        if (mOriginObject != null)
            LoadPart(part, path);
    }

    public void RevertPart(string part)
    {
        mWanted.Remove(part);
        mIsDirty |= mWornParts.Remove(part);
    }

    public override void Loop()
    {
        if (mIsMountDue)
            LoadMount();
        if (mIsDirty)
            Combine();
        ShowOrnaments();
        base.Loop();
    }

    protected override void UnInit()
    {
        base.UnInit();
        mWanted.Clear();
        mPassengers.Clear();
        mRidePath = "";
        mAlwaysEffect = false;
    }

    protected override bool LoadComplete(string path)
    {
        bool isMine = base.LoadComplete(path);
        if (mOriginObject == null)
            return isMine;
        foreach ((string part, string wanted) in mWanted)
            if (wanted == path)
                LoadPart(part, path);
        mIsMountDue |= path == mRidePath;
        foreach (Passenger passenger in mPassengers.Values)
            if (passenger.Path == path)
                Seat(passenger);
        return isMine;
    }

    protected override void AfterCreateObject()
    {
        TakeOwnParts();
        foreach ((string part, string path) in mWanted)
            LoadPart(part, path);
        mIsMountDue = true;
        Combine();
    }

    protected override void BeforeDestroyObject()
    {
        Dismount();
        // Who wears another model gets other clothes; what was asked for before there was a model still counts.
        mWanted.Clear();
        mPassengers.Clear();
        foreach (SceneObject part in mHidden)
            if (part != null)
                part.SetActive(true);
        mOriginObject!.Tag = "";
        EngineObject.Destroy(mBody);
    }

    private void TakeOwnParts()
    {
        // The object before may have been destroyed by others.
        mMount = null;
        mHidden.Clear();
        mOwnParts.Clear();
        mWornParts.Clear();
        mSkeleton.Clear();
        List<Transform> nodes = ListPool<Transform>.Get();
        mOriginObject!.GetInChildren(nodes);
        foreach (Transform node in nodes)
        {
            mSkeleton.TryAdd(node.Name, node);
            SkinnedMeshRenderer? skin = node.GetComponent<SkinnedMeshRenderer>();
            if (skin == null || skin.Mesh == null || Array.IndexOf(mOwnNames, node.Name) < 0)
                continue;
            mOwnParts[node.Name] = new(skin, skin.Bones);
            node.SceneObject.SetActive(false);
            mHidden.Add(node.SceneObject);
        }
        ListPool<Transform>.Release(nodes);
        mBody = mOriginObject.AddComponent<SkinnedMeshRenderer>();
        mOriginObject.Tag = KxMaterial.RENDER_TAG;
    }

    private void LoadPart(string part, string path) => LoadGo(path, template =>
    {
        SkinnedMeshRenderer? skin = Part.FindSkin(template.Root.Transform);
        // He may have put on something else meanwhile.
        if (skin == null || mOriginObject == null || mWanted.GetValueOrDefault(part) != path)
            return;
        mWornParts[part] = new(skin, [.. skin.Bones.Select(FindBone)]);
        mIsDirty = true;
    });

    /// <summary>The avatar's bone of the same name. What only the part has grows out of the nearest one that both have.</summary>
    private Transform? FindBone(Transform? model)
    {
        if (model == null || model.Parent == null)
            return mTransform;
        if (mSkeleton.TryGetValue(model.Name, out Transform? own) && own != null)
            return own;
        Transform bone = new SceneObject(model.Name) { Layer = mOriginObject!.Layer }.Transform;
        bone.SetParent(FindBone(model.Parent), keepWorld: false);
        (bone.LocalPosition, bone.LocalRotation, bone.LocalScale) =
            (model.LocalPosition, model.LocalRotation, model.LocalScale);
        return mSkeleton[model.Name] = bone;
    }

    private void Combine()
    {
        mIsDirty = false;
        if (mOriginObject == null || mBody == null)
            return;
        List<CombineEntry> meshes = ListPool<CombineEntry>.Get();
        List<Material?> materials = ListPool<Material?>.Get();
        List<Transform?> bones = ListPool<Transform?>.Get();
        foreach ((string name, Part part) in mOwnParts)
            mWornParts.GetValueOrDefault(name, part).AddTo(meshes, materials, bones);
        foreach ((string name, Part part) in mWornParts)
            if (!mOwnParts.ContainsKey(name))
                part.AddTo(meshes, materials, bones);

        mBody.Mesh = JoinedMeshes.Get(meshes);
        mBody.Bones = [.. bones];
        mBody.SharedMaterials = [.. materials];
        ListPool<CombineEntry>.Release(meshes);
        ListPool<Material?>.Release(materials);
        ListPool<Transform?>.Release(bones);
        SendEvent(ComEvent.MODEL_RENDER_EVENT, 0);
    }
}

using Engine;

namespace Kestrun.Com;

/// <summary>
/// What is seen of a figure: its own parts, and those that it wears in their place. They are drawn as one mesh, which is made anew
/// when one of them has changed. Figures come and go; what they are to wear may be known before.
/// </summary>
/// <param name="load">Hands over a template, perhaps later.</param>
internal sealed class Costume(Action<string, Action<Template>> load) : IWearer
{
    private static readonly string[] mOwnNames = [Part.HEAD, Part.BODY, Part.L_WEAPON, Part.R_WEAPON];

    private readonly Dictionary<string, Part> mOwnParts = [];
    private readonly Dictionary<string, Part> mWornParts = [];
    /// <summary>The template for each part that was asked for, whether it is there yet or not.</summary>
    private readonly Dictionary<string, string> mWanted = [];
    /// <summary>The objects of its own parts, which don't show themselves.</summary>
    private readonly List<SceneObject> mHidden = [];
    private readonly Dictionary<string, Transform> mSkeleton = [];
    private SceneObject? mFigure;
    private SkinnedMeshRenderer? mBody;
    private bool mIsDirty;

    /// <summary>It has something on for each part that was asked for, and shows it.</summary>
    public bool IsWhole
    {
        get
        {
            foreach ((string part, _) in mWanted)
                if (!mWornParts.ContainsKey(part))
                    return false;
            return !mIsDirty;
        }
    }

    public void ChangePart(string part, string? path)
    {
        if (string.IsNullOrEmpty(path))
            return;
        mWanted[part] = path;
        if (mFigure != null)
            Load(part, path);
    }

    public void RevertPart(string part)
    {
        mWanted.Remove(part);
        mIsDirty |= mWornParts.Remove(part);
    }

    /// <summary>Something of which the file isn't worn as it is.</summary>
    public void Add(string name, Part part)
    {
        mWornParts[name] = part;
        mIsDirty = true;
    }

    /// <summary>Nobody waits for what can't be loaded.</summary>
    public void GiveUp(string path)
    {
        foreach ((string part, string wanted) in mWanted)
            if (wanted == path)
                mWanted.Remove(part);
    }

    /// <summary>The next figure begins with what it has of its own.</summary>
    public void Forget() => mWanted.Clear();

    public void LoadComplete(string path)
    {
        if (mFigure == null)
            return;
        foreach ((string part, string wanted) in mWanted)
            if (wanted == path)
                Load(part, path);
    }

    public void PutOn(SceneObject figure)
    {
        // The one before may have been destroyed by others.
        mHidden.Clear();
        mOwnParts.Clear();
        mWornParts.Clear();
        mSkeleton.Clear();
        mFigure = figure;
        List<Transform> nodes = ListPool<Transform>.Get();
        figure.GetInChildren(nodes);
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
        mBody = figure.AddComponent<SkinnedMeshRenderer>();
        figure.Tag = KxMaterial.RENDER_TAG;
        mIsDirty = true;
        foreach ((string part, string path) in mWanted)
            Load(part, path);
    }

    /// <summary>The figure is as it came.</summary>
    public void TakeOff()
    {
        if (mFigure == null)
            return;
        foreach (SceneObject part in mHidden)
            if (part != null)
                part.SetActive(true);
        mFigure.Tag = "";
        EngineObject.Destroy(mBody);
        mFigure = null;
    }

    /// <returns>Whether the figure has another mesh now.</returns>
    public bool Renew()
    {
        if (!mIsDirty || mFigure == null || mBody == null)
            return false;
        mIsDirty = false;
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
        return true;
    }

    private void Load(string part, string path) => load(path, template =>
    {
        SkinnedMeshRenderer? skin = Part.FindSkin(template.Root.Transform);
        // It may have put on something else meanwhile.
        if (skin == null || mFigure == null || mWanted.GetValueOrDefault(part) != path)
            return;
        Add(part, new(skin, [.. skin.Bones.Select(FindBone)]));
    });

    /// <summary>The figure's bone of the same name. What only the part has grows out of the nearest one that both have.</summary>
    private Transform? FindBone(Transform? model)
    {
        if (model == null || model.Parent == null)
            return mFigure!.Transform;
        if (mSkeleton.TryGetValue(model.Name, out Transform? own) && own != null)
            return own;
        Transform bone = new SceneObject(model.Name) { Layer = mFigure!.Layer }.Transform;
        bone.SetParent(FindBone(model.Parent), keepWorld: false);
        (bone.LocalPosition, bone.LocalRotation, bone.LocalScale) =
            (model.LocalPosition, model.LocalRotation, model.LocalScale);
        return mSkeleton[model.Name] = bone;
    }
}

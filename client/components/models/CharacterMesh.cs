using Engine;

namespace Kestrun.Com;

/// <summary>
/// The visible parts of a character: those of its model, and worn parts that replace them. All of them are combined to
/// one mesh, which is created again after each change. The worn parts can be set before there is a model.
/// </summary>
/// <param name="load">Loads a template and passes it to the callback, possibly later.</param>
internal sealed class CharacterMesh(Action<string, Action<Template>> load) : IDressable
{
    private static readonly string[] mPartNames = [Part.HEAD, Part.BODY, Part.L_WEAPON, Part.R_WEAPON];

    private readonly Dictionary<string, Part> mOwnParts = [];
    private readonly Dictionary<string, Part> mWornParts = [];
    /// <summary>The template for each worn part, even if it isn't loaded yet.</summary>
    private readonly Dictionary<string, string> mRequestedParts = [];
    /// <summary>The objects of the model's own parts. They are inactive because the combined mesh shows them.</summary>
    private readonly List<SceneObject> mHiddenObjects = [];
    private readonly Dictionary<string, Transform> mSkeleton = [];
    private SceneObject? mModel;
    private SkinnedMeshRenderer? mRenderer;
    private bool mIsDirty;

    /// <summary>True if all worn parts are loaded and visible.</summary>
    public bool IsComplete
    {
        get
        {
            foreach ((string part, _) in mRequestedParts)
                if (!mWornParts.ContainsKey(part))
                    return false;
            return !mIsDirty;
        }
    }

    public void ChangePart(string part, string? path)
    {
        if (string.IsNullOrEmpty(path))
            return;
        mRequestedParts[part] = path;
        if (mModel != null)
            LoadPart(part, path);
    }

    public void RevertPart(string part)
    {
        mRequestedParts.Remove(part);
        bool wasWorn = mWornParts.Remove(part);
        if (wasWorn)
            mIsDirty = true;
    }

    /// <summary>Adds a part that isn't loaded by this class, such as the mount.</summary>
    public void AddPart(string name, Part part)
    {
        mWornParts[name] = part;
        mIsDirty = true;
    }

    /// <summary>Stops waiting for a template that can't be loaded.</summary>
    public void SkipMissingFile(string path)
    {
        // Entries of a dictionary can be removed during the loop.
        foreach ((string part, string requestedPath) in mRequestedParts)
            if (requestedPath == path)
                mRequestedParts.Remove(part);
    }

    /// <summary>Makes the next model start without worn parts. The current mesh doesn't change.</summary>
    public void ClearRequestedParts() => mRequestedParts.Clear();

    public void LoadComplete(string path)
    {
        if (mModel == null)
            return;
        foreach ((string part, string requestedPath) in mRequestedParts)
            if (requestedPath == path)
                LoadPart(part, path);
    }

    public void AttachTo(SceneObject modelObject)
    {
        // Other code may have destroyed the last model, so its data can still be here.
        mHiddenObjects.Clear();
        mOwnParts.Clear();
        mWornParts.Clear();
        mSkeleton.Clear();

        mModel = modelObject;
        List<Transform> nodes = ListPool<Transform>.Get();
        modelObject.GetInChildren(nodes);
        foreach (Transform node in nodes)
        {
            mSkeleton.TryAdd(node.Name, node);
            SkinnedMeshRenderer? skin = node.GetComponent<SkinnedMeshRenderer>();
            if (skin == null || skin.Mesh == null || Array.IndexOf(mPartNames, node.Name) < 0)
                continue;
            mOwnParts[node.Name] = new(skin, skin.Bones);
            // The combined mesh shows this part from now on.
            node.SceneObject.SetActive(false);
            mHiddenObjects.Add(node.SceneObject);
        }
        ListPool<Transform>.Release(nodes);

        mRenderer = modelObject.AddComponent<SkinnedMeshRenderer>();
        modelObject.Tag = KxMaterial.RENDER_TAG;
        mIsDirty = true;
        foreach ((string part, string path) in mRequestedParts)
            LoadPart(part, path);
    }

    /// <summary>Separates the mesh from the model object and restores the object.</summary>
    public void Detach()
    {
        if (mModel == null)
            return;
        foreach (SceneObject part in mHiddenObjects)
            if (part != null)
                part.SetActive(true);
        // AttachTo has set this tag and added this renderer.
        mModel.Tag = "";
        EngineObject.Destroy(mRenderer);
        mModel = null;
    }

    /// <summary>Combines the parts again if they have changed.</summary>
    /// <returns>True if the model has a new mesh.</returns>
    public bool UpdateMesh()
    {
        if (!mIsDirty || mModel == null || mRenderer == null)
            return false;
        mIsDirty = false;
        List<CombineEntry> meshes = ListPool<CombineEntry>.Get();
        List<Material?> materials = ListPool<Material?>.Get();
        List<Transform?> bones = ListPool<Transform?>.Get();
        // A worn part replaces the model's own part with the same name. Others, such as the mount, are added.
        foreach ((string name, Part ownPart) in mOwnParts)
        {
            Part visiblePart = mWornParts.GetValueOrDefault(name, ownPart);
            visiblePart.AddTo(meshes, materials, bones);
        }
        foreach ((string name, Part part) in mWornParts)
            if (!mOwnParts.ContainsKey(name))
                part.AddTo(meshes, materials, bones);

        mRenderer.Mesh = CombinedMeshes.Get(meshes);
        mRenderer.Bones = [.. bones];
        mRenderer.SharedMaterials = [.. materials];
        ListPool<CombineEntry>.Release(meshes);
        ListPool<Material?>.Release(materials);
        ListPool<Transform?>.Release(bones);
        return true;
    }

    private void LoadPart(string part, string path) => load(path, template =>
    {
        SkinnedMeshRenderer? skin = Part.FindSkin(template.Root.Transform);
        // Another part may have been chosen while this one was loading.
        bool isWanted = mModel != null && mRequestedParts.GetValueOrDefault(part) == path;
        if (skin == null || !isWanted)
            return;
        AddPart(part, new(skin, [.. skin.Bones.Select(FindOrAddBone)]));
    });

    /// <summary>
    /// Finds the bone of the model with the same name. If only the part has such a bone, it is added to the model.
    /// </summary>
    private Transform? FindOrAddBone(Transform? partBone)
    {
        // The root of the part corresponds to the root of the model.
        if (partBone == null || partBone.Parent == null)
            return mModel!.Transform;
        if (mSkeleton.TryGetValue(partBone.Name, out Transform? own) && own != null)
            return own;
        Transform bone = new SceneObject(partBone.Name) { Layer = mModel!.Layer }.Transform;
        bone.SetParent(FindOrAddBone(partBone.Parent), keepWorld: false);
        bone.LocalPosition = partBone.LocalPosition;
        bone.LocalRotation = partBone.LocalRotation;
        bone.LocalScale = partBone.LocalScale;
        mSkeleton[partBone.Name] = bone;
        return bone;
    }
}

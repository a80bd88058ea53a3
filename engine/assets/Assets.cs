namespace Engine;

/// <summary>Frees assets, and finds them in all open bundles.</summary>
public static class Assets
{
    /// <summary>
    /// Frees the memory of an asset at once. For code that still has a reference to the asset, it then equals null.
    /// </summary>
    public static void Release(EngineObject asset) => EngineObject.DestroyNow(asset);

    /// <summary>Frees all assets from bundles to which neither the scene nor other code refers any more.</summary>
    public static void FreeUnreferenced()
    {
        // Only the garbage collector knows which assets are still in use. The bundles give up their own references
        // while it runs.
        foreach (Bundle bundle in Bundle.AllOpen)
            bundle.WeakenReferences();
        GC.Collect();
        foreach (Bundle bundle in Bundle.AllOpen)
            bundle.RestoreStrongReferences();
    }

    /// <summary>
    /// Finds an asset by its path below <see cref="Bundle.RESOURCES_ROOT"/>. If a file contains several assets,
    /// "path#name" selects one of them.
    /// </summary>
    internal static EngineObject? Find(string path, Type type)
    {
        int separator = path.IndexOf('#');
        string filePath = separator < 0 ? path : path[..separator];
        string fullName = Bundle.RESOURCES_ROOT + filePath.Replace('\\', '/');
        Bundle? bundle = Bundle.FindContaining(fullName);
        if (bundle is null)
            return null;
        AssetFile file = bundle.ReadFile(fullName);
        if (separator < 0)
            return file.Get(type);
        string assetName = path[(separator + 1)..];
        return file.Get(type, assetName);
    }
}

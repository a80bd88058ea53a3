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
            bundle.RestoreReferences();
    }

    /// <summary>
    /// Finds an asset by its path below <see cref="Bundle.RESOURCES_ROOT"/>. If a file contains several assets,
    /// "path#name" selects one of them.
    /// </summary>
    internal static EngineObject? Find(string path, Type type)
    {
        int mark = path.IndexOf('#');
        string name = Bundle.RESOURCES_ROOT + (mark < 0 ? path : path[..mark]).Replace('\\', '/');
        if (Bundle.FindContaining(name) is not { } bundle)
            return null;
        AssetFile file = bundle.ReadFile(name);
        return mark < 0 ? file.Get(type) : file.Get(type, path[(mark + 1)..]);
    }
}

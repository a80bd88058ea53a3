namespace Engine;

/// <summary>The assets that are in memory.</summary>
public static class Assets
{
    /// <summary>Frees one asset's memory now; whoever still uses it sees something harmless.</summary>
    public static void Release(EngineObject asset) => EngineObject.DestroyNow(asset);

    /// <summary>
    /// Frees every asset that came from a bundle and that no object of the scene and no caller holds.
    /// </summary>
    public static void FreeUnreferenced()
    {
        // What holds which, only the garbage collector knows.
        foreach (Bundle bundle in Bundle.AllOpen)
            bundle.LetGo();
        GC.Collect();
        foreach (Bundle bundle in Bundle.AllOpen)
            bundle.Keep();
    }

    /// <summary>
    /// By path below the resources root, or "path#name" for what a file contains, out of any open bundle.
    /// </summary>
    internal static EngineObject? Find(string path, Type type)
    {
        int mark = path.IndexOf('#');
        string name = Bundle.RESOURCES_ROOT + (mark < 0 ? path : path[..mark]).Replace('\\', '/');
        if (Bundle.FindWith(name) is not { } bundle)
            return null;
        AssetFile file = bundle.ReadFile(name);
        return mark < 0 ? file.Get(type) : file.Get(type, path[(mark + 1)..]);
    }
}

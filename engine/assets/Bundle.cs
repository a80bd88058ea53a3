namespace Engine;

/// <summary>A zip archive of assets. Opening a file that is open already returns the same object.</summary>
public sealed class Bundle : EngineObject
{
    /// <summary>
    /// The folder of the assets to which other files can refer. The paths in these files begin below this folder.
    /// </summary>
    public const string RESOURCES_ROOT = "Assets/Resources/";

    private static readonly List<Bundle> mOpen = [];

    private readonly BundleFile mFile;
    private readonly string mPath;
    private readonly Dictionary<string, AssetFile> mAssets = new(StringComparer.OrdinalIgnoreCase);
    private readonly Dictionary<string, WeakReference<AssetFile>> mWeakAssets = new(StringComparer.OrdinalIgnoreCase);
    private readonly Dictionary<string, AssetLoader> mLoaders = [];
    private readonly HashSet<string> mNames;

    private Bundle(BundleFile file, string path)
    {
        mFile = file;
        mPath = path;
        mNames = new(file.Info.Assets.Keys, StringComparer.OrdinalIgnoreCase);
        AssetNames = [.. file.Info.Assets.Keys];
        IsScene = AssetNames.Any(name => name.EndsWith(SceneFile.EXTENSION, StringComparison.OrdinalIgnoreCase));
        Name = file.Info.Name;
        mOpen.Add(this);
    }

    /// <summary>Raised when an asset can't be read, perhaps because the file of the bundle is damaged.</summary>
    public static event Action<Bundle>? ReadFailed;

    public bool IsScene { get; }
    public IReadOnlyList<string> AssetNames { get; }
    internal static IReadOnlyList<Bundle> AllOpen => mOpen;

    /// <summary>Opens a bundle. Logs an error and returns null if the file can't be used.</summary>
    public static Bundle? Open(string file)
    {
        string path = Path.GetFullPath(file);
        if (FindOpen(path) is { } open)
            return open;
        try
        {
            return new(BundleFile.Open(path), path);
        }
        catch (Exception e)
        {
            Log.Error(DescribeOpenError(path, e));
            return null;
        }
    }

    public static BundleRequest OpenAsync(string file)
    {
        string path = Path.GetFullPath(file);
        return new(path, () => BundleFile.Open(path));
    }

    public static BundleRequest OpenAsync(byte[] data) => new("", () => BundleFile.Open(data));

    public bool Contains(string name) => GetPackedName(name) is not null;

    /// <summary>
    /// Reads an asset by its full name, ignoring case. Returns the same object again until it is released.
    /// </summary>
    public EngineObject? Read(string name, Type? type = null) => ReadFile(name).Get(type);

    public AssetRequest ReadAsync(string name, Type? type = null) =>
        new(this, name, file => file.Get(type) is { } asset ? [asset] : []);

    /// <summary>
    /// Starts to load an asset and everything that it needs on other threads, so that a later <see cref="Read"/> takes
    /// less time.
    /// </summary>
    public void Preload(string name)
    {
        if (GetPackedName(name) is not { } packed)
            return;
        foreach (AssetLoader loader in AssetLoader.GetLoadOrder(this, packed))
            loader.StartReading();
    }

    /// <summary>
    /// Reads all assets of one type that a file contains, such as the sprites of an image or the meshes of a model.
    /// </summary>
    public EngineObject[] ReadWithSubAssets(string name, Type type) =>
        Array.FindAll(ReadFile(name).All, type.IsInstanceOfType);

    public AssetRequest ReadWithSubAssetsAsync(string name, Type type) =>
        new(this, name, file => Array.FindAll(file.All, type.IsInstanceOfType));

    public T[] ReadAll<T>() where T : EngineObject =>
        [.. AssetNames.Where(CanContain<T>).SelectMany(name => ReadFile(name).All.OfType<T>())];

    /// <summary>
    /// Closes the bundle. If <paramref name="withObjects"/> is true, also destroys all assets that were read from it.
    /// Otherwise these can still be used.
    /// </summary>
    public void Close(bool withObjects)
    {
        if (IsDestroyed)
            return;
        if (withObjects)
            foreach (AssetFile file in mAssets.Values)
                foreach (EngineObject asset in file.All)
                    DestroyNow(asset);
        DestroyNow(this);
    }

    /// <summary>
    /// Returns the name of an asset as the bundle's tables spell it, because upper and lower case can differ. Returns
    /// null if the bundle doesn't contain the asset.
    /// </summary>
    internal string? GetPackedName(string name) =>
        !IsDestroyed && mNames.TryGetValue(name, out string? packed) ? packed : null;

    /// <summary>Returns the full names of the assets that an asset refers to.</summary>
    internal string[] GetNeededAssets(string name) => mFile.Info.Needs.GetValueOrDefault(name, []);

    internal byte[]? ReadBytes(string name) => mFile.Read(name);

    /// <summary>
    /// Returns the assets of a file that was read before. Returns null if the file hasn't been read yet, or if one of
    /// its assets has been released.
    /// </summary>
    internal AssetFile? FindLoaded(string name) =>
        mAssets.TryGetValue(name, out AssetFile? file) && file.IsComplete ? file : null;

    internal AssetFile ReadFile(string name)
    {
        if (GetPackedName(name) is not { } packed)
            return AssetFile.None;
        if (FindLoaded(packed) is { } known)
            return known;
        AssetLoader loader = GetLoader(packed);
        loader.ReadBytes();
        return loader.CreateAssets();
    }

    /// <summary>
    /// Returns the loader of a file. All requests for the file share one loader until the file is loaded.
    /// </summary>
    internal AssetLoader GetLoader(string name)
    {
        if (!mLoaders.TryGetValue(name, out AssetLoader? loader))
        {
            loader = new(this, name);
            mLoaders.Add(name, loader);
        }
        return loader;
    }

    internal void StoreLoaded(string name, AssetFile file)
    {
        mAssets[name] = file;
        mLoaders.Remove(name);
    }

    /// <summary>
    /// Finds the bundle that contains an asset. If there are several, returns the one that was opened last, because the
    /// older version of a bundle may still be open after an update.
    /// </summary>
    internal static Bundle? FindContaining(string name) => mOpen.FindLast(bundle => bundle.Contains(name));

    internal static Bundle? FindOpen(string path) => path == "" ? null : mOpen.Find(bundle => bundle.mPath == path);

    internal static Bundle GetOrAdd(BundleFile file, string path)
    {
        if (FindOpen(path) is not { } open)
            return new(file, path);
        file.Dispose();
        return open;
    }

    internal static string DescribeOpenError(string path, Exception error) =>
        $"The bundle {(path == "" ? "in memory" : path)} can't be opened: {error.Message}";

    /// <summary>
    /// Replaces the references to the assets with weak ones, so that the garbage collector can free those that nothing
    /// else uses. <see cref="RestoreStrongReferences"/> must be called afterwards to keep the remaining assets.
    /// </summary>
    internal void WeakenReferences()
    {
        foreach ((string name, AssetFile file) in mAssets)
            if (file != AssetFile.None)
                mWeakAssets[name] = new(file);
        foreach (string name in mWeakAssets.Keys)
            mAssets.Remove(name);
    }

    internal void RestoreStrongReferences()
    {
        foreach ((string name, WeakReference<AssetFile> reference) in mWeakAssets)
            if (reference.TryGetTarget(out AssetFile? file) && file.IsComplete)
                mAssets[name] = file;
        mWeakAssets.Clear();
    }

    internal override void OnReleased()
    {
        mOpen.Remove(this);
        mAssets.Clear();
        mLoaders.Clear();
        mFile.Dispose();
    }

    internal void RaiseReadFailed() => Guard.Run(ReadFailed, this);

    internal static void CloseAll()
    {
        ReadFailed = null;
        foreach (Bundle bundle in mOpen.ToArray())
            bundle.Close(withObjects: true);
    }

    /// <summary>
    /// Returns the path by which other files refer to an asset: its full name without <see cref="RESOURCES_ROOT"/>.
    /// </summary>
    internal static string GetResourcePath(string name) =>
        name.StartsWith(RESOURCES_ROOT, StringComparison.OrdinalIgnoreCase) ? name[RESOURCES_ROOT.Length..] : name;

    /// <summary>
    /// Returns false if the bundle's table shows that a file contains no assets of a type. So a search for texts
    /// doesn't have to read all images.
    /// </summary>
    private bool CanContain<T>(string name)
    {
        string[] types = mFile.Info.Assets[name];
        return types.Length == 0 || Array.Exists(types, type => MayDeriveFrom(type, typeof(T)));
    }

    /// <summary>Returns true also for the name of an unknown type, because it may derive from anything.</summary>
    private static bool MayDeriveFrom(string typeName, Type baseType)
    {
        Type? type = typeof(EngineObject).Assembly.GetType($"Engine.{typeName}");
        return type is null || type.IsAssignableTo(baseType);
    }
}

namespace Engine;

/// <summary>A zip archive of assets. Opening a file that is open already gives the same object.</summary>
public sealed class Bundle : EngineObject
{
    /// <summary>What the names of assets begin with that others name by their path.</summary>
    public const string RESOURCES_ROOT = "Assets/Resources/";

    private static readonly List<Bundle> mOpen = [];

    private readonly BundleFile mFile;
    private readonly string mPath;
    private readonly Dictionary<string, AssetFile> mAssets = new(StringComparer.OrdinalIgnoreCase);
    private readonly Dictionary<string, WeakReference<AssetFile>> mUnsure = new(StringComparer.OrdinalIgnoreCase);
    private readonly Dictionary<string, AssetFetch> mUnderWay = [];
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

    /// <summary>Something in a bundle can't be read, which may be the fault of its file.</summary>
    public static event Action<Bundle>? Unreadable;

    public bool IsScene { get; }
    public IReadOnlyList<string> AssetNames { get; }
    internal static IReadOnlyList<Bundle> AllOpen => mOpen;

    /// <summary>Null, with one line in the log, when the file can't be used.</summary>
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
            Log.Error(Explain(path, e));
            return null;
        }
    }

    public static BundleRequest OpenAsync(string file)
    {
        string path = Path.GetFullPath(file);
        return new(path, () => BundleFile.Open(path));
    }

    public static BundleRequest OpenAsync(byte[] data) => new("", () => BundleFile.Open(data));

    public bool Contains(string name) => NameOf(name) is not null;

    /// <summary>By full name, case ignored. The same asset read twice is the same object while it lives.</summary>
    public EngineObject? Read(string name, Type? type = null) => ReadFile(name).Get(type);

    public AssetRequest ReadAsync(string name, Type? type = null) =>
        new(this, name, file => file.Get(type) is { } asset ? [asset] : []);

    /// <summary>Unpacks an asset with all that it needs on other threads, so that reading it takes less.</summary>
    public void Fetch(string name)
    {
        if (NameOf(name) is { } packed)
            AssetFetch.Plan(this, packed).ForEach(fetch => fetch.Begin());
    }

    /// <summary>The asset and what it contains (a picture's sprites, a model's meshes), of one type.</summary>
    public EngineObject[] ReadWithSubs(string name, Type type) =>
        Array.FindAll(ReadFile(name).All, type.IsInstanceOfType);

    public AssetRequest ReadWithSubsAsync(string name, Type type) =>
        new(this, name, file => Array.FindAll(file.All, type.IsInstanceOfType));

    public T[] ReadAll<T>() where T : EngineObject =>
        [.. AssetNames.Where(MayBecome<T>).SelectMany(name => ReadFile(name).All.OfType<T>())];

    /// <summary>Assets that were read stay alive unless they shall go too.</summary>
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
    /// The name with its letters as they were packed, for these name the asset; null for one that isn't here.
    /// </summary>
    internal string? NameOf(string name) =>
        !IsDestroyed && mNames.TryGetValue(name, out string? packed) ? packed : null;

    /// <summary>The full names of the assets that one names.</summary>
    internal string[] NeedsOf(string name) => mFile.Info.Needs.GetValueOrDefault(name, []);

    internal byte[]? ReadBytes(string name) => mFile.Read(name);

    /// <summary>What was read already, as long as all of it lives.</summary>
    internal AssetFile? FindRead(string name) =>
        mAssets.TryGetValue(name, out AssetFile? file) && file.IsWhole ? file : null;

    internal AssetFile ReadFile(string name)
    {
        if (NameOf(name) is not { } packed)
            return AssetFile.None;
        if (FindRead(packed) is { } known)
            return known;
        AssetFetch fetch = FetchOf(packed);
        fetch.Fetch();
        return fetch.Finish();
    }

    /// <summary>The one way of a file into memory, however many ask for it until it is there.</summary>
    internal AssetFetch FetchOf(string name)
    {
        if (!mUnderWay.TryGetValue(name, out AssetFetch? fetch))
            mUnderWay.Add(name, fetch = new(this, name));
        return fetch;
    }

    internal void Remember(string name, AssetFile file)
    {
        mAssets[name] = file;
        mUnderWay.Remove(name);
    }

    /// <summary>The newest counts: after an update, an older one may be open still.</summary>
    internal static Bundle? FindWith(string name) => mOpen.FindLast(bundle => bundle.Contains(name));

    internal static Bundle? FindOpen(string path) => path == "" ? null : mOpen.Find(bundle => bundle.mPath == path);

    internal static Bundle Add(BundleFile file, string path)
    {
        if (FindOpen(path) is not { } open)
            return new(file, path);
        file.Dispose();
        return open;
    }

    internal static string Explain(string path, Exception error) =>
        $"The bundle {(path == "" ? "in memory" : path)} can't be opened: {error.Message}";

    /// <summary>Lets go of all assets; those that somebody else holds come back with <see cref="Keep"/>.</summary>
    internal void LetGo()
    {
        foreach ((string name, AssetFile file) in mAssets)
            if (file != AssetFile.None)
                mUnsure[name] = new(file);
        foreach (string name in mUnsure.Keys)
            mAssets.Remove(name);
    }

    internal void Keep()
    {
        foreach ((string name, WeakReference<AssetFile> reference) in mUnsure)
            if (reference.TryGetTarget(out AssetFile? file) && file.IsWhole)
                mAssets[name] = file;
        mUnsure.Clear();
    }

    internal override void Released()
    {
        mOpen.Remove(this);
        mAssets.Clear();
        mUnderWay.Clear();
        mFile.Dispose();
    }

    internal void TellUnreadable() => Guard.Run(Unreadable, this);

    internal static void CloseAll()
    {
        Unreadable = null;
        foreach (Bundle bundle in mOpen.ToArray())
            bundle.Close(withObjects: true);
    }

    /// <summary>As others name it: below the resources root where it lies there.</summary>
    internal static string PathOf(string name) =>
        name.StartsWith(RESOURCES_ROOT, StringComparison.OrdinalIgnoreCase) ? name[RESOURCES_ROOT.Length..] : name;

    /// <summary>Going by the bundle's table, so that nobody unpacks all pictures to find the texts.</summary>
    private bool MayBecome<T>(string name)
    {
        string[] types = mFile.Info.Assets[name];
        return types.Length == 0 || Array.Exists(types, type => IsKind(type, typeof(T)));
    }

    private static bool IsKind(string type, Type kind) =>
        typeof(EngineObject).Assembly.GetType($"Engine.{type}")?.IsAssignableTo(kind) ?? true;
}

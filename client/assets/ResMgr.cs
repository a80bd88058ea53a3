using Engine;

namespace Kestrun.Game;

/// <summary>The open asset bundles, and the assets in them by their path below the resources root.</summary>
public partial class ResMgr : KxSingleton<ResMgr>
{
    private const string RESOURCES_PREFIX = "resources_";
    private const string ABNAME_SUFFIX = ".assets";

    private readonly Dictionary<string, Bundle> mResourcesABCache = [];

    public bool LoadFromStreamingAssetsFirst { get; set; }

    /// <summary>All assets of a folder lie in one bundle, which is named after it.</summary>
    public static string GetABCacheKeyByAssetPath(string assetPath)
    {
        string path = assetPath.Replace('\\', '/');
        int end = path.LastIndexOf('/');
        string folder = end < 0 ? path : path[..end].Replace('/', '_');
        return RESOURCES_PREFIX + folder.ToLowerInvariant() + ABNAME_SUFFIX;
    }

    public static string GetAssetFullPathInsideAssetBundle(string assetPath) => "Assets/Resources/" + assetPath;

    public Bundle? GetABByName(string abName) => mResourcesABCache.GetValueOrDefault(abName);

    /// <summary>Takes in a bundle that has been opened.</summary>
    public void OnABLoaded(string? error, Bundle? bundle, string abName)
    {
        if (error is null && bundle != null)
            mResourcesABCache[abName] = bundle;
        else
            mResourcesABCache.Remove(abName);
    }

    /// <summary>Every text asset of the bundle that holds the path; null while that bundle isn't open.</summary>
    public TextAsset[]? LoadAllTextAssets(string path)
    {
        var bundle = GetABByName(GetABCacheKeyByAssetPath(path));
        return bundle == null ? null : bundle.ReadAll<TextAsset>();
    }

    public TextAsset? LoadConfigTextAsset(string fileName)
    {
        string path = $"Config/{fileName}.txt";
        var bundle = GetABByName(GetABCacheKeyByAssetPath(path));
        string name = GetAssetFullPathInsideAssetBundle(path);
        return bundle == null ? null : (TextAsset?)bundle.Read(name, typeof(TextAsset));
    }

    /// <summary>Lets go of what a reconnect loads anew.</summary>
    public void DoReconnectClean() { }
}

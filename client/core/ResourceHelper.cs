using Engine;
using Kestrun.Game;

namespace Kestrun;

/// <summary>
/// Loads assets by path for all that need one. Where no loader is up, or the asset is missing, there is nothing:
/// null, or the empty text.
/// </summary>
public static class ResourceHelper
{
    /// <summary>Takes the bundles' place, for tools that have the assets elsewhere.</summary>
    public static Func<string, Type, bool, EngineObject?>? Loader { get; set; }

    private static ResMgr? Bundles => GlobalContext.resMgr.OrNull();
    private static SceneManager? Scene => GlobalContext.sceneManager.OrNull();

    /// <param name="notifyData">Hears of an asset that only comes later; 0 for nobody.</param>
    /// <param name="isSync">Give it at once if its bundle is open.</param>
    public static T? LoadResource<T>(string path, bool bNeedCache = true, long notifyData = 0, bool isSync = true)
        where T : EngineObject => Loader is null
        ? Bundles?.LoadResource<T>(path, bNeedCache, notifyData, isSync)
        : Loader(path, typeof(T), bNeedCache) as T;

    public static EngineObject? LoadResource(string path, Type? type, bool bNeedCache, long notifyData) =>
        Bundles?.LoadResource(path, type, bNeedCache, false, notifyData, true);

    public static EngineObject? LoadSubResource(string path, string subName, Type type) =>
        Bundles?.LoadSubResource(path, subName, type);

    [Given] public static EngineObject? LoadSubResourceByPaths(string path, string subName, Type type, int pathCount) =>
        Bundles?.LoadSubResourceByPaths(path, subName, type, pathCount);

    public static bool IsResourceLoaded(string path) => Bundles?.IsResourceLoaded(path) ?? false;

    /// <summary>Says that an asset will be wanted soon.</summary>
    public static void Fetch(string path) => Bundles?.Fetch(path);

    /// <summary>A new copy of an object template.</summary>
    public static SceneObject? LoadGoInstance(string path, long notifyData = 0)
    {
        var template = LoadResource<Template>(path, true, notifyData);
        return template == null ? null : template.Instantiate();
    }

    /// <summary>A text is wanted at once or not at all: one whose bundle isn't open is as good as missing.</summary>
    public static string LoadTxt(string sPath, bool bNeedCache = true)
    {
        var asset = LoadResource<TextAsset>(sPath, bNeedCache);
        if (asset != null)
            return asset.Text;
        if (Loader is null && Bundles is { } bundles && bundles.GetABOfAsset(sPath) == null)
            LogHelper.Warning($"the text {sPath} can't be read: its bundle isn't open");
        return "";
    }

    public static byte[]? LoadBytes(string spath, bool bNeedCache = true)
    {
        var asset = LoadResource<TextAsset>(spath, bNeedCache);
        return asset == null ? null : asset.Bytes;
    }

    /// <summary>An entity's object, out of the pool if there is one.</summary>
    public static SceneObject? LoadGoInstanceEntity(string path, long notifyData) =>
        Scene?.GetOrLoadGO(path, notifyData);

    /// <summary>
    /// Hands over an entity's object out of the pool, or later the template from which to make it.
    /// </summary>
    public static void LoadGoEntity(
        string path, bool isSync, TwoDelegate<EngineObject?, bool>? callback, long notifyData)
    {
        if (Bundles is null || Scene is not { } scene)
            return;
        // Without a callback nobody could take the pooled object.
        SceneObject? go = callback is null ? null : scene.GetGO(path, notifyData);
        if (go != null)
            callback!(go, true);
        else
            LoadGoTemplate(path, isSync, callback, notifyData);
    }

    /// <summary>Hands over the template of an entity's object, or of a part of it, when it is the entity's turn.</summary>
    public static void LoadGoTemplate(
        string path, bool isSync, TwoDelegate<EngineObject?, bool>? callback, long notifyData)
    {
        if (Bundles is not null && Scene is { } scene)
            scene.PutLoadEntityGameObjectTask(path, isSync, callback, notifyData, true);
    }

    /// <summary>Gives an entity's object back to the pool.</summary>
    public static void DestoryGOEntity(string path, SceneObject? go)
    {
        if (Scene is { } scene)
            scene.CacheGO(path, go);
        else
            EngineObject.Destroy(go);
    }

    /// <summary>The texts directly in a folder.</summary>
    [Given] public static List<string> GetAllFiles(string sDir) => [.. Directory.GetFiles(sDir, "*.txt")];

    /// <summary>The folder of a platform's files, in the package, on the disk and on the server.</summary>
    public static string GetPlatformFolderName(AppPlatform platform) => platform switch
    {
        AppPlatform.MacOS => "OSX",
        AppPlatform.IOS => "iOS",
        // Both have the same files, so that one folder serves all players.
        AppPlatform.Linux => "Windows",
        _ => platform.ToString(),
    };
}

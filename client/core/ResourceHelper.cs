using Engine;
using Kestrun.Game;

namespace Kestrun;

/// <summary>
/// Loads assets by path. If an asset is missing or the asset manager isn't running, the methods return null or an empty
/// text.
/// </summary>
public static class ResourceHelper
{
    /// <summary>
    /// A function that loads assets. If it is set, assets aren't loaded from the bundles. It is for tools that have the
    /// assets in other files. Its parameters are the path, the type, and whether the asset should stay in memory.
    /// </summary>
    public static Func<string, Type, bool, EngineObject?>? Loader { get; set; }

    private static ResMgr? Bundles => GlobalContext.resMgr.OrNull();
    private static SceneManager? Scene => GlobalContext.sceneManager.OrNull();

    /// <param name="notifyData">
    /// An ID, usually that of an entity. If the asset isn't loaded yet, <see cref="KxEventType.OnResourceLoaded"/> is
    /// raised with this ID later. 0 for no event.
    /// </param>
    /// <param name="isSync">True to return the asset at once if its bundle is open.</param>
    public static T? LoadResource<T>(string path, bool bNeedCache = true, long notifyData = 0, bool isSync = true)
        where T : EngineObject
    {
        if (Loader is not null)
            return Loader(path, typeof(T), bNeedCache) as T;
        return Bundles?.LoadResource<T>(path, bNeedCache, notifyData, isSync);
    }

    public static EngineObject? LoadResource(string path, Type? type, bool bNeedCache, long notifyData) =>
        Bundles?.LoadResource(path, type, bNeedCache, bUseDefault: false, notifyData, isSync: true);

    public static EngineObject? LoadSubResource(string path, string subName, Type type) =>
        Bundles?.LoadSubResource(path, subName, type);

    [Given] public static EngineObject? LoadSubResourceByPaths(string path, string subName, Type type, int pathCount) =>
        Bundles?.LoadSubResourceByPaths(path, subName, type, pathCount);

    public static bool IsResourceLoaded(string path) => Bundles?.IsResourceLoaded(path) ?? false;

    /// <summary>Requests an asset in advance, because it will be needed soon.</summary>
    public static void Prefetch(string path) => Bundles?.Prefetch(path);

    /// <summary>Creates an object from a template. Returns null if the template isn't loaded yet.</summary>
    public static SceneObject? LoadGoInstance(string path, long notifyData = 0)
    {
        var template = LoadResource<Template>(path, bNeedCache: true, notifyData);
        return template == null ? null : template.Instantiate();
    }

    /// <summary>
    /// Returns the text of an asset. Callers can't wait for it, so the result is an empty text if the asset's bundle
    /// isn't open.
    /// </summary>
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

    /// <summary>
    /// Returns a scene object for an entity: an unused object from the pool or, if there is none, a new one. Returns
    /// null if the template for a new object isn't loaded yet.
    /// </summary>
    public static SceneObject? LoadGoInstanceEntity(string path, long notifyData) =>
        Scene?.GetOrLoadGO(path, notifyData);

    /// <summary>
    /// Calls back with an unused object from the pool, if there is one. Otherwise the method loads the template and
    /// calls back with it later. The caller can then create an object from the template.
    /// </summary>
    /// <param name="callback">
    /// Its second argument is true if the first one is an object from the pool, and false if it is a template.
    /// </param>
    public static void LoadGoEntity(
        string path, bool isSync, TwoDelegate<EngineObject?, bool>? callback, long notifyData)
    {
        if (Bundles is null || Scene is not { } scene)
            return;
        // Don't take an object from the pool if there is no callback, because nobody could use or return it.
        if (callback is not null)
        {
            SceneObject? go = scene.GetGO(path, notifyData);
            if (go != null)
            {
                callback(go, /* isPoolObj */ true);
                return;
            }
        }
        LoadGoTemplate(path, isSync, callback, notifyData);
    }

    /// <summary>
    /// Loads the template for an entity's object, or for a part of the object, and calls back with it. The request
    /// waits in a queue, because only a limited number of templates begin to load in each frame.
    /// </summary>
    public static void LoadGoTemplate(
        string path, bool isSync, TwoDelegate<EngineObject?, bool>? callback, long notifyData)
    {
        if (Bundles is not null && Scene is { } scene)
            scene.PutLoadEntityGameObjectTask(path, isSync, callback, notifyData, isNeedCache: true);
    }

    /// <summary>Returns an entity's object to the pool.</summary>
    public static void DestoryGOEntity(string path, SceneObject? go)
    {
        if (Scene is { } scene)
            scene.CacheGO(path, go);
        else
            EngineObject.Destroy(go);
    }

    /// <summary>Returns the paths of all text files directly in a folder.</summary>
    [Given] public static List<string> GetAllFiles(string sDir) => [.. Directory.GetFiles(sDir, "*.txt")];

    /// <summary>
    /// Returns the name of the folder with a platform's files. It is the same in the package, on the disk and on the
    /// server.
    /// </summary>
    public static string GetPlatformFolderName(AppPlatform platform) => platform switch
    {
        AppPlatform.MacOS => "OSX",
        AppPlatform.IOS => "iOS",
        // Linux and Windows have the same files, so that one folder is enough for the players of both.
        AppPlatform.Linux => "Windows",
        _ => platform.ToString(),
    };
}

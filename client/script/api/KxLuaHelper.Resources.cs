using Engine;
using Kestrun.Game;

namespace Kestrun;

/// <content>Assets, and the texts of tables.</content>
public static partial class KxLuaHelper
{
    private static ResMgr Assets => GlobalContext.resMgr;

    /// <summary>Returns an asset by path and type, or nil if it isn't available immediately.</summary>
    public static EngineObject? LoadResource(string path, Type type, bool bNeedCache = true, long notifyData = 0)
    {
        EngineObject? asset = Assets.LoadResource(path, type, bNeedCache, bUseDefault: false, notifyData, isSync: true);
        return WarnIfMissing(asset, path, type, notifyData);
    }

    /// <summary>Returns all texts in a folder of the assets.</summary>
    public static TextAsset[]? LoadAllTextAssets(string path) => Assets.LoadAllTextAssets(path);

    /// <summary>Returns a part of an asset, such as one image of a sprite sheet, by path, name and type.</summary>
    public static EngineObject? LoadSubResource(string path, string subName, Type type) =>
        WarnIfMissing(Assets.LoadSubResource(path, subName, type), path, type, notifyData: 0, subName);

    /// <summary>
    /// Looks for a part with this name in several numbered assets, and returns the first one. The path "UI/icon.png" and
    /// the count 3 stand for the assets "UI/icon1.png" to "UI/icon3.png".
    /// </summary>
    public static EngineObject? LoadSubResourceByPaths(string path, string subName, Type type, int pathCount) =>
        Assets.LoadSubResourceByPaths(path, subName, type, pathCount);

    /// <summary>Returns all parts of an asset that have this type.</summary>
    public static EngineObject[]? LoadSubResources(string path, Type type) => Assets.LoadSubResources(path, type);

    /// <summary>Creates an object from a template. Returns nil if the template isn't available.</summary>
    public static SceneObject? LoadGoInstance(string path, long notifyData = 0) =>
        WarnIfMissing(ResourceHelper.LoadGoInstance(path, notifyData), path, typeof(Template), notifyData);

    /// <summary>True if an asset is available immediately.</summary>
    public static bool IsResourceLoaded(string path) => Assets.IsResourceLoaded(path);

    /// <summary>Sets whether the game prefers the files of its package to downloaded ones.</summary>
    public static void SetLoadFromStreamingAssetsFirst(bool value) => Assets.LoadFromStreamingAssetsFirst = value;

    /// <summary>Returns the game's logo.</summary>
    public static Texture? GetLogoTexture() => Assets.logoTexture;

    /// <summary>Returns the smaller logo that is shown beside the game's logo.</summary>
    public static Texture? GetSubLogoTexture() => Assets.subLogoTexture;

    /// <summary>Returns the background image of the login.</summary>
    public static Texture? GetLoginBgTexture() => Assets.loginBgTexture;

    /// <summary>Returns the version of the game's files.</summary>
    public static ulong GetResVersion() => GlobalContext.verMgr.GetUseResVersion();

    /// <summary>Returns the version of the client program.</summary>
    public static ulong GetCodeVersion() => GlobalContext.verMgr.GetCodeVersion();

    /// <summary>Removes the cached code of a module, so that the next start of the scripts reads it again.</summary>
    public static void RemoveLuaCache(string name) => GlobalContext.luaManager.RemoveLuaCache(name);

    /// <summary>Loads the texts of all tables.</summary>
    public static void LoadAllConfigTextAssets() => GlobalContext.streamcfgManager.LoadAllConfigTextAssets();

    /// <summary>Returns the text of a table, or nil if there is none.</summary>
    public static string? GetConfigText(string fileName)
    {
        TextAsset? asset = GlobalContext.streamcfgManager.GetConfigTextAsset(fileName);
        return asset == null ? null : asset.Text;
    }

    /// <summary>Releases the text of a table.</summary>
    public static void UnloadConfigTextAsset(string fileName) =>
        GlobalContext.streamcfgManager.UnloadConfigTextAsset(fileName);

    /// <summary>
    /// Logs a warning if a script requested an asset that doesn't exist. The script gets nil, which often causes an
    /// error only much later. There is no warning if the script has passed an ID, because it then gets an event.
    /// </summary>
    private static T? WarnIfMissing<T>(T? asset, string path, Type type, long notifyData, string? part = null)
        where T : EngineObject
    {
        // The script gets an event later if it has passed an ID (notifyData).
        bool isMissing = asset == null && notifyData == 0 && !string.IsNullOrEmpty(path);
        if (!isMissing)
            return asset;
        string? problem = Assets.DescribeMissingAsset(path, type, part);
        if (problem is not null)
            LogHelper.Warning(GlobalContext.luaManager.Machine?.AddScriptPosition(problem) ?? problem);
        return asset;
    }
}

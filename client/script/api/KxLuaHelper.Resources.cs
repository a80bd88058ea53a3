using Engine;
using Kestrun.Game;

namespace Kestrun;

/// <content>Assets and the texts of tables.</content>
public static partial class KxLuaHelper
{
    private static ResMgr Assets => GlobalContext.resMgr;

    /// <summary>An asset by path and type; null when it can't be had at once.</summary>
    public static EngineObject? LoadResource(string path, Type type, bool bNeedCache = true, long notifyData = 0) =>
        Noted(Assets.LoadResource(path, type, bNeedCache, false, notifyData, true), path, type, notifyData);

    /// <summary>All texts of a folder among the assets.</summary>
    public static TextAsset[]? LoadAllTextAssets(string path) => Assets.LoadAllTextAssets(path);

    /// <summary>A part of an asset, such as one picture of many, by path, name and type.</summary>
    public static EngineObject? LoadSubResource(string path, string subName, Type type) =>
        Noted(Assets.LoadSubResource(path, subName, type), path, type, 0, subName);

    /// <summary>The same in the first of several assets that has it.</summary>
    public static EngineObject? LoadSubResourceByPaths(string path, string subName, Type type, int pathCount) =>
        Assets.LoadSubResourceByPaths(path, subName, type, pathCount);

    /// <summary>All parts of an asset that are of a type.</summary>
    public static EngineObject[]? LoadSubResources(string path, Type type) => Assets.LoadSubResources(path, type);

    /// <summary>A new object made from a template; null when there is none.</summary>
    public static SceneObject? LoadGoInstance(string path, long notifyData = 0) =>
        Noted(ResourceHelper.LoadGoInstance(path, notifyData), path, typeof(Template), notifyData);

    /// <summary>Whether an asset can be had at once.</summary>
    public static bool IsResourceLoaded(string path) => Assets.IsResourceLoaded(path);

    /// <summary>Prefers the package's own files to downloaded ones.</summary>
    public static void SetLoadFromStreamingAssetsFirst(bool value) => Assets.LoadFromStreamingAssetsFirst = value;

    /// <summary>The game's sign.</summary>
    public static Texture? GetLogoTexture() => Assets.logoTexture;

    /// <summary>The smaller sign beside it.</summary>
    public static Texture? GetSubLogoTexture() => Assets.subLogoTexture;

    /// <summary>The picture behind the login.</summary>
    public static Texture? GetLoginBgTexture() => Assets.loginBgTexture;

    /// <summary>The version of the game's files.</summary>
    public static ulong GetResVersion() => GlobalContext.verMgr.GetUseResVersion();

    /// <summary>The version of the client itself.</summary>
    public static ulong GetCodeVersion() => GlobalContext.verMgr.GetCodeVersion();

    /// <summary>Forgets a module, so that it is read anew.</summary>
    public static void RemoveLuaCache(string name) => GlobalContext.luaManager.RemoveLuaCache(name);

    /// <summary>Reads the texts of all tables.</summary>
    public static void LoadAllConfigTextAssets() => GlobalContext.streamcfgManager.LoadAllConfigTextAssets();

    /// <summary>The text of a table; null without one.</summary>
    public static string? GetConfigText(string fileName)
    {
        TextAsset? asset = GlobalContext.streamcfgManager.GetConfigTextAsset(fileName);
        return asset == null ? null : asset.Text;
    }

    /// <summary>Lets go of that text.</summary>
    public static void UnloadConfigTextAsset(string fileName) =>
        GlobalContext.streamcfgManager.UnloadConfigTextAsset(fileName);

    /// <summary>
    /// A script that asks for what doesn't exist gets nil, and would wonder much later. Who leaves a number hears of it.
    /// </summary>
    private static T? Noted<T>(T? asset, string path, Type type, long notifyData, string? part = null)
        where T : EngineObject
    {
        if (asset == null && notifyData == 0 && !string.IsNullOrEmpty(path)
            && Assets.ExplainMissing(path, type, part) is { } problem)
            LogHelper.Warning(GlobalContext.luaManager.Machine?.WithPlace(problem) ?? problem);
        return asset;
    }
}

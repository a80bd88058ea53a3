using Engine;

namespace Kestrun;

/// <summary>
/// Loads assets by path for everyone who needs one. Where no loader is up, or the asset is missing, there is nothing:
/// null, or the empty text.
/// </summary>
public static class ResourceHelper
{
    /// <summary>Finds an asset by its path and type, and keeps it if asked to.</summary>
    public static Func<string, Type, bool, EngineObject?>? Loader { get; set; }

    public static T? LoadResource<T>(string path, bool bNeedCache = true) where T : EngineObject =>
        Loader?.Invoke(path, typeof(T), bNeedCache) as T;

    /// <summary>A new copy of an object template.</summary>
    public static SceneObject? LoadGoInstance(string path, long notifyData = 0)
    {
        var template = LoadResource<Template>(path);
        return template == null ? null : template.Instantiate();
    }

    public static string LoadTxt(string sPath, bool bNeedCache = true)
    {
        var asset = LoadResource<TextAsset>(sPath, bNeedCache);
        return asset == null ? "" : asset.Text;
    }

    public static byte[]? LoadBytes(string spath, bool bNeedCache = true)
    {
        var asset = LoadResource<TextAsset>(spath, bNeedCache);
        return asset == null ? null : asset.Bytes;
    }

    /// <summary>The folder of a platform's files, in the package, on the disk and on the server.</summary>
    public static string GetPlatformFolderName(AppPlatform platform) => platform switch
    {
        AppPlatform.MacOS => "OSX",
        AppPlatform.IOS => "iOS",
        _ => platform.ToString(),
    };
}

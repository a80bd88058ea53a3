using System.Text;
using Engine;

namespace Kestrun;

/// <content>Paths and addresses, with '/' between their parts on every platform. Safe on any thread.</content>
public static partial class CommonHelper
{
    public const char separatorChar = '/';

    private const string ASSETS = "Assets";
    private const string URL_MARK = "://";

    public static readonly DateTime START_DATETIME = DateTime.UnixEpoch;

    private static readonly string[] mImageExtensions = [".png", ".jpg", ".jpf", ".tga", ".bmp", ".psd", ".tiff"];

    /// <summary>
    /// Paths are joined for every asset and record, by download threads too: each thread has its own.
    /// </summary>
    [ThreadStatic]
    private static StringBuilder? mPathBuilder;

    public static string StandardizePath(string path) => path.Replace('\\', separatorChar);

    /// <summary>
    /// The parts with a single separator after each, unless it ends with one; empty parts don't count. The last place
    /// gets none, so an empty last part leaves a path that ends with a separator.
    /// </summary>
    public static string PathCombine(params ReadOnlySpan<string?> parts)
    {
        StringBuilder path = (mPathBuilder ??= new StringBuilder(256)).Clear();
        for (int i = 0; i < parts.Length; i++)
        {
            if (string.IsNullOrEmpty(parts[i]))
                continue;
            path.Append(parts[i]);
            if (i < parts.Length - 1 && path[^1] != separatorChar)
                path.Append(separatorChar);
        }
        return path.ToString();
    }

    [Given] public static string Contact(string str1, string str2) => string.Concat(str1, str2);
    [Given] public static string ContactStr(string str1, string str2) => string.Concat(str1, str2);
    [Given] public static string ContactStr(string str1, string str2, string str3) => string.Concat(str1, str2, str3);
    [Given] public static string ContactStr(string str1, string str2, string str3, string str4) =>
        string.Concat(str1, str2, str3, str4);

    [Given] public static string CombineTwoPath(string path1, string path2) => $"{path1}/{path2}";
    [Given] public static string CombinePath(string path1, string path2) => $"{path1}/{path2}";
    [Given] public static string CombinePath(string path1, string path2, string path3) => $"{path1}/{path2}/{path3}";
    [Given]
    public static string CombinePath(string path1, string path2, string path3, string path4) =>
        $"{path1}/{path2}/{path3}/{path4}";

    /// <summary>What follows the last separator.</summary>
    public static string GetFileName(string filePath, bool includeExt)
    {
        string path = StandardizePath(filePath);
        string name = path[(path.LastIndexOf(separatorChar) + 1)..];
        int dot = name.LastIndexOf('.');
        if (includeExt || dot < 0)
            return name;
        return dot == name.Length - 1 ? "" : name[..dot];
    }

    /// <summary>
    /// Where a file named by a server or an archive lies below a folder. Such names come from outside, and may point
    /// anywhere.
    /// </summary>
    /// <exception cref="InvalidDataException">The name would lead out of the folder.</exception>
    public static string GetPathBelow(string folder, string name)
    {
        string path = StandardizePath(name);
        if (IsNameBelow(path))
        {
            string root = Path.TrimEndingDirectorySeparator(Path.GetFullPath(folder)) + Path.DirectorySeparatorChar;
            if (Path.GetFullPath(Path.Combine(folder, path)).StartsWith(root, StringComparison.Ordinal))
                return PathCombine(StandardizePath(folder), path);
        }
        throw new InvalidDataException($"The file name \"{name}\" leads out of its folder.");
    }

    /// <summary>Whether a relative path stays below wherever it begins.</summary>
    public static bool IsNameBelow(string name) =>
        name.Length > 0 && !name.Contains(':') && !name.Contains('\0') &&
        StandardizePath(name).Split(separatorChar).All(part => part is not ("" or "." or ".."));

    /// <summary>A web address stays as it is; a path becomes a file address.</summary>
    public static string GetLocalFileWWWURL(string localFullURL) =>
        IsUrl(localFullURL) ? localFullURL : ToFileAddress(StandardizePath(Path.GetFullPath(localFullURL)));

    /// <summary>Makes the address one of this second, so that no cache on the way answers with something old.</summary>
    public static string GetUrlWithTimestamp(string url)
    {
        double seconds = Math.Round((DateTime.UtcNow - START_DATETIME).TotalSeconds);
        return $"{url}{(url.Contains('?') ? '&' : '?')}{(long)seconds}";
    }

    [Given] public static string AbsolutePathToAssetPath(string absolutePath) =>
        IsAssetPath(absolutePath) || !absolutePath.StartsWith(App.DataPath, StringComparison.Ordinal)
            ? absolutePath
            : ASSETS + StandardizePath(absolutePath.Replace(App.DataPath, ""));

    [Given] public static string AssetPathToAbsolutePath(string assetPath) =>
        App.DataPath + (IsAssetPath(assetPath) ? assetPath[ASSETS.Length..] : assetPath);

    public static bool IsAssetPath(string path) => path.StartsWith(ASSETS, StringComparison.Ordinal);
    [Given]
    public static bool IsImageExtension(string extension) => mImageExtensions.Contains(extension.ToLowerInvariant());

    /// <summary>The files that came with the application. On some platforms an address inside its archive.</summary>
    public static string GetAppABPath(bool considerPlatform) =>
        WithPlatform(StandardizePath(App.PackagePath), considerPlatform);

    /// <summary>Where updates put newer files.</summary>
    public static string GetExternalABPath(bool considerPlatform) =>
        WithPlatform(PathCombine(StandardizePath(App.PersistentPath), "StreamingAssets"), considerPlatform);

    public static string GetExternalDataPath() => App.PersistentPath;

    /// <summary>Any name can be told, also one with a percent sign, by which addresses mean something else.</summary>
    private static string ToFileAddress(string path) =>
        $"file://{(path[0] == separatorChar ? "" : separatorChar)}" +
        Uri.EscapeDataString(path).Replace("%2F", "/").Replace("%3A", ":");

    private static string WithPlatform(string path, bool considerPlatform) =>
        considerPlatform ? PathCombine(path, ResourceHelper.GetPlatformFolderName(App.Platform)) : path;

    private static bool IsUrl(string path) => path.Contains(URL_MARK);
}

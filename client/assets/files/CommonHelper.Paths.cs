using System.Text;
using Engine;

namespace Kestrun;

/// <content>Paths and URLs. The separator is '/' on every platform. All methods can be called on any thread.</content>
public static partial class CommonHelper
{
    public const char separatorChar = '/';

    private const string ASSETS = "Assets";
    private const string URL_MARK = "://";

    public static readonly DateTime START_DATETIME = DateTime.UnixEpoch;

    private static readonly string[] mImageExtensions = [".png", ".jpg", ".jpf", ".tga", ".bmp", ".psd", ".tiff"];

    /// <summary>The buffer of <see cref="PathCombine"/>. Each thread has its own.</summary>
    [ThreadStatic]
    private static StringBuilder? mPathBuilder;

    public static string StandardizePath(string path) => path.Replace('\\', separatorChar);

    /// <summary>
    /// Joins the parts of a path with a separator between them, unless a part already ends with one. Empty parts are
    /// skipped, but an empty last part leaves a separator at the end of the path.
    /// </summary>
    public static string PathCombine(params ReadOnlySpan<string?> parts)
    {
        StringBuilder path = mPathBuilder ??= new StringBuilder(capacity: 256);
        path.Clear();
        for (int i = 0; i < parts.Length; i++)
        {
            if (string.IsNullOrEmpty(parts[i]))
                continue;
            path.Append(parts[i]);
            bool isLast = i == parts.Length - 1;
            if (!isLast && path[^1] != separatorChar)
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

    /// <summary>Returns the part of a path after the last separator.</summary>
    public static string GetFileName(string filePath, bool includeExt)
    {
        string path = StandardizePath(filePath);
        string name = path[(path.LastIndexOf(separatorChar) + 1)..];
        int dot = name.LastIndexOf('.');
        if (includeExt || dot < 0)
            return name;
        // Without its extension, a name that ends with a dot is empty.
        return dot == name.Length - 1 ? "" : name[..dot];
    }

    /// <summary>
    /// Returns the path of a file below a folder. Use it for file names from a server or an archive, which could lead
    /// to any other place.
    /// </summary>
    /// <exception cref="InvalidDataException">The name leads out of the folder.</exception>
    public static string GetPathBelow(string folder, string name)
    {
        string path = StandardizePath(name);
        if (IsSafeRelativePath(path))
        {
            string root = Path.TrimEndingDirectorySeparator(Path.GetFullPath(folder)) + Path.DirectorySeparatorChar;
            string fullPath = Path.GetFullPath(Path.Combine(folder, path));
            if (fullPath.StartsWith(root, StringComparison.Ordinal))
                return PathCombine(StandardizePath(folder), path);
        }
        throw new InvalidDataException($"The file name \"{name}\" leads out of its folder.");
    }

    /// <summary>True if a relative path can't lead out of the folder to which it is added.</summary>
    public static bool IsSafeRelativePath(string path)
    {
        if (path == "" || path.Contains(':') || path.Contains('\0'))
            return false;
        string[] parts = StandardizePath(path).Split(separatorChar);
        return parts.All(part => part is not ("" or "." or ".."));
    }

    /// <summary>Turns a path into a file URL. A URL stays as it is.</summary>
    public static string GetLocalFileWWWURL(string localFullURL)
    {
        if (IsUrl(localFullURL))
            return localFullURL;
        return GetFileUrl(StandardizePath(Path.GetFullPath(localFullURL)));
    }

    /// <summary>Adds the current time to a URL, so that no proxy answers with an old copy from its cache.</summary>
    public static string GetUrlWithTimestamp(string url)
    {
        long seconds = (long)Math.Round((DateTime.UtcNow - START_DATETIME).TotalSeconds);
        char separator = url.Contains('?') ? '&' : '?';
        return $"{url}{separator}{seconds}";
    }

    [Given]
    public static string AbsolutePathToAssetPath(string absolutePath)
    {
        bool isInDataFolder = absolutePath.StartsWith(App.DataPath, StringComparison.Ordinal);
        if (IsAssetPath(absolutePath) || !isInDataFolder)
            return absolutePath;
        return ASSETS + StandardizePath(absolutePath.Replace(App.DataPath, ""));
    }

    [Given]
    public static string AssetPathToAbsolutePath(string assetPath)
    {
        string relativePath = IsAssetPath(assetPath) ? assetPath[ASSETS.Length..] : assetPath;
        return App.DataPath + relativePath;
    }

    public static bool IsAssetPath(string path) => path.StartsWith(ASSETS, StringComparison.Ordinal);
    [Given]
    public static bool IsImageExtension(string extension) => mImageExtensions.Contains(extension.ToLowerInvariant());

    /// <summary>
    /// Returns the package folder. On some platforms this is a URL that leads into the application's archive.
    /// </summary>
    public static string GetAppABPath(bool considerPlatform) =>
        AddPlatformFolder(StandardizePath(App.PackagePath), considerPlatform);

    /// <summary>Returns the folder of the writable copy, which holds the files of updates.</summary>
    public static string GetExternalABPath(bool considerPlatform) =>
        AddPlatformFolder(PathCombine(StandardizePath(App.PersistentPath), "StreamingAssets"), considerPlatform);

    public static string GetExternalDataPath() => App.PersistentPath;

    /// <summary>Returns the file URL of a full path, with special characters such as '%' escaped.</summary>
    private static string GetFileUrl(string path)
    {
        // On Windows, a full path begins with a drive letter instead of a separator.
        string start = path[0] == separatorChar ? "file://" : "file:///";
        string escapedPath = Uri.EscapeDataString(path).Replace("%2F", "/").Replace("%3A", ":");
        return start + escapedPath;
    }

    private static string AddPlatformFolder(string path, bool considerPlatform)
    {
        if (!considerPlatform)
            return path;
        return PathCombine(path, ResourceHelper.GetPlatformFolderName(App.Platform));
    }

    private static bool IsUrl(string path) => path.Contains(URL_MARK);
}

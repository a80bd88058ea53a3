using System.Security.Cryptography;
using System.Text;
using Engine;

namespace Kestrun;

/// <content>
/// Reads and writes whole files, on any thread. After an error, which is logged, the methods return null or an empty
/// text instead of throwing. Where a path is expected, most methods also accept a URL.
/// </content>
public static partial class CommonHelper
{
    private const float MEGABYTE = 1048576;
    private const float KILOBYTE = 1024;
    private const string CAN_NOT_READ = "Can not read file {0}. {1}";

    public static byte[]? ReadBinFile(string path)
    {
        if (IsUrl(path))
            return DownloadAndWait(path, static request => request.Bytes);
        return ReadLocalFile(path, File.ReadAllBytes);
    }

    public static string ReadTxtFile(string path)
    {
        string? text = IsUrl(path)
            ? DownloadAndWait(path, static request => request.Text)
            : ReadLocalFile(path, File.ReadAllText);
        return text ?? "";
    }

    /// <summary>Reads a file from the game's data folder.</summary>
    [Given] public static byte[]? ReadBytesFile(string path) => ReadBinFile(PathCombine(App.DataPath, path));

    /// <summary>Reads the image at a URL as one sprite. Returns null for a plain path.</summary>
    public static Sprite? ReadSpriteFile(string path)
    {
        // For a file on this device, callers pass its URL (see GetLocalFileWWWURL), not its plain path.
        if (!IsUrl(path))
            return null;
        byte[]? bytes = DownloadAndWait(path, static request => request.Bytes);
        if (bytes is null)
            return null;
        Texture? texture = Texture.Decode(bytes);
        return texture == null ? null : new Sprite(texture, new Rect(0, 0, texture.Width, texture.Height));
    }

    /// <summary>Reads a text from the folder for downloads if it has the file, otherwise from the package.</summary>
    [Given]
    public static string ReadAssetTxtFile(string relativePath, bool considerPlatform)
    {
        string path = PathCombine(GetExternalABPath(considerPlatform), relativePath);
        if (!File.Exists(path))
            path = PathCombine(GetAppABPath(considerPlatform), relativePath);
        return ReadTxtFile(path);
    }

    public static void WriteTxtFile(string path, string text)
    {
        try
        {
            Files.Replace(path, stream =>
            {
                stream.Write(Encoding.UTF8.Preamble);
                stream.Write(Encoding.UTF8.GetBytes(text));
            });
        }
        catch (Exception e) when (IsFileError(e))
        {
            LogHelper.Error($"Can not write file {path}. {e.Message}");
        }
    }

    /// <summary>Returns the checksum as 32 hexadecimal digits in upper case.</summary>
    public static string GetMD5Code(byte[] buffer, int count) =>
        Convert.ToHexString(MD5.HashData(buffer.AsSpan(0, count)));

    public static string? GetFileMD5(string filePath)
    {
        if (IsUrl(filePath))
        {
            byte[]? bytes = ReadBinFile(filePath);
            return bytes is null ? null : GetMD5Code(bytes, bytes.Length);
        }
        return ReadLocalFile(filePath, static path =>
        {
            // The stream needs no buffer of its own, because the hash function reads large parts.
            using FileStream file = new(path, FileMode.Open, FileAccess.Read, FileShare.Read, bufferSize: 1);
            return Convert.ToHexString(MD5.HashData(file));
        });
    }

    public static float GetMB(long size) => size / MEGABYTE;
    public static float GetKB(long size) => size / KILOBYTE;

    /// <summary>
    /// True for an exception that a file operation can throw without a fault in the program, for example because the
    /// disk is full.
    /// </summary>
    internal static bool IsFileError(Exception e) => e is IOException or UnauthorizedAccessException;

    private static T? ReadLocalFile<T>(string path, Func<string, T> read) where T : class
    {
        if (!File.Exists(path))
        {
            LogHelper.Warning($"The file {path} is not exists.");
            return null;
        }
        try
        {
            return Files.RetryWhileInUse(() => read(path));
        }
        catch (Exception e) when (IsFileError(e))
        {
            LogHelper.Error(string.Format(CAN_NOT_READ, path, e.Message));
            return null;
        }
    }

    /// <summary>Downloads a file and blocks until it is there. Only for small files at the start of the game.</summary>
    private static T? DownloadAndWait<T>(string url, Func<WebRequest, T> getResult) where T : class
    {
        using WebRequest request = WebRequest.Get(url).Send();
        SpinWait.SpinUntil(() => request.IsDone);
        if (request.Error is null)
            return getResult(request);
        LogHelper.Error(string.Format(CAN_NOT_READ, url, request.Error));
        return null;
    }
}

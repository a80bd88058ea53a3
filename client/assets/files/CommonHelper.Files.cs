using System.Security.Cryptography;
using System.Text;
using Engine;

namespace Kestrun;

/// <content>
/// Reads and writes whole files. A failure is logged and gives null or the empty text: the callers go on without the
/// file. Safe on any thread.
/// </content>
public static partial class CommonHelper
{
    private const float MEGABYTE = 1048576;
    private const float KILOBYTE = 1024;
    private const string CAN_NOT_READ = "Can not read file {0}. {1}";

    public static byte[]? ReadBinFile(string path) => IsUrl(path)
        ? Fetch(path, static request => request.Bytes)
        : ReadLocal(path, File.ReadAllBytes);

    public static string ReadTxtFile(string path) =>
        (IsUrl(path) ? Fetch(path, static request => request.Text) : ReadLocal(path, File.ReadAllText)) ?? "";

    /// <summary>From the game's data folder.</summary>
    [Given] public static byte[]? ReadBytesFile(string path) => ReadBinFile(PathCombine(App.DataPath, path));

    /// <summary>An image at an address as one sprite; null for a plain path.</summary>
    public static Sprite? ReadSpriteFile(string path)
    {
        if (!IsUrl(path) || Fetch(path, static request => request.Bytes) is not { } bytes)
            return null;
        Texture? picture = Texture.Decode(bytes);
        return picture == null ? null : new Sprite(picture, new Rect(0, 0, picture.Width, picture.Height));
    }

    /// <summary>The newer one where there are two: below the writable copy, else below the package.</summary>
    [Given]
    public static string ReadAssetTxtFile(string relativePath, bool considerPlatform)
    {
        string newer = PathCombine(GetExternalABPath(considerPlatform), relativePath);
        return ReadTxtFile(File.Exists(newer) ? newer : PathCombine(GetAppABPath(considerPlatform), relativePath));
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

    /// <summary>32 upper-case digits.</summary>
    public static string GetMD5Code(byte[] buffer, int count) =>
        Convert.ToHexString(MD5.HashData(buffer.AsSpan(0, count)));

    public static string? GetFileMD5(string filePath)
    {
        if (IsUrl(filePath))
            return ReadBinFile(filePath) is { } bytes ? GetMD5Code(bytes, bytes.Length) : null;
        return ReadLocal(filePath, static path =>
        {
            using FileStream file = new(path, FileMode.Open, FileAccess.Read, FileShare.Read, bufferSize: 1);
            return Convert.ToHexString(MD5.HashData(file));
        });
    }

    public static float GetMB(long size) => size / MEGABYTE;
    public static float GetKB(long size) => size / KILOBYTE;

    /// <summary>What goes wrong with files and folders for reasons outside the program.</summary>
    internal static bool IsFileError(Exception e) => e is IOException or UnauthorizedAccessException;

    private static T? ReadLocal<T>(string path, Func<string, T> read) where T : class
    {
        if (!File.Exists(path))
        {
            LogHelper.Warning($"The file {path} is not exists.");
            return null;
        }
        try
        {
            return Files.Insist(() => read(path));
        }
        catch (Exception e) when (IsFileError(e))
        {
            LogHelper.Error(string.Format(CAN_NOT_READ, path, e.Message));
            return null;
        }
    }

    /// <summary>Waits for the whole answer. For small files at start-up.</summary>
    private static T? Fetch<T>(string address, Func<WebRequest, T> take) where T : class
    {
        using WebRequest request = WebRequest.Get(address).Send();
        SpinWait.SpinUntil(() => request.IsDone);
        if (request.Error is null)
            return take(request);
        LogHelper.Error(string.Format(CAN_NOT_READ, address, request.Error));
        return null;
    }
}

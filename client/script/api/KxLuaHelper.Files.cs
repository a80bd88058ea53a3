using System.Text;
using Lua;

namespace Kestrun;

/// <content>Files, and requests over HTTP.</content>
public static partial class KxLuaHelper
{
    /// <summary>Makes a folder, and those around it, unless it is there.</summary>
    public static void MakeSureDirExists(string path) => Directory.CreateDirectory(path);

    /// <summary>Writes a text into a file, in place of what was there.</summary>
    public static void WriteText(string path, string text) => CommonHelper.WriteTxtFile(path, text);

    /// <summary>A file's text; empty when there is no such file.</summary>
    public static string ReadText(string path) => CommonHelper.ReadTxtFile(path);

    /// <summary>The same.</summary>
    public static string ReadTxtFile(string path) => CommonHelper.ReadTxtFile(path);

    /// <summary>Deletes a file, if there is one.</summary>
    public static void DeleteFile(string path)
    {
        try
        {
            File.Delete(path);
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException or ArgumentException)
        {
            // It is still there, which the next call finds out.
        }
    }

    /// <summary>Deletes a folder with all that is in it.</summary>
    public static bool DeleteDirectory(string dirPath) =>
        IsBelowRoot(dirPath) && CommonHelper.DeleteDirectory(dirPath, 1);

    /// <summary>Deletes all that is in a folder, and perhaps makes it first.</summary>
    public static bool ClearDirectory(string dirPath, bool makeSureExists) =>
        IsBelowRoot(dirPath) && CommonHelper.ClearDirectory(dirPath, makeSureExists);

    /// <summary>A text's checksum, in upper-case hexadecimal digits.</summary>
    public static string GetMD5(string content)
    {
        byte[] bytes = Encoding.UTF8.GetBytes(content);
        return CommonHelper.GetMD5Code(bytes, bytes.Length);
    }

    /// <summary>Asks a web server. The answer comes as the event OnHttpResponse with the id, unless that is 0.</summary>
    public static void HttpGet(int id, string url) => GlobalContext.httpManager.Get(id, url);

    /// <summary>The same, with a table of texts that is sent as a form.</summary>
    public static void HttpPost(int id, string url, LuaTable fields)
    {
        using (fields)
            GlobalContext.httpManager.Post(id, url, fields.ToTexts());
    }

    /// <summary>A path that came out empty must not take the whole disk with it.</summary>
    private static bool IsBelowRoot(string path)
    {
        if (!string.IsNullOrWhiteSpace(path) && Path.GetDirectoryName(Path.GetFullPath(path)) is not null)
            return true;
        LogHelper.Error($"a script asked to delete \"{path}\", which is refused");
        return false;
    }
}

using System.Text;
using Lua;

namespace Kestrun;

/// <content>Files and HTTP requests.</content>
public static partial class KxLuaHelper
{
    /// <summary>Creates a folder and its parent folders, if they don't exist yet.</summary>
    public static void MakeSureDirExists(string path) => Directory.CreateDirectory(path);

    /// <summary>Writes a text to a file. This replaces the old content.</summary>
    public static void WriteText(string path, string text) => CommonHelper.WriteTxtFile(path, text);

    /// <summary>Returns the text of a file, or an empty text if there is no such file.</summary>
    public static string ReadText(string path) => CommonHelper.ReadTxtFile(path);

    /// <summary>The same as ReadText.</summary>
    public static string ReadTxtFile(string path) => CommonHelper.ReadTxtFile(path);

    /// <summary>Deletes a file if it exists.</summary>
    public static void DeleteFile(string path)
    {
        try
        {
            File.Delete(path);
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException or ArgumentException)
        {
            // The file still exists. The script notices that when it uses the file again.
        }
    }

    /// <summary>Deletes a folder and everything in it.</summary>
    public static bool DeleteDirectory(string dirPath) =>
        CheckIsNotDiskRoot(dirPath) && CommonHelper.DeleteDirectory(dirPath, tryCount: 1);

    /// <summary>Deletes everything in a folder. Can create the folder if it doesn't exist.</summary>
    public static bool ClearDirectory(string dirPath, bool makeSureExists) =>
        CheckIsNotDiskRoot(dirPath) && CommonHelper.ClearDirectory(dirPath, makeSureExists);

    /// <summary>Returns the MD5 hash of a text in upper-case hexadecimal digits.</summary>
    public static string GetMD5(string content)
    {
        byte[] bytes = Encoding.UTF8.GetBytes(content);
        return CommonHelper.GetMD5Code(bytes, bytes.Length);
    }

    /// <summary>
    /// Sends a GET request. The event HTTP_RESPONSE contains the reply and the ID. With the ID 0 there is no event.
    /// </summary>
    public static void HttpGet(int id, string url) => GlobalContext.httpManager.Get(id, url);

    /// <summary>Sends a POST request with a table of texts as form data. The reply comes as for HttpGet.</summary>
    public static void HttpPost(int id, string url, LuaTable fields)
    {
        using (fields)
            GlobalContext.httpManager.Post(id, url, fields.ToTexts());
    }

    /// <summary>
    /// False if the path is empty or the root of a disk. This protects the player's files if a script has calculated a
    /// wrong path.
    /// </summary>
    private static bool CheckIsNotDiskRoot(string path)
    {
        // The root of a disk has no parent folder.
        bool isDeletable = !string.IsNullOrWhiteSpace(path) && Path.GetDirectoryName(Path.GetFullPath(path)) is not null;
        if (!isDeletable)
            LogHelper.Error($"a script asked to delete \"{path}\", which is refused");
        return isDeletable;
    }
}

using Engine;

namespace Kestrun;

/// <content>Folders with all that is in them.</content>
public static partial class CommonHelper
{
    /// <summary>
    /// The files below a folder whose names end with a text, each as "/" and its path from there; none without the
    /// folder.
    /// </summary>
    public static List<string> GetAllFiles(string sPath, string sMatch)
    {
        var found = new List<string>();
        if (Directory.Exists(sPath))
            Walk(sPath, "");
        return found;

        void Walk(string folder, string prefix)
        {
            foreach (string file in Directory.EnumerateFiles(folder))
                if (file.EndsWith(sMatch, StringComparison.Ordinal))
                    found.Add($"{prefix}/{Path.GetFileName(file)}");
            foreach (string child in Directory.EnumerateDirectories(folder))
                Walk(child, $"{prefix}/{Path.GetFileName(child)}");
        }
    }

    public static List<string> GetAllFileFullPaths(string sPath)
    {
        var found = new List<string>();
        if (!Directory.Exists(sPath))
            return found;
        found.AddRange(Directory.EnumerateFiles(sPath));
        foreach (string child in Directory.EnumerateDirectories(sPath))
            found.AddRange(GetAllFileFullPaths(child));
        return found;
    }

    /// <param name="clear">Delete what was at the destination before.</param>
    public static void CopyDir(string sourceDirPath, string destDirPath, bool clear)
    {
        if (clear && Directory.Exists(destDirPath))
            Directory.Delete(destDirPath, recursive: true);
        if (!Directory.Exists(sourceDirPath))
            return;
        Directory.CreateDirectory(destDirPath);
        foreach (string file in Directory.EnumerateFiles(sourceDirPath))
            File.Copy(file, Path.Combine(destDirPath, Path.GetFileName(file)), overwrite: true);
        foreach (string child in Directory.EnumerateDirectories(sourceDirPath))
            CopyDir(child, Path.Combine(destDirPath, Path.GetFileName(child)), clear: false);
    }

    /// <summary>False, and one line in the log, when no try succeeded.</summary>
    public static bool DeleteDirectory(string dirPath, int tryCount)
    {
        string error = "";
        for (int i = 0; i < tryCount; i++)
        {
            try
            {
                Directory.Delete(dirPath, recursive: true);
                return true;
            }
            catch (Exception e) when (IsFileError(e))
            {
                error = e.Message;
            }
        }
        if (tryCount < 1)
            return true;
        LogHelper.Error($"DeleteDirectory error: {error}");
        return false;
    }

    /// <summary>Empties a folder, which itself stays.</summary>
    public static bool ClearDirectory(string dirPath, bool makeSureExists)
    {
        try
        {
            if (Directory.Exists(dirPath))
                DeleteEntries(dirPath);
            else if (makeSureExists)
                Directory.CreateDirectory(dirPath);
            return true;
        }
        catch (Exception e) when (IsFileError(e))
        {
            LogHelper.Error($"ClearDirectory error: {e.Message}");
            return false;
        }
    }

    [Given]
    public static void DelectDir(string srcPath)
    {
        try
        {
            if (Directory.Exists(srcPath))
                DeleteEntries(srcPath);
        }
        catch (Exception e) when (IsFileError(e))
        {
            Log.Error(e.Message);
        }
    }

    private static void DeleteEntries(string folder)
    {
        foreach (FileSystemInfo entry in new DirectoryInfo(folder).EnumerateFileSystemInfos())
        {
            // A link goes by itself; what it leads to isn't ours.
            if (entry is DirectoryInfo { LinkTarget: null } child)
                child.Delete(recursive: true);
            else
                entry.Delete();
        }
    }
}

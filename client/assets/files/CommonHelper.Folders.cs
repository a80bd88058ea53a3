using Engine;

namespace Kestrun;

/// <content>Lists, copies and deletes folders with everything in them.</content>
public static partial class CommonHelper
{
    /// <summary>
    /// Finds the files in a folder and its subfolders whose names end with a text. Each result is the path from the
    /// folder, with '/' at its start. The list is empty if the folder doesn't exist.
    /// </summary>
    public static List<string> GetAllFiles(string sPath, string sMatch)
    {
        var found = new List<string>();
        if (Directory.Exists(sPath))
            AddFiles(sPath, relativePath: "");
        return found;

        void AddFiles(string folder, string relativePath)
        {
            foreach (string file in Directory.EnumerateFiles(folder))
            {
                if (file.EndsWith(sMatch, StringComparison.Ordinal))
                    found.Add($"{relativePath}/{Path.GetFileName(file)}");
            }
            foreach (string subfolder in Directory.EnumerateDirectories(folder))
                AddFiles(subfolder, $"{relativePath}/{Path.GetFileName(subfolder)}");
        }
    }

    public static List<string> GetAllFileFullPaths(string sPath)
    {
        var found = new List<string>();
        if (!Directory.Exists(sPath))
            return found;
        found.AddRange(Directory.EnumerateFiles(sPath));
        foreach (string subfolder in Directory.EnumerateDirectories(sPath))
            found.AddRange(GetAllFileFullPaths(subfolder));
        return found;
    }

    /// <summary>Copies a folder with everything in it.</summary>
    /// <param name="clear">True to delete the destination folder first.</param>
    public static void CopyDir(string sourceDirPath, string destDirPath, bool clear)
    {
        if (clear && Directory.Exists(destDirPath))
            Directory.Delete(destDirPath, recursive: true);
        if (!Directory.Exists(sourceDirPath))
            return;
        Directory.CreateDirectory(destDirPath);
        foreach (string file in Directory.EnumerateFiles(sourceDirPath))
            File.Copy(file, Path.Combine(destDirPath, Path.GetFileName(file)), overwrite: true);
        foreach (string subfolder in Directory.EnumerateDirectories(sourceDirPath))
            CopyDir(subfolder, Path.Combine(destDirPath, Path.GetFileName(subfolder)), clear: false);
    }

    /// <summary>Deletes a folder with everything in it, and tries again after an error.</summary>
    /// <returns>False if all tries have failed. The log has the last error.</returns>
    public static bool DeleteDirectory(string dirPath, int tryCount)
    {
        if (tryCount < 1)
            return true;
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
        LogHelper.Error($"DeleteDirectory error: {error}");
        return false;
    }

    /// <summary>Deletes everything in a folder, but not the folder itself.</summary>
    /// <param name="makeSureExists">True to create the folder if it doesn't exist.</param>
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
            // If the entry is a link to a folder, only delete the link, and not the files in that folder.
            if (entry is DirectoryInfo subfolder && subfolder.LinkTarget is null)
                subfolder.Delete(recursive: true);
            else
                entry.Delete();
        }
    }
}

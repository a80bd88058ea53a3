using System.Text;
using Engine;

namespace Kestrun.Game;

/// <content>
/// The record of downloads, which is the file "files_updated.txt". It lists the files in the writable copy (the folder
/// for downloads), each with its checksum. Download threads write to it.
/// </content>
public sealed partial class VersionMgr
{
    private const int MD5_LENGTH = 32;

    /// <summary>The checksums of the downloaded files by name; null until the record was read.</summary>
    private OrderedDictionary<string, string>? mRecordFileInSd;
    /// <summary>
    /// True if the last line of the record may be incomplete. Then a new line can't be added at the end, and the whole
    /// record has to be written again.
    /// </summary>
    private bool mMustRewriteRecord;

    /// <summary>True if a file was downloaded.</summary>
    /// <param name="isNeedCheckMD5">True to ignore a download with another content.</param>
    public bool IsFileInSd(VersionFile.FileInfoStruct fileInfo, bool isNeedCheckMD5)
    {
        // This reads the record of downloads (mRecordFileInSd), unless that was done before.
        CheckAppFile();
        lock (mLock)
        {
            if (!mRecordFileInSd!.TryGetValue(fileInfo.name, out string? md5))
                return false;
            return !isNeedCheckMD5 || CheckMD5(md5, fileInfo.md5);
        }
    }

    /// <summary>
    /// Reads the record, unless that was done before. Files that aren't on the disk any more are left out.
    /// </summary>
    public void GenarateFileUpdatedDict()
    {
        lock (mLock)
        {
            if (mRecordFileInSd is not null && mRecordFileInSd.Count > 0)
                return;
            mRecordFileInSd = [];
            string text = ReadDownloadRecord();
            foreach (string line in text.Split('\n', StringSplitOptions.RemoveEmptyEntries))
                ReadDownloadRecordLine(line, mRecordFileInSd);
            // The game may have died while it wrote the last line.
            mMustRewriteRecord = text != "" && !text.EndsWith('\n');
        }
    }

    /// <summary>
    /// Removes a damaged or deleted download from the record, so that the next update downloads the file again. Until
    /// then, the package's copy is used if there is one. Must be called when a file can't be read.
    /// </summary>
    /// <returns>True if the file was such a download, and the package has a copy of it.</returns>
    public bool TryReplaceDamagedDownload(VersionFile.FileInfoStruct fileInfo)
    {
        bool isDownload = fileInfo.loadPath == fileInfo.sdFilePath && IsFileInSd(fileInfo, isNeedCheckMD5: true);
        if (!isDownload)
            return false;
        string? actualMd5 = IsDownloadOnDisk(fileInfo.name) ? CommonHelper.GetFileMD5(fileInfo.sdFilePath) : null;
        if (CheckMD5(actualMd5, fileInfo.md5))
            return false;

        LogHelper.Warning($"{fileInfo.sdFilePath} was damaged since it was downloaded.");
        lock (mLock)
        {
            mRecordFileInSd!.Remove(fileInfo.name);
            WriteDownloadRecordOrLogError();
        }
        fileInfo.InitLoadPath(isNeedCheckMd5: true);
        return fileInfo.loadPath != fileInfo.sdFilePath;
    }

    /// <summary>
    /// Adds a downloaded file to the record. Must be called after the file was moved into the folder for downloads.
    /// </summary>
    /// <exception cref="IOException">
    /// The record can't be written. Then the file doesn't count as downloaded.
    /// </exception>
    public void UpdateFileRecordInSd(VersionFile.FileInfoStruct fileInfo)
    {
        lock (mLock)
        {
            mRecordFileInSd ??= [];
            bool isKnown = mRecordFileInSd.ContainsKey(fileInfo.name);
            mRecordFileInSd[fileInfo.name] = fileInfo.md5;
            try
            {
                if (isKnown || mMustRewriteRecord)
                    WriteDownloadRecord();
                else
                    WriteFileUpdateTxt($"{fileInfo.name},{fileInfo.md5}\r\n", FileMode.Append);
            }
            catch
            {
                mMustRewriteRecord = true;
                mRecordFileInSd.Remove(fileInfo.name);
                throw;
            }
        }
    }

    /// <summary>
    /// Removes a file from the record and adds it to the missing files. Does nothing if the record has the file with
    /// another checksum.
    /// </summary>
    public void DeleteFileRecordInSd(VersionFile.FileInfoStruct? fileInfo)
    {
        if (fileInfo is null)
            return;
        lock (mLock)
        {
            string? recordedMd5 = mRecordFileInSd?.GetValueOrDefault(fileInfo.name);
            // A record with another checksum belongs to another version of the file, which is still there.
            if (!CheckMD5(recordedMd5, fileInfo.md5))
                return;
            mRecordFileInSd!.Remove(fileInfo.name);
            AddMissingResourceFile(fileInfo);
            WriteDownloadRecordOrLogError();
        }
    }

    public void WriteFileUpdateTxt(string content, FileMode fileMode)
    {
        byte[] bytes = Encoding.UTF8.GetBytes(content);
        if (fileMode == FileMode.Append)
            Files.RetryWhileInUse(() => File.AppendAllBytes(AppManager.fileUpdatePath, bytes));
        else
            Files.Replace(AppManager.fileUpdatePath, bytes);
    }

    /// <summary>
    /// Adds the file of a line such as "resources_ui.assets,0123…" to the table, if the line is valid and the file
    /// exists.
    /// </summary>
    private static void ReadDownloadRecordLine(string line, OrderedDictionary<string, string> checksums)
    {
        string[] parts = line.Split(',', StringSplitOptions.TrimEntries);
        if (parts.Length != 2)
            return;
        string name = parts[0];
        string md5 = parts[1];
        if (md5.Length == MD5_LENGTH && CommonHelper.IsSafeRelativePath(name) && IsDownloadOnDisk(name))
            checksums[name] = md5;
    }

    /// <summary>True if a download exists and isn't empty. A power cut can leave an empty file.</summary>
    private static bool IsDownloadOnDisk(string name)
    {
        var file = new FileInfo(GetDownloadPath(name));
        return file.Exists && file.Length > 0;
    }

    private static string GetDownloadPath(string name) =>
        CommonHelper.PathCombine(AppManager.sdAbPath, VersionFile.FileInfoStruct.GetLocalFilePath(name));

    private void WriteDownloadRecord()
    {
        IEnumerable<string> lines = mRecordFileInSd!.Select(file => $"{file.Key},{file.Value}\n");
        WriteFileUpdateTxt(string.Concat(lines), FileMode.Create);
        mMustRewriteRecord = false;
    }

    /// <summary>
    /// Writes the record after files were removed from it. If that fails, the old record stays: the next start reads it
    /// and finds out that the files are gone.
    /// </summary>
    private void WriteDownloadRecordOrLogError()
    {
        try
        {
            WriteDownloadRecord();
        }
        catch (Exception e) when (CommonHelper.IsFileError(e))
        {
            LogHelper.Error(e.Message);
        }
    }

    private static string ReadDownloadRecord()
    {
        if (!File.Exists(AppManager.fileUpdatePath))
            return "";
        try
        {
            return Files.RetryWhileInUse(() => File.ReadAllText(AppManager.fileUpdatePath));
        }
        catch (Exception e) when (CommonHelper.IsFileError(e))
        {
            // Without the record, the next update downloads the files again.
            return "";
        }
    }
}

using System.Text;
using Engine;

namespace Kestrun.Game;

/// <content>
/// "files_updated.txt": what was downloaded into the writable copy, with the checksum of its content. Download threads
/// write to it.
/// </content>
public sealed partial class VersionMgr
{
    private const int MD5_LENGTH = 32;

    private OrderedDictionary<string, string>? mRecordFileInSd;
    /// <summary>The last line may have been cut off: the next one must not run into it.</summary>
    private bool mIsRecordTorn;

    /// <param name="isNeedCheckMD5">Another content than the record's doesn't count.</param>
    public bool IsFileInSd(VersionFile.FileInfoStruct fileInfo, bool isNeedCheckMD5)
    {
        CheckAppFile();
        lock (mLock)
            return mRecordFileInSd!.TryGetValue(fileInfo.name, out string? md5) &&
                (!isNeedCheckMD5 || CheckMD5(md5, fileInfo.md5));
    }

    /// <summary>Reads the record, unless that has been done. Files that have gone from the disk since don't count.</summary>
    public void GenarateFileUpdatedDict()
    {
        lock (mLock)
        {
            if (mRecordFileInSd is { Count: > 0 })
                return;
            mRecordFileInSd = [];
            string text = ReadRecord();
            foreach (string line in text.Split('\n', StringSplitOptions.RemoveEmptyEntries))
                if (line.Split(',', StringSplitOptions.TrimEntries) is [var name, { Length: MD5_LENGTH } md5] &&
                    CommonHelper.IsNameBelow(name) && IsOnDisk(name))
                    mRecordFileInSd[name] = md5;
            mIsRecordTorn = text != "" && !text.EndsWith('\n');
        }
    }

    /// <summary>
    /// A file can't be used. If it is a download that the disk has lost or damaged, it counts as not here from now on, so
    /// that the next update fetches it again.
    /// </summary>
    /// <returns>Whether it has another place now that is worth a try.</returns>
    public bool ForgetDamagedFile(VersionFile.FileInfoStruct fileInfo)
    {
        if (fileInfo.loadPath != fileInfo.sdFilePath || !IsFileInSd(fileInfo, true) ||
            IsOnDisk(fileInfo.name) && CheckMD5(CommonHelper.GetFileMD5(fileInfo.sdFilePath), fileInfo.md5))
            return false;
        LogHelper.Warning($"{fileInfo.sdFilePath} was damaged since it was downloaded.");
        lock (mLock)
        {
            mRecordFileInSd!.Remove(fileInfo.name);
            TryWriteRecord();
        }
        fileInfo.InitLoadPath(true);
        return fileInfo.loadPath != fileInfo.sdFilePath;
    }

    /// <summary>The file is in its place, and its content is the record's.</summary>
    /// <exception cref="IOException">The record can't be written: the file counts as not here.</exception>
    public void UpdateFileRecordInSd(VersionFile.FileInfoStruct fileInfo)
    {
        lock (mLock)
        {
            mRecordFileInSd ??= [];
            bool isKnown = mRecordFileInSd.ContainsKey(fileInfo.name);
            mRecordFileInSd[fileInfo.name] = fileInfo.md5;
            try
            {
                if (isKnown || mIsRecordTorn)
                    WriteRecord();
                else
                    WriteFileUpdateTxt($"{fileInfo.name},{fileInfo.md5}\r\n", FileMode.Append);
            }
            catch
            {
                mIsRecordTorn = true;
                mRecordFileInSd.Remove(fileInfo.name);
                throw;
            }
        }
    }

    /// <summary>The file has to be fetched again.</summary>
    public void DeleteFileRecordInSd(VersionFile.FileInfoStruct? fileInfo)
    {
        if (fileInfo is null)
            return;
        lock (mLock)
        {
            if (mRecordFileInSd?.TryGetValue(fileInfo.name, out string? md5) != true || !CheckMD5(md5, fileInfo.md5))
                return;
            mRecordFileInSd.Remove(fileInfo.name);
            AddMissingResourceFile(fileInfo);
            TryWriteRecord();
        }
    }

    public void WriteFileUpdateTxt(string content, FileMode fileMode)
    {
        byte[] bytes = Encoding.UTF8.GetBytes(content);
        if (fileMode == FileMode.Append)
            Files.Insist(() => File.AppendAllBytes(Places.fileUpdatePath, bytes));
        else
            Files.Replace(Places.fileUpdatePath, bytes);
    }

    /// <summary>Files that had just come when the power went are empty.</summary>
    private static bool IsOnDisk(string name) => new FileInfo(GetDownloadPath(name)) is { Exists: true, Length: > 0 };

    private static string GetDownloadPath(string name) =>
        CommonHelper.PathCombine(Places.sdAbPath, VersionFile.FileInfoStruct.GetLocalFilePath(name));

    private void WriteRecord()
    {
        WriteFileUpdateTxt(
            string.Concat(mRecordFileInSd!.Select(file => $"{file.Key},{file.Value}\n")), FileMode.Create);
        mIsRecordTorn = false;
    }

    /// <summary>For files that went: a record that still has them costs nothing but another look.</summary>
    private void TryWriteRecord()
    {
        try
        {
            WriteRecord();
        }
        catch (Exception e) when (CommonHelper.IsFileError(e))
        {
            LogHelper.Error(e.Message);
        }
    }

    private static string ReadRecord()
    {
        try
        {
            return File.Exists(Places.fileUpdatePath) ? Files.Insist(() => File.ReadAllText(Places.fileUpdatePath)) : "";
        }
        catch (Exception e) when (CommonHelper.IsFileError(e))
        {
            // What isn't known to be there is fetched again.
            return "";
        }
    }
}

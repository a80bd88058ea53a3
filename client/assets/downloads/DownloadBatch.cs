namespace Kestrun.Game;

/// <summary>
/// Files that were requested together. The batch is finished when all of them are downloaded, even if some came with
/// another batch.
/// </summary>
internal sealed class DownloadBatch(long id, List<VersionFile.FileInfoStruct> files)
{
    /// <summary>The checksums of the files that aren't finished, by file name.</summary>
    private readonly Dictionary<string, string> mUnfinishedChecksums =
        files.DistinctBy(file => file.name).ToDictionary(file => file.name, file => file.md5);

    public long Id => id;
    public int FileCount { get; } = files.Count;
    public int FinishedCount => FileCount - mUnfinishedChecksums.Count;
    /// <summary>Bytes.</summary>
    public long TotalSize { get; } = files.Sum(file => file.size);

    /// <summary>
    /// Marks a downloaded file as finished. A file with another checksum is ignored: it belongs to another version.
    /// </summary>
    /// <returns>True if it was the last file of the batch.</returns>
    public bool MarkFileAndCheckIfFinished(VersionFile.FileInfoStruct file)
    {
        string? expectedChecksum = mUnfinishedChecksums.GetValueOrDefault(file.name);
        if (!GlobalContext.verMgr.CheckMD5(expectedChecksum, file.md5))
            return false;
        mUnfinishedChecksums.Remove(file.name);
        return mUnfinishedChecksums.Count == 0;
    }
}

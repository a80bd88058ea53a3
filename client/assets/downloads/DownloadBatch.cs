namespace Kestrun.Game;

/// <summary>
/// Files that were asked for together. The batch ends when the last of them is in use, whoever fetched it.
/// </summary>
internal sealed class DownloadBatch(long id, List<VersionFile.FileInfoStruct> files)
{
    /// <summary>Their checksums by their names.</summary>
    private readonly Dictionary<string, string> mLeft =
        files.DistinctBy(file => file.name).ToDictionary(file => file.name, file => file.md5);

    public long Id => id;
    public int Count { get; } = files.Count;
    public int Done => Count - mLeft.Count;
    public long Size { get; } = files.Sum(file => file.size);

    /// <param name="file">It may have come for an older version, which wanted another content.</param>
    /// <returns>Whether this was the last one.</returns>
    public bool Finish(VersionFile.FileInfoStruct file) =>
        GlobalContext.verMgr.CheckMD5(mLeft.GetValueOrDefault(file.name), file.md5) && mLeft.Remove(file.name) && mLeft.Count == 0;
}

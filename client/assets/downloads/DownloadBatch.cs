namespace Kestrun.Game;

/// <summary>
/// Files that were asked for together. The batch ends when the last of them is in use, whoever fetched it.
/// </summary>
internal sealed class DownloadBatch(long id, List<VersionFile.FileInfoStruct> files)
{
    private readonly HashSet<string> mLeft = [.. files.Select(file => file.name)];

    public long Id => id;
    public int Count { get; } = files.Count;
    public int Done => Count - mLeft.Count;
    public long Size { get; } = files.Sum(file => file.size);

    /// <returns>Whether this was the last one.</returns>
    public bool Finish(string name) => mLeft.Remove(name) && mLeft.Count == 0;
}

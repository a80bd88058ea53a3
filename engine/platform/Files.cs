namespace Engine;

/// <summary>
/// Writes files that others rely on. A file is written beside its place and moves there in one step: whatever happens
/// meanwhile, the place holds the old content or the new one, never a part.
/// </summary>
public static class Files
{
    private const string UNFINISHED = ".part";
    private static readonly TimeSpan mLongestWrite = TimeSpan.FromHours(1);

    public static void Replace(string file, byte[] content) => Replace(file, stream => stream.Write(content));

    /// <summary>As UTF-8.</summary>
    public static void Replace(string file, string text) => Replace(file, System.Text.Encoding.UTF8.GetBytes(text));

    public static void Replace(string file, Action<FileStream> write) => ReplaceAsync(file, stream =>
    {
        write(stream);
        return Task.CompletedTask;
    }).GetAwaiter().GetResult();

    /// <param name="write">What it throws leaves the place as it was.</param>
    /// <param name="isLasting">
    /// Also when the power goes in this moment. That takes longer than writing a small file, so what can be had again
    /// does without.
    /// </param>
    public static async Task ReplaceAsync(string file, Func<FileStream, Task> write, bool isLasting = true)
    {
        if (Path.GetDirectoryName(Path.GetFullPath(file)) is { } folder)
            Directory.CreateDirectory(folder);
        // A name of its own: two who write the same file must not write into each other.
        string unfinished = $"{file}.{Guid.NewGuid():N}{UNFINISHED}";
        try
        {
            using (FileStream stream = File.Create(unfinished))
            {
                await write(stream);
                // Otherwise the move can reach the disk before the content does.
                stream.Flush(flushToDisk: isLasting);
            }
            File.Move(unfinished, file, overwrite: true);
        }
        catch
        {
            File.Delete(unfinished);
            throw;
        }
    }

    /// <summary>Deletes what processes left in a folder, or below, that were killed while they wrote.</summary>
    public static void DeleteUnfinished(string folder)
    {
        foreach (string file in Directory.EnumerateFiles(folder, "*" + UNFINISHED, SearchOption.AllDirectories))
            if (DateTime.UtcNow - File.GetLastWriteTimeUtc(file) > mLongestWrite)
                File.Delete(file);
    }
}

namespace Engine;

/// <summary>
/// Writes files that others rely on. A file is written beside its place and moves there in one step: whatever happens
/// meanwhile, the place holds the old content or the new one, never a part.
/// </summary>
/// <remarks>
/// On Windows a file that another program has open, such as a virus scanner, can't be replaced or deleted, and often not be
/// read. That mostly passes in a moment.
/// </remarks>
public static class Files
{
    private const string UNFINISHED = ".part";
    /// <summary>Of a file that is in use.</summary>
    private const int MOST_TRIES = 50;

    // What the systems say of such a file.
    private const int HELD_ON_LINUX = 11;
    private const int SHARED_ON_WINDOWS = 32;
    private const int HELD_ON_WINDOWS = 33;

    private static readonly TimeSpan mLongestWrite = TimeSpan.FromHours(1);
    private static readonly TimeSpan mPause = TimeSpan.FromMilliseconds(20);

    /// <summary>Moves a file, also over another one. Tests let it refuse what Windows refuses.</summary>
    public static Action<string, string> Rename { get; set; } = MoveOver;

    /// <summary>
    /// Whether the system speaks of missing rights where a file is only open, as Windows does. Elsewhere who has no rights gets
    /// none by waiting. Tests say it, too.
    /// </summary>
    public static bool IsOpenLikeForbidden { get; set; } = OperatingSystem.IsWindows();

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
        string unfinished = NameBeside(file);
        try
        {
            using (FileStream stream = File.Create(unfinished))
            {
                await write(stream);
                // Otherwise the move can reach the disk before the content does.
                stream.Flush(flushToDisk: isLasting);
            }
            Move(unfinished, file);
        }
        catch
        {
            TryDelete(unfinished);
            throw;
        }
    }

    /// <summary>Puts a whole file in another one's place, in one step.</summary>
    public static void Move(string file, string place) => Insist(() => Rename(file, place));

    /// <summary>
    /// The same for what can be had again, such as downloads: the old file may be open for long. It moves aside, and whoever
    /// reads it goes on with the old content. For this moment the place is empty.
    /// </summary>
    public static void MoveOverOpen(string file, string place) => Insist(() =>
    {
        try
        {
            Rename(file, place);
        }
        catch (Exception e) when (IsInUse(e) && File.Exists(place))
        {
            // A later start clears it away.
            string aside = NameBeside(place);
            Rename(place, aside);
            try
            {
                Rename(file, place);
            }
            catch
            {
                Rename(aside, place);
                throw;
            }
        }
    });

    /// <summary>Does something with a file, again and again for a moment while that is in use.</summary>
    public static void Insist(Action action) => Insist(() =>
    {
        action();
        return true;
    });

    public static T Insist<T>(Func<T> action)
    {
        for (int tries = 1; ; tries++)
        {
            try
            {
                return action();
            }
            catch (Exception e) when (IsInUse(e) && tries < MOST_TRIES)
            {
                Thread.Sleep(mPause);
            }
        }
    }

    /// <summary>For what only takes up room.</summary>
    /// <returns>False when it is still there.</returns>
    public static bool TryDelete(string file) => TryDelete(new FileInfo(file));

    private static bool TryDelete(FileSystemInfo entry)
    {
        try
        {
            if (entry is DirectoryInfo folder)
                folder.Delete(recursive: true);
            else
                entry.Delete();
            return true;
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            return false;
        }
    }

    /// <summary>
    /// Makes a folder into which no other user of the machine can look; one that is there is closed to them. On Windows a player's
    /// own folders are so by themselves.
    /// </summary>
    public static void CreatePrivate(string folder)
    {
        Directory.CreateDirectory(folder);
        if (OperatingSystem.IsWindows())
            return;
        try
        {
            // One that all users write into, such as the system's for temporary files, stays theirs.
            if (!File.GetUnixFileMode(folder).HasFlag(UnixFileMode.StickyBit))
                File.SetUnixFileMode(folder, UnixFileMode.UserRead | UnixFileMode.UserWrite | UnixFileMode.UserExecute);
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            // Somebody else shares his with this player, or the disk knows no rights.
        }
    }

    /// <summary>Deletes what processes left in a folder, or below, that were killed while they wrote.</summary>
    public static void DeleteUnfinished(string folder)
    {
        List<FileSystemInfo> unfinished =
            [.. new DirectoryInfo(folder).EnumerateFileSystemInfos("*" + UNFINISHED, SearchOption.AllDirectories)];
        foreach (FileSystemInfo entry in unfinished)
            if (DateTime.UtcNow - entry.LastWriteTimeUtc > mLongestWrite)
                TryDelete(entry);
    }

    /// <summary>
    /// For a file or folder that isn't finished, one of its own: two who write the same must not write into each other.
    /// </summary>
    public static string NameBeside(string place) => $"{place}.{Guid.NewGuid():N}{UNFINISHED}";

    private static void MoveOver(string file, string place) => File.Move(file, place, overwrite: true);

    private static bool IsInUse(Exception e) => e is UnauthorizedAccessException && IsOpenLikeForbidden ||
        e is IOException && (e.HResult & ushort.MaxValue) is HELD_ON_LINUX or SHARED_ON_WINDOWS or HELD_ON_WINDOWS;
}

namespace Engine;

/// <summary>
/// Writes files safely. The new content is written to a temporary file next to the target and moved there in one step.
/// So even after a crash the target has either the old or the new content, never a part of it.
/// </summary>
/// <remarks>
/// On Windows a file can't be replaced or deleted, and often not read, while another program such as a virus scanner
/// has it open. This usually lasts only a moment, so these methods try again.
/// </remarks>
public static class Files
{
    private const string UNFINISHED_EXTENSION = ".part";
    /// <summary>The number of attempts for a file that is in use.</summary>
    private const int MAX_TRIES = 50;

    // The systems' error codes for a file that is in use.
    private const int LINUX_LOCKED = 11;
    private const int WINDOWS_SHARING_VIOLATION = 32;
    private const int WINDOWS_LOCK_VIOLATION = 33;

    private static readonly TimeSpan mMaxWriteTime = TimeSpan.FromHours(1);
    private static readonly TimeSpan mRetryDelay = TimeSpan.FromMilliseconds(20);

    /// <summary>
    /// Moves a file and overwrites the target. Tests replace this method to simulate the errors of Windows.
    /// </summary>
    public static Action<string, string> MoveFile { get; set; } = MoveAndOverwrite;

    /// <summary>
    /// True if an error about missing permissions can also mean that another program has the file open, as on Windows.
    /// The methods then try again. On other systems waiting wouldn't help. Tests can change this value.
    /// </summary>
    public static bool IsAccessDeniedWhenInUse { get; set; } = OperatingSystem.IsWindows();

    public static void Replace(string file, byte[] content) => Replace(file, stream => stream.Write(content));

    /// <summary>Replaces the content of a file by a text in UTF-8.</summary>
    public static void Replace(string file, string text) => Replace(file, System.Text.Encoding.UTF8.GetBytes(text));

    /// <summary>
    /// Replaces the content of a file. If the method that writes it throws an exception, the file keeps its old
    /// content.
    /// </summary>
    public static void Replace(string file, Action<FileStream> write) => ReplaceAsync(file, stream =>
    {
        write(stream);
        return Task.CompletedTask;
    }).GetAwaiter().GetResult();

    /// <summary>Replaces the content of a file, and creates its folder if necessary.</summary>
    /// <param name="write">Writes the new content. If it throws an exception, the file keeps its old content.</param>
    /// <param name="isLasting">True to make sure that the file survives a power failure directly after this call. This
    /// is slow, so use false for data that can be downloaded or created again.</param>
    public static async Task ReplaceAsync(string file, Func<FileStream, Task> write, bool isLasting = true)
    {
        if (Path.GetDirectoryName(Path.GetFullPath(file)) is { } folder)
            Directory.CreateDirectory(folder);
        string unfinished = GetUnfinishedName(file);
        try
        {
            using (FileStream stream = File.Create(unfinished))
            {
                await write(stream);
                // Otherwise the system could write the move to the disk before the content.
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

    /// <summary>Moves a complete file to another name in one step, and overwrites the file there.</summary>
    public static void Move(string file, string target) => RetryWhileInUse(() => MoveFile(file, target));

    /// <summary>
    /// Replaces a file even if a program has it open for a long time. The old file gets another name first, so that
    /// this program can continue to read it. For a moment there is no file with the target's name, so only use this for
    /// data that can be downloaded or created again.
    /// </summary>
    public static void ReplaceOpenFile(string file, string target) => RetryWhileInUse(() =>
    {
        try
        {
            MoveFile(file, target);
        }
        catch (Exception e) when (IsInUse(e) && File.Exists(target))
        {
            // The next start of the game deletes the renamed file.
            string oldFile = GetUnfinishedName(target);
            MoveFile(target, oldFile);
            try
            {
                MoveFile(file, target);
            }
            catch
            {
                MoveFile(oldFile, target);
                throw;
            }
        }
    });

    /// <summary>
    /// Runs an action that uses a file. While another program has the file open, the action is tried again, for about a
    /// second.
    /// </summary>
    public static void RetryWhileInUse(Action action) => RetryWhileInUse(() =>
    {
        action();
        return true;
    });

    public static T RetryWhileInUse<T>(Func<T> action)
    {
        int tries = 1;
        while (true)
        {
            try
            {
                return action();
            }
            catch (Exception e) when (IsInUse(e) && tries < MAX_TRIES)
            {
                Thread.Sleep(mRetryDelay);
                tries++;
            }
        }
    }

    /// <summary>Tries to delete a file that isn't needed any more.</summary>
    /// <returns>False if the file couldn't be deleted.</returns>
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
    /// Creates a folder that other users of this machine can't open. If the folder exists already, their access is
    /// removed. On Windows the folders of a user are private by default.
    /// </summary>
    public static void CreatePrivateFolder(string folder)
    {
        Directory.CreateDirectory(folder);
        if (OperatingSystem.IsWindows())
            return;
        try
        {
            // Don't change folders that all users share, such as the system's temporary folder.
            if (!File.GetUnixFileMode(folder).HasFlag(UnixFileMode.StickyBit))
                File.SetUnixFileMode(folder, UnixFileMode.UserRead | UnixFileMode.UserWrite | UnixFileMode.UserExecute);
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            // The permissions can't be changed, because the folder belongs to another user or its disk doesn't support
            // them. Use the folder as it is.
        }
    }

    /// <summary>
    /// Deletes unfinished files in a folder and its subfolders. They remain if a process is killed while it writes.
    /// Files that changed in the last hour are kept, because they may still be being written.
    /// </summary>
    public static void DeleteUnfinished(string folder)
    {
        List<FileSystemInfo> unfinished =
            [.. new DirectoryInfo(folder).EnumerateFileSystemInfos("*" + UNFINISHED_EXTENSION, SearchOption.AllDirectories)];
        foreach (FileSystemInfo entry in unfinished)
            if (DateTime.UtcNow - entry.LastWriteTimeUtc > mMaxWriteTime)
                TryDelete(entry);
    }

    /// <summary>
    /// Returns a unique name for an unfinished file or folder next to its target, so that two processes can't write to
    /// the same one.
    /// </summary>
    public static string GetUnfinishedName(string target) => $"{target}.{Guid.NewGuid():N}{UNFINISHED_EXTENSION}";

    private static void MoveAndOverwrite(string file, string target) => File.Move(file, target, overwrite: true);

    /// <summary>True if replacing or deleting a file may have failed because another program has the file open.</summary>
    private static bool IsInUse(Exception e) => e is UnauthorizedAccessException ? IsAccessDeniedWhenInUse : IsLocked(e);

    /// <summary>
    /// True if reading a file has failed because another program has the file open. False if the game has no permission
    /// to read it, because waiting wouldn't help then.
    /// </summary>
    public static bool IsLocked(Exception e)
    {
        // The lower half of the result contains the system's error code.
        int errorCode = e.HResult & ushort.MaxValue;
        return e is IOException && errorCode is LINUX_LOCKED or WINDOWS_SHARING_VIOLATION or WINDOWS_LOCK_VIOLATION;
    }
}

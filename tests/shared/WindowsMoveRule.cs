namespace Engine.Tests;

/// <summary>
/// Makes the engine's file moves fail as on Windows: until this object is disposed, no file can replace one that this process has open.
/// </summary>
internal sealed class WindowsMoveRule : IDisposable
{
    private readonly Action<string, string> mPreviousMoveFile = Files.MoveFile;
    private readonly bool mPreviousIsAccessDenied = Files.IsAccessDeniedWhenInUse;

    public WindowsMoveRule()
    {
        Files.IsAccessDeniedWhenInUse = true;
        Files.MoveFile = (source, target) =>
        {
            if (IsOpen(target))
            {
                RefusedMoves++;
                throw new UnauthorizedAccessException($"Access to the path '{target}' is denied.");
            }
            mPreviousMoveFile(source, target);
        };
    }

    /// <summary>How many moves have failed because the target was open.</summary>
    public int RefusedMoves { get; private set; }

    public void Dispose()
    {
        Files.MoveFile = mPreviousMoveFile;
        Files.IsAccessDeniedWhenInUse = mPreviousIsAccessDenied;
    }

    /// <summary>Looks for the file among the links to this process's open files, which only Linux has.</summary>
    private static bool IsOpen(string path)
    {
        if (!OperatingSystem.IsLinux())
            return false;
        string fullPath = Path.GetFullPath(path);
        return Array.Exists(Directory.GetFiles("/proc/self/fd"), openFile => new FileInfo(openFile).LinkTarget == fullPath);
    }
}

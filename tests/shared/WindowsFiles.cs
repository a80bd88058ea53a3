/*
 * Swaps the static members of Files for a move that throws when its target is open, and puts the
 * former ones back on Dispose, so nested uses must end in reverse order.
 */
namespace Engine.Tests;

/// <summary>As long as it is there, no file moves over one that this process has open: Windows refuses that.</summary>
internal sealed class WindowsFiles : IDisposable
{
    private readonly Action<string, string> mUsual = Files.MoveFile;
    private readonly bool mIsUsual = Files.IsAccessDeniedWhenInUse;

    public WindowsFiles()
    {
        Files.IsAccessDeniedWhenInUse = true;
        Files.MoveFile = (file, place) =>
        {
            if (IsOpen(place))
            {
                Refused++;
                throw new UnauthorizedAccessException($"Access to the path '{place}' is denied.");
            }
            mUsual(file, place);
        };
    }

    public int Refused { get; private set; }

    public void Dispose()
    {
        Files.MoveFile = mUsual;
        Files.IsAccessDeniedWhenInUse = mIsUsual;
    }

    /// <summary>
    /// Entries of /proc/self/fd link to the open files; off Linux this is false and moves go
    /// straight to mUsual.
    /// </summary>
    private static bool IsOpen(string path) => OperatingSystem.IsLinux() && Array.Exists(
        Directory.GetFiles("/proc/self/fd"), open => new FileInfo(open).LinkTarget == Path.GetFullPath(path));
}

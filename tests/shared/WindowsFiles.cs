namespace Engine.Tests;

/// <summary>As long as it is there, no file moves over one that this process has open: Windows refuses that.</summary>
internal sealed class WindowsFiles : IDisposable
{
    private readonly Action<string, string> mUsual = Files.Rename;
    private readonly bool mIsUsual = Files.IsOpenLikeForbidden;

    public WindowsFiles()
    {
        Files.IsOpenLikeForbidden = true;
        Files.Rename = (file, place) =>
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
        Files.Rename = mUsual;
        Files.IsOpenLikeForbidden = mIsUsual;
    }

    private static bool IsOpen(string path) => OperatingSystem.IsLinux() && Array.Exists(
        Directory.GetFiles("/proc/self/fd"), open => new FileInfo(open).LinkTarget == Path.GetFullPath(path));
}

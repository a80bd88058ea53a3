using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// Checks whether a window can open. The window library would end the process if there is no display.
/// </summary>
public static partial class X11Display
{
    private static readonly (string Library, string Package)[] mRequiredLibraries = [("libX11.so.6", "libx11-6"), ("libGL.so.1", "libgl1")];

    /// <summary>The Debian packages that are missing on this machine and needed to open a window.</summary>
    public static IEnumerable<string> MissingPackages => OperatingSystem.IsLinux()
        ? mRequiredLibraries.Where(needed => !NativeLibrary.TryLoad(needed.Library, out _)).Select(needed => needed.Package)
        : [];

    /// <summary>
    /// Returns the reason why no window can open. Returns null if there is none, and on systems without X11.
    /// </summary>
    internal static string? FindFault()
    {
        if (!OperatingSystem.IsLinux())
            return null;
        string missing = string.Join(' ', MissingPackages);
        if (missing != "")
            return $"these packages must be installed (names on Debian and Ubuntu): {missing}";
        nint display = XOpenDisplay(null);
        if (display == 0)
            return $"there is no display \"{Environment.GetEnvironmentVariable("DISPLAY")}\"";
        try
        {
            return glXQueryExtension(display, out _, out _) ? null : "the display doesn't support OpenGL";
        }
        finally
        {
            XCloseDisplay(display);
        }
    }

    [LibraryImport("libX11.so.6", StringMarshalling = StringMarshalling.Utf8)]
    private static partial nint XOpenDisplay(string? name);

    [LibraryImport("libX11.so.6")]
    private static partial int XCloseDisplay(nint display);

    [LibraryImport("libGL.so.1")]
    [return: MarshalAs(UnmanagedType.Bool)]
    private static partial bool glXQueryExtension(nint display, out int errorBase, out int eventBase);
}

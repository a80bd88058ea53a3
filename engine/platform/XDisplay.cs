using System.Runtime.InteropServices;

namespace Engine;

/// <summary>Looks for the display ahead of the native window, which would end the process where it finds none.</summary>
public static partial class XDisplay
{
    private static readonly (string Library, string Package)[] mNeeded = [("libX11.so.6", "libx11-6"), ("libGL.so.1", "libgl1")];

    /// <summary>The Debian packages without which no window opens here.</summary>
    public static IEnumerable<string> MissingPackages => OperatingSystem.IsLinux()
        ? mNeeded.Where(needed => !NativeLibrary.TryLoad(needed.Library, out _)).Select(needed => needed.Package)
        : [];

    /// <summary>What a window would lack; null when there is all of it, and on systems without X.</summary>
    internal static string? FindFault()
    {
        if (!OperatingSystem.IsLinux())
            return null;
        if (string.Join(' ', MissingPackages) is { Length: > 0 } missing)
            return $"these Debian packages, or their like, aren't installed: {missing}";
        nint display = XOpenDisplay(null);
        if (display == 0)
            return $"there is no display \"{Environment.GetEnvironmentVariable("DISPLAY")}\"";
        try
        {
            return glXQueryExtension(display, out _, out _) ? null : "the display has no OpenGL";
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

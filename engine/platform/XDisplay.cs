using System.Runtime.InteropServices;

namespace Engine;

/// <summary>Looks for the display ahead of the native window, which would end the process where it finds none.</summary>
internal static partial class XDisplay
{
    private static readonly (string Library, string Package)[] mNeeded = [("libX11.so.6", "libx11-6"), ("libGL.so.1", "libgl1")];

    /// <summary>What a window would lack; null when there is all of it, and on systems without X.</summary>
    public static string? FindFault()
    {
        if (!OperatingSystem.IsLinux())
            return null;
        foreach ((string library, string package) in mNeeded)
            if (!NativeLibrary.TryLoad(library, out _))
                return $"{library} isn't installed (the Debian package is {package})";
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

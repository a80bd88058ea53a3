using System.Runtime.InteropServices;

namespace Engine.Tests.Platform;

/// <summary>Another program that presses mouse buttons in the window that has the focus.</summary>
internal sealed partial class XMouse : IDisposable
{
    private const int PRESS = 4, RELEASE = 5;

    private readonly nint mDisplay = XOpenDisplay(0);
    private readonly nint mWindow;

    public XMouse() => _ = XGetInputFocus(mDisplay, out mWindow, out _);

    /// <summary>Returns when the event has reached the window's program.</summary>
    public void Button(int button, bool down, int x, int y)
    {
        // Of C's largest event; these are its fields for buttons.
        int[] e = new int[48];
        e[0] = down ? PRESS : RELEASE;
        e[8] = (int)mWindow;
        (e[16], e[17], e[21]) = (x, y, button);
        _ = XSendEvent(mDisplay, mWindow, 0, 0, e);
        _ = XSync(mDisplay, 0);
    }

    public void Dispose() => _ = XCloseDisplay(mDisplay);

    [LibraryImport("libX11.so.6")]
    private static partial nint XOpenDisplay(nint name);

    [LibraryImport("libX11.so.6")]
    private static partial int XGetInputFocus(nint display, out nint window, out int revertTo);

    [LibraryImport("libX11.so.6")]
    private static partial int XSendEvent(nint display, nint window, int propagate, nint mask, int[] e);

    [LibraryImport("libX11.so.6")]
    private static partial int XSync(nint display, int discard);

    [LibraryImport("libX11.so.6")]
    private static partial int XCloseDisplay(nint display);
}

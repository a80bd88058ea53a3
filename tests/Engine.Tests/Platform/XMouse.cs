using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Engine.Tests.Platform;

/// <summary>Another program that uses mouse and keys in a window, found by its title, or stands in for the window manager.</summary>
internal sealed unsafe partial class XMouse : IDisposable
{
    private const int KEY_PRESS = 2, KEY_RELEASE = 3, PRESS = 4, RELEASE = 5;
    private const int SHOWN = 1, MINIMISED = 3;

    private readonly nint mDisplay = XOpenDisplay(0);
    private readonly nint mWindow;

    public XMouse(string title)
    {
        // Other tests' windows may close while this looks at them, which would end the process.
        nint handler = XSetErrorHandler((nint)(delegate* unmanaged[Cdecl]<nint, nint, int>)&Ignore);
        mWindow = Find(XDefaultRootWindow(mDisplay), title);
        _ = XSetErrorHandler(handler);
        if (mWindow == 0)
            throw new InvalidOperationException($"There is no window \"{title}\".");
    }

    /// <summary>Returns when the event has reached the window's program.</summary>
    public void Button(int button, bool down, int x, int y) => Send(down ? PRESS : RELEASE, button, x, y);

    /// <summary>By the letter or name that X has for it; one that is held writes again with each call.</summary>
    public void Key(string name, bool down) =>
        Send(down ? KEY_PRESS : KEY_RELEASE, XKeysymToKeycode(mDisplay, XStringToKeysym(name)), 0, 0);

    /// <summary>Windows that open meanwhile find this letter on a key. Then it has its own again: somebody may write with it.</summary>
    public static void Label(byte place, string name, Action open)
    {
        nint display = XOpenDisplay(0), sign = XStringToKeysym(name);
        nint* own = XGetKeyboardMapping(display, place, 1, out int count);
        try
        {
            Change(1, &sign);
            open();
        }
        finally
        {
            Change(count, own);
            _ = XFree(own);
            _ = XCloseDisplay(display);
        }

        void Change(int signs, nint* all)
        {
            _ = XChangeKeyboardMapping(display, place, signs, all, 1);
            _ = XSync(display, 0);
        }
    }

    private void Send(int type, int code, int x, int y)
    {
        // Of C's largest event; these are its fields for buttons.
        int* e = stackalloc int[48];
        new Span<int>(e, 48).Clear();
        e[0] = type;
        e[8] = (int)mWindow;
        (e[16], e[17], e[21]) = (x, y, code);
        _ = XSendEvent(mDisplay, mWindow, 0, 0, e);
        _ = XSync(mDisplay, 0);
    }

    /// <summary>Says where the window is, as window managers do.</summary>
    public void Minimise(bool isMinimised)
    {
        nint state = XInternAtom(mDisplay, "WM_STATE", 0);
        nint* values = stackalloc nint[] { isMinimised ? MINIMISED : SHOWN, 0 };
        _ = XChangeProperty(mDisplay, mWindow, state, state, 32, 0, values, 2);
        _ = XSync(mDisplay, 0);
    }

    public void Dispose() => _ = XCloseDisplay(mDisplay);

    /// <summary>Window managers put windows into frames of their own.</summary>
    private nint Find(nint window, string title)
    {
        if (XFetchName(mDisplay, window, out nint name) != 0 && Marshal.PtrToStringUTF8(name) == title)
            return window;
        _ = XQueryTree(mDisplay, window, out _, out _, out nint* children, out uint count);
        for (uint i = 0; i < count; i++)
            if (Find(children[i], title) is not 0 and nint found)
                return found;
        return 0;
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static int Ignore(nint display, nint error) => 0;

    [LibraryImport("libX11.so.6")]
    private static partial nint XSetErrorHandler(nint handler);

    [LibraryImport("libX11.so.6")]
    private static partial nint XOpenDisplay(nint name);

    [LibraryImport("libX11.so.6")]
    private static partial nint XDefaultRootWindow(nint display);

    [LibraryImport("libX11.so.6")]
    private static partial int XFetchName(nint display, nint window, out nint name);

    [LibraryImport("libX11.so.6")]
    private static partial int XQueryTree(
        nint display, nint window, out nint root, out nint parent, out nint* children, out uint count);

    [LibraryImport("libX11.so.6")]
    private static partial int XSendEvent(nint display, nint window, int propagate, nint mask, int* e);

    [LibraryImport("libX11.so.6", StringMarshalling = StringMarshalling.Utf8)]
    private static partial nint XInternAtom(nint display, string name, int onlyIfExists);

    [LibraryImport("libX11.so.6")]
    private static partial int XChangeProperty(
        nint display, nint window, nint property, nint type, int format, int mode, nint* data, int count);

    [LibraryImport("libX11.so.6", StringMarshalling = StringMarshalling.Utf8)]
    private static partial nint XStringToKeysym(string name);

    [LibraryImport("libX11.so.6")]
    private static partial byte XKeysymToKeycode(nint display, nint sign);

    [LibraryImport("libX11.so.6")]
    private static partial nint* XGetKeyboardMapping(nint display, byte first, int count, out int signsOfKey);

    [LibraryImport("libX11.so.6")]
    private static partial int XFree(nint* data);

    [LibraryImport("libX11.so.6")]
    private static partial int XChangeKeyboardMapping(nint display, int first, int signsOfKey, nint* signs, int count);

    [LibraryImport("libX11.so.6")]
    private static partial int XSync(nint display, int discard);

    [LibraryImport("libX11.so.6")]
    private static partial int XCloseDisplay(nint display);
}

using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Engine.Tests.Platform;

/// <summary>
/// Acts on a window of the game from outside, as other X11 programs do: it sends events of mouse and keyboard, or
/// minimises the window as a window manager would.
/// </summary>
internal sealed unsafe partial class OtherX11Program : IDisposable
{
    private const int KEY_PRESS = 2, KEY_RELEASE = 3, BUTTON_PRESS = 4, BUTTON_RELEASE = 5;
    private const int STATE_NORMAL = 1, STATE_MINIMISED = 3;

    private readonly nint mDisplay = XOpenDisplay(0);
    private readonly nint mWindow;

    /// <param name="title">The title of the window.</param>
    public OtherX11Program(string title)
    {
        // By default X11 ends the process after an error. Errors can happen here because windows of other tests may close
        // during the search.
        nint oldHandler = XSetErrorHandler((nint)(delegate* unmanaged[Cdecl]<nint, nint, int>)&IgnoreError);
        mWindow = FindWindow(XDefaultRootWindow(mDisplay), title);
        _ = XSetErrorHandler(oldHandler);
        if (mWindow == 0)
            throw new InvalidOperationException($"There is no window \"{title}\".");
    }

    /// <summary>Presses or releases a mouse button. Returns when the event is in the queue of the game.</summary>
    public void SendButton(int button, bool down, int x, int y) => SendEvent(down ? BUTTON_PRESS : BUTTON_RELEASE, button, x, y);

    /// <summary>
    /// Presses or releases a key. If a held key is pressed again, this counts as a repetition, which types its letter
    /// again.
    /// </summary>
    /// <param name="name">The letter or name that X11 has for the key.</param>
    public void SendKey(string name, bool down)
    {
        byte keyCode = XKeysymToKeycode(mDisplay, XStringToKeysym(name));
        SendEvent(down ? KEY_PRESS : KEY_RELEASE, keyCode, x: 0, y: 0);
    }

    /// <summary>
    /// Changes the letter of a key while an action runs. Windows that the action opens find this letter. Afterwards the
    /// key has its own letter again, because a person may be using the keyboard.
    /// </summary>
    public static void RunWithKeyLabel(byte keyCode, string name, Action action)
    {
        nint display = XOpenDisplay(0);
        nint letter = XStringToKeysym(name);
        nint* ownLetters = XGetKeyboardMapping(display, keyCode, 1, out int ownCount);
        try
        {
            SetLetters(1, &letter);
            action();
        }
        finally
        {
            SetLetters(ownCount, ownLetters);
            _ = XFree(ownLetters);
            _ = XCloseDisplay(display);
        }

        void SetLetters(int count, nint* letters)
        {
            _ = XChangeKeyboardMapping(display, keyCode, count, letters, 1);
            _ = XSync(display, 0);
        }
    }

    /// <summary>Reports to the window that it was minimised or restored, as window managers do.</summary>
    public void SetMinimised(bool isMinimised)
    {
        nint property = XInternAtom(mDisplay, "WM_STATE", 0);
        nint* values = stackalloc nint[] { isMinimised ? STATE_MINIMISED : STATE_NORMAL, 0 };
        _ = XChangeProperty(mDisplay, mWindow, property, property, 32, 0, values, 2);
        _ = XSync(mDisplay, 0);
    }

    public void Dispose() => _ = XCloseDisplay(mDisplay);

    private void SendEvent(int type, int code, int x, int y)
    {
        // The C structure of an event for a button or key, as 4-byte numbers.
        const int EVENT_LENGTH = 48, TYPE = 0, WINDOW = 8, X = 16, Y = 17, CODE = 21;
        int* message = stackalloc int[EVENT_LENGTH];
        new Span<int>(message, EVENT_LENGTH).Clear();
        message[TYPE] = type;
        message[WINDOW] = (int)mWindow;
        message[X] = x;
        message[Y] = y;
        message[CODE] = code;
        _ = XSendEvent(mDisplay, mWindow, 0, 0, message);
        _ = XSync(mDisplay, 0);
    }

    /// <summary>
    /// Finds a window by its title, in a window and all windows inside it. The search is necessary because window
    /// managers put each window into a frame.
    /// </summary>
    /// <returns>The ID of the window; 0 if there is none.</returns>
    private nint FindWindow(nint parent, string title)
    {
        bool hasName = XFetchName(mDisplay, parent, out nint name) != 0;
        if (hasName && Marshal.PtrToStringUTF8(name) == title)
            return parent;
        _ = XQueryTree(mDisplay, parent, out _, out _, out nint* children, out uint count);
        for (uint i = 0; i < count; i++)
        {
            nint found = FindWindow(children[i], title);
            if (found != 0)
                return found;
        }
        return 0;
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static int IgnoreError(nint display, nint error) => 0;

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
    private static partial int XSendEvent(nint display, nint window, int propagate, nint mask, int* message);

    [LibraryImport("libX11.so.6", StringMarshalling = StringMarshalling.Utf8)]
    private static partial nint XInternAtom(nint display, string name, int onlyIfExists);

    [LibraryImport("libX11.so.6")]
    private static partial int XChangeProperty(
        nint display, nint window, nint property, nint type, int format, int mode, nint* data, int count);

    [LibraryImport("libX11.so.6", StringMarshalling = StringMarshalling.Utf8)]
    private static partial nint XStringToKeysym(string name);

    [LibraryImport("libX11.so.6")]
    private static partial byte XKeysymToKeycode(nint display, nint letter);

    [LibraryImport("libX11.so.6")]
    private static partial nint* XGetKeyboardMapping(nint display, byte firstKeyCode, int keyCount, out int lettersPerKey);

    [LibraryImport("libX11.so.6")]
    private static partial int XFree(nint* data);

    [LibraryImport("libX11.so.6")]
    private static partial int XChangeKeyboardMapping(
        nint display, int firstKeyCode, int lettersPerKey, nint* letters, int keyCount);

    [LibraryImport("libX11.so.6")]
    private static partial int XSync(nint display, int discard);

    [LibraryImport("libX11.so.6")]
    private static partial int XCloseDisplay(nint display);
}

using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// Asks the window manager of X11 to begin or end full screen, or to mark the game in the task bar. It sends the
/// standard messages that all window managers understand.
/// </summary>
internal static unsafe partial class X11WindowManager
{
    private const int CLIENT_MESSAGE = 33, FORMAT = 32;
    /// <summary>The event mask that sends a message to the window manager.</summary>
    private const nint MANAGER_EVENTS = 1 << 19 | 1 << 20;
    private const nint FROM_PROGRAM = 1;
    private const string FULL_SCREEN = "_NET_WM_STATE_FULLSCREEN", ATTENTION = "_NET_WM_STATE_DEMANDS_ATTENTION";
    /// <summary>
    /// The largest number of entries to read from a list of the window manager, such as the states of a window. Real
    /// lists are much shorter.
    /// </summary>
    private const int MAX_ATOMS = 1024;

    /// <summary>The game's window; 0 until the window's first event has arrived.</summary>
    public static nint Window { get; set; }

    public static bool SupportsFullScreen => Display != 0 && HasFullScreenState(XDefaultRootWindow(Display), "_NET_SUPPORTED");
    public static bool IsFullScreen => Window != 0 && HasFullScreenState(Window, "_NET_WM_STATE");

    private static nint Display => OperatingSystem.IsLinux() ? glXGetCurrentDisplay() : 0;

    /// <summary>
    /// Asks the window manager to begin or end full screen. Returns false if the window isn't known yet.
    /// </summary>
    public static bool TrySetFullScreen(bool fullScreen) => TrySetState(FULL_SCREEN, fullScreen);

    /// <summary>Marks the game in the task bar, or removes the mark.</summary>
    public static void MarkInTaskBar(bool isMarked) => TrySetState(ATTENTION, isMarked);

    private static bool TrySetState(string state, bool isOn)
    {
        if (Window == 0)
            return false;
        nint display = Display;
        var message = new Message
        {
            Type = CLIENT_MESSAGE,
            Window = Window,
            Kind = XInternAtom(display, "_NET_WM_STATE", onlyIfExists: 0),
            Format = FORMAT,
            Value = isOn ? 1 : 0,
            State = XInternAtom(display, state, onlyIfExists: 0),
            Source = FROM_PROGRAM,
        };
        _ = XSendEvent(display, XDefaultRootWindow(display), propagate: 0, MANAGER_EVENTS, &message);
        _ = XFlush(display);
        return true;
    }

    public static void Reset() => Window = 0;

    /// <summary>True if the state for full screen is in a list. The list is a property of the given window.</summary>
    private static bool HasFullScreenState(nint window, string list)
    {
        nint display = Display;
        nint fullScreen = XInternAtom(display, FULL_SCREEN, onlyIfExists: 0);
        nint property = XInternAtom(display, list, onlyIfExists: 0);
        nint* atoms = null;
        _ = XGetWindowProperty(display, window, property, offset: 0, MAX_ATOMS, delete: 0, type: 0,
            out _, out int format, out nint count, out _, &atoms);
        if (atoms == null)
            return false;
        bool isFound = format == FORMAT && new ReadOnlySpan<nint>(atoms, (int)count).Contains(fullScreen);
        _ = XFree(atoms);
        return isFound;
    }

    [LibraryImport("libGL.so.1")]
    private static partial nint glXGetCurrentDisplay();

    [LibraryImport("libX11.so.6")]
    private static partial nint XDefaultRootWindow(nint display);

    [LibraryImport("libX11.so.6", StringMarshalling = StringMarshalling.Utf8)]
    private static partial nint XInternAtom(nint display, string name, int onlyIfExists);

    [LibraryImport("libX11.so.6")]
    private static partial int XGetWindowProperty(nint display, nint window, nint property, nint offset, nint length,
        int delete, nint type, out nint actualType, out int format, out nint count, out nint rest, nint** values);

    [LibraryImport("libX11.so.6")]
    private static partial int XSendEvent(nint display, nint window, int propagate, nint mask, Message* message);

    [LibraryImport("libX11.so.6")]
    private static partial int XFlush(nint display);

    [LibraryImport("libX11.so.6")]
    private static partial int XFree(void* memory);

    /// <summary>A message to the window manager, in the layout and size of an X11 event on 64-bit systems.</summary>
    [StructLayout(LayoutKind.Sequential, Size = 192)]
    private struct Message
    {
        public int Type;
        private readonly nint mSerial;
        private readonly int mIsSent;
        private readonly nint mDisplay;
        public nint Window, Kind;
        public int Format;
        public nint Value, State;
        private readonly nint mSecondState;
        public nint Source;
    }
}

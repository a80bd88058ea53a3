using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// Speaks with the window manager of X about full screen and the task bar, by the agreement that all of them follow. It knows best
/// where panels and other monitors are, and the player can also ask it himself.
/// </summary>
internal static unsafe partial class XManager
{
    private const int CLIENT_MESSAGE = 33, FORMAT = 32;
    /// <summary>To whoever looks after the root's children.</summary>
    private const nint MANAGER = 1 << 19 | 1 << 20;
    private const nint FROM_PROGRAM = 1;
    private const string FULL_SCREEN = "_NET_WM_STATE_FULLSCREEN", ATTENTION = "_NET_WM_STATE_DEMANDS_ATTENTION";
    /// <summary>More states or abilities than any window or manager has.</summary>
    private const int MOST_ATOMS = 1024;

    /// <summary>The game's window, known from the first event that it gets on; 0 before.</summary>
    public static nint Window { get; set; }

    public static bool KnowsFullScreen => Display != 0 && Has(XDefaultRootWindow(Display), "_NET_SUPPORTED");
    public static bool IsFullScreen => Window != 0 && Has(Window, "_NET_WM_STATE");

    private static nint Display => OperatingSystem.IsLinux() ? glXGetCurrentDisplay() : 0;

    /// <summary>False while the window isn't known yet.</summary>
    public static bool TryAsk(bool fullScreen) => TryAsk(FULL_SCREEN, fullScreen);

    /// <summary>Marks the window in the task bar, or takes the mark away.</summary>
    public static void Mark(bool isMarked) => TryAsk(ATTENTION, isMarked);

    private static bool TryAsk(string state, bool isOn)
    {
        if (Window == 0)
            return false;
        nint display = Display;
        var message = new Message
        {
            Type = CLIENT_MESSAGE,
            Window = Window,
            Kind = XInternAtom(display, "_NET_WM_STATE", 0),
            Format = FORMAT,
            Value = isOn ? 1 : 0,
            State = XInternAtom(display, state, 0),
            Source = FROM_PROGRAM,
        };
        _ = XSendEvent(display, XDefaultRootWindow(display), 0, MANAGER, &message);
        _ = XFlush(display);
        return true;
    }

    public static void Forget() => Window = 0;

    /// <summary>Whether a window's list of atoms names full screen.</summary>
    private static bool Has(nint window, string list)
    {
        nint display = Display, wanted = XInternAtom(display, FULL_SCREEN, 0);
        nint* atoms = null;
        _ = XGetWindowProperty(display, window, XInternAtom(display, list, 0), 0, MOST_ATOMS, 0, 0,
            out _, out int format, out nint count, out _, &atoms);
        if (atoms == null)
            return false;
        bool isThere = format == FORMAT && new ReadOnlySpan<nint>(atoms, (int)count).Contains(wanted);
        _ = XFree(atoms);
        return isThere;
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

    /// <summary>As C lays it out on 64-bit systems, with the room of its largest event.</summary>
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

using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Engine;

/// <summary>Records the X11 events of mouse and keyboard before the window library takes them from the queue.</summary>
internal static unsafe partial class X11InputRecorder
{
    private const int KEY_PRESS = 2, KEY_RELEASE = 3, BUTTON_PRESS = 4, BUTTON_RELEASE = 5;
    /// <summary>
    /// The types of other events. All types from FIRST_WINDOW_EVENT to LAST_WINDOW_EVENT, and redraw requests, contain
    /// the window that receives the event.
    /// </summary>
    private const int FIRST_WINDOW_EVENT = 2, FOCUS_LOST = 10, LAST_WINDOW_EVENT = 10, REDRAW_REQUEST = 12, KEYBOARD_CHANGED = 34;
    private const int EVENT_SIZE = 192;

    /// <summary>The modifier keys by their X11 names. AltGr has two names.</summary>
    private static readonly (nint Name, Key Key)[] mModifiers =
    [
        (0xFFE1, Key.LeftShift), (0xFFE2, Key.RightShift), (0xFFE3, Key.LeftControl), (0xFFE4, Key.RightControl),
        (0xFFE9, Key.LeftAlt), (0xFFEA, Key.RightAlt), (0xFE03, Key.RightAlt),
    ];

    /// <summary>The keys that are held, by key code. X11 sends repeated press events for a held key.</summary>
    private static readonly bool[] mHeldKeys = new bool[256];
    /// <summary>The modifier key for each key code of this keyboard; <see cref="Key.None"/> for other keys.</summary>
    private static readonly Key[] mModifierKeys = new Key[256];
    private static bool mHasModifierKeys;

    /// <summary>Records all waiting events, and leaves them in the queue for the window library.</summary>
    public static void RecordEvents()
    {
        if (!OperatingSystem.IsLinux())
            return;
        nint display = glXGetCurrentDisplay();
        // X11 would copy an event here if RecordEvent removed it from the queue.
        byte* removedEvent = stackalloc byte[EVENT_SIZE];
        if (display == 0)
            return;
        if (!mHasModifierKeys)
            FindModifierKeys(display);
        XCheckIfEvent(display, removedEvent, &RecordEvent, argument: 0);
    }

    /// <summary>
    /// Reads the pointer's position, measured from the window's upper left corner, and the buttons that are held. Each
    /// button is a bit in "held". Without X11 the arguments stay unchanged.
    /// </summary>
    public static void ReadPointer(ref Vector2 position, ref int held)
    {
        // The state contains a bit for each button. Buttons have the numbers from 1.
        const int FIRST_BUTTON = 1 << 8;
        nint display = OperatingSystem.IsLinux() && X11WindowManager.Window != 0 ? glXGetCurrentDisplay() : 0;
        if (display == 0)
            return;
        if (XQueryPointer(display, X11WindowManager.Window, out _, out _, out _, out _, out int x, out int y, out int state) == 0)
            return;
        position = new(x, y);
        held = 0;
        for (int button = 1; button <= 3; button++)
            if ((state & (FIRST_BUTTON << (button - 1))) != 0)
                held |= 1 << ToButtonIndex(button);
    }

    /// <summary>
    /// Records an event. X11 calls this for each waiting event to ask whether to remove it from the queue; the result 0
    /// means no.
    /// </summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static int RecordEvent(nint display, ButtonEvent* e, nint argument)
    {
        const int KEEP_IN_QUEUE = 0;
        if (e->Type is >= FIRST_WINDOW_EVENT and <= LAST_WINDOW_EVENT or REDRAW_REQUEST)
            X11WindowManager.Window = e->Window;
        if (e->Type == KEYBOARD_CHANGED)
            mHasModifierKeys = false;
        // While the window has no focus, it isn't notified when keys are released. So forget which keys are held.
        if (e->Type == FOCUS_LOST)
            Array.Clear(mHeldKeys);
        if (e->Type is KEY_PRESS or KEY_RELEASE)
            RecordKey((byte)e->Button, isDown: e->Type == KEY_PRESS);
        if (e->Type is not (BUTTON_PRESS or BUTTON_RELEASE))
            return KEEP_IN_QUEUE;

        // X11 reports each step of the wheel as a press of another button.
        bool down = e->Type == BUTTON_PRESS;
        int button = ToButtonIndex((int)e->Button);
        if (button >= 0)
            RecordedMouseEvents.Buttons.Add((button, down, new(e->X, e->Y)));
        else if (down)
            RecordedMouseEvents.Wheel += ToWheelStep(e->Button);
        return KEEP_IN_QUEUE;
    }

    /// <summary>
    /// Finds the key codes of the modifier keys. This must be done before X11 calls <see cref="RecordEvent"/>, because
    /// that method can't call X11 itself.
    /// </summary>
    private static void FindModifierKeys(nint display)
    {
        Array.Clear(mModifierKeys);
        foreach ((nint name, Key key) in mModifiers)
            mModifierKeys[XKeysymToKeycode(display, name)] = key;
        mHasModifierKeys = true;
    }

    private static void RecordKey(byte code, bool isDown)
    {
        if (isDown && !mHeldKeys[code])
            RecordedKeyReleases.CountPress();
        else if (!isDown && mModifierKeys[code] != Key.None)
            RecordedKeyReleases.AddRelease(mModifierKeys[code]);
        mHeldKeys[code] = isDown;
    }

    /// <summary>Converts the X11 number of a mouse button to the game's one; -1 for the wheel and other buttons.</summary>
    private static int ToButtonIndex(int button) => button switch { 1 => 0, 3 => 1, 2 => 2, _ => -1 };

    private static Vector2 ToWheelStep(uint button) => button switch
    {
        4 => Vector2.UnitY,
        5 => -Vector2.UnitY,
        6 => Vector2.UnitX,
        7 => -Vector2.UnitX,
        _ => Vector2.Zero,
    };

    [LibraryImport("libGL.so.1")]
    private static partial nint glXGetCurrentDisplay();

    [LibraryImport("libX11.so.6")]
    private static partial int XQueryPointer(nint display, nint window, out nint root, out nint child,
        out int rootX, out int rootY, out int x, out int y, out int state);

    [LibraryImport("libX11.so.6")]
    private static partial byte XKeysymToKeycode(nint display, nint name);

    [LibraryImport("libX11.so.6")]
    private static partial int XCheckIfEvent(
        nint display, byte* removedEvent, delegate* unmanaged[Cdecl]<nint, ButtonEvent*, nint, int> mustRemove, nint argument);

    /// <summary>An X11 event for a button or key, in the layout of the C structure on 64-bit systems.</summary>
    [StructLayout(LayoutKind.Sequential)]
    private readonly struct ButtonEvent
    {
        public readonly int Type;
        private readonly nint mSerial;
        private readonly int mIsSent;
        private readonly nint mDisplay;
        public readonly nint Window;
        private readonly nint mRoot, mSubwindow, mTime;
        public readonly int X, Y;
        private readonly int mRootX, mRootY;
        private readonly uint mState;
        /// <summary>The number of the mouse button, or the key code.</summary>
        public readonly uint Button;
    }
}

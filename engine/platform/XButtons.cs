using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Engine;

/// <summary>Notes the steps of mouse and keys on X, while they still wait for the window library.</summary>
internal static unsafe partial class XButtons
{
    private const int KEY_PRESS = 2, KEY_RELEASE = 3, PRESS = 4, RELEASE = 5;
    /// <summary>Those of keys and mouse, the focus, and what has to be drawn again.</summary>
    private const int FIRST_OF_WINDOW = 2, FOCUS_LOST = 10, LAST_OF_WINDOW = 10, EXPOSED = 12, OTHER_KEYS = 34;
    private const int EVENT_SIZE = 192;

    /// <summary>By X's names of them; AltGr has two.</summary>
    private static readonly (nint Name, Key Key)[] mModifiers =
    [
        (0xFFE1, Key.LeftShift), (0xFFE2, Key.RightShift), (0xFFE3, Key.LeftControl), (0xFFE4, Key.RightControl),
        (0xFFE9, Key.LeftAlt), (0xFFEA, Key.RightAlt), (0xFE03, Key.RightAlt),
    ];

    /// <summary>By X's numbers: a key that is held goes down again and again.</summary>
    private static readonly bool[] mHeld = new bool[256];
    /// <summary>What Ctrl, Shift and Alt have for numbers on this keyboard.</summary>
    private static readonly Key[] mKeys = new Key[256];
    private static bool mKnowsKeys;

    /// <summary>Lists what waits now and takes nothing away.</summary>
    public static void Look()
    {
        if (!OperatingSystem.IsLinux())
            return;
        nint display = glXGetCurrentDisplay();
        byte* taken = stackalloc byte[EVENT_SIZE];
        if (display == 0)
            return;
        if (!mKnowsKeys)
            FindKeys(display);
        XCheckIfEvent(display, taken, &Note, 0);
    }

    /// <summary>
    /// Where the mouse is, from the window's upper left, and which buttons are held, a bit for each. Tells nothing without X.
    /// </summary>
    public static void Ask(ref Vector2 place, ref int held)
    {
        const int FIRST = 1 << 8;
        nint display = OperatingSystem.IsLinux() && XManager.Window != 0 ? glXGetCurrentDisplay() : 0;
        if (display == 0)
            return;
        if (XQueryPointer(display, XManager.Window, out _, out _, out _, out _, out int x, out int y, out int state) == 0)
            return;
        place = new(x, y);
        held = 0;
        for (int button = 1; button <= 3; button++)
            if ((state & FIRST << (button - 1)) != 0)
                held |= 1 << ToNumber(button);
    }

    /// <summary>Is asked whether it wants an event, and never does.</summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static int Note(nint display, ButtonEvent* e, nint argument)
    {
        if (e->Type is >= FIRST_OF_WINDOW and <= LAST_OF_WINDOW or EXPOSED)
            XManager.Window = e->Window;
        mKnowsKeys &= e->Type != OTHER_KEYS;
        // What is let go elsewhere isn't told here.
        if (e->Type == FOCUS_LOST)
            Array.Clear(mHeld);
        if (e->Type is KEY_PRESS or KEY_RELEASE)
            NoteKey((byte)e->Button, e->Type == KEY_PRESS);
        if (e->Type is not (PRESS or RELEASE))
            return 0;
        bool down = e->Type == PRESS;
        int button = ToNumber((int)e->Button);
        if (button >= 0)
            MouseSteps.Buttons.Add((button, down, new(e->X, e->Y)));
        else if (down)
            MouseSteps.Wheel += WheelStep(e->Button);
        return 0;
    }

    /// <summary>Ahead of the events: while X goes through them it can't be asked.</summary>
    private static void FindKeys(nint display)
    {
        Array.Clear(mKeys);
        foreach ((nint name, Key key) in mModifiers)
            mKeys[XKeysymToKeycode(display, name)] = key;
        mKnowsKeys = true;
    }

    private static void NoteKey(byte code, bool isDown)
    {
        if (isDown && !mHeld[code])
            KeySteps.Press();
        else if (!isDown && mKeys[code] != Key.None)
            KeySteps.Release(mKeys[code]);
        mHeld[code] = isDown;
    }

    private static int ToNumber(int button) => button switch { 1 => 0, 3 => 1, 2 => 2, _ => -1 };

    private static Vector2 WheelStep(uint button) => button switch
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
        nint display, byte* taken, delegate* unmanaged[Cdecl]<nint, ButtonEvent*, nint, int> wants, nint argument);

    /// <summary>As C lays it out on 64-bit systems.</summary>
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
        /// <summary>Of a key its number.</summary>
        public readonly uint Button;
    }
}

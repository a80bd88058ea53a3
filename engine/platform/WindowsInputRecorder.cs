using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Raylib_cs;

namespace Engine;

/// <summary>
/// Records the events of mouse and keyboard on Windows at the moment when the window library takes them from the
/// system's queue.
/// </summary>
internal static unsafe partial class WindowsInputRecorder
{
    /// <summary>
    /// The kind of hook that receives all messages of a thread, and its argument for a message that is removed from the
    /// queue.
    /// </summary>
    private const int GET_MESSAGE_HOOK = 3, IS_REMOVED = 1;
    private const uint WHEEL = 0x20A, HORIZONTAL_WHEEL = 0x20E;
    /// <summary>
    /// The messages for keys. There are separate ones for keys that are pressed or released together with Alt.
    /// </summary>
    private const uint KEY_DOWN = 0x100, KEY_UP = 0x101, ALT_KEY_DOWN = 0x104, ALT_KEY_UP = 0x105;
    private const float WHEEL_STEP = 120;

    private static nint mHook, mWindow;

    /// <summary>Begins to record. This must be called on the window's thread.</summary>
    public static void Start()
    {
        if (!OperatingSystem.IsWindows())
            return;
        mWindow = (nint)Raylib.GetWindowHandle();
        mHook = SetWindowsHookExW(GET_MESSAGE_HOOK, &RecordMessage, 0, GetCurrentThreadId());
    }

    public static void Stop()
    {
        if (mHook != 0)
            _ = UnhookWindowsHookEx(mHook);
        mHook = 0;
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvStdcall)])]
    private static nint RecordMessage(int code, nint wParam, Message* message)
    {
        if (code >= 0 && wParam == IS_REMOVED && message->Window == mWindow)
            RecordMessage(message);
        return CallNextHookEx(0, code, wParam, message);
    }

    private static void RecordMessage(Message* message)
    {
        float wheelSteps = (short)(message->WParam >> 16) / WHEEL_STEP;
        switch (message->Kind)
        {
            case WHEEL:
                RecordedMouseEvents.Wheel += new Vector2(0, wheelSteps);
                break;
            case HORIZONTAL_WHEEL:
                RecordedMouseEvents.Wheel -= new Vector2(wheelSteps, 0);
                break;
            case KEY_DOWN or ALT_KEY_DOWN:
                // A held key sends this message repeatedly. Bit 30 is set for the repetitions.
                bool isRepetition = (message->LParam >> 30 & 1) != 0;
                if (!isRepetition)
                    RecordedKeyReleases.CountPress();
                break;
            case KEY_UP or ALT_KEY_UP:
                if (ToModifier(message->WParam, message->LParam) is { } key)
                    RecordedKeyReleases.AddRelease(key);
                break;
            default:
                if (ToButtonChange(message->Kind) is { } change)
                {
                    var position = new Vector2((short)message->LParam, (short)(message->LParam >> 16));
                    RecordedMouseEvents.Buttons.Add((change.Button, change.Down, position));
                }
                break;
        }
    }

    /// <summary>Returns the modifier key to which a message belongs; null for other keys.</summary>
    /// <param name="key">The system's number of the key, which is the same for both keys of a pair.</param>
    /// <param name="details">Bits that describe the key further, such as its scan code.</param>
    private static Key? ToModifier(nint key, nint details)
    {
        const int SHIFT = 0x10, CONTROL = 0x11, ALT = 0x12;
        const int RIGHT_SHIFT_SCAN_CODE = 0x36;
        nint scanCode = details >> 16 & 0xFF;
        // This bit isn't set for the right Shift key.
        bool isRight = (details >> 24 & 1) != 0;
        return key switch
        {
            SHIFT => scanCode == RIGHT_SHIFT_SCAN_CODE ? Key.RightShift : Key.LeftShift,
            CONTROL => isRight ? Key.RightControl : Key.LeftControl,
            ALT => isRight ? Key.RightAlt : Key.LeftAlt,
            _ => null,
        };
    }

    /// <summary>Returns the button that a kind of message is about; null for messages about something else.</summary>
    private static (int Button, bool Down)? ToButtonChange(uint kind) => kind switch
    {
        // The left, the right and the middle button, each pressed and released.
        0x201 => (0, true),
        0x202 => (0, false),
        0x204 => (1, true),
        0x205 => (1, false),
        0x207 => (2, true),
        0x208 => (2, false),
        _ => null,
    };

    [LibraryImport("kernel32")]
    private static partial uint GetCurrentThreadId();

    [LibraryImport("user32")]
    private static partial nint SetWindowsHookExW(
        int kind, delegate* unmanaged[Stdcall]<int, nint, Message*, nint> hook, nint module, uint thread);

    [LibraryImport("user32")]
    private static partial int UnhookWindowsHookEx(nint hook);

    [LibraryImport("user32")]
    private static partial nint CallNextHookEx(nint hook, int code, nint wParam, Message* message);

    /// <summary>The first fields of a Windows message, in the layout of the C structure.</summary>
    [StructLayout(LayoutKind.Sequential)]
    private readonly struct Message
    {
        public readonly nint Window;
        public readonly uint Kind;
        public readonly nint WParam, LParam;
    }
}

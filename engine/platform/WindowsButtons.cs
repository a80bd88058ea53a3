/*
 * Records wheel turns, mouse buttons and key steps from the messages that the window's thread
 * takes from its queue. Start needs an open window and must run on that thread, because it hooks
 * only the calling thread. The system then calls Note for each message, and Note adds the result
 * to MouseSteps or KeySteps. Stop removes the hook.
 */
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Raylib_cs;

namespace Engine;

/// <summary>Notes the steps of mouse and keys on Windows, while the window library takes them from the system's queue.</summary>
internal static unsafe partial class WindowsButtons
{
    /// <summary>Who is told of each message that a thread takes; and that it takes it, instead of only looking.</summary>
    private const int OF_MESSAGES = 3, TAKES = 1;
    private const uint WHEEL = 0x20A, LEVEL_WHEEL = 0x20E;
    /// <summary>With Alt the system has messages of its own.</summary>
    private const uint KEY_DOWN = 0x100, KEY_UP = 0x101, ALT_KEY_DOWN = 0x104, ALT_KEY_UP = 0x105;
    private const float STEP = 120;

    /// <summary>
    /// The hook is 0 while none is installed.
    /// </summary>
    private static nint mHook, mWindow;

    /// <summary>On the window's thread.</summary>
    public static void Start()
    {
        if (!OperatingSystem.IsWindows())
            return;
        mWindow = (nint)Raylib.GetWindowHandle();
        // The hook takes a plain function pointer, so there is no delegate that the garbage
        // collector could free.
        mHook = SetWindowsHookExW(OF_MESSAGES, &Note, 0, GetCurrentThreadId());
    }

    public static void Stop()
    {
        // This is 0 after a Start on another system or a failed one, and after an earlier Stop.
        if (mHook != 0)
            _ = UnhookWindowsHookEx(mHook);
        mHook = 0;
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvStdcall)])]
    private static nint Note(int code, nint taking, Message* message)
    {
        // A message that is only looked at stays in the queue and comes again, so counting it here
        // would record it twice.
        if (code >= 0 && taking == TAKES && message->Window == mWindow)
            Note(message);
        return CallNextHookEx(0, code, taking, message);
    }

    private static void Note(Message* message)
    {
        // The upper half is signed: 0xFF88 is -120 and gives -1. Without the cast to short,
        // turning back would give a large positive number.
        float turn = (short)(message->Keys >> 16) / STEP;
        switch (message->Kind)
        {
            case WHEEL:
                MouseSteps.Wheel += new Vector2(0, turn);
                break;
            case LEVEL_WHEEL:
                MouseSteps.Wheel -= new Vector2(turn, 0);
                break;
            case KEY_DOWN or ALT_KEY_DOWN:
                // One that is held goes down again and again.
                if ((message->Place >> 30 & 1) == 0)
                    KeySteps.Press();
                break;
            case KEY_UP or ALT_KEY_UP:
                if (ToModifier(message->Keys, message->Place) is { } key)
                    KeySteps.Release(key);
                break;
            default:
                // Both coordinates are signed 16-bit halves, so 0xFFFF means -1, just outside the
                // window's inner area.
                if (ToButton(message->Kind) is var (button, down))
                    MouseSteps.Buttons.Add((button, down, new((short)message->Place, (short)(message->Place >> 16))));
                break;
        }
    }

    /// <summary>
    /// Windows sends one key code for both sides. Shift is told apart by its scan code, Control and
    /// Alt by the extended-key bit. Other keys give null, so their release isn't recorded.
    /// </summary>
    private static Key? ToModifier(nint key, nint place)
    {
        const int RIGHT_SHIFT = 0x36;
        bool isRight = (place >> 24 & 1) != 0;
        return key switch
        {
            0x10 => (place >> 16 & 0xFF) == RIGHT_SHIFT ? Key.RightShift : Key.LeftShift,
            0x11 => isRight ? Key.RightControl : Key.LeftControl,
            0x12 => isRight ? Key.RightAlt : Key.LeftAlt,
            _ => null,
        };
    }

    private static (int Button, bool Down)? ToButton(uint kind) => kind switch
    {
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
    private static partial nint CallNextHookEx(nint hook, int code, nint taking, Message* message);

    /// <summary>The beginning, as C lays it out.</summary>
    [StructLayout(LayoutKind.Sequential)]
    private readonly struct Message
    {
        public readonly nint Window;
        /// <summary>
        /// On 64-bit systems, sequential layout adds four bytes after this field, as C does.
        /// </summary>
        public readonly uint Kind;
        public readonly nint Keys, Place;
    }
}

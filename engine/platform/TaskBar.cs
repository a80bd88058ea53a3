using System.Runtime.InteropServices;
using Raylib_cs;

namespace Engine;

/// <summary>
/// Marks the window in the system's task bar until the player looks at it again: once, however often he is called meanwhile.
/// On macOS nothing does.
/// </summary>
internal static partial class TaskBar
{
    /// <summary>The button in the task bar lights up a few times, and stays lit.</summary>
    private const uint FLASH_BUTTON = 2, TIMES = 3;

    private static bool mIsMarked;

    public static void Mark()
    {
        if (mIsMarked || Raylib.IsWindowFocused())
            return;
        mIsMarked = true;
        Show();
    }

    /// <summary>Each frame.</summary>
    public static void Follow()
    {
        if (!mIsMarked || !Raylib.IsWindowFocused())
            return;
        mIsMarked = false;
        // Windows sees to that by itself.
        if (OperatingSystem.IsLinux())
            XManager.Mark(false);
    }

    public static void Forget() => mIsMarked = false;

    private static unsafe void Show()
    {
        if (OperatingSystem.IsLinux())
            XManager.Mark(true);
        if (!OperatingSystem.IsWindows())
            return;
        var flash = new Flash { Size = (uint)sizeof(Flash), Window = (nint)Raylib.GetWindowHandle(), Kind = FLASH_BUTTON, Times = TIMES };
        FlashWindowEx(&flash);
    }

    [LibraryImport("user32")]
    private static unsafe partial int FlashWindowEx(Flash* flash);

    /// <summary>As C lays it out.</summary>
    [StructLayout(LayoutKind.Sequential)]
    private struct Flash
    {
        public uint Size;
        public nint Window;
        public uint Kind, Times;
        private readonly uint mPause;
    }
}

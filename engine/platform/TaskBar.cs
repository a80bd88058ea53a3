using System.Runtime.InteropServices;
using Raylib_cs;

namespace Engine;

/// <summary>
/// Marks the game in the system's task bar until the player looks at its window again. On macOS this has no effect.
/// </summary>
internal static partial class TaskBar
{
    /// <summary>
    /// Arguments of FlashWindowEx: flash the button in the task bar, and do it this many times. After that the button
    /// stays highlighted.
    /// </summary>
    private const uint FLASH_BUTTON = 2, TIMES = 3;

    private static bool mIsMarked;

    public static void Mark()
    {
        if (mIsMarked || Raylib.IsWindowFocused())
            return;
        mIsMarked = true;
        ShowMark();
    }

    /// <summary>Removes the mark when the player has returned to the window. This is called in each frame.</summary>
    public static void Update()
    {
        if (!mIsMarked || !Raylib.IsWindowFocused())
            return;
        mIsMarked = false;
        // Windows removes the mark by itself.
        if (OperatingSystem.IsLinux())
            X11WindowManager.MarkInTaskBar(isMarked: false);
    }

    public static void Reset() => mIsMarked = false;

    private static unsafe void ShowMark()
    {
        if (OperatingSystem.IsLinux())
            X11WindowManager.MarkInTaskBar(isMarked: true);
        if (!OperatingSystem.IsWindows())
            return;
        var flash = new FlashInfo
        {
            Size = (uint)sizeof(FlashInfo),
            Window = (nint)Raylib.GetWindowHandle(),
            Kind = FLASH_BUTTON,
            Times = TIMES,
        };
        FlashWindowEx(&flash);
    }

    [LibraryImport("user32")]
    private static unsafe partial int FlashWindowEx(FlashInfo* flash);

    /// <summary>The argument of FlashWindowEx, in the layout of the C structure.</summary>
    [StructLayout(LayoutKind.Sequential)]
    private struct FlashInfo
    {
        public uint Size;
        public nint Window;
        public uint Kind, Times;
        private readonly uint mPause;
    }
}

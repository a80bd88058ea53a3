using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// Finds the labels of letter keys on the player's keyboard. A French keyboard, for example, has a Z where a US one has
/// a W.
/// </summary>
internal static unsafe partial class KeyLabels
{
    /// <summary>
    /// For each row of letter keys: the scan code of its first key, and the letters of all its keys. The other keys
    /// have the next codes. X11 adds <see cref="X11_OFFSET"/> to these codes.
    /// </summary>
    private static readonly (int First, string Letters)[] mRows = [(16, "QWERTYUIOP"), (30, "ASDFGHJKL"), (44, "ZXCVBNM")];
    private const int X11_OFFSET = 8;

    /// <summary>
    /// Returns the label of a letter key; null if the system doesn't know it, or if it isn't a Latin letter.
    /// </summary>
    public static string? Find(Key key)
    {
        if (key is < Key.A or > Key.Z)
            return null;
        char letter = (char)('A' + (key - Key.A));
        (int first, string letters) = Array.Find(mRows, row => row.Letters.Contains(letter));
        // The keys of a row have consecutive scan codes.
        int scanCode = first + letters.IndexOf(letter);
        uint label = 0;
        if (OperatingSystem.IsWindows())
            label = GetWindowsLabel((uint)scanCode);
        else if (OperatingSystem.IsLinux())
            label = GetX11Label(scanCode + X11_OFFSET);
        bool isLatin = label is > ' ' and <= '~' or > 0xA0 and <= 0xFF;
        return isLatin ? char.ToUpperInvariant((char)label).ToString() : null;
    }

    private static uint GetWindowsLabel(uint scanCode)
    {
        const uint TO_KEY = 1, TO_CHARACTER = 2;
        return MapVirtualKeyW(MapVirtualKeyW(scanCode, TO_KEY), TO_CHARACTER);
    }

    private static uint GetX11Label(int scanCode)
    {
        const uint DEFAULT_KEYBOARD = 0x100;
        nint display = Window.IsOpen ? glXGetCurrentDisplay() : 0;
        if (display == 0)
            return 0;
        // The first byte of the state is the number of the active keyboard layout.
        byte* state = stackalloc byte[64];
        _ = XkbGetState(display, DEFAULT_KEYBOARD, state);
        return (uint)XkbKeycodeToKeysym(display, (byte)scanCode, layout: state[0], level: 0);
    }

    [LibraryImport("user32")]
    private static partial uint MapVirtualKeyW(uint code, uint conversion);

    [LibraryImport("libGL.so.1")]
    private static partial nint glXGetCurrentDisplay();

    [LibraryImport("libX11.so.6")]
    private static partial int XkbGetState(nint display, uint keyboard, byte* state);

    [LibraryImport("libX11.so.6")]
    private static partial nint XkbKeycodeToKeysym(nint display, byte key, int layout, int level);
}

using System.Runtime.InteropServices;

namespace Engine;

/// <summary>What stands on the player's keys. A French keyboard has a Z where a US one has a W.</summary>
internal static unsafe partial class KeySigns
{
    /// <summary>The places of letters have had these numbers since the first PCs. X counts from elsewhere.</summary>
    private static readonly (int First, string Letters)[] mRows = [(16, "QWERTYUIOP"), (30, "ASDFGHJKL"), (44, "ZXCVBNM")];
    private const int X_OFFSET = 8;

    /// <summary>Of a letter's place; null where the system doesn't tell, or has a sign that only some alphabets know.</summary>
    public static string? Find(Key key)
    {
        if (key is < Key.A or > Key.Z)
            return null;
        char letter = (char)('A' + (key - Key.A));
        (int first, string letters) = Array.Find(mRows, row => row.Letters.Contains(letter));
        int place = first + letters.IndexOf(letter);
        uint sign = OperatingSystem.IsWindows() ? AskWindows((uint)place) : OperatingSystem.IsLinux() ? AskX(place + X_OFFSET) : 0;
        return sign is > ' ' and <= '~' or > 0xA0 and <= 0xFF ? char.ToUpperInvariant((char)sign).ToString() : null;
    }

    private static uint AskWindows(uint place)
    {
        const uint TO_KEY = 1, TO_SIGN = 2;
        return MapVirtualKeyW(MapVirtualKeyW(place, TO_KEY), TO_SIGN);
    }

    private static uint AskX(int place)
    {
        const uint USUAL_KEYBOARD = 0x100;
        nint display = Window.IsOpen ? glXGetCurrentDisplay() : 0;
        if (display == 0)
            return 0;
        // Its first byte says which of his layouts the player uses at the moment.
        byte* state = stackalloc byte[64];
        _ = XkbGetState(display, USUAL_KEYBOARD, state);
        return (uint)XkbKeycodeToKeysym(display, (byte)place, state[0], 0);
    }

    [LibraryImport("user32")]
    private static partial uint MapVirtualKeyW(uint code, uint way);

    [LibraryImport("libGL.so.1")]
    private static partial nint glXGetCurrentDisplay();

    [LibraryImport("libX11.so.6")]
    private static partial int XkbGetState(nint display, uint keyboard, byte* state);

    [LibraryImport("libX11.so.6")]
    private static partial nint XkbKeycodeToKeysym(nint display, byte key, int layout, int level);
}

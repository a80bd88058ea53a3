using Engine;

namespace Kestrun;

public static class ColorHelper
{
    /// <summary>Returns the colour for a number of the form 0xRRGGBBAA.</summary>
    [Given] public static Color HexColor(uint hex) =>
        new Color32((byte)(hex >> 24), (byte)(hex >> 16), (byte)(hex >> 8), (byte)hex);
}

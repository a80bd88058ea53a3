using Engine;

namespace Kestrun;

public static class ColorHelper
{
    /// <summary>The colour of a number written as 0xRRGGBBAA.</summary>
    [Given] public static Color HexColor(uint hex) =>
        new Color32((byte)(hex >> 24), (byte)(hex >> 16), (byte)(hex >> 8), (byte)hex);
}

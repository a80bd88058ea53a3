/*
 * Holds fixed colours that are built once from red, green and blue bytes (0 to 255) and converted
 * from Color32 to the engine's Color. The fields are readonly, so all users share the same values
 * and none can replace them.
 */
using Engine;

namespace Kestrun;

/// <summary>The client's named colours.</summary>
public static class KxColor
{
    public static readonly Color white = new Color32(255, 255, 255);
    public static readonly Color red = new Color32(255, 0, 0);
    /// <summary>
    /// This is green at full strength, brighter than the web colour of that name (0, 128, 0).
    /// </summary>
    public static readonly Color green = new Color32(0, 255, 0);
    public static readonly Color blue = new Color32(0, 0, 255);
    public static readonly Color gray = new Color32(128, 128, 128);
    public static readonly Color yellow = new Color32(255, 255, 0);
    public static readonly Color gold = new Color32(255, 215, 0);
    public static readonly Color ivory1 = new Color32(255, 255, 240);
    public static readonly Color ivory3 = new Color32(205, 205, 193);
    public static readonly Color ivory4 = new Color32(139, 139, 131);
    /// <summary>
    /// Nearly black, unlike the pale and grey tones of the other ivory fields.
    /// </summary>
    public static readonly Color ivory5 = new Color32(41, 36, 33);
    /// <summary>
    /// The fourth number is the alpha: 128 of 255 is about half opaque. The other three equal those
    /// of indianRed.
    /// </summary>
    public static readonly Color seethroughRed = new Color32(176, 23, 31, 128);
    public static readonly Color indianRed = new Color32(176, 23, 31);
    public static readonly Color crimsonRed = new Color32(176, 23, 31);
    public static readonly Color magentaPurple = new Color32(139, 0, 139);
    public static readonly Color tanBrown = new Color32(139, 90, 43);
    public static readonly Color royalBlue = new Color32(65, 105, 225);
    public static readonly Color seaGreen1 = new Color32(84, 255, 159);
    public static readonly Color limegreen = new Color32(50, 205, 50);
    public static readonly Color firebrick1 = new Color32(255, 48, 48);
    public static readonly Color orange = new Color32(255, 165, 0);
    public static readonly Color pink = new Color32(255, 192, 203);
}

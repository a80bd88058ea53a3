/*
 * Gives UI tests a shared look: the colours are static and need no instance, while each new Skin
 * reads its sprites and both fonts through its own Content.
 */
namespace Engine.Tests.UI;

/// <summary>The colours, sprites and fonts of the sample game, so that controls in tests look like those in the game.</summary>
internal sealed class Skin
{
    public static readonly Color Ink = Hex("1B2030"), Parchment = Hex("F3E6C8"), Gold = Hex("E0B15A"),
        Leaf = Hex("6FA04E"), Terracotta = Hex("C4623F"), Sky = Hex("8CC6E7"), Night = Hex("2A3557"),
        Danger = Hex("D64545"), Mana = Hex("4C8DD8");

    private readonly Content mContent = new();
    private readonly Dictionary<string, Sprite> mSprites;

    public Skin()
    {
        // Names become keys, so two sprites with the same name throw here, and the indexer throws
        // for an unknown name.
        mSprites = mContent.Read("UI/Skin/skin.png").OfType<Sprite>().ToDictionary(sprite => sprite.Name);
        TextFont = mContent.Read<Font>("Fonts/WRYH.ttf");
        TitleFont = mContent.Read<Font>("Fonts/AveriaSerif-Bold.ttf");
    }

    public Sprite this[string name] => mSprites[name];
    public Font TextFont { get; }
    public Font TitleFont { get; }

    /// <summary>
    /// A malformed colour throws while the static fields are initialised, so it surfaces as a
    /// TypeInitializationException.
    /// </summary>
    private static Color Hex(string text)
    {
        if (!Color.TryParse(text, out Color color))
            throw new FormatException(text);
        return color;
    }
}

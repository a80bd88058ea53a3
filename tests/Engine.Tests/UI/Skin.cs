namespace Engine.Tests.UI;

/// <summary>The sample game's colours, sprites and fonts, so that pictures of controls look like the game.</summary>
internal sealed class Skin
{
    public static readonly Color Ink = Hex("1B2030"), Parchment = Hex("F3E6C8"), Gold = Hex("E0B15A"),
        Leaf = Hex("6FA04E"), Terracotta = Hex("C4623F"), Sky = Hex("8CC6E7"), Night = Hex("2A3557"),
        Danger = Hex("D64545"), Mana = Hex("4C8DD8");

    private readonly Content mContent = new();
    private readonly Dictionary<string, Sprite> mSprites;

    public Skin()
    {
        mSprites = mContent.Read("UI/Skin/skin.png").OfType<Sprite>().ToDictionary(sprite => sprite.Name);
        TextFont = mContent.Read<Font>("Fonts/WRYH.ttf");
        TitleFont = mContent.Read<Font>("Fonts/AveriaSerif-Bold.ttf");
    }

    public Sprite this[string name] => mSprites[name];
    public Font TextFont { get; }
    public Font TitleFont { get; }

    private static Color Hex(string text) =>
        Color.TryParse(text, out Color color) ? color : throw new FormatException(text);
}

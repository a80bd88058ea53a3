namespace Engine.Tests.UI;

/// <summary>The game's colours and a few drawn sprites, so that pictures of controls look like the game.</summary>
internal sealed class Skin
{
    public static readonly Color Ink = Hex("1B2030"), Parchment = Hex("F3E6C8"), Gold = Hex("E0B15A"),
        Leaf = Hex("6FA04E"), Terracotta = Hex("C4623F"), Sky = Hex("8CC6E7"), Night = Hex("2A3557"),
        Danger = Hex("D64545"), Mana = Hex("4C8DD8");

    public Sprite Panel { get; } = Box(8, Ink with { A = 0.85f }, Gold with { A = 0.8f }, 1.25f);
    public Sprite Well { get; } = Box(6, new Color(0.04f, 0.05f, 0.09f, 0.55f), Parchment with { A = 0.16f }, 1);
    public Sprite Plain { get; } = Box(6, Color.White, Color.White, 0);
    public Sprite Outlined { get; } = Box(6, Color.White with { A = 0.08f }, Color.White with { A = 0.7f }, 1.25f);
    public Sprite Disc { get; } = Box(10, Color.White, Color.White, 0);

    private static Color Hex(string text) =>
        Color.TryParse(text, out Color color) ? color : throw new FormatException(text);

    /// <summary>A sliced box with round corners, twice as fine as its units, and a thin edge.</summary>
    private static Sprite Box(int radius, Color fill, Color edge, float edgeWidth)
    {
        const int FINE = 2;
        int size = (radius * 2 + 4) * FINE;
        var pixels = new Color32[size * size];
        for (int y = 0; y < size; y++)
            for (int x = 0; x < size; x++)
            {
                Vector2 fromMiddle = Vector2.Abs(new Vector2(x + 0.5f, y + 0.5f) - new Vector2(size / 2f));
                Vector2 corner = fromMiddle - new Vector2(size / 2f - radius * FINE);
                float beyond = Vector2.Max(corner, Vector2.Zero).Length() + Math.Min(Math.Max(corner.X, corner.Y), 0);
                float inside = radius * FINE - beyond;
                float cover = Math.Clamp(inside + 0.5f, 0, 1);
                float inner = Math.Clamp(inside - edgeWidth * FINE + 0.5f, 0, 1);
                Color color = Color.Lerp(edge, fill, edgeWidth > 0 ? inner : 1);
                pixels[y * size + x] = color with { A = color.A * cover };
            }
        var texture = new Texture(size, size);
        texture.SetPixels(pixels);
        return new Sprite(texture, new Rect(0, 0, size, size), new Vector4(radius * FINE), pixelsPerUnit: 100 * FINE);
    }
}

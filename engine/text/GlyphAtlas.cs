namespace Engine;

/// <summary>
/// The texture that holds a font's glyphs. Finds room along a skyline: for every column the height up to which it is
/// taken. White everywhere, with the coverage in the alpha channel, so that text draws with the shader of pictures.
/// </summary>
internal sealed class GlyphAtlas
{
    private const int FIRST_SIZE = 512;
    private const int LARGEST_SIZE = 4096;
    /// <summary>Empty pixels between neighbours, so that filtering never mixes them.</summary>
    private const int GAP = 1;

    /// <summary>
    /// Half covered pixels of light text on a dark ground look darker than half, which makes thin strokes fade.
    /// </summary>
    private static readonly byte[] mStrengthened =
        [.. Enumerable.Range(0, 256).Select(cover => (byte)(MathF.Pow(cover / 255f, 0.8f) * 255 + 0.5f))];

    private readonly record struct Step(int X, int Y, int Width);

    private readonly List<Step> mSkyline = [];
    private Color32[] mScratch = [];

    public GlyphAtlas()
    {
        Texture = new Texture(FIRST_SIZE, FIRST_SIZE) { Name = "Glyphs" };
        Clear();
    }

    public Texture Texture { get; }
    public int Width => Texture.Width;
    public int Height => Texture.Height;
    public bool CanGrow => Height < LARGEST_SIZE;

    /// <summary>Forgets every glyph.</summary>
    public void Clear()
    {
        mSkyline.Clear();
        mSkyline.Add(new Step(GAP, GAP, Width - GAP));
        Texture.SetPixels(new Color32[Width * Height]);
    }

    /// <summary>Doubles the shorter side. Glyphs stay on their pixels, but their coordinates change.</summary>
    public void Grow()
    {
        if (Width > Height)
        {
            Texture.Resize(Width, Height * 2);
            return;
        }
        mSkyline.Add(new Step(Width, GAP, Width));
        Texture.Resize(Width * 2, Height);
    }

    /// <summary>Finds room and takes it; false when there is none.</summary>
    public bool TryPlace(int width, int height, out int x, out int y)
    {
        width += GAP;
        height += GAP;
        x = y = 0;
        int best = -1, bestTop = int.MaxValue;
        for (int i = 0; i < mSkyline.Count; i++)
        {
            int bottom = BottomAt(i, width);
            if (bottom < 0 || bottom + height > Height || bottom + height >= bestTop)
                continue;
            (best, bestTop) = (i, bottom + height);
            (x, y) = (mSkyline[i].X, bottom);
        }
        if (best < 0)
            return false;
        Raise(best, new Step(x, bestTop, width));
        return true;
    }

    public void Write(int x, int y, in GlyphPicture picture)
    {
        int count = picture.Width * picture.Height;
        if (mScratch.Length < count)
            mScratch = new Color32[Math.Max(count, 4096)];
        for (int row = 0; row < picture.Height; row++)
            for (int column = 0; column < picture.Width; column++)
                mScratch[(picture.Height - 1 - row) * picture.Width + column] =
                    new Color32(255, 255, 255, mStrengthened[picture.Coverage[row * picture.Width + column]]);
        Texture.SetPixels(x, y, picture.Width, picture.Height, mScratch.AsSpan(0, count));
    }

    /// <summary>
    /// The lowest place for something so wide that starts at a step; -1 where it would leave the texture.
    /// </summary>
    private int BottomAt(int index, int width)
    {
        if (mSkyline[index].X + width > Width)
            return -1;
        int bottom = 0;
        for (int left = width; left > 0; left -= mSkyline[index++].Width)
            bottom = Math.Max(bottom, mSkyline[index].Y);
        return bottom;
    }

    private void Raise(int index, Step taken)
    {
        mSkyline.Insert(index, taken);
        int end = taken.X + taken.Width;
        for (int i = index + 1; i < mSkyline.Count;)
        {
            Step next = mSkyline[i];
            int covered = end - next.X;
            if (covered <= 0)
                break;
            if (covered < next.Width)
            {
                mSkyline[i] = new Step(end, next.Y, next.Width - covered);
                break;
            }
            mSkyline.RemoveAt(i);
        }
    }
}

namespace Engine;

/// <summary>
/// The texture that contains the glyphs of a font. To find free room, it stores for each column up to which row the
/// texture is used (a "skyline"). Glyphs are white, and their alpha channel says how much of each pixel they cover. So
/// text can use the same shader as images.
/// </summary>
internal sealed class GlyphAtlas
{
    private const int INITIAL_SIZE = 512;
    private const int MAX_SIZE = 4096;
    /// <summary>
    /// The number of empty pixels between two glyphs. They prevent texture filtering from mixing the glyphs.
    /// </summary>
    private const int GAP = 1;

    /// <summary>
    /// Maps the coverage of a pixel, from 0 to 255, to a higher one. Without this, thin strokes of light text on a dark
    /// background look too faint.
    /// </summary>
    private static readonly byte[] mStrengthenedCoverage =
        [.. Enumerable.Range(0, 256).Select(cover => (byte)(MathF.Pow(cover / 255f, 0.8f) * 255 + 0.5f))];

    private readonly record struct SkylineStep(int X, int Y, int Width);

    private readonly List<SkylineStep> mSkyline = [];
    private Color32[] mScratch = [];

    public GlyphAtlas()
    {
        Texture = new Texture(INITIAL_SIZE, INITIAL_SIZE) { Name = "Glyphs" };
        Clear();
    }

    public Texture Texture { get; }
    public int Width => Texture.Width;
    public int Height => Texture.Height;
    public bool CanGrow => Height < MAX_SIZE;

    /// <summary>Removes all glyphs.</summary>
    public void Clear()
    {
        mSkyline.Clear();
        mSkyline.Add(new SkylineStep(GAP, GAP, Width - GAP));
        Texture.SetPixels(new Color32[Width * Height]);
    }

    /// <summary>
    /// Doubles the shorter side of the texture. The glyphs stay on the same pixels, but their texture coordinates
    /// change.
    /// </summary>
    public void Grow()
    {
        if (Width > Height)
        {
            Texture.Resize(Width, Height * 2);
            return;
        }
        mSkyline.Add(new SkylineStep(Width, GAP, Width));
        Texture.Resize(Width * 2, Height);
    }

    /// <summary>Reserves room for a glyph. Returns false if there isn't enough.</summary>
    public bool TryReserve(int width, int height, out int x, out int y)
    {
        width += GAP;
        height += GAP;
        x = y = 0;
        int best = -1, bestTop = int.MaxValue;
        for (int i = 0; i < mSkyline.Count; i++)
        {
            int bottom = FindLowestRow(i, width);
            if (bottom < 0 || bottom + height > Height || bottom + height >= bestTop)
                continue;
            (best, bestTop) = (i, bottom + height);
            (x, y) = (mSkyline[i].X, bottom);
        }
        if (best < 0)
            return false;
        RaiseSkyline(best, new SkylineStep(x, bestTop, width));
        return true;
    }

    public void Write(int x, int y, in GlyphImage picture)
    {
        int count = picture.Width * picture.Height;
        if (mScratch.Length < count)
            mScratch = new Color32[Math.Max(count, 4096)];
        for (int row = 0; row < picture.Height; row++)
            for (int column = 0; column < picture.Width; column++)
                mScratch[(picture.Height - 1 - row) * picture.Width + column] =
                    new Color32(255, 255, 255, mStrengthenedCoverage[picture.Coverage[row * picture.Width + column]]);
        Texture.SetPixels(x, y, picture.Width, picture.Height, mScratch.AsSpan(0, count));
    }

    /// <summary>
    /// Returns the lowest row in which a glyph of this width fits if it begins at a step of the skyline. Returns -1 if
    /// the glyph would extend beyond the texture.
    /// </summary>
    private int FindLowestRow(int index, int width)
    {
        if (mSkyline[index].X + width > Width)
            return -1;
        int bottom = 0;
        for (int left = width; left > 0; left -= mSkyline[index++].Width)
            bottom = Math.Max(bottom, mSkyline[index].Y);
        return bottom;
    }

    private void RaiseSkyline(int index, SkylineStep taken)
    {
        mSkyline.Insert(index, taken);
        int end = taken.X + taken.Width;
        for (int i = index + 1; i < mSkyline.Count;)
        {
            SkylineStep next = mSkyline[i];
            int covered = end - next.X;
            if (covered <= 0)
                break;
            if (covered < next.Width)
            {
                mSkyline[i] = new SkylineStep(end, next.Y, next.Width - covered);
                break;
            }
            mSkyline.RemoveAt(i);
        }
    }
}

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

    /// <summary>Columns next to each other in which the texture is used up to the same row (Y).</summary>
    private readonly record struct SkylineStep(int X, int Y, int Width);

    private readonly List<SkylineStep> mSkyline = [];
    /// <summary>The pixels of the glyph that is being written. The array is used again for the next glyph.</summary>
    private Color32[] mPixels = [];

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
        // The new half on the right is empty.
        mSkyline.Add(new SkylineStep(Width, GAP, Width));
        Texture.Resize(Width * 2, Height);
    }

    /// <summary>Reserves room for a glyph. Returns false if there isn't enough.</summary>
    public bool TryReserve(int width, int height, out int x, out int y)
    {
        width += GAP;
        height += GAP;
        x = 0;
        y = 0;
        // Choose the position at which the upper edge of the glyph is lowest.
        int bestStep = -1, bestTop = int.MaxValue;
        for (int i = 0; i < mSkyline.Count; i++)
        {
            int bottom = FindLowestRow(i, width);
            int top = bottom + height;
            if (bottom < 0 || top > Height || top >= bestTop)
                continue;
            bestStep = i;
            bestTop = top;
            x = mSkyline[i].X;
            y = bottom;
        }
        if (bestStep < 0)
            return false;
        RaiseSkyline(bestStep, new SkylineStep(x, bestTop, width));
        return true;
    }

    public void Write(int x, int y, in GlyphImage image)
    {
        int count = image.Width * image.Height;
        if (mPixels.Length < count)
            mPixels = new Color32[Math.Max(count, 4096)];
        // The image starts with its upper row, and the texture with the lowest one.
        for (int row = 0; row < image.Height; row++)
            for (int column = 0; column < image.Width; column++)
            {
                byte coverage = image.Coverage[row * image.Width + column];
                int target = (image.Height - 1 - row) * image.Width + column;
                mPixels[target] = new Color32(255, 255, 255, mStrengthenedCoverage[coverage]);
            }
        Texture.SetPixels(x, y, image.Width, image.Height, mPixels.AsSpan(0, count));
    }

    /// <summary>
    /// Returns the lowest row in which a glyph of this width fits if it begins at a step of the skyline. Returns -1 if
    /// the glyph would extend beyond the texture.
    /// </summary>
    private int FindLowestRow(int index, int width)
    {
        if (mSkyline[index].X + width > Width)
            return -1;
        int bottom = 0, remainingWidth = width;
        while (remainingWidth > 0)
        {
            bottom = Math.Max(bottom, mSkyline[index].Y);
            remainingWidth -= mSkyline[index].Width;
            index++;
        }
        return bottom;
    }

    /// <summary>Inserts a step for a new glyph, and removes the steps or parts of steps that it covers.</summary>
    private void RaiseSkyline(int index, SkylineStep added)
    {
        // Remove what the new step covers: whole steps, and the start of the last one.
        mSkyline.Insert(index, added);
        int end = added.X + added.Width, nextIndex = index + 1;
        while (nextIndex < mSkyline.Count)
        {
            SkylineStep next = mSkyline[nextIndex];
            int coveredWidth = end - next.X;
            if (coveredWidth <= 0)
                return;
            if (coveredWidth < next.Width)
            {
                mSkyline[nextIndex] = new SkylineStep(end, next.Y, next.Width - coveredWidth);
                return;
            }
            mSkyline.RemoveAt(nextIndex);
        }
    }
}

namespace Engine;

public enum ImageKind { Simple, Sliced, Tiled, Filled }
public enum FillMethod { Horizontal, Vertical, Radial360 }

/// <summary>Shows a sprite, or a plain rectangle if it has none.</summary>
public sealed class Image : Graphic
{
    /// <summary>
    /// If a sprite has this value of <see cref="Sprite.PixelsPerUnit"/>, each of its pixels is as large as a unit of
    /// the interface. Sprites for screens with a higher resolution have a higher value.
    /// </summary>
    private const float NORMAL_PIXELS_PER_UNIT = 100;
    /// <summary>If a tiled image would need more tiles, a single one is stretched over the whole area.</summary>
    private const int MAX_TILES = 4096;

    private Sprite? mSprite;
    private ImageKind mKind;
    private FillMethod mFillMethod;
    private bool mFillReversed;
    private float mFillAmount = 1;
    private bool mPreserveAspect;

    public Sprite? Sprite { get => mSprite; set => Change(ref mSprite, value); }
    public ImageKind Kind { get => mKind; set => Change(ref mKind, value); }
    public FillMethod FillMethod { get => mFillMethod; set => Change(ref mFillMethod, value); }
    /// <summary>
    /// Reverses the direction in which the image is filled. Without it, the image is filled from the left, from the
    /// bottom, or clockwise from the top.
    /// </summary>
    public bool FillReversed { get => mFillReversed; set => Change(ref mFillReversed, value); }
    public float FillAmount { get => mFillAmount; set => Change(ref mFillAmount, Math.Clamp(value, 0, 1)); }
    /// <summary>True if the whole sprite is shown undistorted in the middle of the rectangle.</summary>
    public bool PreserveAspect { get => mPreserveAspect; set => Change(ref mPreserveAspect, value); }
    public override Texture? MainTexture => mSprite == null ? null : mSprite.Texture;

    /// <summary>The size of a sprite's pixel, in units of the interface.</summary>
    private float UnitsPerPixel => mSprite == null ? 1 : NORMAL_PIXELS_PER_UNIT / mSprite.PixelsPerUnit;

    public void SetNativeSize()
    {
        if (mSprite != null)
            Rect.SetSize(mSprite.Rect.Size * UnitsPerPixel);
    }

    protected override void OnFillMesh(VertexBuilder builder)
    {
        Rect area = GetTargetRect();
        Rect coordinates = GetTextureCoordinates(mSprite);
        switch (mKind)
        {
            case ImageKind.Sliced when mSprite != null && mSprite.Border != default:
                FillSliced(builder, area, mSprite);
                break;
            case ImageKind.Tiled when mSprite != null:
                FillTiled(builder, area, coordinates, mSprite.Rect.Size * UnitsPerPixel);
                break;
            case ImageKind.Filled:
                FillPart(builder, area, coordinates);
                break;
            default:
                builder.AddQuad(area, coordinates, Color);
                break;
        }
    }

    internal override PixelSnap GetPixelSnap(float scale, out Vector2 origin)
    {
        origin = default;
        return mKind == ImageKind.Filled && mFillMethod == FillMethod.Radial360 ? PixelSnap.None : PixelSnap.Corners;
    }

    private static Rect GetTextureCoordinates(Sprite? sprite)
    {
        if (sprite == null || sprite.Texture == null)
            return new Rect(0, 0, 1, 1);
        float u = 1f / sprite.Texture.Width, v = 1f / sprite.Texture.Height;
        return new Rect(sprite.Rect.X * u, sprite.Rect.Y * v, sprite.Rect.Width * u, sprite.Rect.Height * v);
    }

    private Rect GetTargetRect()
    {
        Rect rect = Rect.Rect;
        if (!mPreserveAspect || mSprite == null || mKind is ImageKind.Sliced or ImageKind.Tiled)
            return rect;
        Vector2 size = mSprite.Rect.Size;
        size *= Math.Min(rect.Width / size.X, rect.Height / size.Y);
        return new Rect(rect.Center.X - size.X / 2, rect.Center.Y - size.Y / 2, size.X, size.Y);
    }

    /// <summary>
    /// Adds the sprite in nine parts. The corners keep their size, and the parts between them are stretched.
    /// </summary>
    private void FillSliced(VertexBuilder builder, Rect area, Sprite sprite)
    {
        Rect source = sprite.Rect;
        // The components of both vectors, X to W, are the borders on the left, bottom, right and top.
        Vector4 border = sprite.Border;
        Vector4 width = GetBorderWidths(border, area.Size);
        Span<float> x = [area.XMin, area.XMin + width.X, area.XMax - width.Z, area.XMax];
        Span<float> y = [area.YMin, area.YMin + width.Y, area.YMax - width.W, area.YMax];
        Span<float> u = [source.XMin, source.XMin + border.X, source.XMax - border.Z, source.XMax];
        Span<float> v = [source.YMin, source.YMin + border.Y, source.YMax - border.W, source.YMax];
        Vector2 texel = new(1f / sprite.Texture.Width, 1f / sprite.Texture.Height);
        for (int row = 0; row < 3; row++)
            for (int column = 0; column < 3; column++)
            {
                var part = new Rect(x[column], y[row], x[column + 1] - x[column], y[row + 1] - y[row]);
                if (part.Width <= 0 || part.Height <= 0)
                    continue;
                var coordinates = new Rect(u[column] * texel.X, v[row] * texel.Y,
                    (u[column + 1] - u[column]) * texel.X, (v[row + 1] - v[row]) * texel.Y);
                builder.AddQuad(part, coordinates, Color);
            }
    }

    /// <summary>
    /// Returns the widths of the borders in units of the interface. They are whole numbers of pixels, so that thin
    /// borders look alike on all sides. They shrink if there isn't enough room.
    /// </summary>
    /// <param name="border">The widths in pixels of the sprite, in the order left, bottom, right, top.</param>
    private Vector4 GetBorderWidths(Vector4 border, Vector2 room)
    {
        Canvas? canvas = Canvas;
        float scale = canvas == null ? 1 : canvas.ScaleFactor;
        Vector4 width = Vector4.Round(border * UnitsPerPixel * scale) / scale;
        // If there isn't enough room for two opposite borders, both shrink by the same factor.
        float horizontal = width.X + width.Z, vertical = width.Y + width.W;
        if (horizontal > room.X)
        {
            width.X = width.X * room.X / horizontal;
            width.Z = width.Z * room.X / horizontal;
        }
        if (vertical > room.Y)
        {
            width.Y = width.Y * room.Y / vertical;
            width.W = width.W * room.Y / vertical;
        }
        return width;
    }

    private void FillTiled(VertexBuilder builder, Rect area, Rect coordinates, Vector2 tile)
    {
        if (tile.X <= 0 || tile.Y <= 0)
            return;
        // Instead of too many tiles, draw a single one that is stretched over the whole area.
        if (area.Width / tile.X * (area.Height / tile.Y) > MAX_TILES)
            tile = area.Size;
        for (float y = 0; y < area.Height; y += tile.Y)
            for (float x = 0; x < area.Width; x += tile.X)
            {
                // The last tiles of a row or column may be cut off.
                Vector2 size = Vector2.Min(tile, area.Size - new Vector2(x, y));
                Vector2 visibleFraction = size / tile;
                Vector2 extent = coordinates.Size * visibleFraction;
                builder.AddQuad(new Rect(area.X + x, area.Y + y, size.X, size.Y),
                    coordinates with { Width = extent.X, Height = extent.Y }, Color);
            }
    }

    private void FillPart(VertexBuilder builder, Rect area, Rect coordinates)
    {
        if (mFillAmount <= 0)
            return;
        if (mFillAmount >= 1)
            builder.AddQuad(area, coordinates, Color);
        else if (mFillMethod == FillMethod.Radial360)
            FillRadial(builder, area, coordinates);
        else
            builder.AddQuad(GetFilledPart(area), GetFilledPart(coordinates), Color);
    }

    /// <summary>Returns the part of a rectangle that is filled horizontally or vertically.</summary>
    private Rect GetFilledPart(Rect whole)
    {
        if (mFillMethod == FillMethod.Horizontal)
        {
            float width = whole.Width * mFillAmount;
            return whole with { X = mFillReversed ? whole.XMax - width : whole.X, Width = width };
        }
        float height = whole.Height * mFillAmount;
        return whole with { Y = mFillReversed ? whole.YMax - height : whole.Y, Height = height };
    }

    /// <summary>
    /// Adds triangles that meet in the centre and cover a sector of the rectangle. The sector begins at the top and is
    /// as large as the fill amount.
    /// </summary>
    private void FillRadial(VertexBuilder builder, Rect area, Rect coordinates)
    {
        const int CENTER = 0;
        AddPoint(builder, area, coordinates, new Vector2(0.5f));
        // The directions of the top, the four corners and the top again, as fractions of a full turn.
        Span<float> stops = [0, 0.125f, 0.375f, 0.625f, 0.875f, 1];
        int lastPoint = 0;
        foreach (float stop in stops)
        {
            AddPoint(builder, area, coordinates, GetEdgePoint(Math.Min(stop, mFillAmount)));
            lastPoint++;
            bool isFirstEdgePoint = lastPoint == 1;
            if (!isFirstEdgePoint && mFillReversed)
                builder.AddTriangle(CENTER, lastPoint, lastPoint - 1);
            else if (!isFirstEdgePoint)
                builder.AddTriangle(CENTER, lastPoint - 1, lastPoint);
            if (stop >= mFillAmount)
                break;
        }
    }

    /// <summary>
    /// Returns the point on the edge of the unit square to which a clock hand in the centre of the square points. The
    /// hand begins at the top, and a value of 1 is a full turn.
    /// </summary>
    private Vector2 GetEdgePoint(float turn)
    {
        (float sin, float cos) = MathF.SinCos(turn * MathF.Tau);
        Vector2 direction = new Vector2(mFillReversed ? -sin : sin, cos);
        return new Vector2(0.5f) + direction * (0.5f / Math.Max(Math.Abs(direction.X), Math.Abs(direction.Y)));
    }

    /// <param name="part">The position in the area, as a fraction from 0 to 1 on each axis.</param>
    private void AddPoint(VertexBuilder builder, Rect area, Rect coordinates, Vector2 part)
    {
        builder.Vertices.Add(new UIVertex
        {
            Position = new Vector3(GetPointIn(area, part), 0),
            Coordinates = GetPointIn(coordinates, part),
            Color = Color,
            Normal = -Vector3.UnitZ,
            Tangent = new Vector4(1, 0, 0, -1),
        });
    }

    private static Vector2 GetPointIn(Rect rect, Vector2 part) => new Vector2(rect.X, rect.Y) + rect.Size * part;
}

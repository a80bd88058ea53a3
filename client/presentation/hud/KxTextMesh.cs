using System.Numerics;
using Engine;

namespace Kestrun;

/// <summary>A line of text above an entity.</summary>
public sealed class KxTextMesh(IHudSpace space) : KxHudMesh(space)
{
    /// <summary>Of the text that is built now.</summary>
    private static readonly List<Glyph> mGlyphs = [];

    private Font? mFont;
    private int mFontSize;
    private FontStyle mFontStyle;
    private string mText = "";
    private Vector2 mStart;
    private bool mHaveGlyphsMoved;

    /// <summary>So that it begins its next use with a new text.</summary>
    public override void Inactive()
    {
        base.Inactive();
        mFont = null;
    }

    public void SetText(string? text)
    {
        text ??= "";
        if (text == mText)
            return;
        mText = text;
        MarkMeshDirty();
    }

    public void SetFont(Font? font, int size, FontStyle style)
    {
        if (ReferenceEquals(font, mFont) && size == mFontSize && style == mFontStyle)
            return;
        (mFont, mFontSize, mFontStyle) = (font, size, style);
        MarkMeshDirty();
        MarkMaterialDirty();
    }

    /// <summary>All glyphs of a font have gone to other places in its texture.</summary>
    public void OnFontTextureRebuild(Font font)
    {
        if (font != mFont)
            return;
        mHaveGlyphsMoved = true;
        if (IsMeshDirty)
            return;
        MarkMeshDirty();
        ApplyModification();
    }

    protected override Material? UpdateMaterial() => Space.GetOrCreateFontMaterial(mFont, EffectType);

    protected override bool Prepare()
    {
        if (mFont == null)
        {
            LogHelper.Error("font is null.");
            return false;
        }
        do
        {
            // The last glyphs of a text can move its first ones.
            mHaveGlyphsMoved = false;
            FindGlyphs(mFont);
        }
        while (mHaveGlyphsMoved);
        Measure();
        return true;
    }

    protected override void Draw(Color color, float reach)
    {
        Texture texture = mFont!.Texture;
        Vector2 pen = mStart, density = new Vector2(Space.pixelScale) / new Vector2(texture.Width, texture.Height);
        foreach (Glyph glyph in mGlyphs)
        {
            Vector2 min = new Vector2(glyph.MinX, glyph.MinY) / Space.pixelScale;
            Vector2 max = new Vector2(glyph.MaxX, glyph.MaxY) / Space.pixelScale;
            if (min.X < max.X)
                AddCells(color, reach, [pen + min, pen + max], [glyph.LowerLeft, glyph.UpperRight], density);
            pen.X += glyph.Advance / Space.pixelScale;
        }
    }

    /// <summary>In the size in which they are seen, for only then they are sharp.</summary>
    private void FindGlyphs(Font font)
    {
        int size = Math.Max(1, (int)MathF.Round(mFontSize * Space.pixelScale));
        font.Request(mText, size, mFontStyle);
        mGlyphs.Clear();
        for (int i = 0; i < mText.Length; i++)
        {
            font.Glyph(mText, i, size, mFontStyle, out Glyph glyph);
            mGlyphs.Add(glyph);
        }
    }

    private void Measure()
    {
        if (mGlyphs.Count == 0)
            return;
        float width = 0, low = float.MaxValue, high = float.MinValue;
        foreach (Glyph glyph in mGlyphs)
        {
            width += glyph.Advance;
            (low, high) = (Math.Min(low, glyph.MinY), Math.Max(high, glyph.MaxY));
        }
        hudSize = new Vector2(width, high - low) / Space.pixelScale;
        // The foot of the lowest glyph is the lower edge, not the line on which they stand.
        mStart = CalcOriginOffset(hudSize) - new Vector2(0, low / Space.pixelScale);
    }
}

using System.Numerics;
using Engine;

namespace Kestrun;

/// <summary>A line of text above an entity.</summary>
public sealed class KxTextMesh(IHudSpace space) : KxHudMesh(space)
{
    /// <summary>The glyphs of the text that is being built.</summary>
    private static readonly List<Glyph> mGlyphs = [];

    private Font? mFont;
    private int mFontSize;
    private FontStyle mFontStyle;
    private string mText = "";
    /// <summary>The start of the base line, relative to the mesh's position.</summary>
    private Vector2 mPenStart;
    private bool mHaveGlyphsMoved;

    /// <summary>Deactivates the mesh and removes its font, so that the next use always rebuilds the text.</summary>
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
        mFont = font;
        mFontSize = size;
        mFontStyle = style;
        MarkMeshDirty();
        MarkMaterialDirty();
    }

    /// <summary>Called when a font has moved all its glyphs to other positions in its texture.</summary>
    public void OnFontTextureRebuild(Font font)
    {
        if (font != mFont)
            return;
        mHaveGlyphsMoved = true;
        // A text that is marked as changed is rebuilt anyway. It may even be loading its glyphs now (see PrepareMesh).
        if (IsMeshDirty)
            return;
        MarkMeshDirty();
        ApplyModification();
    }

    protected override Material? UpdateMaterial() => Space.GetOrCreateFontMaterial(mFont, EffectType);

    protected override bool PrepareMesh()
    {
        if (mFont == null)
        {
            LogHelper.Error("font is null.");
            return false;
        }

        do
        {
            // Loading the last glyphs can move the first ones, so repeat until nothing has moved.
            mHaveGlyphsMoved = false;
            LoadGlyphs(mFont);
        }
        while (mHaveGlyphsMoved);
        UpdateSize();
        return true;
    }

    protected override void DrawMesh(Color color, float outlineWidth)
    {
        Texture texture = mFont!.Texture;
        Vector2 density = new Vector2(Space.pixelScale) / new Vector2(texture.Width, texture.Height);
        Vector2 pen = mPenStart;
        foreach (Glyph glyph in mGlyphs)
        {
            Vector2 min = new Vector2(glyph.MinX, glyph.MinY) / Space.pixelScale;
            Vector2 max = new Vector2(glyph.MaxX, glyph.MaxY) / Space.pixelScale;
            bool isBlank = min.X >= max.X;
            if (!isBlank)
                AddCells(color, outlineWidth, [pen + min, pen + max], [glyph.LowerLeft, glyph.UpperRight], density);
            pen.X += glyph.Advance / Space.pixelScale;
        }
    }

    /// <summary>
    /// Loads the glyphs in the exact size in which the screen shows them, because they would be blurred in any other
    /// size.
    /// </summary>
    private void LoadGlyphs(Font font)
    {
        int size = Math.Max(1, (int)MathF.Round(mFontSize * Space.pixelScale));
        font.DrawGlyphs(mText, size, mFontStyle);
        mGlyphs.Clear();
        for (int i = 0; i < mText.Length; i++)
        {
            font.GetGlyph(mText, i, size, mFontStyle, out Glyph glyph);
            mGlyphs.Add(glyph);
        }
    }

    private void UpdateSize()
    {
        if (mGlyphs.Count == 0)
            return;
        float width = 0;
        float minY = float.MaxValue;
        float maxY = float.MinValue;
        foreach (Glyph glyph in mGlyphs)
        {
            width += glyph.Advance;
            minY = Math.Min(minY, glyph.MinY);
            maxY = Math.Max(maxY, glyph.MaxY);
        }
        hudSize = new Vector2(width, maxY - minY) / Space.pixelScale;
        // The lower edge of the text is that of its lowest glyph, not the base line.
        mPenStart = CalcOriginOffset(hudSize) - new Vector2(0, minY / Space.pixelScale);
    }
}

using System.Runtime.InteropServices;

namespace Engine;

/// <summary>Shows text, which can contain the tags color, size, b, i and quad.</summary>
public class Text : Graphic, ILayoutContent
{
    private string mValue = "";
    private Font? mFont;
    private int mFontSize = 20;
    private FontStyle mStyle;
    private TextAlign mAlign;
    private float mLineSpacing = 1;
    private bool mRich = true, mWrap = true, mOverflow = true, mBestFit;
    private int mMinSize = 12;
    /// <summary>The scale for which the glyphs were last drawn, in pixels per unit; 0 before the first time.</summary>
    private float mPixelsPerUnit;
    private Vector2? mScrollOffset;
    /// <summary>The results of the last measurement; -1 if the text must be measured again.</summary>
    private float mPreferredWidth = -1, mPreferredHeight = -1;
    /// <summary>The width of the rectangle for which the height was measured.</summary>
    private float mMeasuredWidth;

    public string Value { get => mValue; set => SetTextProperty(ref mValue, value ?? ""); }
    /// <summary>The font of the text; null for the engine's default font.</summary>
    public Font? Font { get => mFont; set => SetTextProperty(ref mFont, value); }
    public int FontSize { get => mFontSize; set => SetTextProperty(ref mFontSize, Math.Max(1, value)); }
    public FontStyle Style { get => mStyle; set => SetTextProperty(ref mStyle, value); }
    public TextAlign Align { get => mAlign; set => SetTextProperty(ref mAlign, value); }
    /// <summary>A factor for the distance between lines that the font defines.</summary>
    public float LineSpacing { get => mLineSpacing; set => SetTextProperty(ref mLineSpacing, value); }
    /// <summary>True if tags change the look of the text. Otherwise they are shown like other characters.</summary>
    public bool Rich { get => mRich; set => SetTextProperty(ref mRich, value); }
    /// <summary>True if lines are broken at the edge of the rectangle.</summary>
    public bool Wrap { get => mWrap; set => SetTextProperty(ref mWrap, value); }
    /// <summary>True if lines below the lower edge of the rectangle are visible.</summary>
    public bool Overflow { get => mOverflow; set => SetTextProperty(ref mOverflow, value); }
    /// <summary>
    /// True if the text shrinks until it fits into the rectangle, but not below <see cref="MinSize"/>.
    /// </summary>
    public bool BestFit { get => mBestFit; set => SetTextProperty(ref mBestFit, value); }
    public int MinSize { get => mMinSize; set => SetTextProperty(ref mMinSize, value); }
    public override Texture? MainTexture => FontOrDefault.Texture;

    /// <summary>The width of the text without wrapping.</summary>
    public virtual float PreferredWidth
    {
        get
        {
            if (mPreferredWidth < 0)
                mPreferredWidth = Generator.MeasureWidth(ShownText, GetSettings(default));
            return mPreferredWidth;
        }
    }

    /// <summary>The height of the text when it is wrapped at the width of the rectangle.</summary>
    public virtual float PreferredHeight
    {
        get
        {
            float width = Rect.Rect.Width;
            if (mPreferredHeight >= 0 && (mMeasuredWidth == width || !mWrap))
                return mPreferredHeight;
            mMeasuredWidth = width;
            mPreferredHeight = Generator.MeasureHeight(ShownText, GetSettings(new Vector2(width, 0)));
            return mPreferredHeight;
        }
    }

    public TextGenerator Generator { get; } = new();

    /// <summary>
    /// The distance by which a text field has scrolled its text; null for all other texts. If it is set, the text is
    /// cut off at the edges of its rectangle.
    /// </summary>
    internal Vector2? ScrollOffset { get => mScrollOffset; set => Change(ref mScrollOffset, value); }

    /// <summary>
    /// The text that is laid out. Classes with tags of their own override it and return the text without these tags.
    /// </summary>
    protected virtual string ShownText => mValue;

    private Font FontOrDefault => mFont == null ? Engine.Font.Default : mFont;

    /// <summary>Returns the settings with which this element lays out text in a rectangle of this size.</summary>
    public TextSettings GetSettings(Vector2 extents) => new()
    {
        Font = FontOrDefault,
        Size = mFontSize,
        Style = mStyle,
        Color = Color,
        Align = mAlign,
        LineSpacing = mLineSpacing,
        Rich = mRich,
        Wrap = mWrap,
        Overflow = mOverflow,
        BestFit = mBestFit,
        MinSize = mMinSize,
        Extents = extents,
        Pivot = Rect.Pivot,
        Scale = GetScale(),
    };

    /// <summary>
    /// Returns the scale for which the glyphs are drawn, in pixels per unit. Before the first drawing, this is the
    /// scale of the canvas.
    /// </summary>
    private float GetScale()
    {
        if (mPixelsPerUnit > 0)
            return mPixelsPerUnit;
        Canvas? canvas = Canvas;
        return canvas is null ? 1 : canvas.ScaleFactor;
    }

    protected override void OnFillMesh(VertexBuilder builder)
    {
        TextSettings settings = GetSettings(Rect.Rect.Size);
        mPixelsPerUnit = settings.Scale;
        Generator.Update(ShownText, settings);
        // The last four vertices only mark the end of the text.
        ReadOnlySpan<UIVertex> vertices = CollectionsMarshal.AsSpan(Generator.Vertices)[..^4];
        for (int i = 0; i < vertices.Length; i += 4)
            builder.AddQuad(vertices.Slice(i, 4));
        if (mScrollOffset is not { } scroll)
            return;
        foreach (ref UIVertex vertex in CollectionsMarshal.AsSpan(builder.Vertices))
            vertex.Position += new Vector3(scroll, 0);
        builder.ClipQuads(Rect.Rect);
    }

    internal override void OnActivated()
    {
        base.OnActivated();
        Font.Rebuilt += OnFontRebuilt;
        LayoutPass.MarkParentsDirty(Transform);
    }

    internal override void OnDeactivated()
    {
        base.OnDeactivated();
        Font.Rebuilt -= OnFontRebuilt;
    }

    internal override PixelSnap GetPixelSnap(float scale, out Vector2 origin)
    {
        origin = Generator.PixelOrigin;
        return IsDrawnFor(scale) ? PixelSnap.Whole : PixelSnap.None;
    }

    internal override void OnFrameWithoutMovement(float scale)
    {
        if (IsDrawnFor(scale) || scale <= 0)
            return;
        mPixelsPerUnit = scale;
        ResetPreferredSizes();
        MarkDirty();
    }

    private bool IsDrawnFor(float scale) => Math.Abs(scale - mPixelsPerUnit) < 1e-4f * scale;

    private void SetTextProperty<T>(ref T field, T value)
    {
        if (EqualityComparer<T>.Default.Equals(field, value))
            return;
        field = value;
        ResetPreferredSizes();
        MarkDirty();
    }

    private void ResetPreferredSizes()
    {
        mPreferredWidth = mPreferredHeight = -1;
        if (SceneObject is not null)
            LayoutPass.MarkParentsDirty(Transform);
    }

    private void OnFontRebuilt(Font font)
    {
        if (font != FontOrDefault)
            return;
        MarkDirty();
        CanvasSystem.RepeatUpdate();
    }
}

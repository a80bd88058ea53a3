using System.Runtime.InteropServices;

namespace Engine;

/// <summary>Text with the tags color, size, b, i and quad.</summary>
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
    /// <summary>Of the last drawing; 0 before the first.</summary>
    private float mPixelsPerUnit;
    private Vector2? mWindow;
    private float mPreferredWidth = -1, mPreferredHeight = -1, mMeasuredWidth;

    public string Value { get => mValue; set => ChangeText(ref mValue, value ?? ""); }
    /// <summary>None for the engine's own.</summary>
    public Font? Font { get => mFont; set => ChangeText(ref mFont, value); }
    public int FontSize { get => mFontSize; set => ChangeText(ref mFontSize, Math.Max(1, value)); }
    public FontStyle Style { get => mStyle; set => ChangeText(ref mStyle, value); }
    public TextAlign Align { get => mAlign; set => ChangeText(ref mAlign, value); }
    /// <summary>Times the font's own distance between lines.</summary>
    public float LineSpacing { get => mLineSpacing; set => ChangeText(ref mLineSpacing, value); }
    /// <summary>Reads tags.</summary>
    public bool Rich { get => mRich; set => ChangeText(ref mRich, value); }
    /// <summary>Breaks lines at the edge of the rectangle.</summary>
    public bool Wrap { get => mWrap; set => ChangeText(ref mWrap, value); }
    /// <summary>Shows lines that go beyond the lower edge.</summary>
    public bool Overflow { get => mOverflow; set => ChangeText(ref mOverflow, value); }
    /// <summary>Shrinks the text until it fits, not below <see cref="MinSize"/>.</summary>
    public bool BestFit { get => mBestFit; set => ChangeText(ref mBestFit, value); }
    public int MinSize { get => mMinSize; set => ChangeText(ref mMinSize, value); }
    public override Texture? MainTexture => FontOrDefault.Texture;

    /// <summary>Of the text on one line.</summary>
    public virtual float PreferredWidth
    {
        get
        {
            if (mPreferredWidth < 0)
                mPreferredWidth = Generator.PreferredWidth(ShownText, GetSettings(default));
            return mPreferredWidth;
        }
    }

    /// <summary>Of the text wrapped at the width of the rectangle.</summary>
    public virtual float PreferredHeight
    {
        get
        {
            float width = Rect.Rect.Width;
            if (mPreferredHeight >= 0 && (mMeasuredWidth == width || !mWrap))
                return mPreferredHeight;
            mMeasuredWidth = width;
            return mPreferredHeight = Generator.PreferredHeight(ShownText, GetSettings(new Vector2(width, 0)));
        }
    }

    public TextGenerator Generator { get; } = new();

    /// <summary>
    /// How far the text is moved behind its rectangle, which then cuts it off; for fields that scroll.
    /// </summary>
    internal Vector2? Window { get => mWindow; set => Change(ref mWindow, value); }

    /// <summary>What is laid out, for texts that read tags of their own.</summary>
    protected virtual string ShownText => mValue;

    private Font FontOrDefault => mFont == null ? Engine.Font.Default : mFont;

    /// <summary>How this element lays out a text in a rectangle of a size.</summary>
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
        Scale = mPixelsPerUnit > 0 ? mPixelsPerUnit : Canvas is { } canvas ? canvas.ScaleFactor : 1,
    };

    protected override void OnFillMesh(VertexBuilder builder)
    {
        TextSettings settings = GetSettings(Rect.Rect.Size);
        mPixelsPerUnit = settings.Scale;
        Generator.Populate(ShownText, settings);
        // The last four stand for the end of the text.
        ReadOnlySpan<UIVertex> vertices = CollectionsMarshal.AsSpan(Generator.Vertices)[..^4];
        for (int i = 0; i < vertices.Length; i += 4)
            builder.AddQuad(vertices.Slice(i, 4));
        if (mWindow is not { } scroll)
            return;
        foreach (ref UIVertex vertex in CollectionsMarshal.AsSpan(builder.Vertices))
            vertex.Position += new Vector3(scroll, 0);
        builder.TrimQuads(Rect.Rect);
    }

    internal override void Activated()
    {
        base.Activated();
        Font.Rebuilt += OnFontRebuilt;
        LayoutPass.MarkAround(Transform);
    }

    internal override void Deactivated()
    {
        base.Deactivated();
        Font.Rebuilt -= OnFontRebuilt;
    }

    internal override PixelSnap SnapAt(float scale, out Vector2 origin)
    {
        origin = Generator.PixelOrigin;
        return IsDrawnFor(scale) ? PixelSnap.Whole : PixelSnap.None;
    }

    internal override void SettledAt(float scale)
    {
        if (IsDrawnFor(scale) || scale <= 0)
            return;
        mPixelsPerUnit = scale;
        ForgetSizes();
        MarkDirty();
    }

    private bool IsDrawnFor(float scale) => Math.Abs(scale - mPixelsPerUnit) < 1e-4f * scale;

    private void ChangeText<T>(ref T field, T value)
    {
        if (EqualityComparer<T>.Default.Equals(field, value))
            return;
        field = value;
        ForgetSizes();
        MarkDirty();
    }

    private void ForgetSizes()
    {
        mPreferredWidth = mPreferredHeight = -1;
        if (SceneObject is not null)
            LayoutPass.MarkAround(Transform);
    }

    private void OnFontRebuilt(Font font)
    {
        if (font != FontOrDefault)
            return;
        MarkDirty();
        CanvasStage.AskAgain();
    }
}

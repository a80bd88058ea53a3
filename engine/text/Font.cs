namespace Engine;

/// <summary>
/// A typeface whose glyphs are drawn when they are first asked for. The atlas grows until all text on the screen fits;
/// then every glyph moves and <see cref="Rebuilt"/> says so.
/// </summary>
public sealed class Font : EngineObject
{
    /// <summary>
    /// Glyph boxes reach this many pixels beyond the ink, so that a shader can draw an outline inside them.
    /// </summary>
    private const int MARGIN = 1;
    /// <summary>From this size on old glyphs are thrown out before the atlas grows further.</summary>
    private const int ROOMY_ATLAS = 2048;
    /// <summary>Throwing out didn't help when it is asked for again after fewer frames than this.</summary>
    private const int FRAMES_BETWEEN_CLEARINGS = 300;
    private const int REPLACEMENT = 0xFFFD;
    /// <summary>
    /// Stands in for what no font has, emoji above all: among words a dot disturbs less than the font's crossed box.
    /// </summary>
    private const int STAND_IN = '·';

    /// <summary>In pixels; what is set larger is drawn at this size.</summary>
    internal const int LARGEST_SIZE = 512;

    private readonly record struct Key(int Character, int Size, FontStyle Style);
    private readonly record struct Source(FontFace Face, int Glyph, float Advance, bool IsKnown = true);
    private readonly record struct Place(short X, short Y, short Width, short Height, short MinX, short MinY,
        short Advance, bool IsKnown);

    private static Font? mDefault;

    private readonly FontFace mFace;
    private readonly GlyphAtlas mAtlas = new();
    private readonly Dictionary<int, Source> mSources = [];
    private readonly Dictionary<Key, Place> mPlaces = [];
    private Font? mFallback;
    private int mClearedFrame = -FRAMES_BETWEEN_CLEARINGS;
    private bool mTelling, mTellAgain, mFull;

    private Font(FontFace face) => mFace = face;

    /// <summary>From the bytes of a .ttf or .otf file; null when it isn't one.</summary>
    public static Font? Decode(string name, byte[] file) =>
        FontFace.Open(file) is { } face ? new Font(face) { Name = name } : null;

    /// <summary>The one that comes with the engine, for messages that must show before any bundle is open.</summary>
    public static Font Default => mDefault == null ? mDefault = LoadDefault() : mDefault;

    public Texture Texture => mAtlas.Texture;

    /// <summary>All glyphs of a font have moved in its texture: ask for them again.</summary>
    public static event Action<Font>? Rebuilt;

    /// <summary>Grows whenever the glyphs move.</summary>
    internal int Version { get; private set; }

    /// <summary>Where characters are looked up that this one lacks.</summary>
    public Font? Fallback
    {
        get => mFallback;
        set
        {
            if (ReferenceEquals(mFallback, value))
                return;
            for (Font? next = value; next != null; next = next.mFallback)
                if (next == this)
                    throw new ArgumentException($"The font {Name} can't stand in for itself.");
            mFallback = value;
            mSources.Clear();
            ForgetGlyphs();
            TellRebuilt();
        }
    }

    /// <summary>From the baseline to the top of a line, in whole pixels.</summary>
    public float Ascent(int size) => MathF.Round(mFace.Ascent * size);

    /// <summary>From one baseline to the next, in whole pixels.</summary>
    public float LineHeight(int size) => Ascent(size) + MathF.Round((mFace.Descent + mFace.LineGap) * size);

    public bool Has(int character) => FaceOf(character, out _) != null;

    /// <summary>Asks for all characters of a text at once, so that at most one rebuild happens.</summary>
    public void Request(string text, int size, FontStyle style = FontStyle.Normal)
    {
        int before = Version, seen;
        do
        {
            seen = Version;
            for (int i = 0; i < text.Length; i++)
                Locate(new Key(CharacterAt(text, i), Sound(size), style));
        }
        while (seen != Version);
        if (before != Version)
            TellRebuilt();
    }

    /// <summary>
    /// A character's place, drawn if need be. False when no font has it; then it is a dot's.
    /// </summary>
    public bool Glyph(int character, int size, FontStyle style, out Glyph glyph)
    {
        int before = Version;
        Place place = Locate(new Key(character, Sound(size), style));
        if (before != Version)
            TellRebuilt();

        float u = 1f / mAtlas.Width, v = 1f / mAtlas.Height;
        float left = place.X * u, right = (place.X + place.Width) * u;
        float low = place.Y * v, high = (place.Y + place.Height) * v;
        glyph = new Glyph
        {
            MinX = place.MinX,
            MinY = place.MinY,
            MaxX = place.MinX + place.Width,
            MaxY = place.MinY + place.Height,
            Advance = place.Advance,
            LowerLeft = new(left, low),
            UpperLeft = new(left, high),
            UpperRight = new(right, high),
            LowerRight = new(right, low),
        };
        return place.IsKnown;
    }

    /// <summary>
    /// The same for a position in a text, of which some characters take two: the second of them is nothing.
    /// </summary>
    public bool Glyph(ReadOnlySpan<char> text, int index, int size, FontStyle style, out Glyph glyph) =>
        Glyph(CharacterAt(text, index), size, style, out glyph);

    /// <summary>The way to the next character in whole pixels, without drawing anything.</summary>
    internal float Advance(int character, int size, FontStyle style)
    {
        float advance = SourceOf(character).Advance * size;
        if (advance > 0 && (style & FontStyle.Bold) != 0)
            advance += size / 24f;
        return MathF.Round(advance);
    }

    /// <summary>How much two neighbours move together, in whole pixels.</summary>
    internal float Kerning(int left, int right, int size)
    {
        Source a = SourceOf(left), b = SourceOf(right);
        return a.Face == b.Face ? MathF.Round(a.Face.Kerning(a.Glyph, b.Glyph) * size) : 0;
    }

    /// <summary>The character that starts at a position of a text; a pair's second half counts as nothing.</summary>
    internal static int CharacterAt(ReadOnlySpan<char> text, int index)
    {
        char c = text[index];
        if (!char.IsSurrogate(c))
            return c;
        if (char.IsHighSurrogate(c) && index + 1 < text.Length && char.IsLowSurrogate(text[index + 1]))
            return char.ConvertToUtf32(c, text[index + 1]);
        return char.IsLowSurrogate(c) && index > 0 && char.IsHighSurrogate(text[index - 1]) ? 0 : REPLACEMENT;
    }

    internal static void Reset()
    {
        mDefault = null;
        Rebuilt = null;
    }

    internal override void Released() => Destroy(mAtlas.Texture);

    private static int Sound(int size) => Math.Clamp(size, 1, LARGEST_SIZE);

    private static Font LoadDefault()
    {
        using Stream stream = typeof(Font).Assembly.GetManifestResourceStream("DejaVuSans.ttf")!;
        byte[] file = new byte[stream.Length];
        stream.ReadExactly(file);
        return Decode("Default", file)!;
    }

    private Place Locate(Key key)
    {
        if (mPlaces.TryGetValue(key, out Place place))
            return place;

        Source source = SourceOf(key.Character);
        place = new Place { Advance = (short)Advance(key.Character, key.Size, key.Style), IsKnown = source.IsKnown };
        if (source.Advance > 0
            && source.Face.Draw(source.Glyph, key.Character, key.Size, key.Style, out GlyphPicture ink)
            && FindRoom(ink.Width + MARGIN * 2, ink.Height + MARGIN * 2, out int x, out int y))
        {
            mAtlas.Write(x + MARGIN, y + MARGIN, ink);
            place = place with
            {
                X = (short)x,
                Y = (short)y,
                Width = (short)(ink.Width + MARGIN * 2),
                Height = (short)(ink.Height + MARGIN * 2),
                MinX = (short)(ink.X - MARGIN),
                MinY = (short)(ink.Y - MARGIN),
            };
        }
        mPlaces[key] = place;
        return place;
    }

    /// <summary>
    /// Makes room where there is none. Text that left the screen long ago fills a large atlas, so that is thrown out
    /// first; whatever is still shown asks again. If that doesn't last, the atlas must grow.
    /// </summary>
    private bool FindRoom(int width, int height, out int x, out int y)
    {
        while (!mAtlas.TryPlace(width, height, out x, out y))
        {
            bool clearedLately = Time.Frame - mClearedFrame < FRAMES_BETWEEN_CLEARINGS;
            if (mAtlas.CanGrow && (mAtlas.Width < ROOMY_ATLAS || clearedLately))
            {
                mAtlas.Grow();
                Version++;
            }
            else if (!clearedLately)
            {
                ForgetGlyphs();
            }
            else
            {
                if (!mFull)
                    Log.Error($"The font {Name} has no room for more glyphs.");
                mFull = true;
                return false;
            }
        }
        return true;
    }

    private void ForgetGlyphs()
    {
        mClearedFrame = Time.Frame;
        mPlaces.Clear();
        mAtlas.Clear();
        Version++;
    }

    /// <summary>Listeners ask for their glyphs again, which can move all of them once more.</summary>
    private void TellRebuilt()
    {
        mTellAgain = true;
        if (mTelling)
            return;
        mTelling = true;
        while (mTellAgain)
        {
            mTellAgain = false;
            Guard.Run(Rebuilt, this);
        }
        mTelling = false;
    }

    private Source SourceOf(int character)
    {
        if (mSources.TryGetValue(character, out Source source))
            return source;

        if (IsInvisible(character))
            source = new Source(mFace, 0, 0);
        else if (FaceOf(character, out int glyph) is { } face)
            source = new Source(face, glyph, face.Advance(glyph));
        else
            source = StandIn();
        if (character == '\t')
            source = source with { Advance = SourceOf(' ').Advance * 4 };
        return mSources[character] = source;
    }

    private Source StandIn()
    {
        FontFace face = FaceOf(STAND_IN, out int dot) ?? mFace;
        return new Source(face, dot, face.Advance(dot), IsKnown: false);
    }

    private FontFace? FaceOf(int character, out int glyph)
    {
        glyph = mFace.Find(character);
        if (glyph != 0)
            return mFace;
        return mFallback == null ? null : mFallback.FaceOf(character, out glyph);
    }

    /// <summary>Control characters, joiners, direction marks, and what selects a variant or the skin of an emoji.</summary>
    private static bool IsInvisible(int c) =>
        c < ' ' || c is >= 0x7F and < 0xA0 or 0xAD or >= 0x200B and <= 0x200F or >= 0x2028 and <= 0x202E
            or >= 0x2060 and <= 0x206F or >= 0xFE00 and <= 0xFE0F or 0xFEFF
            or >= 0x1F3FB and <= 0x1F3FF or >= 0xE0000 and <= 0xE0FFF;
}

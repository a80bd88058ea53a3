namespace Engine;

/// <summary>
/// A typeface. Each glyph, the image of a character, is drawn into a texture on first use. When the texture has to
/// grow, the texture coordinates of all glyphs change, and <see cref="Rebuilt"/> is raised.
/// </summary>
public sealed class Font : EngineObject
{
    /// <summary>
    /// The number of empty pixels on each side of the letter in its glyph, so that a shader can draw an outline there.
    /// </summary>
    private const int MARGIN = 1;
    /// <summary>The width in pixels from which a full texture is cleared before it grows further.</summary>
    private const int LARGE_ATLAS_SIZE = 2048;
    /// <summary>
    /// If the texture is full again within this number of frames after it was cleared, it grows instead.
    /// </summary>
    private const int FRAMES_BETWEEN_CLEARINGS = 300;
    private const int REPLACEMENT_CHARACTER = 0xFFFD;
    /// <summary>
    /// The character that is drawn for characters that no font has, mostly emoji. Fonts have a crossed box for this
    /// purpose, but a dot disturbs less between words.
    /// </summary>
    private const int PLACEHOLDER = '·';

    /// <summary>
    /// The largest font size in pixels in which glyphs are drawn. Text with a larger size is drawn in this size.
    /// </summary>
    internal const int MAX_SIZE = 512;

    private readonly record struct Key(int Character, int Size, FontStyle Style);

    /// <summary>The font file that has a character, and the number of its glyph there.</summary>
    /// <param name="Advance">The distance to the next character, as a fraction of the font size.</param>
    /// <param name="IsKnown">False for a placeholder, because no font has the character.</param>
    private readonly record struct Source(FontFace Face, int Glyph, float Advance, bool IsKnown = true);

    /// <summary>
    /// The position and the size of a glyph in the texture, and its position relative to the start of the character on the
    /// baseline (MinX, MinY). All lengths are in pixels.
    /// </summary>
    private readonly record struct CachedGlyph(short X, short Y, short Width, short Height, short MinX, short MinY,
        short Advance, bool IsKnown);

    private static Font? mDefault;

    private readonly FontFace mFace;
    private readonly GlyphAtlas mAtlas = new();
    private readonly Dictionary<int, Source> mSources = [];
    private readonly Dictionary<Key, CachedGlyph> mGlyphs = [];
    private Font? mFallback;
    /// <summary>The frame in which the texture was cleared last.</summary>
    private int mClearedFrame = -FRAMES_BETWEEN_CLEARINGS;
    private bool mIsRaisingRebuilt, mMustRaiseRebuilt, mHasLoggedFull;

    private Font(FontFace face) => mFace = face;

    /// <summary>
    /// Creates a font from the bytes of a .ttf or .otf file. Returns null if they aren't a valid font.
    /// </summary>
    public static Font? Decode(string name, byte[] file)
    {
        FontFace? face = FontFace.Open(file);
        return face is null ? null : new Font(face) { Name = name };
    }

    /// <summary>The font that comes with the engine, for messages that are shown before any bundle is open.</summary>
    public static Font Default
    {
        get
        {
            if (mDefault == null)
                mDefault = LoadDefault();
            return mDefault;
        }
    }

    public Texture Texture => mAtlas.Texture;

    /// <summary>
    /// Raised when the glyphs of a font have new texture coordinates, or were removed from the texture. Code that shows
    /// text must then request its glyphs again.
    /// </summary>
    public static event Action<Font>? Rebuilt;

    /// <summary>Increases whenever the glyphs get new texture coordinates or are removed from the texture.</summary>
    internal int Version { get; private set; }

    /// <summary>The font that draws the characters that this one doesn't have.</summary>
    public Font? Fallback
    {
        get => mFallback;
        set
        {
            if (ReferenceEquals(mFallback, value))
                return;
            for (Font? next = value; next != null; next = next.mFallback)
                if (next == this)
                    throw new ArgumentException($"The font {Name} can't be its own fallback.");
            mFallback = value;
            mSources.Clear();
            ClearGlyphs();
            RaiseRebuilt();
        }
    }

    /// <summary>Returns the height of a line above its baseline, in whole pixels.</summary>
    public float GetAscent(int size) => MathF.Round(mFace.Ascent * size);

    /// <summary>Returns the distance between the baselines of two lines, in whole pixels.</summary>
    public float GetLineHeight(int size) => GetAscent(size) + MathF.Round((mFace.Descent + mFace.LineGap) * size);

    public bool HasCharacter(int character) => FindFace(character, out _) != null;

    /// <summary>
    /// Draws all characters of a text into the texture at once, so that <see cref="Rebuilt"/> is raised at most once.
    /// </summary>
    public void DrawGlyphs(string text, int size, FontStyle style = FontStyle.Normal)
    {
        int originalVersion = Version, previousVersion;
        // Drawing a character can remove the others from the texture. In that case draw them again.
        do
        {
            previousVersion = Version;
            for (int i = 0; i < text.Length; i++)
                GetOrDrawGlyph(new Key(GetCharacter(text, i), ClampSize(size), style));
        }
        while (Version != previousVersion);
        if (Version != originalVersion)
            RaiseRebuilt();
    }

    /// <summary>
    /// Gets the size and the texture coordinates of a character's glyph. Draws the glyph first if necessary. Returns
    /// false if no font has the character. The glyph is then a dot.
    /// </summary>
    public bool GetGlyph(int character, int size, FontStyle style, out Glyph glyph)
    {
        int previousVersion = Version;
        CachedGlyph cached = GetOrDrawGlyph(new Key(character, ClampSize(size), style));
        if (Version != previousVersion)
            RaiseRebuilt();

        // Texture coordinates go from 0 to 1.
        float u = 1f / mAtlas.Width, v = 1f / mAtlas.Height;
        float left = cached.X * u, right = (cached.X + cached.Width) * u;
        float low = cached.Y * v, high = (cached.Y + cached.Height) * v;
        glyph = new Glyph
        {
            MinX = cached.MinX,
            MinY = cached.MinY,
            MaxX = cached.MinX + cached.Width,
            MaxY = cached.MinY + cached.Height,
            Advance = cached.Advance,
            LowerLeft = new(left, low),
            UpperLeft = new(left, high),
            UpperRight = new(right, high),
            LowerRight = new(right, low),
        };
        return cached.IsKnown;
    }

    /// <summary>
    /// Gets the glyph of the character at a position in a text. Some characters, such as emoji, take two positions in
    /// the text; the glyph for the second one is empty.
    /// </summary>
    public bool GetGlyph(ReadOnlySpan<char> text, int index, int size, FontStyle style, out Glyph glyph) =>
        GetGlyph(GetCharacter(text, index), size, style, out glyph);

    /// <summary>
    /// Returns the distance from the start of a character to that of the next one, in whole pixels. Doesn't draw the
    /// glyph.
    /// </summary>
    internal float GetAdvance(int character, int size, FontStyle style)
    {
        float advance = GetGlyphSource(character).Advance * size;
        // Bold letters need a little more room.
        if (advance > 0 && (style & FontStyle.Bold) != 0)
            advance += size / 24f;
        return MathF.Round(advance);
    }

    /// <summary>
    /// Returns by how many pixels the distance between two particular characters differs from the usual distance. The
    /// result is negative if they are closer together.
    /// </summary>
    internal float GetKerning(int left, int right, int size)
    {
        Source a = GetGlyphSource(left), b = GetGlyphSource(right);
        return a.Face == b.Face ? MathF.Round(a.Face.GetKerning(a.Glyph, b.Glyph) * size) : 0;
    }

    /// <summary>
    /// Returns the character that starts at a position of a text, or 0 for the second half of a surrogate pair.
    /// </summary>
    internal static int GetCharacter(ReadOnlySpan<char> text, int index)
    {
        char c = text[index];
        if (!char.IsSurrogate(c))
            return c;
        if (char.IsHighSurrogate(c) && index + 1 < text.Length && char.IsLowSurrogate(text[index + 1]))
            return char.ConvertToUtf32(c, text[index + 1]);
        // The first half of a pair already stands for the whole character, so the second half draws nothing (0).
        bool isSecondHalf = char.IsLowSurrogate(c) && index > 0 && char.IsHighSurrogate(text[index - 1]);
        return isSecondHalf ? 0 : REPLACEMENT_CHARACTER;
    }

    internal static void Reset()
    {
        mDefault = null;
        Rebuilt = null;
    }

    internal override void OnReleased() => Destroy(mAtlas.Texture);

    private static int ClampSize(int size) => Math.Clamp(size, 1, MAX_SIZE);

    private static Font LoadDefault()
    {
        using Stream stream = typeof(Font).Assembly.GetManifestResourceStream("DejaVuSans.ttf")!;
        byte[] file = new byte[stream.Length];
        stream.ReadExactly(file);
        return Decode("Default", file)!;
    }

    private CachedGlyph GetOrDrawGlyph(Key key)
    {
        if (mGlyphs.TryGetValue(key, out CachedGlyph cached))
            return cached;

        Source source = GetGlyphSource(key.Character);
        cached = new CachedGlyph { Advance = (short)GetAdvance(key.Character, key.Size, key.Style), IsKnown = source.IsKnown };
        if (source.Advance > 0)
            cached = DrawGlyph(key, source, cached);
        mGlyphs[key] = cached;
        return cached;
    }

    /// <summary>
    /// Draws a glyph into the texture, and adds its position and size to the given entry. Returns the entry unchanged if
    /// the glyph is empty or the texture is full.
    /// </summary>
    private CachedGlyph DrawGlyph(Key key, in Source source, in CachedGlyph entry)
    {
        bool isDrawn = source.Face.Draw(source.Glyph, key.Character, key.Size, key.Style, out GlyphImage image);
        if (!isDrawn)
            return entry;
        int width = image.Width + MARGIN * 2, height = image.Height + MARGIN * 2;
        bool hasRoom = FindRoom(width, height, out int x, out int y);
        if (!hasRoom)
            return entry;

        mAtlas.Write(x + MARGIN, y + MARGIN, image);
        return entry with
        {
            X = (short)x,
            Y = (short)y,
            Width = (short)width,
            Height = (short)height,
            MinX = (short)(image.X - MARGIN),
            MinY = (short)(image.Y - MARGIN),
        };
    }

    /// <summary>
    /// Finds room for a glyph in the texture. A small texture grows when it is full. A large one is cleared first,
    /// because most of its glyphs may belong to text that is no longer visible. Visible text requests its glyphs again.
    /// If the texture is soon full again, it grows too.
    /// </summary>
    private bool FindRoom(int width, int height, out int x, out int y)
    {
        while (!mAtlas.TryReserve(width, height, out x, out y))
        {
            // Most glyphs in a large texture may belong to text that is no longer visible, so clear it first. If it is
            // soon full again, the visible text needs more room.
            bool wasClearedRecently = Time.Frame - mClearedFrame < FRAMES_BETWEEN_CLEARINGS;
            bool isSmall = mAtlas.Width < LARGE_ATLAS_SIZE;
            if (mAtlas.CanGrow && (isSmall || wasClearedRecently))
            {
                mAtlas.Grow();
                Version++;
            }
            else if (!wasClearedRecently)
            {
                ClearGlyphs();
            }
            else
            {
                if (!mHasLoggedFull)
                    Log.Error($"The font {Name} has no room for more glyphs.");
                mHasLoggedFull = true;
                return false;
            }
        }
        return true;
    }

    private void ClearGlyphs()
    {
        mClearedFrame = Time.Frame;
        mGlyphs.Clear();
        mAtlas.Clear();
        Version++;
    }

    /// <summary>
    /// Raises <see cref="Rebuilt"/>. The listeners request their glyphs again, which can change the texture coordinates
    /// once more. In that case the event is raised again.
    /// </summary>
    private void RaiseRebuilt()
    {
        // If a listener causes this call, the loop of the first call raises the event again.
        mMustRaiseRebuilt = true;
        if (mIsRaisingRebuilt)
            return;
        mIsRaisingRebuilt = true;
        while (mMustRaiseRebuilt)
        {
            mMustRaiseRebuilt = false;
            Guard.Run(Rebuilt, this);
        }
        mIsRaisingRebuilt = false;
    }

    /// <summary>Returns the font file and the glyph for a character, from the cache if possible.</summary>
    private Source GetGlyphSource(int character)
    {
        if (mSources.TryGetValue(character, out Source source))
            return source;

        source = FindSource(character);
        // A tab is as wide as four spaces.
        if (character == '\t')
            source = source with { Advance = GetGlyphSource(' ').Advance * 4 };
        mSources[character] = source;
        return source;
    }

    private Source FindSource(int character)
    {
        if (IsInvisible(character))
            return new Source(mFace, Glyph: 0, Advance: 0);
        FontFace? face = FindFace(character, out int glyph);
        return face is null ? GetPlaceholder() : new Source(face, glyph, face.GetAdvance(glyph));
    }

    private Source GetPlaceholder()
    {
        FontFace face = FindFace(PLACEHOLDER, out int dot) ?? mFace;
        return new Source(face, dot, face.GetAdvance(dot), IsKnown: false);
    }

    /// <summary>Returns the font file that has a character, from this font or its fallbacks; null if none has.</summary>
    private FontFace? FindFace(int character, out int glyph)
    {
        glyph = mFace.FindGlyph(character);
        if (glyph != 0)
            return mFace;
        return mFallback == null ? null : mFallback.FindFace(character, out glyph);
    }

    /// <summary>
    /// Returns true for characters without a glyph: control characters, joiners, direction marks, and the characters
    /// that select a variant or the skin tone of an emoji.
    /// </summary>
    private static bool IsInvisible(int c) =>
        c < ' ' || c is >= 0x7F and < 0xA0 or 0xAD or >= 0x200B and <= 0x200F or >= 0x2028 and <= 0x202E
            or >= 0x2060 and <= 0x206F or >= 0xFE00 and <= 0xFE0F or 0xFEFF
            or >= 0x1F3FB and <= 0x1F3FF or >= 0xE0000 and <= 0xE0FFF;
}

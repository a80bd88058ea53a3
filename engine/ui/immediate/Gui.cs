namespace Engine;

/// <summary>
/// Controls for tools, asked for anew in every <see cref="Behaviour.OnGui"/>: each is drawn over everything else and
/// answers at once what the player did with it. Lengths in pixels from the upper left.
/// </summary>
/// <remarks>
/// Controls go below one another, in a row beside one another. There a label, a toggle and a button are as wide as their
/// text; toolbars and text fields take what is left. Groups, rows and columns last until they are disposed.
/// </remarks>
public static class Gui
{
    private const float LINE = 20, BOX = 12, MARGIN = 6;

    private static readonly Color mText = new(0.95f, 0.93f, 0.88f), mOutline = new(0.05f, 0.06f, 0.1f, 0.3f);
    private static readonly Color mPlain = new(0.13f, 0.15f, 0.2f, 0.85f), mHovered = new(0.25f, 0.29f, 0.37f, 0.9f);
    private static readonly Color mChosen = new(0.64f, 0.45f, 0.15f, 0.95f), mMarked = new(0.3f, 0.5f, 0.8f, 0.6f);

    private static readonly GuiLayout mLayout = new();
    private static readonly GuiSheet mSheet = new();
    private static readonly TextEditor mEditor = new();
    private static readonly KeyRepeat mKeys = new();

    /// <summary>Controls are known by their places: the one that the mouse went down on, and the one written in.</summary>
    private static Rect? mPressed, mFocused;

    /// <summary>Where the mouse was of use in the last frame.</summary>
    private static readonly List<Rect> mTaken = [];

    /// <summary>None for the engine's own.</summary>
    public static Font? Font { get; set; }

    /// <summary>The player writes into a field, so keys have no other meaning.</summary>
    public static bool IsWriting => mFocused is not null && mTaken.Contains(mFocused.Value);

    /// <summary>Whether the mouse at this place of the screen, which counts from below, means a control.</summary>
    public static bool Covers(Vector2 place)
    {
        place.Y = Screen.Height - place.Y;
        return mTaken.Exists(taken => taken.Contains(place));
    }

    /// <summary>A part of the group around it that cuts off what leaves it.</summary>
    public static Scope Group(Rect area)
    {
        mLayout.BeginGroup(area);
        return default;
    }

    public static Scope Row(float width)
    {
        mLayout.Begin(width, isRow: true);
        return default;
    }

    public static Scope Column(float width)
    {
        mLayout.Begin(width, isRow: false);
        return default;
    }

    public static void Label(string text) => Write(text, mLayout.Take(LINE, mSheet.WidthOf(text)));

    /// <summary>At a place of its own in the group.</summary>
    public static void Label(Rect place, string text) => Write(text, mLayout.InGroup(place));

    /// <summary>True when it was clicked.</summary>
    public static bool Button(string text, float height = LINE)
    {
        float width = mSheet.WidthOf(text) + MARGIN * 2;
        return Press(mLayout.IsRow ? mLayout.Take(height, width) : mLayout.Take(height), text);
    }

    /// <summary>Whether it is on now.</summary>
    public static bool Toggle(bool on, string text)
    {
        Rect place = mLayout.Take(LINE, BOX + MARGIN + mSheet.WidthOf(text));
        var box = new Rect(place.X, place.Y + (LINE - BOX) / 2, BOX, BOX);
        bool isClicked = IsClicked(place, out bool isHovered);
        mSheet.AddBox(box, isHovered ? mHovered : mPlain, mLayout.Clip);
        if (on)
            mSheet.AddBox(new(box.X + 3, box.Y + 3, BOX - 6, BOX - 6), mText, mLayout.Clip);
        Write(text, place with { X = place.X + BOX + MARGIN, Width = place.Width - BOX - MARGIN });
        return on ^ isClicked;
    }

    /// <summary>Which of the buttons is chosen now.</summary>
    public static int Toolbar(int chosen, ReadOnlySpan<string> options)
    {
        Rect place = mLayout.Take(LINE);
        float width = place.Width / options.Length;
        for (int i = 0; i < options.Length; i++)
            if (Press(new(place.X + width * i, place.Y, width - 1, LINE), options[i], i == chosen))
                chosen = i;
        return chosen;
    }

    /// <summary>The text as the player has changed it.</summary>
    public static string TextField(string text)
    {
        Rect place = mLayout.Take(LINE);
        mTaken.Add(place);
        if (Input.GetMouseButtonDown(0) && IsOver(place))
        {
            mFocused = place;
            mEditor.Set(text);
            mEditor.SelectAll();
        }
        mSheet.AddBox(place, mFocused == place ? mHovered : mPlain, mLayout.Clip);
        if (mFocused == place)
            text = Edit(text, place);
        Write(text, place with { X = place.X + MARGIN });
        return text;
    }

    /// <summary>Lets the behaviours ask for their controls, and draws them.</summary>
    internal static void Run()
    {
        mLayout.Begin();
        mTaken.Clear();
        Behaviours.Gui();
        mSheet.Paint();
        if (!Input.GetMouseButton(0))
            mPressed = null;
    }

    internal static void Reset()
    {
        mSheet.Free();
        mPressed = mFocused = null;
        mTaken.Clear();
        Font = null;
    }

    private static bool IsOver(Rect place)
    {
        var mouse = new Vector2(Input.MousePosition.X, Screen.Height - Input.MousePosition.Y);
        return place.Contains(mouse) && mLayout.Clip.Contains(mouse);
    }

    private static bool IsClicked(Rect place, out bool isHovered)
    {
        mTaken.Add(place);
        isHovered = IsOver(place);
        if (isHovered && Input.GetMouseButtonDown(0))
            (mPressed, mFocused) = (place, null);
        return isHovered && mPressed == place && Input.GetMouseButtonUp(0);
    }

    private static bool Press(Rect place, string text, bool isChosen = false)
    {
        bool isClicked = IsClicked(place, out bool isHovered);
        mSheet.AddBox(place, isChosen || mPressed == place ? mChosen : isHovered ? mHovered : mPlain, mLayout.Clip);
        Write(text, place with { X = place.X + MathF.Max(MARGIN, (place.Width - mSheet.WidthOf(text)) / 2) });
        return isClicked;
    }

    private static void Write(string text, Rect place)
    {
        // Dark on all sides, so that it can be read over snow too.
        for (int x = -1; x <= 1; x++)
            for (int y = -1; y <= 1; y++)
                mSheet.AddText(text, place with { X = place.X + x, Y = place.Y + y }, mOutline, mLayout.Clip);
        mSheet.AddText(text, place, mText, mLayout.Clip);
    }

    private static string Edit(string text, Rect place)
    {
        // Whoever asks for the field may have refused the last change.
        if (mEditor.Text != text)
            mEditor.Set(text);
        bool selecting = Input.GetKey(Key.LeftShift) || Input.GetKey(Key.RightShift);
        if (mKeys.IsDue(Key.Left))
            mEditor.Step(-1, word: false, selecting);
        if (mKeys.IsDue(Key.Right))
            mEditor.Step(1, word: false, selecting);
        if (mKeys.IsDue(Key.Backspace))
            mEditor.Delete(-1, word: false);
        if (mKeys.IsDue(Key.Delete))
            mEditor.Delete(1, word: false);
        if (Input.Typed.Length > 0)
            mEditor.Insert(Input.Typed);
        if (Input.GetKeyDown(Key.Enter) || Input.GetKeyDown(Key.Escape))
            mFocused = null;

        float start = place.X + MARGIN + mSheet.WidthOf(mEditor.Text.AsSpan(0, mEditor.Start));
        float width = MathF.Max(1, mSheet.WidthOf(mEditor.Selected));
        mSheet.AddBox(new(start, place.Y + 3, width, LINE - 6), width > 1 ? mMarked : mText, mLayout.Clip);
        return mEditor.Text;
    }

    /// <summary>Ends what was begun last.</summary>
    public readonly ref struct Scope
    {
        public void Dispose() => mLayout.End();
    }
}

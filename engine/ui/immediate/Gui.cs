namespace Engine;

/// <summary>
/// Controls for developer tools. Call them in <see cref="Behaviour.OnGui"/> in every frame: each call draws a control
/// over everything else, and returns what the player did with it. Positions are in pixels from the upper left.
/// </summary>
/// <remarks>
/// Controls are placed one below the other, or side by side in a row. In a row, labels, toggles and buttons are as wide
/// as their text, and toolbars and text fields take the remaining width. Groups, rows and columns end when they are
/// disposed.
/// </remarks>
public static class Gui
{
    private const float LINE_HEIGHT = 20, BOX_SIZE = 12, MARGIN = 6;
    /// <summary>The distance between the edge of a toggle's box and the mark inside it.</summary>
    private const float MARK_INSET = 3;
    /// <summary>The distance between the edge of a text field and its caret or selection.</summary>
    private const float CARET_INSET = 3;

    private static readonly Color mTextColor = new(0.95f, 0.93f, 0.88f), mOutlineColor = new(0.05f, 0.06f, 0.1f, 0.3f);
    private static readonly Color mPlainColor = new(0.13f, 0.15f, 0.2f, 0.85f), mHoveredColor = new(0.25f, 0.29f, 0.37f, 0.9f);
    private static readonly Color mSelectedColor = new(0.64f, 0.45f, 0.15f, 0.95f);
    private static readonly Color mTextSelectionColor = new(0.3f, 0.5f, 0.8f, 0.6f);

    private static readonly GuiLayout mLayout = new();
    private static readonly GuiMesh mMesh = new();
    private static readonly TextEditor mEditor = new();
    private static readonly KeyRepeat mKeys = new();

    /// <summary>
    /// The control on which the mouse button was pressed, and the text field that is being edited. Controls are
    /// identified by their rectangles.
    /// </summary>
    private static Rect? mPressed, mFocused;

    /// <summary>The rectangles of the controls that react to the mouse.</summary>
    private static readonly List<Rect> mControls = [];

    /// <summary>The font of all controls; null for the engine's default font.</summary>
    public static Font? Font { get; set; }

    /// <summary>True while the player writes into a text field. Other code must then ignore the keys.</summary>
    public static bool IsWriting => mFocused is not null && mControls.Contains(mFocused.Value);

    /// <summary>
    /// Returns true if there is a control at a point of the screen, in pixels from the lower left corner.
    /// </summary>
    public static bool Covers(Vector2 point)
    {
        point.Y = Screen.Height - point.Y;
        return mControls.Exists(control => control.Contains(point));
    }

    /// <summary>Begins a group within the current one. Its controls are cut off at the edges of the area.</summary>
    public static Scope Group(Rect area)
    {
        mLayout.BeginGroup(area);
        return default;
    }

    public static Scope Row(float width)
    {
        mLayout.BeginRowOrColumn(width, isRow: true);
        return default;
    }

    public static Scope Column(float width)
    {
        mLayout.BeginRowOrColumn(width, isRow: false);
        return default;
    }

    public static void Label(string text) => DrawText(text, mLayout.PlaceControl(LINE_HEIGHT, mMesh.MeasureWidth(text)));

    /// <summary>Draws a label at a given place in the current group.</summary>
    public static void Label(Rect area, string text) => DrawText(text, mLayout.ToScreen(area));

    /// <summary>Draws a button. Returns true if the player has clicked it.</summary>
    public static bool Button(string text, float height = LINE_HEIGHT)
    {
        float? width = mLayout.IsRow ? mMesh.MeasureWidth(text) + MARGIN * 2 : null;
        return DrawButton(mLayout.PlaceControl(height, width), text);
    }

    /// <summary>Draws a control that the player can switch on and off. Returns its new state.</summary>
    public static bool Toggle(bool on, string text)
    {
        Rect area = mLayout.PlaceControl(LINE_HEIGHT, BOX_SIZE + MARGIN + mMesh.MeasureWidth(text));
        var box = new Rect(area.X, area.Y + (LINE_HEIGHT - BOX_SIZE) / 2, BOX_SIZE, BOX_SIZE);
        bool isClicked = HandleMouse(area, out bool isHovered);
        mMesh.AddBox(box, isHovered ? mHoveredColor : mPlainColor, mLayout.Clip);
        if (on)
        {
            const float MARK_SIZE = BOX_SIZE - 2 * MARK_INSET;
            mMesh.AddBox(new(box.X + MARK_INSET, box.Y + MARK_INSET, MARK_SIZE, MARK_SIZE), mTextColor, mLayout.Clip);
        }
        DrawText(text, area with { X = area.X + BOX_SIZE + MARGIN, Width = area.Width - BOX_SIZE - MARGIN });
        return isClicked ? !on : on;
    }

    /// <summary>Draws a row of options, one of which is selected. Returns the index of the selected option.</summary>
    public static int Toolbar(int selected, ReadOnlySpan<string> options)
    {
        Rect area = mLayout.PlaceControl(LINE_HEIGHT);
        float width = area.Width / options.Length;
        for (int i = 0; i < options.Length; i++)
        {
            var button = new Rect(area.X + width * i, area.Y, width - 1, LINE_HEIGHT);
            bool isClicked = DrawButton(button, options[i], isSelected: i == selected);
            if (isClicked)
                selected = i;
        }
        return selected;
    }

    /// <summary>Draws a text field. Returns the text with the player's changes.</summary>
    public static string TextField(string text)
    {
        Rect area = mLayout.PlaceControl(LINE_HEIGHT);
        mControls.Add(area);
        if (Input.GetMouseButtonDown(0) && IsOver(area))
        {
            mFocused = area;
            mEditor.Set(text);
            mEditor.SelectAll();
        }
        mMesh.AddBox(area, mFocused == area ? mHoveredColor : mPlainColor, mLayout.Clip);
        if (mFocused == area)
            text = EditText(text, area);
        DrawText(text, area with { X = area.X + MARGIN });
        return text;
    }

    /// <summary>Calls the OnGui hooks of all behaviours, and draws their controls.</summary>
    internal static void Run()
    {
        mLayout.BeginFrame();
        mControls.Clear();
        Behaviours.RunGui();
        mMesh.Paint();
        if (!Input.GetMouseButton(0))
            mPressed = null;
    }

    internal static void Reset()
    {
        mMesh.Free();
        mPressed = mFocused = null;
        mControls.Clear();
        Font = null;
    }

    private static bool IsOver(Rect area)
    {
        var mouse = new Vector2(Input.MousePosition.X, Screen.Height - Input.MousePosition.Y);
        return area.Contains(mouse) && mLayout.Clip.Contains(mouse);
    }

    /// <summary>
    /// Handles the mouse for a control. Returns true if the player has pressed the button on it and releases it there
    /// in this frame.
    /// </summary>
    private static bool HandleMouse(Rect area, out bool isHovered)
    {
        mControls.Add(area);
        isHovered = IsOver(area);
        if (isHovered && Input.GetMouseButtonDown(0))
        {
            mPressed = area;
            mFocused = null;
        }
        return isHovered && mPressed == area && Input.GetMouseButtonUp(0);
    }

    private static bool DrawButton(Rect area, string text, bool isSelected = false)
    {
        bool isClicked = HandleMouse(area, out bool isHovered);
        Color color = isHovered ? mHoveredColor : mPlainColor;
        if (isSelected || mPressed == area)
            color = mSelectedColor;
        mMesh.AddBox(area, color, mLayout.Clip);
        DrawText(text, area with { X = area.X + MathF.Max(MARGIN, (area.Width - mMesh.MeasureWidth(text)) / 2) });
        return isClicked;
    }

    private static void DrawText(string text, Rect area)
    {
        // A dark outline makes the text readable over snow too.
        for (int x = -1; x <= 1; x++)
            for (int y = -1; y <= 1; y++)
                mMesh.AddText(text, area with { X = area.X + x, Y = area.Y + y }, mOutlineColor, mLayout.Clip);
        mMesh.AddText(text, area, mTextColor, mLayout.Clip);
    }

    /// <summary>
    /// Changes the text of the focused field as the player types. Draws the selection, or the caret if nothing is
    /// selected.
    /// </summary>
    private static string EditText(string text, Rect area)
    {
        // The caller may have rejected the last change and passed another text than this control returned.
        if (mEditor.Text != text)
            mEditor.Set(text);
        bool selecting = Input.GetKey(Key.LeftShift) || Input.GetKey(Key.RightShift);
        if (mKeys.IsDue(Key.Left))
            mEditor.MoveCaret(-1, word: false, selecting);
        if (mKeys.IsDue(Key.Right))
            mEditor.MoveCaret(1, word: false, selecting);
        if (mKeys.IsDue(Key.Backspace))
            mEditor.Delete(-1, word: false);
        if (mKeys.IsDue(Key.Delete))
            mEditor.Delete(1, word: false);
        if (Input.Typed.Length > 0)
            mEditor.Insert(Input.Typed);
        if (Input.GetKeyDown(Key.Enter) || Input.GetKeyDown(Key.Escape))
            mFocused = null;

        // Draw the selection. If nothing is selected, it is one pixel wide and shows the caret.
        float start = area.X + MARGIN + mMesh.MeasureWidth(mEditor.Text.AsSpan(0, mEditor.Start));
        float width = MathF.Max(1, mMesh.MeasureWidth(mEditor.Selected));
        var box = new Rect(start, area.Y + CARET_INSET, width, LINE_HEIGHT - 2 * CARET_INSET);
        mMesh.AddBox(box, width > 1 ? mTextSelectionColor : mTextColor, mLayout.Clip);
        return mEditor.Text;
    }

    /// <summary>Ends the group, row or column that was begun last.</summary>
    public readonly ref struct Scope
    {
        public void Dispose() => mLayout.End();
    }
}

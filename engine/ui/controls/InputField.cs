namespace Engine;

public enum InputKind { Standard, Integer, Decimal, Password }

/// <summary>
/// A text field with one or several lines. Supports a caret, selection, the clipboard and key repeat.
/// </summary>
public sealed class InputField : Selectable, IDrag, IUpdateSelected
{
    private const char BULLET = '•';
    private const float BLINK_SECONDS = 0.53f;
    /// <summary>The room for the caret behind the last character, in units of the interface.</summary>
    private const float CARET_SPACE = 2;

    private readonly TextEditor mEditor = new();
    private readonly KeyRepeat mKeys = new();
    private CaretGraphic? mCaret;
    private Text? mTextView;
    private Graphic? mPlaceholder;
    private Vector2 mScroll;
    /// <summary>The size of the text view for which the scroll position was calculated.</summary>
    private Vector2 mViewSize;
    private double mBlinkStart;
    /// <summary>
    /// True if the player was already holding a key when the field was selected, for example to walk. The field ignores
    /// all characters until the player presses or releases a key.
    /// </summary>
    private bool mIgnoresHeldKeys;

    public string Value
    {
        get => mEditor.Text;
        set
        {
            string before = mEditor.Text;
            string text = value ?? "";
            if (before == text)
                return;
            mEditor.Set(text);
            OnTextEdited(before);
        }
    }

    public Text? TextView
    {
        get => mTextView;
        set
        {
            mTextView = value;
            UpdateView();
        }
    }

    /// <summary>The graphic that is visible while the field is empty.</summary>
    public Graphic? Placeholder
    {
        get => mPlaceholder;
        set
        {
            mPlaceholder = value;
            UpdateView();
        }
    }

    public InputKind Kind
    {
        get => mEditor.Kind;
        set
        {
            mEditor.Kind = value;
            UpdateView();
        }
    }

    /// <summary>The maximum number of characters; 0 for no limit.</summary>
    public int CharacterLimit { get => mEditor.Limit; set => mEditor.Limit = value; }
    public bool Multiline
    {
        get => mEditor.Multiline;
        set
        {
            mEditor.Multiline = value;
            UpdateView();
        }
    }

    public Color SelectionColor { get; set; } = new(0.3f, 0.55f, 0.85f, 0.6f);
    /// <summary>
    /// The sprite that the field's image shows while the field is selected; null to keep the image's own sprite.
    /// </summary>
    public Sprite? FocusedSprite { get; set; }
    public bool IsFocused => EventSystem.Current is { } events && events.Selected == SceneObject;

    /// <summary>Raised when the player or the game's code has changed the text.</summary>
    public event Action<string>? Changed;
    /// <summary>
    /// Raised when the player has pressed Enter in a field with a single line. If the text has changed in the same frame,
    /// <see cref="Changed"/> is raised after this event.
    /// </summary>
    public event Action<string>? Submitted;

    /// <summary>Selects the field and places the caret at the end of its text.</summary>
    public void Focus()
    {
        Select();
        mEditor.MoveTo(mEditor.Text.Length, selecting: false);
        UpdateView();
    }

    public void Unfocus()
    {
        if (IsFocused)
            EventSystem.Current!.Select(null);
    }

    public override void OnSelected()
    {
        mIgnoresHeldKeys = Input.IsOnlyHoldingKeys;
        UpdateAppearance();
        UpdateView();
    }

    public override void OnDeselected()
    {
        UpdateAppearance();
        UpdateView();
    }

    public override void OnPointerDown(PointerEvent e)
    {
        base.OnPointerDown(e);
        if (!e.IsPrimary)
            return;
        int index = FindCaretIndex(e);
        if (e.ClickCount == 2)
            mEditor.SelectWord(index);
        else if (e.ClickCount > 2)
            mEditor.SelectAll();
        else
            mEditor.MoveTo(index, IsHeld(Key.LeftShift, Key.RightShift));
        UpdateView();
    }

    public void OnDrag(PointerEvent e)
    {
        if (!e.IsPrimary)
            return;
        mEditor.MoveTo(FindCaretIndex(e), selecting: true);
        UpdateView();
    }

    public void OnUpdateSelected()
    {
        if (!IsInteractable)
        {
            Unfocus();
            return;
        }
        Input.IsWriting = true;
        string before = mEditor.Text;
        int caret = mEditor.Caret, anchor = mEditor.Anchor;
        // A key that was held before the field was selected, for example to walk, must not write letters.
        if (!Input.IsOnlyHoldingKeys)
            mIgnoresHeldKeys = false;
        if (Input.Typed.Length > 0 && !mIgnoresHeldKeys)
            mEditor.Insert(Input.Typed);
        HandleKeys();
        if (before != mEditor.Text)
            OnTextEdited(before);
        else if (caret != mEditor.Caret || anchor != mEditor.Anchor || IsViewResized)
            UpdateView();
        else
            Blink();
    }

    internal override void OnActivated()
    {
        base.OnActivated();
        UpdateView();
    }

    private protected override Sprite? GetSprite(VisualState state)
    {
        bool showsFocus = FocusedSprite != null && state != VisualState.Disabled && IsFocused;
        return showsFocus ? FocusedSprite : base.GetSprite(state);
    }

    /// <summary>
    /// True if the player holds Ctrl but not the right Alt key, because some keyboards report AltGr as both.
    /// </summary>
    private static bool IsControlHeld => IsHeld(Key.LeftControl, Key.RightControl) && !Input.GetKey(Key.RightAlt);

    private static bool IsHeld(Key left, Key right) => Input.GetKey(left) || Input.GetKey(right);

    private void HandleKeys()
    {
        bool selecting = IsHeld(Key.LeftShift, Key.RightShift);
        bool isControlHeld = IsControlHeld;
        if (mKeys.IsDue(Key.Left))
            mEditor.MoveCaret(-1, word: isControlHeld, selecting);
        if (mKeys.IsDue(Key.Right))
            mEditor.MoveCaret(1, word: isControlHeld, selecting);
        if (mKeys.IsDue(Key.Up))
            MoveToNextLine(up: true, selecting);
        if (mKeys.IsDue(Key.Down))
            MoveToNextLine(up: false, selecting);
        if (mKeys.IsDue(Key.Home))
            mEditor.MoveTo(isControlHeld ? 0 : FindLineStart(), selecting);
        if (mKeys.IsDue(Key.End))
            mEditor.MoveTo(isControlHeld ? mEditor.Text.Length : FindLineEnd(), selecting);
        if (mKeys.IsDue(Key.Backspace))
            mEditor.Delete(-1, word: isControlHeld);
        if (mKeys.IsDue(Key.Delete))
            mEditor.Delete(1, word: isControlHeld);
        if (isControlHeld)
            HandleClipboard();
        if (Input.GetKeyDown(Key.Enter))
            HandleEnter();
        else if (Input.GetKeyDown(Key.Escape))
            Unfocus();
        else if (Input.GetKeyDown(Key.Tab))
            FocusNext(selecting ? -1 : 1);
    }

    private void HandleClipboard()
    {
        if (Input.GetKeyDown(Key.A))
            mEditor.SelectAll();
        // Passwords can't be copied, because they are hidden on the screen.
        bool canCopy = mEditor.Start != mEditor.End && Kind != InputKind.Password;
        if (canCopy && (Input.GetKeyDown(Key.C) || Input.GetKeyDown(Key.X)))
            Clipboard.Text = mEditor.Selected;
        // This deletes the selection.
        if (canCopy && Input.GetKeyDown(Key.X))
            mEditor.Delete(-1, word: false);
        if (mKeys.IsDue(Key.V))
            mEditor.Insert(Clipboard.Text.Replace("\r", ""));
    }

    private void HandleEnter()
    {
        if (Multiline)
            mEditor.Insert("\n");
        else
            Submitted?.Invoke(mEditor.Text);
    }

    /// <summary>
    /// Selects the next field on the same canvas, or the previous one if the direction is -1. After the last field
    /// comes the first one.
    /// </summary>
    private void FocusNext(int direction)
    {
        var fields = new List<InputField>();
        Canvas? canvas = SceneObject.GetInParents<Canvas>();
        if (canvas == null)
            return;
        canvas.RootCanvas.SceneObject.GetInChildren(fields);
        fields.RemoveAll(field => !field.IsInteractable);
        if (fields.Count < 2)
            return;
        int nextIndex = fields.IndexOf(this) + direction;
        InputField next = fields[(nextIndex + fields.Count) % fields.Count];
        next.Focus();
        next.mEditor.SelectAll();
        next.UpdateView();
    }

    private int FindLineStart() =>
        Multiline && HasLayout ? CaretGraphic.FindLine(mTextView!.Generator, mEditor.Caret).Start : 0;

    private int FindLineEnd()
    {
        if (!Multiline || !HasLayout)
            return mEditor.Text.Length;
        foreach (TextLine line in mTextView!.Generator.Lines)
            if (line.Start > mEditor.Caret)
                return line.Start - 1;
        return mEditor.Text.Length;
    }

    /// <summary>
    /// Moves the caret to the line above or below. In a field with a single line, moves it to the start or the end.
    /// </summary>
    private void MoveToNextLine(bool up, bool selecting)
    {
        if (!Multiline || !HasLayout)
        {
            mEditor.MoveTo(up ? 0 : mEditor.Text.Length, selecting);
            return;
        }
        TextGenerator generator = mTextView!.Generator;
        TextLine line = CaretGraphic.FindLine(generator, mEditor.Caret);
        Vector2 caret = generator.Carets[mEditor.Caret];
        // Top is the upper edge of the caret's line, and positions increase upwards.
        float middleOfNext = line.Top + line.Height * (up ? 0.5f : -1.5f);
        mEditor.MoveTo(FindCaretIndex(new Vector2(caret.X, middleOfNext)), selecting);
    }

    private bool IsViewResized => mTextView != null && mTextView.Rect.Rect.Size != mViewSize;

    /// <summary>
    /// True if the text view has laid out the current text, so that the positions of its characters are known.
    /// </summary>
    private bool HasLayout => mTextView != null && mTextView.Generator.Carets.Count == mEditor.Text.Length + 1;

    /// <summary>Returns the caret position that is closest to the pointer.</summary>
    private int FindCaretIndex(PointerEvent e)
    {
        if (!HasLayout || !mTextView!.Rect.TryGetLocalPoint(e.Position, e.Camera, out Vector2 local))
            return mEditor.Text.Length;
        return FindCaretIndex(local - mScroll);
    }

    /// <summary>Returns the caret position that is closest to a point of the text.</summary>
    private int FindCaretIndex(Vector2 point)
    {
        TextGenerator generator = mTextView!.Generator;
        int line = 0;
        while (line + 1 < generator.Lines.Count && point.Y < generator.Lines[line + 1].Top)
            line++;
        bool isLastLine = line + 1 >= generator.Lines.Count;
        int start = generator.Lines[line].Start;
        // Behind the last character of a line, which can be a space, the caret is already in the next line.
        int end = isLastLine ? mEditor.Text.Length : generator.Lines[line + 1].Start - 1;

        int closest = start;
        for (int i = start; i <= end; i++)
            if (Math.Abs(generator.Carets[i].X - point.X) < Math.Abs(generator.Carets[closest].X - point.X))
                closest = i;
        return closest;
    }

    /// <summary>Updates the view, and raises <see cref="Changed"/> if the text differs from the previous one.</summary>
    private void OnTextEdited(string before)
    {
        UpdateView();
        if (before != mEditor.Text)
            Changed?.Invoke(mEditor.Text);
    }

    /// <summary>
    /// Updates the visible text, the caret and the selection. Scrolls the text so that the caret is visible.
    /// </summary>
    private void UpdateView()
    {
        if (SceneObject is null)
            return;
        mBlinkStart = Time.RealNow;
        if (mPlaceholder != null)
            mPlaceholder.Enabled = mEditor.Text.Length == 0;
        if (mTextView == null || !SceneObject.ActiveInHierarchy)
            return;

        Text view = mTextView;
        view.Rich = false;
        view.Wrap = Multiline;
        view.Overflow = true;
        view.Value = Kind == InputKind.Password ? new string(BULLET, mEditor.Text.Length) : mEditor.Text;
        mViewSize = view.Rect.Rect.Size;
        view.Generator.Update(view.Value, view.GetSettings(mViewSize));
        mScroll = GetScrollPosition(view);
        view.ScrollOffset = mScroll;
        UpdateCaret(view);
    }

    /// <summary>
    /// Returns the scroll position at which the caret is visible. While the field isn't selected, its text isn't
    /// scrolled.
    /// </summary>
    private Vector2 GetScrollPosition(Text view)
    {
        if (!IsFocused)
            return Vector2.Zero;
        // A single line scrolls to the side. Several lines are wrapped, so they only scroll up and down.
        return Multiline ? new Vector2(0, GetVerticalScroll(view)) : new Vector2(GetHorizontalScroll(view), 0);
    }

    private float GetHorizontalScroll(Text view)
    {
        TextGenerator generator = view.Generator;
        Rect rect = view.Rect.Rect;
        var text = (Start: generator.Carets[0].X, End: generator.Carets[^1].X + CARET_SPACE);
        if (text.End - text.Start <= rect.Width)
            return 0;
        float caret = generator.Carets[mEditor.Caret].X;
        return ScrollTo((caret, caret + CARET_SPACE), text, view: (rect.XMin, rect.XMax), mScroll.X);
    }

    private float GetVerticalScroll(Text view)
    {
        TextGenerator generator = view.Generator;
        Rect rect = view.Rect.Rect;
        TextLine lastLine = generator.Lines[^1];
        var text = (Start: lastLine.Top - lastLine.Height, End: generator.Lines[0].Top);
        if (text.End - text.Start <= rect.Height)
            return 0;
        TextLine line = CaretGraphic.FindLine(generator, mEditor.Caret);
        return ScrollTo((line.Top - line.Height, line.Top), text, view: (rect.YMin, rect.YMax), mScroll.Y);
    }

    /// <summary>
    /// Returns the scroll position that is closest to the current one and shows a part of the text, without a gap
    /// before the start or after the end of the text. All positions are along one axis.
    /// </summary>
    private static float ScrollTo(
        (float Start, float End) part, (float Start, float End) text, (float Start, float End) view, float currentScroll)
    {
        // The view shows each position of the text at this position plus the scroll position.
        float scrollToStart = view.Start - part.Start, scrollToEnd = view.End - part.End;
        float scroll = Math.Clamp(currentScroll, scrollToStart, Math.Max(scrollToStart, scrollToEnd));
        return Math.Clamp(scroll, view.End - text.End, view.Start - text.Start);
    }

    private void UpdateCaret(Text view)
    {
        if (!IsFocused)
        {
            if (mCaret != null)
                mCaret.Enabled = false;
            return;
        }
        if (mCaret == null)
            mCaret = FindOrCreateCaret(view);
        CaretGraphic caret = mCaret;
        CopyArea(view.Rect, caret.Rect);
        caret.Enabled = true;
        caret.Text = view;
        caret.Start = mEditor.Start;
        caret.End = mEditor.End;
        caret.Caret = mEditor.Caret;
        caret.Scroll = mScroll;
        caret.Color = view.Color;
        caret.SelectionColor = SelectionColor;
        caret.ShowsCaret = true;
        caret.MarkDirty();
    }

    private void Blink()
    {
        if (mCaret == null)
            return;
        // The caret is visible in the first half of each period of two times BLINK_SECONDS.
        bool isVisible = (Time.RealNow - mBlinkStart) / BLINK_SECONDS % 2 < 1;
        if (isVisible == mCaret.ShowsCaret)
            return;
        mCaret.ShowsCaret = isVisible;
        mCaret.MarkDirty();
    }

    /// <summary>Returns the graphic that draws the caret, in the same place as the text and behind it.</summary>
    private static CaretGraphic FindOrCreateCaret(Text view)
    {
        // If the field is a copy of a field that was in use, it already has a caret.
        Transform parent = view.Transform.Parent ?? view.Transform;
        CaretGraphic? copied = parent.Find("Caret")?.GetComponent<CaretGraphic>();
        if (copied is not null)
            return copied;

        var element = new SceneObject("Caret", typeof(RectTransform)) { Layer = view.SceneObject.Layer };
        var rect = (RectTransform)element.Transform;
        RectTransform textRect = view.Rect;
        rect.SetParent(textRect.Parent, keepWorld: false);
        rect.SiblingIndex = textRect.SiblingIndex;
        element.AddComponent<LayoutElement>().Ignore = true;
        CaretGraphic caret = element.AddComponent<CaretGraphic>();
        caret.RaycastTarget = false;
        return caret;
    }

    private static void CopyArea(RectTransform from, RectTransform to)
    {
        to.AnchorMin = from.AnchorMin;
        to.AnchorMax = from.AnchorMax;
        to.Pivot = from.Pivot;
        to.SizeDelta = from.SizeDelta;
        to.AnchoredPosition = from.AnchoredPosition;
    }
}

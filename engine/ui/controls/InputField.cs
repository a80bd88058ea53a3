namespace Engine;

public enum InputKind { Standard, Integer, Decimal, Password }

/// <summary>
/// A line or a page of text that the player writes: with caret, selection, clipboard and held keys, as text fields work
/// everywhere.
/// </summary>
public sealed class InputField : Selectable, IDrag, IUpdateSelected
{
    private const char BULLET = '•';
    private const float BLINK = 0.53f;
    private const float CARET_ROOM = 2;

    private readonly TextEditor mEditor = new();
    private readonly KeyRepeat mKeys = new();
    private CaretGraphic? mCaret;
    private Text? mTextView;
    private Graphic? mPlaceholder;
    private Vector2 mScroll;
    private double mBlinkStart;
    /// <summary>A key that was held already when the player came here, to walk perhaps, goes on typing.</summary>
    private bool mIsKeyOld;

    public string Value
    {
        get => mEditor.Text;
        set
        {
            string before = mEditor.Text;
            if (before == (value ?? ""))
                return;
            mEditor.Set(value ?? "");
            Edited(before);
        }
    }

    public Text? TextView
    {
        get => mTextView;
        set
        {
            mTextView = value;
            Show();
        }
    }

    /// <summary>Seen while nothing is written.</summary>
    public Graphic? Placeholder
    {
        get => mPlaceholder;
        set
        {
            mPlaceholder = value;
            Show();
        }
    }

    public InputKind Kind
    {
        get => mEditor.Kind;
        set
        {
            mEditor.Kind = value;
            Show();
        }
    }

    /// <summary>0 for no limit.</summary>
    public int CharacterLimit { get => mEditor.Limit; set => mEditor.Limit = value; }
    public bool Multiline
    {
        get => mEditor.Multiline;
        set
        {
            mEditor.Multiline = value;
            Show();
        }
    }

    public Color SelectionColor { get; set; } = new(0.3f, 0.55f, 0.85f, 0.6f);
    /// <summary>Takes the place of the image's own while the player writes here.</summary>
    public Sprite? FocusedSprite { get; set; }
    public bool IsFocused => EventSystem.Current is { } events && events.Selected == SceneObject;

    /// <summary>The player, or code, changed the text.</summary>
    public event Action<string>? Changed;
    /// <summary>The player pressed Enter.</summary>
    public event Action<string>? Submitted;

    /// <summary>Begins to write, behind what is there.</summary>
    public void Focus()
    {
        Select();
        mEditor.MoveTo(mEditor.Text.Length, false);
        Show();
    }

    public void Unfocus()
    {
        if (IsFocused)
            EventSystem.Current!.Select(null);
    }

    public override void OnSelected()
    {
        mIsKeyOld = Input.IsHoldingOnly;
        Refresh();
        Show();
    }

    public override void OnDeselected()
    {
        Refresh();
        Show();
    }

    public override void OnPointerDown(PointerEvent e)
    {
        base.OnPointerDown(e);
        if (e.PointerId != -1 && e.PointerId < 0)
            return;
        int index = IndexAt(e);
        if (e.ClickCount == 2)
            mEditor.SelectWord(index);
        else if (e.ClickCount > 2)
            mEditor.SelectAll();
        else
            mEditor.MoveTo(index, IsHeld(Key.LeftShift, Key.RightShift));
        Show();
    }

    public void OnDrag(PointerEvent e)
    {
        if (e.PointerId < -1)
            return;
        mEditor.MoveTo(IndexAt(e), true);
        Show();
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
        mIsKeyOld &= Input.IsHoldingOnly;
        if (Input.Typed.Length > 0 && !mIsKeyOld)
            mEditor.Insert(Input.Typed);
        HandleKeys();
        if (before != mEditor.Text)
            Edited(before);
        else if (caret != mEditor.Caret || anchor != mEditor.Anchor)
            Show();
        else
            Blink();
    }

    internal override void Activated()
    {
        base.Activated();
        Show();
    }

    private protected override Sprite? SpriteOf(Look look) =>
        FocusedSprite != null && look != Look.Disabled && IsFocused ? FocusedSprite : base.SpriteOf(look);

    private static bool IsCommand => IsHeld(Key.LeftControl, Key.RightControl) && !Input.GetKey(Key.RightAlt);

    private static bool IsHeld(Key left, Key right) => Input.GetKey(left) || Input.GetKey(right);

    private void HandleKeys()
    {
        bool selecting = IsHeld(Key.LeftShift, Key.RightShift), command = IsCommand;
        if (mKeys.IsDue(Key.Left))
            mEditor.Step(-1, command, selecting);
        if (mKeys.IsDue(Key.Right))
            mEditor.Step(1, command, selecting);
        if (mKeys.IsDue(Key.Up))
            MoveLine(1, selecting);
        if (mKeys.IsDue(Key.Down))
            MoveLine(-1, selecting);
        if (mKeys.IsDue(Key.Home))
            mEditor.MoveTo(command ? 0 : LineStart(), selecting);
        if (mKeys.IsDue(Key.End))
            mEditor.MoveTo(command ? mEditor.Text.Length : LineEnd(), selecting);
        if (mKeys.IsDue(Key.Backspace))
            mEditor.Delete(-1, command);
        if (mKeys.IsDue(Key.Delete))
            mEditor.Delete(1, command);
        if (command)
            HandleClipboard();
        if (Input.GetKeyDown(Key.Enter))
            Enter();
        else if (Input.GetKeyDown(Key.Escape))
            Unfocus();
        else if (Input.GetKeyDown(Key.Tab))
            FocusNext(selecting ? -1 : 1);
    }

    private void HandleClipboard()
    {
        if (Input.GetKeyDown(Key.A))
            mEditor.SelectAll();
        // What is hidden on the screen must not leave it another way.
        bool copies = mEditor.Start != mEditor.End && Kind != InputKind.Password;
        if (copies && (Input.GetKeyDown(Key.C) || Input.GetKeyDown(Key.X)))
            Clipboard.Text = mEditor.Selected;
        if (copies && Input.GetKeyDown(Key.X))
            mEditor.Delete(-1, false);
        if (mKeys.IsDue(Key.V))
            mEditor.Insert(Clipboard.Text.Replace("\r", ""));
    }

    private void Enter()
    {
        if (Multiline)
            mEditor.Insert("\n");
        else
            Submitted?.Invoke(mEditor.Text);
    }

    /// <summary>The field after this one on the same canvas, and after the last the first.</summary>
    private void FocusNext(int direction)
    {
        var fields = new List<InputField>();
        Canvas? canvas = SceneObject.GetInParents<Canvas>();
        if (canvas == null)
            return;
        canvas!.RootCanvas.SceneObject.GetInChildren(fields);
        fields.RemoveAll(field => !field.IsInteractable);
        int index = fields.IndexOf(this) + direction;
        if (fields.Count < 2)
            return;
        InputField next = fields[(index + fields.Count) % fields.Count];
        next.Focus();
        next.mEditor.SelectAll();
        next.Show();
    }

    private int LineStart() =>
        Multiline && HasLayout ? CaretGraphic.LineAt(mTextView!.Generator, mEditor.Caret).Start : 0;

    private int LineEnd()
    {
        if (!Multiline || !HasLayout)
            return mEditor.Text.Length;
        foreach (TextLine line in mTextView!.Generator.Lines)
            if (line.Start > mEditor.Caret)
                return line.Start - 1;
        return mEditor.Text.Length;
    }

    private void MoveLine(int up, bool selecting)
    {
        if (!Multiline || !HasLayout)
        {
            mEditor.MoveTo(up > 0 ? 0 : mEditor.Text.Length, selecting);
            return;
        }
        TextGenerator generator = mTextView!.Generator;
        TextLine line = CaretGraphic.LineAt(generator, mEditor.Caret);
        Vector2 caret = generator.Carets[mEditor.Caret];
        float middleOfNext = line.Top + line.Height * (up > 0 ? 0.5f : -1.5f);
        mEditor.MoveTo(IndexAt(new Vector2(caret.X, middleOfNext)), selecting);
    }

    private bool HasLayout => mTextView != null && mTextView.Generator.Carets.Count == mEditor.Text.Length + 1;

    private int IndexAt(PointerEvent e)
    {
        if (!HasLayout || !mTextView!.Rect.FromScreen(e.Position, e.Camera, out Vector2 local))
            return mEditor.Text.Length;
        return IndexAt(local - mScroll);
    }

    /// <summary>The caret position next to a point of the text.</summary>
    private int IndexAt(Vector2 point)
    {
        TextGenerator generator = mTextView!.Generator;
        int line = 0;
        while (line + 1 < generator.Lines.Count && point.Y < generator.Lines[line + 1].Top)
            line++;
        int end = line + 1 < generator.Lines.Count ? generator.Lines[line + 1].Start - 1 : mEditor.Text.Length;
        int best = generator.Lines[line].Start;
        for (int i = best; i <= end; i++)
            if (Math.Abs(generator.Carets[i].X - point.X) < Math.Abs(generator.Carets[best].X - point.X))
                best = i;
        return best;
    }

    private void Edited(string before)
    {
        Show();
        if (before != mEditor.Text)
            Changed?.Invoke(mEditor.Text);
    }

    /// <summary>Brings text, caret and selection to the screen, scrolled so that the caret is seen.</summary>
    private void Show()
    {
        if (SceneObject is null)
            return;
        mBlinkStart = Time.RealNow;
        if (mPlaceholder != null)
            mPlaceholder.Enabled = mEditor.Text.Length == 0;
        if (mTextView == null || !SceneObject.ActiveInHierarchy)
            return;

        Text view = mTextView!;
        view.Rich = false;
        view.Wrap = Multiline;
        view.Overflow = true;
        view.Value = Kind == InputKind.Password ? new string(BULLET, mEditor.Text.Length) : mEditor.Text;
        view.Generator.Populate(view.Value, view.GetSettings(view.Rect.Rect.Size));
        mScroll = ScrollToCaret(view);
        view.Window = mScroll;
        ShowCaret(view);
    }

    private Vector2 ScrollToCaret(Text view)
    {
        if (!IsFocused)
            return Vector2.Zero;
        TextGenerator generator = view.Generator;
        Rect rect = view.Rect.Rect;
        Vector2 caret = generator.Carets[mEditor.Caret];
        TextLine line = CaretGraphic.LineAt(generator, mEditor.Caret);
        TextLine last = generator.Lines[^1];
        Vector2 scroll = Vector2.Zero;
        float start = generator.Carets[0].X, end = generator.Carets[^1].X + CARET_ROOM;
        if (!Multiline && end - start > rect.Width)
            scroll.X = Scroll(mScroll.X, caret.X, caret.X + CARET_ROOM, start, end, rect.XMin, rect.XMax);
        float top = generator.Lines[0].Top, bottom = last.Top - last.Height;
        if (Multiline && top - bottom > rect.Height)
            scroll.Y = Scroll(mScroll.Y, line.Top - line.Height, line.Top, bottom, top, rect.YMin, rect.YMax);
        return scroll;
    }

    /// <summary>The least movement that shows a part of a longer whole, without a gap at either end.</summary>
    private static float Scroll(float now, float from, float to, float start, float end, float viewFrom, float viewTo)
    {
        now = Math.Clamp(now, viewFrom - from, Math.Max(viewFrom - from, viewTo - to));
        return Math.Clamp(now, viewTo - end, viewFrom - start);
    }

    private void ShowCaret(Text view)
    {
        if (!IsFocused)
        {
            if (mCaret != null)
                mCaret.Enabled = false;
            return;
        }
        if (mCaret == null)
            mCaret = CreateCaret(view);
        CaretGraphic caret = mCaret!;
        caret.Enabled = true;
        caret.Text = view;
        (caret.Start, caret.End, caret.Caret) = (mEditor.Start, mEditor.End, mEditor.Caret);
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
        bool shows = (Time.RealNow - mBlinkStart) / BLINK % 2 < 1;
        if (shows == mCaret.ShowsCaret)
            return;
        mCaret.ShowsCaret = shows;
        mCaret.MarkDirty();
    }

    /// <summary>Lies over the same place as the text, and behind it.</summary>
    private static CaretGraphic CreateCaret(Text view)
    {
        // The field can be a copy of one that was in use.
        Transform around = view.Transform.Parent ?? view.Transform;
        if (around.Find("Caret") is { } existing && existing.GetComponent<CaretGraphic>() is { } copied)
            return copied;

        var element = new SceneObject("Caret", typeof(RectTransform)) { Layer = view.SceneObject.Layer };
        RectTransform rect = (RectTransform)element.Transform, place = view.Rect;
        rect.SetParent(place.Parent, false);
        rect.SiblingIndex = place.SiblingIndex;
        (rect.AnchorMin, rect.AnchorMax, rect.Pivot) = (place.AnchorMin, place.AnchorMax, place.Pivot);
        (rect.SizeDelta, rect.AnchoredPosition) = (place.SizeDelta, place.AnchoredPosition);
        element.AddComponent<LayoutElement>().Ignore = true;
        CaretGraphic caret = element.AddComponent<CaretGraphic>();
        caret.RaycastTarget = false;
        return caret;
    }
}

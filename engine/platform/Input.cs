using System.Text;

namespace Engine;

/// <summary>What the player does, as it stands in this frame. Positions in pixels from the lower left.</summary>
/// <remarks>
/// Devices and <see cref="Simulate"/> write into one queue, which each frame takes up. A button, key or finger changes
/// at most once in a frame; what follows waits. So even the shortest click is seen going down, then up. What is typed
/// after Enter, Tab or Escape waits, too: it is meant for what they open or choose. Letters, and each key that changes a text
/// or moves in it, come in the order in which they were pressed, with Ctrl, Shift and Alt as they were then.
/// </remarks>
public static class Input
{
    private const int BUTTONS = 3;
    /// <summary>Events that may wait before presses are joined. They would come later and later where frames are slow.</summary>
    private const int MOST_WAITING = 4;

    private static readonly Queue<InputEvent> mQueue = new();
    private static readonly Switches mButtons = new(BUTTONS);
    private static readonly Switches mKeys = new(Enum.GetValues<Key>().Length);
    private static readonly List<Key> mPressed = [];
    private static readonly List<Touch> mTouches = [];
    private static readonly StringBuilder mText = new();
    private static bool mIsSimulated;
    /// <summary>What has gone down in this frame: any key but Ctrl, Shift and Alt, and one that edits.</summary>
    private static bool mHasPressed, mHasEdited;

    /// <summary>Follows the first finger where there is one.</summary>
    public static Vector2 MousePosition { get; private set; }
    public static Vector2 Scroll { get; private set; }
    /// <summary>What was typed in this frame.</summary>
    public static string Typed { get; private set; } = "";
    public static int TouchCount => MultiTouch ? mTouches.Count : Math.Min(mTouches.Count, 1);
    public static bool MultiTouch { get; set; } = true;
    /// <summary>Whether keys go to the game's window.</summary>
    public static bool HasFocus { get; private set; } = true;

    /// <summary>
    /// The mouse turns something until its buttons are up: meanwhile nobody sees the pointer, its way goes on beyond the
    /// window's edges, and then it is where it was before.
    /// </summary>
    public static bool IsTurning { get; set; }

    /// <summary>0 left, 1 right, 2 middle.</summary>
    public static bool GetMouseButton(int button) => mButtons.IsOn(button);
    public static bool GetMouseButtonDown(int button) => mButtons.WentOn(button);
    public static bool GetMouseButtonUp(int button) => mButtons.WentOff(button);

    public static bool GetKey(Key key) => mKeys.IsOn((int)key);
    public static bool GetKeyDown(Key key) => mKeys.WentOn((int)key);

    /// <summary>How many keys went down in this frame, and which, in their order.</summary>
    public static int PressedCount => mPressed.Count;
    public static Key GetPressed(int index) => mPressed[index];

    /// <summary>How to name a key to the player: a letter's place by what stands there on his keyboard.</summary>
    public static string GetKeySign(Key key) => KeySigns.Find(key) ?? key.ToString();

    public static Touch GetTouch(int index) => mTouches[index];

    /// <summary>Keys are down, and all of them have been for some time.</summary>
    internal static bool IsHoldingOnly => mKeys.AnyOn && !mKeys.AnyChanged;

    /// <summary>Somebody writes into a field, in this frame: no press of his may be lost.</summary>
    internal static bool IsWriting { get; set; }

    /// <summary>The last to point at something was a finger: no mouse hovers where it was.</summary>
    internal static bool IsTouched { get; private set; }

    /// <summary>
    /// Feeds the same road as the devices, for journeys and tests; takes effect in the next frame. From the first use on
    /// the devices are left out: on a screen that several games share, the real pointer moves by itself.
    /// </summary>
    public static class Simulate
    {
        public static void Mouse(Vector2 position) => Play(new(InputEventKind.Mouse, Value: position));
        public static void Button(int button, bool down) => Play(new(InputEventKind.Button, button, down));
        public static void Wheel(Vector2 delta) => Play(new(InputEventKind.Wheel, Value: delta));
        public static void Press(Key key, bool down) => Play(new(InputEventKind.Key, (int)key, down));
        public static void Type(string text) => Play(new(InputEventKind.Text, Text: text));
        public static void Focus(bool on) => Play(new(InputEventKind.Focus, Down: on));

        public static void Finger(int id, Vector2 position, TouchPhase phase) =>
            Play(new(InputEventKind.Finger, id, Value: position, Phase: phase));

        private static void Play(in InputEvent happened)
        {
            mIsSimulated = true;
            mQueue.Enqueue(happened);
        }
    }

    /// <summary>Something that a device did.</summary>
    internal static void Add(in InputEvent happened)
    {
        if (!mIsSimulated)
            mQueue.Enqueue(happened);
    }

    /// <summary>Moves on to the next frame.</summary>
    internal static void Advance()
    {
        mButtons.Advance();
        mKeys.Advance();
        mPressed.Clear();
        AdvanceTouches();
        Scroll = Vector2.Zero;
        mText.Clear();
        mHasPressed = mHasEdited = false;

        while (mQueue.TryPeek(out InputEvent next) && (Take(next) || IsOutdated(next)))
            mQueue.Dequeue();
        IsWriting = false;

        if (mText.Length > 0 || Typed.Length > 0)
            Typed = mText.ToString();
    }

    internal static void Reset()
    {
        mQueue.Clear();
        mButtons.Clear();
        mKeys.Clear();
        mPressed.Clear();
        mTouches.Clear();
        MousePosition = Scroll = Vector2.Zero;
        Typed = "";
        MultiTouch = HasFocus = true;
        IsTouched = mIsSimulated = IsTurning = IsWriting = false;
    }

    /// <summary>Somebody presses a key again and again, faster than frames pass: the last press is enough.</summary>
    private static bool IsOutdated(InputEvent e) => !IsWriting && e.Kind == InputEventKind.Key && mQueue.Count > MOST_WAITING &&
        mQueue.Skip(1).Count(later => later.Kind == e.Kind && later.Code == e.Code) > 1;

    private static bool IsLedElsewhere => GetKeyDown(Key.Enter) || GetKeyDown(Key.Tab) || GetKeyDown(Key.Escape);

    private static bool IsHeld(Key left, Key right) => GetKey(left) || GetKey(right);

    /// <summary>As a field reads them: see <see cref="InputField"/>.</summary>
    private static bool Edits(Key key) =>
        key is Key.Left or Key.Right or Key.Up or Key.Down or Key.Home or Key.End or Key.Backspace or Key.Delete ||
        key is Key.A or Key.C or Key.V or Key.X && IsHeld(Key.LeftControl, Key.RightControl);

    private static bool SetKey(Key key, bool isDown)
    {
        bool isModifier = key is Key.LeftControl or Key.RightControl or Key.LeftShift or Key.RightShift or Key.LeftAlt or Key.RightAlt;
        // Of a letter the text itself comes, and needn't wait until its key is up.
        if (IsWriting && key is >= Key.A and <= Key.Z && !IsHeld(Key.LeftControl, Key.RightControl))
        {
            mKeys.Put((int)key, isDown);
            mHasPressed |= isDown;
            return true;
        }
        bool edits = isDown && Edits(key);
        if (IsWriting && (isModifier ? mHasPressed : edits && (mText.Length > 0 || mHasEdited)))
            return false;
        if (!mKeys.Set((int)key, isDown))
            return false;
        mHasPressed |= isDown && !isModifier;
        mHasEdited |= edits;
        return true;
    }

    /// <summary>False when this must wait for the next frame.</summary>
    private static bool Take(in InputEvent e)
    {
        if (IsLedElsewhere && (e.Kind == InputEventKind.Text || (e.Kind == InputEventKind.Key && e.Down)))
            return false;
        if (IsWriting && mHasEdited && e.Kind == InputEventKind.Text)
            return false;
        switch (e.Kind)
        {
            case InputEventKind.Button:
                return mButtons.Set(e.Code, e.Down);
            case InputEventKind.Key when e.Down && Window.Takes((Key)e.Code):
                return true;
            case InputEventKind.Key:
                if (!SetKey((Key)e.Code, e.Down))
                    return false;
                if (GetKeyDown((Key)e.Code) && !mPressed.Contains((Key)e.Code))
                    mPressed.Add((Key)e.Code);
                return true;
            case InputEventKind.Finger:
                if (!MoveTouch(e))
                    return false;
                if (IndexOfTouch(e.Code) == 0)
                    (MousePosition, IsTouched) = (e.Value, true);
                return true;
            case InputEventKind.Mouse:
                // A press belongs to the place where it happened.
                if (mButtons.AnyChanged && e.Value != MousePosition)
                    return false;
                MousePosition = e.Value;
                IsTouched = false;
                return true;
            case InputEventKind.Wheel:
                Scroll += e.Value;
                return true;
            case InputEventKind.Focus:
                HasFocus = e.Down;
                return true;
            default:
                mText.Append(e.Text);
                return true;
        }
    }

    private static void AdvanceTouches()
    {
        for (int i = mTouches.Count - 1; i >= 0; i--)
        {
            Touch touch = mTouches[i];
            if (touch.Phase is TouchPhase.Ended or TouchPhase.Canceled)
                mTouches.RemoveAt(i);
            else
                mTouches[i] = touch with { Delta = Vector2.Zero, Phase = TouchPhase.Stationary };
        }
    }

    private static bool MoveTouch(in InputEvent e)
    {
        int at = IndexOfTouch(e.Code);
        if (at < 0)
        {
            // A finger that never came down can't move or leave.
            if (e.Phase == TouchPhase.Began)
                mTouches.Add(new Touch(e.Code, e.Value, Vector2.Zero, TouchPhase.Began));
            return true;
        }

        Touch touch = mTouches[at];
        bool sameMove = touch.Phase == TouchPhase.Moved && e.Phase == TouchPhase.Moved;
        if (touch.Phase != TouchPhase.Stationary && !sameMove)
            return false;
        mTouches[at] = new Touch(e.Code, e.Value, touch.Delta + e.Value - touch.Position, e.Phase);
        return true;
    }

    private static int IndexOfTouch(int id)
    {
        for (int i = 0; i < mTouches.Count; i++)
            if (mTouches[i].Id == id)
                return i;
        return -1;
    }
}

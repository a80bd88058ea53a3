using System.Text;

namespace Engine;

/// <summary>The player's input in the current frame. Positions are in pixels from the lower left corner.</summary>
/// <remarks>
/// Devices and <see cref="Simulate"/> add events to one queue, and each frame processes events from it. A button, key
/// or finger changes at most once in a frame; the next change waits for the next frame. So even a very short click is
/// visible as pressed in one frame and as released in another. Input after Enter, Tab or Escape also waits, because it
/// is meant for whatever these keys open or select. In text fields, letters and editing keys take effect in the order
/// in which they were pressed, with the state of Ctrl, Shift and Alt at that time.
/// </remarks>
public static class Input
{
    private const int BUTTONS = 3;
    /// <summary>
    /// If more events than this are waiting, some of a key's repeated presses are dropped. Otherwise the input would
    /// fall further and further behind when frames are slow.
    /// </summary>
    private const int MAX_WAITING = 4;

    private static readonly Queue<InputEvent> mQueue = new();
    private static readonly Switches mButtons = new(BUTTONS);
    private static readonly Switches mKeys = new(Enum.GetValues<Key>().Length);
    /// <summary>The keys that were pressed in this frame, in order.</summary>
    private static readonly List<Key> mPressed = [];
    private static readonly List<Touch> mTouches = [];
    private static readonly StringBuilder mText = new();
    private static bool mIsSimulated;
    /// <summary>True if any key except Ctrl, Shift and Alt was pressed in this frame.</summary>
    private static bool mHasPressedKey;
    /// <summary>
    /// True if a key was pressed in this frame that edits the text of a text field or moves its cursor.
    /// </summary>
    private static bool mHasEditedText;

    /// <summary>The position of the mouse pointer, or of the first finger on a touch screen.</summary>
    public static Vector2 MousePosition { get; private set; }
    public static Vector2 Scroll { get; private set; }
    /// <summary>The text that was typed in this frame.</summary>
    public static string Typed { get; private set; } = "";
    public static int TouchCount => MultiTouch ? mTouches.Count : Math.Min(mTouches.Count, 1);
    public static bool MultiTouch { get; set; } = true;
    /// <summary>True if the game's window has the keyboard focus.</summary>
    public static bool HasFocus { get; private set; } = true;

    /// <summary>
    /// Set this to true when the player begins to drag with the mouse to turn something, such as the camera. The
    /// pointer is then hidden and can move beyond the window's edges. When the player releases all buttons, this
    /// becomes false and the pointer returns to its old position.
    /// </summary>
    public static bool IsTurning { get; set; }

    /// <summary>
    /// Returns true while a mouse button is held: 0 is the left one, 1 the right one and 2 the middle one.
    /// </summary>
    public static bool GetMouseButton(int button) => mButtons.IsOn(button);
    public static bool GetMouseButtonDown(int button) => mButtons.WasTurnedOn(button);
    public static bool GetMouseButtonUp(int button) => mButtons.WasTurnedOff(button);

    public static bool GetKey(Key key) => mKeys.IsOn((int)key);
    public static bool GetKeyDown(Key key) => mKeys.WasTurnedOn((int)key);

    /// <summary>
    /// The number of keys that were pressed in this frame. <see cref="GetPressed"/> returns them in order.
    /// </summary>
    public static int PressedCount => mPressed.Count;
    public static Key GetPressed(int index) => mPressed[index];

    /// <summary>
    /// Returns the label of a key to show to the player. For letters it depends on the player's keyboard layout.
    /// </summary>
    public static string GetKeySign(Key key) => KeyLabels.Find(key) ?? key.ToString();

    public static Touch GetTouch(int index) => mTouches[index];

    /// <summary>True if keys are held down and no key has changed in this frame.</summary>
    internal static bool IsOnlyHoldingKeys => mKeys.AnyOn && !mKeys.AnyChanged;

    /// <summary>
    /// Text fields set this to true in each frame in which the player writes into them. No key press is dropped then.
    /// </summary>
    internal static bool IsWriting { get; set; }

    /// <summary>
    /// True if the last pointer event came from a finger. Then there is no mouse pointer that hovers over anything.
    /// </summary>
    internal static bool IsLastInputTouch { get; private set; }

    /// <summary>
    /// Adds events to the same queue as the devices, for tests. They take effect in the next frame. After the first
    /// call all real devices are ignored, because on a screen that several games share, the real pointer may move by
    /// itself.
    /// </summary>
    public static class Simulate
    {
        public static void Mouse(Vector2 position) => AddSimulated(new(InputEventKind.Mouse, Value: position));
        public static void Button(int button, bool down) => AddSimulated(new(InputEventKind.Button, button, down));
        public static void Wheel(Vector2 delta) => AddSimulated(new(InputEventKind.Wheel, Value: delta));
        public static void Press(Key key, bool down) => AddSimulated(new(InputEventKind.Key, (int)key, down));
        public static void Type(string text) => AddSimulated(new(InputEventKind.Text, Text: text));
        public static void Focus(bool on) => AddSimulated(new(InputEventKind.Focus, Down: on));

        public static void Finger(int id, Vector2 position, TouchPhase phase) =>
            AddSimulated(new(InputEventKind.Finger, id, Value: position, Phase: phase));

        private static void AddSimulated(in InputEvent inputEvent)
        {
            mIsSimulated = true;
            mQueue.Enqueue(inputEvent);
        }
    }

    /// <summary>Adds an event from a real device. It is ignored if input is simulated.</summary>
    internal static void Add(in InputEvent inputEvent)
    {
        if (!mIsSimulated)
            mQueue.Enqueue(inputEvent);
    }

    /// <summary>Processes the events for the next frame.</summary>
    internal static void ProcessEvents()
    {
        mButtons.ForgetChanges();
        mKeys.ForgetChanges();
        mPressed.Clear();
        UpdateTouches();
        Scroll = Vector2.Zero;
        mText.Clear();
        mHasPressedKey = false;
        mHasEditedText = false;

        // Process the events in their order, up to the first one that must wait for the next frame. If many are waiting,
        // drop a change of a key that changes again later.
        while (mQueue.TryPeek(out InputEvent next))
        {
            bool isProcessed = TryProcess(next);
            if (!isProcessed && !CanBeSkipped(next))
                break;
            mQueue.Dequeue();
        }
        IsWriting = false;

        // Don't create an empty text in each frame.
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
        MousePosition = Vector2.Zero;
        Scroll = Vector2.Zero;
        Typed = "";
        MultiTouch = true;
        HasFocus = true;
        IsLastInputTouch = false;
        IsTurning = false;
        IsWriting = false;
        mIsSimulated = false;
    }

    /// <summary>
    /// True if a waiting key event can be dropped, because at least two later events of the same key are waiting. This
    /// happens if the player presses a key several times within a frame.
    /// </summary>
    private static bool CanBeSkipped(InputEvent e)
    {
        if (IsWriting || e.Kind != InputEventKind.Key || mQueue.Count <= MAX_WAITING)
            return false;
        int laterEvents = mQueue.Skip(1).Count(later => later.Kind == e.Kind && later.Code == e.Code);
        return laterEvents > 1;
    }

    /// <summary>
    /// True if Enter, Tab or Escape was pressed in this frame. These keys may open or select something, so later key
    /// presses and text wait for the next frame.
    /// </summary>
    private static bool HasNavigationKeyDown => GetKeyDown(Key.Enter) || GetKeyDown(Key.Tab) || GetKeyDown(Key.Escape);

    private static bool IsEitherHeld(Key left, Key right) => GetKey(left) || GetKey(right);

    /// <summary>
    /// True if an <see cref="InputField"/> uses this key to edit its text, to move its cursor, or to select, copy or
    /// paste.
    /// </summary>
    private static bool IsEditingKey(Key key)
    {
        if (key is Key.Left or Key.Right or Key.Up or Key.Down or Key.Home or Key.End or Key.Backspace or Key.Delete)
            return true;
        return key is Key.A or Key.C or Key.V or Key.X && IsEitherHeld(Key.LeftControl, Key.RightControl);
    }

    /// <summary>Changes the state of a key. Returns false if the change must wait for the next frame.</summary>
    private static bool TrySetKey(Key key, bool isDown)
    {
        // Text fields receive letters as text events, so the key itself may change more than once in a frame. Set allows
        // this. TrySet, which is used for all other keys, refuses a second change.
        bool isTypedLetter = IsWriting && key is >= Key.A and <= Key.Z && !IsEitherHeld(Key.LeftControl, Key.RightControl);
        if (isTypedLetter)
        {
            mKeys.Set((int)key, isDown);
            mHasPressedKey |= isDown;
            return true;
        }

        // A text field handles the input of a frame all at once: first the text, and then one editing key, with the current
        // state of Ctrl, Shift and Alt. So these three must wait if another key was pressed before them in this frame, and an
        // editing key must wait if text or another editing key came before it.
        bool isModifier = key is Key.LeftControl or Key.RightControl or Key.LeftShift or Key.RightShift or Key.LeftAlt or Key.RightAlt;
        bool isEditing = isDown && IsEditingKey(key);
        bool mustWait = isModifier ? mHasPressedKey : isEditing && (mText.Length > 0 || mHasEditedText);
        if (IsWriting && mustWait)
            return false;

        if (!mKeys.TrySet((int)key, isDown))
            return false;
        mHasPressedKey |= isDown && !isModifier;
        mHasEditedText |= isEditing;
        return true;
    }

    /// <summary>Processes an event. Returns false if the event must wait for the next frame.</summary>
    private static bool TryProcess(in InputEvent e)
    {
        // Enter, Tab and Escape may select another text field, so what the player types after them must wait.
        bool isPressOrText = e.Kind == InputEventKind.Text || (e.Kind == InputEventKind.Key && e.Down);
        if (isPressOrText && HasNavigationKeyDown)
            return false;
        // A text field inserts the text of a frame before it handles keys such as Backspace.
        if (IsWriting && mHasEditedText && e.Kind == InputEventKind.Text)
            return false;
        switch (e.Kind)
        {
            case InputEventKind.Button:
                return mButtons.TrySet(e.Code, e.Down);
            case InputEventKind.Key:
                return TryProcessKey((Key)e.Code, e.Down);
            case InputEventKind.Finger:
                return TryProcessFinger(e);
            case InputEventKind.Mouse:
                // If a button has changed in this frame, the change belongs to the current position. So a later
                // movement waits.
                if (mButtons.AnyChanged && e.Value != MousePosition)
                    return false;
                MousePosition = e.Value;
                IsLastInputTouch = false;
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

    private static bool TryProcessKey(Key key, bool isDown)
    {
        // The window has keys of its own, for example for full screen.
        bool isHandledByWindow = isDown && Window.TryToggleFullScreen(key);
        if (isHandledByWindow)
            return true;
        if (!TrySetKey(key, isDown))
            return false;
        if (GetKeyDown(key) && !mPressed.Contains(key))
            mPressed.Add(key);
        return true;
    }

    private static bool TryProcessFinger(in InputEvent e)
    {
        if (!TryUpdateTouch(e))
            return false;
        // The first finger also moves the mouse pointer.
        if (FindTouch(e.Code) == 0)
        {
            MousePosition = e.Value;
            IsLastInputTouch = true;
        }
        return true;
    }

    private static void UpdateTouches()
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

    /// <summary>Begins, moves or ends a touch. Returns false if this must wait for the next frame.</summary>
    private static bool TryUpdateTouch(in InputEvent e)
    {
        int index = FindTouch(e.Code);
        if (index < 0)
        {
            // Ignore the events of a finger if the event that begins its touch is missing.
            if (e.Phase == TouchPhase.Began)
                mTouches.Add(new Touch(e.Code, e.Value, Vector2.Zero, TouchPhase.Began));
            return true;
        }

        // The phase can change only once in a frame, but several movements count as one.
        Touch touch = mTouches[index];
        bool isSameMovement = touch.Phase == TouchPhase.Moved && e.Phase == TouchPhase.Moved;
        if (touch.Phase != TouchPhase.Stationary && !isSameMovement)
            return false;
        mTouches[index] = new Touch(e.Code, e.Value, touch.Delta + e.Value - touch.Position, e.Phase);
        return true;
    }

    /// <summary>Returns the index of a finger's touch; -1 if there is none.</summary>
    private static int FindTouch(int id)
    {
        for (int i = 0; i < mTouches.Count; i++)
            if (mTouches[i].Id == id)
                return i;
        return -1;
    }
}

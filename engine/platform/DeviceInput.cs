using Raylib_cs;

namespace Engine;

/// <summary>
/// Reads the window's input devices in each frame and passes their changes to <see cref="Input"/> as events.
/// </summary>
internal static class DeviceInput
{
    /// <summary>The window library's key for each <see cref="Key"/>.</summary>
    private static readonly KeyboardKey[] mNativeKeys = GetNativeKeys();
    private static readonly bool[] mHeldKeys = new bool[mNativeKeys.Length];
    /// <summary>The left, the right and the middle mouse button.</summary>
    private static readonly bool[] mHeldButtons = new bool[3];
    private static readonly Queue<int> mTypedLetters = new(), mPressedKeys = new();
    private static Vector2 mMousePosition;
    private static bool mHasFocus;
    /// <summary>
    /// The pointer's position when the player began to turn the camera, or something else, with the mouse. The pointer
    /// returns there at the end. Null while the player doesn't turn anything.
    /// </summary>
    private static Vector2? mTurnStart;
    private static EndlessPointer mTurnPointer;

    public static void Start()
    {
        Array.Clear(mHeldKeys);
        Array.Clear(mHeldButtons);
        mHasFocus = true;
        mMousePosition = Raylib.GetMousePosition();
        mTurnStart = null;
    }

    public static void Update()
    {
        if (Raylib.IsWindowFocused() != mHasFocus)
        {
            mHasFocus = !mHasFocus;
            Input.Add(new(InputEventKind.Focus, Down: mHasFocus));
        }

        UpdateMouse();

        // The window library only knows the last step of the wheel, so prefer the recorded sum of all steps.
        Vector2 wheel = RecordedMouseEvents.Wheel;
        if (wheel == Vector2.Zero)
            wheel = Raylib.GetMouseWheelMoveV();
        if (wheel != Vector2.Zero)
            Input.Add(new(InputEventKind.Wheel, Value: wheel));

        AddPressesAndText();
        UpdateKeys();
    }

    private static void UpdateMouse()
    {
        // First repeat what has happened since the last frame, in the same order.
        foreach ((int button, bool down, Vector2 position) in RecordedMouseEvents.Buttons)
        {
            ReportMousePosition(ContinueBeyondWindowEdges(position));
            SetButton(button, down);
        }

        // Then take over the current state. Under some window managers the window library doesn't notice when a button is
        // released outside the window, so ask X11 too. It sets one bit for each held button. Without X11 all bits stay set,
        // so only the window library decides.
        Vector2 pointer = Raylib.GetMousePosition();
        int heldInX11 = -1;
        if (IsButtonDown(0) || IsButtonDown(1) || IsButtonDown(2))
            X11InputRecorder.ReadPointer(ref pointer, ref heldInX11);
        ReportMousePosition(ContinueBeyondWindowEdges(pointer));
        for (int button = 0; button < mHeldButtons.Length; button++)
        {
            bool isHeldInX11 = (heldInX11 & (1 << button)) != 0;
            SetButton(button, IsButtonDown(button) && isHeldInX11);
        }

        // The player stops turning the camera by releasing all buttons.
        bool canContinueTurning = mHasFocus && Array.Exists(mHeldButtons, isDown => isDown);
        if (!canContinueTurning)
            Input.IsTurning = false;
        if (Input.IsTurning != mTurnStart.HasValue)
            HideOrRestorePointer(Input.IsTurning);
    }

    private static bool IsButtonDown(int button) => Raylib.IsMouseButtonDown((MouseButton)button);

    /// <summary>
    /// Returns the position that the pointer would have without the window's edges. This differs from its real position
    /// only while the player is turning something. If the pointer has reached an edge, it is moved back to the middle.
    /// </summary>
    private static Vector2 ContinueBeyondWindowEdges(Vector2 position)
    {
        if (mTurnStart is null)
            return position;
        Vector2 result = mTurnPointer.Update(position, new(Screen.Width, Screen.Height), out Vector2? putBack);
        if (putBack is { } middle)
            Raylib.SetMousePosition((int)middle.X, (int)middle.Y);
        return result;
    }

    private static void HideOrRestorePointer(bool isTurning)
    {
        if (isTurning)
        {
            mTurnStart = mMousePosition;
            mTurnPointer = default;
            Raylib.HideCursor();
            return;
        }
        Vector2 start = mTurnStart!.Value;
        mTurnStart = null;
        Raylib.SetMousePosition((int)start.X, (int)start.Y);
        Raylib.ShowCursor();
        ReportMousePosition(start);
    }

    private static void ReportMousePosition(Vector2 position)
    {
        if (position == mMousePosition)
            return;
        mMousePosition = position;
        // Report the middle of the pixel. Its corner could be on the edge of the window, where a click hits nothing.
        Vector2 middle = position + new Vector2(0.5f);
        Input.Add(new(InputEventKind.Mouse, Value: new(middle.X, Screen.Height - middle.Y)));
    }

    private static void SetButton(int button, bool down)
    {
        if (mHeldButtons[button] == down)
            return;
        mHeldButtons[button] = down;
        Input.Add(new(InputEventKind.Button, button, down));
    }

    /// <summary>
    /// Adds the keys that were pressed, and the text that was typed. The window library has separate lists for these,
    /// but their order matters, for example for a letter before or after Enter. So the last letter is assigned to the
    /// last pressed key that writes text, and so on backwards. Letters that are left over come first, because they
    /// belong to a key that was already held.
    /// </summary>
    private static void AddPressesAndText()
    {
        for (int letter = Raylib.GetCharPressed(); letter != 0; letter = Raylib.GetCharPressed())
            mTypedLetters.Enqueue(letter);
        // This list also contains keys that were pressed and released again between two frames.
        for (int key = Raylib.GetKeyPressed(); key != 0; key = Raylib.GetKeyPressed())
            mPressedKeys.Enqueue(key);

        // Assign the last letter to the last key that writes text, and so on. Letters that are left over belong to a key
        // that was already held, so they come first.
        int remainingTextKeys = 0;
        foreach (int key in mPressedKeys)
            if (WritesText(key))
                remainingTextKeys++;
        while (mTypedLetters.Count > remainingTextKeys)
            AddNextLetter();

        while (mPressedKeys.Count > 0)
        {
            // Ctrl, Shift and Alt must change before the next key if they were released before it.
            while (RecordedKeyReleases.TryTake(minPressesAfter: mPressedKeys.Count, out Key released))
                ReleaseKey((int)released);
            int key = mPressedKeys.Dequeue();
            if (WritesText(key))
            {
                // There are at most as many letters as remaining keys. If there are fewer, this key has written nothing.
                if (mTypedLetters.Count == remainingTextKeys)
                    AddNextLetter();
                remainingTextKeys--;
            }
            PressKey(Array.IndexOf(mNativeKeys, (KeyboardKey)key));
        }
    }

    /// <summary>
    /// True for keys that write letters, digits or signs. Their codes are smaller than the one of Escape, except for
    /// those of the number pad.
    /// </summary>
    private static bool WritesText(int key) => (KeyboardKey)key is < KeyboardKey.Escape // Letters, digits and signs.
        or (>= KeyboardKey.Kp0 and <= KeyboardKey.KpEqual and not KeyboardKey.KpEnter);

    private static void AddNextLetter() => Input.Add(new(InputEventKind.Text, Text: char.ConvertFromUtf32(mTypedLetters.Dequeue())));

    /// <param name="key">The number of the <see cref="Key"/>; 0 or -1 for a key that the game doesn't use.</param>
    private static void PressKey(int key)
    {
        if (key <= 0)
            return;
        // A held key can only be pressed again if it was released in between. The window library doesn't list releases, so
        // add this one.
        if (mHeldKeys[key])
            Input.Add(new(InputEventKind.Key, key, Down: false));
        mHeldKeys[key] = true;
        Input.Add(new(InputEventKind.Key, key, Down: true));
    }

    private static void ReleaseKey(int key)
    {
        if (mHeldKeys[key])
            Input.Add(new(InputEventKind.Key, key, Down: false));
        mHeldKeys[key] = false;
    }

    private static void UpdateKeys()
    {
        for (int key = 1; key < mNativeKeys.Length; key++)
        {
            bool down = Raylib.IsKeyDown(mNativeKeys[key]);
            if (down == mHeldKeys[key])
                continue;
            mHeldKeys[key] = down;
            Input.Add(new(InputEventKind.Key, key, down));
        }
    }

    private static KeyboardKey[] GetNativeKeys()
    {
        Key[] keys = Enum.GetValues<Key>();
        var native = new KeyboardKey[keys.Length];
        foreach (Key key in keys)
            native[(int)key] = GetNativeKey(key);
        return native;
    }

    private static KeyboardKey GetNativeKey(Key key) => key switch
    {
        Key.None => KeyboardKey.Null,
        >= Key.A and <= Key.Z => KeyboardKey.A + (key - Key.A),
        >= Key.D0 and <= Key.D9 => KeyboardKey.Zero + (key - Key.D0),
        >= Key.F1 and <= Key.F12 => KeyboardKey.F1 + (key - Key.F1),
        _ => Enum.Parse<KeyboardKey>(key.ToString()),
    };
}

using Raylib_cs;

namespace Engine;

/// <summary>Turns what the window's devices did since the last frame into <see cref="Input"/>'s events.</summary>
internal static class DeviceInput
{
    private static readonly KeyboardKey[] mKeys = NativeKeys();
    private static readonly bool[] mDown = new bool[mKeys.Length];
    private static readonly bool[] mButtons = new bool[3];
    private static readonly Queue<int> mLetters = new(), mPressed = new();
    private static Vector2 mMouse;
    private static bool mHasFocus;
    /// <summary>Where the pointer was when it began to turn something.</summary>
    private static Vector2? mStart;
    private static BoundPointer mBound;

    public static void Start()
    {
        Array.Clear(mDown);
        Array.Clear(mButtons);
        mHasFocus = true;
        mMouse = Raylib.GetMousePosition();
        mStart = null;
    }

    public static void Pump()
    {
        if (Raylib.IsWindowFocused() != mHasFocus)
        {
            mHasFocus = !mHasFocus;
            Input.Add(new(InputEventKind.Focus, Down: mHasFocus));
        }

        PumpMouse();
        Vector2 wheel = MouseSteps.Wheel != Vector2.Zero ? MouseSteps.Wheel : Raylib.GetMouseWheelMoveV();
        if (wheel != Vector2.Zero)
            Input.Add(new(InputEventKind.Wheel, Value: wheel));

        PumpPresses();
        PumpKeys();
    }

    private static void PumpMouse()
    {
        foreach ((int button, bool down, Vector2 position) in MouseSteps.Buttons)
        {
            MoveMouse(Follow(position));
            SetButton(button, down);
        }

        // Under some window managers the window library hears nothing of what a held button does outside the window.
        Vector2 place = Raylib.GetMousePosition();
        int held = -1;
        if (IsDown(0) || IsDown(1) || IsDown(2))
            XButtons.Ask(ref place, ref held);
        MoveMouse(Follow(place));
        for (int button = 0; button < mButtons.Length; button++)
            SetButton(button, IsDown(button) && (held & 1 << button) != 0);
        Input.IsTurning &= mHasFocus && Array.Exists(mButtons, isDown => isDown);
        if (Input.IsTurning != mStart.HasValue)
            Bind(Input.IsTurning);
    }

    private static bool IsDown(int button) => Raylib.IsMouseButtonDown((MouseButton)button);

    private static Vector2 Follow(Vector2 position)
    {
        if (mStart is null)
            return position;
        Vector2 place = mBound.Follow(position, new(Screen.Width, Screen.Height), out Vector2? putBack);
        if (putBack is { } middle)
            Raylib.SetMousePosition((int)middle.X, (int)middle.Y);
        return place;
    }

    private static void Bind(bool isTurning)
    {
        if (isTurning)
        {
            (mStart, mBound) = (mMouse, default);
            Raylib.HideCursor();
            return;
        }
        Vector2 start = mStart!.Value;
        mStart = null;
        Raylib.SetMousePosition((int)start.X, (int)start.Y);
        Raylib.ShowCursor();
        MoveMouse(start);
    }

    private static void MoveMouse(Vector2 position)
    {
        if (position == mMouse)
            return;
        mMouse = position;
        Input.Add(new(InputEventKind.Mouse, Value: new(position.X, Screen.Height - position.Y)));
    }

    private static void SetButton(int button, bool down)
    {
        if (mButtons[button] == down)
            return;
        mButtons[button] = down;
        Input.Add(new(InputEventKind.Button, button, down));
    }

    /// <summary>
    /// The window library lists letters and keys apart, though it matters whether a letter came before Enter or after it.
    /// The last letter belongs to the last key that writes any, and so on; those before the first one's come from a key
    /// that was held already.
    /// </summary>
    private static void PumpPresses()
    {
        for (int letter = Raylib.GetCharPressed(); letter != 0; letter = Raylib.GetCharPressed())
            mLetters.Enqueue(letter);
        // Keys that went down and up again between two frames stand only in this list.
        for (int key = Raylib.GetKeyPressed(); key != 0; key = Raylib.GetKeyPressed())
            mPressed.Enqueue(key);

        int writing = 0;
        foreach (int key in mPressed)
            writing += Writes(key) ? 1 : 0;
        while (mLetters.Count > writing)
            Write();
        while (mPressed.Count > 0)
        {
            while (KeySteps.TryTake(mPressed.Count, out Key free))
                Release((int)free);
            int key = mPressed.Dequeue();
            if (Writes(key) && writing-- == mLetters.Count)
                Write();
            Press(Array.IndexOf(mKeys, (KeyboardKey)key));
        }
    }

    private static bool Writes(int key) => (KeyboardKey)key is < KeyboardKey.Escape
        or (>= KeyboardKey.Kp0 and <= KeyboardKey.KpEqual and not KeyboardKey.KpEnter);

    private static void Write() => Input.Add(new(InputEventKind.Text, Text: char.ConvertFromUtf32(mLetters.Dequeue())));

    private static void Press(int key)
    {
        if (key <= 0)
            return;
        if (mDown[key])
            Input.Add(new(InputEventKind.Key, key, false));
        mDown[key] = true;
        Input.Add(new(InputEventKind.Key, key, true));
    }

    private static void Release(int key)
    {
        if (mDown[key])
            Input.Add(new(InputEventKind.Key, key, false));
        mDown[key] = false;
    }

    private static void PumpKeys()
    {
        for (int key = 1; key < mKeys.Length; key++)
        {
            bool down = Raylib.IsKeyDown(mKeys[key]);
            if (down == mDown[key])
                continue;
            mDown[key] = down;
            Input.Add(new(InputEventKind.Key, key, down));
        }
    }

    private static KeyboardKey[] NativeKeys()
    {
        Key[] keys = Enum.GetValues<Key>();
        var native = new KeyboardKey[keys.Length];
        foreach (Key key in keys)
            native[(int)key] = Native(key);
        return native;
    }

    private static KeyboardKey Native(Key key) => key switch
    {
        Key.None => KeyboardKey.Null,
        >= Key.A and <= Key.Z => KeyboardKey.A + (key - Key.A),
        >= Key.D0 and <= Key.D9 => KeyboardKey.Zero + (key - Key.D0),
        >= Key.F1 and <= Key.F12 => KeyboardKey.F1 + (key - Key.F1),
        _ => Enum.Parse<KeyboardKey>(key.ToString()),
    };
}

namespace Engine;

public enum TouchPhase { Began, Moved, Stationary, Ended, Canceled }
public record struct Touch(int Id, Vector2 Position, Vector2 Delta, TouchPhase Phase);

/// <summary>Keys by their place on a US keyboard.</summary>
public enum Key
{
    None, Escape, Enter, Tab, Backspace, Delete, Space, Left, Right, Up, Down, Home, End, PageUp, PageDown,
    LeftShift, RightShift, LeftControl, RightControl, LeftAlt, RightAlt,
    A, B, C, D, E, F, G, H, I, J, K, L, M, N, O, P, Q, R, S, T, U, V, W, X, Y, Z,
    D0, D1, D2, D3, D4, D5, D6, D7, D8, D9,
    F1, F2, F3, F4, F5, F6, F7, F8, F9, F10, F11, F12, Minus, Equal,
}

/// <summary>What the player does, as it stands in this frame. Positions in pixels from the lower left.</summary>
public static class Input
{
    public static Vector2 MousePosition => throw new NotImplementedException();
    public static Vector2 Scroll => throw new NotImplementedException();
    /// <summary>0 left, 1 right, 2 middle.</summary>
    public static bool GetMouseButton(int button) => throw new NotImplementedException();
    public static bool GetMouseButtonDown(int button) => throw new NotImplementedException();
    public static bool GetMouseButtonUp(int button) => throw new NotImplementedException();
    public static bool GetKey(Key key) => throw new NotImplementedException();
    public static bool GetKeyDown(Key key) => throw new NotImplementedException();
    public static bool GetKeyUp(Key key) => throw new NotImplementedException();
    /// <summary>What was typed in this frame.</summary>
    public static string Typed => throw new NotImplementedException();
    public static int TouchCount => throw new NotImplementedException();
    public static Touch GetTouch(int index) => throw new NotImplementedException();
    public static bool MultiTouch { get; set; } = true;

    /// <summary>Feeds the same road as the devices, for journeys and tests; takes effect in the next frame.</summary>
    public static class Simulate
    {
        public static void Mouse(Vector2 position) => throw new NotImplementedException();
        public static void Button(int button, bool down) => throw new NotImplementedException();
        public static void Wheel(Vector2 delta) => throw new NotImplementedException();
        public static void Press(Key key, bool down) => throw new NotImplementedException();
        public static void Type(string text) => throw new NotImplementedException();
        public static void Finger(int id, Vector2 position, TouchPhase phase) => throw new NotImplementedException();
    }
}

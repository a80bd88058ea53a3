namespace Engine;

/// <summary>
/// What the mouse's buttons and wheel did since the window was last asked. The window library only tells how the buttons stand
/// after all of it, and the wheel's last step: a tap on a touchpad or screen comes and goes between two questions.
/// Where nobody notes it, as on macOS, the window is asked often instead.
/// </summary>
internal static class MouseSteps
{
    /// <summary>Button by button, in their order; positions from the upper left.</summary>
    public static List<(int Button, bool Down, Vector2 Position)> Buttons { get; } = [];

    /// <summary>All its steps together.</summary>
    public static Vector2 Wheel { get; set; }

    public static void Clear()
    {
        Buttons.Clear();
        Wheel = Vector2.Zero;
    }
}

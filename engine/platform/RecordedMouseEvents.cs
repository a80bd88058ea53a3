namespace Engine;

/// <summary>
/// Records what happened to the mouse buttons and the wheel since the window's events were last read. The window
/// library only reports the state of the buttons afterwards and the last step of the wheel, so it would miss a quick
/// tap on a touchpad or touch screen. On macOS nothing is recorded, and the events are read more often instead.
/// </summary>
internal static class RecordedMouseEvents
{
    /// <summary>All changes of the buttons, in order. Positions are in pixels from the upper left corner.</summary>
    public static List<(int Button, bool Down, Vector2 Position)> Buttons { get; } = [];

    /// <summary>The sum of all steps of the wheel.</summary>
    public static Vector2 Wheel { get; set; }

    public static void Clear()
    {
        Buttons.Clear();
        Wheel = Vector2.Zero;
    }
}

namespace Engine;

/// <summary>What a pointer (a mouse button or a finger) is doing.</summary>
public sealed class PointerEvent
{
    /// <summary>-1 to -3 for the mouse buttons, from 0 on for touches.</summary>
    public int PointerId { get; internal set; }
    public Vector2 Position { get; internal set; }
    public Vector2 Delta { get; internal set; }
    public Vector2 PressPosition { get; internal set; }
    public Vector2 Scroll { get; internal set; }
    /// <summary>The topmost element under the pointer.</summary>
    public SceneObject? Entered { get; internal set; }
    /// <summary>The element that took the press.</summary>
    public SceneObject? Pressed { get; internal set; }
    /// <summary>The element that is dragged, or would be once the pointer moves.</summary>
    public SceneObject? Dragged { get; internal set; }
    public bool Dragging { get; internal set; }
    /// <summary>Cleared by a drag that belongs to another element, such as the list around a button.</summary>
    public bool EligibleForClick { get; set; }
    /// <summary>2 for the second press of a double click.</summary>
    public int ClickCount { get; internal set; }
    /// <summary>Of the canvas that was pressed; none for screen canvases.</summary>
    public Camera? Camera { get; internal set; }
    /// <summary>Where the pointer meets the element.</summary>
    public Vector3 WorldPosition { get; internal set; }

    /// <summary>Elements hear of it when it comes and goes; of a mouse only one button counts for that.</summary>
    internal bool Hovers;
    /// <summary>The element that would take a click, found when the pointer went down.</summary>
    internal SceneObject? ClickTarget;
    internal double PressTime;
}

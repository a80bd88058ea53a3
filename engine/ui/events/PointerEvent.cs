namespace Engine;

/// <summary>The state of a pointer: a mouse button or a finger.</summary>
public sealed class PointerEvent
{
    internal const int LEFT_BUTTON_ID = -1;

    /// <summary>The ID of the pointer: -1 to -3 for the mouse buttons, 0 or more for touches.</summary>
    public int PointerId { get; internal set; }
    public Vector2 Position { get; internal set; }
    public Vector2 Delta { get; internal set; }
    public Vector2 PressPosition { get; internal set; }
    public Vector2 Scroll { get; internal set; }
    /// <summary>The topmost element under the pointer.</summary>
    public SceneObject? Entered { get; internal set; }
    /// <summary>The element that received the pointer down event.</summary>
    public SceneObject? Pressed { get; internal set; }
    /// <summary>The element that the player drags, or that would be dragged if the pointer moved.</summary>
    public SceneObject? Dragged { get; internal set; }
    public bool Dragging { get; internal set; }
    /// <summary>
    /// True if releasing the pointer counts as a click. It becomes false when the player drags another element, such as
    /// the list that contains the pressed button.
    /// </summary>
    public bool EligibleForClick { get; set; }
    /// <summary>The number of presses in quick succession, such as 2 for the second press of a double click.</summary>
    public int ClickCount { get; internal set; }
    /// <summary>
    /// The camera that shows the canvas of the pressed element, or of the hovered one if none is pressed; null for
    /// canvases in the mode Screen.
    /// </summary>
    public Camera? Camera { get; internal set; }
    /// <summary>The point of the element under the pointer, in world coordinates.</summary>
    public Vector3 WorldPosition { get; internal set; }

    /// <summary>
    /// True for touches and for the left mouse button. The other mouse buttons don't use controls, and don't send enter
    /// and exit events.
    /// </summary>
    internal bool IsPrimary => PointerId >= LEFT_BUTTON_ID;
    /// <summary>
    /// The element that receives the click if the pointer is released over it. It is determined when the pointer is
    /// pressed.
    /// </summary>
    internal SceneObject? ClickTarget;
    internal double PressTime;
}

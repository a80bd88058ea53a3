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
    public SceneObject? Entered { get; internal set; }
    public SceneObject? Pressed { get; internal set; }
    public SceneObject? Dragged { get; internal set; }
    public bool Dragging { get; internal set; }
    public bool EligibleForClick { get; set; }
    public int ClickCount { get; internal set; }
    public Camera? Camera { get; internal set; }
    public Vector3 WorldPosition { get; internal set; }
}

public interface IPointerDown { void OnPointerDown(PointerEvent e); }
public interface IPointerUp { void OnPointerUp(PointerEvent e); }
public interface IPointerClick { void OnPointerClick(PointerEvent e); }
public interface IPointerEnter { void OnPointerEnter(PointerEvent e); }
public interface IPointerExit { void OnPointerExit(PointerEvent e); }
public interface IBeginDrag { void OnBeginDrag(PointerEvent e); }
public interface IDrag { void OnDrag(PointerEvent e); }
public interface IEndDrag { void OnEndDrag(PointerEvent e); }
public interface IDrop { void OnDrop(PointerEvent e); }
public interface IScroll { void OnScroll(PointerEvent e); }
public interface ISelected { void OnSelected(); }
public interface IDeselected { void OnDeselected(); }
/// <summary>Every frame while the element is the selected one.</summary>
public interface IUpdateSelected { void OnUpdateSelected(); }

/// <summary>
/// Finds the topmost graphic under each pointer and tells it, or its nearest ancestor that listens, what happens. On
/// release: release, click, drop, end drag. A pressed element becomes the selected one.
/// </summary>
public sealed class EventSystem : Behaviour
{
    public static EventSystem? Current => throw new NotImplementedException();
    public SceneObject? Selected => throw new NotImplementedException();
    public void Select(SceneObject? element) => throw new NotImplementedException();
    /// <summary>Whether the pointer is over any element; -1 is the mouse.</summary>
    public bool IsPointerOver(int pointerId = -1) => throw new NotImplementedException();
    public void RaycastAll(Vector2 screen, List<SceneObject> hits) => throw new NotImplementedException();
    /// <summary>Pixels that a press may move before it is a drag.</summary>
    public float DragThreshold { get; set; } = 5;
}

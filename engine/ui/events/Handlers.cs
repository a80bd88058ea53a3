namespace Engine;

// Behaviours implement these interfaces to receive pointer events. An event goes to the topmost element under the
// pointer, or to its nearest ancestor that has a handler for the event.

public interface IPointerDown { void OnPointerDown(PointerEvent e); }
public interface IPointerUp { void OnPointerUp(PointerEvent e); }
public interface IPointerClick { void OnPointerClick(PointerEvent e); }

/// <summary>Called when the pointer enters the element or something inside it.</summary>
public interface IPointerEnter { void OnPointerEnter(PointerEvent e); }
public interface IPointerExit { void OnPointerExit(PointerEvent e); }

public interface IBeginDrag { void OnBeginDrag(PointerEvent e); }
public interface IDrag { void OnDrag(PointerEvent e); }
public interface IEndDrag { void OnEndDrag(PointerEvent e); }

/// <summary>Called when the player has dragged another element and releases it over this one.</summary>
public interface IDrop { void OnDrop(PointerEvent e); }
public interface IScroll { void OnScroll(PointerEvent e); }
public interface ISelected { void OnSelected(); }
public interface IDeselected { void OnDeselected(); }

/// <summary>Called in every frame while the element is selected.</summary>
public interface IUpdateSelected { void OnUpdateSelected(); }

/// <summary>
/// Called when the player presses a pointer on this element or on something inside it, before it is clear whether a
/// drag follows. Only the element that the drag would move receives it.
/// </summary>
internal interface IPressedWithin { void OnPressedWithin(); }

namespace Engine;

// What a behaviour implements to hear of the pointer. An event goes to the topmost element under it, or to the nearest
// ancestor that has a handler for it.

public interface IPointerDown { void OnPointerDown(PointerEvent e); }
public interface IPointerUp { void OnPointerUp(PointerEvent e); }
public interface IPointerClick { void OnPointerClick(PointerEvent e); }

/// <summary>The pointer comes over the element or something within it; all ancestors hear of it too.</summary>
public interface IPointerEnter { void OnPointerEnter(PointerEvent e); }
public interface IPointerExit { void OnPointerExit(PointerEvent e); }

public interface IBeginDrag { void OnBeginDrag(PointerEvent e); }
public interface IDrag { void OnDrag(PointerEvent e); }
public interface IEndDrag { void OnEndDrag(PointerEvent e); }

/// <summary>Something that was dragged is let go over the element.</summary>
public interface IDrop { void OnDrop(PointerEvent e); }
public interface IScroll { void OnScroll(PointerEvent e); }
public interface ISelected { void OnSelected(); }
public interface IDeselected { void OnDeselected(); }

/// <summary>Every frame while the element is the selected one.</summary>
public interface IUpdateSelected { void OnUpdateSelected(); }

/// <summary>The pointer went down on something that the element would drag along.</summary>
internal interface IPressedWithin { void OnPressedWithin(); }

namespace Engine;

/// <summary>A control that raises an event when it is clicked.</summary>
public sealed class Button : Selectable, IPointerClick
{
    public event Action? Clicked;

    public void OnPointerClick(PointerEvent e)
    {
        if (e.IsPrimary && IsInteractable)
            Clicked?.Invoke();
    }
}

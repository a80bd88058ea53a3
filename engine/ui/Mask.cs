namespace Engine;

/// <summary>
/// Hides those parts of the objects inside it that are outside its rectangle. If masks are nested, only the area that
/// is inside all of them is visible.
/// </summary>
public sealed class Mask : Behaviour, IInterfaceElement
{
    /// <summary>True if the graphic on the mask's own object is visible.</summary>
    public bool ShowGraphic { get; set; } = true;

    internal RectTransform Rect => (RectTransform)Transform;

    internal override void OnActivated() => Transform.MarkTreeChanged();
    internal override void OnDeactivated() => Transform.MarkTreeChanged();
}

namespace Engine;

/// <summary>
/// Cuts off what its children draw outside its rectangle. Masks within masks leave what lies in all of them.
/// </summary>
public sealed class Mask : Behaviour, IInterfaceElement
{
    /// <summary>Whether the graphic on the same object is drawn itself.</summary>
    public bool ShowGraphic { get; set; } = true;

    internal RectTransform Rect => (RectTransform)Transform;

    internal override void Activated() => Transform.MarkTreeChanged();
    internal override void Deactivated() => Transform.MarkTreeChanged();
}

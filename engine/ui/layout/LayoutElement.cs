namespace Engine;

/// <summary>
/// The sizes that an element requests from its parent's layout. If a size is -1, it depends on the element's content.
/// </summary>
public sealed class LayoutElement : Behaviour, IInterfaceElement
{
    private bool mIgnore;
    private float mMinWidth = -1, mMinHeight = -1;
    private float mPreferredWidth = -1, mPreferredHeight = -1;
    private float mFlexibleWidth = -1, mFlexibleHeight = -1;

    /// <summary>True if the parent's layout doesn't place this element.</summary>
    public bool Ignore { get => mIgnore; set => Change(ref mIgnore, value); }
    public float MinWidth { get => mMinWidth; set => Change(ref mMinWidth, value); }
    public float MinHeight { get => mMinHeight; set => Change(ref mMinHeight, value); }
    public float PreferredWidth { get => mPreferredWidth; set => Change(ref mPreferredWidth, value); }
    public float PreferredHeight { get => mPreferredHeight; set => Change(ref mPreferredHeight, value); }
    /// <summary>
    /// The element's share of the remaining room. An element with 2 gets twice as much as one with 1.
    /// </summary>
    public float FlexibleWidth { get => mFlexibleWidth; set => Change(ref mFlexibleWidth, value); }
    public float FlexibleHeight { get => mFlexibleHeight; set => Change(ref mFlexibleHeight, value); }

    internal override void OnActivated() => LayoutPass.MarkParentsDirty(Transform);
    internal override void OnDeactivated() => LayoutPass.MarkParentsDirty(Transform);

    private void Change<T>(ref T field, T value)
    {
        if (EqualityComparer<T>.Default.Equals(field, value))
            return;
        field = value;
        if (SceneObject is not null)
            LayoutPass.MarkParentsDirty(Transform);
    }
}

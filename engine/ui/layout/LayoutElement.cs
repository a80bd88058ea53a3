namespace Engine;

/// <summary>What an element asks of the layout around it; -1 leaves it to the element.</summary>
public sealed class LayoutElement : Behaviour, IInterfaceElement
{
    private bool mIgnore;
    private float mMinWidth = -1, mMinHeight = -1;
    private float mPreferredWidth = -1, mPreferredHeight = -1;
    private float mFlexibleWidth = -1, mFlexibleHeight = -1;

    /// <summary>The layout passes over this element.</summary>
    public bool Ignore { get => mIgnore; set => Change(ref mIgnore, value); }
    public float MinWidth { get => mMinWidth; set => Change(ref mMinWidth, value); }
    public float MinHeight { get => mMinHeight; set => Change(ref mMinHeight, value); }
    public float PreferredWidth { get => mPreferredWidth; set => Change(ref mPreferredWidth, value); }
    public float PreferredHeight { get => mPreferredHeight; set => Change(ref mPreferredHeight, value); }
    /// <summary>Its share of the room that is left over.</summary>
    public float FlexibleWidth { get => mFlexibleWidth; set => Change(ref mFlexibleWidth, value); }
    public float FlexibleHeight { get => mFlexibleHeight; set => Change(ref mFlexibleHeight, value); }

    internal override void Activated() => LayoutPass.MarkAround(Transform);
    internal override void Deactivated() => LayoutPass.MarkAround(Transform);

    private void Change<T>(ref T field, T value)
    {
        if (EqualityComparer<T>.Default.Equals(field, value))
            return;
        field = value;
        if (SceneObject is not null)
            LayoutPass.MarkAround(Transform);
    }
}

namespace Engine;

/// <summary>Places its children, and gives them their sizes. All layouts settle together, once a frame.</summary>
public abstract class Layout : Behaviour, IInterfaceElement
{
    private Vector4 mPadding;
    private TextAlign mAlign;
    private bool mFitWidth, mFitHeight;
    private int mSeen;

    /// <summary>Left, bottom, right, top.</summary>
    public Vector4 Padding { get => mPadding; set => Change(ref mPadding, value); }
    /// <summary>Where the children stand when there is more room than they need.</summary>
    public TextAlign Align { get => mAlign; set => Change(ref mAlign, value); }
    /// <summary>Takes the size that its content needs.</summary>
    public bool FitWidth { get => mFitWidth; set => Change(ref mFitWidth, value); }
    public bool FitHeight { get => mFitHeight; set => Change(ref mFitHeight, value); }

    internal RectTransform Rect => (RectTransform)Transform;
    internal bool IsDirty { get; set; } = true;
    internal int Depth { get; private set; }
    /// <summary>What its content needs, padding included.</summary>
    internal Vector2 Measured;

    private protected List<RectTransform> Children { get; } = [];

    /// <summary>Places the children anew in this frame.</summary>
    public void MarkDirty() => IsDirty = true;

    internal override void Activated()
    {
        IsDirty = true;
        LayoutPass.Add(this);
    }

    internal override void Deactivated() => LayoutPass.Remove(this);

    internal bool Fits(int axis) => axis == 0 ? mFitWidth : mFitHeight;

    /// <summary>Whether children came, went or changed their size, or its own size is another one.</summary>
    internal bool HasChanged()
    {
        int seen = Look();
        if (seen == mSeen)
            return IsDirty;
        mSeen = seen;
        return IsDirty = true;
    }

    internal void Remember() => mSeen = Look();

    internal void Prepare()
    {
        Depth = 0;
        for (Transform? at = Transform.Parent; at is not null; at = at.Parent)
            Depth++;
        Children.Clear();
        for (int i = 0; i < Transform.ChildCount; i++)
        {
            if (Transform.GetChild(i) is not RectTransform child || !child.SceneObject.ActiveSelf)
                continue;
            if (child.SceneObject.GetComponent<LayoutElement>() is { Enabled: true, Ignore: true })
                continue;
            Children.Add(child);
        }
    }

    /// <summary>Finds what the content needs along an axis; the layouts below know theirs already.</summary>
    internal abstract void Measure(int axis);

    /// <summary>
    /// Takes its own size, unless the layout around it gave one, and places the children along an axis.
    /// </summary>
    internal void Settle(int axis)
    {
        if (Fits(axis) && !LayoutPass.IsPlaced(Transform))
        {
            Vector2 size = Rect.Rect.Size;
            size[axis] = Measured[axis];
            Rect.SetSize(size);
        }
        Arrange(axis);
    }

    private protected abstract void Arrange(int axis);

    private protected float PaddingBefore(int axis) => axis == 0 ? mPadding.X : mPadding.Y;
    private protected float PaddingAround(int axis) => axis == 0 ? mPadding.X + mPadding.Z : mPadding.Y + mPadding.W;

    /// <summary>Puts a child somewhere between the paddings; from the left, or from below.</summary>
    private protected void Put(RectTransform child, int axis, float start, float length)
    {
        Vector2 size = child.Rect.Size;
        if (size[axis] != length)
        {
            size[axis] = length;
            child.SetSize(size);
        }
        Rect own = Rect.Rect;
        Vector3 position = child.LocalPosition;
        position[axis] = (axis == 0 ? own.X : own.Y) + PaddingBefore(axis) + start + length * child.Pivot[axis];
        child.LocalPosition = position;
    }

    private protected void Change<T>(ref T field, T value)
    {
        if (EqualityComparer<T>.Default.Equals(field, value))
            return;
        field = value;
        IsDirty = true;
    }

    private int Look()
    {
        var seen = new HashCode();
        seen.Add(Rect.Rect.Size);
        for (int i = 0; i < Transform.ChildCount; i++)
        {
            if (Transform.GetChild(i) is not RectTransform child || !child.SceneObject.ActiveSelf)
                continue;
            seen.Add(child.InstanceId);
            seen.Add(child.Rect.Size);
        }
        return seen.ToHashCode();
    }
}

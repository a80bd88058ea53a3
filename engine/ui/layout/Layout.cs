namespace Engine;

/// <summary>
/// Sets the positions and sizes of its child elements. All layouts are updated together, once per frame.
/// </summary>
public abstract class Layout : Behaviour, IInterfaceElement
{
    private Vector4 mPadding;
    private TextAlign mAlign;
    private bool mFitWidth, mFitHeight;
    /// <summary>
    /// A hash of the layout's own size, its children and their sizes when they were last placed. If the current hash
    /// differs, the children must be placed again.
    /// </summary>
    private int mStateHash;

    /// <summary>The empty space at the edges of the layout, in the order left, bottom, right, top.</summary>
    public Vector4 Padding { get => mPadding; set => Change(ref mPadding, value); }
    /// <summary>Where the children are placed if there is more room than they need.</summary>
    public TextAlign Align { get => mAlign; set => Change(ref mAlign, value); }
    /// <summary>
    /// True if the layout sets its own width to the width that its content needs. <see cref="FitHeight"/> does the same
    /// for the height.
    /// </summary>
    public bool FitWidth { get => mFitWidth; set => Change(ref mFitWidth, value); }
    public bool FitHeight { get => mFitHeight; set => Change(ref mFitHeight, value); }

    internal RectTransform Rect => (RectTransform)Transform;
    internal bool IsDirty { get; set; } = true;
    /// <summary>The number of the layout's ancestors in the object tree.</summary>
    internal int Depth { get; private set; }
    /// <summary>The size that the content needs, including the padding.</summary>
    internal Vector2 MeasuredSize;

    private protected List<RectTransform> Children { get; } = [];

    /// <summary>Makes the layout place its children again before the next frame is drawn.</summary>
    public void MarkDirty() => IsDirty = true;

    internal override void OnActivated()
    {
        IsDirty = true;
        LayoutPass.Add(this);
    }

    internal override void OnDeactivated() => LayoutPass.Remove(this);

    internal bool IsSizedByContent(int axis) => axis == 0 ? mFitWidth : mFitHeight;

    /// <summary>
    /// Marks the layout as dirty if children were added, removed or resized, or if its own size has changed.
    /// </summary>
    internal void CheckForChanges()
    {
        int stateHash = GetStateHash();
        if (stateHash == mStateHash)
            return;
        mStateHash = stateHash;
        IsDirty = true;
    }

    /// <summary>Stores the state for which the children were placed; see <see cref="CheckForChanges"/>.</summary>
    internal void RememberState() => mStateHash = GetStateHash();

    /// <summary>Finds the children that the layout places, and updates <see cref="Depth"/>.</summary>
    internal void CollectChildren()
    {
        Depth = 0;
        for (Transform? ancestor = Transform.Parent; ancestor is not null; ancestor = ancestor.Parent)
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

    /// <summary>
    /// Calculates the size that the content needs along an axis. Inner layouts have already been measured at this
    /// point.
    /// </summary>
    /// <param name="axis">0 for the width, 1 for the height.</param>
    internal abstract void Measure(int axis);

    /// <summary>
    /// Sets the layout's own size, unless the layout of its parent does that. Then places the children along an axis.
    /// </summary>
    internal void ApplyLayout(int axis)
    {
        if (IsSizedByContent(axis) && !LayoutPass.IsSizedByParent(Transform))
        {
            Vector2 size = Rect.Rect.Size;
            size[axis] = MeasuredSize[axis];
            Rect.SetSize(size);
        }
        ArrangeChildren(axis);
    }

    private protected abstract void ArrangeChildren(int axis);

    private protected float GetPaddingBefore(int axis) => axis == 0 ? mPadding.X : mPadding.Y;
    private protected float GetTotalPadding(int axis) => axis == 0 ? mPadding.X + mPadding.Z : mPadding.Y + mPadding.W;

    /// <summary>
    /// Sets the position and length of a child along an axis. The start is the distance from the inner edge of the left
    /// or lower padding.
    /// </summary>
    private protected void PlaceChild(RectTransform child, int axis, float start, float length)
    {
        Vector2 size = child.Rect.Size;
        if (size[axis] != length)
        {
            size[axis] = length;
            child.SetSize(size);
        }
        Rect own = Rect.Rect;
        Vector3 position = child.LocalPosition;
        float ownStart = axis == 0 ? own.X : own.Y;
        position[axis] = ownStart + GetPaddingBefore(axis) + start + length * child.Pivot[axis];
        child.LocalPosition = position;
    }

    private protected void Change<T>(ref T field, T value)
    {
        if (EqualityComparer<T>.Default.Equals(field, value))
            return;
        field = value;
        IsDirty = true;
    }

    private int GetStateHash()
    {
        var hash = new HashCode();
        hash.Add(Rect.Rect.Size);
        for (int i = 0; i < Transform.ChildCount; i++)
        {
            if (Transform.GetChild(i) is not RectTransform child || !child.SceneObject.ActiveSelf)
                continue;
            hash.Add(child.InstanceId);
            hash.Add(child.Rect.Size);
        }
        return hash.ToHashCode();
    }
}

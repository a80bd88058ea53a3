namespace Engine;

/// <summary>
/// The transform of interface elements: a rectangle whose place is defined by two anchors in the rectangle of its
/// parent. When it is added to an object, it replaces the plain transform and keeps the position, the parent and the
/// children.
/// </summary>
public sealed class RectTransform : Transform
{
    private Vector2 mAnchorMin = new(0.5f, 0.5f);
    private Vector2 mAnchorMax = new(0.5f, 0.5f);
    private Vector2 mPivot = new(0.5f, 0.5f);
    private Vector2 mAnchoredPosition;
    private Vector2 mSizeDelta = new(100, 100);
    private float mDepth;

    /// <summary>
    /// The lower left anchor, as a fraction of the parent's rectangle from 0 to 1 on each axis. If it differs from
    /// <see cref="AnchorMax"/>, the element is resized together with its parent.
    /// </summary>
    public Vector2 AnchorMin { get => mAnchorMin; set => Change(ref mAnchorMin, value); }
    public Vector2 AnchorMax { get => mAnchorMax; set => Change(ref mAnchorMax, value); }
    /// <summary>
    /// The point around which the element rotates and scales, as a fraction of its own rectangle from 0 to 1 on each
    /// axis. The position of the element is the position of this point.
    /// </summary>
    public Vector2 Pivot { get => mPivot; set => Change(ref mPivot, value); }
    /// <summary>
    /// The offset of the pivot from the anchor. If the two anchors differ, the offset is measured from the point
    /// between them that corresponds to the pivot.
    /// </summary>
    public Vector2 AnchoredPosition { get => mAnchoredPosition; set => Change(ref mAnchoredPosition, value); }
    /// <summary>The size of the rectangle minus the distance between the anchors.</summary>
    public Vector2 SizeDelta { get => mSizeDelta; set => Change(ref mSizeDelta, value); }

    /// <summary>The offset from the lower left anchor to the lower left corner.</summary>
    [NotCopied]
    public Vector2 OffsetMin
    {
        get => mAnchoredPosition - mSizeDelta * mPivot;
        set => SetOffsets(value, OffsetMax);
    }

    /// <summary>The offset from the upper right anchor to the upper right corner.</summary>
    [NotCopied]
    public Vector2 OffsetMax
    {
        get => mAnchoredPosition + mSizeDelta * (Vector2.One - mPivot);
        set => SetOffsets(OffsetMin, value);
    }

    /// <summary>The rectangle in local coordinates. The origin is the pivot.</summary>
    public Rect Rect
    {
        get
        {
            Vector2 size = ParentRect.Size * (mAnchorMax - mAnchorMin) + mSizeDelta;
            return new Rect(-size.X * mPivot.X, -size.Y * mPivot.Y, size.X, size.Y);
        }
    }

    private protected override Vector3 LocalPositionCore
    {
        get => new(AnchorPoint + mAnchoredPosition, mDepth);
        set
        {
            mAnchoredPosition = new Vector2(value.X, value.Y) - AnchorPoint;
            mDepth = value.Z;
        }
    }

    private Rect ParentRect => Parent is RectTransform parent ? parent.Rect : default;

    private Vector2 AnchorPoint
    {
        get
        {
            Rect parent = ParentRect;
            return new Vector2(parent.X, parent.Y) + parent.Size * (mAnchorMin + (mAnchorMax - mAnchorMin) * mPivot);
        }
    }

    /// <summary>Gets the corners in world space: lower left, upper left, upper right, lower right.</summary>
    public void GetWorldCorners(Span<Vector3> corners)
    {
        Rect rect = Rect;
        Matrix4x4 toWorld = LocalToWorld;
        corners[0] = Vector3.Transform(new Vector3(rect.XMin, rect.YMin, 0), toWorld);
        corners[1] = Vector3.Transform(new Vector3(rect.XMin, rect.YMax, 0), toWorld);
        corners[2] = Vector3.Transform(new Vector3(rect.XMax, rect.YMax, 0), toWorld);
        corners[3] = Vector3.Transform(new Vector3(rect.XMax, rect.YMin, 0), toWorld);
    }

    /// <summary>Sets the size of the rectangle, whatever its anchors are.</summary>
    public void SetSize(Vector2 size) => SizeDelta = size - ParentRect.Size * (mAnchorMax - mAnchorMin);

    /// <summary>
    /// Converts a point of the screen to local coordinates of the rectangle. The camera is the one that shows the
    /// canvas; null for canvases in the mode Screen.
    /// </summary>
    /// <returns>False if the camera sees the rectangle exactly from the side, or if the rectangle is behind the
    /// camera.</returns>
    public bool TryGetLocalPoint(Vector2 screen, Camera? camera, out Vector2 local)
    {
        // Find the point at which the ray through this pixel crosses the plane of the rectangle. In local coordinates, all
        // points of this plane have a z of 0.
        Ray ray = camera == null ? new Ray(new Vector3(screen, 0), Vector3.UnitZ) : camera.ScreenToRay(screen);
        Matrix4x4 toLocal = WorldToLocal;
        Vector3 origin = Vector3.Transform(ray.Origin, toLocal);
        Vector3 direction = Vector3.TransformNormal(ray.Direction, toLocal);
        local = default;
        bool isParallelToPlane = Math.Abs(direction.Z) < 1e-9f;
        if (isParallelToPlane)
            return false;
        float distance = -origin.Z / direction.Z;
        Vector3 hit = origin + direction * distance;
        local = new Vector2(hit.X, hit.Y);
        return camera == null || distance >= 0;
    }

    public bool ContainsScreenPoint(Vector2 screen, Camera? camera) =>
        TryGetLocalPoint(screen, camera, out Vector2 local) && Rect.Contains(local);

    internal override void OnActivated() => MarkTreeChanged();
    internal override void OnDeactivated() => MarkTreeChanged();

    private void SetOffsets(Vector2 min, Vector2 max)
    {
        SizeDelta = max - min;
        AnchoredPosition = min + mSizeDelta * mPivot;
    }

    private void Change(ref Vector2 field, Vector2 value)
    {
        if (field == value)
            return;
        field = value;
        MarkMoved();
    }
}

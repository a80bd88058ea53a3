namespace Engine;

/// <summary>
/// The transform of interface elements: a rectangle held by anchors in its parent's. Adding one to an object replaces
/// the plain transform, which keeps its place, parent and children.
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
    /// From 0 to 1 in the parent's rectangle; apart from <see cref="AnchorMax"/> the element stretches.
    /// </summary>
    public Vector2 AnchorMin { get => mAnchorMin; set => Change(ref mAnchorMin, value); }
    public Vector2 AnchorMax { get => mAnchorMax; set => Change(ref mAnchorMax, value); }
    /// <summary>
    /// From 0 to 1 in its own rectangle: the point that is placed, and about which it turns and scales.
    /// </summary>
    public Vector2 Pivot { get => mPivot; set => Change(ref mPivot, value); }
    /// <summary>From the anchors' reference point to the pivot.</summary>
    public Vector2 AnchoredPosition { get => mAnchoredPosition; set => Change(ref mAnchoredPosition, value); }
    /// <summary>How much larger than the distance between the anchors.</summary>
    public Vector2 SizeDelta { get => mSizeDelta; set => Change(ref mSizeDelta, value); }

    /// <summary>From the lower left anchor to the lower left corner.</summary>
    [NotCopied]
    public Vector2 OffsetMin
    {
        get => mAnchoredPosition - mSizeDelta * mPivot;
        set => SetOffsets(value, OffsetMax);
    }

    /// <summary>From the upper right anchor to the upper right corner.</summary>
    [NotCopied]
    public Vector2 OffsetMax
    {
        get => mAnchoredPosition + mSizeDelta * (Vector2.One - mPivot);
        set => SetOffsets(OffsetMin, value);
    }

    /// <summary>In its own space, with the pivot as origin.</summary>
    public Rect Rect
    {
        get
        {
            Vector2 size = ParentRect.Size * (mAnchorMax - mAnchorMin) + mSizeDelta;
            return new Rect(-size.X * mPivot.X, -size.Y * mPivot.Y, size.X, size.Y);
        }
    }

    private protected override Vector3 Place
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

    /// <summary>Lower left, upper left, upper right, lower right, in world space.</summary>
    public void GetWorldCorners(Span<Vector3> corners)
    {
        Rect rect = Rect;
        Matrix4x4 toWorld = LocalToWorld;
        corners[0] = Vector3.Transform(new Vector3(rect.XMin, rect.YMin, 0), toWorld);
        corners[1] = Vector3.Transform(new Vector3(rect.XMin, rect.YMax, 0), toWorld);
        corners[2] = Vector3.Transform(new Vector3(rect.XMax, rect.YMax, 0), toWorld);
        corners[3] = Vector3.Transform(new Vector3(rect.XMax, rect.YMin, 0), toWorld);
    }

    /// <summary>Gives it a size, whatever its anchors do.</summary>
    public void SetSize(Vector2 size) => SizeDelta = size - ParentRect.Size * (mAnchorMax - mAnchorMin);

    /// <summary>
    /// From a screen point to a point in the rectangle's space; the camera is null for screen canvases.
    /// </summary>
    /// <returns>False when the rectangle is seen from its edge, or lies behind the camera.</returns>
    public bool FromScreen(Vector2 screen, Camera? camera, out Vector2 local)
    {
        Ray ray = camera == null ? new Ray(new Vector3(screen, 0), Vector3.UnitZ) : camera.ScreenToRay(screen);
        Matrix4x4 toLocal = WorldToLocal;
        Vector3 origin = Vector3.Transform(ray.Origin, toLocal);
        Vector3 direction = Vector3.TransformNormal(ray.Direction, toLocal);
        local = default;
        if (Math.Abs(direction.Z) < 1e-9f)
            return false;
        float distance = -origin.Z / direction.Z;
        Vector3 hit = origin + direction * distance;
        local = new Vector2(hit.X, hit.Y);
        return camera == null || distance >= 0;
    }

    public bool ContainsScreen(Vector2 screen, Camera? camera) =>
        FromScreen(screen, camera, out Vector2 local) && Rect.Contains(local);

    internal override void Activated() => MarkTreeChanged();
    internal override void Deactivated() => MarkTreeChanged();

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

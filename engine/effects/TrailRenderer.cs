namespace Engine;

/// <summary>Draws the band that a moving object leaves behind, from the object to where it was a moment ago.</summary>
public sealed class TrailRenderer : EffectRenderer
{
    /// <summary>
    /// The positions that the object has passed, the latest one last. The <see cref="BandPoint.Progress"/> of each position
    /// is its age, from 0 (new) to 1 (to be removed).
    /// </summary>
    private BandPoint[] mPath = new BandPoint[32];
    private int mCount;

    /// <summary>The number of seconds after which a point of the band disappears.</summary>
    public float Seconds { get; set; } = 0.5f;
    public float StartWidth { get; set; } = 1;
    public float EndWidth { get; set; }
    public Color StartColor { get; set; } = Color.White;
    public Color EndColor { get; set; } = new(1, 1, 1, 0);
    /// <summary>True if the band gets new points while the object moves. If false, the existing band fades out.</summary>
    public bool Emitting { get; set; } = true;
    /// <summary>The distance that the object must move before the band gets another point, in metres.</summary>
    public float MinStep { get; set; } = 0.1f;

    public override Bounds Bounds =>
        mCount == 0 ? new(Transform.Position, default) : Style.GetBounds(mPath.AsSpan(0, mCount));

    /// <summary>
    /// The style of the band, with start and end exchanged: the path begins at the oldest point, but the trail begins at
    /// the object.
    /// </summary>
    private BandStyle Style => new(EndWidth, StartWidth, EndColor, StartColor);

    public void Clear() => mCount = 0;

    internal override void OnDeactivated()
    {
        base.OnDeactivated();
        // The object may be activated again at another place, and the band must not connect the two places.
        Clear();
    }

    private protected override void Advance(float seconds)
    {
        int expiredCount = 0;
        float step = seconds / Math.Max(Seconds, 1e-3f);
        for (int i = 0; i < mCount; i++)
        {
            mPath[i].Progress += step;
            if (mPath[i].Progress >= 1)
                expiredCount = i + 1;
        }
        // The oldest points come first, so the expired ones are at the start.
        mPath.AsSpan(expiredCount, mCount - expiredCount).CopyTo(mPath);
        mCount -= expiredCount;
        if (Emitting)
            UpdateLastPoint(Transform.Position);
    }

    protected internal override void AddToDrawList(Camera camera, DrawList list)
    {
        if (GetMaterial(0) is not { } material || mCount < 2)
            return;
        // While the band is drawn, each point needs its position along the band instead of its age: from 0 (the oldest
        // point) to 1 (the object).
        Span<BandPoint> path = mPath.AsSpan(0, mCount);
        foreach (ref BandPoint point in path)
            point.Progress = 1 - point.Progress;
        DrawShape shape = Style.CreateStrip(path, camera, list);
        // Change the positions back to ages.
        foreach (ref BandPoint point in path)
            point.Progress = 1 - point.Progress;
        list.Add(shape, Bounds.Center, material, Order);
    }

    /// <summary>
    /// Moves the last point to the object's position. If the object has moved far enough, adds a new last point
    /// instead.
    /// </summary>
    private void UpdateLastPoint(Vector3 position)
    {
        // The last point moves with the object. It stays here once it is far enough from the one before it, and a new
        // last point follows.
        if (mCount < 2 || Vector3.Distance(mPath[mCount - 2].Position, position) > MinStep)
        {
            if (mCount == mPath.Length)
                Array.Resize(ref mPath, mCount * 2);
            mCount++;
        }
        mPath[mCount - 1] = new(position, Progress: 0);
    }
}

namespace Engine;

/// <summary>The band that a moving object leaves behind: from the object to where it was a moment ago.</summary>
public sealed class TrailRenderer : EffectRenderer
{
    /// <summary>The way that the object has gone, the latest place last, with the age of each place.</summary>
    private BandPoint[] mWay = new BandPoint[32];
    private int mCount;

    /// <summary>How long the band lasts.</summary>
    public float Seconds { get; set; } = 0.5f;
    public float StartWidth { get; set; } = 1;
    public float EndWidth { get; set; }
    public Color StartColor { get; set; } = Color.White;
    public Color EndColor { get; set; } = new(1, 1, 1, 0);
    /// <summary>Without it nothing is added, and what is there fades.</summary>
    public bool Emitting { get; set; } = true;
    /// <summary>The object goes so far before the band gets another point.</summary>
    public float MinStep { get; set; } = 0.1f;

    public override Bounds Bounds =>
        mCount == 0 ? new(Transform.Position, default) : Style.BoundsOf(mWay.AsSpan(0, mCount));

    private BandStyle Style => new(EndWidth, StartWidth, EndColor, StartColor);

    public void Clear() => mCount = 0;

    internal override void Deactivated()
    {
        base.Deactivated();
        // Wherever the object turns up next, no band leads there.
        Clear();
    }

    private protected override void Advance(float seconds)
    {
        int gone = 0;
        float step = seconds / Math.Max(Seconds, 1e-3f);
        for (int i = 0; i < mCount; i++)
            if ((mWay[i].Part += step) >= 1)
                gone = i + 1;
        mWay.AsSpan(gone, mCount - gone).CopyTo(mWay);
        mCount -= gone;
        if (Emitting)
            Follow(Transform.Position);
    }

    protected internal override void Collect(Camera camera, DrawList list)
    {
        if (MaterialOf(0) is not { } material || mCount < 2)
            return;
        // From the oldest place to the object.
        Span<BandPoint> way = mWay.AsSpan(0, mCount);
        foreach (ref BandPoint point in way)
            point.Part = 1 - point.Part;
        DrawShape shape = Style.Paint(way, camera, list);
        foreach (ref BandPoint point in way)
            point.Part = 1 - point.Part;
        list.Add(shape, Bounds.Center, material, Order);
    }

    /// <summary>The last point is where the object is, and stays behind when the object has gone far enough.</summary>
    private void Follow(Vector3 position)
    {
        if (mCount < 2 || Vector3.Distance(mWay[mCount - 2].Position, position) > MinStep)
        {
            if (mCount == mWay.Length)
                Array.Resize(ref mWay, mCount * 2);
            mCount++;
        }
        mWay[mCount - 1] = new(position, 0);
    }
}

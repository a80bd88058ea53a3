namespace Engine;

/// <summary>Draws a band through given points.</summary>
public sealed class LineRenderer : EffectRenderer
{
    private BandPoint[] mWorldPoints = [];

    public float StartWidth { get; set; } = 1;
    public float EndWidth { get; set; } = 1;
    public Color StartColor { get; set; } = Color.White;
    public Color EndColor { get; set; } = Color.White;
    /// <summary>True if the points are in world space, so that they stay where they are when the object moves.</summary>
    public bool WorldSpace { get; set; } = true;
    public Vector3[] Points { get; set; } = [];

    [NotCopied]
    public int Count
    {
        get => Points.Length;
        set
        {
            Vector3[] points = Points;
            Array.Resize(ref points, value);
            Points = points;
        }
    }

    public void SetPoints(ReadOnlySpan<Vector3> points)
    {
        if (points.Length != Count)
            Count = points.Length;
        points.CopyTo(Points);
    }

    public override Bounds Bounds => Points.Length == 0 ? new(Transform.Position, default) : Style.GetBounds(GetWorldPoints());

    private BandStyle Style => new(StartWidth, EndWidth, StartColor, EndColor);

    private protected override void Advance(float seconds) { }

    protected internal override void AddToDrawList(Camera camera, DrawList list)
    {
        if (GetMaterial(0) is not { } material || Points.Length < 2)
            return;
        list.Add(Style.CreateStrip(GetWorldPoints(), camera, list), Bounds.Center, material, Order);
    }

    /// <summary>Returns the points in world space.</summary>
    private ReadOnlySpan<BandPoint> GetWorldPoints()
    {
        Vector3[] points = Points;
        if (mWorldPoints.Length < points.Length)
            mWorldPoints = new BandPoint[points.Length];
        Matrix4x4 toWorld = WorldSpace ? Matrix4x4.Identity : Transform.LocalToWorld;
        float length = 0;
        for (int i = 0; i < points.Length; i++)
        {
            if (i > 0)
                length += Vector3.Distance(points[i - 1], points[i]);
            // The progress is the length up to this point for now. It is divided by the total length below.
            mWorldPoints[i] = new(Vector3.Transform(points[i], toWorld), Progress: length);
        }
        Span<BandPoint> worldPoints = mWorldPoints.AsSpan(0, points.Length);
        if (length > 0)
            foreach (ref BandPoint point in worldPoints)
                point.Progress /= length;
        return worldPoints;
    }
}

namespace Engine.Tests.Navigation;

/// <summary>
/// A slow but simple search for the shortest path, to check the fast one. It connects the ends of all walls that are
/// visible from each other, and then finds the shortest path along these connections. It works for ground that doesn't
/// lie above other ground.
/// </summary>
internal sealed class VisibilityGraph
{
    /// <summary>Distances below this, in metres, count as 0.</summary>
    private const float TOLERANCE = 0.002f;

    private readonly NavSurface mSurface;
    private readonly List<(Vector2 A, Vector2 B)> mWalls;
    /// <summary>The ends of all walls. Only there can a shortest path turn.</summary>
    private readonly List<Vector2> mCorners = [];
    /// <summary>The pairs of corners that are visible from each other, by their indices.</summary>
    private readonly List<(int A, int B, float Length)> mConnections = [];

    public VisibilityGraph(NavSurface surface)
    {
        mSurface = surface;
        mWalls = [.. surface.CurrentPolygons.SelectMany(polygon => polygon.Walls)];
        foreach (Vector2 end in mWalls.SelectMany(wall => new[] { wall.A, wall.B }))
            if (!mCorners.Exists(known => Vector2.Distance(known, end) < TOLERANCE))
                mCorners.Add(end);
        for (int i = 0; i < mCorners.Count; i++)
            for (int j = 0; j < i; j++)
                if (IsVisible(mCorners[i], mCorners[j]))
                    mConnections.Add((i, j, Vector2.Distance(mCorners[i], mCorners[j])));
    }

    public float GetShortestLength(Vector2 from, Vector2 to)
    {
        if (IsVisible(from, to))
            return Vector2.Distance(from, to);

        // The shortest known length from the start to each corner. Shorten these lengths until none changes any more.
        float[] lengths = [.. mCorners.Select(corner => GetDirectLength(from, corner))];
        bool hasChanged = true;
        while (hasChanged)
        {
            hasChanged = false;
            foreach ((int a, int b, float length) in mConnections)
            {
                hasChanged |= TryShorten(b, lengths[a] + length);
                hasChanged |= TryShorten(a, lengths[b] + length);
            }
        }
        return mCorners.Select((corner, i) => lengths[i] + GetDirectLength(corner, to)).Min();

        bool TryShorten(int corner, float length)
        {
            if (length >= lengths[corner])
                return false;
            lengths[corner] = length;
            return true;
        }
    }

    /// <summary>Returns the distance between two points, or infinity if they aren't visible from each other.</summary>
    private float GetDirectLength(Vector2 a, Vector2 b) =>
        IsVisible(a, b) ? Vector2.Distance(a, b) : float.PositiveInfinity;

    private bool IsVisible(Vector2 a, Vector2 b)
    {
        float length = Vector2.Distance(a, b);
        if (length < TOLERANCE)
            return true;
        foreach ((Vector2 c, Vector2 d) in mWalls)
        {
            bool isCrossing = GetSide(a, b, c) * GetSide(a, b, d) < 0 && GetSide(c, d, a) * GetSide(c, d, b) < 0;
            if (isCrossing)
                return false;
        }

        // A line that only touches the ends of walls may still lead over places without ground. Divide it at these ends,
        // and check the middle of each part.
        List<float> touched = [0, length];
        foreach (Vector2 corner in mCorners)
        {
            float position = Vector2.Dot(corner - a, b - a) / length;
            if (GetSide(a, b, corner) == 0 && position > 0 && position < length)
                touched.Add(position);
        }
        touched.Sort();
        for (int i = 1; i < touched.Count; i++)
        {
            float middle = (touched[i - 1] + touched[i]) / 2;
            if (!IsGround(Vector2.Lerp(a, b, middle / length)))
                return false;
        }
        return true;
    }

    private bool IsGround(Vector2 point)
    {
        NavPolygon? polygon = mSurface.FindNearest(new(point.X, 0, point.Y), 100, NavSurface.ALL_ISLANDS, out Vector3 nearest);
        return polygon is not null && Vector2.Distance(NavGeometry.ToMap(nearest), point) < TOLERANCE;
    }

    /// <summary>Returns 1 or -1 for a point on one side of a line, and 0 for a point on the line.</summary>
    private static int GetSide(Vector2 a, Vector2 b, Vector2 point)
    {
        float distance = NavGeometry.Cross(Vector2.Normalize(b - a), point - a);
        return Math.Abs(distance) < TOLERANCE ? 0 : Math.Sign(distance);
    }
}

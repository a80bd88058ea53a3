/*
 * Finds the length of the shortest path over a navigation surface by brute force. The constructor
 * gathers the walls, merges their ends into crossings and links the pairs that see each other;
 * ShortestWay then spreads lengths from the start along these links until they settle. Both rest
 * on Sees, which reads mWalls and mEnds, so these must be filled before the first link is tested.
 */
namespace Engine.Tests.Navigation;

/// <summary>
/// The plain way to the shortest path: every wall's end is a crossing, and roads lead to all that is in sight. For
/// surfaces that don't overlap.
/// </summary>
internal sealed class SightGraph
{
    private const float HAIR = 0.002f;

    private readonly NavSurface mSurface;
    private readonly List<(Vector2 A, Vector2 B)> mWalls;
    private readonly List<Vector2> mEnds = [];
    private readonly List<(int From, int To, float Length)> mRoads = [];

    public SightGraph(NavSurface surface)
    {
        mSurface = surface;
        mWalls = [.. surface.CurrentPolygons.SelectMany(polygon => polygon.Walls)];
        foreach (Vector2 end in mWalls.SelectMany(wall => new[] { wall.A, wall.B }))
            if (!mEnds.Exists(known => Vector2.Distance(known, end) < HAIR))
                mEnds.Add(end);
        // Here j stays below i, so a pair is stored once; ShortestWay uses it in both directions.
        for (int i = 0; i < mEnds.Count; i++)
            for (int j = 0; j < i; j++)
                if (Sees(mEnds[i], mEnds[j]))
                    mRoads.Add((i, j, Vector2.Distance(mEnds[i], mEnds[j])));
    }

    public float ShortestWay(Vector2 from, Vector2 to)
    {
        if (Sees(from, to))
            return Vector2.Distance(from, to);
        // Ends out of sight start at infinity. Infinity plus a length isn't less than infinity, so
        // unreachable ends cause no further round, and the result is infinity if no chain of ends
        // joins the two points.
        float[] lengths = [.. mEnds.Select(end => InSight(from, end))];
        for (bool changes = true; changes;)
        {
            changes = false;
            foreach ((int a, int b, float length) in mRoads)
            {
                // This must be compared before the next two lines overwrite the lengths.
                changes |= lengths[a] + length < lengths[b] || lengths[b] + length < lengths[a];
                lengths[b] = Math.Min(lengths[b], lengths[a] + length);
                lengths[a] = Math.Min(lengths[a], lengths[b] + length);
            }
        }
        return mEnds.Select((end, i) => lengths[i] + InSight(end, to)).Min();
    }

    private float InSight(Vector2 a, Vector2 b) => Sees(a, b) ? Vector2.Distance(a, b) : float.PositiveInfinity;

    private bool Sees(Vector2 a, Vector2 b)
    {
        if (Vector2.Distance(a, b) < HAIR)
            return true;
        // A product is negative only if the two points lie strictly on opposite sides; a touch
        // gives 0 and doesn't block the view.
        foreach ((Vector2 c, Vector2 d) in mWalls)
            if (Side(a, b, c) * Side(a, b, d) < 0 && Side(c, d, a) * Side(c, d, b) < 0)
                return false;
        // Between walls that it only touches, the way may still lead through nothing.
        float length = Vector2.Distance(a, b);
        List<float> touched = [0, length];
        foreach (Vector2 end in mEnds)
            if (Side(a, b, end) == 0 && Vector2.Dot(end - a, b - a) / length is var at && at > 0 && at < length)
                touched.Add(at);
        // With length 10 and one touched end at 4, the list is 0, 4, 10, and the ground is checked
        // at 2 and 7.
        touched.Sort();
        for (int i = 1; i < touched.Count; i++)
            if (!IsGround(Vector2.Lerp(a, b, (touched[i - 1] + touched[i]) / 2 / length)))
                return false;
        return true;
    }

    private bool IsGround(Vector2 point) =>
        mSurface.FindNearest(new(point.X, 0, point.Y), 100, -1, out Vector3 found) is not null
        && Vector2.Distance(NavGeometry.ToMap(found), point) < HAIR;

    /// <summary>On which side of a line a point lies; 0 within a hair of it.</summary>
    private static int Side(Vector2 a, Vector2 b, Vector2 point)
    {
        float distance = NavGeometry.Cross(Vector2.Normalize(b - a), point - a);
        return Math.Abs(distance) < HAIR ? 0 : Math.Sign(distance);
    }
}

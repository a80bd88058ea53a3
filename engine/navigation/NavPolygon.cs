namespace Engine;

/// <summary>
/// A flat convex piece of the walkable surface. Its corners run counter-clockwise as seen from above, with x to the
/// right and z up; most sums are done on that map.
/// </summary>
internal sealed class NavPolygon
{
    /// <summary>Two points on the map nearer than this are one.</summary>
    public const float TOUCH = 0.003f;

    private readonly Vector2 mSlope;

    public NavPolygon(Vector3[] corners)
    {
        Corners = corners;
        Map = Array.ConvertAll(corners, Flat);
        mSlope = SlopeOf(corners);
        Vector3 min = corners[0], max = corners[0];
        foreach (Vector3 corner in corners)
        {
            min = Vector3.Min(min, corner);
            max = Vector3.Max(max, corner);
        }
        Bounds = Bounds.FromMinMax(min - new Vector3(TOUCH), max + new Vector3(TOUCH));
    }

    public Vector3[] Corners { get; }
    /// <summary>The corners without their heights.</summary>
    public Vector2[] Map { get; }
    /// <summary>With a hair to spare, so that a point on the border is within.</summary>
    public Bounds Bounds { get; }
    public NavLink[] Links { get; set; } = [];
    /// <summary>The parts of its border where no way leads on, from right to left as seen from within.</summary>
    public (Vector2 Right, Vector2 Left)[] Walls { get; set; } = [];
    /// <summary>Polygons of one island can be reached from one another.</summary>
    public int Island { get; set; }

    /// <summary>As seen on the map.</summary>
    public float Area
    {
        get
        {
            float area = 0;
            for (int i = 2; i < Map.Length; i++) area += Cross(Map[i - 1] - Map[0], Map[i] - Map[0]) / 2;
            return area;
        }
    }

    public static Vector2 Flat(Vector3 point) => new(point.X, point.Z);

    public static float Cross(Vector2 a, Vector2 b) => a.X * b.Y - a.Y * b.X;

    public float HeightAt(Vector2 point) => Corners[0].Y + Vector2.Dot(point - Map[0], mSlope);

    public Vector3 PointAt(Vector2 point) => new(point.X, HeightAt(point), point.Y);

    public bool Contains(Vector2 point)
    {
        for (int i = 0; i < Map.Length; i++)
            if (Beyond(i, point) > 1e-4f) return false;
        return true;
    }

    /// <summary>How far a point lies outside of an edge; negative inside.</summary>
    public float Beyond(int edge, Vector2 point)
    {
        Vector2 start = Map[edge];
        Vector2 along = Vector2.Normalize(End(edge) - start);
        return Cross(point - start, along);
    }

    /// <summary>The end of an edge on the map.</summary>
    public Vector2 End(int edge) => Map[edge + 1 == Map.Length ? 0 : edge + 1];

    /// <summary>The nearest point of the border.</summary>
    public Vector3 NearestOnBorder(Vector3 point)
    {
        Vector3 nearest = default;
        float best = float.PositiveInfinity;
        for (int i = 0; i < Corners.Length; i++)
        {
            Vector3 found = NearestOnLine(Corners[i], Corners[i + 1 == Corners.Length ? 0 : i + 1], point);
            float distance = Vector3.DistanceSquared(found, point);
            if (distance >= best) continue;
            best = distance;
            nearest = found;
        }
        return nearest;
    }

    public static Vector3 NearestOnLine(Vector3 a, Vector3 b, Vector3 point)
    {
        Vector3 along = b - a;
        float length = along.LengthSquared();
        return length == 0 ? a : a + along * Math.Clamp(Vector3.Dot(point - a, along) / length, 0, 1);
    }

    /// <summary>How much of the full turn around a point of its border it covers, in radians; 0 elsewhere.</summary>
    public float AngleAt(Vector2 point)
    {
        float angle = 0;
        bool touches = false;
        for (int i = 0; i < Map.Length; i++)
        {
            Vector2 before = Map[i == 0 ? ^1 : i - 1], at = Map[i], after = End(i);
            if (Vector2.Distance(at, point) <= TOUCH)
            {
                Vector2 a = at - before, b = after - at;
                angle -= MathF.Atan2(Cross(a, b), Vector2.Dot(a, b));
                touches = true;
            }
            else touches |= DistanceToLine(at, after, point) <= TOUCH;
        }
        return touches ? MathF.Max(0, MathF.PI + angle) : 0;
    }

    public static float DistanceToLine(Vector2 a, Vector2 b, Vector2 point)
    {
        Vector2 along = b - a;
        float length = along.LengthSquared();
        float at = length == 0 ? 0 : Math.Clamp(Vector2.Dot(point - a, along) / length, 0, 1);
        return Vector2.Distance(a + along * at, point);
    }

    /// <summary>The height's growth along x and z.</summary>
    private static Vector2 SlopeOf(Vector3[] corners)
    {
        Vector3 normal = default;
        for (int i = 2; i < corners.Length; i++)
            normal += Vector3.Cross(corners[i] - corners[0], corners[i - 1] - corners[0]);
        return normal.Y > 0 ? new(-normal.X / normal.Y, -normal.Z / normal.Y) : default;
    }
}

/// <summary>A part of a polygon's border where the surface goes on, from right to left as seen from within.</summary>
internal sealed class NavLink(NavPolygon to, int edge, Vector2 right, Vector2 left)
{
    public NavPolygon To { get; } = to;
    public int Edge { get; } = edge;
    public Vector2 Right { get; } = right;
    public Vector2 Left { get; } = left;
    /// <summary>Where a way may turn around a wall's end, its number; otherwise -1.</summary>
    public int RightCorner { get; set; } = -1;
    public int LeftCorner { get; set; } = -1;
}

namespace Engine;

/// <summary>
/// Sums on the map: the world seen from above, x to the right and z up. Outlines on it are convex and run
/// counter-clockwise.
/// </summary>
internal static class NavMap
{
    /// <summary>Two points nearer than this are one.</summary>
    public const float TOUCH = 0.003f;

    public static Vector2 Flat(Vector3 point) => new(point.X, point.Z);

    /// <summary>Positive when the second way leads to the left of the first.</summary>
    public static float Cross(Vector2 a, Vector2 b) => a.X * b.Y - a.Y * b.X;

    public static Vector2 LeftOf(Vector2 way) => new(-way.Y, way.X);

    /// <summary>The corner at which an edge, named by its first corner, ends.</summary>
    public static Vector2 End(Vector2[] outline, int edge) => outline[edge + 1 == outline.Length ? 0 : edge + 1];

    /// <summary>How far a point lies outside of an edge; negative inside.</summary>
    public static float Beyond(Vector2[] outline, int edge, Vector2 point)
    {
        Vector2 start = outline[edge];
        return Cross(point - start, Vector2.Normalize(End(outline, edge) - start));
    }

    /// <summary>How far a point lies outside of the edge that it is farthest out of; negative inside.</summary>
    public static float Beyond(Vector2[] outline, Vector2 point)
    {
        float farthest = float.NegativeInfinity;
        for (int i = 0; i < outline.Length; i++)
            farthest = Math.Max(farthest, Beyond(outline, i, point));
        return farthest;
    }

    public static float Area(Vector2[] outline)
    {
        float area = 0;
        for (int i = 2; i < outline.Length; i++)
            area += Cross(outline[i - 1] - outline[0], outline[i] - outline[0]) / 2;
        return area;
    }

    public static Vector2 NearestOnLine(Vector2 a, Vector2 b, Vector2 point)
    {
        Vector2 along = b - a;
        float length = along.LengthSquared();
        return length == 0 ? a : a + along * Math.Clamp(Vector2.Dot(point - a, along) / length, 0, 1);
    }

    /// <summary>The length of the shortest way from one point to another that touches a line.</summary>
    public static float WayOver(Vector2 from, Vector2 to, Vector2 a, Vector2 b)
    {
        float length = Vector2.Distance(a, b);
        Vector2 along = length > 0 ? (b - a) / length : Vector2.UnitX;
        // Both points may as well lie on the same side: only their distances from the line count.
        float fromBeside = Math.Abs(Cross(along, from - a)), toBeside = Math.Abs(Cross(along, to - a));
        float fromAt = Vector2.Dot(along, from - a), toAt = Vector2.Dot(along, to - a);
        float part = fromBeside > 0 ? fromBeside / (fromBeside + toBeside) : 0;
        Vector2 touched = a + along * Math.Clamp(fromAt + (toAt - fromAt) * part, 0, length);
        return Vector2.Distance(from, touched) + Vector2.Distance(touched, to);
    }

    public static bool Touches(Vector2 a, Vector2 b, Vector2 point) => Touches(NearestOnLine(a, b, point), point);

    public static bool Touches(Vector2 a, Vector2 b) => Vector2.DistanceSquared(a, b) <= TOUCH * TOUCH;
}

namespace Engine;

/// <summary>
/// Geometry on the map. The map is the world seen from above, with x to the right and z up. Its outlines are convex and
/// run counter-clockwise.
/// </summary>
internal static class NavGeometry
{
    /// <summary>Two points count as the same if they are nearer to each other than this, in metres.</summary>
    public const float SAME_POINT_DISTANCE = 0.003f;

    public static Vector2 ToMap(Vector3 point) => new(point.X, point.Z);

    /// <summary>
    /// Returns the cross product. It is positive if the second direction turns to the left of the first one.
    /// </summary>
    public static float Cross(Vector2 a, Vector2 b) => a.X * b.Y - a.Y * b.X;

    public static Vector2 GetLeftDirection(Vector2 direction) => new(-direction.Y, direction.X);

    /// <summary>
    /// Returns the corner at which an edge ends. The index of an edge is the index of the corner at which it begins.
    /// </summary>
    public static Vector2 GetEdgeEnd(Vector2[] outline, int edge) => outline[edge + 1 == outline.Length ? 0 : edge + 1];

    /// <summary>Returns how far a point lies outside an edge. The result is negative for a point inside.</summary>
    public static float GetDistanceOutside(Vector2[] outline, int edge, Vector2 point)
    {
        Vector2 start = outline[edge];
        return Cross(point - start, Vector2.Normalize(GetEdgeEnd(outline, edge) - start));
    }

    /// <summary>Returns how far a point lies outside an outline. The result is negative for a point inside.</summary>
    public static float GetDistanceOutside(Vector2[] outline, Vector2 point)
    {
        float farthest = float.NegativeInfinity;
        for (int i = 0; i < outline.Length; i++)
            farthest = Math.Max(farthest, GetDistanceOutside(outline, i, point));
        return farthest;
    }

    public static float GetArea(Vector2[] outline)
    {
        float area = 0;
        for (int i = 2; i < outline.Length; i++)
            area += Cross(outline[i - 1] - outline[0], outline[i] - outline[0]) / 2;
        return area;
    }

    public static Vector2 FindNearestOnLine(Vector2 a, Vector2 b, Vector2 point)
    {
        Vector2 along = b - a;
        float length = along.LengthSquared();
        return length == 0 ? a : a + along * Math.Clamp(Vector2.Dot(point - a, along) / length, 0, 1);
    }

    /// <summary>Returns the length of the shortest path between two points that touches a line.</summary>
    public static float GetShortestLengthViaLine(Vector2 from, Vector2 to, Vector2 a, Vector2 b)
    {
        float length = Vector2.Distance(a, b);
        Vector2 along = length > 0 ? (b - a) / length : Vector2.UnitX;
        // Use absolute distances from the line, because it doesn't matter on which side of it the points lie.
        float fromDistance = Math.Abs(Cross(along, from - a)), toDistance = Math.Abs(Cross(along, to - a));
        // The positions beside the line, in metres from its start.
        float fromPosition = Vector2.Dot(along, from - a), toPosition = Vector2.Dot(along, to - a);
        // The path touches the line where it would cross it if the points lay on opposite sides.
        float part = fromDistance > 0 ? fromDistance / (fromDistance + toDistance) : 0;
        Vector2 touched = a + along * Math.Clamp(fromPosition + (toPosition - fromPosition) * part, 0, length);
        return Vector2.Distance(from, touched) + Vector2.Distance(touched, to);
    }

    /// <summary>True if a point lies on the line from a to b.</summary>
    public static bool IsOnLine(Vector2 a, Vector2 b, Vector2 point) => AreSame(FindNearestOnLine(a, b, point), point);

    /// <summary>True if two points count as the same.</summary>
    public static bool AreSame(Vector2 a, Vector2 b) => Vector2.DistanceSquared(a, b) <= SAME_POINT_DISTANCE * SAME_POINT_DISTANCE;
}

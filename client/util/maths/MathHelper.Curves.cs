using System.Numerics;

namespace Kestrun;

/// <content>Methods for Bezier curves, and for the intersection of lines.</content>
public static partial class MathHelper
{
    /// <summary>Returns the point of a cubic Bezier curve at t, which is from 0 to 1.</summary>
    public static Vector3 GetBezierPoint(Vector3 p0, Vector3 p1, Vector3 p2, Vector3 p3, float t)
    {
        t = Math.Clamp(t, 0, 1);
        float u = 1 - t;
        return u * u * u * p0 + 3 * u * u * t * p1 + 3 * u * t * t * p2 + t * t * t * p3;
    }

    [Given]
    public static Vector3 GetBezierVelocity(Vector3 p0, Vector3 p1, Vector3 p2, Vector3 p3, float t)
    {
        t = Math.Clamp(t, 0, 1);
        float u = 1 - t;
        return 3 * u * u * (p1 - p0) + 6 * u * t * (p2 - p1) + 3 * t * t * (p3 - p2);
    }

    /// <summary>
    /// Finds the point where the line from p1 to p2 crosses the line from p3 to p4. Returns false if there is no such
    /// point. Lines that only touch at their ends also cross, but parallel lines never do.
    /// </summary>
    [Given]
    public static bool LineSegmentsIntersection(Vector2 p1, Vector2 p2, Vector2 p3, Vector3 p4,
        out Vector2 intersection)
    {
        intersection = default;
        Vector2 a = p2 - p1;
        // p4 is a Vector3, but its z isn't used.
        Vector2 b = Vector2(p4) - p3;
        Vector2 between = p3 - p1;
        float determinant = a.X * b.Y - a.Y * b.X;
        bool areParallel = determinant == 0;
        if (areParallel)
            return false;

        // The position of the intersection on each line, from 0 at its start to 1 at its end.
        float alongB = (a.Y * between.X - a.X * between.Y) / determinant;
        float alongA = (between.X * b.Y - between.Y * b.X) / determinant;
        if (alongA is < 0 or > 1 || alongB is < 0 or > 1)
            return false;

        intersection = p1 + a * alongA;
        return true;
    }
}

/*
 * Holds small value types for rectangles, boxes and rays. Bounds stores its centre and half size,
 * which overlap tests and transformations use directly, while Union goes through the corners and
 * back.
 */
namespace Engine;

/// <summary>A rectangle by its lower left corner and its size.</summary>
public record struct Rect(float X, float Y, float Width, float Height)
{
    public readonly float XMin => X;
    public readonly float YMin => Y;
    public readonly float XMax => X + Width;
    public readonly float YMax => Y + Height;
    public readonly Vector2 Center => new(X + Width / 2, Y + Height / 2);
    public readonly Vector2 Size => new(Width, Height);
    /// <summary>
    /// The upper edges are excluded, so that adjoining rectangles don't share points: from X 0 with
    /// Width 2, 0 is inside but 2 isn't.
    /// </summary>
    public readonly bool Contains(Vector2 p) => p.X >= X && p.X < XMax && p.Y >= Y && p.Y < YMax;
}

/// <summary>An axis-aligned box by its centre and half its size.</summary>
public record struct Bounds(Vector3 Center, Vector3 Extents)
{
    public readonly Vector3 Min => Center - Extents;
    public readonly Vector3 Max => Center + Extents;
    public readonly Vector3 Size => Extents * 2;

    public static Bounds FromMinMax(Vector3 min, Vector3 max) => new((min + max) / 2, (max - min) / 2);

    public readonly Bounds Union(Bounds other) =>
        FromMinMax(Vector3.Min(Min, other.Min), Vector3.Max(Max, other.Max));

    public readonly bool Intersects(Bounds other)
    {
        // Boxes meet if, on each axis, their centres are no further apart than both half sizes
        // together. Touching counts.
        Vector3 distance = Vector3.Abs(Center - other.Center);
        return distance.X <= Extents.X + other.Extents.X
            && distance.Y <= Extents.Y + other.Extents.Y
            && distance.Z <= Extents.Z + other.Extents.Z;
    }

    /// <summary>
    /// A point is a box without size, so points on the surface count as inside.
    /// </summary>
    public readonly bool Contains(Vector3 p) => Intersects(new Bounds(p, default));

    /// <summary>Returns the box around this one after a transformation.</summary>
    public readonly Bounds Transform(in Matrix4x4 m)
    {
        // The rows are the transformed axes. Their absolute values add up to the furthest reach: a
        // unit cube's half size of 0.5 becomes about 0.71 along x and z after turning 45 degrees
        // around y.
        Vector3 x = new(m.M11, m.M12, m.M13), y = new(m.M21, m.M22, m.M23), z = new(m.M31, m.M32, m.M33);
        return new(
            Vector3.Transform(Center, m),
            Vector3.Abs(x) * Extents.X + Vector3.Abs(y) * Extents.Y + Vector3.Abs(z) * Extents.Z);
    }
}

/// <summary>A half line. The direction must have length 1.</summary>
public record struct Ray(Vector3 Origin, Vector3 Direction)
{
    public readonly Vector3 GetPoint(float distance) => Origin + Direction * distance;
}

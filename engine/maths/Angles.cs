namespace Engine;

/// <summary>
/// Converts between rotations and Euler angles in degrees, which are applied around z first, then x, then y.
/// </summary>
public static class Angles
{
    private const float TO_RADIANS = MathF.PI / 180;

    public static Quaternion ToRotation(Vector3 degrees) =>
        Quaternion.CreateFromYawPitchRoll(degrees.Y * TO_RADIANS, degrees.X * TO_RADIANS, degrees.Z * TO_RADIANS);

    /// <summary>Returns the Euler angles of a rotation, each from 0 to 360 degrees.</summary>
    public static Vector3 FromRotation(Quaternion q)
    {
        float sinX = 2 * (q.W * q.X - q.Y * q.Z);
        float x, y, z;
        bool isVertical = Math.Abs(sinX) > 0.99999f;
        if (isVertical)
        {
            // Straight up or down, the angles around y and z have the same effect. So one of them can be 0.
            x = MathF.CopySign(MathF.PI / 2, sinX);
            y = 2 * MathF.Atan2(q.Y, q.W);
            z = 0;
        }
        else
        {
            x = MathF.Asin(sinX);
            y = MathF.Atan2(2 * (q.W * q.Y + q.X * q.Z), 1 - 2 * (q.X * q.X + q.Y * q.Y));
            z = MathF.Atan2(2 * (q.W * q.Z + q.X * q.Y), 1 - 2 * (q.X * q.X + q.Z * q.Z));
        }
        return new(Wrap(x / TO_RADIANS), Wrap(y / TO_RADIANS), Wrap(z / TO_RADIANS));
    }

    /// <summary>
    /// Returns the rotation that turns the forward axis into a given direction; no rotation if the direction has no
    /// length.
    /// </summary>
    public static Quaternion LookRotation(Vector3 forward, Vector3 up)
    {
        if (forward.LengthSquared() < 1e-12f)
            return Quaternion.Identity;
        Vector3 z = Vector3.Normalize(forward);
        Vector3 x = Vector3.Cross(up, z);
        bool isParallelToUp = x.LengthSquared() < 1e-10f;
        if (isParallelToUp)
        {
            // Choose another direction as up. For a vertical view, it is the one that a camera has after tilting up or
            // down from the z axis.
            Vector3 otherUp = Math.Abs(z.Y) > 0.9f ? -Vector3.UnitZ * MathF.Sign(z.Y) : Vector3.UnitY;
            x = Vector3.Cross(otherUp, z);
        }
        x = Vector3.Normalize(x);
        Vector3 y = Vector3.Cross(z, x);
        return Quaternion.CreateFromRotationMatrix(new Matrix4x4(
            x.X, x.Y, x.Z, 0, y.X, y.Y, y.Z, 0, z.X, z.Y, z.Z, 0, 0, 0, 0, 1));
    }

    /// <summary>
    /// Returns the angle between two directions in degrees, from 0 to 180; 0 if one of them has no length.
    /// </summary>
    public static float GetAngle(Vector3 a, Vector3 b)
    {
        float length = MathF.Sqrt(a.LengthSquared() * b.LengthSquared());
        return length < 1e-15f ? 0 : MathF.Acos(Math.Clamp(Vector3.Dot(a, b) / length, -1, 1)) / TO_RADIANS;
    }

    /// <summary>Returns the angle between two rotations in degrees; 0 if they only differ by rounding errors.</summary>
    public static float GetAngle(Quaternion a, Quaternion b)
    {
        float dot = Math.Abs(Quaternion.Dot(a, b));
        return dot > 0.999999f ? 0 : 2 * MathF.Acos(dot) / TO_RADIANS;
    }

    /// <summary>
    /// Returns a rotation between two others, along the shorter path. The progress goes from 0 (the first rotation) to 1
    /// (the second one).
    /// </summary>
    public static Quaternion Interpolate(Quaternion from, Quaternion to, float progress) =>
        Quaternion.Lerp(from, to, Math.Clamp(progress, 0, 1));

    private static float Wrap(float degrees)
    {
        degrees %= 360;
        return degrees < 0 ? degrees + 360 : degrees;
    }
}

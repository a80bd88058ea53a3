namespace Engine;

/// <summary>
/// Model files are right-handed, the world is left-handed. Turning x round leads from one to the other: what faces the
/// file's front faces forward, and a left hand stays a left hand.
/// </summary>
internal static class Mirror
{
    private static readonly Matrix4x4 mMatrix = Matrix4x4.CreateScale(-1, 1, 1);

    public static Vector3 Point(Vector3 p) => new(-p.X, p.Y, p.Z);
    public static Quaternion Rotation(Quaternion q) => new(q.X, -q.Y, -q.Z, q.W);
    public static Matrix4x4 Matrix(in Matrix4x4 m) => mMatrix * m * mMatrix;
}

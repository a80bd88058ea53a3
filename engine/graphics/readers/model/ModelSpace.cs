namespace Engine;

/// <summary>
/// Model files are right-handed, but the world is left-handed. Reversing the x axis converts one into the other. The
/// front of a model then faces forward, and a left hand is still a left hand.
/// </summary>
internal static class ModelSpace
{
    private static readonly Matrix4x4 mMatrix = Matrix4x4.CreateScale(-1, 1, 1);

    public static Vector3 ConvertPoint(Vector3 p) => new(-p.X, p.Y, p.Z);
    public static Quaternion ConvertRotation(Quaternion q) => new(q.X, -q.Y, -q.Z, q.W);
    public static Matrix4x4 ConvertMatrix(in Matrix4x4 m) => mMatrix * m * mMatrix;
}

namespace Engine;

/// <summary>The part of the world that a camera sees, as six planes that face inwards.</summary>
internal readonly struct Frustum
{
    private readonly Vector4 mLeft, mRight, mBottom, mTop, mNear, mFar;

    /// <param name="m">
    /// The matrix from world space to clip space. A point is in view if its x, y and z there lie between -w and w.
    /// </param>
    public Frustum(in Matrix4x4 m)
    {
        var x = new Vector4(m.M11, m.M21, m.M31, m.M41);
        var y = new Vector4(m.M12, m.M22, m.M32, m.M42);
        var z = new Vector4(m.M13, m.M23, m.M33, m.M43);
        var w = new Vector4(m.M14, m.M24, m.M34, m.M44);
        (mLeft, mRight, mBottom, mTop, mNear, mFar) = (w + x, w - x, w + y, w - y, w + z, w - z);
    }

    /// <summary>
    /// True if the box isn't completely outside one of the planes. A box near a corner may count as visible although it
    /// isn't.
    /// </summary>
    public bool Intersects(in Bounds box)
    {
        var center = new Vector4(box.Center, 1);
        var extents = new Vector4(box.Extents, 0);
        return IsPartlyInside(mLeft, center, extents) && IsPartlyInside(mRight, center, extents)
            && IsPartlyInside(mNear, center, extents) && IsPartlyInside(mBottom, center, extents)
            && IsPartlyInside(mTop, center, extents) && IsPartlyInside(mFar, center, extents);
    }

    private static bool IsPartlyInside(Vector4 plane, Vector4 center, Vector4 extents) =>
        Vector4.Dot(plane, center) + Vector4.Dot(Vector4.Abs(plane), extents) >= 0;
}

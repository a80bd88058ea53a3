namespace Engine;

/// <summary>A flat piece of ground. Its plane gives the height at each point.</summary>
internal sealed class NavFacet
{
    /// <summary>The change in height for each metre along x and z.</summary>
    private readonly Vector2 mSlope;

    /// <param name="corners">The corners, counter-clockwise seen from above.</param>
    public NavFacet(Vector3[] corners)
    {
        Corners = corners;
        Outline = Array.ConvertAll(corners, NavGeometry.ToMap);
        Vector3 normal = default;
        for (int i = 2; i < corners.Length; i++)
            normal += Vector3.Cross(corners[i] - corners[0], corners[i - 1] - corners[0]);
        if (normal.Y > 0)
            mSlope = new Vector2(normal.X, normal.Z) / -normal.Y;
    }

    public Vector3[] Corners { get; }
    public Vector2[] Outline { get; }

    /// <summary>Returns the height of the facet's plane at a point. The point may also lie outside the facet.</summary>
    public float GetHeight(Vector2 point) => Corners[0].Y + Vector2.Dot(point - Outline[0], mSlope);

    /// <summary>Returns a facet in the same plane with another outline.</summary>
    public NavFacet WithOutline(Vector2[] outline) =>
        new(Array.ConvertAll(outline, corner => new Vector3(corner.X, GetHeight(corner), corner.Y)));

    public bool IsInPlaneOf(NavFacet other, float tolerance) =>
        Array.TrueForAll(Corners, corner => Math.Abs(other.GetHeight(NavGeometry.ToMap(corner)) - corner.Y) < tolerance);
}

namespace Engine;

/// <summary>A flat piece of ground, which tells how high it lies.</summary>
internal sealed class NavFacet
{
    private readonly Vector2 mSlope;

    /// <param name="corners">Counter-clockwise from above.</param>
    public NavFacet(Vector3[] corners)
    {
        Corners = corners;
        Map = Array.ConvertAll(corners, NavMap.Flat);
        Vector3 normal = default;
        for (int i = 2; i < corners.Length; i++)
            normal += Vector3.Cross(corners[i] - corners[0], corners[i - 1] - corners[0]);
        if (normal.Y > 0)
            mSlope = new Vector2(normal.X, normal.Z) / -normal.Y;
    }

    public Vector3[] Corners { get; }
    public Vector2[] Map { get; }

    /// <summary>Goes on beyond its border.</summary>
    public float HeightAt(Vector2 point) => Corners[0].Y + Vector2.Dot(point - Map[0], mSlope);

    /// <summary>A piece of the same plane under another outline.</summary>
    public NavFacet Spread(Vector2[] map) =>
        new(Array.ConvertAll(map, corner => new Vector3(corner.X, HeightAt(corner), corner.Y)));

    public bool LiesIn(NavFacet other, float tolerance) =>
        Array.TrueForAll(Corners, corner => Math.Abs(other.HeightAt(NavMap.Flat(corner)) - corner.Y) < tolerance);
}

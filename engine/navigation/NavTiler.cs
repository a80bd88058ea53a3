using Clipper2Lib;

namespace Engine;

/// <summary>
/// Replaces a surface that was cut into many pieces by as few polygons as possible. It first joins connected pieces to
/// a common outline, which may have holes. Then it divides this outline into new polygons.
/// </summary>
internal sealed class NavTiler
{
    /// <summary>The number of decimal places for coordinates in metres.</summary>
    private const int PRECISION = 4;
    /// <summary>
    /// Gaps between two pieces are closed if they are at most twice as wide as this, in metres. Such gaps come from
    /// rounding.
    /// </summary>
    private const float GAP = 0.002f;
    /// <summary>
    /// A corner of the outline may be removed if this moves the outline by no more than this, in metres.
    /// </summary>
    private const float MAX_DEVIATION = 0.001f;
    private const float HEIGHT_TOLERANCE = 0.001f;
    /// <summary>Two areas count as the same if they differ by less than this, in square metres.</summary>
    private const float AREA_TOLERANCE = 0.01f;

    private readonly NavSurface mSurface;
    private readonly HashSet<NavPolygon> mDone = [];
    private readonly List<NavPolygon> mNearPolygons = [];

    private NavTiler(NavSurface surface) => mSurface = surface;

    /// <param name="surface">The surface to divide. Separate parts of its ground must be farther apart than the gaps
    /// that are closed.</param>
    public static List<NavPolygon> Tile(NavSurface surface)
    {
        var tiler = new NavTiler(surface);
        var tiles = new List<NavPolygon>();
        foreach (NavPolygon polygon in surface.BakedPolygons)
        {
            if (tiler.mDone.Contains(polygon))
                continue;
            HashSet<NavPolygon> connected = tiler.FindConnected(polygon);
            tiles.AddRange(tiler.Triangulate(connected) ?? [.. connected]);
        }
        return NavMerger.Merge(tiles, surface.Step);
    }

    /// <summary>
    /// Returns a polygon and all others that are connected to it without steps. Polygons that lie above or below one of
    /// them are left out.
    /// </summary>
    private HashSet<NavPolygon> FindConnected(NavPolygon start)
    {
        HashSet<NavPolygon> connected = [start];
        var open = new Queue<NavPolygon>(connected);
        mDone.Add(start);
        while (open.TryDequeue(out NavPolygon? polygon))
        {
            foreach (NavLink link in polygon.Links)
            {
                if (link.HeightDifference > HEIGHT_TOLERANCE || mDone.Contains(link.Neighbour))
                    continue;
                // Leave out polygons that lie above or below another one of the result.
                Vector2[] outline = link.Neighbour.Outline;
                if (FindPolygonsNear(outline, connected).Exists(near => NavCutter.AreOverlapping(near.Outline, outline)))
                    continue;
                mDone.Add(link.Neighbour);
                connected.Add(link.Neighbour);
                open.Enqueue(link.Neighbour);
            }
        }
        return connected;
    }

    /// <summary>Divides the common outline of some polygons into triangles. Returns null if that fails.</summary>
    private List<NavPolygon>? Triangulate(HashSet<NavPolygon> connected)
    {
        // Expanding the outlines closes the gaps between them and joins them. Then shrink the result to the old size.
        var outline = new PathsD(connected.Select(polygon => new PathD(polygon.Outline.Select(p => new PointD(p.X, p.Y)))));
        outline = Clipper.InflatePaths(outline, GAP, JoinType.Miter, EndType.Polygon, miterLimit: 2, PRECISION);
        outline = Clipper.InflatePaths(outline, -GAP, JoinType.Miter, EndType.Polygon, miterLimit: 2, PRECISION);
        outline = Clipper.SimplifyPaths(outline, MAX_DEVIATION);

        TriangulateResult result = Clipper.Triangulate(outline, PRECISION, out PathsD triangles);
        if (result != TriangulateResult.success)
            return null;
        // The library sometimes fills a hole with triangles. Their area shows it.
        double covered = triangles.Sum(triangle => Math.Abs(Clipper.Area(triangle)));
        if (Math.Abs(covered - Clipper.Area(outline)) > AREA_TOLERANCE)
            return null;

        var tiles = new List<NavPolygon>();
        foreach (PathD triangle in triangles)
        {
            Vector2[] tile = [.. triangle.Select(p => new Vector2((float)p.x, (float)p.y))];
            if (NavGeometry.GetArea(tile) < 0)
                Array.Reverse(tile);
            if (NavCutter.IsNarrow(tile))
                continue;
            IEnumerable<NavFacet> ground = FindPolygonsNear(tile, connected).SelectMany(polygon => polygon.Ground).Distinct();
            tiles.Add(new(tile, NavMerger.FindFacets(tile, ground)));
        }
        return tiles;
    }

    /// <summary>Returns those of the given polygons that are near an outline on the map, at any height.</summary>
    private List<NavPolygon> FindPolygonsNear(Vector2[] outline, HashSet<NavPolygon> connected)
    {
        Vector2 min = outline.Aggregate(Vector2.Min), max = outline.Aggregate(Vector2.Max);
        mNearPolygons.Clear();
        mSurface.FindTouching(Bounds.FromMinMax(new(min.X, -1e6f, min.Y), new(max.X, 1e6f, max.Y)), mNearPolygons);
        mNearPolygons.RemoveAll(polygon => !connected.Contains(polygon));
        return mNearPolygons;
    }
}

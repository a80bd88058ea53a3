using Clipper2Lib;

namespace Engine;

/// <summary>
/// Lays a surface that was cut to pieces anew: takes the outline of what hangs together, holes included, and divides it
/// into as few polygons as it can.
/// </summary>
internal sealed class NavTiler
{
    /// <summary>Decimal places, which makes tenths of a millimetre.</summary>
    private const int PRECISION = 4;
    /// <summary>Gaps between pieces, from rounding, are closed up to twice this width.</summary>
    private const float GAP = 0.002f;
    /// <summary>How far corners of the outline may be moved to save one.</summary>
    private const float STRAIGHT = 0.001f;
    private const float SAME_HEIGHT = 0.001f;
    /// <summary>Square metres, from rounding.</summary>
    private const float SAME_AREA = 0.01f;

    private readonly NavSurface mSurface;
    private readonly HashSet<NavPolygon> mDone = [];
    private readonly List<NavPolygon> mNear = [];

    private NavTiler(NavSurface surface) => mSurface = surface;

    /// <param name="surface">Between its walls and other ground must lie more than the gaps that are closed.</param>
    public static List<NavPolygon> Tile(NavSurface surface)
    {
        var tiler = new NavTiler(surface);
        var tiles = new List<NavPolygon>();
        foreach (NavPolygon polygon in surface.Whole)
        {
            if (tiler.mDone.Contains(polygon))
                continue;
            HashSet<NavPolygon> sheet = tiler.FindSheet(polygon);
            tiles.AddRange(tiler.Divide(sheet) ?? [.. sheet]);
        }
        return NavMerger.Merge(tiles, surface.Step);
    }

    /// <summary>What can be reached without a step, and lies side by side on the map.</summary>
    private HashSet<NavPolygon> FindSheet(NavPolygon start)
    {
        HashSet<NavPolygon> sheet = [start];
        var open = new Queue<NavPolygon>(sheet);
        mDone.Add(start);
        while (open.TryDequeue(out NavPolygon? polygon))
        {
            foreach (NavLink link in polygon.Links)
            {
                if (link.Rise > SAME_HEIGHT || mDone.Contains(link.To))
                    continue;
                if (FindNear(link.To.Map, sheet).Exists(near => NavCutter.Overlap(near.Map, link.To.Map)))
                    continue;
                mDone.Add(link.To);
                sheet.Add(link.To);
                open.Enqueue(link.To);
            }
        }
        return sheet;
    }

    /// <summary>Null where it can't be done.</summary>
    private List<NavPolygon>? Divide(HashSet<NavPolygon> sheet)
    {
        var outline = new PathsD(sheet.Select(polygon => new PathD(polygon.Map.Select(p => new PointD(p.X, p.Y)))));
        outline = Clipper.InflatePaths(outline, GAP, JoinType.Miter, EndType.Polygon, 2, PRECISION);
        outline = Clipper.InflatePaths(outline, -GAP, JoinType.Miter, EndType.Polygon, 2, PRECISION);
        outline = Clipper.SimplifyPaths(outline, STRAIGHT);
        if (Clipper.Triangulate(outline, PRECISION, out PathsD triangles) != TriangulateResult.success)
            return null;
        // Now and then it fills a hole.
        double covered = triangles.Sum(triangle => Math.Abs(Clipper.Area(triangle)));
        if (Math.Abs(covered - Clipper.Area(outline)) > SAME_AREA)
            return null;

        var tiles = new List<NavPolygon>();
        foreach (PathD triangle in triangles)
        {
            Vector2[] map = [.. triangle.Select(p => new Vector2((float)p.x, (float)p.y))];
            if (NavMap.Area(map) < 0)
                Array.Reverse(map);
            if (NavCutter.IsNarrow(map))
                continue;
            IEnumerable<NavFacet> ground = FindNear(map, sheet).SelectMany(polygon => polygon.Ground).Distinct();
            tiles.Add(new(map, NavMerger.FindGround(map, ground)));
        }
        return tiles;
    }

    /// <summary>The polygons of a sheet around an outline, at whatever height.</summary>
    private List<NavPolygon> FindNear(Vector2[] map, HashSet<NavPolygon> sheet)
    {
        Vector2 min = map.Aggregate(Vector2.Min), max = map.Aggregate(Vector2.Max);
        mNear.Clear();
        mSurface.FindTouching(Bounds.FromMinMax(new(min.X, -1e6f, min.Y), new(max.X, 1e6f, max.Y)), mNear);
        mNear.RemoveAll(polygon => !sheet.Contains(polygon));
        return mNear;
    }
}

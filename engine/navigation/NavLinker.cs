namespace Engine;

/// <summary>
/// Finds the neighbours of each polygon: the parts of its border that lead to another polygon, and the parts that are
/// walls. Neighbours needn't have common corners, and their heights may differ by a step.
/// </summary>
internal sealed class NavLinker(float step)
{
    /// <summary>The largest gap between two neighbours, in metres. Such gaps come from rounding.</summary>
    private const float GAP = 0.002f;
    private const float MIN_LENGTH = 0.002f;

    private readonly List<NavLink> mLinks = [];
    private readonly List<(Vector2, Vector2)> mWalls = [];
    private readonly List<NavPolygon> mPolygonsAtPoint = [];
    private readonly List<float> mSlopeChanges = [];
    /// <summary>The corners get new numbers when there are at least this many.</summary>
    private int mRenumberLimit;

    /// <summary>
    /// The length of an array that is indexed by the numbers of the corners. A corner is the end of a wall, around
    /// which paths may turn.
    /// </summary>
    public int CornerCount { get; private set; }

    /// <param name="findTouching">A function that adds all polygons whose bounds touch a box to a list.</param>
    public void Link(List<NavPolygon> polygons, Action<Bounds, List<NavPolygon>> findTouching)
    {
        var neighbours = new List<NavPolygon>();
        foreach (NavPolygon polygon in polygons)
        {
            neighbours.Clear();
            Bounds box = polygon.Bounds;
            findTouching(box with { Extents = box.Extents + new Vector3(GAP, step, GAP) }, neighbours);

            mLinks.Clear();
            mWalls.Clear();
            for (int edge = 0; edge < polygon.Outline.Length; edge++)
                LinkEdge(polygon, edge, neighbours);
            polygon.Links = [.. mLinks];
            polygon.Walls = [.. mWalls];
        }

        // Only now all walls are known, so number the corners at their ends. A corner without a number has -1.
        foreach (NavPolygon polygon in polygons)
        {
            foreach (NavLink link in polygon.Links)
            {
                if (link.RightCorner < 0)
                    NumberCorner(polygon, link.Right);
                if (link.LeftCorner < 0)
                    NumberCorner(polygon, link.Left);
            }
        }
    }

    /// <summary>
    /// Numbers all corners again when their highest number has doubled since the last time. This is necessary because
    /// each change of the mesh adds new numbers and leaves old ones unused.
    /// </summary>
    public void RenumberCornersIfNeeded(IEnumerable<NavPolygon> polygons)
    {
        if (CornerCount < mRenumberLimit)
            return;
        // The number -1 means that there is no corner. It stays the same.
        var numbers = new Dictionary<int, int> { [-1] = -1 };
        foreach (NavLink link in polygons.SelectMany(polygon => polygon.Links))
        {
            link.RightCorner = GetNewNumber(link.RightCorner);
            link.LeftCorner = GetNewNumber(link.LeftCorner);
        }
        CornerCount = numbers.Count - 1;
        mRenumberLimit = CornerCount * 2;

        int GetNewNumber(int corner)
        {
            numbers.TryAdd(corner, numbers.Count - 1);
            return numbers[corner];
        }
    }

    /// <summary>
    /// Returns the wall that begins where another wall ends; null if there is none. The surface is on the left of each
    /// wall.
    /// </summary>
    public (Vector2 Right, Vector2 Left)? FindNextWall(NavPolygon polygon, Vector2 end)
    {
        CollectPolygonsAt(polygon, end);
        foreach (NavPolygon around in mPolygonsAtPoint)
            foreach ((Vector2 Right, Vector2 Left) wall in around.Walls)
                if (NavGeometry.AreSame(wall.Right, end))
                    return wall;
        return null;
    }

    /// <summary>Adds the links of one edge to the neighbours, and walls for the rest of the edge.</summary>
    private void LinkEdge(NavPolygon polygon, int edge, List<NavPolygon> neighbours)
    {
        int firstLink = mLinks.Count;
        foreach (NavPolygon other in neighbours)
        {
            if (other == polygon)
                continue;
            for (int i = 0; i < other.Outline.Length; i++)
                AddLinks(polygon, edge, other, i);
        }
        // Sort the links along the edge. The gaps between them are walls.
        Vector2 start = polygon.Outline[edge], end = NavGeometry.GetEdgeEnd(polygon.Outline, edge);
        mLinks.Sort(firstLink, mLinks.Count - firstLink, Comparer<NavLink>.Create((a, b) =>
            Vector2.DistanceSquared(a.Right, start).CompareTo(Vector2.DistanceSquared(b.Right, start))));
        Vector2 wallStart = start;
        for (int i = firstLink; i < mLinks.Count; i++)
        {
            AddWall(wallStart, mLinks[i].Right, end - start);
            // Links can overlap, so a later link may end before an earlier one.
            bool isFartherAlong = Vector2.Dot(mLinks[i].Left - wallStart, end - start) > 0;
            if (isFartherAlong)
                wallStart = mLinks[i].Left;
        }
        AddWall(wallStart, end, end - start);
    }

    /// <summary>Adds a wall, unless it has no length or ends before its start.</summary>
    /// <param name="along">The direction of the edge to which the wall belongs, with any length.</param>
    private void AddWall(Vector2 right, Vector2 left, Vector2 along)
    {
        if (Vector2.Dot(left - right, along) > NavGeometry.SAME_POINT_DISTANCE * along.Length())
            mWalls.Add((right, left));
    }

    /// <summary>Adds links for the part that an edge has in common with an edge of another polygon.</summary>
    private void AddLinks(NavPolygon polygon, int edge, NavPolygon other, int otherEdge)
    {
        Vector2 start = polygon.Outline[edge];
        Vector2 along = NavGeometry.GetEdgeEnd(polygon.Outline, edge) - start;
        float length = along.Length();
        along /= length;
        Vector2 toOtherStart = other.Outline[otherEdge] - start;
        Vector2 toOtherEnd = NavGeometry.GetEdgeEnd(other.Outline, otherEdge) - start;

        // All positions are in metres from the start of the first edge. Both outlines run counter-clockwise, so their
        // edges have opposite directions along a common border:
        //     0 -----------------------> length
        //             otherEnd <----------------------- otherStart
        // Ignore edges with the same direction.
        float otherStart = Vector2.Dot(toOtherStart, along), otherEnd = Vector2.Dot(toOtherEnd, along);
        if (otherStart - otherEnd < MIN_LENGTH)
            return;
        // So the common part begins where the other edge ends, and ends where the other edge starts.
        float commonStart = Math.Max(0, otherEnd), commonEnd = Math.Min(length, otherStart);
        if (commonEnd - commonStart < MIN_LENGTH)
            return;

        // The edges needn't be parallel, so the gap between them must be small enough at both ends of the common part.
        float gapAtOtherStart = NavGeometry.Cross(toOtherStart, along), gapAtOtherEnd = NavGeometry.Cross(toOtherEnd, along);
        if (Math.Abs(GetGap(commonStart)) > GAP || Math.Abs(GetGap(commonEnd)) > GAP)
            return;

        mSlopeChanges.Clear();
        FindSlopeChanges(polygon, start, along, commonStart, commonEnd);
        FindSlopeChanges(other, start, along, commonStart, commonEnd);
        mSlopeChanges.Sort();
        AddPassableParts(polygon, edge, other, start, along, commonStart, commonEnd);

        // The gap changes evenly from one end of the other edge to its start.
        float GetGap(float position) =>
            gapAtOtherEnd + (gapAtOtherStart - gapAtOtherEnd) * (position - otherEnd) / (otherStart - otherEnd);
    }

    /// <summary>
    /// Adds the positions along a line at which the slope of a polygon's ground changes to <see cref="mSlopeChanges"/>.
    /// </summary>
    private void FindSlopeChanges(NavPolygon polygon, Vector2 start, Vector2 along, float from, float to)
    {
        if (polygon.Ground.Length == 1)
            return;
        foreach (NavFacet facet in polygon.Ground)
        {
            foreach (Vector2 corner in facet.Outline)
            {
                float position = Vector2.Dot(corner - start, along), distance = NavGeometry.Cross(corner - start, along);
                if (position > from && position < to && Math.Abs(distance) < GAP)
                    mSlopeChanges.Add(position);
            }
        }
    }

    /// <summary>
    /// Adds a link for each part of a common border where the heights on both sides differ by a step at most.
    /// </summary>
    private void AddPassableParts(
        NavPolygon polygon, int edge, NavPolygon other, Vector2 start, Vector2 along, float from, float to)
    {
        // The slope changes divide the border into sections. In each section, the difference in height changes evenly.
        mSlopeChanges.Add(to);
        float maxRise = Math.Abs(GetRise(from));
        foreach (float position in mSlopeChanges)
            maxRise = Math.Max(maxRise, Math.Abs(GetRise(position)));

        // A link continues into the next section if there is no gap between their passable parts.
        float sectionStart = from, linkStart = from, linkEnd = from;
        foreach (float sectionEnd in mSlopeChanges)
        {
            // The part of the section, between 0 and 1, where the difference in height is at most a step.
            (float partStart, float partEnd) = FindPassablePart(GetRise(sectionStart), GetRise(sectionEnd));
            if (partEnd > partStart)
            {
                float passableStart = sectionStart + (sectionEnd - sectionStart) * partStart;
                bool isAfterGap = passableStart > linkEnd;
                if (isAfterGap)
                {
                    // The previous link ends before the gap. If there is none yet, it has no length, and AddLink ignores it.
                    AddLink(linkStart, linkEnd);
                    linkStart = passableStart;
                }
                linkEnd = sectionStart + (sectionEnd - sectionStart) * partEnd;
            }
            sectionStart = sectionEnd;
        }
        AddLink(linkStart, linkEnd);

        float GetRise(float position) =>
            other.GetHeight(start + along * position) - polygon.GetHeight(start + along * position);

        void AddLink(float right, float left)
        {
            // As seen from inside the polygon, its edges run from right to left.
            if (left - right >= MIN_LENGTH)
                mLinks.Add(new(other, edge, start + along * right, start + along * left, maxRise));
        }
    }

    /// <summary>
    /// Returns the part of a border, between 0 and 1, where the difference in height is at most a step. The arguments
    /// are the differences at the two ends of the border.
    /// </summary>
    private (float From, float To) FindPassablePart(float rise, float nextRise)
    {
        float limit = step + GAP;
        if (Math.Abs(nextRise - rise) < 1e-6f)
            return Math.Abs(rise) <= limit ? (0, 1) : default;
        // The difference changes evenly along the border. Find the places where it is as large as the limit, in both
        // directions. The border is passable between them.
        float a = Math.Clamp((-limit - rise) / (nextRise - rise), 0, 1);
        float b = Math.Clamp((limit - rise) / (nextRise - rise), 0, 1);
        return (Math.Min(a, b), Math.Max(a, b));
    }

    /// <summary>
    /// Gives a point a number if a wall ends there, because paths may turn around the end of a wall. All links that end
    /// at this point get the same number.
    /// </summary>
    private void NumberCorner(NavPolygon polygon, Vector2 point)
    {
        // Paths only turn at the ends of walls.
        CollectPolygonsAt(polygon, point);
        if (!mPolygonsAtPoint.Exists(around => HasWallEnd(around, point)))
            return;
        int corner = CornerCount;
        CornerCount++;
        foreach (NavPolygon around in mPolygonsAtPoint)
        {
            foreach (NavLink link in around.Links)
            {
                if (NavGeometry.AreSame(link.Right, point))
                    link.RightCorner = corner;
                if (NavGeometry.AreSame(link.Left, point))
                    link.LeftCorner = corner;
            }
        }
    }

    private static bool HasWallEnd(NavPolygon polygon, Vector2 point)
    {
        foreach ((Vector2 right, Vector2 left) in polygon.Walls)
            if (NavGeometry.AreSame(right, point) || NavGeometry.AreSame(left, point))
                return true;
        return false;
    }

    /// <summary>
    /// Collects the polygons that meet at a point: the given polygon, and all others that can be reached from it
    /// through links at this point.
    /// </summary>
    private void CollectPolygonsAt(NavPolygon polygon, Vector2 point)
    {
        mPolygonsAtPoint.Clear();
        mPolygonsAtPoint.Add(polygon);
        // The list grows while the loop runs.
        for (int i = 0; i < mPolygonsAtPoint.Count; i++)
            foreach (NavLink link in mPolygonsAtPoint[i].Links)
                if (!mPolygonsAtPoint.Contains(link.Neighbour) && NavGeometry.IsOnLine(link.Right, link.Left, point))
                    mPolygonsAtPoint.Add(link.Neighbour);
    }
}

namespace Engine;

/// <summary>
/// Finds the shortest way over polygons. It doesn't hop from one to the next but follows sight: a step holds a point of
/// the way and the part of a border that is seen from there. Seen parts are carried through the next polygon, and where
/// a wall's end hides the rest, the way may turn around it. So the first way that arrives is the shortest of all.
/// </summary>
internal sealed class NavSearch
{
    private const float HAIR = 1e-4f;
    private const float NEAR_END = 3e-4f;
    /// <summary>Ways whose lengths differ by less are the same, but for rounding.</summary>
    private const float SAME_LENGTH = 1e-3f;

    private readonly List<Step> mSteps = [];
    private readonly PriorityQueue<int, float> mOpen = new();
    private readonly List<(NavLink Link, Vector2 Point, bool Turns)> mCrossings = [];
    /// <summary>The shortest way found to each wall's end, and the number of the root that stands there.</summary>
    private (int Search, int Root, float Length)[] mCorners = [];
    /// <summary>
    /// What was seen of borders from each root, in thousandths. The same part may be seen again through a point at
    /// which polygons meet.
    /// </summary>
    private readonly HashSet<(NavLink, int Root, int From, int To)> mSeen = [];
    private int mSearch;
    private int mLastRoot;
    private Vector2 mTarget;

    /// <summary>Both places must lie on one island.</summary>
    public bool Find(NavSurface surface, NavWalker from, NavWalker to, NavPath path)
    {
        Begin(surface, to.Place);
        if (from.Polygon == to.Polygon)
        {
            path.Begin(from);
            path.Finish(to);
            return true;
        }
        var start = new Root(from.Place, -1, 0, 0);
        foreach (NavLink link in from.Polygon.Links)
            AddPart(-1, from.Polygon, link, 0, 1, start);
        while (mOpen.TryDequeue(out int index, out _))
        {
            Step step = mSteps[index];
            // A shorter way to the same wall's end was found since.
            if (step.Root.Corner >= 0 && mCorners[step.Root.Corner].Root != step.Root.Id)
                continue;
            if (step.Link.To != to.Polygon)
                Expand(index, step);
            else if (SeesTarget(step, out Vector2 last))
            {
                Write(index, last, from, to, path);
                return true;
            }
        }
        return false;
    }

    private void Begin(NavSurface surface, Vector2 target)
    {
        mSteps.Clear();
        mOpen.Clear();
        mSeen.Clear();
        mLastRoot = 0;
        mTarget = target;
        mSearch++;
        if (mCorners.Length < surface.CornerCount)
            Array.Resize(ref mCorners, surface.CornerCount * 2);
    }

    /// <summary>The least way from the root through the seen part to the target.</summary>
    private float Estimate(in Step step)
    {
        Vector2 along = step.Left - step.Right, target = mTarget;
        // A target on the near side is as far as its reflection.
        float side = NavMap.Cross(along, target - step.Right);
        if (side > 0)
        {
            var normal = new Vector2(along.Y, -along.X);
            target += normal * (2 * side / along.LengthSquared());
        }
        return Bend(step, target, out _);
    }

    /// <summary>The way to a point beyond the seen part, around one of its ends where needed.</summary>
    private static float Bend(in Step step, Vector2 target, out int side)
    {
        Vector2 right = step.Right - step.Root.Place, left = step.Left - step.Root.Place;
        Vector2 way = target - step.Root.Place;
        side = 0;
        if (right.LengthSquared() > HAIR * HAIR && NavMap.Cross(right, way) < -HAIR * right.Length())
            side = -1;
        else if (left.LengthSquared() > HAIR * HAIR && NavMap.Cross(way, left) < -HAIR * left.Length())
            side = 1;
        return side switch
        {
            -1 => right.Length() + Vector2.Distance(step.Right, target),
            1 => left.Length() + Vector2.Distance(step.Left, target),
            _ => way.Length(),
        };
    }

    /// <param name="last">The last point at which the way turns.</param>
    private bool SeesTarget(in Step step, out Vector2 last)
    {
        Bend(step, mTarget, out int side);
        last = side switch { -1 => step.Right, 1 => step.Left, _ => step.Root.Place };
        return side == 0 || (side < 0 ? step.RightCorner : step.LeftCorner) >= 0;
    }

    private void Expand(int index, in Step step)
    {
        NavPolygon polygon = step.Link.To;
        Vector2 root = step.Root.Place, right = step.Right - root, left = step.Left - root;
        bool hasRight = right.Length() > HAIR, hasLeft = left.Length() > HAIR;
        if (hasRight)
            right = Vector2.Normalize(right);
        if (hasLeft)
            left = Vector2.Normalize(left);
        foreach (NavLink link in polygon.Links)
        {
            if (link.To == step.From)
                continue;
            Vector2 a = link.Right - root, b = link.Left - root;
            float from = hasRight ? Zero(NavMap.Cross(right, a), NavMap.Cross(right, b)) : 0;
            float to = hasLeft ? 1 - Zero(NavMap.Cross(b, left), NavMap.Cross(a, left)) : 1;
            // What is seen but for rounding up to a border's end is seen up to there, or that end could be lost.
            float nearEnd = NEAR_END / Vector2.Distance(a, b);
            if (from < nearEnd)
                from = 0;
            if (to > 1 - nearEnd)
                to = 1;
            if (to > from)
                AddPart(index, polygon, link, from, to, step.Root);
            if (from > 0 && Turn(step, step.Right, step.RightCorner) is { } atRight)
                AddPart(index, polygon, link, 0, from, atRight);
            if (to < 1 && Turn(step, step.Left, step.LeftCorner) is { } atLeft)
                AddPart(index, polygon, link, to, 1, atLeft);
        }

        // Where the distance from the line of sight, which rises evenly from a to b, passes zero. A border that lies on
        // the line is seen edge-on: the way may turn at its end.
        static float Zero(float a, float b)
        {
            if (Math.Max(a, b) <= HAIR)
                return Math.Min(a, b) >= -HAIR ? 0 : 1;
            return a >= 0 ? 0 : a / (a - b);
        }
    }

    /// <summary>The root at the end of a wall, unless there is none or a shorter way to it.</summary>
    private Root? Turn(in Step step, Vector2 place, int corner)
    {
        if (corner < 0)
            return null;
        float length = step.Root.Length + Vector2.Distance(step.Root.Place, place);
        ref (int Search, int Root, float Length) best = ref mCorners[corner];
        if (best.Search != mSearch || length < best.Length - SAME_LENGTH)
            best = (mSearch, ++mLastRoot, length);
        else if (length > best.Length + SAME_LENGTH)
            return null;
        return new(place, corner, best.Root, best.Length);
    }

    private void AddPart(int before, NavPolygon polygon, NavLink link, float from, float to, in Root root)
    {
        if (!mSeen.Add((link, root.Id, (int)(from * 1000), (int)(to * 1000))))
            return;
        Vector2 along = link.Left - link.Right;
        var step = new Step(before, polygon, link, root,
            from == 0 ? link.Right : link.Right + along * from, from == 0 ? link.RightCorner : -1,
            to == 1 ? link.Left : link.Right + along * to, to == 1 ? link.LeftCorner : -1);
        mSteps.Add(step);
        mOpen.Enqueue(mSteps.Count - 1, root.Length + Estimate(step));
    }

    /// <summary>Follows the steps back, finds where the way crosses each border, and tells it in order.</summary>
    /// <param name="last">The last point at which the way turns.</param>
    private void Write(int index, Vector2 last, NavWalker from, NavWalker to, NavPath path)
    {
        mCrossings.Clear();
        Vector2 next = to.Place, turn = last;
        while (index >= 0)
        {
            Step step = mSteps[index];
            bool turns = turn != step.Root.Place;
            if (turns)
                next = turn;
            mCrossings.Add((step.Link, turns ? next : Meet(step, next), turns));
            turn = step.Root.Place;
            index = step.Before;
        }
        // Around a wall's end sight may pass through a polygon more than once; whoever walks stays in it.
        from.Polygon.Mark = mCrossings.Count;
        for (int i = mCrossings.Count - 1; i >= 0; i--)
            mCrossings[i].Link.To.Mark = i;
        path.Begin(from);
        for (int i = Skip(mCrossings.Count, from.Polygon), after; i >= 0; i = after)
        {
            after = Skip(i, mCrossings[i].Link.To);
            path.Cross(mCrossings[i].Link, mCrossings[i].Point, mCrossings[i].Turns);
        }
        path.Finish(to);
    }

    /// <summary>
    /// The crossing at which the way leaves a polygon for good. Where it turned in between, it turns now where it enters
    /// or leaves.
    /// </summary>
    private int Skip(int enters, NavPolygon polygon)
    {
        int leaves = polygon.Mark - 1;
        for (int i = enters - 1; i > leaves; i--)
        {
            if (!mCrossings[i].Turns)
                continue;
            TurnAt(enters, mCrossings[i].Point);
            TurnAt(leaves, mCrossings[i].Point);
        }
        return leaves;

        void TurnAt(int crossing, Vector2 point)
        {
            if (crossing < 0 || crossing == mCrossings.Count)
                return;
            if (NavMap.Touches(mCrossings[crossing].Point, point))
                mCrossings[crossing] = mCrossings[crossing] with { Turns = true };
        }
    }

    /// <summary>Where the straight line from the root to a point crosses the border.</summary>
    private static Vector2 Meet(in Step step, Vector2 point)
    {
        Vector2 along = step.Left - step.Right, way = point - step.Root.Place;
        float slant = NavMap.Cross(way, along);
        // Along the border itself, one of its ends is on the way.
        if (Math.Abs(slant) < 1e-9f)
            return NearerOf(step.Right, step.Left, point);
        return step.Right + along * Math.Clamp(NavMap.Cross(way, step.Root.Place - step.Right) / slant, 0, 1);
    }

    private static Vector2 NearerOf(Vector2 a, Vector2 b, Vector2 point) =>
        Vector2.DistanceSquared(a, point) < Vector2.DistanceSquared(b, point) ? a : b;

    /// <summary>A point from which the way is looked for on: its start, or the last point at which it turned.</summary>
    /// <param name="Corner">The number of the wall's end; -1 for the start.</param>
    /// <param name="Length">Of the way up to here.</param>
    private readonly record struct Root(Vector2 Place, int Corner, int Id, float Length);

    /// <param name="Before">The step that led here.</param>
    /// <param name="From">The polygon that the border belongs to.</param>
    private readonly record struct Step(
        int Before, NavPolygon From, NavLink Link, Root Root,
        Vector2 Right, int RightCorner, Vector2 Left, int LeftCorner);
}

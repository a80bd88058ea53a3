namespace Engine;

/// <summary>
/// Finds the shortest path over polygons. The search begins at the start of the path and looks through the borders that
/// are visible from there, polygon by polygon. Where the end of a wall hides a part of a border, the path may turn at
/// that end, and the search also continues from there. The border with the shortest possible path comes first, so the
/// first path that reaches the target is the shortest one.
/// </summary>
internal sealed class NavSearch
{
    /// <summary>Distances below this, in metres, count as 0.</summary>
    private const float TOLERANCE = 1e-4f;
    private const float END_TOLERANCE = 3e-4f;
    /// <summary>
    /// Two paths are equally long if their lengths differ by less than this, in metres. Such differences come from
    /// rounding.
    /// </summary>
    private const float LENGTH_TOLERANCE = 1e-3f;

    private readonly List<Step> mSteps = [];
    private readonly PriorityQueue<int, float> mOpen = new();
    private readonly List<(NavLink Link, Vector2 Point, bool IsTurn)> mCrossings = [];
    /// <summary>
    /// The shortest known path to each corner, which is the end of a wall: the number of the search that found it, the
    /// ID of the path's turn at this corner, and the length of the path.
    /// </summary>
    private (int Search, int TurnId, float Length)[] mCorners = [];
    /// <summary>
    /// The parts of borders that the search has already reached from each turn, from 0 to 1000 along the border.
    /// Without this set, the search would repeat a part that it reaches again through a point where several polygons
    /// meet.
    /// </summary>
    private readonly HashSet<(NavLink, int TurnId, int From, int To)> mSeenParts = [];
    /// <summary>The number of the current search. It shows which items of <see cref="mCorners"/> are out of date.</summary>
    private int mSearch;
    private int mLastTurnId;
    private Vector2 mTarget;

    /// <summary>
    /// Finds the shortest path between two positions on the same island. Returns false if there is none.
    /// </summary>
    public bool Find(NavSurface surface, NavWalker from, NavWalker to, NavPath path)
    {
        Reset(surface, to.MapPosition);
        if (from.Polygon == to.Polygon)
        {
            path.Start(from);
            path.Finish(to);
            return true;
        }

        // A step crosses the border between two polygons. It refers to the last turn of the path before this border. The
        // start of the path counts as a turn, but not as a corner.
        var start = new TurnPoint(from.MapPosition, Corner: -1, Id: 0, Length: 0);
        foreach (NavLink link in from.Polygon.Links)
            AddStep(previousStep: -1, from.Polygon, link, partStart: 0, partEnd: 1, start);
        while (mOpen.TryDequeue(out int index, out _))
        {
            Step step = mSteps[index];
            // Whenever the search finds a shorter path to a corner, the turn at this corner gets a new ID. Skip the steps that
            // belong to the longer path.
            TurnPoint turn = step.LastTurn;
            bool isOutdated = turn.Corner >= 0 && mCorners[turn.Corner].TurnId != turn.Id;
            if (isOutdated)
                continue;
            if (step.Link.Neighbour != to.Polygon)
            {
                Expand(index, step);
            }
            else if (TryReachTarget(step, out Vector2 lastTurn))
            {
                WritePath(index, lastTurn, from, to, path);
                return true;
            }
        }
        return false;
    }

    private void Reset(NavSurface surface, Vector2 target)
    {
        mSteps.Clear();
        mOpen.Clear();
        mSeenParts.Clear();
        mLastTurnId = 0;
        mTarget = target;
        mSearch++;
        if (mCorners.Length < surface.CornerCount)
            Array.Resize(ref mCorners, surface.CornerCount * 2);
    }

    /// <summary>
    /// Returns the smallest possible length of a path from the last turn through the visible part of the border to the
    /// target.
    /// </summary>
    private float GetMinLength(in Step step)
    {
        Vector2 along = step.Left - step.Right, target = mTarget;
        // If the target is on the same side of the border as the last turn, mirror it at the border. This doesn't change
        // its distance from any point of the border.
        float side = NavGeometry.Cross(along, target - step.Right);
        if (side > 0)
        {
            var normal = new Vector2(along.Y, -along.X);
            target += normal * (2 * side / along.LengthSquared());
        }
        return GetLengthThroughBorder(step, target, out _);
    }

    /// <summary>
    /// Returns the length of the path from the last turn to a point behind the visible part of a border. The path may
    /// have to turn at one end of this part.
    /// </summary>
    /// <param name="turn">The end at which the path turns.</param>
    private static float GetLengthThroughBorder(in Step step, Vector2 target, out Turn turn)
    {
        Vector2 right = step.Right - step.LastTurn.MapPosition, left = step.Left - step.LastTurn.MapPosition;
        Vector2 toTarget = target - step.LastTurn.MapPosition;
        if (IsBeyondEnd(right, NavGeometry.Cross(right, toTarget)))
        {
            turn = Turn.AtRightEnd;
            return right.Length() + Vector2.Distance(step.Right, target);
        }
        if (IsBeyondEnd(left, NavGeometry.Cross(toTarget, left)))
        {
            turn = Turn.AtLeftEnd;
            return left.Length() + Vector2.Distance(step.Left, target);
        }
        turn = Turn.None;
        return toTarget.Length();

        // Returns true if the target lies beyond an end of the border, as seen from the last turn. The cross product is
        // negative then. An end at the last turn itself hides nothing.
        static bool IsBeyondEnd(Vector2 toEnd, float crossProduct) =>
            toEnd.LengthSquared() > TOLERANCE * TOLERANCE && crossProduct < -TOLERANCE * toEnd.Length();
    }

    /// <summary>
    /// Returns true if the path can go from the border to the target. It can't if it would have to turn at a point where
    /// no wall ends.
    /// </summary>
    /// <param name="lastTurn">The last point at which the path turns; the start of the path if it never turns.</param>
    private bool TryReachTarget(in Step step, out Vector2 lastTurn)
    {
        // Find out where the path must turn. The length doesn't matter here. Paths can only turn at the end of a wall, which
        // has the number of a corner. Other ends of borders have -1.
        GetLengthThroughBorder(step, mTarget, out Turn turn);
        switch (turn)
        {
            case Turn.AtRightEnd:
                lastTurn = step.Right;
                return step.RightCorner >= 0;
            case Turn.AtLeftEnd:
                lastTurn = step.Left;
                return step.LeftCorner >= 0;
            default:
                lastTurn = step.LastTurn.MapPosition;
                return true;
        }
    }

    /// <summary>Continues the search from a border to the other borders of the polygon behind it.</summary>
    private void Expand(int index, in Step step)
    {
        NavPolygon polygon = step.Link.Neighbour;
        // The directions from the last turn to the two ends of the border. An end at the last turn itself has no direction,
        // and doesn't limit the view.
        Vector2 lastTurn = step.LastTurn.MapPosition, right = step.Right - lastTurn, left = step.Left - lastTurn;
        bool hasRight = right.Length() > TOLERANCE, hasLeft = left.Length() > TOLERANCE;
        if (hasRight)
            right = Vector2.Normalize(right);
        if (hasLeft)
            left = Vector2.Normalize(left);

        foreach (NavLink link in polygon.Links)
        {
            if (link.Neighbour == step.From)
                continue;
            // The visible part of the next border, between 0 at its right end and 1 at its left end.
            Vector2 a = link.Right - lastTurn, b = link.Left - lastTurn;
            float from = hasRight ? FindSightLimit(NavGeometry.Cross(right, a), NavGeometry.Cross(right, b)) : 0;
            float to = hasLeft ? 1 - FindSightLimit(NavGeometry.Cross(b, left), NavGeometry.Cross(a, left)) : 1;
            // If the visible part almost reaches the end of the border, extend it to the end. Otherwise rounding could
            // hide that end.
            float nearEnd = END_TOLERANCE / Vector2.Distance(a, b);
            if (from < nearEnd)
                from = 0;
            if (to > 1 - nearEnd)
                to = 1;

            if (to > from)
                AddStep(index, polygon, link, from, to, step.LastTurn);
            // The path can only get to the hidden parts if it turns at the end of the wall that hides them.
            if (from > 0)
            {
                TurnPoint? turnAtRight = CreateTurnAt(step, step.Right, step.RightCorner);
                if (turnAtRight is not null)
                    AddStep(index, polygon, link, partStart: 0, partEnd: from, turnAtRight.Value);
            }
            if (to < 1)
            {
                TurnPoint? turnAtLeft = CreateTurnAt(step, step.Left, step.LeftCorner);
                if (turnAtLeft is not null)
                    AddStep(index, polygon, link, partStart: to, partEnd: 1, turnAtLeft.Value);
            }
        }

        // Returns where the line of sight crosses a border, between 0 and 1. The arguments are the distances of the
        // border's ends from that line. A border that lies on the line counts as visible, so that the path may turn at
        // its end.
        static float FindSightLimit(float a, float b)
        {
            if (Math.Max(a, b) <= TOLERANCE)
                return Math.Min(a, b) >= -TOLERANCE ? 0 : 1;
            return a >= 0 ? 0 : a / (a - b);
        }
    }

    /// <summary>
    /// Returns a turn of the path at a corner. Returns null if no wall ends there, or if the search knows a shorter path
    /// to this corner.
    /// </summary>
    private TurnPoint? CreateTurnAt(in Step step, Vector2 position, int corner)
    {
        if (corner < 0)
            return null;
        // Compare the path to this corner with the shortest one so far. An entry from an earlier search doesn't count.
        float length = step.LastTurn.Length + Vector2.Distance(step.LastTurn.MapPosition, position);
        ref (int Search, int TurnId, float Length) best = ref mCorners[corner];
        bool isFirstPath = best.Search != mSearch;
        if (isFirstPath || length < best.Length - LENGTH_TOLERANCE)
        {
            // This path is shorter. With the new ID, Find skips the steps that belong to the longer path.
            mLastTurnId++;
            best = (mSearch, mLastTurnId, length);
        }
        else if (length > best.Length + LENGTH_TOLERANCE)
        {
            return null;
        }
        // An equally long path gets the ID that the corner already had.
        return new(position, corner, best.TurnId, best.Length);
    }

    /// <summary>Adds a step across a part of a border, unless the search has seen this part from the same turn.</summary>
    /// <param name="partStart">The right end of the part, between 0 and 1 along the border.</param>
    /// <param name="partEnd">The left end of the part.</param>
    private void AddStep(
        int previousStep, NavPolygon polygon, NavLink link, float partStart, float partEnd, in TurnPoint lastTurn)
    {
        // Compare the ends of the part only roughly, because they have rounding errors.
        bool isNew = mSeenParts.Add((link, lastTurn.Id, (int)(partStart * 1000), (int)(partEnd * 1000)));
        if (!isNew)
            return;
        // Only the ends of the whole border can be corners.
        Vector2 along = link.Left - link.Right;
        Vector2 right = partStart == 0 ? link.Right : link.Right + along * partStart;
        int rightCorner = partStart == 0 ? link.RightCorner : -1;
        Vector2 left = partEnd == 1 ? link.Left : link.Right + along * partEnd;
        int leftCorner = partEnd == 1 ? link.LeftCorner : -1;
        var step = new Step(previousStep, polygon, link, lastTurn, right, rightCorner, left, leftCorner);
        mSteps.Add(step);
        mOpen.Enqueue(mSteps.Count - 1, lastTurn.Length + GetMinLength(step));
    }

    /// <summary>
    /// Follows the steps back from the target, finds the point at which the path crosses each border, and writes these
    /// points in order.
    /// </summary>
    /// <param name="index">The index of the last step.</param>
    /// <param name="lastTurn">The last point at which the path turns; the start of the path if it never turns.</param>
    private void WritePath(int index, Vector2 lastTurn, NavWalker from, NavWalker to, NavPath path)
    {
        CollectCrossings(index, lastTurn, to.MapPosition);

        // Near the end of a wall, the steps may pass through the same polygon more than once. The path should leave the
        // polygon only once, so find the last crossing at which it enters each polygon.
        from.Polygon.LastCrossing = mCrossings.Count;
        for (int i = mCrossings.Count - 1; i >= 0; i--)
            mCrossings[i].Link.Neighbour.LastCrossing = i;

        path.Start(from);
        int current = FindExitAndMarkTurns(mCrossings.Count, from.Polygon);
        while (current >= 0)
        {
            // Find the next crossing first, because this can mark the current one as a turn.
            int next = FindExitAndMarkTurns(current, mCrossings[current].Link.Neighbour);
            path.AddCrossing(mCrossings[current].Link, mCrossings[current].Point, mCrossings[current].IsTurn);
            current = next;
        }
        path.Finish(to);
    }

    /// <summary>
    /// Fills <see cref="mCrossings"/> with the points at which the path crosses borders. The last one comes first.
    /// </summary>
    private void CollectCrossings(int lastStep, Vector2 lastTurn, Vector2 target)
    {
        mCrossings.Clear();
        // The path consists of straight parts. Follow it backwards, from the end of its last part.
        Vector2 partStart = lastTurn, partEnd = target;
        int index = lastStep;
        while (index >= 0)
        {
            Step step = mSteps[index];
            // If the path had another last turn before this border, the current part starts here, and an earlier part ends.
            bool isTurn = partStart != step.LastTurn.MapPosition;
            if (isTurn)
                partEnd = partStart;
            Vector2 crossing = isTurn ? partStart : GetCrossing(step, partEnd);
            mCrossings.Add((step.Link, crossing, isTurn));
            partStart = step.LastTurn.MapPosition;
            index = step.PreviousStep;
        }
    }

    /// <summary>
    /// Returns the index of the crossing at which the path leaves a polygon for the last time; -1 if the path ends in
    /// this polygon. The crossings in between are left out. If the path turns at one of them, and it enters or leaves
    /// the polygon at the same point, the turn is marked there instead.
    /// </summary>
    /// <param name="entry">The index of the crossing at which the path enters the polygon. The list of crossings begins
    /// at the end of the path, so later crossings have smaller indices.</param>
    private int FindExitAndMarkTurns(int entry, NavPolygon polygon)
    {
        // The last crossing of the path has the index 0. At LastCrossing, the path enters the polygon for the last time, so
        // it leaves the polygon at the index below. This is -1 if the path ends in the polygon.
        int exit = polygon.LastCrossing - 1;
        // The crossings in between are left out. If the path turns at one of them, mark the turn at the entry or the exit
        // that lies at the same point.
        for (int i = entry - 1; i > exit; i--)
        {
            if (!mCrossings[i].IsTurn)
                continue;
            MarkTurnAt(entry, mCrossings[i].Point);
            MarkTurnAt(exit, mCrossings[i].Point);
        }
        return exit;

        void MarkTurnAt(int crossing, Vector2 point)
        {
            // The end of the path (-1) and its start (Count) are no crossings.
            if (crossing < 0 || crossing == mCrossings.Count)
                return;
            if (NavGeometry.AreSame(mCrossings[crossing].Point, point))
                mCrossings[crossing] = mCrossings[crossing] with { IsTurn = true };
        }
    }

    /// <summary>Returns the point at which the straight line from the last turn to a point crosses the border.</summary>
    private static Vector2 GetCrossing(in Step step, Vector2 point)
    {
        // Find where the line from the last turn to the point crosses the border between its right and its left end.
        Vector2 along = step.Left - step.Right, direction = point - step.LastTurn.MapPosition;
        float crossProduct = NavGeometry.Cross(direction, along);
        // If the line runs along the border, use the end of the border that is nearer to the point.
        if (Math.Abs(crossProduct) < 1e-9f)
            return GetNearer(step.Right, step.Left, point);
        float part = NavGeometry.Cross(direction, step.LastTurn.MapPosition - step.Right) / crossProduct;
        return step.Right + along * Math.Clamp(part, 0, 1);
    }

    private static Vector2 GetNearer(Vector2 a, Vector2 b, Vector2 point) =>
        Vector2.DistanceSquared(a, point) < Vector2.DistanceSquared(b, point) ? a : b;

    /// <summary>The end of a border at which a path turns; None for a straight path.</summary>
    private enum Turn { None, AtRightEnd, AtLeftEnd }

    /// <summary>The start of a path, or the last point at which it turned. The search continues from here.</summary>
    /// <param name="Corner">The number of the wall's end at which the path turned; -1 for the start.</param>
    /// <param name="Length">The length of the path up to this point.</param>
    private readonly record struct TurnPoint(Vector2 MapPosition, int Corner, int Id, float Length);

    /// <param name="PreviousStep">The index of the previous step; -1 for the first one.</param>
    /// <param name="From">The polygon from which the path crosses the border.</param>
    private readonly record struct Step(
        int PreviousStep, NavPolygon From, NavLink Link, TurnPoint LastTurn,
        Vector2 Right, int RightCorner, Vector2 Left, int LeftCorner);
}

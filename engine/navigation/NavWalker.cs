namespace Engine;

/// <summary>A place on the surface that moves from polygon to polygon.</summary>
internal struct NavWalker(NavPolygon polygon, Vector2 place)
{
    private const float HAIR = 1e-4f;
    private const int MOST_SLIDES = 8;
    /// <summary>More than any straight line crosses.</summary>
    private const int MOST_CROSSINGS = 10_000;

    public NavPolygon Polygon { get; private set; } = polygon;
    public Vector2 Place { get; private set; } = place;
    public readonly Vector3 Position => Polygon.PointAt(Place);

    /// <summary>Goes straight to a point; false when a wall, whose direction is told, ends the way.</summary>
    public bool Walk(Vector2 target, out Vector2 wall)
    {
        wall = default;
        NavPolygon? last = null;
        for (int i = 0; i < MOST_CROSSINGS; i++)
        {
            if (!FindExit(target, last, out int edge, out Vector2 exit, out NavLink? link))
            {
                Place = target;
                return true;
            }
            Place = exit;
            if (link is null)
            {
                wall = Vector2.Normalize(NavMap.End(Polygon.Map, edge) - Polygon.Map[edge]);
                return false;
            }
            last = Polygon;
            Polygon = link.To;
        }
        return false;
    }

    /// <summary>Goes towards a point as far as walls let it, along them where it meets them at an angle.</summary>
    public void Slide(Vector2 target)
    {
        for (int i = 0; i < MOST_SLIDES; i++)
        {
            if (Walk(target, out Vector2 wall))
                return;
            float left = Vector2.Dot(target - Place, wall);
            if (Math.Abs(left) < HAIR)
                return;
            target = Place + wall * left;
        }
    }

    /// <summary>
    /// Where the way leaves the polygon. Through a corner it may leave by either edge; one that leads on is taken.
    /// </summary>
    private readonly bool FindExit(Vector2 target, NavPolygon? last, out int edge, out Vector2 exit, out NavLink? link)
    {
        edge = -1;
        exit = default;
        link = null;
        Vector2 way = target - Place;
        float length = way.Length(), nearest = float.PositiveInfinity;
        for (int i = 0; i < Polygon.Map.Length; i++)
        {
            float end = NavMap.Beyond(Polygon.Map, i, target);
            if (end <= HAIR)
                continue;
            float start = Math.Min(0, NavMap.Beyond(Polygon.Map, i, Place));
            float distance = length * start / (start - end);
            bool isSame = Math.Abs(distance - nearest) < HAIR;
            if (distance > nearest && !(isSame && link is null))
                continue;
            Vector2 point = Place + way * (distance / length);
            NavLink? found = FindLink(i, point, last);
            if (isSame && found is null)
                continue;
            (edge, exit, link) = (i, point, found);
            nearest = distance;
        }
        return edge >= 0;
    }

    private readonly NavLink? FindLink(int edge, Vector2 point, NavPolygon? last)
    {
        NavLink? nearest = null;
        float best = NavMap.TOUCH;
        foreach (NavLink link in Polygon.Links)
        {
            if (link.Edge != edge || link.To == last)
                continue;
            float distance = Vector2.Distance(NavMap.NearestOnLine(link.Right, link.Left, point), point);
            if (distance > best)
                continue;
            best = distance;
            nearest = link;
        }
        return nearest;
    }
}

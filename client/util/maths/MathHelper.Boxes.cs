using System.Numerics;
using Engine;

namespace Kestrun;

/// <content>
/// Methods for boxes in front of an object. A box reaches as far as "width" to the left and to the right of the object,
/// and as far as "distance" in front of it. The bottom of the box is "juLi" below the object, and the top is "height"
/// above the bottom.
/// </content>
public static partial class MathHelper
{
    /// <summary>
    /// The maximum distance from a flat box at which a point still counts as inside. A box is flat if its width, height
    /// or depth is 0.
    /// </summary>
    private const float PLANE_TOLERANCE = 0.001f;

    public const int BOX_EDGE_COUNT = 12;
    private const int BOX_CORNER_COUNT = 8;

    // The bits of a corner's index.
    private const int RIGHT = 1;
    private const int UP = 2;
    private const int FORWARD = 4;

    /// <summary>
    /// Calculates the corners of a box. The index of a corner says where it is. For example, UP | FORWARD is the upper
    /// left corner at the front.
    /// </summary>
    private static void GetCorners(Transform transform, float width, float distance, float height, float juLi,
        Span<Vector3> corners)
    {
        // "juLi" is the distance from the object down to the bottom of the box. "width" is the distance to each side.
        Vector3 bottom = transform.Position - transform.Up * juLi;
        for (int i = 0; i < corners.Length; i++)
        {
            corners[i] = bottom + transform.Right * ((i & RIGHT) == 0 ? -width : width);
            if ((i & UP) != 0)
                corners[i] += transform.Up * height;
            if ((i & FORWARD) != 0)
                corners[i] += transform.Forward * distance;
        }
    }

    /// <summary>True if a position is inside the box in front of an object.</summary>
    public static bool Cubecollision(Transform transform, Vector3 targetPos, float width, float distance, float height,
        float JuLi)
    {
        // "distance" is how far the box reaches in front of the object, and "JuLi" how far below the object it begins.
        Span<Vector3> corners = stackalloc Vector3[BOX_CORNER_COUNT];
        GetCorners(transform, width, distance, height, JuLi, corners);
        return Cubedetection(
            targetPos,
            UpLeftforward: corners[UP | FORWARD],
            UpRightforward: corners[UP | FORWARD | RIGHT],
            UpLeftback: corners[UP],
            UpRightback: corners[UP | RIGHT],
            DownLeftforward: corners[FORWARD],
            DownRightforward: corners[FORWARD | RIGHT],
            DownLeftback: corners[0],
            DownRightback: corners[RIGHT]);
    }

    /// <inheritdoc cref="Cubecollision"/>
    [Given]
    public static bool IsCollision(Transform transform, Vector3 targetPos, float width, float distance, float height,
        float JuLi) => Cubecollision(transform, targetPos, width, distance, height, JuLi);

    /// <summary>
    /// True if a point is inside the box with these eight corners, however the box is rotated. Only four of the corners
    /// are used: the upper left one at the back, and its three neighbours.
    /// </summary>
    public static bool Cubedetection(Vector3 Point, Vector3 UpLeftforward, Vector3 UpRightforward, Vector3 UpLeftback,
        Vector3 UpRightback, Vector3 DownLeftforward, Vector3 DownRightforward, Vector3 DownLeftback,
        Vector3 DownRightback)
    {
        // Three edges that meet in one corner describe the whole box, so the other four corners aren't needed.
        Vector3 offset = Point - UpLeftback;
        Vector3 forward = UpLeftforward - UpLeftback;
        Vector3 right = UpRightback - UpLeftback;
        Vector3 down = DownLeftback - UpLeftback;

        bool isInside = IsWithinEdge(offset, forward) && IsWithinEdge(offset, right) && IsWithinEdge(offset, down);
        if (isInside)
        {
            // If the box is flat, one of its edges has no length. The point must then lie in the plane of the box.
            Vector3 offsetFromPlane = offset - Project(offset, forward) - Project(offset, right) - Project(offset, down);
            isInside = offsetFromPlane.Length() < PLANE_TOLERANCE;
        }
        // The messages say whether the other object is inside the box.
        Log.Info(isInside ? "对方在立方体内" : "对方不在立方体内");
        return isInside;
    }

    /// <summary>
    /// True if a point lies between the two ends of an edge, measured along the edge. The offset leads from the start
    /// of the edge to the point.
    /// </summary>
    private static bool IsWithinEdge(Vector3 offset, Vector3 edge)
    {
        float along = Vector3.Dot(offset, edge);
        return along >= 0 && along <= edge.LengthSquared();
    }

    /// <summary>Returns the part of an offset that is parallel to an edge. It is zero if the edge has no length.</summary>
    private static Vector3 Project(Vector3 offset, Vector3 edge)
    {
        float lengthSquared = edge.LengthSquared();
        return lengthSquared > 0 ? edge * (Vector3.Dot(offset, edge) / lengthSquared) : Vector3.Zero;
    }

    /// <summary>Draws the edges of the box in front of an object.</summary>
    [Given]
    public static void Cubedrawingline(Transform transform, float width, float distance, float hight, float JuLi)
    {
        Span<Vector3> corners = stackalloc Vector3[BOX_CORNER_COUNT];
        GetCorners(transform, width, distance, hight, JuLi, corners);
        Span<Vector3> edges = stackalloc Vector3[BOX_EDGE_COUNT * 2];
        GetEdges(corners, edges);
        Graphics.DrawLines(edges, Engine.Color.White);
    }

    /// <summary>Calculates the two ends of each edge of a box.</summary>
    /// <param name="corners">
    /// The eight corners. Each bit of a corner's index stands for one direction of the box.
    /// </param>
    public static void GetEdges(ReadOnlySpan<Vector3> corners, Span<Vector3> edges)
    {
        int count = 0;
        for (int i = 0; i < BOX_CORNER_COUNT; i++)
        {
            // Connect the corner to the neighbours whose index has one bit more, so that each edge is added once.
            for (int bit = 1; bit < BOX_CORNER_COUNT; bit <<= 1)
            {
                if ((i & bit) != 0)
                    continue;
                edges[count++] = corners[i];
                edges[count++] = corners[i | bit];
            }
        }
    }
}

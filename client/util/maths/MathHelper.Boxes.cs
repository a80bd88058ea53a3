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

    /// <summary>
    /// Calculates the corners of a box. The index of a corner consists of three bits: 1 for right, 2 for up, 4 for
    /// forward.
    /// </summary>
    private static void GetCorners(Transform transform, float width, float distance, float height, float juLi,
        Span<Vector3> corners)
    {
        Vector3 bottom = transform.Position - transform.Up * juLi;
        for (int i = 0; i < corners.Length; i++)
        {
            corners[i] = bottom + transform.Right * ((i & 1) == 0 ? -width : width);
            if ((i & 2) != 0)
                corners[i] += transform.Up * height;
            if ((i & 4) != 0)
                corners[i] += transform.Forward * distance;
        }
    }

    /// <summary>True if a position is inside the box in front of an object.</summary>
    public static bool Cubecollision(Transform transform, Vector3 targetPos, float width, float distance, float height,
        float JuLi)
    {
        Span<Vector3> c = stackalloc Vector3[8];
        GetCorners(transform, width, distance, height, JuLi, c);
        return Cubedetection(targetPos, c[6], c[7], c[2], c[3], c[4], c[5], c[0], c[1]);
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
        Vector3 offset = Point - UpLeftback;
        Vector3 beside = offset;
        bool inside = IsWithinEdge(offset, UpLeftforward - UpLeftback, ref beside) &&
            IsWithinEdge(offset, UpRightback - UpLeftback, ref beside) &&
            IsWithinEdge(offset, DownLeftback - UpLeftback, ref beside) && beside.Length() < PLANE_TOLERANCE;
        Log.Info(inside ? "对方在立方体内" : "对方不在立方体内");
        return inside;
    }

    /// <summary>
    /// True if a point lies between the two ends of an edge, measured along the edge. The offset leads from the start
    /// of the edge to the point.
    /// </summary>
    /// <param name="beside">
    /// The part of the offset that isn't parallel to any edge so far. This method subtracts the part that is parallel
    /// to this edge. Nothing is left after all three edges of a box, unless the box is flat.
    /// </param>
    private static bool IsWithinEdge(Vector3 offset, Vector3 edge, ref Vector3 beside)
    {
        float along = Vector3.Dot(offset, edge);
        float length = edge.LengthSquared();
        if (length > 0)
            beside -= edge * (along / length);
        return along >= 0 && along <= length;
    }

    /// <summary>Draws the edges of the box in front of an object.</summary>
    [Given]
    public static void Cubedrawingline(Transform transform, float width, float distance, float hight, float JuLi)
    {
        Span<Vector3> corners = stackalloc Vector3[8];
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
        for (int i = 0; i < 8; i++)
        {
            // Connect the corner to the neighbours whose index has one bit more, so that each edge is added once.
            for (int bit = 1; bit < 8; bit <<= 1)
            {
                if ((i & bit) != 0)
                    continue;
                edges[count++] = corners[i];
                edges[count++] = corners[i | bit];
            }
        }
    }
}

using System.Numerics;
using Engine;

namespace Kestrun;

/// <content>
/// Boxes before an object: as wide as twice the width, reaching forward by the distance, from JuLi below the object up
/// by the height.
/// </content>
public static partial class MathHelper
{
    /// <summary>How far from the plane of a box without width, height or depth a point may lie.</summary>
    private const float FLAT = 0.001f;

    public const int BOX_EDGES = 12;

    /// <summary>Corners by three bits: 1 right, 2 up, 4 forward.</summary>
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

    /// <summary>Whether a position lies in the box before an object.</summary>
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
    /// Whether a point lies in the box of eight corners, however it is turned. Four of them say all: the upper left one
    /// at the back and its three neighbours.
    /// </summary>
    public static bool Cubedetection(Vector3 Point, Vector3 UpLeftforward, Vector3 UpRightforward, Vector3 UpLeftback,
        Vector3 UpRightback, Vector3 DownLeftforward, Vector3 DownRightforward, Vector3 DownLeftback,
        Vector3 DownRightback)
    {
        Vector3 offset = Point - UpLeftback;
        Vector3 beside = offset;
        bool inside = IsAlong(offset, UpLeftforward - UpLeftback, ref beside) &&
            IsAlong(offset, UpRightback - UpLeftback, ref beside) &&
            IsAlong(offset, DownLeftback - UpLeftback, ref beside) && beside.Length() < FLAT;
        Log.Plain(inside ? "对方在立方体内" : "对方不在立方体内");
        return inside;
    }

    /// <param name="beside">Loses what lies along the edge. A box with all three edges leaves nothing of it.</param>
    private static bool IsAlong(Vector3 offset, Vector3 edge, ref Vector3 beside)
    {
        float along = Vector3.Dot(offset, edge);
        float length = edge.LengthSquared();
        if (length > 0)
            beside -= edge * (along / length);
        return along >= 0 && along <= length;
    }

    /// <summary>Draws the edges of the box before an object.</summary>
    [Given]
    public static void Cubedrawingline(Transform transform, float width, float distance, float hight, float JuLi)
    {
        Span<Vector3> corners = stackalloc Vector3[8];
        GetCorners(transform, width, distance, hight, JuLi, corners);
        Span<Vector3> edges = stackalloc Vector3[BOX_EDGES * 2];
        GetEdges(corners, edges);
        Graphics.DrawLines(edges, Engine.Color.White);
    }

    /// <summary>The two ends of each edge.</summary>
    /// <param name="corners">Eight; each bit of their numbers stands for one of the box's directions.</param>
    public static void GetEdges(ReadOnlySpan<Vector3> corners, Span<Vector3> edges)
    {
        int count = 0;
        for (int i = 0; i < 8; i++)
        {
            // To each neighbour that differs from this corner in one bit, once.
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

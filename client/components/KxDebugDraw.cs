using System.Numerics;
using Engine;

namespace Kestrun.Com;

/// <summary>Stores lines for an entity and draws them on request.</summary>
public sealed class KxDebugDraw() : KxComponent(COM_DEBUG_DRAW), IDebugDraw
{
    private const int CORNERS = 8;
    private const float PATH_SECONDS = 1;

    private readonly List<Vector3> mLocalPathLineVerts = [];
    private Vector3[] mServerPathLineVerts = [];
    private Vector3[] mBoxVerts = [];

    public void SetServerDrawLineData(Vector3[]? verts) => mServerPathLineVerts = verts ?? [];
    public void SetDrawBoxData(Vector3[]? verts) => mBoxVerts = verts ?? [];
    public void AddLocalDrawLineVert(Vector3 vert) => mLocalPathLineVerts.Add(vert);
    public void CleanLocalDrawLine() => mLocalPathLineVerts.Clear();

    public void DrawBound(Bounds box)
    {
        mBoxVerts = new Vector3[CORNERS];
        for (int i = 0; i < CORNERS; i++)
        {
            // SetDrawBoxData describes this order of the corners.
            float x = (i & 1) == 0 ? -1 : 1;
            float z = (i & 2) == 0 ? -1 : 1;
            float y = (i & 4) == 0 ? -1 : 1;
            mBoxVerts[i] = box.Center + box.Extents * new Vector3(x, y, z);
        }
    }

    /// <summary>Draws the entity's path on the server in green, and its path on this client in red.</summary>
    [Given]
    public void DrawPathLine()
    {
        DrawPath(mServerPathLineVerts, KxColor.green);
        DrawPath([.. mLocalPathLineVerts], KxColor.red);
    }

    [Given]
    public void DrawBox()
    {
        if (mBoxVerts.Length < CORNERS)
            return;
        // Each edge has two ends.
        Span<Vector3> edges = stackalloc Vector3[MathHelper.BOX_EDGE_COUNT * 2];
        MathHelper.GetEdges(mBoxVerts, edges);
        DebugLines.Instance.Draw(edges, KxColor.white, seconds: 0, isOverAll: false);
    }

    protected override void UnInit() => CleanLocalDrawLine();

    private static void DrawPath(Vector3[] points, Color color)
    {
        if (points.Length < 2)
            return;
        // The list has two points for each line: its start and its end.
        List<Vector3> lines = [];
        for (int i = 1; i < points.Length; i++)
        {
            lines.Add(points[i - 1]);
            lines.Add(points[i]);
        }
        DebugLines.Instance.Draw([.. lines], color, PATH_SECONDS, isOverAll: true);
    }
}

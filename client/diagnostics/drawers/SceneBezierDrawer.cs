using System.Numerics;
using Kestrun;

/// <summary>Draws a sequence of cubic Bézier curves in the world.</summary>
public sealed class SceneBezierDrawer : LineDrawer
{
    private const int POINTS_PER_NODE = 3;

    /// <summary>The number of straight lines into which the whole sequence is divided.</summary>
    public int segments = 1000;
    /// <summary>
    /// Three points for each node of the sequence: the control point before it, the node itself, and the control point
    /// after it.
    /// </summary>
    public List<Vector3> points = [];

    public override void AddLines(List<Vector3> ends)
    {
        if (points.Count < 2 * POINTS_PER_NODE)
            return;
        for (int i = 0; i < segments; i++)
        {
            ends.Add(GetPoint((float)i / segments));
            ends.Add(GetPoint((float)(i + 1) / segments));
        }
    }

    /// <param name="progress">0 at the first node, 1 at the last one. Each curve takes an equal part of this range.</param>
    public Vector3 GetPoint(float progress)
    {
        int curveCount = points.Count / POINTS_PER_NODE - 1;
        int curve = Math.Clamp((int)(progress * curveCount), 0, curveCount - 1);
        float progressInCurve = progress * curveCount - curve;
        // The list has three points for each node: a control point, the node itself, and another control point. A curve
        // needs its first node, the two control points between the nodes, and its second node.
        int node = curve * POINTS_PER_NODE + 1;
        return MathHelper.GetBezierPoint(
            points[node], points[node + 1], points[node + 2], points[node + 3], progressInCurve);
    }
}

using System.Numerics;
using Kestrun;

/// <summary>A chain of cubic Bezier curves in the world.</summary>
public sealed class SceneBezierDrawer : LineDrawer
{
    /// <summary>Of how many straight pieces the whole chain consists.</summary>
    public int segments = 1000;
    /// <summary>Three for each node: the handle before it, the node itself, the handle after it.</summary>
    public List<Vector3> points = [];

    public override void Trace(List<Vector3> ends)
    {
        if (points.Count < 6)
            return;
        for (int i = 0; i < segments; i++)
        {
            ends.Add(GetPoint((float)i / segments));
            ends.Add(GetPoint((float)(i + 1) / segments));
        }
    }

    /// <param name="progress">0 at the first node, 1 at the last; every curve takes the same share.</param>
    public Vector3 GetPoint(float progress)
    {
        int curves = points.Count / 3 - 1;
        int curve = Math.Clamp((int)(progress * curves), 0, curves - 1);
        int node = curve * 3 + 1;
        return MathHelper.GetBezierPoint(
            points[node], points[node + 1], points[node + 2], points[node + 3], progress * curves - curve);
    }
}

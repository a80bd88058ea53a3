using System.Numerics;
using Kestrun;

/// <summary>A line through points of the world.</summary>
public sealed class PolyLineDrawer : LineDrawer
{
    public List<Vector3> mPoints = [];

    /// <summary>Shows this very list from now on, with all that becomes of it.</summary>
    [Given] public void SetPoints(List<Vector3> points) => mPoints = points;

    public override void Trace(List<Vector3> ends) => Connect(mPoints, ends);
}

using System.Numerics;
using Kestrun;

/// <summary>Draws a line through several points of the world.</summary>
public sealed class PolyLineDrawer : LineDrawer
{
    public List<Vector3> mPoints = [];

    /// <summary>Sets the list of points. The list isn't copied, so later changes to it are visible too.</summary>
    [Given] public void SetPoints(List<Vector3> points) => mPoints = points;

    public override void AddLines(List<Vector3> ends) => AddPolyline(mPoints, ends);
}

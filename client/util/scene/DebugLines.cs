using System.Numerics;
using Engine;

namespace Kestrun;

/// <summary>Shows lines in the world for some time, for developers.</summary>
public sealed class DebugLines : KxSingleton<DebugLines>
{
    private readonly List<(Vector3[] Points, Color Color, double End, bool IsOverAll)> mLines = [];

    /// <param name="points">The two ends of each line.</param>
    /// <param name="seconds">How long the lines are shown, or 0 for one frame.</param>
    /// <param name="isOverAll">True to show the lines even where objects are in front of them.</param>
    public void Draw(ReadOnlySpan<Vector3> points, Color color, float seconds, bool isOverAll) =>
        mLines.Add((points.ToArray(), color, Time.ExactNow + seconds, isOverAll));

    public override void Loop() => mLines.RemoveAll(static line => line.End < Time.ExactNow);

    protected override void OnAfterScene(Camera camera)
    {
        foreach ((Vector3[] points, Color color, _, bool isOverAll) in mLines)
            Graphics.DrawLines(points, color, isOverAll);
    }
}

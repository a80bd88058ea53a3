using System.Numerics;
using Engine;

namespace Kestrun;

/// <summary>Lines in the world that stay for a while, for those who build the game.</summary>
public sealed class DebugLines : KxSingleton<DebugLines>
{
    private readonly List<(Vector3[] Points, Color Color, double End, bool IsOverAll)> mLines = [];

    /// <param name="points">Both ends of each line.</param>
    /// <param name="seconds">0 for one frame.</param>
    /// <param name="isOverAll">Also where something stands before them.</param>
    public void Draw(ReadOnlySpan<Vector3> points, Color color, float seconds, bool isOverAll) =>
        mLines.Add((points.ToArray(), color, Time.ExactNow + seconds, isOverAll));

    public override void Loop() => mLines.RemoveAll(static line => line.End < Time.ExactNow);

    protected override void OnAfterScene(Camera camera)
    {
        foreach ((Vector3[] points, Color color, _, bool isOverAll) in mLines)
            Graphics.DrawLines(points, color, isOverAll);
    }
}

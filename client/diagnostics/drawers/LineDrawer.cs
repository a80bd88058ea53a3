using System.Numerics;
using System.Runtime.InteropServices;
using Engine;
using Kestrun;

/// <summary>
/// The base of what draws lines of one colour into the world, for those who build the game. Each camera that draws the
/// object's layer shows them.
/// </summary>
public abstract class LineDrawer : Behaviour
{
    public Color color = KxColor.white;
    /// <summary>Made at the start, unless there is one; without it nothing is drawn.</summary>
    public Material? lineMat;

    private readonly List<Vector3> mEnds = [];

    /// <summary>Adds both ends of each line, in the world.</summary>
    public abstract void Trace(List<Vector3> ends);

    protected override void OnStart() => lineMat = LineMaterial.Make(lineMat, color);

    protected override void OnAfterScene(Camera camera)
    {
        if (lineMat == null)
            return;
        mEnds.Clear();
        Trace(mEnds);
        lineMat.Tint(color);
        Graphics.DrawLines(CollectionsMarshal.AsSpan(mEnds), lineMat, color);
    }

    protected static void Connect(List<Vector3> points, List<Vector3> ends)
    {
        for (int i = 1; i < points.Count; i++)
        {
            ends.Add(points[i - 1]);
            ends.Add(points[i]);
        }
    }
}

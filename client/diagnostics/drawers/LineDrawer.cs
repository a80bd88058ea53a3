using System.Numerics;
using System.Runtime.InteropServices;
using Engine;
using Kestrun;

/// <summary>
/// The base class of components that draw lines of one colour in the world, for debugging. The lines are visible to each
/// camera that draws the object's layer.
/// </summary>
public abstract class LineDrawer : Behaviour
{
    public Color color = KxColor.white;
    /// <summary>The material of the lines. If it is null, a default one is created at the start.</summary>
    public Material? lineMat;

    private readonly List<Vector3> mEnds = [];

    /// <summary>Adds the start and end position of each line, in the coordinates of the world.</summary>
    public abstract void AddLines(List<Vector3> ends);

    protected override void OnStart() => lineMat = LineMaterial.Create(lineMat, color);

    protected override void OnAfterScene(Camera camera)
    {
        if (lineMat == null)
            return;
        mEnds.Clear();
        AddLines(mEnds);
        lineMat.SetTint(color);
        Graphics.DrawLines(CollectionsMarshal.AsSpan(mEnds), lineMat, color);
    }

    protected static void AddPolyline(List<Vector3> points, List<Vector3> ends)
    {
        for (int i = 1; i < points.Count; i++)
        {
            ends.Add(points[i - 1]);
            ends.Add(points[i]);
        }
    }
}

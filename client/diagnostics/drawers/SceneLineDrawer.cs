using System.Numerics;

/// <summary>Draws several lines, each through several points of the world.</summary>
public sealed class SceneLineDrawer : LineDrawer
{
    public List<List<Vector3>?> lines = [];

    public override void AddLines(List<Vector3> ends)
    {
        foreach (List<Vector3>? line in lines)
            if (line is not null)
                AddPolyline(line, ends);
    }
}

using System.Numerics;

/// <summary>Several lines, each through points of the world.</summary>
public sealed class SceneLineDrawer : LineDrawer
{
    public List<List<Vector3>?> lines = [];

    public override void Trace(List<Vector3> ends)
    {
        foreach (List<Vector3>? line in lines)
            if (line is not null)
                Connect(line, ends);
    }
}

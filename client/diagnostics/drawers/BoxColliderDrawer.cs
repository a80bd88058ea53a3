using System.Numerics;
using Engine;

/// <summary>The edges of the box in which the object can be hit.</summary>
public sealed class BoxColliderDrawer : LineDrawer
{
    /// <summary>Corners by their numbers: the lower four run around, and so do the upper four above them.</summary>
    private static readonly (int From, int To)[] mEdges =
        [(0, 1), (0, 3), (0, 4), (5, 1), (5, 4), (5, 6), (2, 1), (2, 3), (2, 6), (7, 3), (7, 4), (7, 6)];

    private BoxCollider? mCollider;

    public override void Trace(List<Vector3> ends)
    {
        if (mCollider == null)
            return;
        foreach ((int from, int to) in mEdges)
        {
            ends.Add(Corner(mCollider, from));
            ends.Add(Corner(mCollider, to));
        }
    }

    protected override void OnStart()
    {
        base.OnStart();
        mCollider = GetComponent<BoxCollider>();
    }

    private static Vector3 Corner(BoxCollider box, int number)
    {
        var side = new Vector3(number % 4 is 1 or 2 ? 1 : -1, number < 4 ? -1 : 1, number % 4 < 2 ? -1 : 1);
        return box.Transform.TransformPoint(box.Center + box.Size / 2 * side);
    }
}

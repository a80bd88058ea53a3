using System.Numerics;
using Engine;

/// <summary>Draws the edges of the object's box collider.</summary>
public sealed class BoxColliderDrawer : LineDrawer
{
    /// <summary>
    /// The edges as pairs of corner numbers. 0 to 3 are the lower corners in their order around the box, 4 to 7 are the
    /// upper corners above them.
    /// </summary>
    private static readonly (int From, int To)[] mEdges =
        [(0, 1), (0, 3), (0, 4), (5, 1), (5, 4), (5, 6), (2, 1), (2, 3), (2, 6), (7, 3), (7, 4), (7, 6)];

    private BoxCollider? mCollider;

    public override void AddLines(List<Vector3> ends)
    {
        if (mCollider == null)
            return;
        foreach ((int from, int to) in mEdges)
        {
            ends.Add(GetCorner(mCollider, from));
            ends.Add(GetCorner(mCollider, to));
        }
    }

    protected override void OnStart()
    {
        base.OnStart();
        mCollider = GetComponent<BoxCollider>();
    }

    private static Vector3 GetCorner(BoxCollider box, int number)
    {
        // Each component is -1 or 1, for the two sides of the box along this axis.
        int numberInRing = number % 4;
        float x = numberInRing is 1 or 2 ? 1 : -1;
        float y = number < 4 ? -1 : 1;
        float z = numberInRing < 2 ? -1 : 1;
        return box.Transform.TransformPoint(box.Center + box.Size / 2 * new Vector3(x, y, z));
    }
}

namespace Engine;

/// <summary>A box that removes the ground under it from the navigation mesh while it is enabled.</summary>
public sealed class NavObstacle : Behaviour
{
    /// <summary>
    /// The free height under a box, in metres, from which on entities can walk there and the ground stays.
    /// </summary>
    private const float CLEARANCE = 2;

    private static readonly List<NavObstacle> mAll = [];
    private static readonly List<NavCut> mCuts = [];
    private static NavMesh? mMesh;

    private NavCut? mCut;
    /// <summary>The version of the transform, and the box, for which the cut was calculated.</summary>
    private (int TransformVersion, Vector3 Center, Vector3 Size) mCutState;

    public Vector3 Center { get; set; }
    public Vector3 Size { get; set; } = Vector3.One;

    protected internal override void OnEnabled()
    {
        // A disabled obstacle stays in the list until the next update. So it may still be there if it is enabled again
        // soon.
        if (!mAll.Contains(this))
            mAll.Add(this);
    }

    /// <summary>
    /// Removes the ground under all obstacles from the mesh. Obstacles that have moved or were disabled since the last
    /// query give their old ground back.
    /// </summary>
    internal static void UpdateAll(NavMesh? mesh)
    {
        if (mMesh != mesh)
            ChangeMesh(mesh);
        if (mMesh is null)
            return;
        for (int i = mAll.Count - 1; i >= 0; i--)
        {
            NavObstacle obstacle = mAll[i];
            if (obstacle.IsAwake)
                obstacle.UpdateCut(mMesh);
            else
            {
                mAll.RemoveAt(i);
                obstacle.ReplaceCut(mMesh, cut: null);
            }
        }
    }

    /// <summary>
    /// Applies the obstacles to another mesh from now on. The former mesh gets its ground back, because its scene may
    /// be loaded again.
    /// </summary>
    private static void ChangeMesh(NavMesh? mesh)
    {
        if (mMesh is not null)
            foreach (NavObstacle obstacle in mAll)
                obstacle.ReplaceCut(mMesh, cut: null);
        mMesh = mesh;
    }

    internal static void Reset()
    {
        ChangeMesh(mesh: null);
        mAll.Clear();
    }

    private void UpdateCut(NavMesh mesh)
    {
        (int TransformVersion, Vector3 Center, Vector3 Size) state = (Transform.Version, Center, Size);
        if (mCut is not null && state == mCutState)
            return;
        mCutState = state;
        ReplaceCut(mesh, CreateCut(mesh));
    }

    private void ReplaceCut(NavMesh mesh, NavCut? cut)
    {
        NavCut? old = mCut;
        mCut = cut;
        if (old is not null)
            mCuts.Remove(old);
        if (cut is not null)
            mCuts.Add(cut);

        // If the old and the new box touch, a single update is enough.
        if (old is not null && cut is not null && old.Box.Intersects(cut.Box))
        {
            mesh.Surface.UpdateCuts(old.Box.Union(cut.Box), mCuts);
            return;
        }
        if (old is not null)
            mesh.Surface.UpdateCuts(old.Box, mCuts);
        if (cut is not null)
            mesh.Surface.UpdateCuts(cut.Box, mCuts);
    }

    /// <summary>
    /// Returns the area that this obstacle removes from the mesh: its outline on the map, and a box that contains all
    /// ground to remove.
    /// </summary>
    private NavCut CreateCut(NavMesh mesh)
    {
        Matrix4x4 matrix = Transform.LocalToWorld;
        var corners = new Vector2[8];
        for (int i = 0; i < corners.Length; i++)
        {
            // Each bit of the index selects one of the two sides along an axis.
            var side = new Vector3((i & 1) - 0.5f, (i >> 1 & 1) - 0.5f, (i >> 2) - 0.5f);
            corners[i] = NavGeometry.ToMap(Vector3.Transform(Center + Size * side, matrix));
        }
        // Entities are as wide as twice the radius, so their centers must keep this distance to the obstacle.
        Vector2[] outline = NavCutter.GetExpandedHull(corners, mesh.Radius);

        // The box contains the outline, whose corners are up to 9 % farther away than the radius.
        Bounds box = new Bounds(Center, Vector3.Abs(Size) / 2).Transform(matrix);
        // Entities can't walk under an obstacle that is too low. So extend the box downwards by the clearance: make it
        // higher by half of it in both directions, and then move it down by the other half.
        Vector3 margin = new(mesh.Radius * 1.1f, CLEARANCE / 2, mesh.Radius * 1.1f);
        return new(outline, new(box.Center - Vector3.UnitY * margin.Y, box.Extents + margin));
    }
}

namespace Engine;

/// <summary>A box that takes the ground under it out of the navigation mesh while it is enabled.</summary>
public sealed class NavObstacle : Behaviour
{
    /// <summary>Ground under a box that hangs higher than this stays.</summary>
    private const float HEAD_ROOM = 2;

    private static readonly List<NavObstacle> mAll = [];
    private static readonly List<NavCut> mCuts = [];
    private static NavMesh? mMesh;

    private NavCut? mCut;
    private (int, Vector3, Vector3) mState;

    public Vector3 Center { get; set; }
    public Vector3 Size { get; set; } = Vector3.One;

    protected internal override void OnEnabled()
    {
        // One that was only off for a moment is still listed.
        if (!mAll.Contains(this))
            mAll.Add(this);
    }

    /// <summary>Brings the mesh up to date with all obstacles, which may have moved since the last query.</summary>
    internal static void CutAll(NavMesh? mesh)
    {
        if (mMesh != mesh)
            ChangeMesh(mesh);
        if (mMesh is null)
            return;
        for (int i = mAll.Count - 1; i >= 0; i--)
        {
            NavObstacle obstacle = mAll[i];
            if (obstacle.IsAwake)
                obstacle.Renew(mMesh);
            else
            {
                mAll.RemoveAt(i);
                obstacle.Replace(mMesh, null);
            }
        }
    }

    /// <summary>Gives the former mesh its ground back: its scene may be loaded again.</summary>
    private static void ChangeMesh(NavMesh? mesh)
    {
        if (mMesh is not null)
            foreach (NavObstacle obstacle in mAll)
                obstacle.Replace(mMesh, null);
        mMesh = mesh;
    }

    internal static void Reset()
    {
        ChangeMesh(null);
        mAll.Clear();
    }

    private void Renew(NavMesh mesh)
    {
        (int, Vector3, Vector3) state = (Transform.Version, Center, Size);
        if (mCut is not null && state == mState)
            return;
        mState = state;
        Replace(mesh, CutFor(mesh));
    }

    private void Replace(NavMesh mesh, NavCut? cut)
    {
        NavCut? before = mCut;
        mCut = cut;
        if (before is not null)
            mCuts.Remove(before);
        if (cut is not null)
            mCuts.Add(cut);
        if (before is not null && cut is not null && before.Box.Intersects(cut.Box))
        {
            mesh.Surface.Cut(before.Box.Union(cut.Box), mCuts);
            return;
        }
        if (before is not null)
            mesh.Surface.Cut(before.Box, mCuts);
        if (cut is not null)
            mesh.Surface.Cut(cut.Box, mCuts);
    }

    private NavCut CutFor(NavMesh mesh)
    {
        Matrix4x4 matrix = Transform.LocalToWorld;
        Bounds box = new Bounds(Center, Vector3.Abs(Size) / 2).Transform(matrix);
        var corners = new Vector2[8];
        for (int i = 0; i < corners.Length; i++)
        {
            var side = new Vector3((i & 1) - 0.5f, (i >> 1 & 1) - 0.5f, (i >> 2) - 0.5f);
            corners[i] = NavMap.Flat(Vector3.Transform(Center + Size * side, matrix));
        }
        Vector3 room = new(mesh.Radius * 1.1f, HEAD_ROOM / 2, mesh.Radius * 1.1f);
        return new(NavCutter.Grow(corners, mesh.Radius), new(box.Center - Vector3.UnitY * room.Y, box.Extents + room));
    }
}

using System.Numerics;

namespace Kestrun.Com;

/// <summary>
/// Moves and shows texts and pictures with the entity that they belong to. Whoever made them also ends them.
/// </summary>
public sealed class KxHud() : KxComponent(COM_HUD), IHud
{
    private readonly List<int> mHuds = [];
    private Vector3 mPosition;
    private bool mIsShown;

    /// <summary>
    /// It hangs there from its first frame on, and not where it was used last. While there is no body to be seen, neither is it.
    /// </summary>
    public void AddRelation(int hudInstanceId)
    {
        mHuds.Add(hudInstanceId);
        scene!.hudMgr?.TryMoveHudMesh(hudInstanceId, mPosition);
        scene.hudMgr?.SetHudMeshActive(hudInstanceId, mIsShown);
    }

    public void ClearRelations() => mHuds.Clear();

    public void UpdatePos(Vector3 position)
    {
        mPosition = position;
        if (scene!.hudMgr is not { } meshes)
            return;
        for (int i = mHuds.Count - 1; i >= 0; i--)
            if (!meshes.TryMoveHudMesh(mHuds[i], position))
                mHuds.RemoveAt(i);
    }

    public void SetVisible(bool isShow)
    {
        mIsShown = isShow;
        foreach (int id in mHuds)
            scene!.hudMgr?.SetHudMeshActive(id, isShow);
    }

    protected override void UnInit()
    {
        ClearRelations();
        mIsShown = false;
    }
}

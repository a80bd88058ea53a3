using System.Numerics;

namespace Kestrun.Com;

/// <summary>
/// Moves texts and images together with an entity, and shows or hides them with it. The scripts that have created them
/// also remove them.
/// </summary>
public sealed class KxHud() : KxComponent(COM_HUD), IHud
{
    private readonly List<int> mHuds = [];
    private Vector3 mPosition;
    private bool mIsShown;

    /// <summary>
    /// Adds a text or image. It is moved to the entity at once, because otherwise it would be visible at its old
    /// position for one frame. If the entity is hidden, the text or image is hidden too.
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
        IHudMeshes? meshes = scene!.hudMgr;
        if (meshes is null)
            return;
        // Texts and images that don't exist any more are removed from the list.
        for (int i = mHuds.Count - 1; i >= 0; i--)
        {
            bool exists = meshes.TryMoveHudMesh(mHuds[i], position);
            if (!exists)
                mHuds.RemoveAt(i);
        }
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

/*
 * Waits in Update until the hero's data exists, then in a later update removes each other listed
 * entity in a single pass, after which CanQuit returns true.
 */
using Kestrun.Data;

namespace Kestrun.Test;

/// <summary>Removes all entities except the hero.</summary>
public sealed class TestRemoveEnitty : BaseCase
{
    private HeroData? mHeroData;
    private bool mIsDone;

    public override void Enter(string[] param) { }
    public override void Exit() { }
    public override bool CanQuit() => mIsDone;

    public override void Update()
    {
        if (mHeroData is null)
        {
            mHeroData = SceneHelper.GetHeroData();
            return;
        }
        // The hero's own ID is compared below, so the list may contain it.
        foreach (long id in SceneEntities.GetAllIds(mHeroData))
        {
            if (id != mHeroData.id)
                GlobalContext.sceneManager.RemoveEntity(id);
        }
        mIsDone = true;
    }
}

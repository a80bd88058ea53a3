using Engine;
using Kestrun.Data;

namespace Kestrun.Test;

/// <summary>Shows each model of the table "model" on one monster, so that each is loaded once.</summary>
public sealed class TestEntityResCase : BaseCase
{
    /// <summary>The number of frames for which each model is shown.</summary>
    private const int WAIT_FRAME = 3;

    private ModelPreview? mModelPreview;
    private HeroData? mHeroData;
    private int waitCount;
    /// <summary>True while a model is shown, before the next one replaces it.</summary>
    private bool mIsWaiting;

    public override void Enter(string[] param)
    {
        mModelPreview = new ModelPreview();
        Log.Info($"It's Have {mModelPreview.RemainingCount} models ");
    }

    public override void Exit() => mModelPreview?.RemoveMonster();
    public override bool CanQuit() => mModelPreview!.RemainingCount == 0;

    public override void Update()
    {
        if (mHeroData is null)
        {
            mHeroData = SceneHelper.GetHeroData();
            return;
        }
        if (!mIsWaiting)
        {
            mIsWaiting = mModelPreview!.ShowNext(mHeroData.coreData.position);
            return;
        }
        waitCount++;
        if (waitCount > WAIT_FRAME)
        {
            waitCount = 0;
            mIsWaiting = false;
        }
    }
}

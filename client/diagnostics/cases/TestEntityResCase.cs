using Engine;
using Kestrun.Data;

namespace Kestrun.Test;

/// <summary>Shows each model of the table "model" on one monster, so that each is loaded once.</summary>
public sealed class TestEntityResCase : BaseCase
{
    private const int WAIT_FRAME = 3;

    private ModelPreview? mModelPreview;
    private HeroData? mHeroData;
    private int waitCount;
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
            mHeroData = SceneHelper.GetHeroData();
        else if (!mIsWaiting)
            mIsWaiting = mModelPreview!.ShowNext(mHeroData.coreData.position);
        else if (++waitCount > WAIT_FRAME)
        {
            waitCount = 0;
            mIsWaiting = false;
        }
    }
}

using Engine;
using Kestrun.Data;

namespace Kestrun.Test;

/// <summary>Lets one beast wear every model of the table "model", so that each is loaded once.</summary>
public sealed class TestEntityResCase : BaseCase
{
    private const int WAIT_FRAME = 3;

    private ModelParade? mParade;
    private HeroData? mHeroData;
    private int waitCount;
    private bool mIsWaiting;

    public override void Enter(string[] param)
    {
        mParade = new ModelParade();
        Log.Plain($"It's Have {mParade.Left} models ");
    }

    public override void Exit() => mParade?.End();
    public override bool CanQuit() => mParade!.Left == 0;

    public override void Update()
    {
        if (mHeroData is null)
            mHeroData = SceneHelper.GetHeroData();
        else if (!mIsWaiting)
            mIsWaiting = mParade!.ShowNext(mHeroData.coreData.position);
        else if (++waitCount > WAIT_FRAME)
        {
            waitCount = 0;
            mIsWaiting = false;
        }
    }
}

using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Test;

/// <summary>
/// Waves of beasts around the hero. Its values: how many, their row in the table "monster", for how many seconds, and what
/// they do: 1 for what they always do, 2 to wander, 0 to stand.
/// </summary>
public sealed class TestAddEntityCase : WaveCase
{
    /// <summary>So many frames they have to come to themselves.</summary>
    private const int AI_FRAMES = 30;

    private int MONSTER_ID = 1004101;
    private bool isRunAI, isMove;
    /// <summary>This wave was told to stand.</summary>
    private bool isRemoveAI;
    private EntityMode mLastMode = EntityMode.NONE;

    public override void Enter(string[] param)
    {
        MONSTER_ID = ToInt(param, 1);
        int mode = ToInt(param, 3);
        isRunAI = mode == 1;
        isMove = mode == 2;
        base.Enter(param);
    }

    public override void Exit()
    {
        base.Exit();
        if (mHeroData is not null)
            mHeroData.coreData.mode = mLastMode;
    }

    /// <summary>The server knows nothing of these beasts, so his blows at them are the client's matter.</summary>
    protected override void Prepare(HeroData hero)
    {
        mLastMode = hero.coreData.mode;
        hero.coreData.mode = EntityMode.SINGLE;
    }

    protected override void StepCreateEntity()
    {
        isRemoveAI = false;
        if (ConfigHelper.GetConfig<MonsterConfig>(ResourceDefine.MonsterCfg, MONSTER_ID) is not { } row)
            return;
        for (int i = 0; i < ENTITY_COUNT; i++)
        {
            entityList.Add(SceneHelper.CreateEntity(
                EntityType.Monster, row.configId, Near(mHeroData.coreData.position, 10), "", false, ""));
        }
    }

    protected override void StepWaitSeconds()
    {
        if (waitCount > AI_FRAMES && !isRemoveAI && !isRunAI)
        {
            foreach (long id in entityList)
                GlobalContext.eventDispatcher.Execute(KxEventType.OnStopAI, id);
            isRemoveAI = true;
        }
        base.StepWaitSeconds();
    }

    protected override void Act()
    {
        if (!isMove)
            return;
        long id = ChooseOne();
        if (Scene.GetEntityData(id) is { stateData.state: not State.RUN })
            Scene.GetObjectById<ISceneEntity>(id)?.MoveToPoint(Near(mHeroData.coreData.position, 10), false, false);
    }
}

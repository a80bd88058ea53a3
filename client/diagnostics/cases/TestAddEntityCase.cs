using System.Numerics;
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Test;

/// <summary>
/// Creates groups of monsters around the hero, one group after the other. Parameters: the number of monsters, their row
/// in the table "monster", the seconds for which a group stays, and their behaviour (1: normal, 2: walk around, 0: stand
/// still).
/// </summary>
public sealed class TestAddEntityCase : WaveCase
{
    /// <summary>The number of frames that the monsters need to start their behaviour, before it can be stopped.</summary>
    private const int AI_FRAMES = 30;
    /// <summary>The maximum distance between the hero and a monster along each axis, in metres.</summary>
    private const int DISTANCE = 10;

    /// <summary>Values of the parameter for the monsters' behaviour.</summary>
    private const int NORMAL = 1, WALK_AROUND = 2;

    private int MONSTER_ID = 1004101;
    private bool isRunAI, isMove;
    /// <summary>True if the behaviour of this group has been stopped.</summary>
    private bool isRemoveAI;
    private EntityMode mLastMode = EntityMode.NONE;

    public override void Enter(string[] param)
    {
        MONSTER_ID = ParseInt(param, 1);
        int behaviour = ParseInt(param, 3);
        isRunAI = behaviour == NORMAL;
        isMove = behaviour == WALK_AROUND;
        base.Enter(param);
    }

    public override void Exit()
    {
        base.Exit();
        if (mHeroData is not null)
            mHeroData.coreData.mode = mLastMode;
    }

    /// <summary>
    /// Makes the client calculate the hero's attacks, because the server doesn't know these monsters.
    /// </summary>
    protected override void PrepareHero(HeroData hero)
    {
        mLastMode = hero.coreData.mode;
        hero.coreData.mode = EntityMode.SINGLE;
    }

    protected override void StepCreateEntity()
    {
        // StepWaitSeconds stops the behaviour of each new group.
        isRemoveAI = false;
        if (ConfigHelper.GetConfig<MonsterConfig>(ResourceDefine.MonsterCfg, MONSTER_ID) is not { } row)
            return;
        for (int i = 0; i < ENTITY_COUNT; i++)
        {
            Vector3 position = GetRandomPosition(mHeroData.coreData.position, DISTANCE);
            entityList.Add(SceneHelper.CreateEntity(
                EntityType.Monster, row.configId, position, name: "", bRobot: false, aiName: ""));
        }
    }

    protected override void StepWaitSeconds()
    {
        // Unless the monsters are to behave normally, stop their behaviour after some frames.
        if (waitCount > AI_FRAMES && !isRemoveAI && !isRunAI)
        {
            foreach (long id in entityList)
                GlobalContext.eventDispatcher.Execute(KxEventType.OnStopAI, id);
            isRemoveAI = true;
        }
        base.StepWaitSeconds();
    }

    protected override void UpdateRandomEntities()
    {
        if (!isMove)
            return;
        long id = GetRandomEntity();
        if (Scene.GetEntityData(id) is { stateData.state: not State.RUN })
            MoveEntity(id, GetRandomPosition(mHeroData.coreData.position, DISTANCE));
    }
}

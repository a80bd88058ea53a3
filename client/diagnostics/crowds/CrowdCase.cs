using System.Numerics;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Test;

/// <summary>
/// The base of cases that put a crowd around the hero, whom the client simulates. They begin once there is a hero, and take
/// the crowd away when they end.
/// </summary>
public abstract class CrowdCase : BaseCase
{
    private enum State { Init, Create, Wait, Destory }

    /// <summary>The crowd, in the order in which it was made.</summary>
    protected readonly List<long> entityList = [];
    /// <summary>Those of them who stand in the scene by now.</summary>
    protected readonly List<long> mAddList = [];
    /// <summary>Nothing happens before so many stand there.</summary>
    protected int mCount;
    protected int ENTITY_COUNT = 100;
    protected int waitCount;
    protected HeroData mHeroData = null!;

    private State mCurState;
    private Listeners<MgrEvent>? mSceneEvents;

    protected static SceneManager Scene => GlobalContext.sceneManager;

    public override void Enter(string[] param)
    {
        mSceneEvents = Scene.NewListeners();
        mSceneEvents.Listen(MgrEvent.OnRoleCreate, OnRoleCreate);
        mSceneEvents.Listen(MgrEvent.OnRoleRemove, OnRoleRemove);
    }

    public override void Exit()
    {
        StepRemoveEntity();
        mSceneEvents?.End();
    }

    public override void Update()
    {
        if (mHeroData is null)
        {
            if (Scene.GetHeroData() is { } hero)
                Prepare(mHeroData = hero);
            return;
        }
        switch (mCurState)
        {
            case State.Init:
                mCurState = State.Create;
                break;
            case State.Create:
                StepCreateEntity();
                mCurState = State.Wait;
                break;
            case State.Wait when mAddList.Count >= mCount:
                StepWaitSeconds();
                break;
            case State.Destory:
                StepRemoveEntity();
                break;
        }
    }

    public override bool CanQuit() => false;

    /// <summary>They go, and another crowd comes.</summary>
    protected void Renew()
    {
        mCurState = State.Destory;
        waitCount = 0;
    }

    /// <summary>What the case needs of the hero, who keeps it.</summary>
    protected abstract void Prepare(HeroData hero);

    protected abstract void StepCreateEntity();

    /// <summary>In each frame while the crowd is there.</summary>
    protected abstract void StepWaitSeconds();

    /// <summary>He may strike at everybody of another gang, and they at him.</summary>
    protected static void JoinGang(FightData fighter, int gang)
    {
        fighter.coreProp.SetProp(PropDefine.gangId, gang);
        fighter.coreProp.SetProp(PropDefine.pkMode, (int)PkMode.Kill);
    }

    protected static void Strengthen(FightData fighter, long life)
    {
        fighter.coreProp.SetProp(PropDefine.hpMax, life);
        fighter.coreProp.SetProp(PropDefine.hp, life);
    }

    protected long ChooseOne() => entityList[RandomHelper.RandomInt(entityList.Count)];

    /// <summary>A place on the ground around another one, by whole metres.</summary>
    protected static Vector3 Near(Vector3 place, int distance) => place + new Vector3(
        RandomHelper.RandomInt(distance, -distance), 0, RandomHelper.RandomInt(distance, -distance));

    private void StepRemoveEntity()
    {
        foreach (long id in entityList)
            Scene.RemoveEntity(id);
        entityList.Clear();
        mAddList.Clear();
        mCurState = State.Create;
        waitCount = mCount = 0;
    }

    private void OnRoleCreate(long id)
    {
        if (entityList.Contains(id))
            mAddList.Add(id);
    }

    private void OnRoleRemove(long id)
    {
        if (mAddList.Remove(id))
            mCount--;
    }
}

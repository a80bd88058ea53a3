using System.Numerics;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Test;

/// <summary>
/// The base class of cases that create a crowd of simulated entities around the hero. They start when the hero exists,
/// and remove the crowd at the end.
/// </summary>
public abstract class CrowdCase : BaseCase
{
    private enum State { Init, Create, Wait, Destory }

    protected const int HERO_GANG = 1;

    /// <summary>The IDs of all entities in the crowd, in the order of their creation.</summary>
    protected readonly List<long> entityList = [];
    /// <summary>
    /// The IDs of those entities in the crowd that already exist in the scene. For the others, only the data exist so
    /// far.
    /// </summary>
    protected readonly List<long> mAddList = [];
    /// <summary>The number of entities that must exist in the scene before the crowd starts to act.</summary>
    protected int mCount;
    protected int ENTITY_COUNT = 100;
    protected int waitCount;
    protected HeroData mHeroData = null!;

    private State mCurState;
    private Listeners<MgrEvent>? mSceneEvents;

    protected static SceneManager Scene => GlobalContext.sceneManager;

    public override void Enter(string[] param)
    {
        mSceneEvents = Scene.CreateListeners();
        mSceneEvents.Listen(MgrEvent.OnRoleCreate, OnRoleCreate);
        mSceneEvents.Listen(MgrEvent.OnRoleRemove, OnRoleRemove);
    }

    public override void Exit()
    {
        StepRemoveEntity();
        mSceneEvents?.RemoveAll();
    }

    public override void Update()
    {
        if (mHeroData is null)
        {
            if (Scene.GetHeroData() is { } hero)
            {
                mHeroData = hero;
                PrepareHero(hero);
            }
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
            // The case begins as soon as the scene has created the whole crowd.
            case State.Wait when mAddList.Count >= mCount:
                StepWaitSeconds();
                break;
            case State.Destory:
                StepRemoveEntity();
                break;
        }
    }

    public override bool CanQuit() => false;

    /// <summary>Removes the crowd and creates a new one.</summary>
    protected void ReplaceCrowd()
    {
        mCurState = State.Destory;
        waitCount = 0;
    }

    /// <summary>
    /// Prepares the hero for the case. The changes remain after the case has ended, unless <see cref="Exit"/> restores
    /// them.
    /// </summary>
    protected abstract void PrepareHero(HeroData hero);

    protected abstract void StepCreateEntity();

    /// <summary>Called in each frame when the whole crowd exists.</summary>
    protected abstract void StepWaitSeconds();

    /// <summary>Puts an entity into a gang. Members of different gangs can fight each other.</summary>
    protected static void JoinGang(FightData fighter, int gang)
    {
        fighter.coreProp.SetProp(PropDefine.gangId, gang);
        fighter.coreProp.SetProp(PropDefine.pkMode, (int)PkMode.Kill);
    }

    /// <summary>Returns a random gang: that of the hero, or another one.</summary>
    protected static int GetRandomGang() => RandomHelper.RandomInt(max: 3, min: HERO_GANG);

    protected static void SetHealth(FightData fighter, long health)
    {
        fighter.coreProp.SetProp(PropDefine.hpMax, health);
        fighter.coreProp.SetProp(PropDefine.hp, health);
    }

    protected long GetRandomEntity() => entityList[RandomHelper.RandomInt(entityList.Count)];

    /// <summary>Returns a random position around another one at the same height. The offsets are whole metres.</summary>
    protected static Vector3 GetRandomPosition(Vector3 center, int distance) => center + new Vector3(
        RandomHelper.RandomInt(max: distance, min: -distance), 0, RandomHelper.RandomInt(max: distance, min: -distance));

    /// <summary>Lets an entity walk to a position, if it already exists in the scene.</summary>
    protected static void MoveEntity(long id, Vector3 target) =>
        Scene.GetObjectById<ISceneEntity>(id)?.MoveToPoint(target, isForce: false, isIngroneObstruct: false);

    private void StepRemoveEntity()
    {
        foreach (long id in entityList)
            Scene.RemoveEntity(id);
        entityList.Clear();
        mAddList.Clear();
        mCurState = State.Create;
        waitCount = 0;
        mCount = 0;
    }

    private void OnRoleCreate(long id)
    {
        if (entityList.Contains(id))
            mAddList.Add(id);
    }

    private void OnRoleRemove(long id)
    {
        // The rest of the crowd continues without this entity.
        bool wasInCrowd = mAddList.Remove(id);
        if (wasInCrowd)
            mCount--;
    }
}

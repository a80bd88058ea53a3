using Engine;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Entity;

/// <summary>
/// Knows everybody who stands in the scene, and steps them. Data comes first: whoever has some is made in one of the next
/// frames, and ends some frames after he was sent away, so that a crowd that comes or goes doesn't hold up the game.
/// </summary>
public sealed partial class EntityMgr : BaseMgr, IEntityRegistry
{
    private readonly SceneManager mScene;
    /// <summary>In the order in which they came, in which they are stepped.</summary>
    private readonly OrderedDictionary<long, BaseEntity> mObjects = [];
    /// <summary>Figures for windows, who have no place in the scene.</summary>
    private readonly OrderedDictionary<long, BaseEntity> mObjsNotInScene = [];

    public EntityMgr(SceneManager scene) : base(scene, nameof(EntityMgr))
    {
        mScene = scene;
        mJustRegs = new(AddJustObj, GiveUpComing);
        mJustUnregs = new(DelUnregObj, GiveUpGoing);
    }

    public bool IsExist(long id) => mObjects.ContainsKey(id);
    [Given] public BaseEntity? GetObjNotInScene(long id) => mObjsNotInScene.GetValueOrDefault(id);

    public T? GetObjectById<T>(long id) where T : class =>
        (mObjects.GetValueOrDefault(id) ?? mObjsNotInScene.GetValueOrDefault(id)) as T;

    [Given]
    public void PrintIds(string prefix)
    {
        if (mObjects.Count > 0)
            LogHelper.Info(prefix + string.Concat(mObjects.Keys.Select(id => $"{id} ")));
    }

    public override void OnInit()
    {
        sceneEvents.Listen(MgrEvent.OnRegEntity, OnRegEntity);
        sceneEvents.Listen(MgrEvent.OnUnregEntity, OnUnregEntity);
        sceneEvents.Listen(MgrEvent.OnRoleDeathFadeCompleted, OnRoleDeathFadeCompleted);
    }

    /// <summary>Somebody who fails doesn't stop the others.</summary>
    public override void OnLoop()
    {
        try
        {
            TakeTurns();
        }
        catch (Exception e)
        {
            LogHelper.Error($"EntityMgr OnLoop() error = {e} mJustRegs = {mJustRegs.Count} mJustUnregs = {mJustUnregs.Count}");
        }
        Step(mObjects);
        Step(mObjsNotInScene);
    }

    /// <summary>The next scene begins empty, but figures for windows stay.</summary>
    public override void OnBefore() => Clear(false);

    public override void OnUninit()
    {
        Clear(true);
        EntityUtil.ClearAll();
    }

    public void Clear(bool includeObjsNotInScene)
    {
        for (int i = 0; i < mObjects.Count; i++)
        {
            (long id, BaseEntity entity) = mObjects.GetAt(i);
            End(entity);
            TriggerRemoveEvent(id);
        }
        mObjects.Clear();
        if (includeObjsNotInScene)
            ClearObjsNotInScene();
        // Those who went may have sent others away.
        mJustRegs.Clear();
        mJustUnregs.Clear();
        ClearEntityCache();
    }

    private void ClearObjsNotInScene()
    {
        foreach ((long id, BaseEntity entity) in mObjsNotInScene)
        {
            mScene.UnregEntityData(id);
            End(entity);
        }
        mObjsNotInScene.Clear();
    }

    /// <summary>By index: a script that hears of something may bring a figure into a window, who doesn't wait.</summary>
    private static void Step(OrderedDictionary<long, BaseEntity> entities)
    {
        for (int i = 0; i < entities.Count; i++)
        {
            BaseEntity entity = entities.GetAt(i).Value;
            try
            {
                entity.Loop();
            }
            catch (Exception e)
            {
                LogHelper.Error($"EntityMgr OnLoop() error = {e} entity = {entity.id}");
            }
        }
    }

    /// <summary>Whatever happens, nothing is seen of it any more.</summary>
    private static void End(BaseEntity entity)
    {
        try
        {
            entity.Uninit();
        }
        catch (Exception e)
        {
            LogHelper.Exception(e);
            EngineObject.Destroy(entity.transform.OrNull()?.SceneObject);
        }
    }
}

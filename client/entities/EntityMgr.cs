using Engine;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Entity;

/// <summary>
/// Keeps all entities of the scene and updates them in each frame. An entity is created some frames after its data, and
/// removed some frames after the request. This way, the game doesn't slow down when many entities appear or disappear
/// at once.
/// </summary>
public sealed partial class EntityMgr : BaseMgr, IEntityRegistry
{
    private readonly SceneManager mScene;
    /// <summary>
    /// The entities of the scene in the order of their creation, which is also the order of their updates.
    /// </summary>
    private readonly OrderedDictionary<long, BaseEntity> mObjects = [];
    /// <summary>The models that are shown in windows of the interface. They aren't part of the scene.</summary>
    private readonly OrderedDictionary<long, BaseEntity> mObjsNotInScene = [];

    public EntityMgr(SceneManager scene) : base(scene, nameof(EntityMgr))
    {
        mScene = scene;
        mJustRegs = new(AddJustObj, AbandonCreation);
        mJustUnregs = new(DelUnregObj, ForceRemoval);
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

    /// <summary>Updates all entities. An error in one of them doesn't stop the others.</summary>
    public override void OnLoop()
    {
        try
        {
            ProcessQueues();
        }
        catch (Exception e)
        {
            LogHelper.Error($"EntityMgr OnLoop() error = {e} mJustRegs = {mJustRegs.Count} mJustUnregs = {mJustUnregs.Count}");
        }
        UpdateEntities(mObjects);
        UpdateEntities(mObjsNotInScene);
    }

    /// <summary>Removes all entities except the models for windows. Called before the next scene loads.</summary>
    public override void OnBefore() => Clear(includeObjsNotInScene: false);

    public override void OnUninit()
    {
        Clear(includeObjsNotInScene: true);
        EntityUtil.ClearAll();
    }

    public void Clear(bool includeObjsNotInScene)
    {
        for (int i = 0; i < mObjects.Count; i++)
        {
            (long id, BaseEntity entity) = mObjects.GetAt(i);
            EndEntity(entity);
            TriggerRemoveEvent(id);
        }
        mObjects.Clear();
        if (includeObjsNotInScene)
            ClearObjsNotInScene();
        // Clear the queues last, because an entity that ends can request the removal of other entities.
        mJustRegs.Clear();
        mJustUnregs.Clear();
        ClearEntityCache();
    }

    private void ClearObjsNotInScene()
    {
        foreach ((long id, BaseEntity entity) in mObjsNotInScene)
        {
            mScene.UnregEntityData(id);
            EndEntity(entity);
        }
        mObjsNotInScene.Clear();
    }

    /// <summary>
    /// Updates the entities. The loop uses an index because a script can add a model for a window during an update.
    /// </summary>
    private static void UpdateEntities(OrderedDictionary<long, BaseEntity> entities)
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

    /// <summary>
    /// Ends an entity. If this fails, at least its object is destroyed, so that it isn't visible any more.
    /// </summary>
    private static void EndEntity(BaseEntity entity)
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

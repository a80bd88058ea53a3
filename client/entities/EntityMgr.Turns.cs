using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Entity;

/// <content>Adds and removes entities: in each frame, at most one is added and one is removed.</content>
public sealed partial class EntityMgr
{
    /// <summary>The entities that wait for their creation.</summary>
    private readonly RetryQueue mJustRegs;
    /// <summary>The entities that wait for their removal.</summary>
    private readonly RetryQueue mJustUnregs;
    /// <summary>
    /// The ID of the entity that is being created, or 0. Its removal can be requested before its creation has finished.
    /// </summary>
    private long mCreatingId;

    /// <param name="atOnce">True for a model in a window of the interface. It is created at once.</param>
    private void OnRegEntity(long id, bool atOnce)
    {
        if (atOnce)
            AddObjNotInScene(id);
        // An entity can have the ID of another one that is about to be removed, but not of one that stays.
        else if (IsExist(id) && !mJustUnregs.Contains(id))
            RejectDuplicate(id);
        else
        {
            mJustRegs.Add(id);
            PreloadModels(id);
        }
    }

    /// <summary>Starts to load the model and the mount while the entity waits for its creation.</summary>
    private void PreloadModels(long id)
    {
        if (mScene.GetEntityData(id) is not { } data)
            return;
        PreloadModel(data.outlook.curModel);
        if (data.coreProp.GetIntProp(PropDefine.rideId, withVariation: true) != 0)
            PreloadModel(data.outlook.rideModelId);

        static void PreloadModel(int modelId)
        {
            string? path = ConfigHelper.GetConfig<ModelConfig>(ResourceDefine.ModelCfg, modelId)?.modelPath;
            if (!string.IsNullOrEmpty(path))
                ResourceHelper.Prefetch(path);
        }
    }

    private void OnUnregEntity(long id)
    {
        bool wasInWindow = RemoveObjNotInScene(id);
        if (!wasInWindow)
            RequestRemoval(id);
        GlobalContext.eventDispatcher.Execute(KxEventType.OnEntityObjRemove, id, "");
    }

    /// <summary>
    /// Removes an entity. If it exists, it is hidden now and removed in one of the next frames. If it is still waiting
    /// for its creation, it is never created.
    /// </summary>
    private void RequestRemoval(long id)
    {
        bool exists = IsExist(id) || id == mCreatingId;
        if (exists && !mJustUnregs.Contains(id))
        {
            mJustUnregs.Add(id);
            if (mScene.GetEntityData(id) is { } data)
                data.isLeaving = true;
            mObjects.GetValueOrDefault(id)?.UpdateVisible(visible: false);
            return;
        }
        // An entity with this ID may be waiting for its creation, also if another one with the same ID is being removed. The
        // ID can be in the queue twice. The entry that remains still needs the data.
        bool wasWaiting = mJustRegs.Remove(id);
        if (wasWaiting && !mJustRegs.Contains(id))
            mScene.RemoveDataOfUncreatedEntity(id);
    }

    /// <summary>Removes a dead entity that the client simulates. The server removes all others.</summary>
    private void OnRoleDeathFadeCompleted(long id)
    {
        if (mScene.GetEntityData(id)?.GetMode() == EntityMode.SINGLE)
            mScene.RemoveEntity(id);
    }

    private void ProcessQueues()
    {
        int next = GetNextCreationIndex();
        if (next >= 0)
            mJustRegs.ProcessAt(next);
        if (mJustUnregs.Count > 0)
            mJustUnregs.ProcessAt(0);
    }

    /// <summary>
    /// Returns the index of the next entity to create, or -1. An entity must wait if another one with the same ID
    /// hasn't been removed yet.
    /// </summary>
    private int GetNextCreationIndex()
    {
        for (int i = 0; i < mJustRegs.Count; i++)
        {
            long id = mJustRegs[i];
            // The previous entity with this ID must be removed first.
            bool mustWait = IsExist(id) && mJustUnregs.Contains(id);
            if (!mustWait)
                return i;
        }
        return -1;
    }

    private void AddJustObj(long id)
    {
        if (IsExist(id))
        {
            RejectDuplicate(id);
            return;
        }
        if (mScene.GetEntityData(id) is not { } data)
            return;
        mCreatingId = id;
        try
        {
            mObjects.Add(id, CreateAndStart(data));
        }
        finally
        {
            mCreatingId = 0;
        }
        TriggerAddEvent(id);
    }

    /// <summary>Rejects a second entity with the same ID. The first one stays.</summary>
    private void RejectDuplicate(long id)
    {
        LogHelper.Warning($"repeat add id: {id}");
        mScene.RemoveDataOfUncreatedEntity(id);
    }

    private void AbandonCreation(long id, Exception e)
    {
        BaseCoreData? core = mScene.GetEntityData(id)?.coreData;
        LogHelper.Error($"can't create entity {id} of type {core?.etype} with row {core?.configID}: {e.Message}");
        mScene.RemoveDataOfUncreatedEntity(id);
    }

    private void DelUnregObj(long id)
    {
        if (!mObjects.TryGetValue(id, out BaseEntity? entity))
            return;
        entity.Uninit();
        mObjects.Remove(id);
        TriggerRemoveEvent(id);
        CacheEntity(entity);
    }

    /// <summary>
    /// Removes an entity whose normal removal has failed too often. The entity doesn't go to the pool.
    /// </summary>
    private void ForceRemoval(long id, Exception e)
    {
        LogHelper.Error($"can't end entity {id} properly: {e.Message}");
        if (!mObjects.Remove(id, out BaseEntity? entity))
            return;
        EndEntity(entity);
        TriggerRemoveEvent(id);
    }

    /// <summary>Creates the model for a window of the interface. It isn't part of the scene.</summary>
    private void AddObjNotInScene(long id)
    {
        if (mObjsNotInScene.ContainsKey(id))
        {
            LogHelper.Warning($"repeat add id not in scene: {id}");
            return;
        }
        if (mScene.GetEntityData(id) is not { } data)
            return;
        mObjsNotInScene.Add(id, CreateAndStart(data));
        // The scene updates its data, like that of all other entities.
        mScene.RegEntityData(id);
    }

    private bool RemoveObjNotInScene(long id)
    {
        if (!mObjsNotInScene.Remove(id, out BaseEntity? entity))
            return false;
        mScene.UnregEntityData(id);
        entity.Uninit();
        CacheEntity(entity);
        return true;
    }

    /// <summary>
    /// Creates and starts an entity. If this fails, the entity is ended, so that it leaves no handlers behind.
    /// </summary>
    private BaseEntity CreateAndStart(EntityData data)
    {
        BaseEntity entity = CreatEntity(data.coreData.etype) ??
            throw new InvalidOperationException("There is no class for this type of entity.");
        entity.id = data.id;
        try
        {
            entity.InitData(data);
            entity.Init();
            return entity;
        }
        catch
        {
            EndEntity(entity);
            throw;
        }
    }

    private void TriggerAddEvent(long id)
    {
        mScene.RegEntityData(id);
        mScene.SendEvent(MgrEvent.OnDataBind, id);
    }

    private void TriggerRemoveEvent(long id)
    {
        mScene.UnregEntityData(id);
        mScene.SendEvent(MgrEvent.OnDataUnBind, id);
        mScene.SendEvent(MgrEvent.OnRoleRemove, id);
        mScene.SendEvent(MgrEvent.OnRoleClear, id);
    }
}

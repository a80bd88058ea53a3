using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Entity;

/// <content>Who comes and who goes: one of each in a frame.</content>
public sealed partial class EntityMgr
{
    private readonly TurnQueue mJustRegs;
    private readonly TurnQueue mJustUnregs;
    /// <summary>Whoever is being made. He may be sent away before he stands.</summary>
    private long mMaking;

    private void OnRegEntity(long id, bool atOnce)
    {
        if (atOnce)
            AddObjNotInScene(id);
        else if (IsExist(id) && !mJustUnregs.Contains(id))
            Refuse(id);
        else
        {
            mJustRegs.Add(id);
            FetchModel(id);
        }
    }

    /// <summary>Until it is his turn, there is time for it, and for the horse that he rides.</summary>
    private void FetchModel(long id)
    {
        if (mScene.GetEntityData(id) is not { } data)
            return;
        Fetch(data.outlook.curModel);
        if (data.coreProp.GetIntProp(PropDefine.rideId, true) != 0)
            Fetch(data.outlook.rideModelId);

        static void Fetch(int model)
        {
            if (ConfigHelper.GetConfig<ModelConfig>(ResourceDefine.ModelCfg, model)?.modelPath is { Length: > 0 } path)
                ResourceHelper.Fetch(path);
        }
    }

    private void OnUnregEntity(long id)
    {
        if (!RemoveObjNotInScene(id))
            SendAway(id);
        GlobalContext.eventDispatcher.Execute(KxEventType.OnEntityObjRemove, id, "");
    }

    /// <summary>Who stands is hidden, and goes when it is his turn. Who doesn't stand yet never comes.</summary>
    private void SendAway(long id)
    {
        if ((IsExist(id) || id == mMaking) && !mJustUnregs.Contains(id))
        {
            mJustUnregs.Add(id);
            if (mScene.GetEntityData(id) is { } data)
                data.isLeaving = true;
            mObjects.GetValueOrDefault(id)?.UpdateVisible(false);
        }
        else if (mJustRegs.Remove(id) && !mJustRegs.Contains(id))
            mScene.CancelEntityData(id);
    }

    /// <summary>Whom the client simulates, nobody else would remove.</summary>
    private void OnRoleDeathFadeCompleted(long id)
    {
        if (mScene.GetEntityData(id)?.GetMode() == EntityMode.SINGLE)
            mScene.RemoveEntity(id);
    }

    private void TakeTurns()
    {
        if (FindComing() is >= 0 and var next)
            mJustRegs.TakeTurn(next);
        if (mJustUnregs.Count > 0)
            mJustUnregs.TakeTurn(0);
    }

    /// <summary>The first one whose id is free. As long as its last owner has to leave, others come first.</summary>
    private int FindComing()
    {
        for (int i = 0; i < mJustRegs.Count; i++)
            if (!IsExist(mJustRegs[i]) || !mJustUnregs.Contains(mJustRegs[i]))
                return i;
        return -1;
    }

    private void AddJustObj(long id)
    {
        if (IsExist(id))
        {
            Refuse(id);
            return;
        }
        if (mScene.GetEntityData(id) is not { } data)
            return;
        mMaking = id;
        try
        {
            mObjects.Add(id, Begin(data));
        }
        finally
        {
            mMaking = 0;
        }
        TriggerAddEvent(id);
    }

    /// <summary>The first one stays.</summary>
    private void Refuse(long id)
    {
        LogHelper.Warning($"repeat add id: {id}");
        mScene.CancelEntityData(id);
    }

    private void GiveUpComing(long id, Exception e)
    {
        BaseCoreData? core = mScene.GetEntityData(id)?.coreData;
        LogHelper.Error($"entity {id} is given up: type {core?.etype} with row {core?.configID} can't be made, {e.Message}");
        mScene.CancelEntityData(id);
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

    /// <summary>Nobody else gets what is left of it.</summary>
    private void GiveUpGoing(long id, Exception e)
    {
        LogHelper.Error($"entity {id} didn't end as it should: {e.Message}");
        if (!mObjects.Remove(id, out BaseEntity? entity))
            return;
        End(entity);
        TriggerRemoveEvent(id);
    }

    private void AddObjNotInScene(long id)
    {
        if (mObjsNotInScene.ContainsKey(id))
        {
            LogHelper.Warning($"repeat add id not in scene: {id}");
            return;
        }
        if (mScene.GetEntityData(id) is not { } data)
            return;
        mObjsNotInScene.Add(id, Begin(data));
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

    /// <summary>What a half-made one has bound itself to, it lets go.</summary>
    private BaseEntity Begin(EntityData data)
    {
        BaseEntity entity = CreatEntity(data.coreData.etype) ??
            throw new InvalidOperationException("There are no entities of this type.");
        entity.id = data.id;
        try
        {
            entity.InitData(data);
            entity.Init();
            return entity;
        }
        catch
        {
            End(entity);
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

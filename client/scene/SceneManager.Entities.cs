using System.Numerics;
using Engine;
using Kestrun.Data;

namespace Kestrun.Game;

/// <content>Entities and their data.</content>
public sealed partial class SceneManager
{
    private bool mIsPhaseMode;
    private bool mIsStoryMode;

    public HeroData? GetHeroData() => mDataMgr?.heroData;

    /// <returns>-1 without a hero.</returns>
    public long GetHeroID() => GetHeroData()?.id ?? -1;

    public bool IsHero(long id) => mDataMgr is not null && mDataMgr.IsHero(id);
    public EntityData? GetEntityData(long id) => mDataMgr?.GetEntityData(id);
    public int GetEntityCount() => mDataMgr?.GetEntityCount() ?? 0;
    public int GetPendingCount() => mDataMgr?.GetPendingCount() ?? 0;
    public int GetInViewCount() => mDataMgr?.GetInViewCount() ?? 0;
    public int GetInViewPlayerCount() => mDataMgr?.GetInViewPlayerCount() ?? 0;
    public int GetEntityCacheCount() => entities?.GetCacheCount() ?? 0;
    /// <summary>Events that wait. Who plays alone gets none.</summary>
    public int GetAOICacheCount() => mAoiMgr?.GetCacheCount() ?? 0;
    /// <summary>Events that are still to be read: the work ahead.</summary>
    public int GetUnreadCount() => (mAoiMgr?.GetUnreadCount() ?? 0) + GetPushCacheCount();
    public int GetPushCacheCount() => mPushMgr?.GetCacheCount() ?? 0;
    /// <inheritdoc cref="PushMgr.HearKickOut"/>
    public void HearKickOut() => mPushMgr?.HearKickOut();
    public int GetGOCacheCount() => mCacheMgr?.GetCacheCount() ?? 0;

    /// <summary>False: the events that wait outlive the next change of scene, and that one only.</summary>
    public void SetIsNeedClearMsg(bool isNeedClearMsg)
    {
        if (mAoiMgr is not null)
            mAoiMgr.isNeedClearMsg = isNeedClearMsg;
    }

    /// <summary>The entity itself, which comes a little after its data.</summary>
    public T? GetObjectById<T>(long id) where T : class => entities?.GetObjectById<T>(id);
    public bool IsEntityExist(long id) => entities is not null && entities.IsExist(id);

    /// <summary>Somebody of that kind is within so many metres of him.</summary>
    public bool IsNear<T>(EntityData data, float distance) where T : EntityData =>
        mDataMgr is not null && mDataMgr.IsNear<T>(data, distance);

    /// <summary>Who sits on somebody else's mount; the driver has the first seat.</summary>
    public PlayerData? FindGuest(long driver, int seat) => mDataMgr?.FindGuest(driver, seat);

    /// <param name="checkHide">Who hides isn't seen either.</param>
    public bool IsEntityVisible(long id, bool checkHide) => mDataMgr is not null && mDataMgr.IsObjectVisible(id, checkHide);
    public bool IsEntityVisible(EntityData data) => mDataMgr is not null && mDataMgr.IsObjectVisible(data);

    /// <summary>Somebody new: his data is there at once, he himself soon after.</summary>
    /// <returns>His id, or 0 when he can't be.</returns>
    public long CreateEntity(BaseCoreData coreData)
    {
        if (mDataMgr?.CreateEntityData(coreData) is not { } data)
            return 0;
        Announce(data);
        return data.id;
    }

    /// <summary>The same; who comes during a story plays a part in it.</summary>
    public EntityData? CreateEntityAndData(BaseCoreData coreData)
    {
        if (mDataMgr?.CreateEntityData(coreData) is not { } data)
            return null;
        if (mIsStoryMode)
            data.coreProp.SetProp(PropDefine.isStory, 1);
        Announce(data);
        return data;
    }

    public void RemoveEntity(long id) => SendEvent(MgrEvent.OnUnregEntity, id);

    // The registry of entities tells when one stands, when it has gone, and when it won't come after all.

    public void RegEntityData(long id) => mDataMgr?.RegEntityData(id);
    public void UnregEntityData(long id) => mDataMgr?.UnregEntityData(id);
    public void CancelEntityData(long id) => mDataMgr?.CancelEntityData(id);

    public void CreateHero() => mDataMgr?.CreateHero();
    public void CalcAroundList(PosData center, float radius) => mDataMgr?.CalcAroundList(center, radius);
    public void JoystickControl(Vector3 direction) => mDataMgr?.JoystickControl(direction);

    /// <param name="id">0 for the hero.</param>
    public void UpdateFightProps(Dictionary<string, object?>? props, long id)
    {
        if (props is not null)
            mDataMgr?.UpdateFightProps(props, id);
    }

    public void UpdateHeroExtraProp(Dictionary<string, object?>? props)
    {
        if (props is not null)
            mDataMgr?.UpdateHeroExtraProp(props);
    }

    /// <summary>A phase or a story shows only what the client simulates.</summary>
    public bool GetPhaseMode() => mIsPhaseMode || mIsStoryMode;

    public void SetPhaseMode(bool isPhaseMode)
    {
        mIsPhaseMode = isPhaseMode;
        UpdateEntityMode();
    }

    public void SetStoryMode(bool isStoryMode, bool isUpdateEntity)
    {
        mIsStoryMode = isStoryMode;
        if (isUpdateEntity)
            UpdateEntityMode();
    }

    public void UpdateEntityMode() =>
        SendEvent(MgrEvent.OnShowEntityByMode, (long)(GetPhaseMode() ? EntityMode.SINGLE : EntityMode.NONE));

    public SceneObject? GetGO(string path, long id) => mCacheMgr?.GetGO(path, id);
    public SceneObject? GetOrLoadGO(string path, long id) => mCacheMgr?.GetOrLoadGO(path, id);

    public void CacheGO(string path, SceneObject? go)
    {
        if (mCacheMgr is null)
            EngineObject.Destroy(go);
        else
            mCacheMgr.CacheGO(path, go);
    }

    public void PutLoadEntityGameObjectTask(
        string path, bool isSync, TwoDelegate<EngineObject?, bool>? callback, long notifyData, bool isNeedCache) =>
        mResourceMgr?.PutEntityGameObjectLoadDataTask(path, isSync, callback, notifyData, isNeedCache);

    private void Announce(EntityData data) =>
        SendEvent(MgrEvent.OnRegEntity, data.id, data.coreData.etype == EntityType.Outlook);
}

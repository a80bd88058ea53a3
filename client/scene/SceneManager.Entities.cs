using System.Numerics;
using Engine;
using Kestrun.Data;

namespace Kestrun.Game;

/// <content>Gives access to the entities in the scene and to their data.</content>
public sealed partial class SceneManager
{
    private bool mIsPhaseMode;
    private bool mIsStoryMode;

    public HeroData? GetHeroData() => mDataMgr?.heroData;

    /// <returns>The hero's ID, or -1 if there is no hero.</returns>
    public long GetHeroID() => GetHeroData()?.id ?? -1;

    public bool IsHero(long id) => mDataMgr is not null && mDataMgr.IsHero(id);
    public EntityData? GetEntityData(long id) => mDataMgr?.GetEntityData(id);
    public int GetEntityCount() => mDataMgr?.GetEntityCount() ?? 0;
    public int GetPendingEntityCount() => mDataMgr?.GetPendingEntityCount() ?? 0;
    public int GetInViewCount() => mDataMgr?.GetInViewCount() ?? 0;
    public int GetInViewPlayerCount() => mDataMgr?.GetInViewPlayerCount() ?? 0;
    public int GetEntityCacheCount() => entities?.GetCacheCount() ?? 0;
    /// <summary>
    /// Returns the number of queued server events about entities in view. It is always 0 in single-player mode.
    /// </summary>
    public int GetAOICacheCount() => mAoiMgr?.GetCacheCount() ?? 0;
    /// <summary>Returns the number of server events that still have to be processed.</summary>
    public int GetUnreadEventCount() => (mAoiMgr?.GetUndecodedEventCount() ?? 0) + GetPushCacheCount();
    public int GetPushCacheCount() => mPushMgr?.GetCacheCount() ?? 0;
    /// <inheritdoc cref="PushMgr.ProcessPendingKickOut"/>
    public void ProcessPendingKickOut() => mPushMgr?.ProcessPendingKickOut();
    public int GetGOCacheCount() => mCacheMgr?.GetCacheCount() ?? 0;

    /// <summary>
    /// Sets whether the next change of scene removes the queued server events. Later changes always remove them.
    /// </summary>
    public void SetIsNeedClearMsg(bool isNeedClearMsg)
    {
        if (mAoiMgr is not null)
            mAoiMgr.isNeedClearMsg = isNeedClearMsg;
    }

    /// <summary>
    /// Returns an entity, or null if it doesn't exist yet. Entities are created a few frames after their data.
    /// </summary>
    public T? GetObjectById<T>(long id) where T : class => entities?.GetObjectById<T>(id);
    public bool IsEntityExist(long id) => entities is not null && entities.IsExist(id);

    /// <summary>
    /// True if another entity of type <typeparamref name="T"/> is within <paramref name="distance"/> metres.
    /// </summary>
    public bool IsAnyNear<T>(EntityData data, float distance) where T : EntityData =>
        mDataMgr is not null && mDataMgr.IsAnyNear<T>(data, distance);

    /// <summary>Returns the player in a seat of another player's mount, or null. The first seat is the driver's.</summary>
    public PlayerData? FindPassenger(long driver, int seat) => mDataMgr?.FindPassenger(driver, seat);

    /// <param name="checkHide">True if hidden entities count as invisible.</param>
    public bool IsEntityVisible(long id, bool checkHide) => mDataMgr is not null && mDataMgr.IsObjectVisible(id, checkHide);
    public bool IsEntityVisible(EntityData data) => mDataMgr is not null && mDataMgr.IsObjectVisible(data);

    /// <summary>Creates the data of a new entity. The entity itself follows a few frames later.</summary>
    /// <returns>The entity's ID, or 0 if it couldn't be created.</returns>
    public long CreateEntity(BaseCoreData coreData)
    {
        EntityData? data = mDataMgr?.CreateEntityData(coreData);
        if (data is null)
            return 0;
        SendRegisterEvent(data);
        return data.id;
    }

    /// <summary>
    /// Creates an entity as <see cref="CreateEntity"/> does, but returns its data. An entity that is created during a
    /// story is marked as a part of the story.
    /// </summary>
    public EntityData? CreateEntityAndData(BaseCoreData coreData)
    {
        EntityData? data = mDataMgr?.CreateEntityData(coreData);
        if (data is null)
            return null;
        if (mIsStoryMode)
            data.coreProp.SetProp(PropDefine.isStory, 1);
        SendRegisterEvent(data);
        return data;
    }

    public void RemoveEntity(long id) => SendEvent(MgrEvent.OnUnregEntity, id);

    // The entity registry calls these methods when it has created an entity, removed one, or failed to create one.

    public void RegEntityData(long id) => mDataMgr?.RegEntityData(id);
    public void UnregEntityData(long id) => mDataMgr?.UnregEntityData(id);
    public void RemoveDataOfUncreatedEntity(long id) => mDataMgr?.RemoveDataOfUncreatedEntity(id);

    public void CreateHero() => mDataMgr?.CreateHero();
    public void CalcAroundList(PosData center, float radius) => mDataMgr?.CalcAroundList(center, radius);
    public void JoystickControl(Vector3 direction) => mDataMgr?.JoystickControl(direction);

    /// <param name="id">The entity's ID, or 0 for the hero.</param>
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

    /// <summary>
    /// True while only the entities that the client simulates are shown. This is the case during a story, and during a
    /// phase of the scene, which scripts start and end.
    /// </summary>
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

    public void UpdateEntityMode()
    {
        // During a phase or a story, only the entities that the client simulates are shown. Their mode is SINGLE. NONE
        // shows all entities.
        EntityMode shownMode = GetPhaseMode() ? EntityMode.SINGLE : EntityMode.NONE;
        SendEvent(MgrEvent.OnShowEntityByMode, (long)shownMode);
    }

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

    private void SendRegisterEvent(EntityData data)
    {
        // A figure that only a window shows is created immediately, unlike the entities in the scene.
        bool isFigure = data.coreData.etype == EntityType.Outlook;
        SendEvent(MgrEvent.OnRegEntity, data.id, isFigure);
    }
}

using System.Numerics;
using Kestrun.Game;

namespace Kestrun.Data;

/// <summary>
/// Owns the data of all entities in the scene. New data is pending until its entity exists. The data is then
/// registered, and updated in every frame.
/// </summary>
public sealed partial class DataMgr(SceneManager scene) : BaseMgr(scene, nameof(DataMgr))
{
    private readonly SceneManager mScene = scene;
    /// <summary>The data of all registered entities. They are updated in the order in which they were registered.</summary>
    private readonly OrderedDictionary<long, EntityData> mEntityDatas = [];
    /// <summary>
    /// The pending data: that of entities that are still being created. Despite the name, it isn't registered yet.
    /// </summary>
    private readonly Dictionary<long, EntityData> mRegDatas = [];
    private long mUniqueId = KxData.FIRST_LOCAL_ID - 1;
    private long mHeroID;

    public HeroData? heroData { get; private set; }

    public bool IsHero(long id) => id == mHeroID;
    public int GetEntityCount() => mEntityDatas.Count;
    /// <summary>Returns the number of entities that are still being created.</summary>
    public int GetPendingEntityCount() => mRegDatas.Count;

    public override void OnInit()
    {
        sceneEvents.Listen(MgrEvent.OnUnregEntity, OnUnregEntity);
        // This event is sent with five arguments, or with an array if the damage is a 64-bit number.
        sceneEvents.Listen(MgrEvent.OnRoleDamage, (FiveDelegate<long, long, int, int, bool>)OnRoleDamage);
        sceneEvents.Listen(MgrEvent.OnRoleDamage, (ParamsDelegate)OnRoleDamage);
        sceneEvents.Listen(MgrEvent.OnShowPetChange, OnShowPetChange);
        sceneEvents.Listen(MgrEvent.OnEffectChange, OnPlayerEffectChange);
        sceneEvents.Listen(MgrEvent.OnMaxPlayerChange, OnMaxPlayerChange);
        sceneEvents.Listen(MgrEvent.OnShowEntityByMode, OnShowEntityByMode);
        sceneEvents.Listen(MgrEvent.OnEntityModeChange, UpdateEntityVisible);
        sceneEvents.Listen(MgrEvent.OnEntityPhaseChange, UpdateEntityVisible);
        sceneEvents.Listen(MgrEvent.OnEntityStoryChange, UpdateEntityVisible);
    }

    public override void OnUninit()
    {
        if (!GlobalConstant.IS_NETWORK && heroData is { } hero)
            LastPosition.Save(hero.coreData.position);
        ResetUniqueId();
        Clear();
    }

    /// <summary>
    /// Removes the data of all entities before the next scene is loaded. Only models that are shown in windows keep
    /// their data.
    /// </summary>
    public override void OnBefore()
    {
        LookData[] models = [.. mEntityDatas.Values.OfType<LookData>()];
        Clear();
        foreach (LookData model in models)
            mEntityDatas.Add(model.id, model);
    }

    public override void OnAfter() => UpdatePlayerLimit();

    /// <summary>
    /// Removes the data of all entities without destroying it, because the entities still read it until they are
    /// destroyed themselves.
    /// </summary>
    public void Clear()
    {
        mCalcCount = GlobalConstant.MAX_CALC_FRAME;
        mInViewPlayerList.Clear();
        mInHidePlayerList.Clear();
        mEntityDatas.Clear();
        mRegDatas.Clear();
        mInViewCount = 0;
        mNextSaveTime = 0;
        mSavedPosition = default;
        heroData = null;
    }

    public long GenEntityId() => ++mUniqueId;
    public void ResetUniqueId() => mUniqueId = KxData.FIRST_LOCAL_ID - 1;

    /// <summary>Returns the data of an entity, even if the entity is still being created, or null if there is none.</summary>
    public EntityData? GetEntityData(long id) =>
        mEntityDatas.TryGetValue(id, out EntityData? data) ? data : mRegDatas.GetValueOrDefault(id);

    /// <summary>
    /// Creates the data of an entity from its core data. If the core data has no ID yet, the client chooses one and
    /// will simulate the entity.
    /// </summary>
    public EntityData? CreateEntityData(BaseCoreData coreData)
    {
        if (coreData.id == 0)
        {
            // The server doesn't know this entity, so the client simulates it.
            coreData.id = GenEntityId();
            coreData.mode = EntityMode.SINGLE;
        }
        if (mRegDatas.TryGetValue(coreData.id, out EntityData? pending))
            return pending;
        if (CreateDataForType(coreData) is not { } data)
        {
            LogHelper.Error("DataMgr:CreateEntityData can't parse entity type = " + coreData.etype);
            LogHelper.Error("create data error, type = " + coreData.etype);
            return null;
        }
        data.scene = mScene;
        data.Create();
        mRegDatas.Add(coreData.id, data);
        return data;
    }

    private static EntityData? CreateDataForType(BaseCoreData coreData) => coreData.etype switch
    {
        EntityType.Player => new PlayerData(coreData),
        EntityType.Monster => new MonsterData(coreData),
        EntityType.Bullet or EntityType.HeroBullet => new BulletData(coreData),
        EntityType.Doodad => new DoodadData(coreData),
        EntityType.Drop => new DropData(coreData),
        EntityType.Hero => new HeroData(coreData),
        EntityType.Npc => new NpcData(coreData),
        EntityType.Plant => new PlantData(coreData),
        EntityType.Outlook => new LookData(coreData),
        EntityType.Pet => new PetData(coreData),
        EntityType.Deputy => new DeputyData(coreData),
        EntityType.Follow => new FollowData(coreData),
        EntityType.Loot => new LootData(coreData),
        _ => null,
    };

    /// <summary>Registers the data of an entity that now exists.</summary>
    public void RegEntityData(long id)
    {
        if (!mRegDatas.Remove(id, out EntityData? data))
            return;
        mEntityDatas[id] = data;
        if (data is not HeroData hero)
            return;
        heroData = hero;
        mScene.SendEvent(MgrEvent.OnHeroCreate, id);
        OnEnterScene();
    }

    /// <summary>
    /// Destroys the data of an entity that was removed. Pending data for a new entity with the same ID is kept.
    /// </summary>
    public void UnregEntityData(long id)
    {
        if (mEntityDatas.Remove(id, out EntityData? data))
            data.Destroy();
        else
            RemoveDataOfUncreatedEntity(id);
    }

    /// <summary>Drops the data of an entity that won't be created. Registered data with the same ID is kept.</summary>
    public void RemoveDataOfUncreatedEntity(long id) => mRegDatas.Remove(id);
}

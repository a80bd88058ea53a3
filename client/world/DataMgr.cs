using System.Numerics;
using Kestrun.Game;

namespace Kestrun.Data;

/// <summary>
/// Owns the data of everybody in the scene. A tree is pending from its creation until its entity stands, which then has
/// it registered; from then on it is stepped in every frame.
/// </summary>
public sealed partial class DataMgr(SceneManager scene) : BaseMgr(scene, nameof(DataMgr))
{
    private readonly SceneManager mScene = scene;
    /// <summary>In the order of their registration, in which they are stepped.</summary>
    private readonly OrderedDictionary<long, EntityData> mEntityDatas = [];
    private readonly Dictionary<long, EntityData> mRegDatas = [];
    private long mUniqueId = KxData.FIRST_LOCAL_ID - 1;
    private long mHeroID;

    public HeroData? heroData { get; private set; }

    public bool IsHero(long id) => id == mHeroID;
    public int GetEntityCount() => mEntityDatas.Count;
    /// <summary>Those whose entities don't stand yet.</summary>
    public int GetPendingCount() => mRegDatas.Count;

    public override void OnInit()
    {
        sceneEvents.Listen(MgrEvent.OnUnregEntity, OnUnregEntity);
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
            LastPlace.Save(hero.coreData.position);
        ResetUniqueId();
        Clear();
    }

    /// <summary>The next scene begins without anybody, but figures for windows stay, and so do their data.</summary>
    public override void OnBefore()
    {
        LookData[] figures = [.. mEntityDatas.Values.OfType<LookData>()];
        Clear();
        foreach (LookData figure in figures)
            mEntityDatas.Add(figure.id, figure);
    }

    public override void OnAfter() => LimitPlayers();

    /// <summary>Lets go of everybody. Their trees stay whole, for the entities still look at them until they end.</summary>
    public void Clear()
    {
        mCalcCount = GlobalConstant.MAX_CALC_FRAME;
        mInViewPlayerList.Clear();
        mInHidePlayerList.Clear();
        mEntityDatas.Clear();
        mRegDatas.Clear();
        mInViewCount = 0;
        mPlaceDue = 0;
        mKeptPlace = default;
        heroData = null;
    }

    public long GenEntityId() => ++mUniqueId;
    public void ResetUniqueId() => mUniqueId = KxData.FIRST_LOCAL_ID - 1;

    /// <summary>Also one whose entity doesn't stand yet.</summary>
    public EntityData? GetEntityData(long id) =>
        mEntityDatas.TryGetValue(id, out EntityData? data) ? data : mRegDatas.GetValueOrDefault(id);

    /// <summary>Builds the tree around the core data. Without an id it becomes one of the client's own.</summary>
    public EntityData? CreateEntityData(BaseCoreData coreData)
    {
        if (coreData.id == 0)
        {
            coreData.id = GenEntityId();
            coreData.mode = EntityMode.SINGLE;
        }
        if (mRegDatas.TryGetValue(coreData.id, out EntityData? pending))
            return pending;
        if (NewData(coreData) is not { } data)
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

    private static EntityData? NewData(BaseCoreData coreData) => coreData.etype switch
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

    /// <summary>The entity stands.</summary>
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

    /// <summary>The entity has gone. Whoever comes after him with the same id keeps his own data.</summary>
    public void UnregEntityData(long id)
    {
        if (mEntityDatas.Remove(id, out EntityData? data))
            data.Destroy();
        else
            CancelEntityData(id);
    }

    /// <summary>The entity won't come. One of the same id who stands keeps his data.</summary>
    public void CancelEntityData(long id) => mRegDatas.Remove(id);
}

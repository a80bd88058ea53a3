using Kestrun.Data;

namespace Kestrun.Entity;

/// <content>
/// Creates entities. A removed entity goes to a pool with all its components, and is used again until the scene
/// changes.
/// </content>
public sealed partial class EntityMgr
{
    public static bool USE_POOL = true;

    private readonly Dictionary<int, Queue<BaseEntity>> mEntityCacheDic = [];
    private int mCacheCount;

    public int GetCacheCount() => mCacheCount;

    /// <summary>Returns an entity from the pool, or a new one.</summary>
    /// <returns>Null if there is no class for this type.</returns>
    public BaseEntity? CreatEntity(int type)
    {
        if (USE_POOL && mEntityCacheDic.TryGetValue(type, out Queue<BaseEntity>? pool) &&
            pool.TryDequeue(out BaseEntity? entity))
        {
            mCacheCount--;
            return entity;
        }
        return CreateNewEntity(type);
    }

    public void CacheEntity(BaseEntity? entity)
    {
        if (entity is null || !USE_POOL)
            return;
        if (!mEntityCacheDic.TryGetValue(entity.entityType, out Queue<BaseEntity>? pool))
            mEntityCacheDic[entity.entityType] = pool = [];
        pool.Enqueue(entity);
        mCacheCount++;
    }

    public void ClearEntityCache()
    {
        mEntityCacheDic.Clear();
        mCacheCount = 0;
    }

    private BaseEntity? CreateNewEntity(int type) => type switch
    {
        EntityType.Player => new PlayerEntity(mScene),
        EntityType.Monster => new MonsterEntity(mScene),
        EntityType.Bullet => new BulletEntity(mScene),
        EntityType.Doodad => new DoodadEntity(mScene),
        EntityType.Drop => new DropEntity(mScene),
        EntityType.Hero => new HeroEntity(mScene),
        EntityType.Npc => new NpcEntity(mScene),
        EntityType.Plant => new PlantEntity(mScene),
        EntityType.HeroBullet => new HeroBulletEntity(mScene),
        EntityType.Outlook => new OutlookEntity(mScene),
        EntityType.Pet => new PetEntity(mScene),
        EntityType.Deputy => new DeputyEntity(mScene),
        EntityType.Follow => new FollowEntity(mScene),
        EntityType.Loot => new LootEntity(mScene),
        _ => null,
    };
}

using Kestrun.Data;

namespace Kestrun.Entity;

/// <content>
/// Makes entities. Those that went serve again with all their components, but each scene begins with new ones.
/// </content>
public sealed partial class EntityMgr
{
    public static bool USE_POOL = true;

    private readonly Dictionary<int, Queue<BaseEntity>> mEntityCacheDic = [];
    private int mCacheCount;

    public int GetCacheCount() => mCacheCount;

    /// <returns>None for a type without a class.</returns>
    public BaseEntity? CreatEntity(int type)
    {
        if (!USE_POOL || !mEntityCacheDic.TryGetValue(type, out Queue<BaseEntity>? pool) ||
            !pool.TryDequeue(out BaseEntity? entity))
            return NewEntity(type);
        mCacheCount--;
        return entity;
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

    private BaseEntity? NewEntity(int type) => type switch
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

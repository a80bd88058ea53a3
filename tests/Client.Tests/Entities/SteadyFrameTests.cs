using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Tests.Entities;

public sealed class SteadyFrameTests : EntityTest
{
    private const int FRAMES = 100;

    [Fact]
    public void Entities_that_stand_still_allocate_nothing()
    {
        OpenBundles("resources_prefab*");
        Scene.GetHeroData()!.coreProp.SetProp(PropDefine.speed, 5);
        BaseEntity[] entities =
        [
            AddTrader(),
            AddEntity<MonsterEntity>(new MonsterCoreData { etype = EntityType.Monster, configID = 21 }, new(0, 0, 4)),
            AddEntity<PetEntity>(new PetCoreData
            {
                etype = EntityType.Pet, configID = 401, belongID = HERO, magicalList = [3],
            }, new(0, 0, 3)),
            AddEntity<DeputyEntity>(new DeputyCoreData { etype = EntityType.Deputy, prof = 1 }, new(3, 0, 3)),
            AddEntity<FollowEntity>(new FollowCoreData { etype = EntityType.Follow, configID = 3, belongID = HERO }),
            AddEntity<DropEntity>(new DropCoreData { etype = EntityType.Drop, configID = 1 }, new(4, 0, 2)),
            AddEntity<LootEntity>(new LootCoreData { etype = EntityType.Loot, configID = 1, targetPos = new(4, 0, 4) }),
        ];
        Step(200);

        foreach (BaseEntity entity in entities)
        {
            // The first frames may still allocate something.
            UpdateEntity(entity);

            long before = GC.GetAllocatedBytesForCurrentThread();
            UpdateEntity(entity);
            long allocated = GC.GetAllocatedBytesForCurrentThread() - before;
            Assert.True(allocated == 0, $"{entity.GetType()} allocated {allocated} bytes");
        }
    }

    private static void UpdateEntity(BaseEntity entity)
    {
        for (int i = 0; i < FRAMES; i++)
            entity.Loop();
    }
}

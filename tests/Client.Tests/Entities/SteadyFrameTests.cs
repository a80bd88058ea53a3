/*
 * Measures how much managed memory idle entities allocate in their frame updates, and fails on a
 * single byte. The test creates one entity of each listed type and lets the whole scene run for a
 * while. Then it updates each entity alone, first to warm up and then between two readings of the
 * thread's allocation counter.
 */
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Tests.Entities;

public sealed class SteadyFrameTests : EntityTest
{
    /// <summary>
    /// Used for the warm-up and for the measurement, so an allocation that happens less than once
    /// in 100 updates can be missed.
    /// </summary>
    private const int FRAMES = 100;

    private const int MOSSRAM = 21;
    private const int KESTREL_PET = 401;
    /// <summary>An item that is shown as a kestrel. Pets can look like it, and others have it as a follower.</summary>
    private const int FEATHER = 3;
    /// <summary>A row for dropped items, and one for loot.</summary>
    private const int SPEAR = 1;

    [Fact]
    public void Entities_that_stand_still_allocate_nothing()
    {
        OpenBundles("resources_prefab*");
        Scene.GetHeroData()!.coreProp.SetProp(PropDefine.speed, 5);
        BaseEntity[] entities =
        [
            AddTrader(),
            AddEntity<MonsterEntity>(new MonsterCoreData { etype = EntityType.Monster, configID = MOSSRAM }, new(0, 0, 4)),
            AddEntity<PetEntity>(new PetCoreData
            {
                etype = EntityType.Pet, configID = KESTREL_PET, belongID = HERO, magicalList = [FEATHER],
            }, new(0, 0, 3)),
            AddEntity<DeputyEntity>(new DeputyCoreData { etype = EntityType.Deputy, prof = 1 }, new(3, 0, 3)),
            AddEntity<FollowEntity>(new FollowCoreData { etype = EntityType.Follow, configID = FEATHER, belongID = HERO }),
            AddEntity<DropEntity>(new DropCoreData { etype = EntityType.Drop, configID = SPEAR }, new(4, 0, 2)),
            AddEntity<LootEntity>(new LootCoreData { etype = EntityType.Loot, configID = SPEAR, targetPos = new(4, 0, 4) }),
        ];
        Step(200);

        foreach (BaseEntity entity in entities)
        {
            // The first frames may still allocate something.
            UpdateEntity(entity);

            // This counter only grows, even when garbage is collected, and ignores other threads.
            long before = GC.GetAllocatedBytesForCurrentThread();
            UpdateEntity(entity);
            // Read before the assertion, because its message string is built, and allocates, even
            // on success.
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

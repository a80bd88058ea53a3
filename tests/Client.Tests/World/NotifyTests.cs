/*
 * Checks which events the scene raises when an entity's data changes. Each test puts entities into
 * the scene, lets Hear record the chosen events as strings of the event's name and arguments,
 * changes the data and compares the recorded list. These lists are compared whole, so an extra,
 * missing or misplaced event fails the test.
 */
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Tests;

/// <summary>What the scene and the scripts hear when somebody's data changes.</summary>
public sealed class NotifyTests : CastTest
{
    /// <summary>
    /// xUnit creates a new instance for each test case, so each one starts with its own hero, whose
    /// ID appears as 1 in the expected strings.
    /// </summary>
    public NotifyTests() => EnterHero();

    [Fact]
    public void Who_was_asked_for_before_the_entity_stood_comes_when_it_does()
    {
        var monster = (MonsterData)Scene.CreateEntityAndData(
            new MonsterCoreData { id = 10, etype = EntityType.Monster })!;
        // These requests have no IDs yet. The null entry is skipped without using up an ID, which
        // is why the drop gets follower + 1 below.
        monster.createHandler.AddCreateData([NewFollower(), null, new DropCoreData { etype = EntityType.Drop }]);
        monster.delHandler.AddDelData(HERO);
        List<string> heard = Hear(MgrEvent.OnRoleCreate, MgrEvent.OnRoleRemove);
        Cast.Step();

        // The drop is created too, but only the follower enters the follow list.
        long follower = Assert.Single(monster.createHandler.GetFollowList());
        Assert.IsType<FollowData>(Scene.GetEntityData(follower));
        // The monster comes first, then those it asked for in the order of the list, and the
        // removal of the hero last.
        Assert.Equal(["OnRoleCreate 10", $"OnRoleCreate {follower}", $"OnRoleCreate {follower + 1}", "OnRoleRemove 1"],
            heard);
        Assert.Empty(monster.createHandler.GetCreateList());
    }

    [Fact]
    public void Who_comes_may_ask_for_others_through_the_same_node()
    {
        MonsterData monster = EnterMonster(10);
        bool hasAsked = false;
        Scene.CreateListeners().Listen(MgrEvent.OnRegEntity, (long id, bool isLook) =>
        {
            // The nested request registers an entity as well and calls this listener again. The
            // flag must be set before that request, or the calls would never end.
            if (hasAsked)
                return;
            hasAsked = true;
            monster.createHandler.AddCreateData(NewFollower());
        });

        monster.createHandler.AddCreateData([NewFollower(), NewFollower()]);

        // Two come from the list and one from the listener. An ID that was listed twice would
        // count only once.
        Assert.Equal(3, monster.createHandler.GetFollowList().Distinct().Count());
    }

    [Fact]
    public void The_first_killer_keeps_the_honour()
    {
        List<string> heard = Hear(MgrEvent.OnEntityDead);
        DieHandler died = EnterMonster(10).dieHandler;

        // 0 names no killer and raises nothing. 5 is heard, 6 comes too late, and 7 counts again
        // because the killer was cleared.
        died.killerID = 0;
        died.killerID = 5;
        died.killerID = 6;
        died.ClearKiller();
        died.killerID = 7;

        Assert.Equal(["OnEntityDead 10 5", "OnEntityDead 10 7"], heard);
    }

    /// <summary>
    /// The strings hold hitter, target, value, type and a flag. A critical hit by the hero is sent
    /// as 3, but one against the hero as 2. Pet 20 and bullet 30 belong to the hero and count as
    /// the hero's part, while pet 21 belongs to monster 11. Nobody has the ID 99.
    /// </summary>
    [Theory]
    [InlineData(HERO, 10, DamageType.CRIT, "1 10 30 3 True")]
    [InlineData(10, HERO, DamageType.CRIT, "10 1 30 2 True")]
    [InlineData(10, HERO, DamageType.CURE, "10 1 30 6 True")]
    [InlineData(20, 10, DamageType.HURT, "20 10 30 1 True")]
    [InlineData(21, 10, DamageType.HURT, null)]
    [InlineData(30, 10, DamageType.HURT, "30 10 30 1 True")]
    [InlineData(11, 10, DamageType.HURT, null)]
    [InlineData(99, 10, DamageType.HURT, null)]
    public void Blows_are_shown_if_the_hero_has_a_part_in_them(long hitter, long target, DamageType type, string? shown)
    {
        EnterMonster(10);
        EnterMonster(11);
        Enter<PetData>(new PetCoreData { id = 20, etype = EntityType.Pet, belongID = HERO });
        Enter<PetData>(new PetCoreData { id = 21, etype = EntityType.Pet, belongID = 11 });
        Enter<BulletData>(new BulletCoreData { id = 30, etype = EntityType.HeroBullet, belongID = HERO });
        List<string> heard = Hear(MgrEvent.OnRoleDamage);

        ((FightData)Scene.GetEntityData(target)!).damage.Trigger(type, hitter, 30, false);
        Assert.Equal(shown is null ? [] : ["OnRoleDamage " + shown], heard);

        // Only blows that were not shown go on. In this level they are heard with False as the
        // flag, except that of the unknown hitter 99.
        if (!Scene.UpdateLevelData(5001, 0) || shown is not null)
            return;
        ((FightData)Scene.GetEntityData(target)!).damage.Trigger(type, hitter, 30, false);
        Assert.Equal(hitter == 99 ? [] : [$"OnRoleDamage {hitter} {target} 30 1 False"], heard);
    }

    [Fact]
    public void A_boss_that_the_hero_shakes_is_told_of()
    {
        List<string> heard = Hear(MgrEvent.OnBossBeAttack);
        MonsterData boss = EnterMonster(10), other = EnterMonster(11);
        boss.config = ConfigHelper.GetConfig<MonsterConfig>("monster", 23);

        // Only the second blow is heard: the first lacks the flag, and the third hits a monster
        // without the boss's config.
        boss.damage.Trigger(DamageType.HURT, HERO, 30, false);
        boss.damage.Trigger(DamageType.HURT, HERO, 30, true);
        other.damage.Trigger(DamageType.HURT, HERO, 30, true);

        Assert.Equal(["OnBossBeAttack 10"], heard);
    }

    [Fact]
    public void Loot_that_nobody_took_goes_and_so_does_who_has_faded()
    {
        List<string> heard = Hear(MgrEvent.OnUnregEntity, MgrEvent.OnRoleDeathFadeCompleted);
        var loot = Enter<LootData>(new LootCoreData { id = 10, etype = EntityType.Loot });
        MonsterData monster = EnterMonster(11);

        loot.lootState.State = LootState.Picking;
        loot.lootState.State = LootState.Overdue;
        monster.fadeHandler.faded = false;
        monster.fadeHandler.faded = true;

        // No frame runs after the changes, so both events come directly from setting the values.
        Assert.Equal(["OnUnregEntity 10", "OnRoleDeathFadeCompleted 11"], heard);
    }

    [Fact]
    public void Who_has_gone_is_heard_of_no_more()
    {
        MonsterData monster = EnterMonster(10);
        List<string> heard = Hear(MgrEvent.OnRoleChange);
        monster.modelData.DirtyData();
        Scene.RemoveEntity(10);
        Cast.Step();
        // The test still holds the removed monster's data, and changing it must no longer reach
        // the scene's listeners.
        monster.modelData.DirtyData();

        Assert.Equal(["OnRoleChange 10"], heard);
    }

    private static FollowCoreData NewFollower() => new() { etype = EntityType.Follow, belongID = HERO };
}

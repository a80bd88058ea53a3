/*
 * Checks how a change in one node of an entity's data reaches the rest of the scene. A test
 * creates its entities, starts recording the events that it cares about, changes a node, and
 * compares the recorded texts, which are an event's name followed by its arguments. Recording has
 * to start before the change, or the event is missed. Requests made before an entity exists wait
 * for Entities.ProcessRequests, while those of an existing entity take effect at once.
 */
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Tests;

/// <summary>What happens when the data of an entity changes: events of the scene, new entities and removed ones.</summary>
public sealed class NotifyMgrTests : EntityDataTest
{
    private const long MONSTER = 10;
    private const long OTHER_MONSTER = 11;
    private const long HERO_PET = 20;
    private const long OTHER_PET = 21;
    private const long HERO_BULLET = 30;
    /// <summary>
    /// No test creates an entity with this ID, so it stands for a hitter that the scene can't find.
    /// </summary>
    private const long UNKNOWN = 99;

    private const int DAMAGE = 30;

    /// <summary>
    /// xUnit makes a new instance for each test, so each one starts with a hero of its own, who can
    /// be removed or hit without affecting the others.
    /// </summary>
    public NotifyMgrTests() => CreateHero();

    [Fact]
    public void Requests_from_before_an_entity_exists_are_processed_as_soon_as_it_exists()
    {
        // This creates the data at once, but OnRoleCreate for the monster comes only with
        // ProcessRequests, which is why recording can start further down and still catch it.
        var monster = (MonsterData)Scene.CreateEntityAndData(
            new MonsterCoreData { id = MONSTER, etype = EntityType.Monster })!;
        // The monster's data requests two new entities, and the removal of the hero. Empty requests (null) are ignored.
        monster.createHandler.AddCreateData([CreateFollowItem(), null, new DropCoreData { etype = EntityType.Drop }]);
        // An entity's handler can ask for the removal of a different entity, here the hero.
        monster.delHandler.AddDelData(HERO);
        List<string> events = RecordEvents(MgrEvent.OnRoleCreate, MgrEvent.OnRoleRemove);

        Entities.ProcessRequests();

        // The follow list holds the follow item but not the drop, although both were requested in
        // the same call.
        long followItem = Assert.Single(monster.createHandler.GetFollowList());
        // The client numbers the entities that it creates.
        long drop = followItem + 1;
        Assert.IsType<FollowData>(Scene.GetEntityData(followItem));
        // The order matters: first the entity that made the requests, then its new entities in the
        // order requested, and removals last.
        Assert.Equal(
            [$"OnRoleCreate {MONSTER}", $"OnRoleCreate {followItem}", $"OnRoleCreate {drop}", $"OnRoleRemove {HERO}"], events);
        // Processed requests leave the list, so they can't be carried out a second time.
        Assert.Empty(monster.createHandler.GetCreateList());
    }

    [Fact]
    public void An_entity_can_request_another_one_while_its_requests_are_processed()
    {
        MonsterData monster = CreateMonster(MONSTER);
        bool hasRequested = false;
        Scene.CreateListeners().Listen(MgrEvent.OnRegEntity, (long id, bool isLook) =>
        {
            if (hasRequested)
                return;
            // Set before the new request, because that request registers an entity too and would
            // call this listener again without end.
            hasRequested = true;
            monster.createHandler.AddCreateData(CreateFollowItem());
        });

        // The listener adds a third request while these two are being worked off. Three different
        // IDs show that none was lost and none was carried out twice.
        monster.createHandler.AddCreateData([CreateFollowItem(), CreateFollowItem()]);

        Assert.Equal(2 + 1, monster.createHandler.GetFollowList().Distinct().Count());
    }

    [Fact]
    public void Only_the_first_killer_is_reported_until_the_entity_is_revived()
    {
        List<string> events = RecordEvents(MgrEvent.OnEntityDead);
        DieHandler dieHandler = CreateMonster(MONSTER).dieHandler;

        // 0 isn't the ID of an entity.
        dieHandler.killerID = 0;
        // The first real killer, 5, is reported and 6 is ignored, because a killer is already set.
        // ClearKiller opens the way for the next report, so 7 gets through.
        dieHandler.killerID = 5;
        dieHandler.killerID = 6;
        dieHandler.ClearKiller();
        dieHandler.killerID = 7;

        Assert.Equal([$"OnEntityDead {MONSTER} 5", $"OnEntityDead {MONSTER} 7"], events);
    }

    /// <param name="shownType">The type of the number that is shown, or null if none is shown.</param>
    [Theory]
    [InlineData(HERO, MONSTER, DamageType.CRIT, DamageType.CRIT)]
    // Damage to the hero has its own style.
    [InlineData(MONSTER, HERO, DamageType.CRIT, DamageType.HERO_HURT)]
    [InlineData(MONSTER, HERO, DamageType.CURE, DamageType.CURE)]
    [InlineData(HERO_PET, MONSTER, DamageType.HURT, DamageType.HURT)]
    [InlineData(OTHER_PET, MONSTER, DamageType.HURT, null)]
    [InlineData(HERO_BULLET, MONSTER, DamageType.HURT, DamageType.HURT)]
    [InlineData(OTHER_MONSTER, MONSTER, DamageType.HURT, null)]
    [InlineData(UNKNOWN, MONSTER, DamageType.HURT, null)]
    public void Damage_is_shown_only_if_it_concerns_the_hero(
        long hitter, long target, DamageType type, DamageType? shownType)
    {
        const bool CONCERNS_HERO = true;
        CreateFighters();
        List<string> events = RecordEvents(MgrEvent.OnRoleDamage);

        TriggerDamage(target, type, hitter);

        // The event carries the type after conversion, so CRIT on the hero arrives as HERO_HURT
        // while CURE stays CURE. Hits by the hero's pet or bullet count as his own, but those of a
        // pet with another owner don't.
        Assert.Equal(
            shownType is null ? [] : [$"OnRoleDamage {hitter} {target} {DAMAGE} {(int)shownType} {CONCERNS_HERO}"], events);
    }

    [Theory]
    [InlineData(OTHER_PET, true)]
    [InlineData(OTHER_MONSTER, true)]
    [InlineData(UNKNOWN, false)]
    public void In_a_single_player_scene_damage_by_any_known_entity_is_shown(long hitter, bool isShown)
    {
        const int SINGLE_PLAYER_LEVEL = 5001;
        // Neither the hitters nor the target have to do with the hero, so the event's last
        // argument is false although the number is shown.
        const bool CONCERNS_HERO = false;
        CreateFighters();
        // The fighters created before the change of level are still there afterwards, and the hit
        // below relies on that.
        Assert.True(Scene.UpdateLevelData(SINGLE_PLAYER_LEVEL, dungeonId: 0));
        List<string> events = RecordEvents(MgrEvent.OnRoleDamage);

        TriggerDamage(MONSTER, DamageType.HURT, hitter);

        // Even in this level the hitter must exist in the scene: the unknown ID yields no event.
        Assert.Equal(
            isShown ? [$"OnRoleDamage {hitter} {MONSTER} {DAMAGE} {(int)DamageType.HURT} {CONCERNS_HERO}"] : [], events);
    }

    private void CreateFighters()
    {
        CreateMonster(MONSTER);
        CreateMonster(OTHER_MONSTER);
        CreatePet(HERO_PET, owner: HERO);
        // Owned by a monster, so this pet differs from the hero's pet only in its owner.
        CreatePet(OTHER_PET, owner: OTHER_MONSTER);
        CreateEntity<BulletData>(new BulletCoreData { id = HERO_BULLET, etype = EntityType.HeroBullet, belongID = HERO });
    }

    /// <summary>Makes a damage number appear above a fighter.</summary>
    private void TriggerDamage(long target, DamageType type, long hitter)
    {
        // The target must exist and be a fighter, as the hero and the monsters are. The hitter is
        // passed on only as an ID, so it may be unknown.
        var fighter = (FightData)Scene.GetEntityData(target)!;
        fighter.damage.Trigger(type, hitter, DAMAGE, isShake: false);
    }

    [Fact]
    public void A_hit_by_the_hero_that_shakes_a_boss_raises_an_event()
    {
        const int BOSS_ROW = 23;
        List<string> events = RecordEvents(MgrEvent.OnBossBeAttack);
        MonsterData boss = CreateMonster(MONSTER), other = CreateMonster(OTHER_MONSTER);
        // Only this monster gets the boss's row; the other one keeps its own and serves as the
        // counter-check.
        boss.config = ConfigHelper.GetConfig<MonsterConfig>("monster", BOSS_ROW);

        boss.damage.Trigger(DamageType.HURT, HERO, DAMAGE, isShake: false);
        // Of the three hits, only this one meets both conditions. The one before doesn't shake,
        // and the one after shakes a monster that is no boss.
        boss.damage.Trigger(DamageType.HURT, HERO, DAMAGE, isShake: true);
        other.damage.Trigger(DamageType.HURT, HERO, DAMAGE, isShake: true);

        Assert.Equal([$"OnBossBeAttack {MONSTER}"], events);
    }

    [Fact]
    public void Overdue_loot_is_removed()
    {
        const long LOOT = 10;
        var loot = CreateEntity<LootData>(new LootCoreData { id = LOOT, etype = EntityType.Loot });
        List<string> events = RecordEvents(MgrEvent.OnUnregEntity);

        loot.lootState.State = LootState.Picking;
        Assert.Empty(events);

        // This state alone removes the loot, and it does so at once, without a call of
        // ProcessRequests.
        loot.lootState.State = LootState.Overdue;
        Assert.Equal([$"OnUnregEntity {LOOT}"], events);
    }

    [Fact]
    public void An_event_reports_that_a_dead_entity_has_faded_away()
    {
        MonsterData monster = CreateMonster(MONSTER);
        List<string> events = RecordEvents(MgrEvent.OnRoleDeathFadeCompleted);

        // Assigning false must stay silent; only the end of the fading is reported.
        monster.fadeHandler.faded = false;
        Assert.Empty(events);

        monster.fadeHandler.faded = true;
        Assert.Equal([$"OnRoleDeathFadeCompleted {MONSTER}"], events);
    }

    [Fact]
    public void Changes_of_a_removed_entity_raise_no_events()
    {
        MonsterData monster = CreateMonster(MONSTER);
        List<string> events = RecordEvents(MgrEvent.OnRoleChange);
        // Shows first that a change of this node does raise the event, since otherwise the empty
        // list at the end would prove nothing.
        monster.modelData.DirtyData();
        Assert.Equal([$"OnRoleChange {MONSTER}"], events);

        events.Clear();
        Scene.RemoveEntity(MONSTER);
        Entities.ProcessRequests();
        // The test still holds the removed monster's data and can change it, but the change must
        // no longer reach the scene.
        monster.modelData.DirtyData();

        Assert.Empty(events);
    }

    /// <summary>
    /// Has no ID, because the client assigns one. Each call returns a new object, so two calls make
    /// two separate requests.
    /// </summary>
    private static FollowCoreData CreateFollowItem() => new() { etype = EntityType.Follow, belongID = HERO };
}

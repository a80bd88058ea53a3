using System.Numerics;
using Kestrun.Data;
using Kestrun.Server;

namespace Kestrun.Tests.Servers;

/// <summary>Tests the experience and the levels that heroes get for their victories.</summary>
public sealed class LevelTests : ServerWorldTest
{
    // These values come from the table "level_attribute".
    private const int HEALTH_ON_LEVEL_1 = 1000;
    private const int HEALTH_ON_LEVEL_2 = 1100;
    private const int EXPERIENCE_FOR_LEVEL_2 = 6;
    private const int EXPERIENCE_FOR_LEVEL_3 = 16;
    private const int MAX_LEVEL = 10;

    [Fact]
    public void The_experience_for_a_victory_is_the_level_of_the_monster()
    {
        const int DAMAGE = 300;
        Monster ram = FindMonster(MOSSRAM);
        FakePlayer player = AddPlayer("Wren", position: ram.Position);
        Hero hero = player.Hero!;
        hero.TakeDamage(ram, DAMAGE);

        ram.TakeDamage(hero, ram.Health);

        Assert.Equal(ram.Level, player.GetEvents("PropsSync").Single()["extraAttr"]!["exp"]!.AsInt());
        // This isn't enough for the next level, so nothing else changes.
        Assert.Equal(1, hero.Level);
        Assert.Equal(HEALTH_ON_LEVEL_1, hero.MaxHealth);
        Assert.Equal(HEALTH_ON_LEVEL_1 - DAMAGE, hero.Health);
        Assert.Equal(1, hero.DamageFactor);
        Assert.Empty(player.GetEvents("Risen"));

        hero.AddExperience(EXPERIENCE_FOR_LEVEL_2 - ram.Level);
        Assert.Equal(2, hero.Level);
    }

    [Fact]
    public void A_new_level_heals_and_strengthens_a_hero_and_everybody_nearby_sees_it()
    {
        FakePlayer player = AddPlayer("Wren"), viewer = AddPlayer("Anna");
        Hero hero = player.Hero!;
        hero.TakeDamage(FindEntity<Monster>(), damage: 300);

        hero.AddExperience(EXPERIENCE_FOR_LEVEL_2);

        Assert.Equal(HEALTH_ON_LEVEL_2, hero.MaxHealth);
        Assert.Equal(HEALTH_ON_LEVEL_2, hero.Health);
        Assert.True(hero.DamageFactor > 1);
        Assert.All([player, viewer], receiver =>
        {
            SpObject newLevel = receiver.GetEvents("Risen").Single();
            Assert.Equal(hero.Id, newLevel["eid"]!.AsLong());
            Assert.Equal(2, newLevel["level"]!.AsInt());
            Assert.Equal(HEALTH_ON_LEVEL_2, receiver.GetEvents("EntityInfoChanged").Last()["extraAttr"]!["hpMax"]!.AsInt());
        });
        Assert.Equal(2, player.GetEvents("PropsSync").Last()["extraAttr"]!["level"]!.AsInt());
    }

    [Fact]
    public void A_hero_keeps_its_level_after_the_next_login_up_to_the_maximum()
    {
        FakePlayer player = AddPlayer("Wren");
        Role role = player.Hero!.Role;
        player.Hero.AddExperience(EXPERIENCE_FOR_LEVEL_2);

        World.Leave(player);
        World.Join(player, role);
        Assert.Equal(2, player.Hero!.Level);
        Assert.Equal(HEALTH_ON_LEVEL_2, player.Hero.Health);

        role.Experience = int.MaxValue / 2;
        World.Join(player, role);
        Assert.Equal(MAX_LEVEL, player.Hero.Level);
    }

    [Fact]
    public void A_new_level_does_not_revive_a_defeated_hero_or_a_ghost()
    {
        Hero hero = AddPlayer("Wren").Hero!;
        hero.TakeDamage(FindEntity<Monster>(), hero.MaxHealth);
        hero.AddExperience(EXPERIENCE_FOR_LEVEL_2);
        Assert.Equal(2, hero.Level);
        Assert.Equal(0, hero.Health);

        // The hero is a ghost after 2 seconds. A ghost has a health of 1, and can walk.
        Wait(2.5);
        hero.AddExperience(EXPERIENCE_FOR_LEVEL_3);
        Wait(1);
        Assert.Equal(3, hero.Level);
        Assert.Equal(1, hero.Health);
        Assert.True(hero.Data.IsSoulState());
        Assert.True(hero.Movement.TryMoveTo(Valley.Ground.FindNearest(hero.Position + new Vector3(1, 0, 0))));
    }

    /// <summary>
    /// The client controls the fight in the hollow, and reports each hit. The server accepts a victory only when the
    /// reported hits can have defeated the guardian.
    /// </summary>
    [Fact]
    public void A_hero_defeats_a_guardian_only_after_enough_possible_hits_and_only_once()
    {
        const int QUICK_SHOT = 201, KESTRELS_DIVE = 401, DRINKING_HORN = 12;
        FakePlayer player = AddPlayer("Wren"), friend = AddPlayer("Anna");

        // There is no guardian in the valley.
        Assert.Equal(Refusal.NOT_NOW, ReportVictory());
        Assert.Equal(Refusal.NOT_NOW, ReportDefeat());

        GoTo(player, HOLLOW);
        Hero hero = player.Hero!;
        Assert.Equal(Refusal.NOT_NOW, ReportVictory());
        // Friends are informed of a defeat, but only once.
        Assert.Equal(0, ReportDefeat());
        Assert.Equal(Refusal.NOT_NOW, ReportDefeat());
        Assert.Equal("Wren", friend.GetEvents("Fell").Single()["name"]!.AsString());

        // So many hits at the same time aren't possible.
        for (int i = 0; i < 1000; i++)
            ReportHit(LUNGE, i % 2 == 0 ? EntityType.Hero : EntityType.Deputy);
        // The hero is a dancer, and this is a skill of archers.
        for (int i = 0; i < 100; i++)
        {
            Wait(1);
            ReportHit(QUICK_SHOT, EntityType.Hero);
        }
        Assert.Equal(Refusal.NOT_NOW, ReportVictory());

        // A fight of 45 seconds is long enough. The hits of the hero's kestrel count too.
        for (int i = 0; i < 45; i++)
        {
            Wait(1);
            ReportHit(KESTRELS_DIVE, EntityType.Pet);
            ReportHit(LUNGE, EntityType.Hero);
        }
        Assert.Equal(Refusal.NOT_NOW, RequestItem());
        Assert.Empty(friend.GetEvents("Won"));
        Assert.Equal(0, ReportVictory());
        Assert.Equal("Wren", friend.GetEvents("Won").Single()["name"]!.AsString());
        Assert.Equal(Refusal.NOT_NOW, ReportDefeat());

        // The item is reserved at once, but appears only when the client has shown how the guardian falls.
        Assert.Empty(hero.Place!.Entities.OfType<DroppedItem>());
        Assert.Single(hero.Role.Won);
        Assert.Equal(0, RequestItem());
        Assert.Equal(Refusal.NOT_NOW, RequestItem());
        DroppedItem item = hero.Place.Entities.OfType<DroppedItem>().Single();
        Assert.Equal(2, hero.Level);
        Assert.Equal(Refusal.NOT_NOW, ReportVictory());

        // Only the client knows the hero's position there, so the distance doesn't matter.
        Request(player, "take", ("eid", item.Id));
        Wait(1);
        Assert.Equal(item.ItemId, player.GetEvents("Got").Single()["itemId"]!.AsInt());

        // Only the client knows the hero's health, too. So the server sends no health when an item restores some.
        int healthEvents = player.GetEvents("EntityHp").Count();
        DroppedItem.PutOnGround(hero.Place, default, DRINKING_HORN, hero);
        Request(player, "take", ("eid", hero.Place.Entities.OfType<DroppedItem>().Single().Id));
        Wait(1);
        Assert.Equal(DRINKING_HORN, player.GetEvents("Got").Last()["itemId"]!.AsInt());
        Assert.Equal(healthEvents, player.GetEvents("EntityHp").Count());

        void ReportHit(int skill, int attackerKind) =>
            Request(player, "strikeGuardian", ("skill", skill), ("striker", attackerKind));

        int ReportVictory() => GetReplyCode(player, "defeatGuardian");

        int ReportDefeat() => GetReplyCode(player, "loseToGuardian");

        int RequestItem() => GetReplyCode(player, "seeGuardianFall");
    }
}

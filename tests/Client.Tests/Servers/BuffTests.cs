using System.Numerics;
using Kestrun.Server;

namespace Kestrun.Tests.Servers;

/// <summary>Tests what buffs do on the server. The numbers come from the tables "buff" and "buff_effect".</summary>
public sealed class BuffTests : ServerWorldTest
{
    private const int TAILWIND = 101;
    private const int STONES_WEIGHT = 102;
    private const int RAMS_COAT = 103;
    private const int MIST_CLOAK = 104;
    private const int QUICK_HANDS = 105;
    private const int FALLING_STONE = 111;
    private const int STUNNED = 201;
    private const int FROZEN = 202;
    private const int ANGRY = 301;

    private const int REAPING_TURN = 102;
    private const int RAMS_CHARGE = 311;
    private const int RAMS_BUTT = 301;

    [Theory]
    [InlineData(STUNNED, 1.5)]
    [InlineData(FROZEN, 2.5)]
    public void A_stunned_or_frozen_entity_cannot_act_until_the_buff_ends(int buff, double seconds)
    {
        Monster ram = FindMonster(MOSSRAM);
        FakePlayer player = AddPlayerBeside(ram);
        Hero hero = player.Hero!;

        ram.Buffs.Add(buff, hero);
        hero.Buffs.Add(buff, ram);
        Assert.Equal(Refusal.NOT_NOW, UseSkill(player, LUNGE, step: 1));

        // The monster would run to its attacker if it could.
        Vector3 position = ram.Position;
        Wait(seconds / 2);
        ram.TakeDamage(hero, 1);
        Wait(seconds / 2 - 0.2);
        Assert.Equal(position, ram.Position);

        // Now the buffs of the monster and the hero end.
        Wait(0.3);
        Assert.Equal(2, player.GetEvents("BuffRemove").Count());
        Assert.Equal(SUCCESS, UseSkill(player, LUNGE, step: 1));
    }

    [Theory]
    [InlineData(STUNNED, 1500)]
    [InlineData(FROZEN, 2500)]
    public void Players_see_the_buffs_of_all_entities_nearby(int buff, int milliseconds)
    {
        Monster ram = FindMonster(MOSSRAM);
        FakePlayer player = AddPlayerBeside(ram);
        Hero hero = player.Hero!;

        ram.Buffs.Add(buff, hero);
        hero.Buffs.Add(buff, ram);
        Assert.Equal([ram.Id, hero.Id], player.GetEvents("BuffAdd").Select(record => record["eid"]!.AsLong()));
        SpObject addedBuff = player.GetEvents("BuffAdd").Last()["info"]!;
        Assert.Equal(buff, addedBuff["id"]!.AsInt());
        Assert.Equal(milliseconds, addedBuff["duration"]!.AsInt());

        // A player who comes after half the time also sees how much of it has passed.
        Wait(milliseconds / 1000.0 / 2);
        FakePlayer laterPlayer = AddPlayer("Ash", position: ram.Position);
        SpObject visibleBuff = ProtoHelper.ToRecords(laterPlayer.GetEvents("EntityAdd", ram).First()["buffs"]).Single();
        Assert.Equal(buff, visibleBuff["id"]!.AsInt());
        // The world advances in steps of 100 milliseconds.
        Assert.InRange(visibleBuff["totalTick"]!.AsInt(), milliseconds / 2 - 100, milliseconds / 2 + 100);
    }

    [Fact]
    public void The_damage_of_a_buff_depends_on_the_level_of_the_hero_that_has_caused_it()
    {
        Monster ram = FindMonster(MOSSRAM);
        Hero hero = AddPlayer("Wren", position: ram.Position + new Vector3(0, 0, 8)).Hero!;
        float damageOfFirstLevel = CauseDamage();

        // This is enough for several levels.
        hero.AddExperience(100);

        Assert.True(hero.DamageFactor > 1.1f);
        Assert.Equal(damageOfFirstLevel * hero.DamageFactor, CauseDamage(), 1f);

        float CauseDamage()
        {
            int healthBefore = ram.Health;
            ram.Buffs.Add(FALLING_STONE, hero);
            Wait(0.5);
            return healthBefore - ram.Health;
        }
    }

    [Fact]
    public void A_mossram_with_less_than_half_its_health_is_angry_and_fast_until_it_is_home()
    {
        // Its own speed is 3 m/s, and the buff adds 2 m/s.
        const float ANGRY_SPEED = 3 + 2;
        Monster ram = FindMonster(MOSSRAM);
        Vector3 home = ram.Position;
        Hero hero = AddPlayer("Wren", position: home + new Vector3(0, 0, 8)).Hero!;

        ram.TakeDamage(hero, ram.MaxHealth / 3);
        Wait(0.5);
        Assert.False(ram.Buffs.Has(ANGRY));

        ram.TakeDamage(hero, ram.MaxHealth / 3);
        Wait(0.5);
        Assert.True(ram.Buffs.Has(ANGRY));
        Vector3 start = ram.Position;
        Wait(0.5);
        Assert.Equal(ANGRY_SPEED * 0.5, ram.GetHorizontalDistance(start), 0.3);

        hero.Position = home + FarAway;
        WaitUntil(() => ram.GetHorizontalDistance(home) > 10);
        Assert.True(ram.Buffs.Has(ANGRY));
        WaitUntil(() => !ram.Buffs.Has(ANGRY));
        Assert.Equal(0, ram.GetHorizontalDistance(home), 1f);
    }

    [Fact]
    public void A_banner_stone_gives_a_hero_another_blessing_with_each_touch()
    {
        const int TOUCHES = 20;
        BannerStone stone = FindEntity<BannerStone>();
        FakePlayer player = AddPlayerBeside(stone);

        for (int i = 0; i < TOUCHES; i++)
            Assert.Equal(0, Touch(player, stone));

        int[] blessings = [.. player.GetEvents("BuffAdd").Select(record => record["info"]!["id"]!.AsInt())];
        // The first touches give all blessings, so the player gets to know them quickly.
        Assert.Equal([TAILWIND, STONES_WEIGHT, RAMS_COAT, MIST_CLOAK, QUICK_HANDS], blessings[..5].Order());
        Assert.DoesNotContain(blessings.Zip(blessings.Skip(1)), pair => pair.First == pair.Second);
        // Each blessing replaces the one before.
        Assert.Equal(TOUCHES - 1, player.GetEvents("BuffRemove").Count());
    }

    [Fact]
    public void A_banner_stone_blesses_only_a_living_hero_beside_it()
    {
        BannerStone stone = FindEntity<BannerStone>();
        FakePlayer player = AddPlayer("Wren", position: stone.Position + new Vector3(0, 0, 12));
        Hero hero = player.Hero!;
        Assert.Equal(Refusal.TOO_FAR, Touch(player, stone));

        hero.Position = stone.Position + new Vector3(0, 0, 1.5f);
        hero.TakeDamage(FindEntity<Monster>(), hero.MaxHealth);
        Assert.Equal(Refusal.NOT_NOW, Touch(player, stone));

        Assert.Empty(player.GetEvents("BuffAdd"));
    }

    private int Touch(FakePlayer player, BannerStone stone) => GetReplyCode(player, "touch", ("eid", stone.Id));

    [Fact]
    public void A_kite_lifts_only_a_hero_that_stands_beside_it()
    {
        Kite kite = FindEntity<Kite>();
        FakePlayer viewer = AddPlayer("Ash", position: kite.Position);
        FakePlayer player = AddPlayer("Wren", position: kite.Position + new Vector3(-12, 0, 0));
        Hero hero = player.Hero!;
        Vector3 start = hero.Position;
        Assert.Equal(Refusal.TOO_FAR, Fly());
        Assert.Equal(start, hero.Position);

        hero.Position = kite.Position + new Vector3(-1.5f, 0, 0);
        Assert.Equal(0, Fly());

        // The flight ends on a ledge above the kite.
        Assert.InRange(hero.Position.Y - kite.Position.Y, 2.5f, 5);
        SpObject change = viewer.GetEvents("EntityInfoChanged", hero).Single();
        Assert.Equal(kite.FlightId, change["extraAttr"]!["jumpId"]!.AsInt());

        int Fly() => GetReplyCode(player, "jump", ("jumpId", kite.FlightId));
    }

    [Fact]
    public void The_blessing_Tailwind_makes_a_hero_faster()
    {
        const float OWN_SPEED = 4.5f, SPEED_OF_BLESSING = 3;
        Hero hero = AddPlayer("Wren").Hero!;

        hero.Buffs.Add(TAILWIND, hero);
        Wait(0.1);

        Assert.Equal(OWN_SPEED + SPEED_OF_BLESSING, hero.Speed);
    }

    [Fact]
    public void With_the_blessing_Stones_Weight_a_hit_also_drops_a_stone_on_its_target()
    {
        Monster ram = FindMonster(MOSSRAM);
        FakePlayer player = AddPlayerBeside(ram);
        player.Hero!.Buffs.Add(STONES_WEIGHT, player.Hero);

        Attack(player, ram);
        Wait(0.5);

        // The stone takes 15 points and 2 % of the full health. Players see this damage as a change of health, which is
        // negative. The event has the field "revenge" for such changes.
        int stoneDamage = (int)MathF.Floor(15 + ram.MaxHealth * 0.02f);
        IEnumerable<int?> healthChanges = player.GetEvents("EntityDamage")
            .SelectMany(record => ProtoHelper.ToRecords(record["list"])).Select(entry => entry["revenge"]?.AsInt());
        Assert.Contains(-stoneDamage, healthChanges);
    }

    [Fact]
    public void The_blessing_Quick_Hands_halves_the_cooldown_of_a_skill()
    {
        // The cooldown takes 6 seconds without the blessing, so it takes 3 seconds now.
        FakePlayer player = AddPlayer("Wren");
        player.Hero!.Buffs.Add(QUICK_HANDS, player.Hero);
        Assert.Equal(SUCCESS, UseSkill(player, REAPING_TURN, step: 1));

        Wait(2);
        Assert.Equal(Refusal.NOT_NOW, UseSkill(player, REAPING_TURN, step: 1));

        Wait(1.2);
        Assert.Equal(SUCCESS, UseSkill(player, REAPING_TURN, step: 1));
    }

    [Fact]
    public void The_blessing_Rams_Coat_turns_a_hero_into_a_ram_which_can_only_charge()
    {
        FakePlayer player = AddPlayer("Wren");
        Hero hero = player.Hero!;
        hero.Wear(PONY);
        Request(player, "ride", ("isRiding", true));

        hero.Buffs.Add(RAMS_COAT, hero);

        // The hero has got off its horse, and can't get on again.
        Assert.Equal(1, hero.Riding.SpeedFactor);
        Assert.Equal(Refusal.NOT_NOW, GetReplyCode(player, "ride", ("isRiding", true)));
        Assert.Equal(Refusal.NOT_NOW, UseSkill(player, LUNGE, step: 1));
        Assert.Equal(SUCCESS, UseSkill(player, RAMS_CHARGE, step: 1));
    }

    [Fact]
    public void Monsters_stop_fighting_a_hidden_hero_which_stays_hidden_until_it_attacks_or_is_hit()
    {
        Monster ram = FindMonster(MOSSRAM);
        FakePlayer player = AddPlayerBeside(ram);
        Hero hero = player.Hero!;
        ram.TakeDamage(hero, 1);
        Assert.False(ram.IsAtPeace);

        hero.Buffs.Add(MIST_CLOAK, hero);
        Wait(0.2);
        Assert.True(ram.IsAtPeace);

        // The hero attacks.
        UseSkill(player, LUNGE, step: 1);
        Assert.False(hero.Data.IsHideState());

        // The monster hits the hero.
        hero.Buffs.Add(MIST_CLOAK, hero);
        Attacks.HitTargets(ram, new Skill(RAMS_BUTT, ram.ModelId), step: 2, bullet: 0, [hero]);
        Wait(World.STEP_TIME);
        Assert.False(hero.Data.IsHideState());
    }

    /// <summary>The client removes the hero's buffs by itself when it leaves a place.</summary>
    [Fact]
    public void A_hero_loses_its_buffs_when_it_goes_to_another_place()
    {
        FakePlayer player = AddPlayer("Wren");
        player.Hero!.Buffs.Add(RAMS_COAT, player.Hero);

        GoTo(player, HOLLOW);

        // As a ram, the hero couldn't use this skill.
        Assert.Equal(SUCCESS, UseSkill(player, LUNGE, step: 1));
    }
}

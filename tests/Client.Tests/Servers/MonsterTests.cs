using System.Numerics;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Server;

namespace Kestrun.Tests.Servers;

/// <summary>Tests how monsters behave on the server, and which events players receive about them.</summary>
public sealed class MonsterTests : ServerWorldTest
{
    [Fact]
    public void A_new_player_receives_the_entities_nearby_with_their_properties()
    {
        // These values come from the monster's row. Its health is "300 + playerLv * 60", with 1 as the level.
        const int LEVEL = 2, HEALTH = 300 + 60, SPEED = 3;

        FakePlayer player = AddPlayer("Wren");

        SpObject ram = player.GetEvents("EntityAdd").First(record => record["objId"]!.AsLong() == MOSSRAM);
        Assert.Equal(EntityType.Monster, ram["etype"]!.AsInt());
        Assert.Equal("Mossram", ram["name"]!.AsString());
        Assert.Equal(LEVEL, ram["level"]!.AsInt());
        SpObject attributes = FakePlayer.Decode("MonsterExtraInfo", ram["extra"]!)["extraAttr"]!;
        Assert.Equal(HEALTH, attributes["hp"]!.AsInt());
        Assert.Equal(HEALTH, attributes["hpMax"]!.AsInt());
        Assert.Equal(SPEED, attributes["speed"]!.AsInt());
        Assert.Contains(player.GetEvents("EntityAdd"), record => record["etype"]!.AsInt() == EntityType.Npc);
    }

    [Fact]
    public void An_attacked_monster_loses_health_and_fights_back()
    {
        Monster ram = FindMonster(MOSSRAM);
        FakePlayer player = AddPlayerBeside(ram);

        Attack(player, ram);
        Wait(0.5);
        Assert.True(ram.Health < ram.MaxHealth);
        Assert.Equal(ram.Health, player.GetEvents("EntityHp").Last()["hp"]!.AsInt());

        WaitUntil(() => player.Hero!.Health < player.Hero.MaxHealth);
        Assert.NotEmpty(player.GetEvents("EntitySkillNew", ram));
        // The player receives the damage of the attack once. Damage by the monster's buffs has no skill ("exprId").
        Wait(0.2);
        Assert.Single(player.GetDamageBy(ram), record => record["exprId"] is not null);
    }

    [Fact]
    public void A_defeated_monster_drops_an_item_and_its_body_disappears_later()
    {
        Monster ram = FindMonster(MOSSRAM);
        FakePlayer player = AddPlayerBeside(ram);

        ram.TakeDamage(player.Hero!, ram.MaxHealth);

        Assert.NotEmpty(player.GetEvents("EntityDie", ram));
        SpObject item = player.GetEvents("EntityAdd").Last();
        Assert.Equal(EntityType.Drop, item["etype"]!.AsInt());
        // This is the only item of a mossram that the hero can wear.
        Assert.Equal("Traveller's Hat", item["name"]!.AsString());
        Assert.Empty(player.GetEvents("EntityDel", ram));
        WaitUntil(() => player.GetEvents("EntityDel", ram).Any());
    }

    [Fact]
    public void A_new_monster_replaces_a_defeated_one_and_walks_in_from_far_away()
    {
        Monster ram = FindMonster(MOSSRAM);
        Vector3 home = ram.Position;
        FakePlayer player = AddPlayerBeside(ram);
        Monster[] oldMonsters = [.. Valley.Entities.OfType<Monster>()];

        ram.TakeDamage(player.Hero!, ram.MaxHealth);
        WaitUntil(() => Valley.Entities.OfType<Monster>().Except(oldMonsters).Any());

        Monster newMonster = Valley.Entities.OfType<Monster>().Except(oldMonsters).Single();
        float distance = newMonster.GetHorizontalDistance(player.Hero!.Position);
        Assert.True(distance > 8, $"the new monster appeared only {distance} m away");

        // It waits until clients have created it, and then walks home.
        Wait(MonsterRespawn.WAIT_TIME / 2);
        Assert.Null(newMonster.PathEnd);
        WaitUntil(() => newMonster.GetHorizontalDistance(home) < 4);

        // Only players who were there when it appeared see how it arrives.
        FakePlayer laterPlayer = AddPlayer("Ash", position: home);
        Assert.True(IsAppearing(player));
        Assert.False(IsAppearing(laterPlayer));

        bool IsAppearing(FakePlayer viewer)
        {
            SpObject extra = viewer.GetEvents("EntityAdd", newMonster).Single()["extra"]!;
            return FakePlayer.Decode("MonsterExtraInfo", extra)["isAppearing"]!.AsBoolean();
        }
    }

    /// <summary>It doesn't matter whose hit is the last one.</summary>
    [Fact]
    public void All_players_who_have_hit_a_monster_since_it_was_calm_get_experience_and_an_item()
    {
        Monster ram = FindMonster(MOSSRAM);
        FakePlayer helper = AddPlayer("Wren", position: ram.Position);
        FakePlayer killer = AddPlayer("Anna", position: ram.Position);
        FakePlayer leaver = AddPlayer("Mira", position: ram.Position);
        FakePlayer earlyAttacker = AddPlayer("Dov", position: ram.Position);
        FakePlayer spectator = AddPlayer("Odd", position: ram.Position);

        ram.TakeDamage(earlyAttacker.Hero!, 1);
        earlyAttacker.Hero!.Position = ram.Position + FarAway;
        WaitUntil(() => ram.Health == ram.MaxHealth && ram.IsAtPeace);

        foreach (FakePlayer attacker in (FakePlayer[])[leaver, helper, killer])
            ram.TakeDamage(attacker.Hero!, 1);
        LeaveForPlace(leaver, HOLLOW);
        ram.TakeDamage(killer.Hero!, ram.MaxHealth);

        Assert.All([helper, killer], player => Assert.Equal(ram.Level, player.Hero!.Role.Experience));
        Assert.All([leaver, earlyAttacker, spectator], player => Assert.Equal(0, player.Hero!.Role.Experience));
        DroppedItem[] items = [.. Valley.Entities.OfType<DroppedItem>()];
        Assert.Equal(2, items.Length);
        Assert.All([helper, killer], player => Assert.Single(items, item => item.CanBeTakenBy(player.Hero!)));
    }

    [Fact]
    public void A_monster_that_a_hit_has_lifted_neither_walks_nor_attacks_until_it_has_got_up()
    {
        const int UPDRAFT = 104;
        Monster ram = FindMonster(MOSSRAM);
        FakePlayer player = AddPlayerBeside(ram);

        // Step 1 only starts the skill. Step 2 hits the monster and lifts it.
        UseSkill(player, UPDRAFT, step: 1);
        UseSkill(player, UPDRAFT, step: 2, ram.Id);
        WaitUntil(() => ram.Health < ram.MaxHealth);
        // The monster would have to walk to reach the hero.
        player.Hero!.Position = Valley.Ground.FindNearest(ram.Position + new Vector3(0, 0, 6));
        Vector3 position = ram.Position;

        // Clients show it in the air and on the ground for 2.6 seconds.
        Wait(2.4);
        Assert.Equal(position, ram.Position);
        WaitUntil(() => ram.Position != position, maxSeconds: 2);
    }

    [Fact]
    public void A_monster_without_skills_takes_damage_and_recovers_but_never_attacks()
    {
        MonsterDistributeConfig spawn = Tables.GetSpawns<MonsterDistributeConfig>(VALLEY, "monster").First(row => row.configId == MOSSRAM);
        MonsterConfig row = Tables.Find<MonsterConfig>(ResourceDefine.MonsterCfg, MOSSRAM)!;
        // Create a mossram while its row has no skills.
        int[]? skills = row.skillIds;
        row.skillIds = null;
        var peacefulMonster = new Monster(World, spawn);
        row.skillIds = skills;
        Valley.Add(peacefulMonster);
        FakePlayer player = AddPlayerBeside(peacefulMonster);

        Attack(player, peacefulMonster);
        Wait(0.5);
        Assert.True(peacefulMonster.Health < peacefulMonster.MaxHealth);

        WaitUntil(() => peacefulMonster.Health == peacefulMonster.MaxHealth);
        Assert.Empty(player.GetEvents("EntitySkillNew", peacefulMonster));
    }

    [Fact]
    public void A_monster_that_is_attacked_far_from_its_home_fights_back()
    {
        Monster ram = FindMonster(MOSSRAM);
        // This is further away than a monster usually follows an enemy.
        ram.Position = Valley.Ground.FindNearest(ram.Position + new Vector3(0, 0, 24));
        FakePlayer player = AddPlayerBeside(ram);

        Attack(player, ram);

        WaitUntil(() => player.Hero!.Health < player.Hero.MaxHealth);
    }

    [Fact]
    public void A_monster_whose_enemy_has_gone_runs_home_and_recovers_there_after_a_while()
    {
        Monster ram = FindMonster(MOSSRAM);
        Vector3 home = ram.Position;
        FakePlayer player = AddPlayerBeside(ram);
        Attack(player, ram);
        WaitUntil(() => ram.Health < ram.MaxHealth);

        player.Hero!.Position = home + FarAway;
        WaitUntil(() => ram.GetHorizontalDistance(home) > 10);
        int healthAfterFight = ram.Health;

        // At home, it needs 8 seconds to calm down.
        WaitUntil(() => ram.GetHorizontalDistance(home) < 1);
        Wait(5);
        Assert.Equal(healthAfterFight, ram.Health);
        WaitUntil(() => ram.Health == ram.MaxHealth && ram.GetHorizontalDistance(home) < 4);
    }

    [Fact]
    public void A_hero_recovers_when_it_has_not_fought_for_a_while()
    {
        Monster ram = FindMonster(MOSSRAM);
        FakePlayer player = AddPlayer("Wren");
        Hero hero = player.Hero!;
        hero.TakeDamage(ram, hero.MaxHealth / 2);
        int healthAfterHit = hero.Health;

        // The recovery begins 6 seconds after the last hit, so it never begins here.
        for (int i = 0; i < 3; i++)
        {
            Wait(4);
            ram.TakeDamage(hero, 1);
        }
        Assert.True(hero.Health <= healthAfterHit);

        hero.Position = Valley.Ground.FindNearest(ram.Position + FarAway);
        WaitUntil(() => hero.Health == hero.MaxHealth);
        Assert.Equal(hero.Health, player.GetEvents("EntityHp", hero).Last()["hp"]!.AsInt());
    }

    [Fact]
    public void A_grazing_monster_walks_around_a_hero_in_its_way()
    {
        const float SECONDS = 300;
        Monster ram = FindMonster(MOSSRAM);
        Hero hero = AddPlayer("Wren", position: ram.Position + new Vector3(0, 0, 1.6f)).Hero!;

        Vector3 previousPosition = ram.Position;
        float walkedDistance = 0;
        float smallestDistance = float.MaxValue;
        for (int i = 0; i < SECONDS / World.STEP_TIME; i++)
        {
            World.Step();
            walkedDistance += ram.GetHorizontalDistance(previousPosition);
            previousPosition = ram.Position;
            smallestDistance = Math.Min(smallestDistance, ram.GetHorizontalDistance(hero.Position));
        }

        Assert.True(walkedDistance > 30, $"the monster walked only {walkedDistance} m");
        Assert.True(smallestDistance > 1, $"the monster came as near as {smallestDistance} m");
    }

    [Fact]
    public void A_walking_monster_walks_around_a_hero_that_steps_into_its_way()
    {
        const float LONG_WALK = 3.9f, DISTANCE_TO_HERO = 1.8f;
        Monster ram = FindMonster(MOSSRAM);
        Hero hero = AddPlayer("Wren").Hero!;
        for (int walk = 0; walk < 12; walk++)
        {
            // Wait until the monster begins a long walk.
            hero.Position = ram.Position + new Vector3(0, 0, 20);
            WaitUntil(() => ram.PathEnd is null);
            WaitUntil(() => ram.PathEnd is { } pathEnd && ram.GetHorizontalDistance(pathEnd) > LONG_WALK, maxSeconds: 900);
            Vector3 start = ram.Position;
            Vector3 end = ram.PathEnd!.Value;

            hero.Position = Vector3.Lerp(start, end, DISTANCE_TO_HERO / ram.GetHorizontalDistance(end));
            float smallestDistance = float.MaxValue;
            WaitUntil(() =>
            {
                smallestDistance = Math.Min(smallestDistance, ram.GetHorizontalDistance(hero.Position));
                return ram.PathEnd is null;
            });

            Assert.True(smallestDistance > 1, $"walk {walk}: the monster came as near as {smallestDistance} m");
            float distanceToEnd = ram.GetHorizontalDistance(end);
            Assert.True(distanceToEnd < 0.5f, $"walk {walk}: the monster stopped {distanceToEnd} m before the end");
        }
    }

    [Fact]
    public void A_walking_monster_stops_at_once_if_a_hero_steps_close_in_front_of_it()
    {
        const float DISTANCE = 0.9f, MIN_DISTANCE = 0.6f;
        Monster ram = FindMonster(MOSSRAM);
        Hero hero = AddPlayer("Wren").Hero!;
        List<float> smallestDistances = [];
        while (smallestDistances.Count < 300)
        {
            // Wait until the monster has begun a walk.
            hero.Position = ram.Position + new Vector3(0, 0, 20);
            WaitUntil(() => ram.PathEnd is null);
            Vector3 start = ram.Position;
            WaitUntil(() => ram.PathEnd is not null && ram.GetHorizontalDistance(start) > 0.3f);

            hero.Position = Valley.Ground.FindNearest(ram.Position + DISTANCE * ram.Forward);
            // Where the ground ends, the hero stands too near from the start. Try again then.
            if (ram.GetHorizontalDistance(hero.Position) < DISTANCE - 0.1f)
                continue;
            float smallestDistance = DISTANCE;
            WaitUntil(() =>
            {
                smallestDistance = Math.Min(smallestDistance, ram.GetHorizontalDistance(hero.Position));
                return ram.PathEnd is null;
            });
            smallestDistances.Add(smallestDistance);
        }

        int tooNearCount = smallestDistances.Count(distance => distance <= MIN_DISTANCE);
        Assert.True(tooNearCount == 0, $"the monster came too near {tooNearCount} times, once {smallestDistances.Min()} m");
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_resting_monster_moves_away_at_once_if_a_hero_steps_into_it(bool isUpset)
    {
        Monster ram = FindMonster(MOSSRAM);
        Hero hero = AddPlayer("Wren", position: ram.Position + FarAway).Hero!;
        if (isUpset)
            ram.TakeDamage(hero, 1);
        WaitUntil(() => ram.IsAtPeace && ram.PathEnd is null);

        hero.Position = ram.Position;

        WaitUntil(() => ram.GetHorizontalDistance(hero.Position) > 1, maxSeconds: 1);
        // An upset monster hasn't recovered its health yet.
        Assert.Equal(!isUpset, ram.Health == ram.MaxHealth);
    }

    /// <summary>
    /// The server repeats the position of a monster a moment after it has stopped. By then, the monster may be about to
    /// walk on, and clients would stop it.
    /// </summary>
    [Fact]
    public void Players_do_not_receive_that_a_monster_stands_still_when_it_has_a_new_path()
    {
        FakePlayer player = AddPlayer("Wren");
        // Bots disturb the monsters, so that these often stop and walk on.
        World.AddBots(8);
        for (float passed = 0; passed < 60; passed += World.STEP_TIME)
        {
            player.Events.Clear();
            World.Step();

            Assert.DoesNotContain(player.GetEvents("EntityMove"), record => StandsStill(record) &&
                Valley.Find(record["eid"]!.AsLong()) is Monster { PathEnd: not null });
        }

        static bool StandsStill(SpObject movement) =>
            ProtoHelper.ToVector3(movement, "curx", "cury", "curz") == ProtoHelper.ToVector3(movement, "tarx", "tary", "tarz");
    }

    [Fact]
    public void Heroes_and_monsters_that_stand_still_do_not_stand_inside_each_other()
    {
        // Entities stand inside each other if they overlap by more than a third of their width.
        float overlapDistance = Spacing.MIN_DISTANCE * 2 / 3;
        for (int i = 0; i < 30; i++)
            Valley.Add(BotHero.Create(World, i));
        AddPlayer("Wren", position: FindEntity<Monster>().Position);
        Wait(5);

        int standingCount = 0;
        int overlappingCount = 0;
        for (int second = 0; second < 120; second++)
        {
            Wait(1);
            WorldEntity[] standing = [.. Valley.Entities
                .Where(entity => entity is Hero or Monster { IsDead: false } && entity.PathEnd is null)];
            standingCount += standing.Length;
            overlappingCount += standing.Count(entity =>
                standing.Any(other => other != entity && other.GetHorizontalDistance(entity.Position) < overlapDistance));
        }

        // For a moment, an entity can stand inside another one.
        Assert.True(overlappingCount < standingCount / 50, $"{overlappingCount} of {standingCount} entities stood inside others");
    }

    [Fact]
    public void A_defeated_hero_becomes_a_ghost_and_can_then_get_up_at_the_shrine()
    {
        FakePlayer player = AddPlayer("Wren");
        Hero hero = player.Hero!;
        Assert.Equal(Refusal.NOT_NOW, GetReplyCode(player, "getUp"));

        hero.TakeDamage(FindEntity<Monster>(), hero.MaxHealth);
        Assert.NotEmpty(player.GetEvents("EntityDie", hero));
        Assert.False(hero.CanBeHit);
        Assert.Equal(Refusal.NOT_NOW, GetReplyCode(player, "getUp"));

        // The hero becomes a ghost after 2 seconds, and can get up after 3.
        Wait(3);
        Assert.Equal(1, player.GetEvents("EntityInfoChanged").Last()["extraAttr"]!["isSoul"]!.AsInt());
        Assert.False(hero.CanBeHit);
        Request(player, "getUp");
        Assert.Equal(hero.MaxHealth, hero.Health);
        Assert.Equal(Valley.ShrinePosition, hero.Position);
        Assert.Equal(["TransmitPosition", "EntityRevive"], player.Events.TakeLast(2).Select(entry => entry.Kind));
    }
}

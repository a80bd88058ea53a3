using System.Numerics;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Server;
using Newtonsoft.Json.Linq;

namespace Kestrun.Tests.Servers;

/// <summary>
/// Tests the server with table rows that the sample game doesn't have. All servers of this process would use these rows,
/// so no other tests with servers run at the same time.
/// </summary>
/// <remarks>
/// In these rows, a check box ('checkBox') is an area in which a skill looks for targets at a certain time. The damage
/// follows at the times of the hit boxes ('hitBox').
/// </remarks>
[Collection(Engine.Tests.WorldTest.NAME)]
public sealed class CustomRowTests : ServerWorldTest
{
    /// <summary>The key of all rows that these tests add.</summary>
    private const int TEST_ID = 601;

    private const int REAPING_TURN = 102;
    private const int KESTRELS_DIVE = 401;
    private const int RAMS_BUTT = 301;
    private const int RAMS_CHARGE = 311;
    private const int STUNNED = 201;

    /// <summary>The probability of a feature that always takes effect.</summary>
    private const int ALWAYS = 10_000;

    /// <summary>The hero Wren defeats a mossram. Its friend Ash stands beside it.</summary>
    /// <param name="owner">The name of the entity that has the feature.</param>
    /// <param name="trigger">
    /// What triggers the feature: for example, TIME_UP when some time has passed, CHECK_BOX when a skill has found targets.
    /// </param>
    /// <param name="target">
    /// Which entities get a buff from the feature. ALL_ATTACK stands for all enemies nearby, TARGET for the entity on the
    /// other side of the fight.
    /// </param>
    /// <param name="expectedNames">The names of the entities that have the buff in the end.</param>
    [Theory]
    [InlineData("Wren", FeaTriggerType.CREATE, EffectTargetType.SELF, "Wren")]
    [InlineData("Wren", FeaTriggerType.TIME_UP, EffectTargetType.SELF, "Wren")]
    [InlineData("Wren", FeaTriggerType.BEFORE_USE_SKILL, EffectTargetType.SELF, "Wren")]
    [InlineData("Wren", FeaTriggerType.USE_SKILL, EffectTargetType.SELF_TEAM, "Wren", "Ash")]
    [InlineData("Wren", FeaTriggerType.USE_SKILL, EffectTargetType.ALL_ATTACK, "Mossram")]
    [InlineData("Wren", FeaTriggerType.CHECK_BOX, EffectTargetType.TARGET_ENEMY, "Mossram")]
    [InlineData("Wren", FeaTriggerType.TARGET_DEAD, EffectTargetType.TEAM, "Wren", "Ash")]
    [InlineData("Wren", FeaTriggerType.PET_HURT, EffectTargetType.SELF, "Wren")]
    [InlineData("Mossram", FeaTriggerType.SELF_DEAD, EffectTargetType.TARGET, "Wren")]
    [InlineData("Mossram", FeaTriggerType.TIME_UP, EffectTargetType.ALL_PLAYER, "Wren", "Ash")]
    public void A_feature_starts_with_its_trigger_and_affects_its_targets(
        string owner, FeaTriggerType trigger, EffectTargetType target, params string[] expectedNames)
    {
        DefineBuff(BuffEffectType.Endure);
        DefineFeature(trigger, target);
        Monster ram = FindMonster(MOSSRAM);
        Hero hero = AddPlayerBeside(ram).Hero!;
        Hero friend = AddPlayer("Ash", position: hero.Position).Hero!;
        Fighter[] fighters = [hero, friend, ram];
        ram.Health = 1;

        // Let everything happen that can trigger a feature: time passes, the hero uses a skill, its kestrel hits the monster,
        // and the hero kills the monster. The monster can dodge, so one hit may not be enough.
        fighters.First(fighter => fighter.Name == owner).Data.featureData.AddFeature(TEST_ID, isCosPlay: false);
        Wait(0.6);
        hero.TriggerSkillFeatures(new Skill(LUNGE, hero.ModelId));
        Kestrel kestrel = hero.Kestrel!;
        Attacks.HitTargets(kestrel, new Skill(KESTRELS_DIVE, kestrel.ModelId), step: 1, bullet: 0, [ram]);
        while (!ram.IsDead)
        {
            Attacks.HitTargets(hero, new Skill(LUNGE, hero.ModelId), LUNGE_HIT_STEP, bullet: 0, [ram]);
            Wait(0.3);
        }

        Assert.Equal(expectedNames, fighters.Where(fighter => fighter.Buffs.Has(TEST_ID)).Select(fighter => fighter.Name));
    }

    [Fact]
    public void A_hit_does_not_hurt_an_invincible_hero_but_still_gives_it_buffs()
    {
        // The stunning feature belongs to the guardian. A ram's own feature gives a buff that takes some health.
        const int STUNNING_FEATURE = 201, DAMAGE_OF_BUFF = 90;
        DefineBuff(BuffEffectType.Invincible);
        Monster ram = FindMonster(MOSSRAM);
        FakePlayer player = AddPlayer("Wren", position: ram.Position);
        Hero hero = player.Hero!;
        hero.Buffs.Add(TEST_ID, hero);
        ram.Data.featureData.AddFeature(STUNNING_FEATURE, isCosPlay: false);

        Attacks.HitTargets(ram, new Skill(RAMS_BUTT, ram.ModelId), step: 2, bullet: 0, [hero]);
        Wait(0.5);

        Assert.Equal(hero.MaxHealth - DAMAGE_OF_BUFF, hero.Health);
        Assert.True(hero.Buffs.Has(STUNNED));
        SpObject hit = player.GetEvents("EntityDamage").Single(record => record["exprId"]?.AsInt() == RAMS_BUTT);
        Assert.True(ProtoHelper.ToRecords(hit["list"]).Single()["isDodge"]!.AsBoolean());
    }

    [Fact]
    public void A_hero_that_a_buff_turns_into_a_monster_has_the_skills_of_that_monster()
    {
        Hero hero = AddPlayer("Wren").Hero!;
        // The server stores the skills for each kind of monster, so test two kinds.
        foreach (int monster in (int[])[MOSSRAM, WINDLING])
        {
            DefineBuff(BuffEffectType.CosPlay, $"{monster}");
            hero.Buffs.Add(TEST_ID, hero);

            int monsterSkill = Tables.Find<MonsterConfig>(ResourceDefine.MonsterCfg, monster)!.skillIds![0];
            Assert.Contains(hero.Skills.All, skill => skill.Id == monsterSkill);

            hero.Buffs.Remove(TEST_ID);
        }
    }

    /// <param name="replacement">The skill that replaces the turn because of a buff.</param>
    /// <param name="isOwnSkill">True if the hero has this skill anyway.</param>
    [Theory]
    [InlineData(RAMS_CHARGE, false)]
    [InlineData(LUNGE, true)]
    public void A_replaced_skill_and_its_replacement_share_their_cooldown_unless_the_hero_has_both(int replacement, bool isOwnSkill)
    {
        // The turn has a cooldown of 6 seconds.
        FakePlayer player = AddPlayer("Wren");
        Hero hero = player.Hero!;
        Assert.Equal(isOwnSkill, hero.Skills.All.Any(skill => skill.Id == replacement));
        DefineBuff(BuffEffectType.ChangeSkill, $"{REAPING_TURN}", $"{replacement}");
        Assert.Equal(SUCCESS, UseSkill(player, REAPING_TURN, step: 1));
        hero.Buffs.Add(TEST_ID, hero);

        Wait(2);
        Assert.Equal(isOwnSkill ? SUCCESS : Refusal.NOT_NOW, UseSkill(player, replacement, step: 1));
        Wait(4);
        Assert.Equal(SUCCESS, UseSkill(player, replacement, step: 1));
    }

    [Fact]
    public void The_number_that_stands_for_no_replacement_does_not_count_as_a_skill()
    {
        // The buff replaces one skill. For all others, the server finds this number as the replacement.
        const int NO_REPLACEMENT = -1;
        FakePlayer player = AddPlayer("Wren");
        DefineBuff(BuffEffectType.ChangeSkill, $"{REAPING_TURN}", $"{RAMS_CHARGE}");
        player.Hero!.Buffs.Add(TEST_ID, player.Hero);

        Assert.Equal(Refusal.NOT_NOW, UseSkill(player, NO_REPLACEMENT, step: 1));
    }

    [Fact]
    public void A_place_starts_only_with_the_monsters_whose_rows_say_so()
    {
        Assert.Single(Tables.GetSpawns<MonsterDistributeConfig>(HOLLOW, "monster"));
        Assert.Empty(Tables.GetInitialSpawns<MonsterDistributeConfig>(HOLLOW, "monster"));
        Assert.Equal(
            Tables.GetInitialSpawns<MonsterDistributeConfig>(VALLEY, "monster").Count(),
            Valley.Entities.OfType<Monster>().Count());
    }

    /// <summary>This happens after an update that has made the place smaller.</summary>
    [Fact]
    public void A_hero_whose_last_position_has_no_ground_any_more_arrives_at_the_nearest_ground()
    {
        FakePlayer player = AddPlayer("Wren");
        Hero hero = player.Hero!;
        var lastPosition = new Vector3(0, 0, 500);
        hero.Position = lastPosition;

        LeaveForPlace(player, VALLEY);

        Vector3 nearestGround = Valley.Ground.FindNearest(lastPosition);
        Assert.Equal(0, hero.GetHorizontalDistance(nearestGround), 0.1f);
    }

    [Fact]
    public void The_health_of_a_monster_can_depend_on_the_levels_of_the_player_and_the_team()
    {
        DefineMonster(row => row["base_hpMax"] = "hpMax = 100 * teamLv + 20 * playerLv");

        Monster monster = CreateMonster(TEST_ID);

        // On the server, both levels are always 1.
        Assert.Equal(100 + 20, monster.Health);
        Assert.Equal(100 + 20, monster.MaxHealth);
    }

    /// <param name="box">Additional properties of the check box that looks for targets.</param>
    /// <param name="motion">Additional properties of the skill's motion.</param>
    [Theory]
    [InlineData("", "", false)]
    [InlineData("'targetCheck': true", "", true)]
    [InlineData("", "'offset': [{ 'time': 0.4, 'offset': [0, 0, 3], 'duration': 0.2 }]", true)]
    public void A_monster_hits_a_distant_target_only_if_its_skill_aims_or_leaps_at_it(string box, string motion, bool isHit)
    {
        DefineSkill($"'checkBox': [{{ 'time': 0.5, 'hitBoxCenter': [0, 1, 0], 'hitBoxSize': [1, 1, 1], {box} }}], {motion}");
        Monster ram = FindMonster(MOSSRAM);
        Hero hero = AddPlayer("Wren", position: ram.Position + new Vector3(0, 0, 3.5f)).Hero!;

        Attacks.UseSkill(ram, new Skill(TEST_ID, TEST_ID), hero);
        Wait(1);

        Assert.Equal(isHit, hero.Health < hero.MaxHealth);
    }

    [Fact]
    public void A_skill_for_the_own_team_gives_a_buff_to_friends_and_hurts_nobody()
    {
        const int TAILWIND = 101;
        // This skill finds all fighters nearby that are in the hero's team.
        DefineSkill("'checkBox': [{ 'time': 0.5, 'hitBoxCenter': [0, 1, 0], 'hitBoxSize': [9, 1, 9] }]", SelectType.SELF_TEAM);
        Monster ram = FindMonster(MOSSRAM);
        FakePlayer player = AddPlayerWithTestSkill(ram.Position);
        Hero hero = player.Hero!;
        Hero friend = AddPlayer("Ash", position: ram.Position).Hero!;
        // This feature of the hero gives a buff to all fighters that its skills find.
        DefineRow<FeatureListConfig>(ResourceDefine.FeatureCfg,
            new[] { new { id = TEST_ID, triggerOccasion = FeaTriggerType.CHECK_BOX, executeChance = ALWAYS, trueEffect = TEST_ID } });
        DefineRow<FeatureEffectConfig>(ResourceDefine.FeatureEffectCfg,
            new { id = TEST_ID, type = FeaEffectType.ADD_BUFF, value = $"{TAILWIND}", effectTarget = EffectTargetType.TARGET });
        // The hero has its skill from a transformation, so only the features of that transformation can start.
        hero.Data.featureData.AddFeature(TEST_ID, isCosPlay: true);

        // The client reports the monster, too, although the skill isn't meant for it.
        UseSkill(player, TEST_ID, step: 1, hero.Id, friend.Id, ram.Id);
        Wait(1);

        Assert.True(hero.Buffs.Has(TAILWIND));
        Assert.True(friend.Buffs.Has(TAILWIND));
        Assert.False(ram.Buffs.Has(TAILWIND));
        Assert.Equal(friend.MaxHealth, friend.Health);
        Assert.Equal(ram.MaxHealth, ram.Health);
    }

    [Fact]
    public void The_last_hit_of_a_very_long_skill_causes_damage()
    {
        // Step 1 only starts the skill, because its check box causes no damage. Step 2 finds the target after 6 seconds.
        DefineSkill("'checkBox': [{ 'time': 0, 'hurtRate': 0 }, { 'time': 6 }], 'hitBox': [{ 'time': 6.1 }]");
        Monster ram = FindMonster(MOSSRAM);
        FakePlayer player = AddPlayerWithTestSkill(ram.Position);

        UseSkill(player, TEST_ID, step: 1);
        Wait(6);
        UseSkill(player, TEST_ID, step: 2, ram.Id);
        Wait(0.3);

        Assert.True(ram.Health < ram.MaxHealth);
    }

    [Fact]
    public void A_skill_moves_a_hero_as_far_as_its_row_says_and_only_once()
    {
        const float DISTANCE = 9;
        DefineSkill(
            $"'checkBox': [{{ 'time': 0, 'hurtRate': 0 }}], 'offset': [{{ 'time': 0.1, 'offset': [0, 0, {DISTANCE}], 'duration': 0.5 }}]");
        FakePlayer player = AddPlayerWithTestSkill(Valley.ArrivalPosition);
        Hero hero = player.Hero!;

        Assert.Equal(0, ReportMovementBySkill());
        UseSkill(player, TEST_ID, step: 1);
        Assert.Equal(DISTANCE, ReportMovementBySkill(), 0.1f);
        Assert.Equal(0, ReportMovementBySkill());

        // Returns how far the server has moved the hero after the report.
        float ReportMovementBySkill()
        {
            // The server only checks the distance. In this direction, there is enough ground.
            Vector3 start = hero.Position;
            Request(player, "motionMove", ("pos", ProtoHelper.Vector3ToSpObj(start + new Vector3(0, 0, -DISTANCE))));
            return hero.GetHorizontalDistance(start);
        }
    }

    /// <summary>In a place where the hero is alone, its client starts the features.</summary>
    [Theory]
    [InlineData(VALLEY, 1)]
    [InlineData(HOLLOW, 0)]
    public void The_server_starts_the_features_of_a_hero_only_in_a_shared_place(int place, int expectedBuffs)
    {
        const int FEATURE_OF_DANCERS = 102;
        DefineBuff(BuffEffectType.Endure);
        DefineFeature(FeaTriggerType.CREATE, EffectTargetType.SELF);
        // Give this feature to all dancers, in place of one of their own.
        Dictionary<string, KxConfig> features = Tables.GetRows(ResourceDefine.FeatureCfg);
        KxConfig originalRow = features[$"{FEATURE_OF_DANCERS}"];
        features[$"{FEATURE_OF_DANCERS}"] = features[$"{TEST_ID}"];
        try
        {
            FakePlayer player = AddPlayer("Wren");
            LeaveForPlace(player, place);
            player.Events.Clear();

            Request(player, "enterComplete");

            Assert.Equal(expectedBuffs, player.GetEvents("BuffAdd").Count());
        }
        finally
        {
            features[$"{FEATURE_OF_DANCERS}"] = originalRow;
        }
    }

    [Fact]
    public void A_fighter_that_buffs_slow_by_more_than_its_speed_stands_still()
    {
        DefineBuff(BuffEffectType.PropChangeRevert, "speed = -10");
        FakePlayer player = AddPlayer("Wren");
        Hero hero = player.Hero!;
        Monster ram = FindMonster(MOSSRAM);
        hero.Buffs.Add(TEST_ID, hero);
        ram.Buffs.Add(TEST_ID, ram);

        // This request would fail if the server computed with a negative speed.
        RequestMove(player, hero.Position, hero.Position + Vector3.UnitX);

        Assert.Equal(0, hero.Speed);
        Assert.Equal(0, ram.Speed);
    }

    [Theory]
    [InlineData(BuffEffectType.LockMove, "")]
    // The mossram has a speed of 3.
    [InlineData(BuffEffectType.PropChangeRevert, "speed = -5")]
    public void A_grazing_monster_that_a_buff_stops_walks_again_when_the_buff_ends(int effectType, string value)
    {
        DefineBuff(effectType, value);
        Monster ram = FindMonster(MOSSRAM);
        // Time only passes while there are players.
        AddPlayer("Wren");
        WaitUntil(() => ram.PathEnd is not null);
        ram.Buffs.Add(TEST_ID, ram);
        Vector3 position = ram.Position;

        // The buff lasts for 10 seconds.
        Wait(9.5);
        Assert.Equal(0, ram.GetHorizontalDistance(position), 0.3f);
        WaitUntil(() => ram.GetHorizontalDistance(position) > 1);
    }

    /// <summary>The hero walks around as a ghost, which has a health of its own.</summary>
    [Fact]
    public void Other_players_do_not_see_how_a_buff_changes_the_health_of_a_ghost()
    {
        // The health of a new ghost.
        const int HEALTH_AT_FIRST = 1;
        // The buff adds 20 points of health in each second, also after the hero's defeat.
        DefineBuff(BuffEffectType.PropChange, "hp = 20", heartbeat: 1);
        FakePlayer player = AddPlayer("Wren"), viewer = AddPlayer("Ash");
        Hero hero = player.Hero!;
        Monster attacker = FindEntity<Monster>();
        hero.Buffs.Add(TEST_ID, hero);
        hero.TakeDamage(attacker, hero.MaxHealth);
        viewer.Events.Clear();

        Wait(9);

        Assert.True(hero.Defeat.IsGhost);
        Assert.True(hero.Health > HEALTH_AT_FIRST);
        Assert.Empty(viewer.GetEvents("EntityHp"));
        Assert.Empty(viewer.GetEvents("EntityDamage"));
    }

    [Fact]
    public void A_monster_has_the_features_of_its_skills()
    {
        // This feature gives its owner the buff as soon as the owner appears.
        DefineBuff(BuffEffectType.Endure);
        DefineFeature(FeaTriggerType.CREATE, EffectTargetType.SELF);
        InitiativeSkillLevelConfig level =
            Tables.GetAll<InitiativeSkillLevelConfig>(ResourceDefine.InitiativeSkillLvlCfg).First(row => row.exprId == RAMS_BUTT);
        level.addFeature = [TEST_ID];
        try
        {
            Monster ram = CreateMonster(MOSSRAM);
            Valley.Add(ram);

            Assert.True(ram.Buffs.Has(TEST_ID));
        }
        finally
        {
            level.addFeature = null;
        }
    }

    [Fact]
    public void All_skills_of_a_chain_have_the_type_of_the_first_one()
    {
        const int SECOND_LUNGE = 111, TYPE = 3, MODEL_OF_DANCERS = 1;
        Dictionary<string, KxConfig> skills = Tables.GetRows(ResourceDefine.InitiativeSkillCfg);
        skills[$"{LUNGE}"] = new InitiativeSkillConfig { id = LUNGE, type = TYPE };
        try
        {
            Assert.Equal(TYPE, new Skill(LUNGE, MODEL_OF_DANCERS).Type);
            Assert.Equal(TYPE, new Skill(SECOND_LUNGE, MODEL_OF_DANCERS).Type);
        }
        finally
        {
            skills.Remove($"{LUNGE}");
        }
    }

    [Fact]
    public void A_monster_attacks_with_the_skill_that_a_buff_gives_it()
    {
        Monster ram = FindMonster(MOSSRAM);
        FakePlayer player = AddPlayerBeside(ram);
        DefineBuff(BuffEffectType.ChangeSkill, $"{RAMS_BUTT}", $"{RAMS_CHARGE}");
        ram.Buffs.Add(TEST_ID, ram);

        ram.TakeDamage(player.Hero!, 1);
        WaitUntil(() => player.GetEvents("EntitySkillNew").Any());

        SpObject attack = player.GetEvents("EntitySkillNew").First();
        Assert.Equal(ram.Id, attack["eid"]!.AsLong());
        Assert.Equal(RAMS_CHARGE, attack["exprId"]!.AsInt());
    }

    [Fact]
    public void A_monster_that_a_buff_turns_into_another_one_attacks_with_the_motion_of_that_monster()
    {
        Monster windling = FindMonster(WINDLING);
        FakePlayer player = AddPlayerBeside(windling);
        Hero hero = player.Hero!;
        DefineBuff(BuffEffectType.CosPlay, $"{MOSSRAM}");
        windling.Buffs.Add(TEST_ID, windling);

        windling.TakeDamage(hero, 1);
        WaitUntil(() =>
        {
            // The windling stops as far away as usual, but its new motion only reaches targets right in front of it.
            hero.Position = windling.Position + windling.Forward;
            return player.GetDamageBy(windling).Any();
        });

        Assert.Equal(MOSSRAM, player.GetDamageBy(windling).Last()["modelId"]!.AsInt());
    }

    /// <param name="camp">-1 for the usual camp of monsters.</param>
    [Theory]
    [InlineData(-1, true)]
    [InlineData((int)Camp.Player, false)]
    public void A_monster_in_the_camp_of_players_is_not_their_enemy(int camp, bool isEnemy)
    {
        DefineMonster(row => row["monsterCamp"] = camp);
        Hero hero = AddPlayer("Wren").Hero!;
        Monster monster = CreateMonster(TEST_ID);
        hero.Place!.Add(monster);
        Assert.Equal(isEnemy, hero.Data.IsEnemy(monster.Data));
        Assert.Equal(isEnemy, monster.Data.IsEnemy(hero.Data));
        Assert.Equal(isEnemy, hero.IsEnemy(monster));
        Assert.Equal(isEnemy, monster.IsEnemy(hero));

        // Other monsters are enemies of such a monster. But monsters never fight back against each other.
        Monster ram = FindEntity<Monster>(other => other != monster);
        Assert.Equal(!isEnemy, ram.IsEnemy(monster));
        monster.TakeDamage(ram, 1);
        Assert.True(monster.IsAtPeace);
    }

    [Fact]
    public void A_hero_that_reaches_a_new_level_while_it_is_a_monster_has_the_new_properties_afterwards()
    {
        const int EXPERIENCE_FOR_LEVEL_2 = 6, HEALTH_ON_LEVEL_2 = 1100;
        DefineBuff(BuffEffectType.CosPlayProp, $"{MOSSRAM}");
        Hero hero = AddPlayer("Wren").Hero!;
        hero.Buffs.Add(TEST_ID, hero);
        hero.AddExperience(EXPERIENCE_FOR_LEVEL_2);
        Assert.Equal(2, hero.Data.propertyData.GetIntProp(PropDefine.level, withVariation: true));

        hero.Buffs.Remove(TEST_ID);

        Assert.Equal(2, hero.Level);
        Assert.Equal(HEALTH_ON_LEVEL_2, hero.MaxHealth);
        Assert.Equal(HEALTH_ON_LEVEL_2, hero.Health);
    }

    [Fact]
    public void A_feature_that_starts_when_a_monster_appears_affects_the_monster_and_those_nearby()
    {
        // This buff kills at once.
        DefineBuff(BuffEffectType.PropChange, "hp = 0 - hpMax");
        DefineFeature(FeaTriggerType.CREATE, EffectTargetType.ALL_MONSTER);
        DefineMonster(row => row["featureId"] = new JArray(TEST_ID));
        Monster ram = FindMonster(MOSSRAM);
        // Time only passes while there are players.
        AddPlayer("Wren");
        Wait(1);

        Monster monster = CreateMonster(TEST_ID, ram.Position);
        Valley.Add(monster);

        Assert.True(monster.IsDead);
        Assert.True(ram.IsDead);
    }

    /// <param name="recoveredPercent">The part of its health that the monster recovers each time.</param>
    /// <param name="interval">The seconds between two times.</param>
    [Theory]
    [InlineData(15, 0)]
    [InlineData(-15, 1)]
    public void A_monster_with_invalid_values_for_its_recovery_keeps_its_health(float recoveredPercent, float interval)
    {
        const int HEALTH = 100;
        DefineMonster(row =>
        {
            row["awayRecover"] = recoveredPercent;
            row["awayRecoverInterval"] = interval;
        });
        Monster monster = CreateMonster(TEST_ID);
        Valley.Add(monster);
        // The monster has lost some health, and isn't fighting any more.
        monster.Health = HEALTH;

        // Time only passes while there are players.
        AddPlayer("Wren");
        Wait(3);

        Assert.True(HEALTH < monster.MaxHealth);
        Assert.Equal(HEALTH, monster.Health);
    }

    [Fact]
    public void Skills_have_their_cooldown_again_after_a_buff_that_has_reduced_it_to_zero()
    {
        DefineBuff(BuffEffectType.SpeedUpCD, "0", heartbeat: 1);
        FakePlayer player = AddPlayer("Wren");
        Hero hero = player.Hero!;
        hero.Buffs.Add(TEST_ID, hero);
        Wait(1);
        hero.Buffs.Remove(TEST_ID);

        // The turn has a cooldown of 6 seconds.
        Assert.Equal(SUCCESS, UseSkill(player, REAPING_TURN, step: 1));
        Wait(2);
        Assert.Equal(Refusal.NOT_NOW, UseSkill(player, REAPING_TURN, step: 1));
    }

    [Fact]
    public void All_hits_after_one_check_box_together_do_not_exceed_its_damage()
    {
        // Step 2 finds the target, and two hits follow it. The first one already causes the whole damage of the step, as the
        // skill doesn't divide it. The check box of step 1 causes none.
        DefineSkill("'checkBox': [{ 'time': 0, 'hurtRate': 0 }, { 'time': 0.1 }], 'hitBox': [{ 'time': 0.2 }, { 'time': 0.5 }]");
        Hero hero = AddPlayer("Wren").Hero!;
        Attacks.HitTargets(FindEntity<Monster>(), new Skill(TEST_ID, TEST_ID), step: 2, bullet: 0, [hero]);

        Wait(0.2);
        int healthAfterFirstHit = hero.Health;
        Assert.True(healthAfterFirstHit < hero.MaxHealth);

        Wait(0.5);
        Assert.Equal(healthAfterFirstHit, hero.Health);
    }

    [Fact]
    public void A_hit_does_not_land_if_its_target_has_gone_to_another_place_by_then()
    {
        DefineSkill("'checkBox': [{ 'time': 0 }], 'hitBox': [{ 'time': 0.5 }]");
        FakePlayer player = AddPlayer("Wren");
        Hero hero = player.Hero!;
        Attacks.HitTargets(FindEntity<Monster>(), new Skill(TEST_ID, TEST_ID), step: 1, bullet: 0, [hero]);

        GoTo(player, HOLLOW);
        Wait(1);

        Assert.Equal(hero.MaxHealth, hero.Health);
    }

    /// <summary>
    /// Adds a player whose hero has the skill from <see cref="DefineSkill"/>, because a buff has turned it into the
    /// monster with this skill.
    /// </summary>
    private FakePlayer AddPlayerWithTestSkill(Vector3 position)
    {
        FakePlayer player = AddPlayer("Wren", position: position);
        DefineBuff(BuffEffectType.CosPlay, $"{TEST_ID}");
        player.Hero!.Buffs.Add(TEST_ID, player.Hero);
        return player;
    }

    private Monster CreateMonster(int kind, Vector3 position = default) =>
        new(World, new() { configId = kind, spawnPos = [position.X, position.Y, position.Z], spawnRot = [0, 0, 0] });

    /// <summary>Defines a skill, and a model and a monster that have it.</summary>
    /// <param name="motion">The properties of the skill's motion, as JSON.</param>
    private static void DefineSkill(string motion, SelectType selectType = SelectType.ENEMY)
    {
        DefineRow<ActionListConfig>(ResourceDefine.ActionCfg, JArray.Parse($"[{{ 'name': 'attack', {motion} }}]"));
        DefineRow<ExpreSkillConfig>(ResourceDefine.ExpreCfg,
            new { id = TEST_ID, actionName = "attack", triggerDistance = new[] { 0, 9, 360 }, selectType });
        DefineMonster(row =>
        {
            row["modelId"] = TEST_ID;
            row["skillIds"] = new JArray(TEST_ID);
        });
    }

    /// <summary>Defines a monster that differs from a mossram only by some values.</summary>
    private static void DefineMonster(Action<JObject> change)
    {
        var row = JObject.FromObject(Tables.Find<MonsterConfig>(ResourceDefine.MonsterCfg, MOSSRAM)!);
        row["configId"] = TEST_ID;
        change(row);
        DefineRow<MonsterConfig>(ResourceDefine.MonsterCfg, row);
    }

    /// <summary>Defines a feature that gives the buff from <see cref="DefineBuff"/> to its targets.</summary>
    private static void DefineFeature(FeaTriggerType trigger, EffectTargetType target)
    {
        // For the trigger TIME_UP, in milliseconds. Other triggers ignore it.
        const int PERIOD = 500;
        DefineRow<FeatureListConfig>(ResourceDefine.FeatureCfg, new[]
        {
            new { id = TEST_ID, triggerOccasion = trigger, triggerValue = PERIOD, executeChance = ALWAYS, trueEffect = TEST_ID },
        });
        DefineRow<FeatureEffectConfig>(ResourceDefine.FeatureEffectCfg,
            new { id = TEST_ID, type = FeaEffectType.ADD_BUFF, value = $"{TEST_ID}", effectTarget = target, area = 4 });
    }

    /// <summary>Defines a buff that lasts for 10 seconds and has one effect.</summary>
    /// <param name="heartbeat">The seconds after which the effect is repeated; 0 to apply it only once.</param>
    private static void DefineBuff(int effectType, string value1 = "", string value2 = "", float heartbeat = 0)
    {
        DefineRow<BuffConfig>(ResourceDefine.BuffCfg, new { id = TEST_ID, maxLayer = 1, duration = 10, buffEffectId = TEST_ID });
        DefineRow<BuffEffectConfig>(ResourceDefine.BuffEffectCfg, new[]
        {
            new { buffEffectId = TEST_ID, layer = 1, heartbeat, effectType, effectValue1 = value1, effectValue2 = value2 },
        });
    }

    private static void DefineRow<T>(string table, object row) where T : KxConfig =>
        Tables.GetRows(table)[$"{TEST_ID}"] = ConfigHelper.ParseConfig<T>(JToken.FromObject(row));
}

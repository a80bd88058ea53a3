using System.Numerics;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Server;
using Newtonsoft.Json.Linq;

namespace Kestrun.Tests.Servers;

/// <summary>
/// What comes on the server of rows that the valley doesn't have. All servers of the process get them, so no other one runs meanwhile.
/// </summary>
[Collection(Engine.Tests.WorldTest.NAME)]
public sealed class NewRowsTests : ValleyTest
{
    private const int ROW = 601;
    private const int LUNGE = 101, TURN = 102;
    private const int KESTRELS_DIVE = 401;
    private const int MOSSRAM = 21, BUTT = 301, CHARGE = 311;
    /// <summary>The Old Cairn's feature and buff, and what a ram's blow costs by its own.</summary>
    private const int STUNS = 201, STUNNED = 201, RAMMED = 90;

    /// <param name="owner">Who has the feature.</param>
    /// <param name="given">Who has its buff in the end.</param>
    [Theory]
    [InlineData("Wren", FeaTriggerType.CREATE, EffectTargetType.SELF, "Wren")]
    [InlineData("Wren", FeaTriggerType.TIME_UP, EffectTargetType.SELF, "Wren")]
    [InlineData("Wren", FeaTriggerType.BEFORE_USE_SKILL, EffectTargetType.SELF, "Wren")]
    [InlineData("Wren", FeaTriggerType.USE_SKILL, EffectTargetType.SELF_TEAM, "Wren Ash")]
    [InlineData("Wren", FeaTriggerType.USE_SKILL, EffectTargetType.ALL_ATTACK, "Mossram")]
    [InlineData("Wren", FeaTriggerType.CHECK_BOX, EffectTargetType.TARGET_ENEMY, "Mossram")]
    [InlineData("Wren", FeaTriggerType.TARGET_DEAD, EffectTargetType.TEAM, "Wren Ash")]
    [InlineData("Wren", FeaTriggerType.PET_HURT, EffectTargetType.SELF, "Wren")]
    [InlineData("Mossram", FeaTriggerType.SELF_DEAD, EffectTargetType.TARGET, "Wren")]
    [InlineData("Mossram", FeaTriggerType.TIME_UP, EffectTargetType.ALL_PLAYER, "Wren Ash")]
    public void Each_occasion_and_target_counts(string owner, FeaTriggerType occasion, EffectTargetType target, string given)
    {
        PutBuff(BuffEffectType.Endure);
        PutFeature(occasion, target);

        Monster ram = Find<Monster>(beast => beast.Name == "Mossram");
        Hero wren = Enter("Wren", place: ram.Position + new System.Numerics.Vector3(0, 0, 1.5f)).Hero!;
        Hero ash = Enter("Ash", place: wren.Position).Hero!;
        Fighter[] all = [wren, ash, ram];
        ram.Life = 1;
        all.First(one => one.Name == owner).Data.featureData.AddFeature(ROW, isCosPlay: false);
        Pass(0.6);
        wren.TriggerSkillFeatures(new Skill(LUNGE, wren.ModelId));
        Attacks.HitTargets(wren.Kestrel!, new Skill(KESTRELS_DIVE, wren.Kestrel!.ModelId), 1, 0, [ram]);
        while (!ram.IsDead)
        {
            Attacks.HitTargets(wren, new Skill(LUNGE, wren.ModelId), 2, 0, [ram]);
            Pass(0.3);
        }
        Assert.Equal(given, string.Join(' ', all.Where(one => one.Buffs.Has(ROW)).Select(one => one.Name)));
    }

    [Fact]
    public void Nothing_hurts_the_invincible_but_they_get_what_a_blow_gives()
    {
        PutBuff(BuffEffectType.Invincible);
        Monster ram = Find<Monster>(beast => beast.Name == "Mossram");
        Listener player = Enter("Wren", place: ram.Position);
        Hero wren = player.Hero!;
        wren.Buffs.Add(ROW, wren);
        ram.Data.featureData.AddFeature(STUNS, isCosPlay: false);
        Attacks.HitTargets(ram, new Skill(BUTT, ram.ModelId), 2, 0, [wren]);
        Pass(0.5);
        Assert.Equal((wren.MaxLife - RAMMED, true), (wren.Life, wren.Buffs.Has(STUNNED)));
        SpObject blow = player.All("EntityDamage").Single(told => told["exprId"]?.AsInt() == BUTT);
        Assert.True(ProtoHelper.ToRecords(blow["list"]).Single()["isDodge"]!.AsBoolean());
    }

    [Fact]
    public void Each_shape_has_skills_of_its_own()
    {
        Hero wren = Enter("Wren").Hero!;
        foreach (int beast in (int[])[21, 22])
        {
            PutBuff(BuffEffectType.CosPlay, $"{beast}");
            wren.Buffs.Add(ROW, wren);
            int own = Tables.Find<MonsterConfig>(ResourceDefine.MonsterCfg, beast)!.skillIds![0];
            Assert.Contains(wren.Skills.All, skill => skill.Id == own);
            wren.Buffs.Remove(ROW);
        }
    }

    /// <param name="standIn">What comes in the place of a turn, which rests for longer than a lunge.</param>
    [Theory]
    [InlineData(CHARGE, false)]
    [InlineData(LUNGE, true)]
    public void A_skill_rests_with_the_one_that_stands_in_for_it_unless_that_is_another_of_ones_own(int standIn, bool isOwn)
    {
        Listener wren = Enter("Wren");
        Assert.Equal(isOwn, wren.Hero!.Skills.All.Any(skill => skill.Id == standIn));
        PutBuff(BuffEffectType.ChangeSkill, $"{TURN}", $"{standIn}");
        Assert.Equal(0, Use(wren, TURN, 1));
        wren.Hero.Buffs.Add(ROW, wren.Hero);
        Pass(2);
        Assert.Equal(isOwn, Use(wren, standIn, 1) == 0);
        Pass(4);
        Assert.Equal(0, Use(wren, standIn, 1));
        Assert.NotEqual(0, Use(wren, -1, 1));
    }

    [Fact]
    public void Only_those_are_there_from_the_start_whose_rows_say_so()
    {
        Assert.Single(Tables.GetSpawns<MonsterDistributeConfig>(HOLLOW, "monster"));
        Assert.Empty(Tables.GetInitialSpawns<MonsterDistributeConfig>(HOLLOW, "monster"));
        Assert.Equal(
            Tables.GetInitialSpawns<MonsterDistributeConfig>(VALLEY, "monster").Count(),
            World.StartPlace.Entities.OfType<Monster>().Count());
    }

    /// <summary>As after an update that has made the place smaller.</summary>
    [Fact]
    public void Whoever_was_where_no_ground_is_any_more_comes_to_the_nearest()
    {
        Listener wren = Enter("Wren");
        wren.Hero!.Position = new(0, 0, 500);
        SetOut(wren, VALLEY);
        Assert.Equal(World.StartPlace.Ground.FindNearest(wren.Hero.Position).Z, wren.Hero.Position.Z, 0.1f);
    }

    [Fact]
    public void A_beast_whose_life_grows_with_a_team_lives()
    {
        var row = JObject.FromObject(Tables.Find<MonsterConfig>(ResourceDefine.MonsterCfg, MOSSRAM)!);
        row["base_hpMax"] = "hpMax = 100 * teamLv + 20 * playerLv";
        Put<MonsterConfig>(ResourceDefine.MonsterCfg, row);
        var beast = new Monster(World, new MonsterDistributeConfig { configId = ROW, spawnPos = [0, 0, 0], spawnRot = [0, 0, 0] });
        Assert.Equal((120, 120), (beast.Life, beast.MaxLife));
    }

    /// <param name="box">What is special about the box in which a ram's blow looks for somebody.</param>
    /// <param name="motion">And about the motion.</param>
    [Theory]
    [InlineData("", "", false)]
    [InlineData("'targetCheck': true", "", true)]
    [InlineData("", "'offset': [{ 'time': 0.4, 'offset': [0, 0, 3], 'duration': 0.2 }]", true)]
    public void A_beast_meets_whom_it_aims_or_leaps_at(string box, string motion, bool isMet)
    {
        PutBeast($"'checkBox': [{{ 'time': 0.5, 'hitBoxCenter': [0, 1, 0], 'hitBoxSize': [1, 1, 1], {box} }}], {motion}");
        Monster ram = Find<Monster>(beast => beast.Name == "Mossram");
        Hero wren = Enter("Wren", place: ram.Position + new Vector3(0, 0, 3.5f)).Hero!;
        ram.KnockDown(0);
        Attacks.UseSkill(ram, new Skill(ROW, ROW), wren);
        Pass(1);
        Assert.Equal(isMet, wren.Life < wren.MaxLife);
    }

    [Fact]
    public void A_skill_for_friends_gives_them_something_and_hurts_nobody()
    {
        const int TAILWIND = 101;
        PutBeast("'checkBox': [{ 'time': 0.5, 'hitBoxCenter': [0, 1, 0], 'hitBoxSize': [9, 1, 9] }]", SelectType.SELF_TEAM);
        Monster ram = Find<Monster>(beast => beast.Name == "Mossram");
        Listener wren = EnterAsBeast(ram.Position);
        Hero hero = wren.Hero!, ash = Enter("Ash", place: ram.Position).Hero!;
        Put<FeatureListConfig>(ResourceDefine.FeatureCfg,
            new[] { new { id = ROW, triggerOccasion = FeaTriggerType.CHECK_BOX, executeChance = 10000, trueEffect = ROW } });
        Put<FeatureEffectConfig>(ResourceDefine.FeatureEffectCfg,
            new { id = ROW, type = FeaEffectType.ADD_BUFF, value = $"{TAILWIND}", effectTarget = EffectTargetType.TARGET });
        hero.Data.featureData.AddFeature(ROW, isCosPlay: true);
        Use(wren, ROW, 1, hero.Id, ash.Id, ram.Id);
        Pass(1);
        Assert.Equal([true, true, false], new Fighter[] { hero, ash, ram }.Select(one => one.Buffs.Has(TAILWIND)));
        Assert.Equal((ash.MaxLife, ram.MaxLife), (ash.Life, ram.Life));
    }

    [Fact]
    public void A_skill_strikes_to_its_end_however_long_it_takes()
    {
        PutBeast("'checkBox': [{ 'time': 0, 'hurtRate': 0 }, { 'time': 6 }], 'hitBox': [{ 'time': 6.1 }]");
        Monster ram = Find<Monster>(beast => beast.Name == "Mossram");
        Listener wren = EnterAsBeast(ram.Position);
        Use(wren, ROW, 1);
        Pass(6);
        Use(wren, ROW, 2, ram.Id);
        Pass(0.3);
        Assert.True(ram.Life < ram.MaxLife);
    }

    [Fact]
    public void A_skill_takes_a_hero_as_far_as_its_row_says_and_only_once()
    {
        PutBeast("'checkBox': [{ 'time': 0, 'hurtRate': 0 }], 'offset': [{ 'time': 0.1, 'offset': [0, 0, 9], 'duration': 0.5 }]");
        Listener wren = EnterAsBeast(World.StartPlace.ArrivalPosition);
        Hero hero = wren.Hero!;
        Assert.Equal(0, Leap());
        Use(wren, ROW, 1);
        Assert.Equal(9, Leap(), 0.1f);
        Assert.Equal(0, Leap());

        float Leap()
        {
            Vector3 start = hero.Position;
            Ask(wren, "motionMove", ("pos", ProtoHelper.Vector3ToSpObj(start + new Vector3(0, 0, -9))));
            return hero.DistanceTo(start);
        }
    }

    [Theory]
    [InlineData(VALLEY)]
    [InlineData(HOLLOW)]
    public void What_a_hero_does_from_the_beginning_he_does_in_each_place_where_his_client_leaves_it_to_the_server(int place)
    {
        const int LUNGES = 102;
        PutBuff(BuffEffectType.Endure);
        Put<FeatureEffectConfig>(ResourceDefine.FeatureEffectCfg,
            new { id = ROW, type = FeaEffectType.ADD_BUFF, value = $"{ROW}", effectTarget = EffectTargetType.SELF });
        Dictionary<string, KxConfig> features = Tables.GetRows(ResourceDefine.FeatureCfg);
        KxConfig usual = features[$"{LUNGES}"];
        Put<FeatureListConfig>(ResourceDefine.FeatureCfg,
            new[] { new { id = ROW, triggerOccasion = FeaTriggerType.CREATE, executeChance = 10000, trueEffect = ROW } });
        features[$"{LUNGES}"] = features[$"{ROW}"];
        try
        {
            Listener wren = Enter("Wren");
            SetOut(wren, place);
            wren.Heard.Clear();
            Ask(wren, "enterComplete");
            Assert.Equal(place == VALLEY ? 1 : 0, wren.All("BuffAdd").Count());
        }
        finally
        {
            features[$"{LUNGES}"] = usual;
        }
    }

    [Fact]
    public void Who_is_slowed_by_more_than_he_has_stands_and_stays_in_the_game()
    {
        PutBuff(BuffEffectType.PropChangeRevert, "speed = -10");
        Listener wren = Enter("Wren");
        Monster ram = Find<Monster>(beast => beast.Name == "Mossram");
        foreach (Fighter slow in new Fighter[] { wren.Hero!, ram })
            slow.Buffs.Add(ROW, slow);
        Vector3 start = wren.Hero!.Position;
        Ask(wren, "move", ("curpos", ProtoHelper.Vector3ToSpObj(start)),
            ("tarpos", ProtoHelper.Vector3ToSpObj(start + Vector3.UnitX)), ("speed", 450L), ("skilling", 0));
        Assert.Equal((0, 0), (wren.Hero.Speed, ram.Speed));
    }

    [Theory]
    [InlineData(BuffEffectType.LockMove, "")]
    [InlineData(BuffEffectType.PropChangeRevert, "speed = -5")]
    public void A_grazing_ram_that_is_held_for_a_while_goes_on_then(int effect, string value)
    {
        PutBuff(effect, value);
        Monster ram = Find<Monster>(beast => beast.Name == "Mossram");
        Enter("Wren", place: ram.Position + new Vector3(0, 0, 12));
        Until(() => ram.PathEnd is not null);
        ram.Buffs.Add(ROW, ram);
        Vector3 place = ram.Position;
        Pass(9.5);
        Assert.Equal(0, ram.DistanceTo(place), 0.3f);
        Until(() => ram.DistanceTo(place) > 1);
    }

    /// <summary>He walks as a shade meanwhile, and a buff gives him life.</summary>
    [Fact]
    public void Others_see_the_fallen_lie_there_whatever_buffs_they_have()
    {
        PutBuff(BuffEffectType.PropChange, "hp = 20", heartbeat: 1);
        Listener wren = Enter("Wren"), ash = Enter("Ash");
        wren.Hero!.TakeDamage(Find<Monster>(), wren.Hero.MaxLife - 1);
        wren.Hero.Buffs.Add(ROW, wren.Hero);
        wren.Hero.TakeDamage(Find<Monster>(), wren.Hero.MaxLife);
        ash.Heard.Clear();
        Pass(9);
        Assert.True(wren.Hero.Defeat.IsGhost);
        Assert.Empty(ash.All("EntityHp"));
        Assert.Empty(ash.All("EntityDamage"));
    }

    /// <summary>As heroes have it, whichever part of a chain they are in.</summary>
    [Fact]
    public void What_a_skill_brings_along_beasts_have_too_and_its_type_all_that_follows_it()
    {
        const int FOLLOWING = 111, KIND = 3;
        PutBuff(BuffEffectType.Endure);
        PutFeature(FeaTriggerType.CREATE, EffectTargetType.SELF);
        InitiativeSkillLevelConfig butt =
            Tables.GetAll<InitiativeSkillLevelConfig>(ResourceDefine.InitiativeSkillLvlCfg).First(row => row.exprId == BUTT);
        Dictionary<string, KxConfig> kinds = Tables.GetRows(ResourceDefine.InitiativeSkillCfg);
        kinds[$"{LUNGE}"] = new InitiativeSkillConfig { id = LUNGE, type = KIND };
        butt.addFeature = [ROW];
        try
        {
            var ram = new Monster(World, new MonsterDistributeConfig { configId = MOSSRAM, spawnPos = [0, 0, 0], spawnRot = [0, 0, 0] });
            World.StartPlace.Add(ram);
            Assert.True(ram.Buffs.Has(ROW));
            Assert.Equal((KIND, KIND), (new Skill(LUNGE, DANCER).Type, new Skill(FOLLOWING, DANCER).Type));
        }
        finally
        {
            butt.addFeature = null;
            kinds.Remove($"{LUNGE}");
        }
    }

    [Fact]
    public void A_beast_strikes_as_buffs_will_have_it()
    {
        Monster ram = Find<Monster>(beast => beast.Name == "Mossram"), windling = Find<Monster>(beast => beast.Name == "Windling");
        Listener wren = Enter("Wren", place: ram.Position + new Vector3(0, 0, 1.5f));
        PutBuff(BuffEffectType.ChangeSkill, $"{BUTT}", $"{CHARGE}");
        ram.Buffs.Add(ROW, ram);
        ram.TakeDamage(wren.Hero!, 1);
        Until(() => wren.All("EntitySkillNew").Any());
        Assert.Equal((ram.Id, CHARGE), Tell(wren.All("EntitySkillNew").First(), "exprId"));

        wren.Hero!.Position = windling.Position + new Vector3(0, 0, 1.5f);
        PutBuff(BuffEffectType.CosPlay, $"{MOSSRAM}");
        windling.Buffs.Add(ROW, windling);
        windling.TakeDamage(wren.Hero, 1);
        Until(() =>
        {
            // It doesn't know that it has to come nearer now.
            wren.Hero.Position = windling.Position + windling.Forward;
            return wren.All("EntityDamage").Any(told => told["eid"]!.AsLong() == windling.Id);
        });
        Assert.Equal((windling.Id, MOSSRAM), Tell(wren.All("EntityDamage").Last(), "modelId"));

        static (long, int) Tell(SpObject told, string what) => (told["eid"]!.AsLong(), told[what]!.AsInt());
    }

    [Theory]
    [InlineData(-1, true)]
    [InlineData((int)Camp.Player, false)]
    public void A_beast_of_the_players_camp_is_nobodys_foe(int camp, bool isFoe)
    {
        var row = JObject.FromObject(Tables.Find<MonsterConfig>(ResourceDefine.MonsterCfg, MOSSRAM)!);
        (row["configId"], row["monsterCamp"]) = (ROW, camp);
        Put<MonsterConfig>(ResourceDefine.MonsterCfg, row);
        Hero wren = Enter("Wren").Hero!;
        var beast = new Monster(World, new MonsterDistributeConfig { configId = ROW, spawnPos = [0, 0, 0], spawnRot = [0, 0, 0] });
        wren.Place!.Add(beast);
        Assert.Equal((isFoe, isFoe), (wren.Data.IsEnemy(beast.Data), beast.Data.IsEnemy(wren.Data)));
        Assert.Equal((isFoe, isFoe), (wren.IsEnemy(beast), beast.IsEnemy(wren)));

        // A blow that was meant for a hero hurts it, and it doesn't mind.
        Monster ram = World.StartPlace.Entities.OfType<Monster>().First(other => other != beast);
        Assert.Equal(!isFoe, ram.IsEnemy(beast));
        beast.TakeDamage(ram, 1);
        Assert.True(beast.IsAtPeace);
    }

    [Fact]
    public void Who_rises_a_level_in_another_shape_has_what_comes_with_it_afterwards()
    {
        PutBuff(BuffEffectType.CosPlayProp, $"{MOSSRAM}");
        Hero wren = Enter("Wren").Hero!;
        wren.Buffs.Add(ROW, wren);
        wren.AddExperience(6);
        Assert.Equal(2, wren.Data.propertyData.GetIntProp(PropDefine.level, true));
        wren.Buffs.Remove(ROW);
        Assert.Equal((2, 1100, 1100), (wren.Level, wren.MaxLife, wren.Life));
    }

    [Fact]
    public void What_a_beast_does_at_its_birth_befalls_itself_and_who_is_near()
    {
        PutBeast("");
        PutBuff(BuffEffectType.PropChange, "hp = 0 - hpMax");
        PutFeature(FeaTriggerType.CREATE, EffectTargetType.ALL_MONSTER);
        Tables.Find<MonsterConfig>(ResourceDefine.MonsterCfg, ROW)!.featureId = [ROW];
        Monster ram = Find<Monster>(beast => beast.Name == "Mossram");
        // For nobody no time passes.
        Enter("Wren");
        Pass(1);
        Vector3 place = ram.Position;
        var beast = new Monster(World, new() { configId = ROW, spawnPos = [place.X, place.Y, place.Z], spawnRot = [0, 0, 0] });
        World.StartPlace.Add(beast);
        Assert.Equal((true, true), (beast.IsDead, ram.IsDead));
    }

    [Theory]
    [InlineData(15, 0)]
    [InlineData(-15, 1)]
    public void A_beast_without_a_rhythm_gets_no_life_back_and_loses_none(float part, float interval)
    {
        PutBeast("");
        MonsterConfig row = Tables.Find<MonsterConfig>(ResourceDefine.MonsterCfg, ROW)!;
        (row.awayRecover, row.awayRecoverInterval) = (part, interval);
        Enter("Wren");
        var beast = new Monster(World, new() { configId = ROW, spawnPos = [0, 0, 0], spawnRot = [0, 0, 0] });
        World.StartPlace.Add(beast);
        beast.Life = 100;
        Pass(3);
        Assert.Equal(100, beast.Life);
    }

    [Fact]
    public void Skills_rest_again_after_a_buff_that_lets_them_do_so_for_no_time_at_all()
    {
        PutBuff(BuffEffectType.SpeedUpCD, "0", heartbeat: 1);
        Listener wren = Enter("Wren");
        wren.Hero!.Buffs.Add(ROW, wren.Hero);
        Pass(1);
        wren.Hero.Buffs.Remove(ROW);
        Assert.Equal(0, Use(wren, TURN, 1));
        Pass(2);
        Assert.NotEqual(0, Use(wren, TURN, 1));
    }

    [Fact]
    public void All_blows_after_a_box_cost_no_more_than_its_damage()
    {
        PutBeast("'checkBox': [{ 'time': 0, 'hurtRate': 0 }, { 'time': 0.1 }], 'hitBox': [{ 'time': 0.2 }, { 'time': 0.5 }]");
        Hero wren = Enter("Wren").Hero!;
        Attacks.HitTargets(Find<Monster>(), new Skill(ROW, ROW), 2, 0, [wren]);
        Pass(0.2);
        int left = wren.Life;
        Assert.True(left < wren.MaxLife);
        Pass(0.5);
        Assert.Equal(left, wren.Life);
    }

    [Fact]
    public void Who_goes_elsewhere_before_a_blow_lands_leaves_it_behind()
    {
        PutBeast("'checkBox': [{ 'time': 0 }], 'hitBox': [{ 'time': 0.5 }]");
        Listener wren = Enter("Wren");
        Attacks.HitTargets(Find<Monster>(), new Skill(ROW, ROW), 1, 0, [wren.Hero!]);
        SetOut(wren, HOLLOW);
        Ask(wren, "enterComplete");
        Pass(1);
        Assert.Equal(wren.Hero!.MaxLife, wren.Hero.Life);
    }

    /// <summary>Somebody in the shape of the beast of the last row.</summary>
    private Listener EnterAsBeast(Vector3 place)
    {
        Listener wren = Enter("Wren", place: place);
        PutBuff(BuffEffectType.CosPlay, $"{ROW}");
        wren.Hero!.Buffs.Add(ROW, wren.Hero);
        return wren;
    }

    /// <summary>One with a skill and a model of its own.</summary>
    /// <param name="motion">That of the skill.</param>
    private static void PutBeast(string motion, SelectType selectType = SelectType.ENEMY)
    {
        Put<ActionListConfig>(ResourceDefine.ActionCfg, JArray.Parse($"[{{ 'name': 'attack', {motion} }}]"));
        Put<ExpreSkillConfig>(ResourceDefine.ExpreCfg,
            new { id = ROW, actionName = "attack", triggerDistance = new[] { 0, 9, 360 }, selectType });
        var row = JObject.FromObject(Tables.Find<MonsterConfig>(ResourceDefine.MonsterCfg, MOSSRAM)!);
        (row["configId"], row["modelId"], row["skillIds"]) = (ROW, ROW, new JArray(ROW));
        Put<MonsterConfig>(ResourceDefine.MonsterCfg, row);
    }

    private static void PutFeature(FeaTriggerType occasion, EffectTargetType target)
    {
        Put<FeatureListConfig>(ResourceDefine.FeatureCfg,
            new[] { new { id = ROW, triggerOccasion = occasion, triggerValue = 500, executeChance = 10000, trueEffect = ROW } });
        Put<FeatureEffectConfig>(ResourceDefine.FeatureEffectCfg,
            new { id = ROW, type = FeaEffectType.ADD_BUFF, value = $"{ROW}", effectTarget = target, area = 4 });
    }

    private static void PutBuff(int effectType, string value = "", string other = "", float heartbeat = 0)
    {
        Put<BuffConfig>(ResourceDefine.BuffCfg, new { id = ROW, maxLayer = 1, duration = 10, buffEffectId = ROW });
        Put<BuffEffectConfig>(ResourceDefine.BuffEffectCfg,
            new[] { new { buffEffectId = ROW, layer = 1, heartbeat, effectType, effectValue1 = value, effectValue2 = other } });
    }

    private static void Put<T>(string table, object row) where T : KxConfig =>
        Tables.GetRows(table)[$"{ROW}"] = ConfigHelper.ParseConfig<T>(JToken.FromObject(row));
}

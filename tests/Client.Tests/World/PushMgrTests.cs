using System.Globalization;
using System.Numerics;
using Kestrun.Config;
using Kestrun.Data;
using static Kestrun.Data.PushMgr;

namespace Kestrun.Tests;

/// <summary>
/// The server's events for this player only. The tests about damage use an attack with two hits, which have 60 % and 50 %
/// of the damage. The second hit gets only what the first one has left.
/// </summary>
public sealed class PushMgrTests : ServerEventTest
{
    private const long ID = 77;
    private const int SKILL = 7;
    private const int MODEL = 8;

    // The frames in which the two hits of the attack are shown. The second hit comes ten frames after the first one, but the
    // message has already taken four of them.
    private const int FIRST_HIT_FRAME = 1;
    private const int SECOND_HIT_FRAME = 10 - 4;

    /// <summary>The numbers that were shown, each with its frame and its type, for example "1: 600 HURT".</summary>
    private readonly List<string> mNumbers = [];
    private int mFrame;

    public PushMgrTests()
    {
        ReplaceTable(ResourceDefine.ExpreCfg, $$"""{ "{{SKILL}}": { "id": {{SKILL}}, "actionName": "attack" } }""");
        ReplaceTable(ResourceDefine.ActionCfg, $$"""
            { "{{MODEL}}": [{ "name": "attack", "checkBox": [{ "time": 0 }], "hitBox": [
                { "time": 0, "hurtRate": 0.6 }, { "time": 0.35, "hurtRate": 0.5 }] }] }
            """);
        EventDispatcher.Instance.Register(
            KxEventType.OnRoleDamage, args => mNumbers.Add(Describe(mFrame, args[2]!, (DamageType)(int)args[3]!)));
    }

    private static string Describe(int frame, object value, DamageType type) => $"{frame}: {value} {type}";

    [Fact]
    public void Many_events_are_spread_over_several_frames()
    {
        const int MAX_EVENTS_PER_FRAME = 200, REST = 50;
        for (int i = 0; i < 2 * MAX_EVENTS_PER_FRAME + REST; i++)
            Server.AddEvent(PushType.EntityDrawBox, ("eid", i));
        Server.Send();

        SendAndRun();
        Assert.Equal(MAX_EVENTS_PER_FRAME + REST, Scene.GetPushCacheCount());
        SendAndRun();
        Assert.Equal(REST, Scene.GetPushCacheCount());
        SendAndRun();
        Assert.Equal(0, Scene.GetPushCacheCount());
    }

    /// <summary>
    /// The attack has two hits. The first one causes 60 % of the damage in frame 1, and the second one the rest in frame 6.
    /// </summary>
    /// <param name="values">The values of the hit in the server's event.</param>
    /// <param name="numbers">The numbers that are shown, each with its frame and its type.</param>
    [Theory]
    [InlineData("damage 1000", "1: 600 HURT, 6: 400 HURT")]
    [InlineData("damage 5000000000", "1: 3000000000 HURT, 6: 2000000000 HURT")]
    [InlineData("damage 1000 isCrit 1 isRout 1", "1: 600 ROUT_CRIT, 6: 400 ROUT_CRIT")]
    // In a fight between players, the seventh attribute has made this hit stronger.
    [InlineData("damage 1000 isCrit 1 pvpAttr 7", "1: 600 WX_HURT, 6: 400 WX_HURT")]
    [InlineData("damage 1000 isBlock 1", "1: 600 HURT, 1: 600 BLOCK, 6: 400 HURT, 6: 400 BLOCK")]
    [InlineData("damage 1000 isDodge 1 isBlock 1", "1: 0 DODGE, 6: 0 DODGE")]
    // Returned damage ("revenge") isn't divided between the two hits. Each of them shows all of it, in the first frame.
    [InlineData("revenge -3", "1: -3 HURT, 1: -3 HURT")]
    [InlineData("revenge 3", "1: 3 CURE, 1: 3 CURE")]
    public void Damage_is_shown_when_each_hit_of_the_attack_lands(string values, string numbers)
    {
        var monster = AddEntity<MonsterData>(ID, EntityType.Monster);
        int reactions = 0;
        monster.coreData.behitBox.Bind(_ => reactions++);

        AddDamageEvent(ID, [.. values.Split(' ').Chunk(2).Select(pair => (pair[0], ParseValue(pair[0], pair[1])))]);
        Play(frames: 8);

        Assert.Equal(numbers, string.Join(", ", mNumbers));
        // The target reacts to each hit that has caused damage.
        bool hasDamage = values.StartsWith("damage") && !values.Contains("isDodge");
        Assert.Equal(hasDamage ? 2 : 0, reactions);

        static object ParseValue(string name, string value) => name switch
        {
            "damage" => long.Parse(value, CultureInfo.InvariantCulture),
            "revenge" or "pvpAttr" => int.Parse(value, CultureInfo.InvariantCulture),
            _ => true,
        };
    }

    [Fact]
    public void Damage_to_the_hero_has_its_own_type_and_is_not_shown_in_the_next_scene()
    {
        AddDamageEvent(HERO, ("damage", 1000), ("isCrit", true));
        Play(frames: 1);

        Scene.DoChangeBefore();
        Play(frames: 8);

        // The first hit has 60 % of the damage. The second one would come in the next scene.
        Assert.Equal([Describe(FIRST_HIT_FRAME, 600, DamageType.HERO_HURT)], mNumbers);
    }

    [Fact]
    public void An_error_while_one_hit_is_shown_does_not_stop_the_others()
    {
        const long OTHER = ID + 1;
        ExpectErrors($"PushMgr: the damage to {ID} can't be shown");
        AddEntity<MonsterData>(ID, EntityType.Monster).coreData.behitBox.Bind(_ => throw new IOException("test error"));
        AddEntity<MonsterData>(OTHER, EntityType.Monster);

        AddDamageEvent(OTHER, ("damage", 10));
        AddDamageEvent(ID, ("damage", 20));
        Play(frames: 8);

        // The first hit has 60 % of the damage, and the second one the rest. The numbers appear before the error, and those
        // of the latest event come first.
        Assert.Equal(
            [
                Describe(FIRST_HIT_FRAME, 12, DamageType.HURT), Describe(FIRST_HIT_FRAME, 6, DamageType.HURT),
                Describe(SECOND_HIT_FRAME, 8, DamageType.HURT), Describe(SECOND_HIT_FRAME, 4, DamageType.HURT),
            ],
            mNumbers);
    }

    [Fact]
    public void The_server_can_correct_the_heros_position_except_during_a_jump()
    {
        HeroData hero = Scene.GetHeroData()!;
        AddPositionEvent(1);
        SendAndRun();
        Assert.Equal(1, Entities[HERO].position.X);

        hero.stateData.state = State.JUMP;
        AddPositionEvent(2);
        SendAndRun();
        Assert.Equal(1, Entities[HERO].position.X);
    }

    [Fact]
    public void Waiting_events_are_kept_for_the_next_scene_except_positions()
    {
        AddPositionEvent(3);
        Server.AddEvent(PushType.PropsSync, ("extraAttr", ServerEvents.CreateRecord(("gangId", 12))));
        Server.Send();
        Assert.Equal(2, Scene.GetPushCacheCount());

        Scene.DoChangeBefore();

        Assert.Equal(1, Scene.GetPushCacheCount());
    }

    private void AddPositionEvent(float x) =>
        Server.AddEvent(PushType.PositionRevise, ("pos", ProtoHelper.Vector3ToSpObj(new(x, 0, 0))));

    [Fact]
    public void Properties_are_set_on_the_entity_that_the_event_is_about()
    {
        const int GANG = 12, HERO_ATTACK = 13, MONSTER_ATTACK = 14;
        var monster = AddEntity<MonsterData>(ID, EntityType.Monster);

        Server.AddEvent(PushType.PropsSync, ("extraAttr", ServerEvents.CreateRecord(("gangId", GANG))));
        // An ID of 0 stands for the hero.
        Server.AddEvent(PushType.EntityAttr, ("eid", 0), ("attr", ServerEvents.CreateRecord(("atk", HERO_ATTACK))));
        Server.AddEvent(PushType.EntityAttr, ("eid", ID), ("attr", ServerEvents.CreateRecord(("atk", MONSTER_ATTACK))));
        SendAndRun();

        PropData heroProps = Scene.GetHeroData()!.coreProp;
        Assert.Equal(GANG, heroProps.GetLongProp(PropDefine.gangId));
        Assert.Equal(HERO_ATTACK, heroProps.GetIntProp(PropDefine.atk, withVariation: true));
        Assert.Equal(MONSTER_ATTACK, monster.coreProp.GetIntProp(PropDefine.atk, withVariation: true));
    }

    [Fact]
    public void The_server_decides_which_peaceful_players_may_strike_back_at_each_other()
    {
        List<(long Player, bool IsAdded)> updates = [];
        Scene.CreateListeners().Listen(
            MgrEvent.OnFightBackUpdate, (long id, bool isAdded) => updates.Add((id, isAdded)));
        var other = AddEntity<PlayerData>(ID, EntityType.Player);
        HeroData hero = Scene.GetHeroData()!;
        foreach (PlayerData player in (PlayerData[])[hero, other])
            player.coreProp.Parse(new() { ["level"] = 1000, ["pkMode"] = (int)PkMode.Peace });
        AssertEnemies(heroMayAttack: false, otherMayAttack: false);

        // "FightBack" is about the right of the hero, "BeFightBack" about that of the other player.
        Server.AddEvent(PushType.AddFightBack, ("eid", ID));
        SendAndRun();
        AssertEnemies(heroMayAttack: true, otherMayAttack: false);

        Server.AddEvent(PushType.DecFightBack, ("eid", ID));
        Server.AddEvent(PushType.AddBeFightBack, ("eid", ID));
        SendAndRun();
        AssertEnemies(heroMayAttack: false, otherMayAttack: true);

        const long UNKNOWN_PLAYER = 5;
        Server.AddEvent(PushType.DecBeFightBack, ("eids", ServerEvents.CreateList(UNKNOWN_PLAYER, ID)));
        SendAndRun();
        AssertEnemies(heroMayAttack: false, otherMayAttack: false);

        // Only changes for the hero raise an event.
        Assert.Equal([(ID, true), (ID, false)], updates);

        void AssertEnemies(bool heroMayAttack, bool otherMayAttack)
        {
            Assert.Equal(heroMayAttack, hero.IsEnemy(other));
            Assert.Equal(otherMayAttack, other.IsEnemy(hero));
        }
    }

    [Fact]
    public void A_deputy_is_created_with_its_skills()
    {
        List<string> skills = [];
        long id = 0;
        Scene.CreateListeners().Listen(MgrEvent.OnDeputyCreate, args =>
        {
            id = (long)args[0]!;
            skills.AddRange(((List<KxKeyValue>)args[1]!).Select(skill => $"{skill.key} {skill.value}"));
        });

        SendDeputy(("exprId", 1203), ("level", 2));

        // Each value consists of the skill's ID and its level. The event always contains skill 7, and the values below.
        Assert.Equal(["skill 7-1", "skill 1203-2"], skills);
        var core = Assert.IsType<DeputyCoreData>(GetData<DeputyData>(id).coreData);
        Assert.Equal(KxData.FIRST_LOCAL_ID, id);
        Assert.Equal(EntityMode.SINGLE, core.mode);
        Assert.Equal(new Vector3(1, 2, 3), core.position);
        // SendDeputy also sends a gang and a title, and all deputies have the same speed. "titleId" is left out, because it must
        // be a 32-bit number.
        Assert.Equal(["gangId 12", "speed 5", "titleArgs x"],
            core.propExtras!.Select(prop => $"{prop.Key} {prop.Value}").Order());
    }

    [Fact]
    public void A_deputy_with_an_incomplete_skill_is_not_created()
    {
        ExpectErrors();

        SendDeputy(("exprId", 1203));

        Assert.Null(Scene.GetEntityData(KxData.FIRST_LOCAL_ID));
        Assert.Contains("\"level\" is missing", Assert.Single(Errors));
    }

    /// <summary>Sends a deputy with two skills.</summary>
    /// <param name="secondSkill">The values of the second skill.</param>
    private void SendDeputy(params (string, object)[] secondSkill)
    {
        SpObject skills = ServerEvents.CreateList(
            ServerEvents.CreateRecord(("exprId", 7), ("level", 1)), ServerEvents.CreateRecord(secondSkill));
        SpObject deputy = ServerEvents.CreateRecord(
            ("avatarId", 21), ("name", "Second"), ("prof", 1), ("level", 9),
            ("pos", ProtoHelper.Vector3ToSpObj(new(1, 2, 3))), ("face", ProtoHelper.Vector3ToSpObj(Vector3.UnitX)),
            ("gangId", 12), ("titleId", 5_000_000_000), ("titleArgs", "x"), ("skills", skills));
        Server.AddEvent(PushType.PushDeputyInfo, ("deputyInfo", ServerEvents.CreateList(deputy)));
        SendAndRun();
    }

    /// <summary>Sends the queued events, and runs frames with numbers from 1.</summary>
    private void Play(int frames)
    {
        for (int i = 0; i < frames; i++)
        {
            mFrame++;
            SendAndRun();
        }
    }

    /// <summary>Adds the event about an attack by the hero.</summary>
    /// <param name="hit">The values of the hit, for example its damage.</param>
    private void AddDamageEvent(long target, params (string, object)[] hit) => Server.AddEvent(
        PushType.EntityDamage, ("eid", HERO), ("exprId", SKILL), ("step", 1), ("modelId", MODEL),
        ("list", ServerEvents.CreateList(ServerEvents.CreateRecord([("eid", target), .. hit]))));
}

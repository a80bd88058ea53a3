/*
 * Tests how the client handles pushes, the messages meant for the hero alone: damage numbers,
 * position corrections, properties, the right to fight back, and deputies. A test queues pushes
 * with Server.Push or Strike; Pass or Play then delivers them and runs frames. The constructor
 * sets up one skill with two hits and listens for OnRoleDamage, which fills mShown. The frame in
 * those entries comes from mFrame, which Play alone advances, so a test that checks when a hit
 * shows must run its frames through Play.
 */
using System.Globalization;
using System.Numerics;
using Kestrun.Config;
using Kestrun.Data;
using static Kestrun.Data.PushMgr;

namespace Kestrun.Tests;

/// <summary>What the server tells the hero alone.</summary>
public sealed class PushTests : EventTest
{
    private const long ID = 77;
    private const int SKILL = 7;
    private const int MODEL = 8;

    /// <summary>The frame, the number and how it looks.</summary>
    private readonly List<string> mShown = [];
    /// <summary>
    /// Raised before each Pass, so what shows in the first frame is recorded as 1, not 0.
    /// </summary>
    private int mFrame;

    public PushTests()
    {
        // The second moment comes ten frames after the first, of which four pass on the way.
        Replace(ResourceDefine.ExpreCfg, $$"""{ "{{SKILL}}": { "id": {{SKILL}}, "actionName": "attack" } }""");
        // The rates add up to 1.1, yet the numbers shown add up to the whole damage: of 1000, the
        // first hit shows 600 and the last one the remaining 400, not 500.
        Replace(ResourceDefine.ActionCfg, $$"""
            { "{{MODEL}}": [{ "name": "attack", "checkBox": [{ "time": 0 }], "hitBox": [
                { "time": 0, "hurtRate": 0.6 }, { "time": 0.35, "hurtRate": 0.5 }] }] }
            """);
        EventDispatcher.Instance.Register(
            KxEventType.OnRoleDamage, args => mShown.Add($"{mFrame}: {args[2]} {(DamageType)(int)args[3]!}"));
    }

    /// <summary>
    /// A frame handles at most 200 pushes, so of 450 there are 250, 50 and then 0 left.
    /// </summary>
    [Fact]
    public void A_crowd_of_pushes_is_spread_over_frames()
    {
        List<int> left = [];
        for (int i = 0; i < 450; i++)
            Server.Push(PushType.EntityDrawBox, ("eid", i));
        Server.Send();
        for (int i = 0; i < 3; i++)
        {
            Pass();
            left.Add(Scene.GetPushCacheCount());
        }
        Assert.Equal([250, 50, 0], left);
    }

    /// <summary>
    /// The values are pairs of name and value for the target's record. Damage is split over the
    /// hits in frames 1 and 6. A dodge shows 0 and hides the block, and pvpAttr wins over a
    /// critical hit, while a block adds a second entry to each hit. Revenge is neither split nor
    /// delayed: the full number appears twice in frame 1, as HURT below zero and as CURE above.
    /// </summary>
    [Theory]
    [InlineData("a blow", "damage 1000", "1: 600 HURT, 6: 400 HURT")]
    [InlineData("a mighty one", "damage 5000000000", "1: 3000000000 HURT, 6: 2000000000 HURT")]
    [InlineData("a lucky one", "damage 1000 isCrit 1 isRout 1", "1: 600 ROUT_CRIT, 6: 400 ROUT_CRIT")]
    [InlineData("one with a sign", "damage 1000 isCrit 1 pvpAttr 7", "1: 600 WX_HURT, 6: 400 WX_HURT")]
    [InlineData("a blocked one", "damage 1000 isBlock 1", "1: 600 HURT, 1: 600 BLOCK, 6: 400 HURT, 6: 400 BLOCK")]
    [InlineData("a dodged one", "damage 1000 isDodge 1 isBlock 1", "1: 0 DODGE, 6: 0 DODGE")]
    [InlineData("one that hurts back", "revenge -3", "1: -3 HURT, 1: -3 HURT")]
    [InlineData("one that heals", "revenge 3", "1: 3 CURE, 1: 3 CURE")]
    public void Damage_shows_when_the_attack_lands(string blow, string values, string shown)
    {
        var beast = Stand<MonsterData>(ID, EntityType.Monster);
        int reactions = 0;
        beast.coreData.behitBox.Bind(_ => reactions++);
        Strike(ID, [.. values.Split(' ').Chunk(2).Select(pair => (pair[0], ToValue(pair)))]);

        Play(8);
        // The blow stands on both sides only so that a failure names its case.
        Assert.Equal((blow, shown), (blow, string.Join(", ", mShown)));
        // The beast reacts once to each of the two hits, but not to a dodge or to revenge.
        Assert.Equal(values.StartsWith("damage") && !values.Contains("isDodge") ? 2 : 0, reactions);

        // Damage is a long because 5000000000 does not fit an int. A flag becomes true whatever
        // its value, so leave it out to clear it.
        static object ToValue(string[] pair) => pair[0] switch
        {
            "damage" => long.Parse(pair[1], CultureInfo.InvariantCulture),
            "revenge" or "pvpAttr" => int.Parse(pair[1], CultureInfo.InvariantCulture),
            _ => true,
        };
    }

    /// <summary>
    /// The hero's own damage looks like HERO_HURT even when it is critical. The scene changes
    /// between the two hits, so the 400 due in frame 6 must not appear.
    /// </summary>
    [Fact]
    public void What_hits_the_hero_looks_like_it_and_ends_with_the_scene()
    {
        Strike(HERO, ("damage", 1000), ("isCrit", true));
        Play(1);
        Scene.DoChangeBefore();
        Play(8);
        Assert.Equal(["1: 600 HERO_HURT"], mShown);
    }

    /// <summary>
    /// Within a frame the later blow shows first, so the failing one on ID has its turn before the
    /// one on ID + 1. Its numbers appear although the reaction throws, and its second hit still
    /// comes: 20 gives 12 and 8, 10 gives 6 and 4.
    /// </summary>
    [Fact]
    public void One_bad_blow_spoils_no_other()
    {
        ExpectErrors("PushMgr: the damage to 77 can't be shown");
        Stand<MonsterData>(ID, EntityType.Monster).coreData.behitBox.Bind(_ => throw new IOException("no such motion"));
        Stand<MonsterData>(ID + 1, EntityType.Monster);
        Strike(ID + 1, ("damage", 10));
        Strike(ID, ("damage", 20));
        Play(8);
        Assert.Equal(["1: 12 HURT", "1: 6 HURT", "6: 8 HURT", "6: 4 HURT"], mShown);
    }

    [Fact]
    public void The_hero_is_put_right_unless_he_jumps()
    {
        HeroData hero = Scene.GetHeroData()!;
        Revise(1);
        Pass();
        hero.stateData.state = State.JUMP;
        Revise(2);
        Pass();
        // Still 1, because the correction to 2 arrived during the jump.
        Assert.Equal(1, Cast[HERO].position.X);

        hero.stateData.state = State.STAND;
        Revise(3);
        Server.Push(PushType.PropsSync, ("extraAttr", ServerEvents.Record(("gangId", 12))));
        // Sending without Pass leaves both pushes in the cache, where the scene change finds them.
        // One must survive it; the count does not tell which.
        Server.Send();
        Scene.DoChangeBefore();
        Assert.Equal(1, Scene.GetPushCacheCount());

        void Revise(float x) => Server.Push(PushType.PositionRevise, ("pos", ProtoHelper.Vector3ToSpObj(new(x, 0, 0))));
    }

    /// <summary>
    /// An eid of 0 means the hero, so he gets atk 13 and the beast 14. PropsSync names no entity
    /// and is his too.
    /// </summary>
    [Fact]
    public void Properties_reach_whom_they_belong_to()
    {
        var beast = Stand<MonsterData>(ID, EntityType.Monster);
        Server.Push(PushType.PropsSync, ("extraAttr", ServerEvents.Record(("gangId", 12))));
        Server.Push(PushType.EntityAttr, ("eid", 0), ("attr", ServerEvents.Record(("atk", 13))));
        Server.Push(PushType.EntityAttr, ("eid", ID), ("attr", ServerEvents.Record(("atk", 14))));
        Pass();
        PropData hero = Scene.GetHeroData()!.coreProp;
        Assert.Equal((12, 13), (hero.GetLongProp(PropDefine.gangId), hero.GetIntProp(PropDefine.atk, true)));
        Assert.Equal(14, beast.coreProp.GetIntProp(PropDefine.atk, true));
    }

    /// <summary>
    /// Enmity looks both ways: may the hero strike the other, and may the other strike him.
    /// AddFightBack opens the first way and AddBeFightBack the second. Only changes to the first
    /// are announced, so four pushes leave two entries in told.
    /// </summary>
    [Fact]
    public void Whoever_began_may_be_struck_back()
    {
        List<(long, bool)> told = [];
        Scene.CreateListeners().Listen(MgrEvent.OnFightBackUpdate, (long id, bool added) => told.Add((id, added)));
        var other = Stand<PlayerData>(ID, EntityType.Player);
        HeroData hero = Scene.GetHeroData()!;
        // Peace mode on both sides makes sure that any enmity seen later comes from the pushes.
        foreach (PlayerData player in (PlayerData[])[hero, other])
            player.coreProp.Parse(new() { ["level"] = 1000, ["pkMode"] = (int)PkMode.Peace });

        Assert.Equal((false, false), Enmity());
        Server.Push(PushType.AddFightBack, ("eid", ID));
        Pass();
        Assert.Equal((true, false), Enmity());
        Server.Push(PushType.DecFightBack, ("eid", ID));
        Server.Push(PushType.AddBeFightBack, ("eid", ID));
        Pass();
        Assert.Equal((false, true), Enmity());
        // This push takes a list. The 5 was never added and must not keep ID from being removed.
        Server.Push(PushType.DecBeFightBack, ("eids", ServerEvents.List(5, ID)));
        Pass();
        Assert.Equal((false, false), Enmity());
        Assert.Equal([(ID, true), (ID, false)], told);

        (bool, bool) Enmity() => (hero.IsEnemy(other), other.IsEnemy(hero));
    }

    [Fact]
    public void A_deputy_comes_with_his_skills()
    {
        List<string> skills = [];
        long id = 0;
        // Listens before SendDeputy, because that already runs the frame in which the deputy is
        // created.
        Scene.CreateListeners().Listen(MgrEvent.OnDeputyCreate, args =>
        {
            id = (long)args[0]!;
            skills.AddRange(((List<KxKeyValue>)args[1]!).Select(skill => $"{skill.key} {skill.value}"));
        });
        SendDeputy(("exprId", 1203), ("level", 2));

        Assert.Equal(["skill 7-1", "skill 1203-2"], skills);
        var core = Assert.IsType<DeputyCoreData>(Get<DeputyData>(id).coreData);
        Assert.Equal((KxData.FIRST_LOCAL_ID, EntityMode.SINGLE, new Vector3(1, 2, 3)), (id, core.mode, core.position));
        // The speed is not in the push, and the titleId that was sent is not among the extras.
        // Sorting keeps the test independent of their order.
        Assert.Equal(["gangId 12", "speed 5", "titleArgs x"],
            core.propExtras!.Select(prop => $"{prop.Key} {prop.Value}").Order());
    }

    /// <summary>
    /// The first skill is complete and only the second lacks its level, so reading fails halfway.
    /// Nothing may remain under the id that the deputy would have received.
    /// </summary>
    [Fact]
    public void A_deputy_with_a_damaged_skill_does_not_come_half()
    {
        ExpectErrors();
        SendDeputy(("exprId", 1203));
        Assert.Null(Scene.GetEntityData(KxData.FIRST_LOCAL_ID));
        Assert.Contains("\"level\" is missing", Assert.Single(Errors));
    }

    /// <param name="skill">His second one.</param>
    private void SendDeputy(params (string, object)[] skill)
    {
        SpObject place = ProtoHelper.Vector3ToSpObj(new(1, 2, 3)), face = ProtoHelper.Vector3ToSpObj(Vector3.UnitX);
        Server.Push(PushType.PushDeputyInfo, ("deputyInfo", ServerEvents.List(ServerEvents.Record(
            ("avatarId", 21), ("name", "Second"), ("prof", 1), ("level", 9), ("pos", place), ("face", face),
            ("gangId", 12), ("titleId", 5_000_000_000), ("titleArgs", "x"),
            ("skills", ServerEvents.List(ServerEvents.Record(("exprId", 7), ("level", 1)), ServerEvents.Record(skill)))))));
        Pass();
    }

    private void Play(int frames)
    {
        for (; frames > 0; frames--)
        {
            mFrame++;
            Pass();
        }
    }

    /// <summary>
    /// Only queues the hero's blow. The skill and model must match the tables in the constructor,
    /// which hold the times and shares of the hits.
    /// </summary>
    private void Strike(long target, params (string, object)[] blow) => Server.Push(
        PushType.EntityDamage, ("eid", HERO), ("exprId", SKILL), ("step", 1), ("modelId", MODEL),
        ("list", ServerEvents.List(ServerEvents.Record([("eid", target), .. blow]))));
}

using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Game;
using Kestrun.Node;
using Kestrun.Tests.Net;

namespace Kestrun.Tests.Entities;

/// <summary>What a server hears of the hero, and what becomes of that which it refuses. It answers when a test says so.</summary>
public sealed class OnlineHeroTests : FightTest
{
    private const int LUNGE = 101;
    private const int REAPING_TURN = 102;
    private const int VALLEY = 1001;
    private const int HOLLOW = 5001;

    private readonly SilentServer mServer = new();
    private int mLastTest;

    public OnlineHeroTests()
    {
        Until(() => Hero is { isActive: true }, "the hero");
        Data.coreProp.SetProp(PropDefine.speed, 4.5f);
        Assert.True(GlobalContext.networkManager.Connect(
            "127.0.0.1", mServer.Port, GlobalContext.protoManager.RecvProto, bLogin: false));
    }

    private HeroEntity Hero => Scene.GetObjectById<HeroEntity>(HERO)!;
    private HeroData Data => Scene.GetHeroData()!;

    public override void Dispose()
    {
        base.Dispose();
        mServer.Dispose();
    }

    [Fact]
    public void It_hears_where_he_will_be_next_and_once_that_he_stands()
    {
        Scene.JoystickControl(Vector3.UnitX);
        SpObject way = Hear("move")[0];
        Assert.Equal((450L, 0), (way["speed"]!.AsLong(), way["skilling"]!.AsInt()));
        Vector3 step = ProtoHelper.ToVector3(way["tarpos"]!) - ProtoHelper.ToVector3(way["curpos"]!);
        Assert.True(Vector3.Distance(step, new(0.9f, 0, 0)) < 0.03f, $"he goes {step} in a fifth of a second");

        Scene.JoystickControl(Vector3.Zero);
        Until(() => Hear("move").Any(IsStop), "a stop");
        Scene.JoystickControl(Vector3.Zero);
        Step(20);
        Assert.Single(HearAll("move"), IsStop);
    }

    [Fact]
    public void It_hears_where_he_rests_though_that_is_the_middle_of_the_map()
    {
        Assert.Equal(default, Hero.position);
        Until(() => HearAll("move").Exists(IsStop), "his place");
    }

    [Fact]
    public void It_hears_of_no_blow_by_a_motion_that_is_no_skill()
    {
        StartSkill(Hero, LUNGE, target: 0);
        Until(() => Hero.IsStateOn(State.STAND));
        int told = HearAll("skill").Count;
        Dictionary<string, ActionConfig> motions =
            ConfigHelper.GetConfig<ActionListConfig>(ResourceDefine.ActionCfg, 1)!.actionDic;
        motions["hit"] = new() { name = "hit", checkBox = motions["attack"].checkBox };
        Hero.PlayMotion("hit", isFix: false);
        Step(60);
        Assert.Equal(told, HearAll("skill").Count);
    }

    /// <summary>The first box of a skill is told in any case, a later one only if somebody stands in it.</summary>
    [Theory]
    [InlineData(1.5f, 2)]
    [InlineData(9f, 1)]
    public void It_hears_whom_each_box_of_a_skill_finds(float away, int told)
    {
        MonsterEntity ram = AddRam(new(0, 0, away), id: 8);
        StartSkill(Hero, LUNGE, target: 8);
        Until(() => Hero.IsStateOn(State.STAND));
        List<SpObject> skills = HearAll("skill");
        Assert.Equal(told, skills.Count);
        for (int i = 0; i < told; i++)
        {
            Assert.Equal((LUNGE, i + 1, 0), (skills[i]["skill"]!.AsInt(), skills[i]["step"]!.AsInt(), skills[i]["bullet"]!.AsInt()));
            Assert.Equal(Vector3.UnitZ, ProtoHelper.ToVector3(skills[i]["forward"]!));
            Assert.Equal(i == 0 ? [] : [8], ProtoHelper.ToLongArrays(skills[i]["tars"]) ?? []);
        }
        Assert.Equal(HEALTH, GetHealth(ram));
    }

    /// <summary>Such a skill only shoots: whoever stands right there isn't struck by it.</summary>
    [Fact]
    public void It_hears_of_a_skill_without_a_box()
    {
        AddRam(Vector3.Zero, id: 8);
        ConfigHelper.GetConfig<ActionListConfig>(ResourceDefine.ActionCfg, 1)!.GetActionCfg("attack")!.checkBox = [];
        StartSkill(Hero, LUNGE);
        SpObject skill = Assert.Single(Hear("skill"));
        Assert.Equal((LUNGE, 1), (skill["skill"]!.AsInt(), skill["step"]!.AsInt()));
        Assert.Empty(ProtoHelper.ToLongArrays(skill["tars"]) ?? []);
    }

    /// <summary>Nobody holds the stick.</summary>
    [Fact]
    public void It_hears_where_a_skill_leads_him_and_where_it_lets_him_go()
    {
        ExpreSkillConfig charge = GetSkillRow(REAPING_TURN);
        (charge.specialSkillClass, charge.specialSkillData) = ("ForwardControl", "[6.5, 100]");
        StartSkill(Hero, REAPING_TURN);
        Until(() => Hero.IsStateOn(State.STAND));
        Step();
        List<SpObject> ways = HearAll("move");
        Assert.InRange(ways.Count, 4, 12);
        Assert.All(ways.SkipLast(1), way => Assert.Equal((650L, 1), (way["speed"]!.AsLong(), way["skilling"]!.AsInt())));
        Assert.True(IsStop(ways[^1]));
        Assert.Equal(Hero.position.Z, ProtoHelper.ToVector3(ways[^1]["curpos"]!).Z, 0.02f);
    }

    /// <summary>It would have rested for four.</summary>
    [Fact]
    public void A_skill_that_it_refuses_breaks_off_and_rests_for_a_second()
    {
        AddRam(new(0, 0, 1.5f), id: 8);
        StartSkill(Hero, REAPING_TURN, target: 8);
        SpObject skill = Hear("skill")[0];
        Answer("skill", 5, ("time", skill["time"]!.AsInt()));
        Step();
        Assert.False(Hero.IsStateOn(State.SKILL));
        Assert.False(Hero.UseSkill(REAPING_TURN, 1, -1, false));
        StepFor(1.1);
        Assert.True(Hero.UseSkill(REAPING_TURN, 1, -1, false));
    }

    [Fact]
    public void A_roll_that_it_refuses_is_taken_back()
    {
        Data.rollHandler.type = 0;
        Data.rollHandler.DirtyData();
        SpObject roll = Hear("sprint")[0];
        Assert.Equal(Vector3.UnitZ, ProtoHelper.ToVector3(roll["forward"]!));
        Until(() => Hero.position.Z > 2);
        SpObject place = ProtoHelper.GetObj();
        foreach ((string name, long value) in ((string, long)[])[("x", 100), ("y", 0), ("z", 50)])
            place.Insert(name, value);
        Answer("sprint", 5, ("pos", place));
        Step(20);
        Assert.Equal(new Vector3(1, 0, 0.5f), Hero.position);
    }

    /// <summary>What his motion does with him, it hears too, as far as that can be.</summary>
    [Theory]
    [InlineData(2, 2)]
    [InlineData(40, 0)]
    public void It_hears_where_a_motion_takes_him(float offset, float told)
    {
        ConfigHelper.GetConfig<ActionListConfig>(ResourceDefine.ActionCfg, 1)!.actionDic["show"] = new()
        {
            name = "show", loops = 1, offset = [new() { time = 0.1f, offset = [0, 0, offset], duration = 0.2f }],
        };
        Hero.SetCurState(State.SHOW);
        SpObject way = Hear("motionMove")[0];
        Assert.Equal(told, ProtoHelper.ToVector3(way["pos"]!).Z, 0.02f);
    }

    /// <summary>He waits until the scripts let him go.</summary>
    [Fact]
    public void Where_he_wants_to_be_put_it_decides()
    {
        Scene.JoystickControl(Vector3.UnitX);
        Step(5);
        Hero.Transmit(3, new(7, 0, 8));
        SpObject wish = Hear("transmit")[0];
        Assert.Equal((3, 700L, 0L, 800L),
            (wish["type"]!.AsInt(), wish["mapx"]!.AsLong(), wish["mapy"]!.AsLong(), wish["mapz"]!.AsLong()));
        Vector3 place = Hero.position;
        Step(5);
        Assert.Equal((place, false, false), (Hero.position, Hero.CanMove(false), Hero.CanAttack()));
    }

    /// <summary>The player has held the stick all the while.</summary>
    [Fact]
    public void Who_is_not_put_elsewhere_can_go_on()
    {
        Scene.JoystickControl(Vector3.UnitX);
        Step(5);
        Hero.Transmit(3, new(7, 0, 8));
        Hear("transmit");
        Answer("transmit", 5);
        Vector3 place = Hero.position;
        Until(() => Hero.position.X > place.X + 1, "his way on");
        Assert.True(Hero.CanAttack());
    }

    /// <summary>The scripts may tell in each frame that nobody touches the stick.</summary>
    [Fact]
    public void It_hears_of_a_way_to_a_place_while_the_stick_rests()
    {
        Hero.MoveToPoint(new(6, 0, 0), false, false);
        Until(() =>
        {
            Scene.JoystickControl(Vector3.Zero);
            return Hero.position.X > 5.9f;
        }, "the place");
        Assert.InRange(HearAll("move").Count(way => !IsStop(way)), 3, 12);
    }

    [Fact]
    public void It_hears_of_a_jump_as_it_begins()
    {
        List<long> cameras = [];
        Scene.CreateListeners().Listen(MgrEvent.OnChangeJumpCamera, cameras.Add);
        Data.coreProp.SetProp(PropDefine.jumpId, 1);
        Assert.Equal(1, Hear("jump")[0]["jumpId"]!.AsInt());
        Until(() => Hero.IsStateOn(State.JUMP));
        Assert.Equal([1], cameras);
    }

    /// <summary>It may not let him in there.</summary>
    [Fact]
    public void Who_comes_down_from_a_jump_while_he_asks_for_another_place_stands()
    {
        Data.coreProp.SetProp(PropDefine.jumpId, 1);
        Until(() => Hero.IsStateOn(State.JUMP), "his jump");
        GlobalContext.flowManager.isRunning = true;
        Until(() => Hero.IsStateOn(State.STAND), "his feet on the ground");
    }

    /// <summary>What it said while a place was being loaded comes to him in the next frame, before any timer does.</summary>
    [Fact]
    public void It_may_send_him_on_as_soon_as_he_has_come()
    {
        FlowManager flow = GlobalContext.flowManager;
        // Only who plays can go anywhere.
        GlobalContext.currContextType = GlobalContext.ContextType.Game;
        // Nothing needs to be loaded.
        GlobalContext.chainNodeMgr.SetFactory(NodeDefine.StartChangeSceneFlow, () => new TNode(NodeDefine.StartChangeSceneFlow));
        flow.ChangeScene(VALLEY, Vector3.Zero, 0, 0);
        Answer("tryScene", 0, ("eid", HERO), ("mapx", 0L), ("mapy", 0L), ("mapz", 0L), ("sceneId", VALLEY), ("dungeonId", 0L));
        flow.TryChangeScene();
        Assert.True(flow.PrepareChangeScene(isReconnect: false));
        flow.UpdatePlayerInfo();
        flow.TryChangeScene();
        Hear("enterComplete");
        Answer("enterComplete", 0);

        Scene.ChangeScene(HOLLOW, Vector3.Zero, 0, 0);
        Until(() => Hear("tryScene").Count > 1, "the way on");
        Assert.Equal(HOLLOW, Hear("tryScene")[1]["sceneId"]!.AsInt());
    }

    private static bool IsStop(SpObject way) =>
        ProtoHelper.ToVector3(way["tarpos"]!) == ProtoHelper.ToVector3(way["curpos"]!);

    /// <summary>Waits for the first one.</summary>
    private List<SpObject> Hear(string request)
    {
        List<SpObject> heard = [];
        Until(() =>
        {
            heard = [.. mServer.ReadRequests().Where(one => one.Name == request).Select(one => one.Content)];
            return heard.Count > 0;
        }, request);
        return heard;
    }

    /// <summary>All that were sent by now: none of them comes after a request that is sent later.</summary>
    private List<SpObject> HearAll(string request)
    {
        int last = ++mLastTest;
        ProtoHelper.SendTestProto(last, 0, "");
        Until(() => Hear("testReq")[^1]["index"]!.AsInt() == last);
        return Hear(request);
    }

    private static void Answer(string request, int code, params (string Name, object Value)[] values)
    {
        SpObject reply = ProtoHelper.GetObj();
        reply.Insert("retcode", code);
        foreach ((string name, object value) in values)
            reply.Insert(name, value);
        GlobalContext.protoManager.DoCallbackByName(request, reply);
    }
}

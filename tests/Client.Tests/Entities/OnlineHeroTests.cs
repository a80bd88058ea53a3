using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Game;
using Kestrun.Node;
using Kestrun.Tests.Net;

namespace Kestrun.Tests.Entities;

/// <summary>
/// What the client reports to the server about the hero, and what happens if the server refuses it. The server only
/// answers when a test does so. Requests contain distances in hundredths of a metre.
/// </summary>
public sealed class OnlineHeroTests : FightTest
{
    /// <summary>The speed in metres per second.</summary>
    private const float SPEED = 4.5f;
    /// <summary>Requests contain distances and speeds in hundredths of a metre.</summary>
    private const int UNITS_PER_METRE = 100;
    private const long RAM_ID = 8;

    // The rows of two scenes.
    private const int VALLEY = 1001;
    private const int HOLLOW = 5001;

    // Codes of answers.
    private const int ACCEPTED = 0;
    private const int REFUSED = 5;

    private readonly SilentServer mServer = new();
    private int mTestRequests;

    public OnlineHeroTests()
    {
        WaitForHero();
        Data.coreProp.SetProp(PropDefine.speed, SPEED);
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
    public void The_client_reports_where_the_hero_will_be_soon_and_once_when_it_stops()
    {
        // A move leads to the point that the hero reaches in a fifth of a second.
        const float REPORTED_SECONDS = 0.2f;
        Scene.JoystickControl(Vector3.UnitX);
        SpObject move = WaitForRequests("move")[0];
        Assert.Equal(UNITS_PER_METRE * SPEED, move["speed"]!.AsLong());
        Assert.Equal(0, move["skilling"]!.AsInt());
        Vector3 offset = ProtoHelper.ToVector3(move["tarpos"]!) - ProtoHelper.ToVector3(move["curpos"]!);
        Assert.True(Vector3.Distance(offset, new(REPORTED_SECONDS * SPEED, 0, 0)) < 0.03f, $"the offset is {offset}");

        Scene.JoystickControl(Vector3.Zero);
        Until(() => WaitForRequests("move").Any(IsStop), "a stop");
        Scene.JoystickControl(Vector3.Zero);
        Step(20);
        Assert.Single(GetAllRequests("move"), IsStop);
    }

    /// <summary>The origin must not be mistaken for a missing position.</summary>
    [Fact]
    public void The_client_reports_the_position_of_a_hero_at_the_origin()
    {
        Assert.Equal(default, Hero.position);

        Until(() => GetAllRequests("move").Exists(IsStop), "the position");
    }

    [Fact]
    public void A_motion_that_is_not_part_of_a_skill_is_not_reported_as_an_attack()
    {
        StartSkill(Hero, LUNGE, target: 0);
        Until(() => Hero.IsStateOn(State.STAND));
        int skillRequests = GetAllRequests("skill").Count;

        // Another motion gets the check boxes (key frames that search targets) of an attack.
        Dictionary<string, ActionConfig> actions = GetDancersActions().actionDic;
        actions["hit"] = new() { name = "hit", checkBox = actions["attack"].checkBox };
        Hero.PlayMotion("hit", isFix: false);
        Step(60);

        Assert.Equal(skillRequests, GetAllRequests("skill").Count);
    }

    /// <summary>
    /// A lunge has two check boxes (key frames that search targets). The first one never finds anything, but is always
    /// reported. The second one is only reported if it finds a target.
    /// </summary>
    [Theory]
    [InlineData(1.5f, 2)]
    [InlineData(9f, 1)]
    public void The_client_reports_the_targets_of_a_skill(float ramDistance, int expectedRequests)
    {
        MonsterEntity ram = AddRam(new(0, 0, ramDistance), RAM_ID);
        StartSkill(Hero, LUNGE, target: RAM_ID);
        Until(() => Hero.IsStateOn(State.STAND));

        List<SpObject> requests = GetAllRequests("skill");
        Assert.Equal(expectedRequests, requests.Count);
        for (int i = 0; i < expectedRequests; i++)
        {
            Assert.Equal(LUNGE, requests[i]["skill"]!.AsInt());
            Assert.Equal(i + 1, requests[i]["step"]!.AsInt());
            Assert.Equal(0, requests[i]["bullet"]!.AsInt());
            Assert.Equal(Vector3.UnitZ, ProtoHelper.ToVector3(requests[i]["forward"]!));
            long[] expectedTargets = i == 0 ? [] : [RAM_ID];
            Assert.Equal(expectedTargets, ProtoHelper.ToLongArrays(requests[i]["tars"]) ?? []);
        }
        // The server decides about the damage.
        Assert.Equal(HEALTH, GetHealth(ram));
    }

    /// <summary>Such a skill only shoots, so it has no targets by itself.</summary>
    [Fact]
    public void The_client_reports_a_skill_without_check_boxes_without_targets()
    {
        AddRam(Vector3.Zero, RAM_ID);
        GetDancersActions().GetActionCfg("attack")!.checkBox = [];

        StartSkill(Hero, LUNGE);

        SpObject request = Assert.Single(WaitForRequests("skill"));
        Assert.Equal(LUNGE, request["skill"]!.AsInt());
        Assert.Equal(1, request["step"]!.AsInt());
        Assert.Empty(ProtoHelper.ToLongArrays(request["tars"]) ?? []);
    }

    [Fact]
    public void The_client_reports_how_a_skill_moves_the_hero_and_where_it_ends()
    {
        // The skill moves the hero forward, without the joystick. Its data are the speed, and the maximum turning speed in
        // degrees per second.
        const float SKILL_SPEED = 6.5f;
        ExpreSkillConfig charge = GetSkillRow(REAPING_TURN);
        charge.specialSkillClass = "ForwardControl";
        charge.specialSkillData = "[6.5, 100]";

        StartSkill(Hero, REAPING_TURN);
        Until(() => Hero.IsStateOn(State.STAND));
        Step();

        // The client reports a movement every 0.2 seconds, so there are several reports, but not one for each frame.
        List<SpObject> moves = GetAllRequests("move");
        Assert.InRange(moves.Count, 4, 12);
        Assert.All(moves.SkipLast(1), move =>
        {
            Assert.Equal(UNITS_PER_METRE * SKILL_SPEED, move["speed"]!.AsLong());
            Assert.Equal(1, move["skilling"]!.AsInt());
        });
        Assert.True(IsStop(moves[^1]));
        Assert.Equal(Hero.position.Z, ProtoHelper.ToVector3(moves[^1]["curpos"]!).Z, 0.02f);
    }

    /// <summary>Normally, the skill has a cooldown of 6 seconds.</summary>
    [Fact]
    public void A_skill_that_the_server_refuses_ends_and_can_be_used_again_after_a_second()
    {
        AddRam(new(0, 0, 1.5f), RAM_ID);
        StartSkill(Hero, REAPING_TURN, target: RAM_ID);
        SpObject request = WaitForRequests("skill")[0];

        Answer("skill", REFUSED, ("time", request["time"]!.AsInt()));
        Step();
        Assert.False(Hero.IsStateOn(State.SKILL));
        Assert.False(TryUseSkill(Hero, REAPING_TURN));

        StepFor(1.1);
        Assert.True(TryUseSkill(Hero, REAPING_TURN));
    }

    [Fact]
    public void After_a_roll_that_the_server_refuses_the_hero_is_where_the_server_says()
    {
        RequestRoll(Data);
        SpObject request = WaitForRequests("sprint")[0];
        Assert.Equal(Vector3.UnitZ, ProtoHelper.ToVector3(request["forward"]!));
        Until(() => Hero.position.Z > 2);

        // Messages contain positions in centimetres.
        SpObject position = ServerEvents.CreateRecord(("x", 100L), ("y", 0L), ("z", 50L));
        Answer("sprint", REFUSED, ("pos", position));
        Step(20);

        Assert.Equal(new Vector3(1, 0, 0.5f), Hero.position);
    }

    /// <param name="distance">The metres by which the motion moves the hero.</param>
    /// <param name="reportedDistance">A point outside of the ground can't be reached, so the hero doesn't move then.</param>
    [Theory]
    [InlineData(2, 2)]
    [InlineData(40, 0)]
    public void The_client_reports_where_a_motion_moves_the_hero(float distance, float reportedDistance)
    {
        GetDancersActions().actionDic["show"] = new()
        {
            name = "show", loops = 1, offset = [new() { time = 0.1f, offset = [0, 0, distance], duration = 0.2f }],
        };

        Hero.SetCurState(State.SHOW);

        SpObject request = WaitForRequests("motionMove")[0];
        Assert.Equal(reportedDistance, ProtoHelper.ToVector3(request["pos"]!).Z, 0.02f);
    }

    [Fact]
    public void A_hero_who_requests_another_position_waits_for_the_answer()
    {
        const int TYPE = 3;
        Scene.JoystickControl(Vector3.UnitX);
        Step(5);

        Hero.Transmit(TYPE, new(7, 0, 8));

        SpObject request = WaitForRequests("transmit")[0];
        Assert.Equal(TYPE, request["type"]!.AsInt());
        // Messages contain positions in centimetres.
        Assert.Equal(700L, request["mapx"]!.AsLong());
        Assert.Equal(0L, request["mapy"]!.AsLong());
        Assert.Equal(800L, request["mapz"]!.AsLong());
        Vector3 position = Hero.position;
        Step(5);
        Assert.Equal(position, Hero.position);
        Assert.False(Hero.CanMove(isForce: false));
        Assert.False(Hero.CanAttack());
    }

    [Fact]
    public void A_hero_whose_request_for_another_position_is_refused_walks_on()
    {
        // The player holds the joystick all the time.
        Scene.JoystickControl(Vector3.UnitX);
        Step(5);
        Hero.Transmit(type: 3, new(7, 0, 8));
        WaitForRequests("transmit");

        Answer("transmit", REFUSED);

        Vector3 position = Hero.position;
        Until(() => Hero.position.X > position.X + 1, "the walk");
        Assert.True(Hero.CanAttack());
    }

    /// <summary>In each frame, scripts can report that the player doesn't touch the joystick.</summary>
    [Fact]
    public void The_client_reports_a_walk_to_a_point_while_the_joystick_is_not_used()
    {
        WalkTo(Hero, new(6, 0, 0));

        Until(() =>
        {
            Scene.JoystickControl(Vector3.Zero);
            return Hero.position.X > 5.9f;
        }, "the target");

        // The client reports a movement every 0.2 seconds. The walk takes 6 / SPEED = 1.3 seconds, so there are about 7 reports.
        Assert.InRange(GetAllRequests("move").Count(move => !IsStop(move)), 3, 12);
    }

    [Fact]
    public void The_client_reports_a_jump_when_it_begins()
    {
        const int JUMP = 1;
        // The camera follows each part of a jump. The parts count from 1.
        List<long> cameraParts = [];
        Scene.CreateListeners().Listen(MgrEvent.OnChangeJumpCamera, cameraParts.Add);

        Data.coreProp.SetProp(PropDefine.jumpId, JUMP);

        Assert.Equal(JUMP, WaitForRequests("jump")[0]["jumpId"]!.AsInt());
        Until(() => Hero.IsStateOn(State.JUMP));
        Assert.Equal([1], cameraParts);
    }

    /// <summary>The server may refuse the change of the scene.</summary>
    [Fact]
    public void A_hero_who_lands_during_a_change_of_the_scene_stands()
    {
        Data.coreProp.SetProp(PropDefine.jumpId, 1);
        Until(() => Hero.IsStateOn(State.JUMP), "the jump");

        // With this, a change of the scene has begun.
        GlobalContext.flowManager.isRunning = true;

        Until(() => Hero.IsStateOn(State.STAND), "the end of the jump");
    }

    /// <summary>
    /// Events that arrive while a scene is loading are handled in its first frame, before any timer. One of them can lead
    /// to the next scene.
    /// </summary>
    [Fact]
    public void The_scene_can_change_again_in_its_first_frame()
    {
        FlowManager flow = GlobalContext.flowManager;
        // Scenes only change during the game.
        GlobalContext.currContextType = GlobalContext.ContextType.Game;
        // Replace the steps that load a scene with nothing.
        GlobalContext.chainNodeMgr.SetFactory(NodeDefine.StartChangeSceneFlow, () => new TNode(NodeDefine.StartChangeSceneFlow));

        // The hero goes to the valley, and the server allows it.
        flow.ChangeScene(VALLEY, Vector3.Zero, 0, 0);
        Answer("tryScene", ACCEPTED,
            ("eid", HERO), ("mapx", 0L), ("mapy", 0L), ("mapz", 0L), ("sceneId", VALLEY), ("dungeonId", 0L));
        flow.TryChangeScene();
        // The replaced steps would make these two calls, before and after they load the scene.
        Assert.True(flow.PrepareChangeScene(isReconnect: false));
        flow.UpdatePlayerInfo();
        // The client reports that the hero has arrived, and the server confirms it.
        flow.TryChangeScene();
        WaitForRequests("enterComplete");
        Answer("enterComplete", ACCEPTED);

        // The valley is complete now, but no frame has run in it yet.
        Scene.ChangeScene(HOLLOW, Vector3.Zero, 0, 0);

        Until(() => WaitForRequests("tryScene").Count > 1, "the second request for a scene");
        Assert.Equal(HOLLOW, WaitForRequests("tryScene")[1]["sceneId"]!.AsInt());
    }

    /// <summary>Returns the actions of the hero, who is a dancer. Changes to them affect all dancers.</summary>
    private static ActionListConfig GetDancersActions() =>
        ConfigHelper.GetConfig<ActionListConfig>(ResourceDefine.ActionCfg, DANCER)!;

    private static bool IsStop(SpObject move) =>
        ProtoHelper.ToVector3(move["tarpos"]!) == ProtoHelper.ToVector3(move["curpos"]!);

    /// <summary>Waits until the server has received a request, and returns all with this name so far.</summary>
    private List<SpObject> WaitForRequests(string name)
    {
        List<SpObject> requests = [];
        Until(() =>
        {
            requests = [.. mServer.ReadRequests().Where(request => request.Name == name).Select(request => request.Content)];
            return requests.Count > 0;
        }, name);
        return requests;
    }

    /// <summary>
    /// Returns all requests with this name that the client has sent until now. For this, it sends another request and waits
    /// until the server has received that one. Requests arrive in their order.
    /// </summary>
    private List<SpObject> GetAllRequests(string name)
    {
        mTestRequests++;
        int index = mTestRequests;
        ProtoHelper.SendTestProto(index, 0, "");
        Until(() => WaitForRequests("testReq")[^1]["index"]!.AsInt() == index);
        return WaitForRequests(name);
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

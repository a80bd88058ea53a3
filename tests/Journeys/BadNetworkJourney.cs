using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Game;

namespace Kestrun.Journeys;

/// <summary>The connection to the logic server is slow, uneven or narrow, or breaks.</summary>
public sealed class BadNetworkJourney : GameJourney
{
    private const string SLOW_CONNECTION = "The connection is slow.", NO_ANSWER = "Waiting for the server…";
    /// <summary>Frames.</summary>
    private const int SECOND = 30;
    private static readonly Key[] mMoveKeys = [Key.W, Key.A, Key.S, Key.D];

    private readonly SlowProxy mProxy;
    private bool mIsLoggingIn = true;

    public BadNetworkJourney()
    {
        mProxy = new SlowProxy(LogicPort, seed: 300);
        LogicPort = mProxy.Port;
    }

    private static SceneManager Scene => GlobalContext.sceneManager;
    private static HeroData Hero => Scene.GetHeroData()!;

    /// <summary>What the window says about the connection. Empty while all is well.</summary>
    private static string ConnectionWarning => SceneObject.Find("Windows/valley/warning").OrNull() is { ActiveInHierarchy: true } warning
        ? warning.GetComponent<Text>()!.Value : "";

    /// <summary>
    /// During a login, the client gives up on a silent server after some seconds of its own clock. So this clock runs more slowly then,
    /// because the servers of a busy machine need their time.
    /// </summary>
    protected override float FrameTime => mIsLoggingIn ? 0.01f : base.FrameTime;

    public override void Dispose()
    {
        mProxy.Dispose();
        base.Dispose();
    }

    protected override void OnStep(float seconds)
    {
        base.OnStep(seconds);
        mProxy.Step(seconds);
    }

    [Fact]
    public void With_a_slow_connection_the_player_is_warned_and_damage_and_positions_are_still_right()
    {
        const int OTHER_PLAYERS = 100;
        EnterValleySlowly();
        Until(() => ConnectionWarning == SLOW_CONNECTION, "the warning about a slow connection");
        CheckDamageNumbers();

        // Many other players cause many events. For a while, the connection has only half of the bandwidth that these need.
        AddServerPlayers(OTHER_PLAYERS);
        WalkAndCheckPositions(seconds: 10);
        HalveBandwidth();
        WalkAndCheckPositions(seconds: 10);
        mProxy.Bandwidth = float.PositiveInfinity;
        WalkAndCheckPositions(seconds: 5);
    }

    [Fact]
    public void The_player_is_warned_about_a_silent_server_and_about_a_broken_connection_and_can_connect_again()
    {
        EnterValleySlowly();

        // The connection is there, but nothing arrives any more.
        mProxy.Delay = float.PositiveInfinity;
        Until(() => ConnectionWarning == NO_ANSWER, "the warning about the silent server");
        Until(() => SceneObject.Find("Windows/question") != null, "the question whether to connect again");

        mProxy.Delay = 0;
        Press(Key.Enter);
        Until(() => !GlobalContext.chainNodeMgr.activeNodes.Any() && ConnectionWarning == "", "a good connection");
        WalkAndCheckPositions(seconds: 5);

        mProxy.CutConnections();
        Until(() => ConnectionWarning == NO_ANSWER, "the warning about the broken connection");
    }

    /// <summary>Enters the valley over a connection that delays each message by 0.3 to 0.4 seconds.</summary>
    private void EnterValleySlowly()
    {
        mProxy.Delay = 0.3f;
        mProxy.Jitter = 0.1f;
        StartGame();
        LogInAndEnter();
        mIsLoggingIn = false;
    }

    /// <summary>Measures for five seconds what the client receives, and limits the connection to half of that.</summary>
    private void HalveBandwidth()
    {
        const int MEASURED_SECONDS = 5;
        long bytesBefore = mProxy.BytesToClient;
        WalkAndCheckPositions(MEASURED_SECONDS);
        float bytesPerSecond = (float)(mProxy.BytesToClient - bytesBefore) / MEASURED_SECONDS;
        mProxy.Bandwidth = bytesPerSecond / 2;
    }

    [Fact]
    public void A_connection_that_breaks_while_the_hero_enters_the_game_leads_to_the_login_at_once()
    {
        StartGame();
        LogIn();
        WaitForScene(GlobalConstant.SCENE_LEVEL_CREATE);
        mProxy.Delay = float.PositiveInfinity;
        EnterWithRole();
        Until(() => GlobalContext.chainNodeMgr.activeNodes.Contains("CheckCreateRole"), "the request, which gets no answer");
        Step(2);

        mProxy.CutConnections();

        AssertLoginBegins();
    }

    /// <param name="step">The step of the reconnect in which the connection breaks.</param>
    [Theory]
    [InlineData("CennectLogicServerSuccess")]
    [InlineData("ReEnterGame")]
    public void A_connection_that_breaks_again_during_a_reconnect_leads_to_the_login_at_once(string step)
    {
        StartGame();
        LogInAndEnter();
        GlobalContext.networkManager.DropConnection();
        KxLuaHelper.Reconnect();
        Until(() => GlobalContext.chainNodeMgr.activeNodes.Contains(step), "that step");
        // Without any further messages, the step can't end before the connection breaks.
        mProxy.Delay = float.PositiveInfinity;

        mProxy.CutConnections();

        AssertLoginBegins();
    }

    private void AssertLoginBegins()
    {
        Until(() => !GlobalContext.networkManager.IsConnected(), "the end of the connection");
        Step(5);
        Assert.Equal(GlobalConstant.SCENE_LOADING, Scenes.ActiveName);
    }

    /// <summary>Defeats a ram, and checks that the damage numbers that the player sees add up to its health.</summary>
    private void CheckDamageNumbers()
    {
        MonsterData? ram = null;
        Until(() =>
        {
            ram = FindNearby<MonsterData>().MinBy(monster => Vector3.Distance(monster.coreData.position, Hero.coreData.position));
            return ram is not null;
        }, "a ram");
        long health = ram!.coreProp.GetLongProp(PropDefine.hpMax);
        var hits = new List<(long Attacker, long Damage)>();
        Scene.AddEvent(MgrEvent.OnRoleDamage, args =>
        {
            var target = (long)args[1]!;
            if (target == ram.id)
                hits.Add(((long)args[0]!, Math.Abs(Convert.ToInt64(args[2], null))));
        });
        int frame = 0;
        Until(() =>
        {
            if (frame % SECOND == 0)
                HeroControl.Click(ram.id);
            frame++;
            return ram.isDead;
        }, "the end of the fight");

        // The last hit does more damage than the ram has health. If the hero and its kestrel hit at the same moment, both can do so.
        int lastHits = hits[^1].Attacker == hits[^2].Attacker ? 1 : 2;
        long damageBeforeLastHits = hits.SkipLast(lastHits).Sum(hit => hit.Damage);
        long totalDamage = hits.Sum(hit => hit.Damage);
        Assert.InRange(health, damageBeforeLastHits + 1, totalDamage);
    }

    /// <summary>Walks in another direction each second, and checks in each frame where the other players stand.</summary>
    private void WalkAndCheckPositions(int seconds)
    {
        for (int second = 0; second < seconds; second++)
        {
            Key key = mMoveKeys[second % mMoveKeys.Length];
            Input.Simulate.Press(key, down: true);
            for (int frame = 0; frame < SECOND; frame++)
            {
                Step();
                AssertPlayersOnGround();
            }
            Input.Simulate.Press(key, down: false);
        }
    }

    private static void AssertPlayersOnGround()
    {
        const float MAX_DISTANCE = 0.3f;
        foreach (long id in Hero.GetPosData().GetAroundList(0))
        {
            PlayerEntity? player = Scene.GetObjectById<PlayerEntity>(id);
            // Players who fly or jump can be anywhere.
            if (player is not { isActive: true } || !player.IsStateOn(State.STAND) && !player.IsStateOn(State.RUN))
                continue;
            Vector3 position = player.position;
            bool isNearGround = NavMesh.Sample(position, 3, NavMesh.ALL_AREAS, out NavHit ground);
            float distance = ((ground.Position - position) with { Y = 0 }).Length();
            Assert.True(isNearGround && distance < MAX_DISTANCE, $"{id} stands {distance} metres beside the ground, at {position}");
        }
    }
}

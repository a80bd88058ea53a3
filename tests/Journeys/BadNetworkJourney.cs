using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Game;

namespace Kestrun.Journeys;

/// <summary>The server is far away, and the way there is uneven, narrow and breaks.</summary>
public sealed class BadNetworkJourney : GameJourney
{
    private const int STRANGERS = 100;
    private const float SECOND = 30;
    /// <summary>Metres beside the ground.</summary>
    private const float SLACK = 0.3f;
    private static readonly Key[] mWays = [Key.W, Key.A, Key.S, Key.D];

    private readonly SlowProxy mRoad;
    private bool mIsOnTheWay = true;

    public BadNetworkJourney()
    {
        mRoad = new SlowProxy(LogicPort, seed: 300);
        LogicPort = mRoad.Port;
    }

    private static SceneManager Scene => GlobalContext.sceneManager;
    private static HeroData Hero => Scene.GetHeroData()!;

    /// <summary>What the window says of the connection; nothing while all is well.</summary>
    private static string Sign => SceneObject.Find("Windows/valley/warning").OrNull() is { ActiveInHierarchy: true } sign
        ? sign.GetComponent<Text>()!.Value : "";

    /// <summary>The client bears no long silence on the way in, and a busy machine's servers need their time.</summary>
    protected override float FrameTime => mIsOnTheWay ? 0.01f : base.FrameTime;

    public override void Dispose()
    {
        mRoad.Dispose();
        base.Dispose();
    }

    protected override void OnStep(float seconds)
    {
        base.OnStep(seconds);
        mRoad.Step(seconds);
    }

    [Fact]
    public void Nobody_stands_in_a_wall_no_blow_counts_twice_and_the_player_knows_what_is_going_on()
    {
        (mRoad.Delay, mRoad.Jitter) = (0.3f, 0.1f);
        StartGame();
        LogInAndEnter();
        mIsOnTheWay = false;
        Until(() => Sign == "The connection is slow.", "a word of it");
        Fight();

        AddServerPlayers(STRANGERS);
        Wander(10);
        long carried = mRoad.BytesToClient;
        Wander(5);
        mRoad.Bandwidth = (mRoad.BytesToClient - carried) / 10f;
        Wander(10);
        mRoad.Bandwidth = float.PositiveInfinity;
        Wander(5);

        mRoad.Delay = float.PositiveInfinity;
        Until(() => Sign == "Waiting for the server…", "a word of the silence");
        Until(() => SceneObject.Find("Windows/question") != null, "the question");
        mRoad.Delay = 0;
        Press(Key.Enter);
        Until(() => !GlobalContext.chainNodeMgr.activeNodes.Any() && Sign == "", "a good connection");
        Wander(5);

        mRoad.CutConnections();
        Until(() => Sign == "Waiting for the server…", "a word of the cut");
    }

    /// <summary>Whether it breaks before or after he has asked.</summary>
    [Fact]
    public void A_connection_that_breaks_while_the_hero_enters_leads_to_the_login_at_once()
    {
        StartGame();
        LogIn();
        WaitForScene(GlobalConstant.SCENE_LEVEL_CREATE);
        mRoad.Delay = float.PositiveInfinity;
        KxLuaHelper.DoSchemeEnterGame();
        Until(() => GlobalContext.chainNodeMgr.activeNodes.Contains("CheckCreateRole"), "the request");
        Step(2);
        mRoad.CutConnections();
        Until(() => !GlobalContext.networkManager.IsConnected(), "the cut");
        Step(5);
        Assert.Equal(GlobalConstant.SCENE_LOADING, Scenes.ActiveName);
    }

    [Theory]
    [InlineData("CennectLogicServerSuccess")]
    [InlineData("ReEnterGame")]
    public void One_that_breaks_again_on_the_way_back_does_so_too(string step)
    {
        StartGame();
        LogInAndEnter();
        GlobalContext.networkManager.DropConnection();
        KxLuaHelper.Reconnect();
        Until(() => GlobalContext.chainNodeMgr.activeNodes.Contains(step), "that step");
        mRoad.Delay = float.PositiveInfinity;
        mRoad.CutConnections();
        Until(() => !GlobalContext.networkManager.IsConnected(), "the cut");
        Step(5);
        Assert.Equal(GlobalConstant.SCENE_LOADING, Scenes.ActiveName);
    }

    /// <summary>What flies up from a ram is what it loses.</summary>
    private void Fight()
    {
        MonsterData? ram = null;
        Until(() => (ram = FindNearby<MonsterData>()
            .MinBy(beast => Vector3.Distance(beast.coreData.position, Hero.coreData.position))) is not null, "a ram");
        long life = ram!.coreProp.GetLongProp(PropDefine.hpMax);
        var blows = new List<(long Hitter, long Damage)>();
        Scene.AddEvent(MgrEvent.OnRoleDamage, args =>
        {
            if ((long)args[1]! == ram.id)
                blows.Add(((long)args[0]!, Math.Abs(Convert.ToInt64(args[2], null))));
        });
        int frame = 0;
        Until(() =>
        {
            if (frame++ % SECOND == 0)
                HeroControl.Click(ram.id);
            return ram.isDead;
        }, "its end");
        // The hero and his kestrel may strike it in the same moment, and one of them a dead ram.
        int late = blows[^1].Hitter == blows[^2].Hitter ? 1 : 2;
        Assert.InRange(life, blows.SkipLast(late).Sum(blow => blow.Damage) + 1, blows.Sum(blow => blow.Damage));
    }

    /// <summary>Here and there, for so many seconds.</summary>
    private void Wander(int seconds)
    {
        for (int second = 0; second < seconds; second++)
        {
            Input.Simulate.Press(mWays[second % 4], down: true);
            for (int frame = 0; frame < SECOND; frame++)
            {
                Step();
                FindLost();
            }
            Input.Simulate.Press(mWays[second % 4], down: false);
        }
    }

    private static void FindLost()
    {
        foreach (long id in Hero.GetPosData().GetAroundList(0))
        {
            // Who flies or jumps may be anywhere.
            if (Scene.GetObjectById<PlayerEntity>(id) is not { isActive: true } being ||
                !being.IsStateOn(State.STAND) && !being.IsStateOn(State.RUN))
                continue;
            Vector3 place = being.position;
            bool isThere = NavMesh.Sample(place, 3, -1, out NavHit ground);
            float away = ((ground.Position - place) with { Y = 0 }).Length();
            Assert.True(isThere && away < SLACK, $"{id} stands {away} metres beside the ground, at {place}");
        }
    }
}

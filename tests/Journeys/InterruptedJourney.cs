using System.Numerics;
using Engine;
using Kestrun.Server;
using static Kestrun.Data.PushMgr;

namespace Kestrun.Journeys;

/// <summary>
/// Something comes between at any moment of each way through a session, and the player can go on every time. KESTRUN_TIMES in the
/// environment makes the journey longer, KESTRUN_SEED another one.
/// </summary>
public sealed class InterruptedJourney : GameJourney
{
    /// <summary>Frames in which nothing more comes of a trouble.</summary>
    private const int CALM = 30;
    /// <summary>Why a server puts somebody out who may come back.</summary>
    private const int FULL = 2;

    private static readonly int mTimes = GetIntFromEnvironment("KESTRUN_TIMES", 5);

    private readonly Random mDice = new(SEED);
    private readonly SlowProxy mRoad;
    private readonly RandomPlayer mPlayer;
    private readonly (string Name, Action Happens)[] mTroubles;
    private string mStory = "";

    public InterruptedJourney()
    {
        mRoad = new SlowProxy(LogicPort, seed: 3);
        Web.ServerList = Web.ServerList.Replace($"{LogicPort}", $"{mRoad.Port}");
        mPlayer = new RandomPlayer(Until, seed: 1);
        mTroubles =
        [
            ("his connection is cut", mRoad.CutConnections),
            ("his connection is given up", () => GlobalContext.networkManager.OrNull()?.DropConnection()),
            ("the server is slow", Linger),
            ("the server sends him on", () => SendTo(mDice.Next(2) == 0 ? VALLEY : HOLLOW)),
            ("the server puts him out", PutOut),
            ("he logs out", KxLuaHelper.Relogin),
            ("he quits", Quit),
            ("scripts ask for a login", AskForLogin),
            ("scripts ask for the game", () => Ask(KxLuaHelper.DoSchemeEnterGame)),
            ("scripts take up the session", () => Ask(KxLuaHelper.Reconnect)),
            ("scripts lead him elsewhere", () => Ask(() => KxLuaHelper.DoSchemeChangeScene(HOLLOW, 0, 0, 0, 0))),
        ];
    }

    protected override string StateDescription => $"{base.StateDescription}, in {Scenes.ActiveName}, after {mStory}";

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

    [Theory]
    [InlineData("he logs in")]
    [InlineData("he goes elsewhere")]
    [InlineData("he comes back after a lost connection")]
    public void Whatever_comes_between_leaves_nobody_nowhere(string way)
    {
        StartGame();
        Settle();
        int frames = 0;
        Begin(way);
        Until(() =>
        {
            mPlayer.AnswerWindow();
            return ++frames > CALM && RandomPlayer.CanPlay;
        }, "the end of the way");

        for (int i = 0; i < mTimes; i++)
        {
            Begin(way);
            Meet(mDice.Next(frames));
            if (mDice.Next(3) == 0)
                Meet(mDice.Next(CALM));
            Settle();
            SessionPhases.AssertIn("in a place", StateDescription);
            Assert.True(EventSystem.Current!.InputEnabled);

            // He hears the server, and can travel.
            int next = CurrentPlace == VALLEY ? HOLLOW : VALLEY;
            mStory += ", then he is sent on";
            SendTo(next);
            WaitForPlace(next);
            Settle();
        }
    }

    /// <summary>Scripts may ask for a login in the middle of the game. One wish at a time is granted.</summary>
    /// <param name="step">Of the login; none for his choice among the roles.</param>
    [Theory]
    [InlineData("ConnectLoginServer")]
    [InlineData("CennectLogicServer")]
    [InlineData("EnterRole")]
    [InlineData("")]
    public void Who_wants_something_else_during_another_login_comes_into_the_game_all_the_same(string step)
    {
        StartGame();
        Settle();
        foreach ((string name, Action wish) in ((string, Action)[])
        [
            ("the session", KxLuaHelper.Reconnect), ("the game", KxLuaHelper.DoSchemeEnterGame),
            ("the hollow", () => KxLuaHelper.DoSchemeChangeScene(HOLLOW, 0, 0, 0, 0)),
        ])
        {
            mStory = $"he wanted {name} at \"{step}\"";
            KxLuaHelper.DoSchemeLoginGame();
            Until(() => GlobalContext.networkManager.IsConnected() && (step == ""
                ? Scenes.ActiveName == GlobalConstant.SCENE_LEVEL_CREATE
                : GlobalContext.chainNodeMgr.activeNodes.Contains(step)), "that step");
            wish();
            Settle();
            SessionPhases.AssertIn("in a place", StateDescription);
        }
    }

    private void Begin(string way)
    {
        mStory = way;
        if (way == "he logs in")
            KxLuaHelper.Relogin();
        else if (way == "he goes elsewhere")
            KxLuaHelper.DoSchemeChangeScene(CurrentPlace == VALLEY ? HOLLOW : VALLEY, 0, 0, 0, 0);
        else
            GlobalContext.networkManager.DropConnection();
    }

    /// <summary>After so many frames something happens.</summary>
    private void Meet(int frames)
    {
        Until(() =>
        {
            mPlayer.AnswerWindow();
            return --frames < 0;
        }, "the moment");
        var (name, happens) = mTroubles[mDice.Next(mTroubles.Length)];
        mStory += $", in {Scenes.ActiveName} at {string.Join(" ", GlobalContext.chainNodeMgr.activeNodes)} {name}";
        happens();
    }

    /// <summary>Until the player has been in a place for a while, and the server knows it.</summary>
    private void Settle()
    {
        int calm = 0;
        Until(() =>
        {
            bool isThere = RandomPlayer.CanPlay && GlobalContext.networkManager.IsConnected();
            if (isThere)
                ChangeServerWorld(world => isThere = world.PlayerHeroes.Any(hero => hero.Place?.Id == CurrentPlace));
            else
                mPlayer.AnswerWindow();
            calm = isThere ? calm + 1 : 0;
            return calm > CALM;
        }, "the game to go on");
    }

    private void SendTo(int place) => ChangeServerWorld(world =>
    {
        foreach (Hero hero in world.PlayerHeroes)
            hero.SendToPlayer(PushType.PushChangeScene, record =>
            {
                record.Insert("type", 0);
                record.Insert("sceneId", place);
                record.Insert("dungeonId", 0L);
                record.Insert("pos", ProtoHelper.Vector3ToSpObj(Vector3.Zero));
            });
    });

    private void PutOut() => ChangeServerWorld(world =>
    {
        foreach (IPlayer player in world.PlayerHeroes.Select(hero => hero.Player!).ToArray())
            world.KickOut(player, FULL);
    });

    /// <summary>For a while everything takes three seconds.</summary>
    private void Linger()
    {
        mRoad.Delay = 3;
        Step(CALM);
        mRoad.Delay = 0;
    }

    private void Quit()
    {
        QuitAndRestart();
        GlobalContext.isTestUpdate = true;
        Assert.True(Desktop.FirstScene.Open());
    }

    /// <summary>Among his heroes the player has a login already, which another one would pull away from under his choice.</summary>
    private static void AskForLogin()
    {
        if (Scenes.ActiveName != GlobalConstant.SCENE_LEVEL_CREATE)
            Ask(KxLuaHelper.DoSchemeLoginGame);
    }

    /// <summary>Only scripts do so, and there are none while the game starts.</summary>
    private static void Ask(Action call)
    {
        if (GlobalContext.luaManager.OrNull()?.IsComplete == true && Scenes.ActiveName != GlobalConstant.SCENE_LOGIN)
            call();
    }
}

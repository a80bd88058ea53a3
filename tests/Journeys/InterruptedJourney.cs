using System.Numerics;
using Engine;
using Kestrun.Server;
using static Kestrun.Data.PushMgr;

namespace Kestrun.Journeys;

/// <summary>
/// Random interruptions at random moments of a login, a change of place or a reconnect. After each of them, the player must be able to go
/// on. In the environment, KESTRUN_TIMES makes the test longer, and KESTRUN_SEED changes the interruptions.
/// </summary>
public sealed class InterruptedJourney : GameJourney
{
    // What the test interrupts.
    private const string LOGIN = "login", CHANGE_OF_PLACE = "change of place", RECONNECT = "reconnect";
    /// <summary>If the game runs normally for this number of frames, the interruption is over.</summary>
    private const int CALM_FRAMES = 30;

    private static readonly int mInterruptionCount = GetIntFromEnvironment("KESTRUN_TIMES", defaultValue: 5);

    private readonly Random mRandom = new(SEED);
    private readonly SlowProxy mProxy;
    private readonly RandomPlayer mPlayer;
    private readonly (string Name, Action Start)[] mInterruptions;
    /// <summary>What has happened so far, for the message of a failure.</summary>
    private string mHistory = "";

    public InterruptedJourney()
    {
        mProxy = new SlowProxy(LogicPort, seed: 3);
        Web.ServerList = Web.ServerList.Replace($"{LogicPort}", $"{mProxy.Port}");
        mPlayer = new RandomPlayer(Until, seed: 1);
        mInterruptions =
        [
            ("the connection breaks", mProxy.CutConnections),
            ("the client closes the connection", () => GlobalContext.networkManager.OrNull()?.DropConnection()),
            ("the server becomes slow", SlowDownServer),
            ("the server sends the hero to another place", () => SendHeroTo(mRandom.Next(2) == 0 ? VALLEY : HOLLOW)),
            ("the server ends the session", KickOut),
            ("the player logs out", KxLuaHelper.Relogin),
            ("the player quits and starts the game again", QuitAndOpen),
            ("scripts request a login", RequestLogin),
            ("scripts request to enter the game", () => CallFromScripts(KxLuaHelper.DoSchemeEnterGame)),
            ("scripts request a reconnect", () => CallFromScripts(KxLuaHelper.Reconnect)),
            ("scripts request another place", () => CallFromScripts(() => RequestPlaceChange(HOLLOW))),
        ];
    }

    protected override string StateDescription => $"{base.StateDescription}, in {Scenes.ActiveName}, after {mHistory}";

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

    [Theory]
    [InlineData(LOGIN)]
    [InlineData(CHANGE_OF_PLACE)]
    [InlineData(RECONNECT)]
    public void After_any_interruption_the_player_is_in_a_place_and_can_go_on(string process)
    {
        StartGame();
        WaitUntilPlaying();
        int duration = MeasureFrames(process);

        for (int i = 0; i < mInterruptionCount; i++)
        {
            Begin(process);
            Interrupt(afterFrames: mRandom.Next(duration));
            // One interruption in three is followed by another one before the game runs normally again.
            bool isInterruptedAgain = mRandom.Next(3) == 0;
            if (isInterruptedAgain)
                Interrupt(afterFrames: mRandom.Next(CALM_FRAMES));

            WaitUntilPlaying();
            SessionPhases.AssertIn("in a place", StateDescription);
            Assert.True(EventSystem.Current!.InputEnabled);
            AssertServerCanSendHeroToOtherPlace();
        }
    }

    /// <summary>Returns the number of frames that a process takes without an interruption.</summary>
    private int MeasureFrames(string process)
    {
        int frames = 0;
        Begin(process);
        Until(() =>
        {
            mPlayer.AnswerWindow();
            frames++;
            return frames > CALM_FRAMES && RandomPlayer.CanPlay;
        }, $"the end of the {process}");
        return frames;
    }

    /// <summary>Checks that the client still receives events, and can change the place.</summary>
    private void AssertServerCanSendHeroToOtherPlace()
    {
        int next = CurrentPlace == VALLEY ? HOLLOW : VALLEY;
        mHistory += ", then the server sends the hero to the other place";
        SendHeroTo(next);
        WaitForPlace(next);
        WaitUntilPlaying();
    }

    /// <summary>Scripts can request a login in the middle of the game, and something else before it has ended.</summary>
    /// <param name="step">A step of the login, or an empty text for the role window after it.</param>
    [Theory]
    [InlineData("ConnectLoginServer")]
    [InlineData("CennectLogicServer")]
    [InlineData("EnterRole")]
    [InlineData("")]
    public void Another_request_during_a_login_still_leads_into_the_game(string step)
    {
        StartGame();
        WaitUntilPlaying();
        (string Name, Action Send)[] requests =
        [
            ("a reconnect", KxLuaHelper.Reconnect),
            ("to enter the game", KxLuaHelper.DoSchemeEnterGame),
            ("another place", () => RequestPlaceChange(HOLLOW)),
        ];
        foreach ((string name, Action sendRequest) in requests)
        {
            mHistory = $"a request for {name} at \"{step}\"";
            KxLuaHelper.DoSchemeLoginGame();
            Until(() => GlobalContext.networkManager.IsConnected() && IsAtStep(), "that step");

            sendRequest();

            WaitUntilPlaying();
            SessionPhases.AssertIn("in a place", StateDescription);
        }

        bool IsAtStep() => step == ""
            ? Scenes.ActiveName == GlobalConstant.SCENE_LEVEL_CREATE
            : GlobalContext.chainNodeMgr.activeNodes.Contains(step);
    }

    private void Begin(string process)
    {
        mHistory = process;
        if (process == LOGIN)
            KxLuaHelper.Relogin();
        else if (process == CHANGE_OF_PLACE)
            RequestPlaceChange(CurrentPlace == VALLEY ? HOLLOW : VALLEY);
        else
            GlobalContext.networkManager.DropConnection();
    }

    /// <summary>Starts a random interruption after some frames.</summary>
    private void Interrupt(int afterFrames)
    {
        Until(() =>
        {
            mPlayer.AnswerWindow();
            afterFrames--;
            return afterFrames < 0;
        }, "the moment of the interruption");
        var (name, start) = mInterruptions[mRandom.Next(mInterruptions.Length)];
        mHistory += $", in {Scenes.ActiveName} at {string.Join(" ", GlobalContext.chainNodeMgr.activeNodes)} {name}";
        start();
    }

    /// <summary>Waits until the player has been in a place for a while, and the server has the hero there, too.</summary>
    private void WaitUntilPlaying()
    {
        int calmFrames = 0;
        Until(() =>
        {
            bool isPlaying = RandomPlayer.CanPlay && GlobalContext.networkManager.IsConnected();
            if (isPlaying)
                ChangeServerWorld(world => isPlaying = world.PlayerHeroes.Any(hero => hero.Place?.Id == CurrentPlace));
            else
                mPlayer.AnswerWindow();
            calmFrames = isPlaying ? calmFrames + 1 : 0;
            return calmFrames > CALM_FRAMES;
        }, "the game to go on");
    }

    private void SendHeroTo(int place) => ChangeServerWorld(world =>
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

    private void KickOut() => ChangeServerWorld(world =>
    {
        // With this reason, the client may connect again.
        const int SERVER_FULL = 2;
        foreach (IPlayer player in world.PlayerHeroes.Select(hero => hero.Player!).ToArray())
            world.KickOut(player, SERVER_FULL);
    });

    /// <summary>For a while, each message takes three seconds.</summary>
    private void SlowDownServer()
    {
        mProxy.Delay = 3;
        Step(CALM_FRAMES);
        mProxy.Delay = 0;
    }

    private void QuitAndOpen()
    {
        QuitAndRestart();
        GlobalContext.isTestUpdate = true;
        Assert.True(Desktop.FirstScene.Open());
    }

    /// <summary>
    /// Does nothing in the role window. There, the player has logged in already, and another login would close the window.
    /// </summary>
    private static void RequestLogin()
    {
        if (Scenes.ActiveName != GlobalConstant.SCENE_LEVEL_CREATE)
            CallFromScripts(KxLuaHelper.DoSchemeLoginGame);
    }

    /// <summary>Calls a function that only scripts call. Does nothing before these have started and in the login scene.</summary>
    private static void CallFromScripts(Action call)
    {
        if (GlobalContext.luaManager.OrNull()?.IsComplete == true && Scenes.ActiveName != GlobalConstant.SCENE_LOGIN)
            call();
    }
}

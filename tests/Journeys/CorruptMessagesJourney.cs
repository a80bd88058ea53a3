using Engine;

namespace Kestrun.Journeys;

/// <summary>
/// The logic server is broken or hostile, and sends damaged messages. In the environment, KESTRUN_MINUTES makes the test longer, and
/// KESTRUN_SEED changes the damage.
/// </summary>
public sealed class CorruptMessagesJourney : GameJourney
{
    private const float FRAME_TIME = 1 / 30f;
    /// <summary>Frames.</summary>
    private const int SECOND = 30, MINUTE = 60 * SECOND;
    /// <summary>Frames after which the player logs in again if the game doesn't do anything else.</summary>
    private const int MAX_IDLE_TIME = 2 * MINUTE;
    private const int OTHER_PLAYERS = 15;

    private static readonly int mMinutes = GetIntFromEnvironment("KESTRUN_MINUTES", defaultValue: 1);

    /// <summary>True while the game starts, logs in or changes the place.</summary>
    private static bool IsBusy => GlobalContext.chainNodeMgr.OrNull()?.activeNodes.Any() != false;

    [Fact]
    public void The_game_survives_damaged_messages_and_understands_the_valid_ones_after_them()
    {
        const int MAX_QUEUED_EVENTS = 5000;
        ExpectErrors();
        StartGame();
        CorruptingProxy proxy = CorruptServerMessages(SEED);
        AddServerPlayers(OTHER_PLAYERS);
        LogInAndEnter();

        PlayWithDamagedMessages(proxy);

        // The client doesn't keep all events of a flood.
        proxy.FloodsClient = true;
        Step(10 * SECOND);
        Assert.InRange(GlobalContext.sceneManager.OrNull()?.GetAOICacheCount() ?? 0, 0, MAX_QUEUED_EVENTS);

        // From now on, all messages are valid, so the next login causes no errors.
        proxy.FloodsClient = false;
        proxy.CorruptionInterval = 0;
        GlobalContext.appMgr.Relogin(bReset: false);
        WaitForScene(GlobalConstant.SCENE_LOADING);
        WaitForScene(GlobalConstant.SCENE_LOGIN);
        int errorsBefore = Errors.Count;
        LogInAndEnter();
        Until(() => GlobalContext.sceneManager.GetObjectById<Entity.HeroEntity>(GlobalContext.sceneManager.GetHeroID()) is
            { isActive: true }, "the hero");
        Step(100);
        Assert.Equal([], Errors.Skip(errorsBefore));
    }

    /// <summary>Plays for the minutes that the test is to last. Only frames in which the hero is in a place count.</summary>
    private void PlayWithDamagedMessages(CorruptingProxy proxy)
    {
        var random = new Random(SEED);
        int idleFrames = 0;
        int frame = 0;
        while (frame < mMinutes * MINUTE)
        {
            if (frame % (30 * SECOND) == 0)
                proxy.CorruptionInterval = 1 << random.Next(1, 6);
            // While the game waits for a server, its time passes more slowly, so that it doesn't give up too early.
            Step(1, IsBusy ? 0.005f : FRAME_TIME);
            idleFrames = IsBusy ? 0 : idleFrames + 1;
            if (idleFrames % SECOND == 1)
                DoSomething(logsInAgain: idleFrames > MAX_IDLE_TIME);
            if (CurrentPlace > 0)
                frame++;
        }
    }

    /// <summary>Does what leads back into the game, or sends the hero to a random entity.</summary>
    private void DoSomething(bool logsInAgain)
    {
        if (logsInAgain)
            KxLuaHelper.Relogin();
        else if (Scenes.ActiveName == GlobalConstant.SCENE_LOGIN)
            LogIn();
        else if (Scenes.ActiveName == GlobalConstant.SCENE_LEVEL_CREATE)
            EnterWithRole();
        else if (CurrentPlace > 0)
        {
            // This may fail, because damaged messages can have left entities without a position.
            GlobalContext.luaManager.Machine!.Run("""
                local entities, all = require("entities"), {}
                for _, entity in pairs(entities.all) do all[#all + 1] = entity end
                if not entities.getHero() then return end
                require("play.task").approach(all[math.random(#all)])
                if math.random(10) == 1 then require("play.riding").toggle() end
                """);
        }
    }
}

using Engine;

namespace Kestrun.Journeys;

/// <summary>
/// The logic server is broken, or somebody else's. KESTRUN_MINUTES in the environment makes the journey longer, KESTRUN_SEED
/// another one.
/// </summary>
public sealed class CorruptMessagesJourney : GameJourney
{
    private const int MINUTE = 60 * 30;
    /// <summary>Frames after which the player gives up a game in which nothing goes on.</summary>
    private const int PATIENCE = 2 * MINUTE;

    private static readonly int mMinutes = GetIntFromEnvironment("KESTRUN_MINUTES", 1);

    private static bool IsBusy => GlobalContext.chainNodeMgr.OrNull()?.activeNodes.Any() != false;

    [Fact]
    public void The_game_lives_through_senseless_messages_and_understands_the_next_good_ones()
    {
        ExpectErrors();
        StartGame();
        CorruptingProxy liar = CorruptServerMessages(SEED);
        AddServerPlayers(15);
        LogInAndEnter();
        var random = new Random(SEED);
        int idle = 0;
        for (int frame = 0; frame < mMinutes * MINUTE; frame += CurrentPlace > 0 ? 1 : 0)
        {
            if (frame % 900 == 0)
                liar.CorruptionInterval = 1 << random.Next(1, 6);
            // What comes over the network takes its time.
            Step(1, IsBusy ? 0.005f : 1 / 30f);
            idle = IsBusy ? 0 : idle + 1;
            if (idle % 30 == 1)
                GoOn(idle > PATIENCE);
        }

        liar.FloodsClient = true;
        Step(300);
        Assert.InRange(GlobalContext.sceneManager.OrNull()?.GetAOICacheCount() ?? 0, 0, 5000);
        liar.FloodsClient = false;
        liar.CorruptionInterval = 0;

        GlobalContext.appMgr.Relogin(false);
        WaitForScene(GlobalConstant.SCENE_LOADING);
        WaitForScene(GlobalConstant.SCENE_LOGIN);
        int errors = Errors.Count;
        LogInAndEnter();
        Until(() => GlobalContext.sceneManager.GetObjectById<Entity.HeroEntity>(GlobalContext.sceneManager.GetHeroID()) is
            { isActive: true }, "the hero");
        Step(100);
        Assert.Equal([], Errors.Skip(errors));
    }

    /// <summary>What a player does who wants to play: he logs in, and has to do with everybody whom he meets.</summary>
    private void GoOn(bool isTired)
    {
        if (isTired)
            KxLuaHelper.Relogin();
        else if (Scenes.ActiveName == GlobalConstant.SCENE_LOGIN)
            LogIn();
        else if (Scenes.ActiveName == GlobalConstant.SCENE_LEVEL_CREATE)
            KxLuaHelper.DoSchemeEnterGame();
        else if (CurrentPlace > 0)
            GlobalContext.luaManager.Machine!.Run("""
                local entities, all = require("entities"), {}
                for _, entity in pairs(entities.all) do all[#all + 1] = entity end
                if not entities.getHero() then return end
                require("play.task").approach(all[math.random(#all)])
                if math.random(10) == 1 then require("play.riding").toggle() end
                """);
    }
}

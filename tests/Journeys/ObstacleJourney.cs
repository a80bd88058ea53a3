using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Game;

namespace Kestrun.Journeys;

/// <summary>The hero is sent and led anywhere among stones, cliffs and woods.</summary>
public sealed class ObstacleJourney : GameJourney
{
    private const int TRIES = 80, FRAMES = 60;
    /// <summary>Metres about the place where he arrives, and as far as he is sent.</summary>
    private const float WIDE = 60, FAR = 30;
    /// <summary>Frames in which he may run before he notices, and metres in which he does so on the spot.</summary>
    private const int SOON = 6;
    private const float SPOT = 0.02f;

    private readonly Random mDice = new(5);

    private static SceneManager Scene => GlobalContext.sceneManager;
    private static HeroEntity Hero => Scene.GetObjectById<HeroEntity>(Scene.GetHeroID())!;

    [Theory]
    [InlineData(VALLEY)]
    [InlineData(HOLLOW)]
    public void Nobody_runs_on_the_spot_or_stands_before_nothing(int place)
    {
        GlobalConstant.IS_NETWORK = false;
        StartGame();
        LogInAndEnter();
        if (place != VALLEY)
        {
            KxLuaHelper.DoSchemeChangeScene(place, 0, 0, 0, 0);
            Until(() => GlobalContext.flowManager.isRunning, "the way");
            WaitForPlace(place);
        }
        Until(() => HeroControl.IsGameVisible && Hero is { isActive: true }, "the hero");
        HeroControl.DisableGates();
        // The Old Cairn hears nobody.
        HeroControl.RunScript("""
            local routines, squire = require("routines"), require("hollow.squire")
            squire.step = function() while true do routines.wait() end end
            """);
        Vector3 home = Hero.position;
        var faults = new List<string>();
        for (int i = 0; i < TRIES; i++)
        {
            if (!NavMesh.Sample(home + Turn(WIDE), 6, NavMesh.ALL_AREAS, out NavHit start))
                continue;
            KxLuaWrapper.RolePosition(Hero.id, start.Position.X, start.Position.Y, start.Position.Z);
            HeroControl.TurnCamera(mDice.Next(360));
            Step(2);
            bool isLed = i % 2 == 0;
            Vector3 goal = start.Position + Turn(FAR);
            if (isLed)
                HeroControl.HoldKey(Key.W);
            else
                HeroControl.Click(goal);
            if (Follow(isLed) is { } fault)
                faults.Add($"{fault} at {Hero.position}, from {start.Position}, {(isLed ? "led" : $"sent to {goal}")}");
            HeroControl.ReleaseMoveKeys();
            Step(2);
        }
        Assert.True(faults.Count == 0, string.Join('\n', faults));
    }

    [Fact]
    public void Who_is_led_against_a_wall_waits_there_and_obeys_keys_on_his_way_elsewhere()
    {
        GlobalConstant.IS_NETWORK = false;
        StartGame();
        LogInAndEnter();
        Until(() => HeroControl.IsGameVisible && Hero is { isActive: true }, "the hero");
        HeroControl.TurnCamera(0);
        Vector3 home = Hero.position, wall = NavMesh.Slide(home, home + FAR * Vector3.UnitZ, NavMesh.ALL_AREAS);
        KxLuaWrapper.RolePosition(Hero.id, wall.X, wall.Y, wall.Z - 1);
        HeroControl.HoldKey(Key.W);
        Until(() => Hero.IsStateOn(State.RUN), "his run");
        Until(() => Hero.IsStateOn(State.STAND), "the wall");
        // After a while he looks about, but doesn't try again.
        Until(() => !Hero.IsStateOn(State.STAND), "his leisure");
        Step(SOON);
        Assert.True(Hero.IsStateOn(State.SHOW), "He runs against the wall again.");
        HeroControl.ReleaseMoveKeys();
        Step(2);
        HeroControl.Click(home);
        Until(() => Hero.IsStateOn(State.RUN), "his way");
        Step(SOON);
        HeroControl.HoldKey(Key.S);
        Step(2);
        Assert.True(HeroControl.Data.stickDirection.Z < 0, "He runs on to where he was sent.");
    }

    private Vector3 Turn(float wide) => new((mDice.NextSingle() - 0.5f) * wide, 0, (mDice.NextSingle() - 0.5f) * wide);

    private string? Follow(bool isLed)
    {
        int runs = 0, stands = 0;
        for (int frame = 0; frame < FRAMES; frame++)
        {
            Vector3 last = Hero.position;
            Step();
            bool isStill = Vector3.Distance(last, Hero.position) < SPOT;
            runs = isStill && Hero.IsStateOn(State.RUN) ? runs + 1 : 0;
            // The camera may look past him at a foe. He looks where the keys lead.
            Vector3 ahead = Hero.transform!.Forward with { Y = 0 };
            Vector3 next = NavMesh.Slide(last, last + 0.3f * Vector3.Normalize(ahead), NavMesh.ALL_AREAS);
            // A ram that he was sent into may throw him, too.
            bool isFree = Hero.IsStateOn(State.STAND) || Hero.IsStateOn(State.SHOW);
            stands = isLed && isFree && isStill && Vector3.Distance(last, next) > 0.15f ? stands + 1 : 0;
            if (runs > SOON || stands > SOON)
                return runs > SOON ? "runs on the spot" : "stands before nothing";
        }
        return null;
    }
}

using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Game;

namespace Kestrun.Journeys;

/// <summary>How the hero walks among stones, cliffs and trees.</summary>
public sealed class ObstacleJourney : GameJourney
{
    /// <summary>Frames for which the hero may run or stand in vain before that counts as a fault.</summary>
    private const int MAX_IDLE_FRAMES = 6;
    /// <summary>The side of the square around the hero from which targets are chosen, in metres.</summary>
    private const float TARGET_AREA = 30;

    private readonly Random mRandom = new(5);

    private static SceneManager Scene => GlobalContext.sceneManager;
    private static HeroEntity Hero => Scene.GetObjectById<HeroEntity>(Scene.GetHeroID())!;

    /// <summary>Sends the hero from random positions to random targets, by turns with a key and with a click.</summary>
    [Theory]
    [InlineData(VALLEY)]
    [InlineData(HOLLOW)]
    public void A_hero_neither_runs_on_the_spot_nor_stops_on_free_ground(int place)
    {
        const int WALKS = 80;
        const float START_AREA = 60;
        GlobalConstant.IS_NETWORK = false;
        StartGame();
        LogInAndEnter();
        if (place != VALLEY)
        {
            RequestPlaceChange(place);
            Until(() => GlobalContext.flowManager.isRunning, "the change of the place");
            WaitForPlace(place);
        }
        WaitForHero();
        HeroControl.DisableGates();
        // Without its squire, the Old Cairn in the hollow doesn't notice the hero.
        HeroControl.RunScript("""
            local routines, squire = require("routines"), require("hollow.squire")
            squire.step = function() while true do routines.wait() end end
            """);

        Vector3 center = Hero.position;
        var faults = new List<string>();
        for (int i = 0; i < WALKS; i++)
        {
            bool isOnGround = NavMesh.Sample(center + GetRandomOffset(START_AREA), 6, NavMesh.ALL_AREAS, out NavHit start);
            if (!isOnGround)
                continue;
            KxLuaWrapper.RolePosition(Hero.id, start.Position.X, start.Position.Y, start.Position.Z);
            HeroControl.TurnCamera(mRandom.Next(360));
            Step(2);

            bool isByKey = i % 2 == 0;
            Vector3 target = start.Position + GetRandomOffset(TARGET_AREA);
            if (isByKey)
                HeroControl.HoldKey(Key.W);
            else
                HeroControl.Click(target);
            string? fault = WatchWalk(isByKey);
            if (fault is not null)
                faults.Add($"{fault} at {Hero.position}, from {start.Position}, {(isByKey ? "by key" : $"to {target}")}");
            HeroControl.ReleaseMoveKeys();
            Step(2);
        }
        Assert.True(faults.Count == 0, string.Join('\n', faults));
    }

    [Fact]
    public void A_hero_that_is_led_against_a_wall_stops_there()
    {
        PlaceHeroBeforeWall();

        HeroControl.HoldKey(Key.W);
        Until(() => Hero.IsStateOn(State.RUN), "the run");
        Until(() => Hero.IsStateOn(State.STAND), "the wall");
        // While the key is still held, an idle motion begins, but no new run.
        Until(() => !Hero.IsStateOn(State.STAND), "the idle motion");
        Step(MAX_IDLE_FRAMES);
        Assert.True(Hero.IsStateOn(State.SHOW), "The hero runs against the wall again.");
    }

    [Fact]
    public void A_hero_obeys_keys_on_the_way_to_a_clicked_target()
    {
        Vector3 target = PlaceHeroBeforeWall();
        HeroControl.Click(target);
        Until(() => Hero.IsStateOn(State.RUN), "the way to the target");
        // The player presses the key some frames later, while the hero is still running.
        Step(MAX_IDLE_FRAMES);

        HeroControl.HoldKey(Key.S);
        Step(2);

        Assert.True(HeroControl.Data.stickDirection.Z < 0, "The hero runs on to the clicked target.");
    }

    /// <summary>Enters the valley and places the hero one metre before a wall, which is in the direction of the view.</summary>
    /// <returns>Where the hero has entered the valley.</returns>
    private Vector3 PlaceHeroBeforeWall()
    {
        GlobalConstant.IS_NETWORK = false;
        StartGame();
        LogInAndEnter();
        WaitForHero();
        HeroControl.TurnCamera(0);
        Vector3 start = Hero.position;
        Vector3 wall = NavMesh.Slide(start, start + TARGET_AREA * Vector3.UnitZ, NavMesh.ALL_AREAS);
        KxLuaWrapper.RolePosition(Hero.id, wall.X, wall.Y, wall.Z - 1);
        return start;
    }

    /// <summary>Returns a random offset within a square around zero.</summary>
    private Vector3 GetRandomOffset(float side) =>
        new((mRandom.NextSingle() - 0.5f) * side, 0, (mRandom.NextSingle() - 0.5f) * side);

    /// <summary>Runs frames while the hero walks.</summary>
    /// <returns>What the hero does wrong, or null.</returns>
    private string? WatchWalk(bool isByKey)
    {
        const int FRAMES = 60;
        // Metres in one frame.
        const float MIN_STEP = 0.02f, NORMAL_STEP = 0.3f, FREE_STEP = 0.15f;
        int framesOnTheSpot = 0, framesStopped = 0;
        for (int frame = 0; frame < FRAMES; frame++)
        {
            Vector3 last = Hero.position;
            Step();
            bool isStill = Vector3.Distance(last, Hero.position) < MIN_STEP;
            framesOnTheSpot = isStill && Hero.IsStateOn(State.RUN) ? framesOnTheSpot + 1 : 0;

            // The keys lead where the hero looks. The camera may look at a monster instead.
            Vector3 ahead = Hero.transform!.Forward with { Y = 0 };
            Vector3 next = NavMesh.Slide(last, last + NORMAL_STEP * Vector3.Normalize(ahead), NavMesh.ALL_AREAS);
            bool isGroundFree = Vector3.Distance(last, next) > FREE_STEP;
            // In other states, the hero can't walk: a ram may have thrown it.
            bool couldWalk = Hero.IsStateOn(State.STAND) || Hero.IsStateOn(State.SHOW);
            framesStopped = isByKey && couldWalk && isStill && isGroundFree ? framesStopped + 1 : 0;

            if (framesOnTheSpot > MAX_IDLE_FRAMES)
                return "runs on the spot";
            if (framesStopped > MAX_IDLE_FRAMES)
                return "stops on free ground";
        }
        return null;
    }
}

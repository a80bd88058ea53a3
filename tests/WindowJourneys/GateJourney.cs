using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Game;

namespace Kestrun.Journeys;

/// <summary>Through the round gates, on foot.</summary>
public sealed class GateJourney : WindowJourney
{
    private static SceneManager Scene => GlobalContext.sceneManager;
    private static bool IsClosed => SceneObject.Find("scene_mask_quad")!.ActiveInHierarchy;
    private static HeroEntity Hero => Scene.GetObjectById<HeroEntity>(Scene.GetHeroID())!;

    [WindowFact]
    public void A_gate_under_the_cairn_leads_into_the_hollow_and_its_stairs_up_to_the_ridge()
    {
        var before = new Vector3(-17.6f, 0.5f, -0.8f);
        // Online the server would lead him back from where he hasn't walked; CairnJourney goes all the way.
        EnterValley(isOnline: false);
        KxLuaWrapper.PlaySceneMaskEffect(0, 60, 0);
        Assert.True(IsClosed);
        // A server that refuses the way has the player go on at once.
        GlobalContext.eventDispatcher.Execute(KxEventType.OnChangeSceneEnd, HOLLOW, false);
        Assert.False(IsClosed);
        // From afar there is only sky behind the upper edge of its stones.
        KxLuaWrapper.RolePosition(Hero.id, -11, 0.8f, 22);
        HeroControl.TurnCamera(200);
        HeroControl.RunScript("task = require('play.task') local walkTo = task.walkTo " +
            "function task.walkTo(x, y, z) aim = x walkTo(x, y, z) end");
        Until(() => FindPart("valley/place").GetComponent<CanvasGroup>()!.Alpha == 1, "the place's name");
        Until(() => FindPart("valley/place").GetComponent<CanvasGroup>()!.Alpha == 0, "its end");
        Vector3 edge = Camera.Main!.WorldToScreen(new(-20.6f, 3.35f, -3.1f));
        Click(new Vector2(edge.X, edge.Y));
        Step(2);
        HeroControl.RunScript("assert(math.abs(aim + 20.6) < 0.1, aim) task.stop() require('play.hero').stop()");
        KxLuaWrapper.RolePosition(Hero.id, before.X, before.Y, before.Z);
        Step(60);
        // Who clicks the ground before it stays there.
        var sill = new Vector3(-19.8f, 0.5f, -2.4f);
        Vector3 ground = Camera.Main.WorldToScreen(sill);
        Click(new Vector2(ground.X, ground.Y));
        Until(() => Vector3.Distance(Hero.position, sill) < 0.4f && Hero.IsStateOn(State.STAND), "his way there");
        Step(60);
        Assert.False(GlobalContext.flowManager.isRunning);
        Press(Key.E);
        UntilTaken();
        Assert.True(IsClosed);
        WaitForPlace(HOLLOW);
        WaitForWindow("valley");
        Step(60);
        SavePicture("hollow");
        // Whom its squire sends away reads how to get out, and sees where.
        Until(() => IsShown("valley/lesson") && GetText("valley/lesson/text").EndsWith("come back at level 3"), "the way out");
        SavePicture("the way out");
        // The camera looks past the one behind him, which nobody sees.
        KxLuaWrapper.RolePosition(Hero.id, -10, 0, 9);
        HeroControl.TurnCamera(180, 200);
        Step(60);
        Vector3 floor = Camera.Main.WorldToScreen(new(-9, 0, 1));
        Click(new Vector2(floor.X, floor.Y));
        Until(() => Hero.position.Z < 3 && Hero.IsStateOn(State.STAND), "his way over the floor");
        // Behind this one there is no ground that a click could meet.
        KxLuaWrapper.RolePosition(Hero.id, 4.5f, 1.3f, -22);
        Step(60);
        Vector3 seen = Camera.Main.WorldToScreen(new(4.5f, 3.5f, -25.4f));
        Click(new Vector2(seen.X, seen.Y));
        UntilTaken();
        WaitForPlace(VALLEY);
        WaitForWindow("valley");
        // Who comes out of a gate stays there.
        Step(60);
        SavePicture("daylight");
        Assert.InRange(Vector3.Distance(Hero.position, new(18, 3.6f, 0)), 0, 1);
    }

    /// <summary>The hero has gone his last steps by himself.</summary>
    private void UntilTaken() => Until(() => GlobalContext.flowManager.isRunning, "the gate");
}

using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Game;

namespace Kestrun.Journeys;

/// <summary>Walks through the round gates between the valley and the hollow.</summary>
public sealed class GateJourney : WindowJourney
{
    /// <summary>The gate from the valley to the hollow, and the position where heroes arrive behind the hollow's other gate.</summary>
    private static readonly Vector3 mValleyGate = new(-20.6f, 0.5f, -3.1f), mRidgeArrival = new(18, 3.6f, 0);

    private static SceneManager Scene => GlobalContext.sceneManager;
    private static HeroEntity Hero => Scene.GetObjectById<HeroEntity>(Scene.GetHeroID())!;

    /// <summary>True while the screen is dark for a change of place.</summary>
    private static bool IsScreenDark => SceneObject.Find("scene_mask_quad")!.ActiveInHierarchy;

    /// <summary>
    /// This test moves the hero to some positions at once. Online, the server would move it back, so CairnJourney tests that.
    /// </summary>
    [WindowFact]
    public void The_hero_walks_through_a_gate_into_the_hollow_and_through_another_one_up_to_the_ridge()
    {
        EnterValley(isOnline: false);
        CheckRefusedChange();
        ClickGateFromFar();
        ClickRocksBesideGate();
        WalkToGate();

        Press(Key.E);
        WaitForGate();
        Assert.True(IsScreenDark);
        WaitForPlace(HOLLOW);
        WaitForWindow("valley");
        Step(60);
        SavePicture("hollow");
        // The squire has advised the beginner to leave. The tutorial shows how.
        Until(() => IsShown("valley/lesson") && GetText("valley/lesson/text").EndsWith("come back at level 3"), "the lesson");
        SavePicture("the way out");

        LeaveByOtherGate();
        SavePicture("daylight");
        Assert.InRange(Vector3.Distance(Hero.position, mRidgeArrival), 0, 1);
    }

    /// <summary>If the server refuses a change of place, the screen becomes bright again at once.</summary>
    private static void CheckRefusedChange()
    {
        KxLuaWrapper.PlaySceneMaskEffect(0, 60, 0);
        Assert.True(IsScreenDark);
        GlobalContext.eventDispatcher.Execute(KxEventType.OnChangeSceneEnd, HOLLOW, false);
        Assert.False(IsScreenDark);
    }

    /// <summary>Clicks the upper edge of the gate, behind which there is only sky. The hero must walk to the gate.</summary>
    private void ClickGateFromFar()
    {
        KxLuaWrapper.RolePosition(Hero.id, -11, 0.8f, 22);
        HeroControl.TurnCamera(200);
        HeroControl.RunScript("task = require('play.task') local walkTo = task.walkTo " +
            "function task.walkTo(x, y, z) targetX = x walkTo(x, y, z) end");
        // The place's name covers the gate for some seconds.
        Until(() => FindPart("valley/place").GetComponent<CanvasGroup>()!.Alpha == 1, "the place's name");
        Until(() => FindPart("valley/place").GetComponent<CanvasGroup>()!.Alpha == 0, "the end of the name");
        Click(ToScreen(mValleyGate with { Y = 3.35f }));
        Step(2);
        HeroControl.RunScript("assert(math.abs(targetX + 20.6) < 0.1, targetX) task.stop() require('play.hero').stop()");
    }

    /// <summary>Clicks the rocks to the left of the gate. The hero must walk to their front, and not to the ground behind them.</summary>
    private void ClickRocksBesideGate()
    {
        Vector3 rock = new(-18.3f, 2.2f, -6.1f), front = new(-17.2f, 0.5f, -4.7f);
        KxLuaWrapper.RolePosition(Hero.id, -14, 0.6f, 2);
        HeroControl.TurnCamera(226);
        Step(60);

        Click(ToScreen(rock));

        Until(() => Vector3.Distance(Hero.position, front) < 0.5f && Hero.IsStateOn(State.STAND), "the way to the rocks");
    }

    /// <summary>Clicks the ground just in front of the gate. The hero must stop there.</summary>
    private void WalkToGate()
    {
        KxLuaWrapper.RolePosition(Hero.id, -17.6f, 0.5f, -0.8f);
        Step(60);
        var beforeGate = new Vector3(-19.8f, 0.5f, -2.4f);
        Click(ToScreen(beforeGate));
        Until(() => Vector3.Distance(Hero.position, beforeGate) < 0.4f && Hero.IsStateOn(State.STAND), "the way to the gate");
        Step(60);
        Assert.False(GlobalContext.flowManager.isRunning);
    }

    private void LeaveByOtherGate()
    {
        // The camera stands behind the first gate, and looks up. The click must be for the floor, and not for the gate that nobody sees.
        KxLuaWrapper.RolePosition(Hero.id, -10, 0, 9);
        HeroControl.TurnCamera(180, pixelsDown: 200);
        Step(60);
        Click(ToScreen(new(-9, 0, 1)));
        Until(() => Hero.position.Z < 3 && Hero.IsStateOn(State.STAND), "the way over the floor");

        // Behind the other gate there is no ground, so a click into it can only be for the gate.
        KxLuaWrapper.RolePosition(Hero.id, 4.5f, 1.3f, -22);
        Step(60);
        Click(ToScreen(new(4.5f, 3.5f, -25.4f)));
        WaitForGate();
        WaitForPlace(VALLEY);
        WaitForWindow("valley");
        // The hero must not walk back into the gate.
        Step(60);
    }

    private static Vector2 ToScreen(Vector3 position) => Camera.Main!.WorldToScreen(position).AsVector2();

    /// <summary>Waits until the hero has walked into a gate, and the change of place begins.</summary>
    private void WaitForGate() => Until(() => GlobalContext.flowManager.isRunning, "the gate");
}

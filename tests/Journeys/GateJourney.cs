/*
 * Takes the hero through the gate from the valley to the hollow and back, once online and once
 * alone. GoThere holds the whole route; only the online run also fights behind the gate, where the
 * hero first loses and then wins. The helpers pass nothing to each other and read scene, hero and
 * windows anew, so each relies on the place and position that the step before it reached.
 */
using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Game;

namespace Kestrun.Journeys;

/// <summary>Through the round gates, on foot, and what waits behind the first one.</summary>
public sealed class GateJourney : WindowJourney
{
    private const int VALLEY = 1001;
    private const int HOLLOW = 5001;

    private static SceneManager Scene => GlobalContext.sceneManager;
    private static HeroData Data => Scene.GetHeroData()!;
    private static HeroEntity Hero => Scene.GetObjectById<HeroEntity>(Scene.GetHeroID())!;

    /// <summary>Nothing stands between him and the tunnel.</summary>
    private static bool CanLeave => KxLuaWrapper.RoleCanReach(Hero.id, 0, 0, 30);

    /// <summary>
    /// A part that doesn't exist and one that is inactive both count as not shown.
    /// </summary>
    private static bool IsShown(string part) => SceneObject.Find(WINDOWS + "valley/" + part).OrNull()?.ActiveInHierarchy == true;

    [WindowFact]
    public void A_gate_under_the_cairn_leads_into_the_hollow_and_another_out_again() => GoThere(isOnline: true);

    [WindowFact]
    public void Who_plays_alone_finds_the_same_way() => GoThere(isOnline: false);

    private void GoThere(bool isOnline)
    {
        EnterValley(isOnline);
        Walk(-20.6f, -3.1f);
        UntilThere(HOLLOW);
        UntilOpen("valley");
        Step(60);
        Picture($"hollow {(isOnline ? "online" : "alone")}");
        // The fight is the same for both.
        if (isOnline)
        {
            WakeCairn();
            Fall();
            WakeCairn();
            Win();
        }
        Walk(0, 36);
        UntilThere(VALLEY);
        UntilOpen("valley");
        // Who comes out of a gate stays there.
        Step(60);
        // The 60 steps before this would let the gate take him again, which would move him away
        // from this point.
        Assert.InRange(Vector3.Distance(Hero.position, new(-17.6f, 0.5f, -0.8f)), 0, 1);
    }

    /// <summary>He runs into the chamber, and bars close it behind him.</summary>
    private void WakeCairn()
    {
        Assert.True(CanLeave);
        // The key stays down until the guardian's panel shows, since the chamber is entered by
        // running, not by a move to a point.
        Input.Simulate.Press(Key.W, down: true);
        Until(() => IsShown("guardian"), "the Old Cairn");
        Input.Simulate.Press(Key.W, down: false);
        Assert.Equal("The Old Cairn", TextOf("valley/guardian/name"));
        Assert.False(CanLeave);
    }

    /// <summary>Who stands still is beaten, and begins anew.</summary>
    private void Fall()
    {
        Data.coreProp.SetProp(PropDefine.hp, 100);
        Until(() => IsShown("defeat/getUp"), "his defeat");
        Click("valley/defeat/getUp");
        // The state alone isn't enough: he must also stand beyond Z = 20.
        Until(() => Hero.IsStateOn(State.STAND) && Hero.position.Z > 20, "his new life");
        Until(() => CanLeave, "the end of the bars");
    }

    private void Win()
    {
        // Single throws unless exactly one monster is around him.
        FightData cairn = Data.GetPosData().GetAroundList(0).Select(id => Scene.GetEntityData(id)).OfType<MonsterData>().Single();
        cairn.coreProp.SetProp(PropDefine.hp, 100);
        Press(Key.Tab);
        Until(() =>
        {
            // This condition also acts: each check refills his health and attacks again, so he
            // outlasts the fight.
            Data.coreProp.SetProp(PropDefine.hp, 1000);
            Press(Key.D1);
            return SceneObject.Find("Windows/story") != null;
        }, "its end");
        UntilOpen("story");
        Step(60);
        Picture("fall of the cairn");
        Press(Key.Escape);
        UntilGone("story");
        Until(() => CanLeave, "the way out");
        Assert.True(Hero.isActive);
        Assert.Equal(1, Time.Scale);
    }

    /// <summary>Until the gate takes him in.</summary>
    private void Walk(float x, float z)
    {
        KxLuaWrapper.RoleMove(Hero.id, x, 0, z, 0, false);
        // The wait ends when the flow manager runs, not when he reaches the point, so the point
        // must lead into a gate.
        Until(() => GlobalContext.flowManager.isRunning, "the gate");
    }
}

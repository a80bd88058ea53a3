using System.Numerics;
using Engine;
using Kestrun.Entity;

namespace Kestrun.Journeys;

/// <summary>Through the round gates, on foot.</summary>
public sealed class GateJourney : WindowJourney
{
    private const int VALLEY = 1001;
    private const int HOLLOW = 5001;

    private static HeroEntity Hero =>
        GlobalContext.sceneManager.GetObjectById<HeroEntity>(GlobalContext.sceneManager.GetHeroID())!;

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
        Walk(0, 36);
        UntilThere(VALLEY);
        UntilOpen("valley");
        // Who comes out of a gate stays there.
        Step(60);
        Assert.InRange(Vector3.Distance(Hero.position, new(-17.6f, 0.5f, -0.8f)), 0, 1);
    }

    /// <summary>Until the gate takes him in.</summary>
    private void Walk(float x, float z)
    {
        KxLuaWrapper.RoleMove(Hero.id, x, 0, z, 0, false);
        Until(() => GlobalContext.flowManager.isRunning, "the gate");
    }
}

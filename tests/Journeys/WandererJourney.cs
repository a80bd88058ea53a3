using Engine;

namespace Kestrun.Journeys;

/// <summary>
/// Two minutes of the long run that "benchmarks -- hour 60" makes: somebody plays among a hundred others, and leaves nothing
/// behind.
/// </summary>
public sealed class WandererJourney : GameJourney
{
    private const int GUESTS = 100;
    private const float HALF = 60;

    /// <summary>Fewer frames than usual: it is about what happens, not how it looks.</summary>
    protected override float Pace => 1 / 20f;

    [Fact]
    public void Who_plays_among_a_hundred_others_loses_his_connection_and_comes_again_leaves_nothing_behind()
    {
        Invite(GUESTS);
        Start();
        var player = new Wanderer(Until, seed: 22);
        player.Play(HALF);
        var (megabytes, handlers) = Measure();
        player.Play(HALF);
        var (megabytesNow, handlersNow) = Measure();
        Assert.Equal(handlers, handlersNow);
        Assert.InRange(megabytesNow, 0, megabytes + 5);
        foreach (string deed in (string[])["wins", "loses the connection", "logs out", "goes to the hollow", "goes to the valley"])
            Assert.Contains(deed, player.Deeds.Keys);
    }

    private (int Megabytes, int Handlers) Measure()
    {
        Step(3);
        return ((int)(GC.GetTotalMemory(true) >> 20), GlobalContext.eventDispatcher.mEvent.HandlerCount);
    }
}

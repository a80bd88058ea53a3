using Engine;

namespace Kestrun.Journeys;

/// <summary>
/// Two minutes of the long run that "benchmarks -- hour 60" makes: somebody plays among a hundred others, and leaves nothing
/// behind.
/// </summary>
public sealed class LongPlayJourney : GameJourney
{
    private const int STRANGERS = 100;
    private const float HALF = 60;
    /// <summary>That one looks in each half.</summary>
    private const int TIMES = 6;
    /// <summary>Megabytes between two halves of a run that stays level, as each has seen other things last.</summary>
    private const int SWING = 12;

    /// <summary>Fewer frames than usual: it is about what happens, not how it looks.</summary>
    protected override float FrameTime => 1 / 20f;

    [Fact]
    public void Who_plays_among_a_hundred_others_loses_his_connection_and_comes_again_leaves_nothing_behind()
    {
        AddServerPlayers(STRANGERS);
        StartGame();
        var player = new RandomPlayer(Until, seed: 22);
        var first = Play(player);
        var second = Play(player);
        Assert.Equal(first.Handlers, second.Handlers);
        Assert.InRange(second.Megabytes, 0, first.Megabytes + SWING);
        foreach (string deed in (string[])["wins", "loses the connection", "logs out", "goes to the hollow", "goes to the valley"])
            Assert.Contains(deed, player.ActionCounts.Keys);
    }

    /// <returns>What there is at least: memory comes and goes by some megabytes.</returns>
    private (int Megabytes, int Handlers) Play(RandomPlayer player)
    {
        var found = new List<(int Megabytes, int Handlers)>();
        for (int i = 0; i < TIMES; i++)
        {
            player.Play(HALF / TIMES);
            Step(3);
            found.Add(((int)(GC.GetTotalMemory(true) >> 20), GlobalContext.eventDispatcher.mEvent.HandlerCount));
        }
        return found.Min();
    }
}

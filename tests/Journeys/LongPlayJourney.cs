using Engine;

namespace Kestrun.Journeys;

/// <summary>A short version of the benchmark "hour": a player does random things among many others, and nothing is left behind.</summary>
public sealed class LongPlayJourney : GameJourney
{
    private const int OTHER_PLAYERS = 100;
    /// <summary>The test plays two halves, and compares what is there at least in each.</summary>
    private const float SECONDS_PER_HALF = 60;
    private const int MEASUREMENTS_PER_HALF = 6;
    /// <summary>Megabytes by which the second half may need more, because each half ends with other entities in view.</summary>
    private const int MEMORY_TOLERANCE = 12;

    /// <summary>Longer than usual, so that the test needs fewer frames.</summary>
    protected override float FrameTime => 1 / 20f;

    [Fact]
    public void Playing_among_many_players_and_logging_in_again_leaves_no_memory_and_no_event_handlers_behind()
    {
        AddServerPlayers(OTHER_PLAYERS);
        StartGame();
        var player = new RandomPlayer(Until, seed: 22);

        var firstHalf = Play(player);
        var secondHalf = Play(player);

        Assert.Equal(firstHalf.Handlers, secondHalf.Handlers);
        Assert.InRange(secondHalf.Megabytes, 0, firstHalf.Megabytes + MEMORY_TOLERANCE);
        // With this seed, the player does all of these.
        foreach (string action in (string[])["wins", "loses the connection", "logs out", "goes to the hollow", "goes to the valley"])
            Assert.Contains(action, player.ActionCounts.Keys);
    }

    /// <summary>Plays one half, and returns the smallest of its measurements, because the used memory goes up and down.</summary>
    private (int Megabytes, int Handlers) Play(RandomPlayer player)
    {
        var measurements = new List<(int Megabytes, int Handlers)>();
        for (int i = 0; i < MEASUREMENTS_PER_HALF; i++)
        {
            player.Play(SECONDS_PER_HALF / MEASUREMENTS_PER_HALF);
            Step(3);
            int megabytes = (int)(GC.GetTotalMemory(forceFullCollection: true) >> 20);
            measurements.Add((megabytes, GlobalContext.eventDispatcher.mEvent.HandlerCount));
        }
        return measurements.Min();
    }
}

namespace Kestrun.Tests;

/// <summary>Many random events in a row. The benchmarks send even more of them.</summary>
public sealed class RandomEventsTests : ServerEventTest
{
    [Fact]
    public void After_a_minute_of_random_events_client_and_server_agree()
    {
        var events = new RandomEvents(seed: 7, players: 20, monsters: 20, Server);

        events.Send(seconds: 60, RunFrame);
        // The last events may take two more frames.
        RunFrame();
        RunFrame();

        Assert.Equal(events.GetExpectedState(), events.GetClientState(Scene));
        Assert.Contains("dead", events.GetExpectedState());
    }

    private void RunFrame()
    {
        Entities.ProcessRequests();
        Step();
    }
}

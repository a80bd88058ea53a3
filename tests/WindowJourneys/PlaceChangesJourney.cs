using Engine;

namespace Kestrun.Journeys;

/// <summary>Many changes between two places, which must not leave anything behind.</summary>
public sealed class PlaceChangesJourney : GameJourney
{
    /// <summary>After this number of changes, everything is in memory that the client keeps on purpose.</summary>
    private const int WARM_UP_CHANGES = 10;
    /// <summary>From this change on, the connection breaks when the hero arrives, and before that on the way.</summary>
    private const int FIRST_LATE_BREAK = 50;
    /// <summary>Only one of this number of frames is drawn, because drawing is slow without a graphics card.</summary>
    private const int DRAW_INTERVAL = 5;

    /// <summary>A small window is enough to find objects that stay on the graphics card.</summary>
    protected override HostOptions Options => base.Options with { Window = true, Width = 192, Height = 108 };

    [WindowFact]
    public void Changes_of_place_leave_nothing_behind_in_single_player() => ChangePlaces(count: 40, isOnline: false);

    [WindowFact]
    public void Changes_of_place_leave_nothing_behind_when_the_connection_often_breaks() => ChangePlaces(count: 60, isOnline: true);

    /// <summary>Goes back and forth, and compares what is there in the valley each time.</summary>
    private void ChangePlaces(int count, bool isOnline)
    {
        // Other monsters can be in view each time, with their meshes and pictures.
        const int MEMORY_TOLERANCE = 5, GPU_TOLERANCE = 30;
        GlobalConstant.IS_NETWORK = isOnline;
        WindowImage.DrawInterval = DRAW_INTERVAL;
        StartGame();
        LogInAndEnter();
        (int Megabytes, int Handlers, int GpuResources)? first = null;
        for (int change = 0; change < count; change++)
        {
            int next = CurrentPlace == VALLEY ? HOLLOW : VALLEY;
            RequestPlaceChange(next);
            if (isOnline)
                BreakConnection(change, next);
            else
                WaitForPlace(next);
            if (change < WARM_UP_CHANGES || CurrentPlace != VALLEY)
                continue;

            var current = Measure();
            first ??= current;
            Assert.Equal(first.Value.Handlers, current.Handlers);
            Assert.InRange(current.Megabytes, 0, first.Value.Megabytes + MEMORY_TOLERANCE);
            Assert.InRange(current.GpuResources, 0, first.Value.GpuResources + GPU_TOLERANCE);
        }
        Assert.NotNull(first);
    }

    /// <summary>Breaks the connection on every second way, one frame later each time, and at last on each arrival in the hollow.</summary>
    private void BreakConnection(int change, int next)
    {
        bool isLateBreak = change >= FIRST_LATE_BREAK;
        bool isBroken = isLateBreak ? next == HOLLOW : change % 2 == 1;
        if (!isBroken)
        {
            WaitForPlace(next);
            return;
        }
        if (isLateBreak)
            WaitForLantern(next);
        else
            Step(change / 2);
        LoseConnectionAndReturn();
    }

    /// <summary>Waits until the hero appears in the hollow, with the lantern that it has there.</summary>
    private void WaitForLantern(int place)
    {
        Until(() => !Graphics.HasGlobalKeyword("HERO_POINT_LIGHT"), "the end of the last place");
        Until(() => CurrentPlace == place && Graphics.HasGlobalKeyword("HERO_POINT_LIGHT"), "the lantern");
    }

    /// <summary>Counts the memory of .NET, the handlers of events, and the objects on the graphics card.</summary>
    private (int Megabytes, int Handlers, int GpuResources) Measure()
    {
        // Objects on the graphics card are released with the next drawn frame.
        WindowImage.DrawInterval = 1;
        Step(3);
        int megabytes = (int)(GC.GetTotalMemory(forceFullCollection: true) >> 20);
        GC.WaitForPendingFinalizers();
        Step();
        WindowImage.DrawInterval = DRAW_INTERVAL;
        return (megabytes, GlobalContext.eventDispatcher.mEvent.HandlerCount, GpuResource.AliveCount);
    }
}

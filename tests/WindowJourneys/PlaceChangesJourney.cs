using Engine;

namespace Kestrun.Journeys;

/// <summary>To and fro between two places, a hundred times in all, until whatever stays behind would show.</summary>
public sealed class PlaceChangesJourney : GameJourney
{
    /// <summary>By then everything is there that is kept on purpose.</summary>
    private const int FIRST = 10;
    /// <summary>From then on he loses his connection just as he comes into the hollow.</summary>
    private const int LATE = 50;
    /// <summary>Frames from one that is drawn to the next, but for those after which it is counted.</summary>
    private const int DRAWN = 5;

    /// <summary>With a small window, for what is left on the graphics card.</summary>
    protected override HostOptions Options => base.Options with { Window = true, Width = 192, Height = 108 };

    [WindowFact]
    public void Nothing_grows_alone() => Travel(40, isOnline: false);

    /// <summary>On every other way, each time a frame later, and at last as the hero comes.</summary>
    [WindowFact]
    public void Nothing_grows_though_the_connection_breaks() => Travel(60, isOnline: true);

    private void Travel(int changes, bool isOnline)
    {
        GlobalConstant.IS_NETWORK = isOnline;
        WindowImage.DrawInterval = DRAWN;
        StartGame();
        LogInAndEnter();
        (int Megabytes, int Handlers, int Pictures) first = default;
        for (int change = 0; change < changes; change++)
        {
            int next = CurrentPlace == VALLEY ? HOLLOW : VALLEY;
            KxLuaHelper.DoSchemeChangeScene(next, 0, 0, 0, 0);
            if (isOnline && (change < LATE ? change % 2 == 1 : next == HOLLOW))
            {
                if (change < LATE)
                    Step(change / 2);
                else
                    UntilLit(next);
                LoseConnectionAndReturn();
            }
            else
            {
                WaitForPlace(next);
            }
            if (change < FIRST || CurrentPlace != VALLEY)
                continue;
            var now = Measure();
            if (first == default)
                first = now;
            Assert.Equal(first.Handlers, now.Handlers);
            Assert.InRange(now.Megabytes, 0, first.Megabytes + 5);
            // Which beasts are in view differs.
            Assert.InRange(now.Pictures, 0, first.Pictures + 30);
        }
        Assert.NotEqual(default, first);
    }

    /// <summary>The hero has his lantern there, with which he comes.</summary>
    private void UntilLit(int place)
    {
        Until(() => !Graphics.HasGlobalKeyword("HERO_POINT_LIGHT"), "the end of the last place");
        Until(() => CurrentPlace == place && Graphics.HasGlobalKeyword("HERO_POINT_LIGHT"), "the hero's lantern");
    }

    /// <summary>Of the client's memory, the handlers of its events, and what lies on the graphics card.</summary>
    private (int Megabytes, int Handlers, int Pictures) Measure()
    {
        // What is free on the card goes with the next picture.
        WindowImage.DrawInterval = 1;
        Step(3);
        int megabytes = (int)(GC.GetTotalMemory(true) >> 20);
        GC.WaitForPendingFinalizers();
        Step();
        WindowImage.DrawInterval = DRAWN;
        return (megabytes, GlobalContext.eventDispatcher.mEvent.HandlerCount, GpuResource.AliveCount);
    }
}

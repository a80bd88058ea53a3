using Engine;

namespace Kestrun.Journeys;

/// <summary>To and fro between two places, a hundred times in all, until whatever stays behind would show.</summary>
public sealed class HundredPlacesJourney : GameJourney
{
    /// <summary>By then everything is there that is kept on purpose.</summary>
    private const int FIRST = 10;

    /// <summary>With a small window, for what is left on the graphics card.</summary>
    protected override HostOptions Options => base.Options with { Window = true, Width = 192, Height = 108 };

    [WindowFact]
    public void Nothing_grows_alone() => Travel(40, isOnline: false);

    /// <summary>On every other way, each time a frame later.</summary>
    [WindowFact]
    public void Nothing_grows_though_the_connection_breaks() => Travel(60, isOnline: true);

    private void Travel(int changes, bool isOnline)
    {
        GlobalConstant.IS_NETWORK = isOnline;
        Start();
        EnterFromLogin();
        (int Megabytes, int Handlers, int Pictures) first = default;
        for (int change = 0; change < changes; change++)
        {
            int next = Place == VALLEY ? HOLLOW : VALLEY;
            KxLuaHelper.DoSchemeChangeScene(next, 0, 0, 0, 0);
            if (isOnline && change % 2 == 1)
            {
                Step(change / 2);
                LoseConnection();
            }
            else
                UntilThere(next);
            if (change < FIRST || Place != VALLEY)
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

    /// <summary>Of the client's memory, the handlers of its events, and what lies on the graphics card.</summary>
    private (int Megabytes, int Handlers, int Pictures) Measure()
    {
        Step(3);
        int megabytes = (int)(GC.GetTotalMemory(true) >> 20);
        GC.WaitForPendingFinalizers();
        Step();
        return (megabytes, GlobalContext.eventDispatcher.mEvent.HandlerCount, GpuResource.Alive);
    }
}

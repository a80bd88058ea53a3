using BenchmarkDotNet.Attributes;
using Engine;
using Kestrun.Game;

namespace Kestrun.Benchmarks;

/// <summary>
/// Frequent operations of the client's core: raising an event with four handlers, and timers that fire in every frame.
/// </summary>
[MemoryDiagnoser]
public class CoreBenchmarks
{
    private const int HANDLERS = 4;
    private const int TIMERS = 1000;
    private const int FRAME_MILLISECONDS = 32;

    private readonly Host mHost = new(new HostOptions());
    private readonly EventDispatcher mEvents;
    private readonly object?[] mArgs = ["text", 5L];
    private long mSum;

    public CoreBenchmarks() => mEvents = EventDispatcher.Instance;

    [GlobalCleanup]
    public void Dispose() => mHost.Dispose();

    [GlobalSetup(Targets = [nameof(RaiseWithNumber), nameof(RaiseWithArray)])]
    public void RegisterHandlers()
    {
        for (int i = 0; i < HANDLERS; i++)
        {
            int factor = i;
            mEvents.Register(KxEventType.OnRoleCreate, (long id) => mSum += id * factor);
            mEvents.Register(KxEventType.OnHeroMoveEnd, (object?[] args) => mSum += args.Length * factor);
        }
    }

    [GlobalSetup(Target = nameof(FireTimer))]
    public void StartTimers()
    {
        for (int i = 0; i < TIMERS; i++)
            TimerManager.Instance.AddTimer(FRAME_MILLISECONDS, FRAME_MILLISECONDS, () => mSum++);
        // The timers' clock starts after one second.
        mHost.Step(2);
    }

    [Benchmark]
    public void RaiseWithNumber() => mEvents.Execute(KxEventType.OnRoleCreate, 7L);

    [Benchmark]
    public void RaiseWithArray() => mEvents.Execute(KxEventType.OnHeroMoveEnd, mArgs);

    /// <summary>The result is the time of a whole frame, divided by the number of timers.</summary>
    [Benchmark(OperationsPerInvoke = TIMERS)]
    public void FireTimer() => mHost.Step(FRAME_MILLISECONDS / 1000f);
}

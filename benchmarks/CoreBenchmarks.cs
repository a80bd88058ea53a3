using BenchmarkDotNet.Attributes;
using Engine;
using Kestrun.Game;

namespace Kestrun.Benchmarks;

/// <summary>
/// What the client's core does all the time: events for four handlers, and timers that fire in every frame.
/// </summary>
[MemoryDiagnoser]
public class CoreBenchmarks
{
    private const int HANDLERS = 4;
    private const int TIMERS = 1000;
    /// <summary>Milliseconds.</summary>
    private const int FRAME = 32;

    private readonly Host mHost = new(new HostOptions());
    private readonly EventDispatcher mEvents;
    private readonly object?[] mArgs = ["text", 5L];
    private long mSum;

    public CoreBenchmarks() => mEvents = EventDispatcher.Instance;

    [GlobalCleanup]
    public void End() => mHost.Dispose();

    [GlobalSetup(Targets = [nameof(RaiseWithNumber), nameof(RaiseWithArray)])]
    public void Register()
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
            TimerManager.Instance.AddTimer(FRAME, FRAME, () => mSum++);
        // The clock begins to run after a second.
        mHost.Step(2);
    }

    [Benchmark]
    public void RaiseWithNumber() => mEvents.Execute(KxEventType.OnRoleCreate, 7L);

    [Benchmark]
    public void RaiseWithArray() => mEvents.Execute(KxEventType.OnHeroMoveEnd, mArgs);

    /// <summary>A whole frame of the engine, shared among the timers that fire in it.</summary>
    [Benchmark(OperationsPerInvoke = TIMERS)]
    public void FireTimer() => mHost.Step(FRAME / 1000f);
}

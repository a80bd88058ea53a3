using System.Numerics;
using BenchmarkDotNet.Attributes;
using Engine;
using Kestrun.Game;

namespace Kestrun.Benchmarks;

/// <summary>One frame of the tween manager, and the life of a short timeline from pool to pool.</summary>
[MemoryDiagnoser]
public class TweenBenchmarks
{
    private const int COUNT = 1000;

    private readonly Host mHost = new(new HostOptions());
    private readonly TweenManager mManager;
    private float mSum;

    public TweenBenchmarks() => mManager = TweenManager.Instance;

    [GlobalCleanup]
    public void End() => mHost.Dispose();

    [GlobalSetup(Target = nameof(StepThousand))]
    public void Start()
    {
        for (int i = 0; i < COUNT; i++)
        {
            var tween = (PositionTween)mManager.CreateTween(TweenType.Position)!;
            tween.SetParam(Vector3.Zero, Vector3.One, float.MaxValue, EaseType.InOutQuad);
            tween.onChange = point => mSum += point.X;
            mManager.ExecuteTween(tween);
        }
    }

    [Benchmark(OperationsPerInvoke = COUNT)]
    public float StepThousand()
    {
        mManager.Loop();
        return mSum;
    }

    [Benchmark]
    public void RunSequence()
    {
        var sequence = (SequenceTween)mManager.CreateTween(TweenType.Sequence)!;
        sequence.AppendInterval(0);
        mManager.ExecuteTween(sequence);
        mManager.CollectTween(sequence);
    }
}

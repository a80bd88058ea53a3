/*
 * Times the tween manager in two separate ways: stepping many running tweens, and creating,
 * starting and collecting a single sequence without a step in between.
 */
using System.Numerics;
using BenchmarkDotNet.Attributes;
using Engine;
using Kestrun.Game;

namespace Kestrun.Benchmarks;

/// <summary>
/// A frame of the tween manager with 1,000 tweens, and a short sequence from its creation until it is back in the pool.
/// </summary>
[MemoryDiagnoser]
public class TweenBenchmarks
{
    private const int COUNT = 1000;

    private readonly Host mHost = new(new HostOptions());
    private readonly TweenManager mManager;
    private float mSum;

    public TweenBenchmarks() => mManager = TweenManager.Instance;

    [GlobalCleanup]
    public void Dispose() => mHost.Dispose();

    /// <summary>
    /// Bound to StepTween alone, so this setup adds no tweens for RunSequence.
    /// </summary>
    [GlobalSetup(Target = nameof(StepTween))]
    public void StartTweens()
    {
        for (int i = 0; i < COUNT; i++)
        {
            var tween = (PositionTween)mManager.CreateTween(TweenType.Position)!;
            // With this duration no tween comes to its end, so each measured step handles all
            // 1,000.
            tween.SetParam(Vector3.Zero, Vector3.One, float.MaxValue, EaseType.InOutQuad);
            // Adding to a field that StepTween returns gives the callback a visible result.
            tween.onChange = point => mSum += point.X;
            mManager.ExecuteTween(tween);
        }
    }

    [Benchmark(OperationsPerInvoke = COUNT)]
    public float StepTween()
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

using BenchmarkDotNet.Attributes;
using Engine;

namespace Kestrun.Benchmarks;

/// <summary>
/// A canvas of 500 elements, without a window: a frame in which nothing happens, and one with a change.
/// </summary>
[MemoryDiagnoser]
public class CanvasBenchmarks
{
    private const int ELEMENTS = 500;

    private readonly List<Text> mTexts = [];
    private Host mHost = null!;
    private int mRound;

    [GlobalSetup]
    public void Setup()
    {
        mHost = new Host(new HostOptions());
        var canvas = new SceneObject("Canvas", typeof(Canvas), typeof(CanvasScaler));
        for (int i = 0; i < ELEMENTS; i++)
        {
            var element = new SceneObject("element", i % 2 == 0 ? typeof(Image) : typeof(Text));
            var rect = (RectTransform)element.Transform;
            rect.SetParent(canvas.Transform, false);
            rect.AnchoredPosition = new(i % 25 * 44 - 540, i / 50 * 30 - 300);
            rect.SizeDelta = new(42, 28);
            if (element.GetComponent<Text>().OrNull() is not { } text)
                continue;
            text.Value = $"No {i}";
            mTexts.Add(text);
        }
        mHost.Step();
    }

    [GlobalCleanup]
    public void Cleanup() => mHost.Dispose();

    [Benchmark(Baseline = true)]
    public void SteadyFrame() => mHost.Step();

    [Benchmark]
    public void OneTextChanges()
    {
        mTexts[100].Value = mRound++ % 2 == 0 ? "odd" : "even";
        mHost.Step();
    }

    [Benchmark]
    public void OneElementMoves()
    {
        mTexts[100].Rect.AnchoredPosition = new(mRound++ % 100, 0);
        mHost.Step();
    }
}

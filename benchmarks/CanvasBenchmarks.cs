/*
 * Fills a canvas with images and texts in turn, and compares an unchanged frame, the baseline,
 * with frames in which one text changes or moves. Both kinds of change use the same text and the
 * counter mChanges, whose next value makes each call differ from the last.
 */
using BenchmarkDotNet.Attributes;
using Engine;

namespace Kestrun.Benchmarks;

/// <summary>
/// A frame of a canvas with 500 elements, without a window: without any change, with a new text, and with an element
/// that moves.
/// </summary>
[MemoryDiagnoser]
public class CanvasBenchmarks
{
    private const int ELEMENTS = 500;
    /// <summary>
    /// An index into mTexts, which holds the odd elements only: text 100 is element 201.
    /// </summary>
    private const int CHANGED_TEXT = 100;

    private readonly List<Text> mTexts = [];
    private Host mHost = null!;
    private int mChanges;

    [GlobalSetup]
    public void CreateCanvas()
    {
        mHost = new Host(new HostOptions());
        var canvas = new SceneObject("Canvas", typeof(Canvas), typeof(CanvasScaler));
        for (int i = 0; i < ELEMENTS; i++)
        {
            var element = new SceneObject("element", i % 2 == 0 ? typeof(Image) : typeof(Text));
            var rect = (RectTransform)element.Transform;
            rect.SetParent(canvas.Transform, keepWorld: false);
            // Elements 25 apart in a block of 50 share a place: image 0 and text 25 are both at
            // (-540, -300).
            rect.AnchoredPosition = new(i % 25 * 44 - 540, i / 50 * 30 - 300);
            rect.SizeDelta = new(42, 28);
            if (element.GetComponent<Text>().OrNull() is { } text)
            {
                text.Value = $"No {i}";
                mTexts.Add(text);
            }
        }
        // Keeps the work of the first frame out of the measurements.
        mHost.Step();
    }

    [GlobalCleanup]
    public void Dispose() => mHost.Dispose();

    [Benchmark(Baseline = true)]
    public void SteadyFrame() => mHost.Step();

    [Benchmark]
    public void OneTextChanges()
    {
        mChanges++;
        mTexts[CHANGED_TEXT].Value = mChanges % 2 == 0 ? "even" : "odd";
        mHost.Step();
    }

    [Benchmark]
    public void OneElementMoves()
    {
        mChanges++;
        mTexts[CHANGED_TEXT].Rect.AnchoredPosition = new(mChanges % 100, 0);
        mHost.Step();
    }
}

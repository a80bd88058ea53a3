using BenchmarkDotNet.Attributes;
using Engine;
using Kestrun.UI;

namespace Kestrun.Benchmarks;

/// <summary>A new message is read, laid out and built, in a frame of its own.</summary>
[MemoryDiagnoser]
public class LinkTextBenchmarks
{
    private const string USUAL =
        "Mira: Who has a <a color=#ffcc00 data=item:12>Crescent</a>? It costs <quad name=horn size=20 width=1 /> two horns.";

    private Host mHost = null!;
    private KxLinkText mText = null!;
    private string mMessage = "";
    private int mFrame;

    /// <summary>The other one begins a thousand links and ends none.</summary>
    [Params(false, true)]
    public bool Hostile { get; set; }

    [GlobalSetup]
    public void Open()
    {
        mHost = new Host(new());
        var element = new SceneObject("text", typeof(RectTransform));
        element.Transform.SetParent(new SceneObject("canvas", typeof(Canvas)).Transform, keepWorld: false);
        ((RectTransform)element.Transform).SetSize(new(300, 100));
        mText = element.AddComponent<KxLinkText>();
        mMessage = Hostile ? string.Concat(Enumerable.Repeat("<a color=red data=x>", 1000)) : USUAL;
    }

    [GlobalCleanup]
    public void End() => mHost.Dispose();

    [Benchmark]
    public void Show()
    {
        mText.Value = mMessage + (mFrame++ % 2 == 0 ? "" : "!");
        mHost.Step();
    }
}

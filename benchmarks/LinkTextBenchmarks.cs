using BenchmarkDotNet.Attributes;
using Engine;
using Kestrun.UI;

namespace Kestrun.Benchmarks;

/// <summary>A frame in which a text with links gets a new message: it is parsed, laid out, and its mesh is created.</summary>
[MemoryDiagnoser]
public class LinkTextBenchmarks
{
    private const string NORMAL_MESSAGE =
        "Mira: Who has a <a color=#ffcc00 data=item:12>Crescent</a>? It costs <quad name=horn size=20 width=1 /> two horns.";

    private Host mHost = null!;
    private KxLinkText mText = null!;
    private string mMessage = "";
    private int mFrame;

    /// <summary>True for a malicious message, which begins a thousand links and ends none of them.</summary>
    [Params(false, true)]
    public bool Hostile { get; set; }

    [GlobalSetup]
    public void CreateText()
    {
        mHost = new Host(new());
        var element = new SceneObject("text", typeof(RectTransform));
        element.Transform.SetParent(new SceneObject("canvas", typeof(Canvas)).Transform, keepWorld: false);
        ((RectTransform)element.Transform).SetSize(new(300, 100));
        mText = element.AddComponent<KxLinkText>();
        mMessage = Hostile ? string.Concat(Enumerable.Repeat("<a color=red data=x>", 1000)) : NORMAL_MESSAGE;
    }

    [GlobalCleanup]
    public void Dispose() => mHost.Dispose();

    [Benchmark]
    public void Show()
    {
        // Each frame needs another message than the last one.
        mFrame++;
        mText.Value = mMessage + (mFrame % 2 == 0 ? "" : "!");
        mHost.Step();
    }
}

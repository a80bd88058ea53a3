using BenchmarkDotNet.Attributes;

namespace Kestrun.Benchmarks;

/// <summary>A damage formula as the tables have them, whose pieces are known already.</summary>
[MemoryDiagnoser]
public class FormulaBenchmarks
{
    private readonly DefalutParser mParser = new();

    [GlobalSetup]
    public void Setup()
    {
        mParser.SetProp("atk", 120);
        mParser.SetProp("def", 35);
        mParser.SetProp("rate", 1.25f);
    }

    [Benchmark]
    public float Evaluate() => mParser.Parse("damage = (atk * rate - def) * (1 + 0.2) / 2 + 10");
}

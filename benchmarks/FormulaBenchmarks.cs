using BenchmarkDotNet.Attributes;

namespace Kestrun.Benchmarks;

/// <summary>Evaluates a damage formula such as those in the tables. The client splits each formula only once.</summary>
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

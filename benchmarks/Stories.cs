using Kestrun.Journeys;

namespace Kestrun.Benchmarks;

/// <summary>
/// A hero of a calling is led through stories of random acts, as fast as frames go:
/// dotnet run -c Release --project benchmarks -- stories 300 1. One that ends badly is told as short as it can be.
/// A third number is the seed of the first one.
/// </summary>
internal static class Stories
{
    public static int Run(int count, int calling, int first)
    {
        using var run = new SoloRun(calling);
        var hands = new Hands(run.Host);
        hands.Prepare();
        int bad = 0;
        for (int seed = first; seed < first + count; seed++)
            bad += Tell(new Tale(hands, seed)) ? 0 : 1;
        Console.WriteLine($"{count} stories, {bad} of them end badly, {run.Errors} errors");
        return bad + run.Errors == 0 ? 0 : 1;
    }

    private static bool Tell(Tale tale)
    {
        if (tale.Tell() is not { } fault)
            return true;
        tale.Shrink();
        Console.WriteLine($"At the end she {fault}. {tale}");
        return false;
    }
}

namespace Kestrun.Packer;

/// <summary>The result of packing. If there are problems, nothing was written.</summary>
/// <param name="Bundles">The names of all bundles, including the manifest.</param>
/// <param name="Written">The names of the bundles that have changed.</param>
public sealed record PackResult(
    IReadOnlyList<PackProblem> Problems, IReadOnlyList<string> Bundles, IReadOnlyList<string> Written)
{
    /// <summary>Problems that don't prevent packing. The files probably don't work as intended.</summary>
    public IReadOnlyList<PackProblem> Warnings { get; init; } = [];

    /// <summary>An empty result without problems.</summary>
    public static PackResult Empty { get; } = new([], [], []);

    public static PackResult FromProblems(params IReadOnlyList<PackProblem> problems) => new(problems, [], []);
}

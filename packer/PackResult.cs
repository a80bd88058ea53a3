namespace Kestrun.Packer;

/// <summary>What packing came to. With problems, nothing was written.</summary>
/// <param name="Bundles">The names of all bundles, the manifest's included.</param>
/// <param name="Written">Those that changed.</param>
public sealed record PackResult(
    IReadOnlyList<PackProblem> Problems, IReadOnlyList<string> Bundles, IReadOnlyList<string> Written)
{
    /// <summary>What can be packed, but hardly does what was meant.</summary>
    public IReadOnlyList<PackProblem> Warnings { get; init; } = [];

    /// <summary>Nothing is packed yet, and nothing is wrong.</summary>
    public static PackResult Nothing { get; } = new([], [], []);

    public static PackResult Refuse(params IReadOnlyList<PackProblem> problems) => new(problems, [], []);
}

namespace Kestrun.Packer;

/// <summary>The dependencies between bundles, which follow from the references between their assets.</summary>
internal sealed class BundleGraph
{
    private readonly List<PackFile> mFiles;
    private readonly Dictionary<string, PackFile> mFilesByName;
    private readonly PackIndex mIndex;

    public BundleGraph(List<PackFile> files, PackIndex index)
    {
        mFiles = files;
        mFilesByName = files.ToDictionary(file => file.Name);
        mIndex = index;
        foreach (IGrouping<string, PackFile> bundle in files.GroupBy(file => file.Bundle))
        {
            IEnumerable<string> needed = bundle.SelectMany(GetNeededFiles).Select(file => file.Bundle).Distinct();
            Needs[bundle.Key] = [.. needed.Where(name => name != bundle.Key).Order(StringComparer.Ordinal)];
        }
    }

    /// <summary>The other bundles that each bundle needs directly.</summary>
    public SortedDictionary<string, string[]> Needs { get; } = new(StringComparer.Ordinal);

    /// <summary>
    /// Finds bundles that need one another. They can't be opened, because each would have to be opened before the
    /// others.
    /// </summary>
    public List<PackProblem> FindCycles() => [.. CycleFinder.Find(Needs.Keys, bundle => Needs[bundle]).Select(DescribeCycle)];

    private IEnumerable<PackFile> GetNeededFiles(PackFile file) => mIndex.Files[file.Name].Needs.Select(name => mFilesByName[name]);

    /// <summary>
    /// Describes a cycle. The text names the files that refer to another bundle, because one of them must be moved.
    /// </summary>
    /// <param name="cycle">The names of the bundles. The first one is also the last one.</param>
    private PackProblem DescribeCycle(string[] cycle)
    {
        IEnumerable<string> references = cycle.Zip(cycle[1..], DescribeReference);
        string others = string.Join(", ", cycle[1..^1]);
        return new(cycle[0], "", $"circular dependency with {others}: {string.Join("; ", references)}. " +
            "Each folder becomes a bundle, so move one of these files to a new folder");
    }

    /// <summary>Describes the first reference from a file of one bundle to a file of another one.</summary>
    private string DescribeReference(string fromBundle, string toBundle)
    {
        (PackFile file, PackFile needed) = mFiles.Where(file => file.Bundle == fromBundle)
            .SelectMany(GetNeededFiles, (file, needed) => (file, needed))
            .First(reference => reference.needed.Bundle == toBundle);
        return $"{AssetChecker.GetAssetPath(file.Name)} refers to {AssetChecker.GetAssetPath(needed.Name)}";
    }
}

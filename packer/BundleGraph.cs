namespace Kestrun.Packer;

/// <summary>Which bundle needs which, as it follows from the assets that name one another.</summary>
internal sealed class BundleGraph
{
    private readonly List<PackFile> mFiles;
    private readonly Dictionary<string, PackFile> mByName;
    private readonly PackIndex mIndex;

    public BundleGraph(List<PackFile> files, PackIndex index)
    {
        mFiles = files;
        mByName = files.ToDictionary(file => file.Name);
        mIndex = index;
        foreach (IGrouping<string, PackFile> bundle in files.GroupBy(file => file.Bundle))
        {
            IEnumerable<string> needed = bundle.SelectMany(NeedsOf).Select(file => file.Bundle).Distinct();
            Needs[bundle.Key] = [.. needed.Where(name => name != bundle.Key).Order(StringComparer.Ordinal)];
        }
    }

    /// <summary>The other bundles that each one needs directly.</summary>
    public SortedDictionary<string, string[]> Needs { get; } = new(StringComparer.Ordinal);

    /// <summary>Bundles that need one another, which could never be opened in an order that suits all.</summary>
    public List<PackProblem> FindCycles()
    {
        var problems = new List<PackProblem>();
        var done = new HashSet<string>();
        var path = new List<string>();
        foreach (string bundle in Needs.Keys)
            Visit(bundle);
        return problems;

        void Visit(string bundle)
        {
            int start = path.IndexOf(bundle);
            if (start >= 0)
                problems.Add(Describe([.. path[start..], bundle]));
            if (start >= 0 || !done.Add(bundle))
                return;
            path.Add(bundle);
            foreach (string next in Needs[bundle])
                Visit(next);
            path.RemoveAt(path.Count - 1);
        }
    }

    private IEnumerable<PackFile> NeedsOf(PackFile file) => mIndex.Files[file.Name].Needs.Select(name => mByName[name]);

    /// <summary>With a file for each step of the way round, for it is the files that somebody has to change.</summary>
    private PackProblem Describe(string[] cycle)
    {
        IEnumerable<string> links = cycle.Zip(cycle[1..], (from, to) =>
        {
            (PackFile file, PackFile needed) = mFiles.Where(file => file.Bundle == from)
                .SelectMany(NeedsOf, (file, needed) => (file, needed))
                .First(link => link.needed.Bundle == to);
            return $"{AssetChecker.PathOf(file.Name)} names {AssetChecker.PathOf(needed.Name)}";
        });
        string way = string.Join(", ", cycle[1..]);
        return new(cycle[0], "", $"needs itself, by way of {way}: {string.Join("; ", links)}");
    }
}

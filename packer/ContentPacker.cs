using System.Security.Cryptography;
using System.Text;
using Engine;
using Newtonsoft.Json;

namespace Kestrun.Packer;

/// <summary>What packing came to: with problems nothing was written.</summary>
/// <param name="Bundles">The names of all bundles, the manifest's included.</param>
/// <param name="Written">Those that changed.</param>
public sealed record PackResult(IReadOnlyList<PackProblem> Problems, IReadOnlyList<string> Bundles, IReadOnlyList<string> Written);

/// <summary>
/// Turns the content into bundles, one a directory, and the manifest of what needs what. Reads and writes only what
/// changed since the last time, and refuses what would fail in the game.
/// </summary>
public sealed class ContentPacker
{
    /// <summary>The bundle of the manifest; it has no suffix.</summary>
    public const string MANIFEST_BUNDLE = "Resources";

    private readonly string mOutput;
    private readonly List<PackFile> mFiles;
    private readonly Dictionary<string, PackFile> mByName;
    private readonly PackIndex mBefore;
    private readonly PackIndex mIndex = new() { Code = PackIndex.CurrentCode };
    private readonly List<PackProblem> mProblems = [];

    private ContentPacker(string content, string output)
    {
        mOutput = output;
        mFiles = ContentTree.List(content);
        mByName = mFiles.DistinctBy(file => file.Name, StringComparer.OrdinalIgnoreCase).ToDictionary(file => file.Name);
        mBefore = PackIndex.Load(output);
    }

    public static PackResult Pack(string content, string output)
    {
        if (!Directory.Exists(content)) return new([new(content, "", "there is no such folder")], [], []);
        GameLayers.Define();
        return new ContentPacker(content, output).Pack();
    }

    private PackResult Pack()
    {
        CheckNames();
        HashSet<string> changed = FindChanged();
        if (changed.Count == 0 && mProblems.Count == 0 && mBefore.Bundles.Keys.All(bundle => File.Exists(PathOf(bundle))))
            return Nothing();

        CheckAssets(changed);
        ILookup<string, PackFile> bundles = mFiles.ToLookup(file => file.Bundle);
        Dictionary<string, string[]> needs = bundles.ToDictionary(bundle => bundle.Key, FindNeeds);
        if (mProblems.Count == 0) RefuseCycles(needs);
        if (mProblems.Count > 0) return new(mProblems, [], []);

        Directory.CreateDirectory(mOutput);
        var written = new List<string>();
        foreach (IGrouping<string, PackFile> bundle in bundles)
            if (WriteBundle(bundle.Key, [.. bundle], needs[bundle.Key])) written.Add(bundle.Key);
        if (WriteManifest(needs)) written.Add(MANIFEST_BUNDLE);
        foreach (string gone in mBefore.Bundles.Keys.Except(mIndex.Bundles.Keys)) File.Delete(PathOf(gone));
        mIndex.Save(mOutput);
        return new([], [.. mIndex.Bundles.Keys], written);
    }

    /// <summary>Files that were only touched are known by their new times from now on.</summary>
    private PackResult Nothing()
    {
        if (mIndex.Files.Any(file => file.Value != mBefore.Files[file.Key]))
        {
            foreach ((string bundle, string print) in mBefore.Bundles) mIndex.Bundles[bundle] = print;
            mIndex.Save(mOutput);
        }
        return new([], [.. mBefore.Bundles.Keys], []);
    }

    /// <summary>The game ignores case in names, so two that differ in nothing else are one to it.</summary>
    private void CheckNames()
    {
        foreach (PackFile file in mFiles)
            if (!mByName.ContainsKey(file.Name)) mProblems.Add(new(file.Path, "", "another file has the same name in the game"));
    }

    /// <summary>Files that are new or changed, and those that need one that changed or went.</summary>
    private HashSet<string> FindChanged()
    {
        HashSet<string> changed = [.. mBefore.Files.Keys.Where(name => !mByName.ContainsKey(name))];
        foreach (PackFile file in mFiles)
        {
            if (!mBefore.IsUnchanged(file, out PackedFile stamp)) changed.Add(file.Name);
            mIndex.Files[file.Name] = stamp;
        }
        int before;
        do
        {
            before = changed.Count;
            foreach ((string name, PackedFile file) in mIndex.Files)
                if (file.Needs.Concat(file.Parts).Any(changed.Contains)) changed.Add(name);
        }
        while (changed.Count > before);
        return changed;
    }

    private void CheckAssets(HashSet<string> changed)
    {
        using var checker = new AssetChecker(mFiles);
        foreach (PackFile file in mFiles)
        {
            if (!changed.Contains(file.Name)) continue;
            CheckedAsset asset = checker.Read(file)!;
            mProblems.AddRange(asset.Problems);
            mIndex.Files[file.Name] = mIndex.Files[file.Name] with
            {
                Types = [.. asset.Assets.Select(a => a.GetType().Name).Distinct()],
                Needs = [.. asset.Needs.Order(StringComparer.Ordinal)],
                Parts = [.. asset.Parts.Order(StringComparer.Ordinal)],
            };
        }
    }

    /// <summary>The other bundles that a bundle's files need.</summary>
    private string[] FindNeeds(IGrouping<string, PackFile> bundle) =>
        [.. bundle.SelectMany(file => mIndex.Files[file.Name].Needs)
            .Select(name => mByName[name].Bundle).Where(name => name != bundle.Key).Distinct().Order(StringComparer.Ordinal)];

    /// <summary>Bundles that need one another could never be opened in an order that suits all.</summary>
    private void RefuseCycles(Dictionary<string, string[]> needs)
    {
        var done = new HashSet<string>();
        var path = new List<string>();
        foreach (string bundle in needs.Keys) Visit(bundle);

        void Visit(string bundle)
        {
            int start = path.IndexOf(bundle);
            if (start >= 0) mProblems.Add(DescribeCycle([.. path[start..], bundle]));
            if (start >= 0 || !done.Add(bundle)) return;
            path.Add(bundle);
            foreach (string next in needs[bundle]) Visit(next);
            path.RemoveAt(path.Count - 1);
        }
    }

    private PackProblem DescribeCycle(string[] cycle)
    {
        var links = new List<string>();
        for (int i = 0; i + 1 < cycle.Length; i++)
            foreach (PackFile file in mFiles.Where(file => file.Bundle == cycle[i]))
                if (mIndex.Files[file.Name].Needs.FirstOrDefault(name => mByName[name].Bundle == cycle[i + 1]) is { } needed)
                {
                    links.Add($"{AssetChecker.PathOf(file.Name)} names {AssetChecker.PathOf(needed)}");
                    break;
                }
        return new(cycle[0], "", $"needs itself, by way of {string.Join(", ", cycle[1..])}: {string.Join("; ", links)}");
    }

    private bool WriteBundle(string name, PackFile[] files, string[] needs)
    {
        HashSet<string> parts = [.. files.SelectMany(file => mIndex.Files[file.Name].Parts)];
        var info = new BundleInfo
        {
            Name = name,
            Assets = files.Where(file => !parts.Contains(file.Name)).ToDictionary(file => file.Name, file => mIndex.Files[file.Name].Types),
            Needs = files.Where(file => mIndex.Files[file.Name].Needs.Length > 0).ToDictionary(file => file.Name, file => mIndex.Files[file.Name].Needs),
            Dependencies = needs,
        };
        string print = Fingerprint(JsonConvert.SerializeObject(info) + string.Concat(files.Select(file => mIndex.Files[file.Name].Hash)));
        return Write(info, print, () => files.Select(file => (file.Name, file.Load())));
    }

    private bool WriteManifest(Dictionary<string, string[]> needs)
    {
        string json = JsonConvert.SerializeObject(needs.OrderBy(entry => entry.Key, StringComparer.Ordinal).ToDictionary(), Formatting.Indented);
        var info = new BundleInfo { Name = MANIFEST_BUNDLE, Assets = { [Manifest.ASSET_NAME] = [nameof(Manifest)] } };
        return Write(info, Fingerprint(json), () => [(Manifest.ASSET_NAME, Encoding.UTF8.GetBytes(json))]);
    }

    /// <summary>False when the bundle is there already as it would be written.</summary>
    private bool Write(BundleInfo info, string print, Func<IEnumerable<(string, byte[])>> contents)
    {
        mIndex.Bundles[info.Name] = print;
        if (mBefore.Bundles.GetValueOrDefault(info.Name) == print && File.Exists(PathOf(info.Name))) return false;
        BundleWriter.Write(PathOf(info.Name), info, contents());
        return true;
    }

    private string PathOf(string bundle) => Path.Combine(mOutput, bundle);

    private static string Fingerprint(string text) => Convert.ToHexString(SHA256.HashData(Encoding.UTF8.GetBytes(text)));
}

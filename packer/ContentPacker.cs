using System.Security.Cryptography;
using System.Text;
using Engine;
using Kestrun.Game;
using Newtonsoft.Json;

namespace Kestrun.Packer;

/// <summary>
/// Turns the content into bundles, one a directory, and the manifest of what needs what. Reads and writes only what
/// changed since the last time, and refuses what would fail in the game.
/// </summary>
public sealed class ContentPacker
{
    private readonly string mOutput;
    private readonly List<PackFile> mFiles;
    private readonly PackIndex mBefore;
    private readonly PackIndex mNow = new() { Code = PackIndex.CurrentCode };
    private readonly List<string> mWritten = [];

    private ContentPacker(string output, List<PackFile> files)
    {
        mOutput = output;
        mFiles = files;
        mBefore = PackIndex.Load(output);
    }

    public static PackResult Pack(string content, string output)
    {
        if (!Directory.Exists(content))
            return PackResult.Refuse(new PackProblem(content, "", "there is no such folder"));
        GameLayers.Define();
        List<PackFile> files = ContentTree.List(content);
        List<PackProblem> twins = FindTwins(files);
        return twins.Count > 0 ? PackResult.Refuse(twins) : new ContentPacker(output, files).Pack();
    }

    /// <summary>The game ignores case in names, so two that differ in nothing else are one to it.</summary>
    private static List<PackProblem> FindTwins(List<PackFile> files) =>
        [.. files.GroupBy(file => file.Name, StringComparer.OrdinalIgnoreCase)
            .SelectMany(twins => twins.Skip(1))
            .Select(twin => new PackProblem(twin.Path, "", "another file has the same name in the game"))];

    private PackResult Pack()
    {
        HashSet<string> changed = FindChanged();
        bool isWhole = mBefore.Bundles.Count > 0 && mBefore.Bundles.Keys.All(bundle => File.Exists(PathOf(bundle)));
        if (changed.Count == 0 && isWhole)
            return KeepAll();

        List<PackProblem> problems = CheckAssets(changed);
        if (problems.Count > 0)
            return PackResult.Refuse(problems);
        var graph = new BundleGraph(mFiles, mNow);
        problems = graph.FindCycles();
        if (problems.Count > 0)
            return PackResult.Refuse(problems);

        Directory.CreateDirectory(mOutput);
        HashSet<string> needed = [.. mNow.Files.Values.SelectMany(file => file.Needs)];
        foreach (IGrouping<string, PackFile> bundle in mFiles.GroupBy(file => file.Bundle))
            WriteBundle(bundle.Key, [.. bundle], graph.Needs[bundle.Key], needed);
        WriteManifest(graph);
        foreach (string gone in mBefore.Bundles.Keys.Except(mNow.Bundles.Keys))
            File.Delete(PathOf(gone));
        mNow.Save(mOutput);
        return new([], [.. mNow.Bundles.Keys], mWritten) { Warnings = FindWarnings() };
    }

    /// <summary>Files that are new, changed or gone, and those that need one of them.</summary>
    private HashSet<string> FindChanged()
    {
        var changed = new HashSet<string>();
        foreach (PackFile file in mFiles)
        {
            if (!mBefore.IsUnchanged(file, out PackedFile stamp))
                changed.Add(file.Name);
            mNow.Files[file.Name] = stamp;
        }
        changed.UnionWith(mBefore.Files.Keys.Except(mNow.Files.Keys));

        int before;
        do
        {
            before = changed.Count;
            foreach ((string name, PackedFile file) in mNow.Files)
                if (file.Needs.Concat(file.Mentions).Concat(file.Parts).Any(changed.Contains))
                    changed.Add(name);
        }
        while (changed.Count > before);
        return changed;
    }

    /// <summary>Nothing changed. Files that were only touched are known by their new times from now on.</summary>
    private PackResult KeepAll()
    {
        if (mNow.Files.Any(file => file.Value != mBefore.Files[file.Key]))
        {
            foreach ((string bundle, string print) in mBefore.Bundles)
                mNow.Bundles[bundle] = print;
            mNow.Save(mOutput);
        }
        return new([], [.. mBefore.Bundles.Keys], []) { Warnings = FindWarnings() };
    }

    private PackProblem[] FindWarnings() => [.. mNow.Files.Values.SelectMany(file => file.Warnings)];

    private List<PackProblem> CheckAssets(HashSet<string> changed)
    {
        var problems = new List<PackProblem>();
        using var checker = new AssetChecker(mFiles);
        foreach (PackFile file in mFiles)
        {
            if (!changed.Contains(file.Name))
                continue;
            CheckedAsset asset = checker.Read(file)!;
            problems.AddRange(asset.Problems);
            mNow.Files[file.Name] = mNow.Files[file.Name] with
            {
                // Made of other files too.
                Hash = file.IsScenery ? Convert.ToHexString(SHA256.HashData(asset.Bytes)) : mNow.Files[file.Name].Hash,
                Types = [.. asset.Assets.Select(a => a.GetType().Name).Distinct()],
                Needs = [.. asset.Needs.Order(StringComparer.Ordinal)],
                Mentions = [.. asset.Mentions.Order(StringComparer.Ordinal)],
                Parts = [.. asset.Parts.Order(StringComparer.Ordinal)],
                Warnings = [.. asset.Warnings],
            };
        }
        return problems;
    }

    /// <param name="needed">Assets that others name. What one walks on may be seen, too, and then is one of them.</param>
    private void WriteBundle(string name, PackFile[] files, string[] dependencies, HashSet<string> needed)
    {
        var info = new BundleInfo { Name = name, Dependencies = dependencies };
        HashSet<string> parts = [.. files.SelectMany(file => mNow.Files[file.Name].Parts).Except(needed)];
        var hashes = new StringBuilder();
        foreach (PackFile file in files)
        {
            PackedFile known = mNow.Files[file.Name];
            if (!parts.Contains(file.Name))
                info.Assets[file.Name] = known.Types;
            if (known.Needs.Length > 0)
                info.Needs[file.Name] = known.Needs;
            hashes.Append(known.Hash);
        }
        Write(info, hashes.ToString(), () => files.Select(file => (file.Name, file.Load())));
    }

    private void WriteManifest(BundleGraph graph)
    {
        string json = JsonConvert.SerializeObject(graph.Needs, Formatting.Indented).ReplaceLineEndings("\n");
        var info = new BundleInfo { Name = ResMgr.AB_MANIFEST_NAME, Assets = { [Manifest.ASSET_NAME] = [nameof(Manifest)] } };
        Write(info, json, () => [(Manifest.ASSET_NAME, Encoding.UTF8.GetBytes(json))]);
    }

    /// <summary>Leaves a bundle alone that is there already as it would be written.</summary>
    /// <param name="content">Differs when the contents do.</param>
    private void Write(BundleInfo info, string content, Func<IEnumerable<(string, byte[])>> contents)
    {
        byte[] bytes = Encoding.UTF8.GetBytes(JsonConvert.SerializeObject(info) + content);
        string print = mNow.Bundles[info.Name] = Convert.ToHexString(SHA256.HashData(bytes));
        if (mBefore.Bundles.GetValueOrDefault(info.Name) == print && File.Exists(PathOf(info.Name)))
            return;
        BundleWriter.Write(PathOf(info.Name), info, contents());
        mWritten.Add(info.Name);
    }

    private string PathOf(string bundle) => Path.Combine(mOutput, bundle);
}

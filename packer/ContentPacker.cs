using System.Security.Cryptography;
using System.Text;
using Engine;
using Kestrun.Game;
using Newtonsoft.Json;

namespace Kestrun.Packer;

/// <summary>
/// Packs the content into bundles, one for each directory, and writes the manifest with their dependencies. It reads
/// and writes only what has changed since the last time, and refuses files that would fail in the game.
/// </summary>
public sealed class ContentPacker
{
    private readonly string mOutput;
    private readonly List<PackFile> mFiles;
    private readonly PackIndex mOldIndex;
    private readonly PackIndex mNewIndex = new() { CodeVersion = PackIndex.CurrentCodeVersion };
    private readonly List<string> mWritten = [];

    private ContentPacker(string output, List<PackFile> files)
    {
        mOutput = output;
        mFiles = files;
        mOldIndex = PackIndex.Load(output);
    }

    public static PackResult Pack(string content, string output)
    {
        if (!Directory.Exists(content))
            return PackResult.FromProblems(new PackProblem(content, "", "this folder doesn't exist"));
        GameLayers.Define();
        List<PackFile> files = ContentTree.ListFiles(content);
        List<PackProblem> duplicates = FindDuplicateNames(files);
        return duplicates.Count > 0 ? PackResult.FromProblems(duplicates) : new ContentPacker(output, files).Pack();
    }

    /// <summary>
    /// Finds files whose names differ only in case. The game ignores case, so it couldn't distinguish them.
    /// </summary>
    private static List<PackProblem> FindDuplicateNames(List<PackFile> files)
    {
        const string PROBLEM = "another file has the same name in the game, which ignores upper and lower case; rename one of them";
        return [.. files.GroupBy(file => file.Name, StringComparer.OrdinalIgnoreCase)
            .SelectMany(sameName => sameName.Skip(1))
            .Select(duplicate => new PackProblem(duplicate.Path, "", PROBLEM))];
    }

    private PackResult Pack()
    {
        HashSet<string> changed = FindChangedFiles();
        bool hasAllBundles = mOldIndex.Bundles.Count > 0 && mOldIndex.Bundles.Keys.All(bundle => File.Exists(GetBundlePath(bundle)));
        if (changed.Count == 0 && hasAllBundles)
            return KeepBundles();

        List<PackProblem> problems = CheckAssets(changed);
        if (problems.Count > 0)
            return PackResult.FromProblems(problems);
        var graph = new BundleGraph(mFiles, mNewIndex);
        problems = [.. graph.FindCycles(), .. ScriptCycles.Find(mFiles)];
        if (problems.Count > 0)
            return PackResult.FromProblems(problems);

        Directory.CreateDirectory(mOutput);
        HashSet<string> needed = [.. mNewIndex.Files.Values.SelectMany(file => file.Needs)];
        foreach (IGrouping<string, PackFile> bundle in mFiles.GroupBy(file => file.Bundle))
            WriteBundle(bundle.Key, [.. bundle], graph.Needs[bundle.Key], needed);
        WriteManifest(graph);
        foreach (string oldBundle in mOldIndex.Bundles.Keys.Except(mNewIndex.Bundles.Keys))
            File.Delete(GetBundlePath(oldBundle));
        mNewIndex.Save(mOutput);
        return new(Problems: [], [.. mNewIndex.Bundles.Keys], mWritten) { Warnings = GetWarnings() };
    }

    /// <summary>Returns the files that are new, changed or deleted, and all files that depend on one of them.</summary>
    private HashSet<string> FindChangedFiles()
    {
        var changed = new HashSet<string>();
        foreach (PackFile file in mFiles)
        {
            if (!mOldIndex.IsUnchanged(file, out PackedFile packedFile))
                changed.Add(file.Name);
            mNewIndex.Files[file.Name] = packedFile;
        }
        changed.UnionWith(mOldIndex.Files.Keys.Except(mNewIndex.Files.Keys));

        // Add the files that depend on changed ones, then those that depend on them, until there are no more.
        int before;
        do
        {
            before = changed.Count;
            foreach ((string name, PackedFile file) in mNewIndex.Files)
                if (file.Needs.Concat(file.WatchedFiles).Concat(file.Parts).Any(changed.Contains))
                    changed.Add(name);
        }
        while (changed.Count > before);
        return changed;
    }

    /// <summary>
    /// Keeps all bundles, because nothing has changed. If files have new times but the same content, the new times are
    /// stored.
    /// </summary>
    private PackResult KeepBundles()
    {
        // The files have the same content, but some have another time. Store it, so that the next run doesn't have to
        // compare their content again.
        if (mNewIndex.Files.Any(file => file.Value != mOldIndex.Files[file.Key]))
        {
            foreach ((string bundle, string hash) in mOldIndex.Bundles)
                mNewIndex.Bundles[bundle] = hash;
            mNewIndex.Save(mOutput);
        }
        return new(Problems: [], [.. mOldIndex.Bundles.Keys], Written: []) { Warnings = GetWarnings() };
    }

    private PackProblem[] GetWarnings() => [.. mNewIndex.Files.Values.SelectMany(file => file.Warnings)];

    private List<PackProblem> CheckAssets(HashSet<string> changed)
    {
        var problems = new List<PackProblem>();
        using var checker = new AssetChecker(mFiles);
        foreach (PackFile file in mFiles)
        {
            if (!changed.Contains(file.Name))
                continue;
            CheckedAsset asset = checker.CheckOnce(file)!;
            problems.AddRange(asset.Problems);
            PackedFile packedFile = mNewIndex.Files[file.Name];
            mNewIndex.Files[file.Name] = packedFile with
            {
                // The list of a scene's streamed objects is created from several files. So the hash is that of the list,
                // and not that of the scene's file.
                Hash = file.ListsStreamedObjects ? Convert.ToHexString(SHA256.HashData(asset.Bytes)) : packedFile.Hash,
                Types = [.. asset.Assets.Select(a => a.GetType().Name).Distinct()],
                Needs = [.. asset.Needs.Order(StringComparer.Ordinal)],
                WatchedFiles = [.. asset.WatchedFiles.Order(StringComparer.Ordinal)],
                Parts = [.. asset.Parts.Order(StringComparer.Ordinal)],
                Warnings = [.. asset.Warnings],
            };
        }
        return problems;
    }

    /// <param name="needed">
    /// The names of the assets that other files refer to. A file can be part of another asset and also be used
    /// directly. For example, the same model can be the ground of a navigation mesh and a visible object.
    /// </param>
    private void WriteBundle(string name, PackFile[] files, string[] dependencies, HashSet<string> needed)
    {
        var info = new BundleInfo { Name = name, Dependencies = dependencies };
        // Files that are only part of another one aren't assets of their own.
        HashSet<string> parts = [.. files.SelectMany(file => mNewIndex.Files[file.Name].Parts).Except(needed)];
        var hashes = new StringBuilder();
        foreach (PackFile file in files)
        {
            PackedFile known = mNewIndex.Files[file.Name];
            if (!parts.Contains(file.Name))
                info.Assets[file.Name] = known.Types;
            if (known.Needs.Length > 0)
                info.Needs[file.Name] = known.Needs;
            hashes.Append(known.Hash);
        }
        WriteIfChanged(info, hashes.ToString(), () => files.Select(file => (file.Name, file.Load())));
    }

    private void WriteManifest(BundleGraph graph)
    {
        string json = JsonConvert.SerializeObject(graph.Needs, Formatting.Indented).ReplaceLineEndings("\n");
        var info = new BundleInfo { Name = ResMgr.AB_MANIFEST_NAME, Assets = { [Manifest.ASSET_NAME] = [nameof(Manifest)] } };
        WriteIfChanged(info, json, () => [(Manifest.ASSET_NAME, Encoding.UTF8.GetBytes(json))]);
    }

    /// <summary>Writes a bundle, unless the existing file already has the same content.</summary>
    /// <param name="version">A text that changes whenever the content of the bundle changes.</param>
    /// <param name="readContent">Returns the files of the bundle. It is only called if the bundle must be written.</param>
    private void WriteIfChanged(BundleInfo info, string version, Func<IEnumerable<(string, byte[])>> readContent)
    {
        byte[] bytes = Encoding.UTF8.GetBytes(JsonConvert.SerializeObject(info) + version);
        string hash = Convert.ToHexString(SHA256.HashData(bytes));
        mNewIndex.Bundles[info.Name] = hash;
        if (mOldIndex.Bundles.GetValueOrDefault(info.Name) == hash && File.Exists(GetBundlePath(info.Name)))
            return;
        BundleWriter.Write(GetBundlePath(info.Name), info, readContent());
        mWritten.Add(info.Name);
    }

    private string GetBundlePath(string bundle) => Path.Combine(mOutput, bundle);
}

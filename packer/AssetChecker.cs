using Engine;

namespace Kestrun.Packer;

/// <summary>Reads the files of the content as the game would, each once, and on the way those that they name.</summary>
internal sealed class AssetChecker : IDisposable
{
    private readonly Dictionary<string, PackFile> mFiles = new(StringComparer.OrdinalIgnoreCase);
    /// <summary>Null while a file is being read.</summary>
    private readonly Dictionary<PackFile, CheckedAsset?> mRead = [];

    public AssetChecker(IEnumerable<PackFile> files)
    {
        foreach (PackFile file in files)
            mFiles.TryAdd(file.Name, file);
    }

    public PackFile? Find(string name) => mFiles.GetValueOrDefault(name);

    /// <summary>Null for a file that is being read: it needs itself, by way of others.</summary>
    public CheckedAsset? Read(PackFile file)
    {
        if (mRead.TryGetValue(file, out CheckedAsset? known))
            return known;
        mRead[file] = null;
        return mRead[file] = Check(file);
    }

    public void Dispose()
    {
        foreach (CheckedAsset? read in mRead.Values)
            foreach (EngineObject asset in read?.Assets ?? [])
                EngineObject.DestroyNow(asset);
    }

    /// <summary>As files name one another: below the resources root.</summary>
    public static string PathOf(string name) =>
        name.StartsWith(Bundle.RESOURCES_ROOT, StringComparison.Ordinal) ? name[Bundle.RESOURCES_ROOT.Length..] : name;

    private CheckedAsset Check(PackFile file)
    {
        var asset = new CheckedAsset(this, file, [], null);
        try
        {
            byte[] bytes = file.Load();
            AssetReader reader = AssetReader.For(Path.GetExtension(file.Name))
                ?? throw new AssetException(asset.Path, "", "nothing reads such files");
            asset = new(this, file, bytes, reader.Prepare(asset.Path, bytes));
            reader.Read(asset);
            if (file.IsTable)
                MentionAssets(file, asset);
            if (file.IsNavMesh)
                asset.Parts.UnionWith(NavMeshCompiler.FindParts(file));
        }
        catch (AssetException error) when (asset.Problems.Count > 0 && error.File == asset.Path)
        {
            // It follows from something that is missing, which was said already.
        }
        catch (AssetException error)
        {
            string path = Find(Bundle.RESOURCES_ROOT + error.File)?.Path ?? file.Path;
            asset.Problems.Add(new(path, error.Place, error.Problem));
        }
        catch (Exception error)
        {
            asset.Report("", error.Message);
        }
        return asset;
    }

    private static void MentionAssets(PackFile file, CheckedAsset table)
    {
        foreach ((string record, string path) in TableCompiler.FindAssets(file.Path, table.Bytes))
            table.Mention($"record {record}", path);
    }
}

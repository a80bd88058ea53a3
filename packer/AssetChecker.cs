using Engine;
using Newtonsoft.Json.Linq;

namespace Kestrun.Packer;

/// <summary>Reads the files of the content as the game would, each once, and on the way those that they name.</summary>
internal sealed class AssetChecker : IDisposable
{
    private readonly Dictionary<string, PackFile> mFiles = new(StringComparer.OrdinalIgnoreCase);
    /// <summary>Null while a file is being read.</summary>
    private readonly Dictionary<PackFile, CheckedAsset?> mRead = [];
    private readonly Dictionary<string, JObject?> mTables = [];
    private readonly Dictionary<PackFile, SortedDictionary<string, string>?> mTexts = [];

    public AssetChecker(IEnumerable<PackFile> files)
    {
        foreach (PackFile file in files)
            mFiles.TryAdd(file.Name, file);
    }

    public PackFile? Find(string name) => mFiles.GetValueOrDefault(name);

    public IEnumerable<PackFile> Files => mFiles.Values;

    /// <summary>The end of a message about a path that there isn't.</summary>
    /// <param name="user">What names it, and never means itself.</param>
    public string Meant(string path, CheckedAsset user) =>
        Advice.Meant(path, mFiles.Keys.Select(PathOf).Where(known => known != user.Path));

    /// <summary>A table's rows by their keys; none without such a table, null for one that is malformed.</summary>
    public JObject? RowsOf(string table)
    {
        if (!mTables.TryGetValue(table, out JObject? rows))
            mTables[table] = rows = Find(ContentTree.TableName(table)) is { } file ? ReadRows(file) : [];
        return rows;
    }

    /// <summary>What a language's script has to say, by name; null if it can't be run by itself, of which its own check warns.</summary>
    public SortedDictionary<string, string>? TextsOf(PackFile script)
    {
        if (!mTexts.TryGetValue(script, out SortedDictionary<string, string>? texts))
            mTexts[script] = texts = TextsChecker.ReadTexts(File.ReadAllBytes(script.Path), _ => { });
        return texts;
    }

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

    /// <summary>Null for a malformed file, whose own check reports that.</summary>
    public static JObject? ReadRows(PackFile file)
    {
        try
        {
            return JsonOf(file);
        }
        catch (AssetException)
        {
            return null;
        }
    }

    /// <summary>As files name one another: below the resources root.</summary>
    public static string PathOf(string name) =>
        name.StartsWith(Bundle.RESOURCES_ROOT, StringComparison.Ordinal) ? name[Bundle.RESOURCES_ROOT.Length..] : name;

    private CheckedAsset Check(PackFile file)
    {
        var asset = new CheckedAsset(this, file, [], null);
        try
        {
            TextFile.Check(file.Path);
            byte[] bytes = file.Load();
            AssetReader reader = AssetReader.For(Path.GetExtension(file.Name))
                ?? throw new AssetException(asset.Path, "", "nothing reads such files");
            asset = new(this, file, bytes, reader.Prepare(asset.Path, bytes));
            reader.Read(asset);
            if (file.IsTable)
                new RecordChecker(this, asset, JsonOf(file)).Check(TableCompiler.Decode(file.Path, asset.Bytes));
            else if (file.IsScenery || file.IsScene && Scenery.IsIn(file.Path))
                NameScenery(file, asset);
            else if (file.IsConfig)
                ConfigChecker.Check(this, asset);
            else if (SchemaChecker.IsIn(asset.Path))
                SchemaChecker.Check(asset, this);
            else if (file.IsScript)
                ScriptChecker.Check(asset, this);
            else if (file.IsTemplate)
                TextsChecker.CheckTemplate(asset, this);
            else if (file.IsNavMesh)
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

    /// <summary>With the scene come the bundles of its things; the list only has to be made anew when one changes.</summary>
    private static void NameScenery(PackFile file, CheckedAsset asset)
    {
        var things = new Scenery(file.Path);
        asset.Mentions.UnionWith(things.FindPlans());
        (file.IsScene ? asset.Needs : asset.Mentions).UnionWith(things.FindTemplates());
    }

    private static JObject JsonOf(PackFile file) => JsonAsset.Parse(file.Path, File.ReadAllBytes(file.Path));
}

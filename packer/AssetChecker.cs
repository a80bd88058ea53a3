using Engine;
using Newtonsoft.Json.Linq;

namespace Kestrun.Packer;

/// <summary>
/// Checks the files of the content. Each file is read only once and in the same way as in the game, together with the
/// files that it refers to.
/// </summary>
internal sealed class AssetChecker : IDisposable
{
    private readonly Dictionary<string, PackFile> mFiles = new(StringComparer.OrdinalIgnoreCase);
    /// <summary>The results of the checks; null while a file is being read.</summary>
    private readonly Dictionary<PackFile, CheckedAsset?> mResults = [];
    private readonly Dictionary<string, JObject?> mTables = [];
    private readonly Dictionary<PackFile, SortedDictionary<string, string>?> mTexts = [];

    public AssetChecker(IEnumerable<PackFile> files)
    {
        foreach (PackFile file in files)
            mFiles.TryAdd(file.Name, file);
    }

    public PackFile? FindFile(string name) => mFiles.GetValueOrDefault(name);

    public IEnumerable<PackFile> Files => mFiles.Values;

    /// <summary>
    /// Returns the end of an error message about a path that doesn't exist. It suggests a similar path if there is one.
    /// </summary>
    /// <param name="referrer">The file that contains the wrong path. It is never suggested.</param>
    public string SuggestClosest(string path, CheckedAsset referrer) =>
        Advice.SuggestClosest(path, mFiles.Keys.Select(GetAssetPath).Where(known => known != referrer.Path));

    /// <summary>Returns a table's rows by their keys. Empty if the table doesn't exist; null if it is malformed.</summary>
    public JObject? GetRows(string table)
    {
        if (!mTables.TryGetValue(table, out JObject? rows))
            mTables[table] = rows = FindFile(ContentTree.GetTableName(table)) is { } file ? ReadJson(file) : [];
        return rows;
    }

    /// <summary>
    /// Returns the texts of a language by their names. Null if the language's script can't run on its own. The check of
    /// that script reports this.
    /// </summary>
    public SortedDictionary<string, string>? GetTexts(PackFile script)
    {
        if (!mTexts.TryGetValue(script, out SortedDictionary<string, string>? texts))
            mTexts[script] = texts = TextsChecker.ReadTexts(File.ReadAllBytes(script.Path), _ => { });
        return texts;
    }

    /// <summary>
    /// Checks a file, or returns the earlier result. Null if the check of the file hasn't finished yet, because the
    /// file needs another one that refers back to it.
    /// </summary>
    public CheckedAsset? CheckOnce(PackFile file)
    {
        if (mResults.TryGetValue(file, out CheckedAsset? known))
            return known;
        mResults[file] = null;
        return mResults[file] = Check(file);
    }

    public void Dispose()
    {
        foreach (CheckedAsset? read in mResults.Values)
            foreach (EngineObject asset in read?.Assets ?? [])
                EngineObject.DestroyNow(asset);
    }

    /// <summary>
    /// Returns the content of a JSON file. Null if the file is malformed. The check of that file reports the error.
    /// </summary>
    public static JObject? ReadJson(PackFile file)
    {
        try
        {
            return ParseJson(file);
        }
        catch (AssetException)
        {
            return null;
        }
    }

    /// <summary>Returns the name by which other files refer to an asset: its path below the resources root.</summary>
    public static string GetAssetPath(string name) =>
        name.StartsWith(Bundle.RESOURCES_ROOT, StringComparison.Ordinal) ? name[Bundle.RESOURCES_ROOT.Length..] : name;

    private CheckedAsset Check(PackFile file)
    {
        var asset = new CheckedAsset(this, file, [], null);
        try
        {
            TextEncoding.Check(file.Path);
            byte[] bytes = file.Load();
            AssetReader reader = AssetReader.FindByExtension(Path.GetExtension(file.Name))
                ?? throw new AssetException(asset.Path, "", "nothing reads such files");
            asset = new(this, file, bytes, reader.Prepare(asset.Path, bytes));
            reader.Read(asset);
            if (file.IsTable)
                new RecordChecker(this, asset, ParseJson(file)).Check(TableCompiler.Decode(file.Path, asset.Bytes));
            else if (file.IsStreamedList || file.IsScene && StreamedObjects.ExistIn(file.Path))
                AddStreamedObjects(file, asset);
            else if (file.IsConfig)
                ConfigChecker.Check(this, asset);
            else if (SchemaChecker.IsSchema(asset.Path))
                SchemaChecker.Check(asset, this);
            else if (file.IsScript)
                ScriptChecker.Check(asset, this);
            else if (file.IsTemplate)
                TextsChecker.CheckTemplate(asset, this);
            else if (file.IsNavMesh)
                asset.Parts.UnionWith(NavMeshCompiler.FindModels(file));
        }
        catch (AssetException error) when (asset.Problems.Count > 0 && error.File == asset.Path)
        {
            // The reader has failed because of a problem that was already reported.
        }
        catch (AssetException error)
        {
            string path = FindFile(Bundle.RESOURCES_ROOT + error.File)?.Path ?? file.Path;
            asset.Problems.Add(new(path, error.Place, error.Problem));
        }
        catch (Exception error)
        {
            asset.Report("", error.Message);
        }
        return asset;
    }

    /// <summary>
    /// Records which files the streamed objects of a scene refer to. The scene's bundle needs the bundles of these
    /// files. The list of the streamed objects doesn't need them, but it must be created again when one of the files
    /// changes.
    /// </summary>
    private static void AddStreamedObjects(PackFile file, CheckedAsset asset)
    {
        var objects = new StreamedObjects(file.Path);
        asset.WatchedFiles.UnionWith(objects.FindLayouts());
        (file.IsScene ? asset.Needs : asset.WatchedFiles).UnionWith(objects.FindTemplates());
    }

    private static JObject ParseJson(PackFile file) => JsonAsset.Parse(file.Path, File.ReadAllBytes(file.Path));
}

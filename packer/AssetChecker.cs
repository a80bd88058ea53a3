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
        if (mTables.TryGetValue(table, out JObject? known))
            return known;
        PackFile? file = FindFile(ContentTree.GetTableAssetName(table));
        JObject? rows = file is null ? [] : ReadJson(file);
        mTables[table] = rows;
        return rows;
    }

    /// <summary>
    /// Returns the texts of a language by their names. Null if the language's script can't run on its own. The check of
    /// that script reports this.
    /// </summary>
    public SortedDictionary<string, string>? GetTexts(PackFile script)
    {
        if (mTexts.TryGetValue(script, out SortedDictionary<string, string>? known))
            return known;
        SortedDictionary<string, string>? texts = TextsChecker.ReadTexts(File.ReadAllBytes(script.Path), report: _ => { });
        mTexts[script] = texts;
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
        // Other files may ask for this result while the check is running. They get null then.
        mResults[file] = null;
        CheckedAsset result = Check(file);
        mResults[file] = result;
        return result;
    }

    public void Dispose()
    {
        foreach (CheckedAsset? result in mResults.Values)
            foreach (EngineObject asset in result?.Assets ?? [])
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
        // Errors that occur before the file has been read belong to this empty asset.
        var asset = new CheckedAsset(this, file, bytes: [], prepared: null);
        try
        {
            TextEncoding.Check(file.Path);
            byte[] bytes = file.Load();
            AssetReader reader = AssetReader.FindByExtension(Path.GetExtension(file.Name))
                ?? throw new AssetException(asset.Path, "", "this type of file isn't supported");
            asset = new(this, file, bytes, reader.Prepare(asset.Path, bytes));
            reader.Read(asset);
            CheckContent(file, asset);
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

    /// <summary>Checks the parts of a file that its reader doesn't understand, such as references to table rows.</summary>
    private void CheckContent(PackFile file, CheckedAsset asset)
    {
        if (file.IsScene)
            SceneChecker.Check(this, asset);
        bool isSceneWithStreamedObjects = file.IsScene && StreamedObjects.ExistIn(file.Path);
        if (file.IsTable)
            new RecordChecker(this, asset, ParseJson(file)).Check(TableCompiler.Decode(file.Path, asset.Bytes));
        else if (isSceneWithStreamedObjects || file.ListsStreamedObjects)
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

    /// <summary>
    /// Records which files the streamed objects of a scene refer to. The scene's bundle needs the bundles of these
    /// files. The list of the streamed objects doesn't need them, but it must be created again when one of the files
    /// changes.
    /// </summary>
    private static void AddStreamedObjects(PackFile file, CheckedAsset asset)
    {
        var objects = new StreamedObjects(file.Path);
        asset.WatchedFiles.UnionWith(objects.FindLayouts());
        HashSet<string> references = file.IsScene ? asset.Needs : asset.WatchedFiles;
        references.UnionWith(objects.FindTemplates());
    }

    private static JObject ParseJson(PackFile file) => JsonAsset.Parse(file.Path, File.ReadAllBytes(file.Path));
}

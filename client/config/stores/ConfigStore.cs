using System.Collections;
using System.Diagnostics;
using System.Globalization;
using Engine;
using Kestrun.Config;
using Newtonsoft.Json;
using Newtonsoft.Json.Linq;

namespace Kestrun;

/// <summary>
/// Base class of the configuration stores. It keeps the tables with their records, the JSON tables that only some
/// scenes, levels and stories need, and the parameter table. A subclass defines where the records of a table come from.
/// </summary>
public abstract class ConfigStore<T> : KxSingleton<T> where T : ConfigStore<T>
{
    private const string TEST_FILE = ResourceDefine.TestCfg + ".txt";

    /// <summary>
    /// The maximum time in a frame for loading tables. The tables of a small game all load within one frame.
    /// </summary>
    private const int MAX_MILLISECONDS_PER_FRAME = 10;

    private const int MAX_MISSING_WARNINGS = 1000;

    /// <summary>
    /// The tables in which a missing row is normal: few models have hits, few skills have a type, not every item can be
    /// worn, and a map that isn't in "world" can be in "level".
    /// </summary>
    private static readonly string[] mTablesWithOptionalRows =
        [ResourceDefine.ActionCfg, ResourceDefine.InitiativeSkillCfg, ResourceDefine.MagicCfg, ResourceDefine.WorldCfg];
    private static readonly HashSet<(string Table, string Key)> mReportedRows = [];

    /// <summary>The tables and their records by key. A subclass can add a record when it is first requested.</summary>
    private static readonly Dictionary<string, Dictionary<string, KxConfig>> mConfigCaches = [];
    /// <summary>The tables that only some levels or stories need.</summary>
    private static readonly Dictionary<string, Dictionary<string, KxConfig>> mDynamicConfigCaches = [];
    private static readonly Dictionary<string, KeyValueConfig> mKVConfigCaches = [];
    private static readonly ConfigTexts mConfigTextAssets = new();

    private bool mIsLoading;

    public bool firstLoaded { get; private set; }

    public IEnumerator DoLoad()
    {
        SetParameterTable(new KeyValueConfig(GetJsonPath(ResourceDefine.ConfigCfg)));
        yield return LoadFirstTables();
        firstLoaded = true;
    }

    public virtual IEnumerator ReLoad() => LoadAllConfig(ResourceDefine.configDefines);

    public IReadOnlyDictionary<string, KxConfig> LoadSceneConfig(string fileName, string className)
    {
        if (!mConfigCaches.TryGetValue(fileName, out var records))
        {
            records = ParseJsonTable(fileName, className, subKey: null, keepText: false);
            mConfigCaches.Add(fileName, records);
        }
        return records;
    }

    public KxConfig? GetConfigData(string file, string key, string? subKey = null)
    {
        string cacheKey = GetCacheKey(file, subKey);
        KxConfig? record;
        if (mConfigCaches.TryGetValue(cacheKey, out var records))
            record = records.GetValueOrDefault(key) ?? DecodeRecord(file, key, records);
        else
        {
            // This may be one of the tables that only some levels or stories need.
            record = mDynamicConfigCaches.GetValueOrDefault(cacheKey)?.GetValueOrDefault(key);
        }

        if (record is null)
            WarnMissingRow(cacheKey, key);
        return record;
    }

    public KeyValueConfig? GetKVConfigData(string file) => mKVConfigCaches.GetValueOrDefault(file);

    public List<KxConfig> GetConfigDatas(string file, string? subKey = null)
    {
        string cacheKey = GetCacheKey(file, subKey);
        if (mConfigCaches.TryGetValue(cacheKey, out var records))
            DecodeRemaining(cacheKey, records);
        else
            records = mDynamicConfigCaches.GetValueOrDefault(cacheKey);
        return records is null ? [] : [.. records.Values];
    }

    public IReadOnlyDictionary<string, KxConfig>? GetConfigDatasDict(string file)
    {
        if (mConfigCaches.TryGetValue(file, out var records))
            DecodeRemaining(file, records);
        return records;
    }

    public void LoadDynamicConfig(string file, string className, string? subKey = null)
    {
        string cacheKey = GetCacheKey(file, subKey);
        if (!mDynamicConfigCaches.ContainsKey(cacheKey))
            mDynamicConfigCaches.Add(cacheKey, ParseJsonTable(file, className, subKey, MustKeepFileText(file)));
    }

    public void LoadAllConfigTextAssets() => mConfigTextAssets.LoadAll();

    public void UnloadConfigTextAsset(string fileName) => mConfigTextAssets.Unload(fileName);

    public TextAsset? GetConfigTextAsset(string fileName) => mConfigTextAssets.Get(fileName);

    public void ClearDynamicConfigs() => mDynamicConfigCaches.Clear();

    /// <summary>
    /// Loads the tables that are needed before <see cref="firstLoaded"/> becomes true. Returns null if there are none.
    /// </summary>
    protected virtual Routine? LoadFirstTables() => null;

    /// <summary>
    /// Loads a table. Returns the records that it has decoded so far, or null if there is no such table.
    /// </summary>
    protected abstract Dictionary<string, KxConfig>? LoadTable(string file, string className);

    /// <summary>
    /// Decodes a record that hasn't been requested before. Returns null if the table doesn't have it.
    /// </summary>
    protected virtual KxConfig? DecodeRecord(string file, string key, Dictionary<string, KxConfig> records) => null;

    protected virtual void DecodeRemaining(string file, Dictionary<string, KxConfig> records)
    {
    }

    /// <summary>
    /// True if the text of a table's file must stay in memory because more tables will be read from it.
    /// </summary>
    protected virtual bool MustKeepFileText(string file) => false;

    /// <summary>Reloads the given tables, several in each frame.</summary>
    protected virtual IEnumerator LoadAllConfig(IReadOnlyDictionary<string, string> tables)
    {
        // A new login can begin while the tables of the last one are still loading.
        while (mIsLoading)
            yield return null;
        mIsLoading = true;
        // The second call, at the end, logs how much time has passed since this one.
        LogHelper.Check(nameof(LoadAllConfig));
        try
        {
            ClearTables();
            int count = 0;
            var frameTime = Stopwatch.StartNew();
            foreach (var (file, className) in tables)
            {
                Dictionary<string, KxConfig>? records = LoadTable(file, className);
                if (records is null)
                    continue;
                mConfigCaches[file] = records;

                count++;
                bool isFrameFull = count % GlobalConstant.LOAD_CFG_TICK == 0 ||
                    frameTime.ElapsedMilliseconds >= MAX_MILLISECONDS_PER_FRAME;
                if (isFrameFull)
                {
                    yield return null;
                    frameTime.Restart();
                }
            }
        }
        finally
        {
            mIsLoading = false;
            LogHelper.Check(nameof(LoadAllConfig));
        }

        yield return null;
    }

    protected virtual void ClearTables()
    {
        mConfigCaches.Clear();
        mDynamicConfigCaches.Clear();
        mReportedRows.Clear();
    }

    /// <summary>
    /// Replaces the parameter table by this one. If the file "test.txt" has parameters that the table doesn't have,
    /// they are added.
    /// </summary>
    protected static void SetParameterTable(KeyValueConfig parameters)
    {
        string testText = ReadTestFile();
        if (testText != "")
            AddTestParameters(parameters, testText);
        mKVConfigCaches.Clear();
        mKVConfigCaches.Add(ResourceDefine.ConfigCfg, parameters);
    }

    protected Dictionary<string, KxConfig> ParseJsonTable(string file, string className, string? subKey, bool keepText)
    {
        try
        {
            var members = JsonHelper.ParseJsonFileEx(GetJsonPath(file), keepText);
            if (!string.IsNullOrEmpty(subKey))
                members = members.GetValueOrDefault(subKey)?.ToObject<Dictionary<string, JToken>>();
            return ParseConfigJson(className, members) ?? [];
        }
        catch (Exception error)
        {
            LogHelper.Error($"ConfigManager: parse {file} error ");
            LogHelper.Error(error);
            return [];
        }
    }

    private static Dictionary<string, KxConfig>? ParseConfigJson(string className, Dictionary<string, JToken>? members)
    {
        if (members is null)
            return [];
        if (KxConfig.FindClass(className) is { } type)
            return members.ToDictionary(member => member.Key, member => ConfigHelper.ParseConfig(type, member.Value));

        LogHelper.Error("ConfigManager.LoadConfig() can't find class " + className);
        return null;
    }

    /// <summary>
    /// Logs a warning about a missing row, so that script authors find a wrong ID. The number of warnings is limited
    /// because a server could send any number of wrong IDs.
    /// </summary>
    private static void WarnMissingRow(string table, string key)
    {
        // Columns use 0 or a negative number for no row.
        bool isId = long.TryParse(key, CultureInfo.InvariantCulture, out long id) && id > 0;
        if (!isId || mTablesWithOptionalRows.Contains(table))
            return;
        if (mReportedRows.Count >= MAX_MISSING_WARNINGS)
            return;
        bool isNew = mReportedRows.Add((table, key));
        if (isNew)
            LogHelper.Warning($"there is no {key} in the table \"{table}\"");
    }

    /// <summary>
    /// Returns the text of the file "test.txt", or an empty text if there is none. If there are two, the one in the
    /// player's data folder is used instead of the one in the package.
    /// </summary>
    private static string ReadTestFile()
    {
        string external = ReadFile(App.PersistentPath);
        if (external == "")
            return ReadFile(App.PackagePath);

        LogHelper.Info("Use external test config.");
        return external;

        static string ReadFile(string folder)
        {
            string path = Path.Combine(folder, TEST_FILE);
            return File.Exists(path) ? File.ReadAllText(path) : "";
        }
    }

    /// <summary>
    /// Adds the parameters of the file "test.txt", except those that the table already has. People write this file by
    /// hand, so the parameter table must stay usable if the file has an error.
    /// </summary>
    private static void AddTestParameters(KeyValueConfig parameters, string text)
    {
        try
        {
            if (JsonConvert.DeserializeObject<JObject>(text, JsonHelper.TokenSettings) is { } members)
                parameters.Merge(members);
        }
        catch (Exception error) when (error is JsonException or OverflowException)
        {
            LogHelper.Error($"{TEST_FILE} is ignored: {error.Message}");
        }
    }

    private static string GetJsonPath(string file) => $"Config/{file}.txt";

    private static string GetCacheKey(string file, string? subKey) =>
        string.IsNullOrEmpty(subKey) ? file : $"{file}/{subKey}";
}

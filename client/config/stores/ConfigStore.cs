using System.Collections;
using System.Diagnostics;
using System.Globalization;
using Engine;
using Kestrun.Config;
using Newtonsoft.Json;
using Newtonsoft.Json.Linq;

namespace Kestrun;

/// <summary>
/// What all configuration stores share: the tables with their records, the JSON tables that scenes, levels and stories
/// bring along, and the parameter table. A store says where the records of a table come from.
/// </summary>
public abstract class ConfigStore<T> : KxSingleton<T> where T : ConfigStore<T>
{
    private const string OVERRIDE_FILE = ResourceDefine.TestCfg + ".txt";

    /// <summary>How long tables may load in a frame. A small game's are all there within one.</summary>
    private const int FRAME_MILLISECONDS = 10;

    private const int MOST_MISSING = 1000;

    /// <summary>
    /// Few things strike, few skills have a type, not all that one finds can be worn, and a place that the world lacks may be a level.
    /// </summary>
    private static readonly string[] mOptional =
        [ResourceDefine.ActionCfg, ResourceDefine.InitiativeSkillCfg, ResourceDefine.MagicCfg, ResourceDefine.WorldCfg];
    private static readonly HashSet<(string, string)> mMissing = [];

    private static readonly Dictionary<string, Dictionary<string, KxConfig>> mConfigCaches = [];
    private static readonly Dictionary<string, Dictionary<string, KxConfig>> mDynamicConfigCaches = [];
    private static readonly Dictionary<string, KeyValueConfig> mKVConfigCaches = [];
    private static readonly ConfigTexts mConfigTextAssets = new();

    private bool mIsLoading;

    public bool firstLoaded { get; private set; }

    public IEnumerator DoLoad()
    {
        LoadParameters(new KeyValueConfig(JsonPath(ResourceDefine.ConfigCfg)));
        yield return LoadFirstTables();
        firstLoaded = true;
    }

    public virtual IEnumerator ReLoad() => LoadAllConfig(ResourceDefine.configDefines);

    public IReadOnlyDictionary<string, KxConfig> LoadSceneConfig(string fileName, string className)
    {
        if (!mConfigCaches.TryGetValue(fileName, out var records))
            mConfigCaches.Add(fileName, records = ParseJsonTable(fileName, className, null, keepText: false));
        return records;
    }

    public KxConfig? GetConfigData(string file, string key, string? subKey = null)
    {
        string cacheKey = CacheKey(file, subKey);
        KxConfig? record = mConfigCaches.TryGetValue(cacheKey, out var records)
            ? records.GetValueOrDefault(key) ?? DecodeRecord(file, key, records)
            : mDynamicConfigCaches.GetValueOrDefault(cacheKey)?.GetValueOrDefault(key);
        if (record is null)
            NoteMissing(cacheKey, key);
        return record;
    }

    public KeyValueConfig? GetKVConfigData(string file) => mKVConfigCaches.GetValueOrDefault(file);

    public List<KxConfig> GetConfigDatas(string file, string? subKey = null)
    {
        string cacheKey = CacheKey(file, subKey);
        if (mConfigCaches.TryGetValue(cacheKey, out var records))
            DecodeRest(cacheKey, records);
        else
            records = mDynamicConfigCaches.GetValueOrDefault(cacheKey);
        return [.. records?.Values ?? Enumerable.Empty<KxConfig>()];
    }

    public IReadOnlyDictionary<string, KxConfig>? GetConfigDatasDict(string file)
    {
        if (mConfigCaches.TryGetValue(file, out var records))
            DecodeRest(file, records);
        return records;
    }

    public void LoadDynamicConfig(string file, string className, string? subKey = null)
    {
        string cacheKey = CacheKey(file, subKey);
        if (!mDynamicConfigCaches.ContainsKey(cacheKey))
            mDynamicConfigCaches.Add(cacheKey, ParseJsonTable(file, className, subKey, KeepsText(file)));
    }

    public void LoadAllConfigTextAssets() => mConfigTextAssets.LoadAll();

    public void UnloadConfigTextAsset(string fileName) => mConfigTextAssets.Unload(fileName);

    public TextAsset? GetConfigTextAsset(string fileName) => mConfigTextAssets.Get(fileName);

    public void ClearDynamicConfigs() => mDynamicConfigCaches.Clear();

    /// <summary>The tables that are there before the parameter table counts as loaded; a frame's wait without any.</summary>
    protected virtual Routine? LoadFirstTables() => null;

    /// <summary>The records of a registered table that are decoded as it loads; null when there is no such table.</summary>
    protected abstract Dictionary<string, KxConfig>? LoadTable(string file, string className);

    /// <summary>A record that its table holds but nobody has asked for yet.</summary>
    protected virtual KxConfig? DecodeRecord(string file, string key, Dictionary<string, KxConfig> records) => null;

    protected virtual void DecodeRest(string file, Dictionary<string, KxConfig> records)
    {
    }

    /// <summary>Whether the text of a dynamic table stays in memory, because more tables will be read from it.</summary>
    protected virtual bool KeepsText(string file) => false;

    /// <summary>Loads the given tables anew, many a frame.</summary>
    protected virtual IEnumerator LoadAllConfig(IReadOnlyDictionary<string, string> tables)
    {
        // Another login may come while the last one's tables are still loading.
        while (mIsLoading)
            yield return null;
        mIsLoading = true;
        LogHelper.Check(nameof(LoadAllConfig));
        try
        {
            ForgetTables();
            int count = 0;
            var frame = Stopwatch.StartNew();
            foreach (var (file, className) in tables)
            {
                if (LoadTable(file, className) is not { } records)
                    continue;
                mConfigCaches[file] = records;
                if (++count % GlobalConstant.LOAD_CFG_TICK != 0 && frame.ElapsedMilliseconds < FRAME_MILLISECONDS)
                    continue;
                yield return null;
                frame.Restart();
            }
        }
        finally
        {
            mIsLoading = false;
            LogHelper.Check(nameof(LoadAllConfig));
        }

        yield return null;
    }

    protected virtual void ForgetTables()
    {
        mConfigCaches.Clear();
        mDynamicConfigCaches.Clear();
        mMissing.Clear();
    }

    /// <summary>Makes this the parameter table, with what the override file adds to it.</summary>
    protected static void LoadParameters(KeyValueConfig parameters)
    {
        if (ReadOverride() is { Length: > 0 } text)
            MergeOverride(parameters, text);
        mKVConfigCaches.Clear();
        mKVConfigCaches.Add(ResourceDefine.ConfigCfg, parameters);
    }

    protected Dictionary<string, KxConfig> ParseJsonTable(string file, string className, string? subKey, bool keepText)
    {
        try
        {
            var members = JsonHelper.ParseJsonFileEx(JsonPath(file), keepText);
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

    /// <summary>Whoever wrote a wrong number in a script reads of it. A server could name any number of them.</summary>
    private static void NoteMissing(string table, string key)
    {
        bool isWanted = long.TryParse(key, CultureInfo.InvariantCulture, out long number) && number > 0 && !mOptional.Contains(table);
        if (isWanted && mMissing.Count < MOST_MISSING && mMissing.Add((table, key)))
            LogHelper.Warning($"there is no {key} in the table \"{table}\"");
    }

    private static string ReadOverride()
    {
        string external = ReadFile(App.PersistentPath);
        if (external == "")
            return ReadFile(App.PackagePath);

        LogHelper.Info("Use external test config.");
        return external;

        static string ReadFile(string folder)
        {
            string path = Path.Combine(folder, OVERRIDE_FILE);
            return File.Exists(path) ? File.ReadAllText(path) : "";
        }
    }

    /// <summary>Somebody wrote the override by hand: a slip in it mustn't take the parameter table away.</summary>
    private static void MergeOverride(KeyValueConfig parameters, string text)
    {
        try
        {
            if (JsonConvert.DeserializeObject<JObject>(text, JsonHelper.TokenSettings) is { } members)
                parameters.Merge(members);
        }
        catch (Exception error) when (error is JsonException or OverflowException)
        {
            LogHelper.Error($"{OVERRIDE_FILE} is ignored: {error.Message}");
        }
    }

    private static string JsonPath(string file) => $"Config/{file}.txt";

    private static string CacheKey(string file, string? subKey) =>
        string.IsNullOrEmpty(subKey) ? file : $"{file}/{subKey}";
}

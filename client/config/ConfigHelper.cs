using System.Globalization;
using Kestrun.Config;
using Newtonsoft.Json;
using Newtonsoft.Json.Linq;

namespace Kestrun;

/// <summary>Looks up configuration records. Records are shared, so callers must not change them.</summary>
public static class ConfigHelper
{
    private const int DEFAULT_SEX = 1;
    /// <summary>
    /// The maximum number of keys whose text is cached. The limit is needed because a server can send any number as a
    /// key.
    /// </summary>
    private const int MAX_CACHED_KEYS = 10_000;

    private static readonly Dictionary<long, string> mKeyTexts = [];

    /// <summary>Fills records from JSON. A list that the record already has is replaced, not extended.</summary>
    public static JsonSerializer jsonSerializer { get; } =
        JsonSerializer.Create(new JsonSerializerSettings { ObjectCreationHandling = ObjectCreationHandling.Replace });

    private static IConfigManager Store => GlobalContext.streamcfgManager;

    public static KxConfig? GetConfig(string file, int key) => Store.GetConfigData(file, GetKeyText(key));

    public static KxConfig? GetConfig(string file, long key) => Store.GetConfigData(file, GetKeyText(key));

    public static KxConfig? GetConfig(string file, string key) => Store.GetConfigData(file, key);

    public static T? GetConfig<T>(string file, int key) where T : KxConfig => GetConfig(file, key) as T;

    public static T? GetConfig<T>(string file, string key) where T : KxConfig => GetConfig(file, key) as T;

    /// <summary>
    /// Returns the table that holds a map with this ID, or null if the ID is outside the ranges of both map tables.
    /// </summary>
    public static string? GetMapTable(int id) => id switch
    {
        >= 1000 and < 5000 => ResourceDefine.WorldCfg,
        >= 5000 and < 99999 => ResourceDefine.LevelCfg,
        _ => null,
    };

    /// <summary>Returns a map from the table "world", or from "level" if "world" doesn't have it.</summary>
    public static MapConfig? GetMap(int id) =>
        GetConfig<MapConfig>(ResourceDefine.WorldCfg, id) ?? GetConfig<MapConfig>(ResourceDefine.LevelCfg, id);

    /// <summary>Returns all records of a table, in no particular order.</summary>
    public static List<KxConfig> GetConfigs(string file) => Store.GetConfigDatas(file);

    public static IReadOnlyDictionary<string, KxConfig>? GetConfigsDict(string file) => Store.GetConfigDatasDict(file);

    /// <summary>Returns the parameter table, or null if the configuration hasn't begun to load.</summary>
    public static KeyValueConfig? GetParamConfig() => Store.GetParamConfig();

    public static int GetProfSex(int prof) =>
        GetConfig<PlayerConfig>(ResourceDefine.PlayerCfg, prof)?.sex ?? DEFAULT_SEX;

    /// <summary>
    /// Creates a record from its JSON value. If the value is an array, the record class reads it in its ProcessOnLoad.
    /// </summary>
    public static T ParseConfig<T>(JToken token) where T : KxConfig => (T)ParseConfig(typeof(T), token);

    public static KxConfig ParseConfig(Type type, JToken token)
    {
        var record = (KxConfig)Activator.CreateInstance(type, nonPublic: true)!;
        if (token is not JArray)
            jsonSerializer.Populate(token.CreateReader(), record);
        record.ProcessOnLoad(token);
        return record;
    }

    /// <summary>
    /// Creates an object and copies the row's values, without conversion, to the public properties with the same names.
    /// </summary>
    [Given]
    public static T ParseStream<T>(IReadOnlyDictionary<string, object?> row) where T : new()
    {
        // T can be a struct. As an object it is boxed, so that SetValue changes this object and not a copy.
        object target = new T();
        foreach (var (column, value) in row)
            typeof(T).GetProperty(column)?.SetValue(target, value);
        return (T)target;
    }

    /// <summary>
    /// Returns the text form of a numeric key, because tables are keyed by text. It is cached, since entities look up
    /// records in every frame.
    /// </summary>
    private static string GetKeyText(long key)
    {
        if (mKeyTexts.TryGetValue(key, out string? text))
            return text;
        text = key.ToString(CultureInfo.InvariantCulture);
        if (mKeyTexts.Count < MAX_CACHED_KEYS)
            mKeyTexts.Add(key, text);
        return text;
    }
}

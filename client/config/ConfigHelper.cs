using System.Globalization;
using Kestrun.Config;
using Newtonsoft.Json;
using Newtonsoft.Json.Linq;

namespace Kestrun;

/// <summary>
/// The way to the configuration for everyone who reads it. Records are shared: nobody may change them.
/// </summary>
public static class ConfigHelper
{
    private const int DEFAULT_SEX = 1;
    /// <summary>More than any game has rows of which it speaks all the time. Servers can name any number.</summary>
    private const int MOST_TEXTS = 10_000;

    private static readonly Dictionary<long, string> mKeyTexts = [];

    /// <summary>Fills records from JSON. Lists that a record begins with are replaced, never added to.</summary>
    public static JsonSerializer jsonSerializer { get; } =
        JsonSerializer.Create(new JsonSerializerSettings { ObjectCreationHandling = ObjectCreationHandling.Replace });

    private static IConfigManager Store => GlobalContext.streamcfgManager;

    public static KxConfig? GetConfig(string file, int key) => Store.GetConfigData(file, KeyText(key));

    public static KxConfig? GetConfig(string file, long key) => Store.GetConfigData(file, KeyText(key));

    public static KxConfig? GetConfig(string file, string key) => Store.GetConfigData(file, key);

    public static T? GetConfig<T>(string file, int key) where T : KxConfig => GetConfig(file, key) as T;

    public static T? GetConfig<T>(string file, string key) where T : KxConfig => GetConfig(file, key) as T;

    /// <summary>In which of the two tables the client looks for a place; null for a number with which nobody gets anywhere.</summary>
    public static string? GetMapTable(int id) => id switch
    {
        >= 1000 and < 5000 => ResourceDefine.WorldCfg,
        >= 5000 and < 99999 => ResourceDefine.LevelCfg,
        _ => null,
    };

    /// <summary>A place of the world, or else a level.</summary>
    public static MapConfig? GetMap(int id) =>
        GetConfig<MapConfig>(ResourceDefine.WorldCfg, id) ?? GetConfig<MapConfig>(ResourceDefine.LevelCfg, id);

    /// <summary>All records of a table, in no order that anyone may rely on.</summary>
    public static List<KxConfig> GetConfigs(string file) => Store.GetConfigDatas(file);

    public static IReadOnlyDictionary<string, KxConfig>? GetConfigsDict(string file) => Store.GetConfigDatasDict(file);

    /// <summary>The parameter table; null until the configuration begins to load.</summary>
    public static KeyValueConfig? GetParamConfig() => Store.GetParamConfig();

    public static int GetProfSex(int prof) =>
        GetConfig<PlayerConfig>(ResourceDefine.PlayerCfg, prof)?.sex ?? DEFAULT_SEX;

    /// <summary>A record from its JSON value. An array is left to the record itself.</summary>
    public static T ParseConfig<T>(JToken token) where T : KxConfig => (T)ParseConfig(typeof(T), token);

    public static KxConfig ParseConfig(Type type, JToken token)
    {
        var record = (KxConfig)Activator.CreateInstance(type, nonPublic: true)!;
        if (token is not JArray)
            jsonSerializer.Populate(token.CreateReader(), record);
        record.ProcessOnLoad(token);
        return record;
    }

    /// <summary>An object whose public properties hold the row's values as they stand.</summary>
    [Given]
    public static T ParseStream<T>(IReadOnlyDictionary<string, object?> row) where T : new()
    {
        object target = new T();
        foreach (var (column, value) in row)
            typeof(T).GetProperty(column)?.SetValue(target, value);
        return (T)target;
    }

    /// <summary>Tables are keyed by text. Entities look records up all the time, so each number becomes one once.</summary>
    private static string KeyText(long key)
    {
        if (mKeyTexts.TryGetValue(key, out string? text))
            return text;
        text = key.ToString(CultureInfo.InvariantCulture);
        if (mKeyTexts.Count < MOST_TEXTS)
            mKeyTexts.Add(key, text);
        return text;
    }
}

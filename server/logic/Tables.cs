using Engine;
using Kestrun.Config;
using Newtonsoft.Json.Linq;
using Stream;

namespace Kestrun.Server;

/// <summary>The tables of the published game, with the same record classes that the client uses.</summary>
internal static class Tables
{
    private static readonly Dictionary<string, Dictionary<string, KxConfig>> mTables = [];
    private static readonly Lock mLock = new();

    /// <summary>The game's general parameters, from "config.txt".</summary>
    public static KeyValueConfig Parameters { get; } = ReadParameters();

    /// <summary>Returns the row of a table that has this key; null if there is none.</summary>
    /// <param name="table">The name of the table, one of <see cref="ResourceDefine"/>.</param>
    public static T? Find<T>(string table, long key) where T : KxConfig => Find<T>(table, $"{key}");

    public static T? Find<T>(string table, string key) where T : KxConfig => GetRows(table).GetValueOrDefault(key) as T;

    public static IEnumerable<T> GetAll<T>(string table) where T : KxConfig => GetRows(table).Values.Cast<T>();

    /// <summary>
    /// Returns the spawn points whose entities are there from the start. The others get theirs later, when something
    /// in the game calls for it.
    /// </summary>
    /// <inheritdoc cref="GetSpawns"/>
    public static IEnumerable<T> GetInitialSpawns<T>(int place, string kind) where T : BaseDistributeConfig =>
        GetSpawns<T>(place, kind).Where(spawn => spawn.spawnOnStart);

    /// <summary>
    /// Returns all spawn points in a place for one kind of entity. There are none if the place has no file for them.
    /// </summary>
    /// <param name="kind">The kind of entity, one of <see cref="ResourceDefine.distributeDefines"/>.</param>
    public static IEnumerable<T> GetSpawns<T>(int place, string kind) where T : BaseDistributeConfig
    {
        byte[]? text = PublishedVersion.Current.ReadIfExists($"{Bundle.RESOURCES_ROOT}Config/distribute/{place}.txt");
        if (text is null)
            return [];
        JObject spawnsByKind = JObject.Parse(TextAsset.Decode(text));
        if (spawnsByKind[kind] is not JObject rows)
            return [];
        return rows.Properties().Select(row => ConfigHelper.ParseConfig<T>(row.Value));
    }

    /// <summary>Returns all rows of a table by their keys.</summary>
    internal static Dictionary<string, KxConfig> GetRows(string table)
    {
        lock (mLock)
        {
            if (!mTables.TryGetValue(table, out Dictionary<string, KxConfig>? rows))
            {
                byte[] bytes = PublishedVersion.Current.Read($"Config/stream/{table}.bytes");
                rows = new StreamCfgData(bytes, ResourceDefine.FindRecordClass(table)!).GetAllConfig();
                mTables.Add(table, rows);
            }
            return rows;
        }
    }

    private static KeyValueConfig ReadParameters()
    {
        var parameters = new KeyValueConfig();
        parameters.Merge(JObject.Parse(PublishedVersion.Current.ReadText($"Config/{ResourceDefine.ConfigCfg}.txt")));
        return parameters;
    }
}

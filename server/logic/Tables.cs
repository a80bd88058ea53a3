using Kestrun.Config;
using Newtonsoft.Json.Linq;

namespace Kestrun.Server;

/// <summary>The sample game's tables, in the records that the client makes of them.</summary>
internal static class Tables
{
    private static readonly Dictionary<string, Dictionary<string, KxConfig>> mTables = [];
    private static readonly Lock mLock = new();

    /// <summary>What holds for the whole game.</summary>
    public static KeyValueConfig Parameters { get; } = ReadParameters();

    /// <param name="table">One of <see cref="ResourceDefine"/>.</param>
    public static T? Find<T>(string table, long key) where T : KxConfig => All(table).GetValueOrDefault($"{key}") as T;

    public static IEnumerable<T> All<T>(string table) where T : KxConfig => All(table).Values.Cast<T>();

    /// <summary>Whom a place has from the start, kind by kind; nobody where it has no file for that.</summary>
    /// <param name="part">One of <see cref="ResourceDefine.distributeDefines"/>.</param>
    public static IEnumerable<T> Inhabitants<T>(int place, string part) where T : BaseDistributeConfig =>
        Resources.TryRead($"{place}.txt") is { } text && JObject.Parse(text)[part] is JObject rows
            ? Parse(rows, typeof(T)).Values.Cast<T>()
            : [];

    private static Dictionary<string, KxConfig> All(string table)
    {
        lock (mLock)
        {
            if (!mTables.TryGetValue(table, out Dictionary<string, KxConfig>? rows))
                mTables.Add(table, rows = Parse(JObject.Parse(Resources.Read(table + ".json")),
                    KxConfig.FindClass(ResourceDefine.FindRecordClass(table)!)!));
            return rows;
        }
    }

    private static Dictionary<string, KxConfig> Parse(JObject rows, Type record) =>
        rows.Properties().ToDictionary(row => row.Name, row => ConfigHelper.ParseConfig(record, row.Value));

    private static KeyValueConfig ReadParameters()
    {
        var parameters = new KeyValueConfig();
        parameters.Merge(JObject.Parse(Resources.Read(ResourceDefine.ConfigCfg + ".txt")));
        return parameters;
    }
}

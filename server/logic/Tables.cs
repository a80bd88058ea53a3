using Engine;
using Kestrun.Config;
using Newtonsoft.Json.Linq;
using Stream;

namespace Kestrun.Server;

/// <summary>The published game's tables, in the records that the client makes of them.</summary>
internal static class Tables
{
    private static readonly Dictionary<string, Dictionary<string, KxConfig>> mTables = [];
    private static readonly Lock mLock = new();

    /// <summary>What holds for the whole game.</summary>
    public static KeyValueConfig Parameters { get; } = ReadParameters();

    /// <param name="table">One of <see cref="ResourceDefine"/>.</param>
    public static T? Find<T>(string table, long key) where T : KxConfig => Find<T>(table, $"{key}");

    public static T? Find<T>(string table, string key) where T : KxConfig => Rows(table).GetValueOrDefault(key) as T;

    public static IEnumerable<T> All<T>(string table) where T : KxConfig => Rows(table).Values.Cast<T>();

    /// <summary>Whom a place begins with. All others of its rows come later, when something brings them.</summary>
    /// <inheritdoc cref="Inhabitants"/>
    public static IEnumerable<T> Settlers<T>(int place, string part) where T : BaseDistributeConfig =>
        Inhabitants<T>(place, part).Where(home => home.spawnOnStart);

    /// <summary>Whom a place can have, kind by kind; nobody where it has no file for that.</summary>
    /// <param name="part">One of <see cref="ResourceDefine.distributeDefines"/>.</param>
    public static IEnumerable<T> Inhabitants<T>(int place, string part) where T : BaseDistributeConfig =>
        Published.Current.TryRead($"{Bundle.RESOURCES_ROOT}Config/distribute/{place}.txt") is { } text &&
        JObject.Parse(TextAsset.Decode(text))[part] is JObject rows
            ? rows.Properties().Select(row => ConfigHelper.ParseConfig<T>(row.Value))
            : [];

    /// <summary>All rows of a table, by their keys.</summary>
    internal static Dictionary<string, KxConfig> Rows(string table)
    {
        lock (mLock)
        {
            if (!mTables.TryGetValue(table, out Dictionary<string, KxConfig>? rows))
            {
                byte[] bytes = Published.Current.Read($"Config/stream/{table}.bytes");
                mTables.Add(table, rows = new StreamCfgData(bytes, ResourceDefine.FindRecordClass(table)!).GetAllConfig());
            }
            return rows;
        }
    }

    private static KeyValueConfig ReadParameters()
    {
        var parameters = new KeyValueConfig();
        parameters.Merge(JObject.Parse(Published.Current.ReadText($"Config/{ResourceDefine.ConfigCfg}.txt")));
        return parameters;
    }
}

using System.Collections;
using Engine;
using Kestrun.Config;

namespace Kestrun;

/// <summary>
/// The configuration store that the client uses. It opens all binary tables at once, but decodes a record only when it
/// is requested. A request for a whole table decodes all of its remaining records.
/// </summary>
public sealed class StreamManager : ConfigStore<StreamManager>, IConfigManager
{
    private static StreamDataMananger Tables => StreamDataMananger.Instance;

    public void PreLoad() => SetParameterTable(new KeyValueConfig());

    public override IEnumerator ReLoad()
    {
        yield return StreamDataMananger.PreloadTables();
        yield return base.ReLoad();
    }

    protected override void ClearTables()
    {
        base.ClearTables();
        Tables.ClearData();
    }

    protected override Dictionary<string, KxConfig>? LoadTable(string file, string className)
    {
        if (ResourceDefine.loadAllList.ContainsKey(file))
            return Tables.ParseAllStream(file, className);

        Tables.ParseStream(file, className);
        return [];
    }

    protected override KxConfig? DecodeRecord(string file, string key, Dictionary<string, KxConfig> records)
    {
        var record = Tables.GetStream(file, key);
        if (record is not null)
            records.Add(key, record);
        return record;
    }

    protected override void DecodeRemaining(string file, Dictionary<string, KxConfig> records)
    {
        if (Tables.IsCacheOver(file))
            return;
        foreach (var (key, record) in Tables.GetLeftStream(file) ?? [])
            records[key] = record;
    }

    /// <summary>
    /// True for the files in "distribute". Such a file has several tables, one for each kind of entity in a level.
    /// </summary>
    protected override bool MustKeepFileText(string file) => file.Contains("distribute", StringComparison.Ordinal);
}

using System.Collections;
using Engine;
using Kestrun.Config;

namespace Kestrun;

/// <summary>
/// The store that the client uses. It opens all binary tables at once but decodes a record only when somebody asks for
/// it; whoever asks for a whole table has the rest of it decoded.
/// </summary>
public sealed class StreamManager : ConfigStore<StreamManager>, IConfigManager
{
    private static StreamDataMananger Tables => StreamDataMananger.Instance;

    public void PreLoad() => LoadParameters(new KeyValueConfig());

    public override IEnumerator ReLoad()
    {
        yield return StreamDataMananger.ReadAhead();
        yield return base.ReLoad();
    }

    protected override void ForgetTables()
    {
        base.ForgetTables();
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

    protected override void DecodeRest(string file, Dictionary<string, KxConfig> records)
    {
        if (Tables.IsCacheOver(file))
            return;
        foreach (var (key, record) in Tables.GetLeftStream(file) ?? [])
            records[key] = record;
    }

    /// <summary>The spawn tables of a level all lie in one file.</summary>
    protected override bool KeepsText(string file) => file.Contains("distribute", StringComparison.Ordinal);
}

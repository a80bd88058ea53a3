/*
 * Fills each table completely while loading: LoadTable decodes its records through
 * StreamDataMananger, and the base class caches the result for later lookups.
 */
using System.Collections;
using Engine;
using Kestrun.Config;

namespace Kestrun;

/// <summary>A configuration store that decodes all records of the binary tables when it loads.</summary>
public sealed class StreamCfgManager : ConfigStore<StreamCfgManager>
{
    private static StreamDataMananger Tables => StreamDataMananger.Instance;

    [Given]
    public IEnumerator PreLoad()
    {
        SetParameterTable(new KeyValueConfig());
        yield return null;
    }

    public override IEnumerator ReLoad()
    {
        // This isn't an iterator, so the parameters are replaced during the call, before the
        // returned routine takes its first step.
        SetParameterTable(new KeyValueConfig($"Config/{ResourceDefine.ConfigCfg}.txt"));
        return base.ReLoad();
    }

    protected override Routine? LoadFirstTables() =>
        StartRoutine(LoadAllConfig(ResourceDefine.firstConfigDefines));

    protected override IEnumerator LoadAllConfig(IReadOnlyDictionary<string, string> tables)
    {
        yield return base.LoadAllConfig(tables);
        // Must come after the base routine, whose LoadTable calls read from these tables.
        Tables.ClearData();
    }

    protected override Dictionary<string, KxConfig> LoadTable(string file, string className)
    {
        Log.Info($"Name:    ====={className}");
        // With null, the base class would skip the table; an empty dictionary is cached.
        return Tables.ParseAllStream(file, className) ?? [];
    }
}

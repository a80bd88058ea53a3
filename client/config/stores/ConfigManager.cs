using System.Collections;
using Engine;
using Kestrun.Config;

namespace Kestrun;

/// <summary>A configuration store that reads every table from JSON. It is for people who work on the tables.</summary>
public sealed class ConfigManager : ConfigStore<ConfigManager>, IConfigManager
{
    public void PreLoad() => SetParameterTable(new KeyValueConfig());

    public override IEnumerator ReLoad()
    {
        SetParameterTable(new KeyValueConfig($"Config/{ResourceDefine.ConfigCfg}.txt"));
        return base.ReLoad();
    }

    protected override Routine? LoadFirstTables() =>
        StartRoutine(LoadAllConfig(ResourceDefine.firstConfigDefines));

    protected override Dictionary<string, KxConfig> LoadTable(string file, string className) =>
        ParseJsonTable(file, className, subKey: null, keepText: false);
}

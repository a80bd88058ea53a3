using System.Collections;
using Engine;
using Kestrun.Config;

namespace Kestrun;

/// <summary>A store that reads every table from JSON, for work on the tables themselves.</summary>
public sealed class ConfigManager : ConfigStore<ConfigManager>, IConfigManager
{
    public void PreLoad() => LoadParameters(new KeyValueConfig());

    public override IEnumerator ReLoad()
    {
        LoadParameters(new KeyValueConfig($"Config/{ResourceDefine.ConfigCfg}.txt"));
        return base.ReLoad();
    }

    protected override Routine? LoadFirstTables() =>
        StartRoutine(LoadAllConfig(ResourceDefine.firstConfigDefines));

    protected override Dictionary<string, KxConfig> LoadTable(string file, string className) =>
        ParseJsonTable(file, className, null, keepText: false);
}

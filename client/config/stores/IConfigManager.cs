using System.Collections;
using Engine;
using Kestrun.Config;

namespace Kestrun;

/// <summary>Holds the configuration while the client runs.</summary>
public interface IConfigManager
{
    /// <summary>True once <see cref="DoLoad"/> has finished.</summary>
    bool firstLoaded { get; }

    /// <summary>Puts an early parameter table in place, made of the local override file alone.</summary>
    void PreLoad();

    /// <summary>Loads the parameter table.</summary>
    IEnumerator DoLoad();

    /// <summary>Loads all tables. What was loaded before is forgotten; its holders keep it.</summary>
    IEnumerator ReLoad();

    /// <summary>Loads a scene's table, once, and returns it.</summary>
    IReadOnlyDictionary<string, KxConfig> LoadSceneConfig(string fileName, string className);

    KxConfig? GetConfigData(string file, string key, string? subKey = null);

    KeyValueConfig? GetKVConfigData(string file);

    /// <summary>The parameter table; null until the configuration begins to load.</summary>
    KeyValueConfig? GetParamConfig() => GetKVConfigData(ResourceDefine.ConfigCfg);

    /// <summary>All records of a table; none when it isn't loaded.</summary>
    List<KxConfig> GetConfigDatas(string file, string? subKey = null);

    IReadOnlyDictionary<string, KxConfig>? GetConfigDatasDict(string file);

    /// <summary>Loads a table that only some levels or stories need, once.</summary>
    /// <param name="subKey">The member of the file that holds the records; without one, the file itself does.</param>
    void LoadDynamicConfig(string file, string className, string? subKey = null);

    [Given] void ClearDynamicConfigs();

    /// <summary>Keeps the plain texts of the configuration files at hand for the scripts.</summary>
    void LoadAllConfigTextAssets();

    void UnloadConfigTextAsset(string fileName);

    TextAsset? GetConfigTextAsset(string fileName);
}

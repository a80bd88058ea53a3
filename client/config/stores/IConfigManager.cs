using System.Collections;
using Engine;
using Kestrun.Config;

namespace Kestrun;

/// <summary>Loads the configuration and keeps it in memory.</summary>
public interface IConfigManager
{
    /// <summary>True once <see cref="DoLoad"/> has finished.</summary>
    bool firstLoaded { get; }

    /// <summary>
    /// Creates a temporary parameter table. It has only the parameters of the file "test.txt", which developers can add
    /// to the game.
    /// </summary>
    void PreLoad();

    /// <summary>Loads the parameter table, and the tables that other code needs first.</summary>
    IEnumerator DoLoad();

    /// <summary>Loads all tables again. Objects that hold an old record can go on using it.</summary>
    IEnumerator ReLoad();

    /// <summary>Returns a scene's table. Loads it at the first call.</summary>
    IReadOnlyDictionary<string, KxConfig> LoadSceneConfig(string fileName, string className);

    KxConfig? GetConfigData(string file, string key, string? subKey = null);

    KeyValueConfig? GetKVConfigData(string file);

    /// <summary>Returns the parameter table, or null if the configuration hasn't begun to load.</summary>
    KeyValueConfig? GetParamConfig() => GetKVConfigData(ResourceDefine.ConfigCfg);

    /// <summary>Returns all records of a table, or an empty list if the table isn't loaded.</summary>
    List<KxConfig> GetConfigDatas(string file, string? subKey = null);

    IReadOnlyDictionary<string, KxConfig>? GetConfigDatasDict(string file);

    /// <summary>
    /// Loads a table that only some levels or stories need. Does nothing if the table is already loaded.
    /// </summary>
    /// <param name="subKey">The member of the file that holds the records, or null if the whole file does.</param>
    void LoadDynamicConfig(string file, string className, string? subKey = null);

    [Given] void ClearDynamicConfigs();

    /// <summary>Loads the raw texts of the configuration files, for scripts.</summary>
    void LoadAllConfigTextAssets();

    void UnloadConfigTextAsset(string fileName);

    TextAsset? GetConfigTextAsset(string fileName);
}

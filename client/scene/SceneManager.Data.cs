/*
 * Forwards each request to a global helper or manager and keeps no state of its own, so entities'
 * data can depend on the scene alone.
 */
using Engine;
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Game;

/// <content>The services that entities' data need from the scene: time, tables, random numbers and settings.</content>
public sealed partial class SceneManager
{
    public double now => Time.ExactNow;
    public KeyValueConfig? parameters => ConfigHelper.GetParamConfig();

    /// <summary>
    /// A row of another class than T gives null here, just like a missing row, because of the cast
    /// with "as".
    /// </summary>
    public T? GetRow<T>(string table, long key) where T : KxConfig => ConfigHelper.GetConfig(table, key) as T;
    public T? GetRow<T>(string table, string key) where T : KxConfig => ConfigHelper.GetConfig<T>(table, key);
    public int GetRandom(int limit) => RandomHelper.RandomInt(limit);
    public void CopySkillLevels(int replacedId, int replacingId) => EntityUtil.AddGestSkill(replacedId, replacingId);
    public bool CanShowPlayerEffect() => GlobalContext.performManager.CanShowPlayerEffect();
    public bool CanShowPet() => GlobalContext.performManager.CanShowPet();
}

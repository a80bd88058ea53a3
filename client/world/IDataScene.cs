using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>
/// The services that the data of entities needs from a scene, such as the time, random numbers and tables. The client
/// has one implementation. A server that uses the same rules has another.
/// </summary>
public interface IDataScene
{
    /// <summary>Seconds on a clock that never goes back.</summary>
    double now { get; }

    /// <summary>The game's parameters, or null before they are loaded.</summary>
    KeyValueConfig? parameters { get; }

    /// <summary>
    /// True if the server sends attributes of entities only on request and the client computes fights itself.
    /// </summary>
    bool oldAsynMode { get; }

    /// <summary>The value of <see cref="serverLevel"/> if nothing has set it.</summary>
    const int DEFAULT_SERVER_LEVEL = 39;

    /// <summary>
    /// How far the players on this server have progressed, as a level. The strength of some monsters depends on it.
    /// </summary>
    int serverLevel { get; }

    T? GetRow<T>(string table, long key) where T : KxConfig;

    T? GetRow<T>(string table, string key) where T : KxConfig;

    /// <returns>A random number from 0 to limit - 1.</returns>
    int GetRandom(int limit);

    /// <summary>Returns the data of the scene that the hero is in.</summary>
    SceneData GetSceneData();

    EntityData? GetEntityData(long id);

    /// <summary>Returns whether any entity of type T is within a distance of the given one, in metres.</summary>
    bool IsAnyNear<T>(EntityData data, float distance) where T : EntityData;

    bool IsHero(long id);

    /// <param name="data">The entity's data if the caller already has it, or null to look it up.</param>
    bool IsHeroPet(long id, EntityData? data = null);

    /// <summary>Adds the IDs of all entities within the radius to the position's list of nearby entities.</summary>
    /// <param name="radius">The radius in metres, or 0 for the default radius.</param>
    void CalcAroundList(PosData center, float radius);

    /// <summary>Copies the level data of a skill to the skill that replaces it.</summary>
    void CopySkillLevels(int replacedId, int replacingId);

    /// <summary>
    /// Returns whether the effects of other players are shown. This depends on the player's settings and on the frame
    /// rate.
    /// </summary>
    bool CanShowPlayerEffect();

    /// <summary>Returns whether the player wants to see pets.</summary>
    bool CanShowPet();
}

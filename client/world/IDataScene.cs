using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>
/// What entities' data ask of the scene that they belong to. The client has one; a server that goes by the same rules has its own,
/// with its own time, chance and tables.
/// </summary>
public interface IDataScene
{
    /// <summary>Seconds, which only ever go on.</summary>
    double now { get; }

    /// <summary>The game's parameters; null before there are any.</summary>
    KeyValueConfig? parameters { get; }

    /// <summary>The server sends entities' attributes only when asked, and the client computes fights itself.</summary>
    bool oldAsynMode { get; }

    /// <summary>How far the server's players have come, where nobody says so.</summary>
    const int DEFAULT_SERVER_LEVEL = 39;

    /// <summary>How far the server's players have come.</summary>
    int serverLevel { get; }

    T? GetRow<T>(string table, long key) where T : KxConfig;

    T? GetRow<T>(string table, string key) where T : KxConfig;

    /// <returns>A number from 0 up to the limit, which isn't among them.</returns>
    int Draw(int limit);

    /// <summary>The place that it is.</summary>
    SceneData GetSceneData();

    EntityData? GetEntityData(long id);

    /// <summary>Somebody of that kind is so near to an entity.</summary>
    bool IsNear<T>(EntityData data, float distance) where T : EntityData;

    bool IsHero(long id);

    /// <param name="data">That of the id, if it is at hand.</param>
    bool IsHeroPet(long id, EntityData? data = null);

    /// <summary>Tells a place who is around it.</summary>
    /// <param name="radius">0 for the usual one.</param>
    void CalcAroundList(PosData center, float radius);

    /// <summary>A skill stands in for another one, and has its levels.</summary>
    void ShareLevels(int replacedId, int replacingId);

    /// <summary>The player wants to see other players' effects, and the picture can bear them.</summary>
    bool CanShowPlayerEffect();

    /// <summary>The player wants to see pets.</summary>
    bool CanShowPet();
}

using Kestrun.Config;
using Kestrun.Data;
using static Kestrun.GlobalConstant;

namespace Kestrun.Server;

/// <summary>
/// Gives the data of a fighter access to the server's world: the entities nearby, the time, random numbers and tables.
/// </summary>
internal sealed class FighterScene(Fighter owner) : IDataScene
{
    private static readonly SceneData mEmptyScene = new();

    public double now => owner.World.Schedule.Now;
    public KeyValueConfig parameters => Tables.Parameters;
    public bool oldAsynMode => false;
    public int serverLevel => IDataScene.DEFAULT_SERVER_LEVEL;

    public T? GetRow<T>(string table, long key) where T : KxConfig => Tables.Find<T>(table, key);
    public T? GetRow<T>(string table, string key) where T : KxConfig => Tables.Find<T>(table, key);
    public int GetRandom(int limit) => owner.World.Random.Next(limit);
    public SceneData GetSceneData() => mEmptyScene;
    public EntityData? GetEntityData(long id) => (owner.Place?.Find(id) as Fighter)?.Data;

    /// <summary>Always false: only a client has one entity that is the player's own hero.</summary>
    public bool IsHero(long id) => false;
    public bool IsHeroPet(long id, EntityData? data = null) => false;

    public bool IsAnyNear<T>(EntityData data, float distance) where T : EntityData =>
        GetFightersNearby(distance).Any(other => other.Data is T);

    public void CalcAroundList(PosData center, float radius)
    {
        foreach (Fighter other in GetFightersNearby(radius == 0 ? ENTITY_OUTTER_DIS : radius))
            center.AddAround(other.Id);
    }

    public void CopySkillLevels(int replacedId, int replacingId)
    {
        // There is nothing to copy, because only clients need the levels of skills.
    }

    public bool CanShowPlayerEffect() => true;
    public bool CanShowPet() => true;

    private IEnumerable<Fighter> GetFightersNearby(float radius) =>
        (owner.Place?.Entities ?? []).OfType<Fighter>().Where(other => owner.GetHorizontalDistance(other.Position) < radius);
}

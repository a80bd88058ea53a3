using Kestrun.Config;
using Kestrun.Data;
using static Kestrun.GlobalConstant;

namespace Kestrun.Server;

/// <summary>The world as a fighter's data see it: who is around him, and its time, chance and tables.</summary>
internal sealed class FighterScene(Fighter owner) : IDataScene
{
    private static readonly SceneData mNowhere = new();

    public double now => owner.World.Schedule.Now;
    public KeyValueConfig parameters => Tables.Parameters;
    public bool oldAsynMode => false;
    public int serverLevel => IDataScene.DEFAULT_SERVER_LEVEL;

    public T? GetRow<T>(string table, long key) where T : KxConfig => Tables.Find<T>(table, key);
    public T? GetRow<T>(string table, string key) where T : KxConfig => Tables.Find<T>(table, key);
    public int Draw(int limit) => owner.World.Random.Next(limit);
    public SceneData GetSceneData() => mNowhere;
    public EntityData? GetEntityData(long id) => (owner.Place?.Find(id) as Fighter)?.Data;

    /// <summary>No client leads these data, so nobody is its own player.</summary>
    public bool IsHero(long id) => false;
    public bool IsHeroPet(long id, EntityData? data = null) => false;

    public bool IsNear<T>(EntityData data, float distance) where T : EntityData => Around(distance).Any(other => other.Data is T);

    public void CalcAroundList(PosData center, float radius)
    {
        foreach (Fighter other in Around(radius == 0 ? ENTITY_OUTTER_DIS : radius))
            center.AddAround(other.Id);
    }

    public void ShareLevels(int replacedId, int replacingId)
    {
        // A server asks for no levels.
    }

    public bool CanShowPlayerEffect() => true;
    public bool CanShowPet() => true;

    private IEnumerable<Fighter> Around(float radius) =>
        (owner.Place?.Beings ?? []).OfType<Fighter>().Where(other => owner.DistanceTo(other.Position) < radius);
}

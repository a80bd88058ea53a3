using System.Numerics;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Tests;

/// <summary>
/// The base of tests about the data of entities. It has a scene with fake entities. There is no camera, so all of them are
/// in view.
/// </summary>
public abstract class EntityDataTest : SceneTest
{
    protected const long HERO = 1;

    protected EntityDataTest()
    {
        WindowHelper.InitSceen();
        Scene = CreateScene();
        Entities = new FakeEntities(Scene);
    }

    protected SceneManager Scene { get; }
    private protected FakeEntities Entities { get; }

    /// <summary>The player's record. The hero is created from it.</summary>
    protected static PlayerInfo Player => GlobalContext.loginManager.playerInfo;

    protected HeroData CreateHero()
    {
        Player.entityId = HERO;
        Player.prof = 1;
        Scene.CreateHero();
        Entities.ProcessRequests();
        return Scene.GetHeroData()!;
    }

    protected PlayerData CreatePlayer(long id, Vector3 position = default) =>
        CreateEntity<PlayerData>(new PlayerCoreData { id = id, etype = EntityType.Player, position = position });

    protected MonsterData CreateMonster(long id) =>
        CreateEntity<MonsterData>(new MonsterCoreData { id = id, etype = EntityType.Monster });

    /// <summary>Creates a monster that the server doesn't know. The client simulates it, and chooses its ID.</summary>
    protected MonsterData CreateSimulatedMonster() => CreateMonster(0);

    protected PetData CreatePet(long id, long owner) =>
        CreateEntity<PetData>(new PetCoreData { id = id, etype = EntityType.Pet, belongID = owner });

    protected T CreateEntity<T>(BaseCoreData core) where T : EntityData
    {
        var data = (T)Scene.CreateEntityAndData(core)!;
        Entities.ProcessRequests();
        return data;
    }

    /// <summary>
    /// Returns a list to which these events of the scene will be added, each with its arguments, for example
    /// "OnRoleDamage 1 2 30 3 True".
    /// </summary>
    protected List<string> RecordEvents(params MgrEvent[] types)
    {
        List<string> events = [];
        Listeners<MgrEvent> listeners = Scene.CreateListeners();
        foreach (MgrEvent type in types)
        {
            listeners.Listen(type, (long id) => events.Add($"{type} {id}"));
            listeners.Listen(type, (object?[] args) => events.Add($"{type} {string.Join(' ', args)}".TrimEnd()));
            listeners.Listen(type, (long a, long b, int c, int d, bool e) => events.Add($"{type} {a} {b} {c} {d} {e}"));
        }
        return events;
    }
}

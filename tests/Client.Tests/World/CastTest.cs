using System.Numerics;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Tests;

/// <summary>
/// The base of tests about who is in a scene: stand-ins take the places of the entities. There is no camera, so they are
/// all in view.
/// </summary>
public abstract class CastTest : SceneTest
{
    protected const long HERO = 1;

    protected CastTest()
    {
        WindowHelper.InitSceen();
        Scene = NewScene();
        Cast = new StandIns(Scene);
    }

    protected SceneManager Scene { get; }
    private protected StandIns Cast { get; }

    protected static PlayerInfo Player => GlobalContext.loginManager.playerInfo;

    /// <summary>The hero whom the player's record describes.</summary>
    protected HeroData EnterHero()
    {
        Player.entityId = HERO;
        Player.prof = 1;
        Scene.CreateHero();
        Cast.Step();
        return Scene.GetHeroData()!;
    }

    protected PlayerData EnterPlayer(long id, Vector3 position = default) =>
        Enter<PlayerData>(new PlayerCoreData { id = id, etype = EntityType.Player, position = position });

    protected MonsterData EnterMonster(long id) =>
        Enter<MonsterData>(new MonsterCoreData { id = id, etype = EntityType.Monster });

    protected T Enter<T>(BaseCoreData core) where T : EntityData
    {
        var data = (T)Scene.CreateEntityAndData(core)!;
        Cast.Step();
        return data;
    }

    /// <summary>Notes what the scene tells, as "OnRoleDamage 1 2 30 3 True".</summary>
    protected List<string> Hear(params MgrEvent[] events)
    {
        List<string> heard = [];
        Listeners<MgrEvent> listeners = Scene.CreateListeners();
        foreach (MgrEvent what in events)
        {
            listeners.Listen(what, (long id) => heard.Add($"{what} {id}"));
            listeners.Listen(what, (object?[] args) => heard.Add($"{what} {string.Join(' ', args)}".TrimEnd()));
            listeners.Listen(what, (long a, long b, int c, int d, bool e) => heard.Add($"{what} {a} {b} {c} {d} {e}"));
        }
        return heard;
    }
}

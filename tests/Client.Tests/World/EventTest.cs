using System.Numerics;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Tests;

/// <summary>The base of tests about what a server tells of the world. The hero is there, with the id 1.</summary>
public abstract class EventTest : SceneTest
{
    protected const long HERO = 1;

    protected EventTest()
    {
        Scene = NewScene();
        Entities = new StandIns(Scene);
        GlobalContext.loginManager.playerInfo.entityId = HERO;
        Scene.CreateHero();
        Entities.Step();
    }

    protected SceneManager Scene { get; }
    private protected StandIns Entities { get; }
    private protected ServerEvents Server { get; } = new();

    /// <summary>What was said arrives, and frames pass: first entities come and go, then the events have their turn.</summary>
    protected void Pass(int frames = 1)
    {
        Server.Send();
        for (int i = 0; i < frames; i++)
        {
            Entities.Step();
            Scene.Loop();
        }
    }

    /// <summary>Somebody who stands there already.</summary>
    protected T Stand<T>(long id, int etype, Vector3 place = default) where T : EntityData
    {
        Server.Add(id, etype, place);
        Pass(2);
        return Get<T>(id);
    }

    protected T Get<T>(long id) where T : EntityData => Assert.IsType<T>(Scene.GetEntityData(id));
}

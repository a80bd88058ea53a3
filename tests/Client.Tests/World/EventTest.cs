using System.Numerics;
using Kestrun.Data;

namespace Kestrun.Tests;

/// <summary>
/// The base of tests about what a server tells of the world. The hero is there, and this is the scene that he plays in.
/// </summary>
public abstract class EventTest : CastTest
{
    protected EventTest()
    {
        GlobalContext.sceneManager = Scene;
        EnterHero();
    }

    private protected ServerEvents Server { get; } = new();

    /// <summary>What was said arrives, and frames pass. In each, entities come and go before events do.</summary>
    protected void Pass(int frames = 1)
    {
        Server.Send();
        for (int i = 0; i < frames; i++)
        {
            Cast.Step();
            Scene.Loop();
        }
    }

    /// <summary>Somebody who stands there already.</summary>
    protected T Stand<T>(long id, int etype) where T : EntityData
    {
        Server.Add(id, etype, default);
        Pass(2);
        return Get<T>(id);
    }

    protected T Get<T>(long id) where T : EntityData => Assert.IsType<T>(Scene.GetEntityData(id));
}

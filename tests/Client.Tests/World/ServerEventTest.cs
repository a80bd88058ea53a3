using Kestrun.Data;

namespace Kestrun.Tests;

/// <summary>The base of tests about events from the server. The hero is already in the scene.</summary>
public abstract class ServerEventTest : EntityDataTest
{
    protected ServerEventTest()
    {
        GlobalContext.sceneManager = Scene;
        CreateHero();
    }

    private protected ServerEvents Server { get; } = new();

    /// <summary>
    /// Sends the server's queued events to the client, and runs frames. In each frame, entities are created and removed
    /// before the scene handles events.
    /// </summary>
    protected void SendAndRun(int frames = 1)
    {
        Server.Send();
        for (int i = 0; i < frames; i++)
        {
            Entities.ProcessRequests();
            Scene.Loop();
        }
    }

    /// <summary>Adds an entity with the server's events, and returns its data as soon as it exists.</summary>
    protected T AddEntity<T>(long id, int etype) where T : EntityData
    {
        Server.AddEntity(id, etype, default);
        SendAndRun(frames: 2);
        return GetData<T>(id);
    }

    protected T GetData<T>(long id) where T : EntityData => Assert.IsType<T>(Scene.GetEntityData(id));
}

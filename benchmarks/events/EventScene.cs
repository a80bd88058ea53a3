using Kestrun.Data;
using Kestrun.Tests;

namespace Kestrun.Benchmarks;

/// <summary>A scene with the hero, where events come from a server and stand-ins take the places of entities.</summary>
internal sealed class EventScene : IDisposable
{
    private readonly FighterScene mPlace = new(new Dictionary<string, string>());
    private readonly StandIns mCast;

    public EventScene()
    {
        WindowHelper.InitSceen();
        GlobalContext.sceneManager = mPlace.Scene;
        mCast = new StandIns(mPlace.Scene);
        Enter();
    }

    public Game.SceneManager Scene => mPlace.Scene;
    public ServerEvents Server { get; } = new();

    public void Dispose() => mPlace.Dispose();

    /// <summary>A frame passes: entities come and go, then the events have their turn.</summary>
    public void Step()
    {
        mCast.Step();
        mPlace.Step();
    }

    /// <summary>Everybody is forgotten, and the hero enters anew.</summary>
    public void ChangeScene()
    {
        mCast.Clear();
        Scene.DoChangeBefore();
        Scene.DoChangeAfter();
        Enter();
    }

    private void Enter()
    {
        GlobalContext.loginManager.playerInfo.entityId = 1;
        Scene.CreateHero();
        Step();
    }
}

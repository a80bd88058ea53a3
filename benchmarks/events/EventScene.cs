using Engine;
using Kestrun.Tests;
using Kestrun.Tests.Util;

namespace Kestrun.Benchmarks;

/// <summary>
/// The whole client but for scripts and drawing, with the hero on a meadow. Events come from a server, and all of whom they
/// tell are there with their models and motions.
/// </summary>
internal sealed class EventScene : IDisposable
{
    private const float MEADOW = 40;

    private readonly Host mHost = new(new() { PackagePath = Stage.Package });

    public EventScene()
    {
        var stage = new Stage(Until);
        stage.OpenBundles("resources_prefab*", "resources_shader*");
        Scene = stage.Scene;
        Ground.Create(MEADOW);
        WindowHelper.InitSceen();
        // Nobody tells the scripts anything.
        GlobalContext.luaManager = null!;
        Enter();
    }

    public Game.SceneManager Scene { get; }
    public ServerEvents Server { get; } = new();

    public void Dispose() => mHost.Dispose();

    /// <summary>A frame passes: entities come and go, one at a time, and the events have their turn.</summary>
    public void Step() => mHost.Step(1 / 30f);

    public void Until(Func<bool> isDone)
    {
        for (int frames = 0; !isDone(); frames++)
        {
            if (frames == 100_000)
                throw new InvalidOperationException("It never comes about.");
            Step();
        }
    }

    /// <summary>Everybody is forgotten, and the hero enters anew.</summary>
    public void ChangeScene()
    {
        Scene.DoChangeBefore();
        Scene.DoChangeAfter();
        Enter();
    }

    private void Enter()
    {
        (GlobalContext.loginManager.playerInfo.entityId, GlobalContext.loginManager.playerInfo.prof) = (1, 1);
        Scene.CreateHero();
        Until(() => Scene.IsEntityExist(1));
    }
}

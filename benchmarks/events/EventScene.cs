using Engine;
using Kestrun.Tests;
using Kestrun.Tests.Util;

namespace Kestrun.Benchmarks;

/// <summary>
/// The whole client except for scripts and drawing, with the hero on flat ground. It receives events from a simulated
/// server, and all entities in these events have models and motions.
/// </summary>
internal sealed class EventScene : IDisposable
{
    private const float GROUND_SIZE = 40;
    private const int MAX_WAITING_FRAMES = 100_000;

    private readonly Host mHost = new(new() { PackagePath = Stage.Package });

    public EventScene()
    {
        var stage = new Stage(Until);
        stage.OpenBundles("resources_prefab*", "resources_shader*");
        Scene = stage.Scene;
        Ground.Create(GROUND_SIZE);
        WindowHelper.InitSceen();
        // Without this manager, the client sends no events to the scripts.
        GlobalContext.luaManager = null!;
        CreateHero();
    }

    public Game.SceneManager Scene { get; }
    public ServerEvents Server { get; } = new();

    public void Dispose() => mHost.Dispose();

    /// <summary>Runs a frame, in which the client processes events, and creates or removes at most one entity.</summary>
    public void Step() => mHost.Step(1 / 30f);

    public void Until(Func<bool> isDone)
    {
        int frames = 0;
        while (!isDone())
        {
            if (frames == MAX_WAITING_FRAMES)
                throw new TimeoutException($"The condition is still false after {frames} frames.");
            Step();
            frames++;
        }
    }

    /// <summary>Removes all entities and creates the hero again.</summary>
    public void ChangeScene()
    {
        Scene.DoChangeBefore();
        Scene.DoChangeAfter();
        CreateHero();
    }

    private void CreateHero()
    {
        const long HERO_ID = 1;
        GlobalContext.loginManager.playerInfo.entityId = HERO_ID;
        GlobalContext.loginManager.playerInfo.prof = 1;
        Scene.CreateHero();
        Until(() => Scene.IsEntityExist(HERO_ID));
    }
}

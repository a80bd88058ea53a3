using System.Collections;
using Engine;
using Kestrun.Com;
using Kestrun.Game;

namespace Kestrun.Tests.Components;

/// <summary>
/// The base of tests that show characters of the sample game in an empty scene, without scripts and servers.
/// </summary>
public abstract class StageTest : WorldTest
{
    private readonly Stage mStage;

    protected StageTest() => mStage = new Stage(isDone => Until(isDone, "the stage"));

    protected override HostOptions Options => new() { PackagePath = Tests.Stage.Package, DataPath = Folder };

    private protected Stage Stage => mStage;
    protected SceneManager Scene => mStage.Scene;

    protected void OpenBundles(params string[] bundles) => mStage.OpenBundles(bundles);

    /// <summary>
    /// Loads the valley with all its objects. In the game, those far away are loaded only when the hero comes near.
    /// </summary>
    protected void LoadValley()
    {
        Scenes.Load("valley");
        Step();
        ResourceHelper.LoadGoInstance("Scene/Valley/Things/things.prefab");
    }

    /// <summary>Prepares a component for use: with an ID of its own, the scene and this listener.</summary>
    protected T CreateComponent<T>(T component, IListener listener) where T : IComponent => mStage.CreateComponent(component, listener);
    protected void Run(IEnumerator steps) => mStage.RunRoutine(steps);
}

using System.Collections;
using Engine;
using Kestrun.Com;
using Kestrun.Game;

namespace Kestrun.Tests.Components;

/// <summary>The base of tests that bring the sample game's beings on a stage.</summary>
public abstract class StageTest : WorldTest
{
    private readonly Stage mStage;

    protected StageTest() => mStage = new Stage(isDone => Until(isDone, "the stage"));

    protected override HostOptions Options => new() { PackagePath = Tests.Stage.Package, DataPath = Folder };

    private protected Stage Stage => mStage;
    protected SceneManager Scene => mStage.Scene;

    protected void OpenBundles(params string[] bundles) => mStage.OpenBundles(bundles);

    /// <summary>With all things at once that otherwise come while the hero walks.</summary>
    protected void LoadValley()
    {
        Scenes.Load("valley");
        Step();
        ResourceHelper.LoadGoInstance("Scene/Valley/Things/things.prefab");
    }

    protected T CreateComponent<T>(T component, IListener listener) where T : IComponent => mStage.CreateComponent(component, listener);
    protected void Run(IEnumerator steps) => mStage.RunRoutine(steps);
}

using System.Collections;
using Engine;
using Kestrun.Com;
using Kestrun.Game;
using Kestrun.Packer;
using ContextType = Kestrun.GlobalContext.ContextType;

namespace Kestrun.Tests.Components;

/// <summary>
/// The base of tests that bring the sample game's beings on a stage: an empty scene with its managers, the game's tables
/// and whatever bundles the test opens, without scripts, login or server.
/// </summary>
public abstract class StageTest : WorldTest
{
    private long mLastId;

    protected StageTest()
    {
        GameLayers.Define();
        GlobalContext.Init(ContextType.Start);
        GlobalContext.verMgr.LoadPublishPack();
        GlobalContext.verMgr.LoadCurVersionFile();
        GlobalContext.resMgr.LoadABManifest();
        GlobalContext.modelParent = new SceneObject("Models");
        GlobalContext.poolParent = new SceneObject("Pools");
        GlobalContext.effectParent = new SceneObject("EffectContainer");
        Open("resources_config*");
        StreamManager.Instance.LoadAllConfigTextAssets();
        Run(StreamManager.Instance.DoLoad());
        Run(StreamManager.Instance.ReLoad());
        Scene = GlobalContext.sceneManager = SceneManager.Instance;
        Scene.DoLoad();
    }

    protected override HostOptions Options =>
        new() { PackagePath = Path.Combine(SamplePackage.Folder, Publisher.PACKAGE), DataPath = Folder };

    protected SceneManager Scene { get; }

    /// <param name="bundles">Names without their ending; a star at the end stands for any.</param>
    protected void Open(params string[] bundles)
    {
        string folder = Path.Combine(Options.PackagePath!, "Linux/Resources");
        string[] names = [.. bundles.SelectMany(name => Directory.GetFiles(folder, name + ResMgr.ABNAME_SUFFIX))];
        Run(GlobalContext.resMgr.LoadABs([.. names.Select(name => Path.GetFileName(name))], 1, false, true, true));
    }

    /// <summary>A component as an entity has it: with an id of its own, a scene and a listener, and created.</summary>
    protected T Begin<T>(T component, IListener listener) where T : IComponent
    {
        component.scene = Scene;
        component.SetID(++mLastId);
        component.AddEventListener(listener);
        component.Create();
        return component;
    }

    protected void Run(IEnumerator steps)
    {
        Routine routine = KxCoroutine.Execute(steps)!;
        Until(() => routine.IsDone, "the end of the routine");
    }
}

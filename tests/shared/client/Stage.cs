using System.Collections;
using Engine;
using Kestrun.Com;
using Kestrun.Game;
using Kestrun.Packer;
using ContextType = Kestrun.GlobalContext.ContextType;

namespace Kestrun.Tests;

/// <summary>
/// An empty scene with its managers and the sample game's tables, but without scripts, login and server. The test opens the bundles
/// that it needs. The host must use <see cref="Package"/>.
/// </summary>
internal sealed class Stage
{
    private readonly Action<Func<bool>> mUntil;
    private long mLastComponentId;

    /// <param name="until">Runs frames until a condition holds.</param>
    public Stage(Action<Func<bool>> until)
    {
        mUntil = until;
        GameLayers.Define();
        GlobalContext.Init(ContextType.Start);
        // Tests run long frames. They must not make the client reduce its graphics.
        PerformManager.LOW_FPS = -1;
        GlobalContext.verMgr.LoadPublishPack();
        GlobalContext.verMgr.LoadCurVersionFile();
        GlobalContext.resMgr.LoadABManifest();
        GlobalContext.modelParent = new SceneObject("Models");
        GlobalContext.poolParent = new SceneObject("Pools");
        GlobalContext.effectParent = new SceneObject("EffectContainer");

        OpenBundles("resources_config*", "resources_proto");
        StreamManager.Instance.LoadAllConfigTextAssets();
        RunRoutine(StreamManager.Instance.DoLoad());
        RunRoutine(StreamManager.Instance.ReLoad());

        GlobalContext.Init(ContextType.Update);
        // Without this, the game's scripts would start in a later frame.
        GlobalContext.luaManager.Destroy();
        Scene = GlobalContext.sceneManager;
        Scene.DoLoad();
    }

    /// <summary>The folder of the packed sample game.</summary>
    public static string Package => Path.Combine(SamplePackage.Folder, Publisher.PACKAGE);

    public SceneManager Scene { get; }

    /// <param name="names">Names of bundles without their ending. A star at the end stands for any further characters.</param>
    public void OpenBundles(params string[] names)
    {
        string folder = Path.Combine(
            Package, ResourceHelper.GetPlatformFolderName(App.Platform), "Resources");
        string[] files = [.. names.SelectMany(name => Directory.GetFiles(folder, name + ResMgr.ABNAME_SUFFIX))];
        string[] bundles = [.. files.Select(file => Path.GetFileName(file))];
        RunRoutine(GlobalContext.resMgr.LoadABs(bundles, uid: 1, isDependency: false, isSync: true, isLoadDependencyAB: true));
    }

    /// <summary>Gives a component an ID, the scene and a listener, as an entity does, and creates it.</summary>
    /// <returns>The same component.</returns>
    public T CreateComponent<T>(T component, IListener listener) where T : IComponent
    {
        component.scene = Scene;
        component.SetID(++mLastComponentId);
        component.AddEventListener(listener);
        component.Create();
        return component;
    }

    /// <summary>Runs frames until the routine has ended.</summary>
    public void RunRoutine(IEnumerator steps)
    {
        Routine routine = KxCoroutine.Execute(steps)!;
        mUntil(() => routine.IsDone);
    }
}

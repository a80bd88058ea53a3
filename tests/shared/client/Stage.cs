using System.Collections;
using Engine;
using Kestrun.Com;
using Kestrun.Game;
using Kestrun.Packer;
using ContextType = Kestrun.GlobalContext.ContextType;

namespace Kestrun.Tests;

/// <summary>
/// An empty scene with its managers, the sample game's tables and whatever bundles are opened, without scripts, login or
/// server. It needs a host for <see cref="Package"/>.
/// </summary>
internal sealed class Stage
{
    private readonly Action<Func<bool>> mUntil;
    private long mLastId;

    /// <param name="until">Lets frames pass until something holds.</param>
    public Stage(Action<Func<bool>> until)
    {
        mUntil = until;
        GameLayers.Define();
        GlobalContext.Init(ContextType.Start);
        // Who takes long steps wants no simpler picture for it.
        PerformManager.LOW_FPS = -1;
        GlobalContext.verMgr.LoadPublishPack();
        GlobalContext.verMgr.LoadCurVersionFile();
        GlobalContext.resMgr.LoadABManifest();
        GlobalContext.modelParent = new SceneObject("Models");
        GlobalContext.poolParent = new SceneObject("Pools");
        GlobalContext.effectParent = new SceneObject("EffectContainer");
        Open("resources_config*", "resources_proto");
        StreamManager.Instance.LoadAllConfigTextAssets();
        Run(StreamManager.Instance.DoLoad());
        Run(StreamManager.Instance.ReLoad());
        GlobalContext.Init(ContextType.Update);
        // The game's scripts would come to life in some later frame.
        GlobalContext.luaManager.Destroy();
        Scene = GlobalContext.sceneManager;
        Scene.DoLoad();
    }

    public static string Package => Path.Combine(SamplePackage.Folder, Publisher.PACKAGE);

    public SceneManager Scene { get; }

    /// <param name="bundles">Names without their ending; a star at the end stands for any.</param>
    public void Open(params string[] bundles)
    {
        string folder = Path.Combine(
            Package, ResourceHelper.GetPlatformFolderName(App.Platform), "Resources");
        string[] files = [.. bundles.SelectMany(name => Directory.GetFiles(folder, name + ResMgr.ABNAME_SUFFIX))];
        Run(GlobalContext.resMgr.LoadABs([.. files.Select(file => Path.GetFileName(file))], 1, false, true, true));
    }

    /// <summary>A component as an entity has it: with an id of its own, a scene and a listener, and created.</summary>
    public T Begin<T>(T component, IListener listener) where T : IComponent
    {
        component.scene = Scene;
        component.SetID(++mLastId);
        component.AddEventListener(listener);
        component.Create();
        return component;
    }

    public void Run(IEnumerator steps)
    {
        Routine routine = KxCoroutine.Execute(steps)!;
        mUntil(() => routine.IsDone);
    }
}

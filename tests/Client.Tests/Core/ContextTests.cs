using Engine;
using Kestrun.Game;
using ContextType = Kestrun.GlobalContext.ContextType;

namespace Kestrun.Tests.Core;

public sealed class ContextTests : ClientTest
{
    private static readonly string[] mStartManagers =
    [
        "Kestrun.LogManager", "Kestrun.Game.HttpManager", "Kestrun.KxCoroutine", "Kestrun.EventDispatcher",
        "Kestrun.Game.TimerManager", "Kestrun.Game.PerformManager", "Kestrun.Game.TweenManager", "Kestrun.Game.AppMgr",
        "Kestrun.Game.VersionMgr", "Kestrun.Game.ResMgr", "Kestrun.Game.HttpDownloadMgr",
        "Kestrun.Game.ChainNodeManager", "Kestrun.LangManager", "Kestrun.Game.PlatformManager",
        "Kestrun.Game.ToolManager", "Kestrun.Game.FlowManager",
    ];

    [Fact]
    public void Each_context_adds_its_managers_in_their_order()
    {
        GlobalContext.Init(ContextType.Start);
        Assert.Equal(mStartManagers, Managers());
        Step();
        GlobalContext.Init(ContextType.Update);
        Assert.Equal(
            [
                .. mStartManagers, "Kestrun.Game.NetworkManager", "Kestrun.Game.ProtoManager",
                "Kestrun.Game.LoginManager", "Kestrun.Game.LuaManager", "Kestrun.Game.SceneManager",
                "Kestrun.Game.CaseManager",
            ], Managers());
        GlobalContext.Init(ContextType.Game);
        Step();
        var model = new SceneObject("model");
        GlobalContext.AssignModelRoot(model.Transform);
        Assert.Same(model, SceneObject.Find("Models/model"));
        Assert.Equal(0, GlobalContext.GetGamePoolCount());
    }

    [Fact]
    public void The_client_quits_logs_in_anew_and_reconnects_again_and_again_and_leaves_nothing_behind()
    {
        var seen = new List<string>();
        for (int round = 0; round < 3; round++)
        {
            GlobalContext.Init(ContextType.Start);
            for (int login = 0; login < 3; login++)
            {
                GlobalContext.Init(ContextType.Update);
                GlobalContext.Init(ContextType.Game);
                Step(2);
                SceneManager scenes = GlobalContext.sceneManager;
                for (int cut = 0; cut < 3; cut++)
                {
                    GlobalContext.Reconnect();
                    GlobalContext.Init(ContextType.Reconnect);
                    Step();
                    Assert.Equal(ContextType.Game, GlobalContext.currContextType);
                    Assert.Same(scenes, GlobalContext.sceneManager);
                }
                GlobalContext.Relogin(true);
                Assert.True(IsNone(GlobalContext.sceneManager) && IsNone(GlobalContext.poolParent));
                Step();
                seen.Add($"relogin {string.Join(' ', Roots())} {Managers().Count}");
            }
            GlobalContext.Clean();
            Assert.True(IsNone(GlobalContext.eventDispatcher));
            Assert.True(IsNone(TimerManager.Instance));
            Step();
            seen.Add($"quit {string.Join(' ', Roots())}");
        }
        Assert.Equal(
            ["relogin Managers AudioBgm EventSystem Canvas 20", "quit EventSystem Canvas"], seen.Distinct());
    }

    [Fact]
    public void A_relogin_and_a_new_start_in_one_frame_begin_new_logic_managers()
    {
        GlobalContext.Init(ContextType.Start);
        GlobalContext.Init(ContextType.Update);
        Step();
        SceneManager old = GlobalContext.sceneManager;
        GlobalContext.Relogin(true);
        GlobalContext.Init(ContextType.Update);
        Assert.NotSame(old, GlobalContext.sceneManager);
        Step(2);
        Assert.False(IsNone(GlobalContext.sceneManager));
        Assert.Same(GlobalContext.sceneManager, SceneManager.Instance);
    }

    [Fact]
    public void Work_from_another_thread_passes_through_command_event_timer_and_log()
    {
        GlobalContext.Init(ContextType.Start);
        GlobalContext.logManager.InitLog("ann");
        GlobalContext.eventDispatcher.Register(KxEventType.OnFlowNodeDone, (long id, string name) =>
            GlobalContext.timerManager.AddTimer(100, 0, LogHelper.Info, $"{name} {id}"));
        var worker = new Thread(() => GlobalContext.coroutineEngine.AddCmd(new RaiseEvent(), bOne: true));
        worker.Start();
        worker.Join();

        Step(45);
        GlobalContext.logManager.Destroy();
        string log = File.ReadAllText(Assert.Single(Directory.GetFiles(Path.Combine(DataFolder, "Logs"))));
        Assert.EndsWith("[DEBUG]: step 7\n", log);
    }

    [Fact]
    public void Quitting_the_application_ends_the_client()
    {
        GlobalContext.Init(ContextType.Start);
        GlobalContext.Init(ContextType.Update);
        Step();
        App.Quit();
        Step();
        Assert.Equal(ContextType.None, GlobalContext.currContextType);
        Assert.Null(SceneObject.Find("Managers"));
    }

    private sealed class RaiseEvent : KxCoroutine.IQueueCmd
    {
        public void Execute() => GlobalContext.eventDispatcher.Execute(KxEventType.OnFlowNodeDone, 7L, "step");
    }

    private static bool IsNone(EngineObject? o) => o == null;

    private static List<string> Managers() => Children(SceneObject.Find("Managers")!.Transform);

    private static List<string> Children(Transform parent) =>
        [.. Enumerable.Range(0, parent.ChildCount).Select(i => parent.GetChild(i).Name)];

    private static IEnumerable<string> Roots() => new[]
    {
        "Managers", "Models", "Pools", "EffectContainer", "GamePools", "AudioBgm", "EventSystem", "Canvas",
    }.Where(name => SceneObject.Find(name) != null);
}

/*
 * Takes GlobalContext through its life, from Start, Update and Game over Reconnect and Relogin to
 * Clean and App.Quit, and checks which managers and scene objects exist along the way. Each test
 * begins with Init(ContextType.Start), because the later contexts build on its managers. Step then
 * runs frames, which matters because destroyed objects disappear only at the end of a frame.
 * GetManagerNames and GetRootNames read the result back from the scene by object name, so a
 * renamed manager or root object breaks the expected lists.
 */
using Engine;
using Kestrun.Game;
using ContextType = Kestrun.GlobalContext.ContextType;

namespace Kestrun.Tests.Core;

public sealed class ContextTests : ClientTest
{
    /// <summary>
    /// The order counts here: it is the child order below the "Managers" object, and Assert.Equal
    /// compares position by position. A manager that is added to the start context must be inserted
    /// at the same place in this list.
    /// </summary>
    private static readonly string[] mStartManagers =
    [
        "Kestrun.LogManager", "Kestrun.Game.HttpManager", "Kestrun.KxCoroutine", "Kestrun.EventDispatcher",
        "Kestrun.Game.TimerManager", "Kestrun.Game.PerformManager", "Kestrun.Game.TweenManager", "Kestrun.Game.AppMgr",
        "Kestrun.Game.VersionMgr", "Kestrun.Game.ResMgr", "Kestrun.Game.HttpDownloadMgr",
        "Kestrun.Game.ChainNodeManager", "Kestrun.LangManager", "Kestrun.Game.PlatformManager",
        "Kestrun.Game.ToolManager", "Kestrun.Game.FlowManager",
    ];

    /// <summary>
    /// Kept apart from the logic managers because these three survive a relogin, while the logic
    /// managers don't.
    /// </summary>
    private static readonly string[] mNetworkManagers =
        ["Kestrun.Game.NetworkManager", "Kestrun.Game.ProtoManager", "Kestrun.Game.LoginManager"];

    private static readonly string[] mLogicManagers =
        ["Kestrun.Game.LuaManager", "Kestrun.Game.SceneManager", "Kestrun.Game.CaseManager"];

    [Fact]
    public void Each_context_adds_its_managers_in_a_fixed_order()
    {
        GlobalContext.Init(ContextType.Start);
        Assert.Equal(mStartManagers, GetManagerNames());

        Step();
        GlobalContext.Init(ContextType.Update);
        // Both groups come from the single Init(ContextType.Update), and the start managers must
        // keep their places before them.
        Assert.Equal([.. mStartManagers, .. mNetworkManagers, .. mLogicManagers], GetManagerNames());
    }

    [Fact]
    public void The_game_context_creates_the_parents_of_models_and_pools()
    {
        GlobalContext.Init(ContextType.Start);
        Step();
        GlobalContext.Init(ContextType.Update);
        GlobalContext.Init(ContextType.Game);
        Step();

        var model = new SceneObject("model");
        GlobalContext.AssignModelRoot(model.Transform);

        // The path is found only if the "Models" parent exists and AssignModelRoot has moved the
        // model below it.
        Assert.Same(model, SceneObject.Find("Models/model"));
        // The pool exists, but is still empty.
        Assert.Equal(0, GlobalContext.GetGamePoolCount());
    }

    /// <summary>
    /// Repeats everything, because an object that a round leaves behind would only show in the next round.
    /// </summary>
    [Fact]
    public void Quitting_relogins_and_reconnects_leave_nothing_behind()
    {
        // The count applies to all three nested loops, which makes 3 starts, 9 logins and 27
        // reconnects.
        const int ROUND_COUNT = 3;
        // The configuration store is created at its first use.
        string[] managersAfterRelogin = [.. mStartManagers, .. mNetworkManagers, "Kestrun.StreamManager"];
        for (int round = 0; round < ROUND_COUNT; round++)
        {
            GlobalContext.Init(ContextType.Start);
            for (int login = 0; login < ROUND_COUNT; login++)
            {
                // From the second login on, no Init(ContextType.Start) precedes this call. It
                // relies on the start managers that Relogin has left in place.
                GlobalContext.Init(ContextType.Update);
                GlobalContext.Init(ContextType.Game);
                Step(2);
                for (int reconnect = 0; reconnect < ROUND_COUNT; reconnect++)
                    ReconnectAndCheck();

                GlobalContext.Relogin(bReset: true);
                // These two checks come before Step on purpose: the references must count as null
                // at once, although the objects leave the scene only with the next frame.
                Assert.True(IsNull(GlobalContext.sceneManager));
                Assert.True(IsNull(GlobalContext.poolParent));
                Step();
                // Only the objects that don't belong to a session remain.
                Assert.Equal(["Managers", "AudioBgm", "EventSystem", "Canvas"], GetRootNames());
                // Sorting both sides leaves the positions out of the comparison, but a missing,
                // additional or duplicate manager still fails.
                Assert.Equal(managersAfterRelogin.Order(), GetManagerNames().Order());
            }

            // Clean goes further than Relogin: "Managers" and "AudioBgm" disappear as well, and
            // only "EventSystem" and "Canvas" remain for the next round.
            GlobalContext.Clean();
            Assert.True(IsNull(GlobalContext.eventDispatcher));
            Assert.True(IsNull(TimerManager.Instance));
            Step();
            Assert.Equal(["EventSystem", "Canvas"], GetRootNames());
        }
    }

    [Fact]
    public void A_relogin_and_a_new_start_in_the_same_frame_create_new_logic_managers()
    {
        GlobalContext.Init(ContextType.Start);
        GlobalContext.Init(ContextType.Update);
        Step();
        SceneManager oldManager = GlobalContext.sceneManager;

        GlobalContext.Relogin(bReset: true);
        // There must be no Step before this line. A frame in between would destroy the old object
        // first, and the overlap of old and new manager would no longer be tested.
        GlobalContext.Init(ContextType.Update);
        Assert.NotSame(oldManager, GlobalContext.sceneManager);

        // The old manager's object is destroyed at the end of the frame. The new manager must stay.
        Step(2);
        Assert.False(IsNull(GlobalContext.sceneManager));
        // The late end of the old manager must not reset the static Instance, which already refers
        // to the new one.
        Assert.Same(GlobalContext.sceneManager, SceneManager.Instance);
    }

    [Fact]
    public void A_command_from_another_thread_can_raise_an_event_that_starts_a_timer_that_writes_to_the_log()
    {
        GlobalContext.Init(ContextType.Start);
        GlobalContext.logManager.InitLog("ann");
        // The interval of 0 makes the timer run once. The lambda's parameter types, long and
        // string, must match the arguments that RaiseFlowNodeDone passes, or the event doesn't
        // reach it.
        GlobalContext.eventDispatcher.Register(KxEventType.OnFlowNodeDone, (long id, string name) =>
            GlobalContext.timerManager.AddTimer(start: 100, interval: 0, LogHelper.Info, $"{name} {id}"));

        var command = new RaiseFlowNodeDone(id: 7, name: "step");
        var worker = new Thread(() => GlobalContext.coroutineEngine.AddCmd(command, bOne: true));
        worker.Start();
        // Waiting for the thread guarantees that the command has been added before the frames run,
        // so the result doesn't depend on thread scheduling.
        worker.Join();
        // The timers begin to run one second (30 frames) after the start, and this one takes another 0.1 seconds.
        Step(45);
        // Ends the log before the file is read, because File.ReadAllText doesn't share the file
        // with a writer. Assert.Single then also demands that exactly one log file exists.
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

    /// <summary>
    /// Expects a running game context. A reconnect must lead back to ContextType.Game and keep the
    /// same scene manager, whereas a relogin replaces it.
    /// </summary>
    private void ReconnectAndCheck()
    {
        SceneManager sceneManager = GlobalContext.sceneManager;

        GlobalContext.Reconnect();
        GlobalContext.Init(ContextType.Reconnect);
        Step();

        Assert.Equal(ContextType.Game, GlobalContext.currContextType);
        Assert.Same(sceneManager, GlobalContext.sceneManager);
    }

    /// <summary>
    /// The parameter type decides which == is compiled, so an operator defined for EngineObject is
    /// used. Assert.Null would look only at the reference.
    /// </summary>
    private static bool IsNull(EngineObject? o) => o == null;

    /// <summary>
    /// Returns the names in child order, without sorting. "Managers" must exist, otherwise the call
    /// fails with a null reference.
    /// </summary>
    private static List<string> GetManagerNames()
    {
        Transform managers = SceneObject.Find("Managers")!.Transform;
        return [.. Enumerable.Range(0, managers.ChildCount).Select(i => managers.GetChild(i).Name)];
    }

    /// <summary>Returns the names of the client's persistent objects that exist.</summary>
    private static IEnumerable<string> GetRootNames()
    {
        // Only these names are looked up, so any other root object goes unnoticed. The result
        // follows the order of this array, not of the scene, and expected lists must do the same.
        string[] names =
            ["Managers", "Models", "Pools", "EffectContainer", "GamePools", "AudioBgm", "EventSystem", "Canvas"];
        return names.Where(name => SceneObject.Find(name) != null);
    }

    private sealed class RaiseFlowNodeDone(long id, string name) : KxCoroutine.IQueueCmd
    {
        public void Execute() => GlobalContext.eventDispatcher.Execute(KxEventType.OnFlowNodeDone, id, name);
    }
}

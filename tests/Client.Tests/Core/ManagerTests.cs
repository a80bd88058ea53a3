using Engine;

namespace Kestrun.Tests.Core;

public sealed class ManagerTests : WorldTest
{
    [Fact]
    public void A_manager_is_ready_at_its_first_use_and_outlives_scenes()
    {
        Assert.False(Probe.Exists);
        Assert.Equal("init", Assert.Single(Probe.Instance.Calls));
        SceneObject home = SceneObject.Find("Managers/Kestrun.Tests.Core.ManagerTests+Probe")!;
        Assert.Same(Probe.Instance, home.GetComponent<Probe>());

        Scenes.Define("next", () => { });
        Scenes.Load("next");
        Step(2);
        Assert.Equal(["init", "loop", "loop"], Probe.Instance.Calls);
    }

    [Fact]
    public void A_manager_made_anew_in_the_frame_of_its_end_stays()
    {
        Probe old = Probe.Instance;
        old.Destroy();
        Probe next = Probe.Instance;
        Assert.NotSame(old, next);
        Step(2);
        Assert.Equal(["init", "uninit"], old.Calls);
        Assert.Same(next, Probe.Instance);

        FrameProbe oldFrame = FrameProbe.Instance;
        oldFrame.Delete();
        FrameProbe nextFrame = FrameProbe.Instance;
        Assert.NotSame(oldFrame, nextFrame);
        Step();
        Assert.Same(nextFrame, FrameProbe.Instance);
    }

    [Fact]
    public void A_second_one_in_a_scene_does_not_take_the_real_one_with_it()
    {
        Probe real = Probe.Instance;
        var other = new SceneObject("other").AddComponent<Probe>();
        EngineObject.DestroyNow(other.SceneObject);
        Assert.Equal(["init", "uninit"], other.Calls);
        Assert.Same(real, Probe.Instance);
        Assert.Equal(["init"], real.Calls);
    }

    [Fact]
    public void A_frame_loop_runs_every_so_many_frames_that_are_not_paused()
    {
        FrameProbe probe = FrameProbe.Instance;
        Assert.Empty(probe.Loops);
        probe.ChangeFramePeriod(3);
        probe.ChangeFramePeriod(0);
        Step(2);
        probe.DoPauseLoop(true);
        Step(2);
        probe.DoPauseLoop(false);
        Step(4);
        Assert.Equal(["init", "loop", "late", "loop", "late"], probe.Loops);
        Assert.Equal(3 / 30f, probe.GetDeltaTime(), 3);
    }

    [Fact]
    public void Steps_are_as_exact_after_days_as_at_first()
    {
        FrameProbe probe = FrameProbe.Instance;
        Step(1, 3 * 24 * 60 * 60);
        for (int i = 0; i < 5; i++)
        {
            Step(1, 0.02f);
            Assert.Equal(0.02f, probe.GetDeltaTime(), 5);
        }
    }

    [Fact]
    public void A_controller_starts_over_and_knows_when_a_reply_is_late()
    {
        var registered = new List<string>();
        var controller = new Controller(registered);
        Assert.Equal(["reply"], registered);
        controller.GoToNext();
        controller.GoToStep(5);
        Assert.Equal(1, controller.Step);
        controller.DoReset();
        Assert.Equal(0, controller.Step);

        Step(1, FlowController.OVER_TIME + 1);
        Assert.True(controller.CheckTimeout(FlowController.OVER_TIME));
        Assert.False(controller.CheckTimeout(FlowController.OVER_TIME + 9));
        GlobalConstant.IS_NETWORK = false;
        Assert.False(controller.CheckTimeout(FlowController.OVER_TIME));
    }

    [Fact]
    public void Who_has_ended_hears_nothing_more()
    {
        GlobalContext.eventDispatcher = EventDispatcher.Instance;
        Probe manager = Probe.Instance;
        FrameProbe frames = FrameProbe.Instance;
        var script = new SceneObject("script").AddComponent<ScriptProbe>();
        manager.Listen();
        frames.Listen();
        script.Listen();
        GlobalContext.eventDispatcher.Execute(KxEventType.OnErrorCode, 1);
        manager.Destroy();
        frames.Destroy();
        EngineObject.DestroyNow(script);
        GlobalContext.eventDispatcher.Execute(KxEventType.OnErrorCode, 2);

        Assert.Equal(["init", "heard 1", "uninit"], manager.Calls);
        Assert.Equal(["heard 1"], frames.Loops);
        Assert.Equal(["heard 1"], script.Calls);
    }

    private sealed class Probe : KxSingleton<Probe>
    {
        public List<string> Calls { get; } = [];
        public override void Init() => Calls.Add("init");
        public override void Loop() => Calls.Add("loop");
        public override void Uninit() => Calls.Add("uninit");
        public void Listen() => events.Listen(KxEventType.OnErrorCode, (long code) => Calls.Add($"heard {code}"));
    }

    private sealed class ScriptProbe : ScriptBehaviour
    {
        public List<string> Calls { get; } = [];
        public void Listen() => events.Listen(KxEventType.OnErrorCode, (long code) => Calls.Add($"heard {code}"));
    }

    private sealed class FrameProbe : FrameSingleton<FrameProbe>
    {
        public List<string> Loops { get; } = [];

        public override void Init()
        {
            base.Init();
            Loops.Add("init");
        }

        public override void Loop() => Loops.Add("loop");
        public override void LateLoop() => Loops.Add("late");
        public void Listen() => events.Listen(KxEventType.OnErrorCode, (long code) => Loops.Add($"heard {code}"));
    }

    private sealed class Controller(List<string> registered) : FlowController
    {
        public int Step => mStep;
        public override void DoProto() => registered.Add("reply");
        public override bool CanGoToStep(int step) => step < 5;
    }
}

/*
 * Checks the life of managers built on KxSingleton and FrameSingleton, the steps and timeouts of
 * FlowController, and the end of event subscriptions. The private classes at the end record their
 * callbacks in Calls, and the tests compare that list after running frames with Step. Reading
 * Instance creates a manager if there is none, so the place where a test first reads it is part of
 * the test. Several tests end one manager and create the next within a frame, because the old
 * object is destroyed only at the end of that frame.
 */
using Engine;

namespace Kestrun.Tests.Core;

public sealed class ManagerTests : WorldTest
{
    [Fact]
    public void A_manager_is_created_at_its_first_use_and_survives_scene_changes()
    {
        // Must come before the first use of Instance, which would create the manager.
        Assert.False(TestManager.Exists);
        Assert.Equal(["init"], TestManager.Instance.Calls);
        // The object is named after the full type name, in which .NET separates a nested class
        // from its outer class with a plus sign.
        SceneObject managerObject = SceneObject.Find("Managers/Kestrun.Tests.Core.ManagerTests+TestManager")!;
        Assert.Same(TestManager.Instance, managerObject.GetComponent<TestManager>());

        Scenes.Define("next", () => { });
        Scenes.Load("next");
        Step(2);
        // One "loop" per frame and a single "init" show that the manager was carried over into the
        // new scene, not created again.
        Assert.Equal(["init", "loop", "loop"], TestManager.Instance.Calls);
    }

    /// <summary>The object of the old manager is destroyed at the end of the frame, when the new one already exists.</summary>
    [Fact]
    public void A_manager_that_is_created_in_the_frame_in_which_the_old_one_ended_stays()
    {
        TestManager oldManager = TestManager.Instance;
        oldManager.Destroy();
        TestManager newManager = TestManager.Instance;
        Assert.NotSame(oldManager, newManager);

        Step();

        // The old manager has no "loop", because it ended before a frame ran.
        Assert.Equal(["init", "uninit"], oldManager.Calls);
        Assert.Same(newManager, TestManager.Instance);
    }

    /// <summary>Managers whose loop can skip frames have another base class. Delete ends them at the end of the frame.</summary>
    [Fact]
    public void A_frame_manager_that_is_created_in_the_frame_in_which_the_old_one_ended_stays()
    {
        TestFrameManager oldManager = TestFrameManager.Instance;
        oldManager.Delete();
        TestFrameManager newManager = TestFrameManager.Instance;
        Assert.NotSame(oldManager, newManager);

        Step();

        Assert.Same(newManager, TestFrameManager.Instance);
    }

    [Fact]
    public void The_end_of_a_second_instance_in_a_scene_does_not_end_the_manager()
    {
        TestManager manager = TestManager.Instance;
        // AddComponent bypasses Instance. The second object still gets its own "init" and
        // "uninit", but must not take the place of the manager.
        TestManager secondInstance = new SceneObject("other").AddComponent<TestManager>();

        EngineObject.DestroyNow(secondInstance.SceneObject);

        Assert.Equal(["init", "uninit"], secondInstance.Calls);
        Assert.Same(manager, TestManager.Instance);
        Assert.Equal(["init"], manager.Calls);
    }

    [Fact]
    public void A_frame_period_of_three_runs_the_loop_in_every_third_frame_without_the_paused_ones()
    {
        const float FRAME_SECONDS = 1 / 30f;
        TestFrameManager manager = TestFrameManager.Instance;
        // Creating a frame manager doesn't call Init yet. "init" appears only once frames run,
        // unlike with KxSingleton, where it is recorded at the first use.
        Assert.Empty(manager.Calls);
        manager.ChangeFramePeriod(3);
        // A period of 0 is ignored.
        manager.ChangeFramePeriod(0);

        Step(frames: 2, seconds: FRAME_SECONDS);
        // Two frames have been counted so far. The two paused ones don't count, so the next four
        // are numbers 3 to 6, and the loop runs in 3 and 6.
        manager.DoPauseLoop(true);
        Step(frames: 2, seconds: FRAME_SECONDS);
        manager.DoPauseLoop(false);
        Step(frames: 4, seconds: FRAME_SECONDS);

        // The loop runs in the third and the sixth frame.
        Assert.Equal(["init", "loop", "late loop", "loop", "late loop"], manager.Calls);
        // The delta time covers the three counted frames since the last loop, about 0.1 seconds,
        // and not just the last frame.
        Assert.Equal(3 * FRAME_SECONDS, manager.GetDeltaTime(), precision: 3);
    }

    [Fact]
    public void The_time_between_two_frames_is_exact_even_after_three_days()
    {
        // At 259,200 seconds, neighbouring float values are 1/64 second (0.015625) apart.
        // Subtracting two such times could never give 0.02, so this fails if the frame time is
        // derived from float totals.
        const float THREE_DAYS = 3 * 24 * 60 * 60;
        const float FRAME_SECONDS = 0.02f;
        TestFrameManager manager = TestFrameManager.Instance;
        Step(seconds: THREE_DAYS);

        for (int i = 0; i < 5; i++)
        {
            Step(seconds: FRAME_SECONDS);
            Assert.Equal(FRAME_SECONDS, manager.GetDeltaTime(), precision: 5);
        }
    }

    [Fact]
    public void A_flow_controller_registers_its_replies_and_goes_only_to_allowed_steps()
    {
        var controller = new TestController();
        // Nothing here calls DoProto, so creating the controller must have done it.
        Assert.True(controller.HasRegisteredReplies);

        controller.GoToNext();
        controller.GoToStep(TestController.FORBIDDEN_STEP);
        // GoToNext leads from step 0 to 1. CanGoToStep then refuses step 5, and the controller
        // stays where it is.
        Assert.Equal(1, controller.Step);

        controller.DoReset();
        Assert.Equal(0, controller.Step);
    }

    [Fact]
    public void A_flow_controller_reports_a_timeout_only_online()
    {
        var controller = new TestController();

        Step(seconds: FlowController.OVER_TIME + 1);

        // OVER_TIME + 1 seconds have passed, which exceeds the first limit but not the second one
        // of OVER_TIME + 9.
        Assert.True(controller.CheckTimeout(FlowController.OVER_TIME));
        Assert.False(controller.CheckTimeout(FlowController.OVER_TIME + 9));
        // The limit is the one that was exceeded above, so only this switch can change the answer.
        GlobalConstant.IS_NETWORK = false;
        Assert.False(controller.CheckTimeout(FlowController.OVER_TIME));
    }

    [Fact]
    public void Managers_and_scripts_receive_no_events_after_their_end()
    {
        // No context is initialized in this test, so the dispatcher has to be set by hand before
        // it is used below.
        GlobalContext.eventDispatcher = EventDispatcher.Instance;
        TestManager manager = TestManager.Instance;
        TestFrameManager frameManager = TestFrameManager.Instance;
        var script = new SceneObject("script").AddComponent<TestScript>();
        manager.Listen();
        frameManager.Listen();
        script.Listen();
        GlobalContext.eventDispatcher.Execute(KxEventType.OnErrorCode, 1);

        // Each listener ends in its own way, and none unregisters its handler itself. The
        // subscriptions made through the inherited events member must end with their owner.
        manager.Destroy();
        frameManager.Destroy();
        EngineObject.DestroyNow(script);
        GlobalContext.eventDispatcher.Execute(KxEventType.OnErrorCode, 2);

        // Only the first manager also records its start and its end.
        Assert.Equal(["init", "event 1", "uninit"], manager.Calls);
        // There is no "init" here, because no frame has run since the frame manager was created.
        Assert.Equal(["event 1"], frameManager.Calls);
        Assert.Equal(["event 1"], script.Calls);
    }

    private sealed class TestManager : KxSingleton<TestManager>
    {
        public List<string> Calls { get; } = [];
        public override void Init() => Calls.Add("init");
        public override void Loop() => Calls.Add("loop");
        public override void Uninit() => Calls.Add("uninit");
        public void Listen() => events.Listen(KxEventType.OnErrorCode, (long code) => Calls.Add($"event {code}"));
    }

    private sealed class TestScript : ScriptBehaviour
    {
        public List<string> Calls { get; } = [];
        public void Listen() => events.Listen(KxEventType.OnErrorCode, (long code) => Calls.Add($"event {code}"));
    }

    private sealed class TestFrameManager : FrameSingleton<TestFrameManager>
    {
        public List<string> Calls { get; } = [];

        public override void Init()
        {
            base.Init();
            Calls.Add("init");
        }

        public override void Loop() => Calls.Add("loop");
        public override void LateLoop() => Calls.Add("late loop");
        public void Listen() => events.Listen(KxEventType.OnErrorCode, (long code) => Calls.Add($"event {code}"));
    }

    private sealed class TestController : FlowController
    {
        public const int FORBIDDEN_STEP = 5;

        /// <summary>
        /// Makes the inherited step readable for the tests.
        /// </summary>
        public int Step => mStep;
        public bool HasRegisteredReplies { get; private set; }
        public override void DoProto() => HasRegisteredReplies = true;
        public override bool CanGoToStep(int step) => step != FORBIDDEN_STEP;
    }
}

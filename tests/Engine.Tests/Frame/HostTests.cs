/*
 * Tests the frame loop of the host: the order of hooks, the clocks, fixed steps, quitting,
 * disposal and components that fail. Most tests add a HookRecorder, whose hooks write their names
 * to the shared list mCalls, then run frames and compare or count the entries. Tests of the clocks
 * read Time directly. The base class supplies a running host, which Step advances by a given
 * number of frames of a given length.
 */
using System.Collections;
using Xunit;

namespace Engine.Tests.Frame;

public sealed class HostTests : WorldTest
{
    /// <summary>The names of the hooks and other methods that have run, in order.</summary>
    private static readonly List<string> mCalls = [];

    /// <summary>
    /// The list is static and outlives the instance that xUnit creates for each test, so entries of
    /// an earlier test must be removed first.
    /// </summary>
    public HostTests() => mCalls.Clear();

    private static HookRecorder AddRecorder() => new SceneObject("recorder").AddComponent<HookRecorder>();

    private static int CountCalls(string name) => mCalls.Count(call => call == name);

    [Fact]
    public void A_frame_runs_its_parts_in_a_fixed_order()
    {
        HookRecorder recorder = AddRecorder();
        // With a period of 1 second, the call happens once in this short frame.
        recorder.CallRepeatedly(delay: 0, period: 1, () => mCalls.Add("repeat"));
        // The routine runs to its first yield right here and records nothing yet. Its two entries
        // then show both points of the frame at which routines continue.
        recorder.StartRoutine(RunRoutine());

        // This is enough time for two fixed steps of 0.02 seconds.
        Step(1, seconds: 0.04f);

        Assert.Equal("start fixed fixed frame repeat routine late gui frame-end", string.Join(' ', mCalls));

        static IEnumerator RunRoutine()
        {
            yield return null;
            mCalls.Add("routine");
            yield return Wait.FrameEnd;
            mCalls.Add("frame-end");
        }
    }

    [Fact]
    public void The_time_scale_changes_the_game_time_but_not_the_real_time()
    {
        Step(2, seconds: 0.25f);
        Time.Scale = 2;
        Step(1, seconds: 0.25f);

        // The third frame counts double for the game time: 0.25 × 2 = 0.5. All these numbers are
        // exact in binary, so they can be compared without a tolerance.
        Assert.Equal(0.25 + 0.25 + 0.5, Time.ExactNow);
        Assert.Equal(0.5f, Time.Delta);
        Assert.Equal(0.75, Time.RealNow);
        Assert.Equal(0.25f, Time.RealDelta);
        Assert.Equal(3, Time.Frame);
    }

    /// <summary>With such a scale, the clocks would have no usable time any more after a single frame.</summary>
    [Theory]
    [InlineData(float.NaN)]
    [InlineData(-1)]
    [InlineData(1e30f)]
    public void Invalid_time_scales_are_rejected(float scale)
    {
        Assert.Throws<ArgumentOutOfRangeException>(() => Time.Scale = scale);

        // The rejected value must leave the scale at 1, so two frames of 0.25 seconds give 0.5.
        Step(2, seconds: 0.25f);
        Assert.Equal(0.5, Time.ExactNow);
    }

    [Fact]
    public void Fixed_steps_do_not_depend_on_the_frame_rate()
    {
        AddRecorder();

        // A frame is half as long as a fixed step here, so time must be carried over from frame to
        // frame until a step is due.
        Step(100, seconds: 0.01f);

        // One second has 50 steps of 0.02 seconds.
        Assert.Equal(50, CountCalls("fixed"));
    }

    /// <summary>
    /// With very short steps, a frame would never finish them all. With very long ones, the time until the next step
    /// would be lost in rounding errors.
    /// </summary>
    [Theory]
    [InlineData(float.NaN)]
    [InlineData(-1)]
    [InlineData(1e-9f)]
    [InlineData(1e30f)]
    public void Invalid_lengths_of_fixed_steps_are_rejected(float seconds)
    {
        AddRecorder();

        Assert.Throws<ArgumentOutOfRangeException>(() => Time.FixedDelta = seconds);

        // The steps still take 0.02 seconds.
        Step(1, seconds: 0.04f);
        Assert.Equal(2, CountCalls("fixed"));
    }

    [Fact]
    public void Quit_hooks_run_once()
    {
        AddRecorder();
        Step();

        App.Quit();
        // Two frames follow, so that a hook that ran again in a later frame would be counted.
        Step(2);

        Assert.Equal(1, CountCalls("quit"));
    }

    [Fact]
    public void Pause_hooks_receive_whether_the_game_is_paused()
    {
        AddRecorder();
        Step();
        // Removes the entries of the first frame, such as "start", so that the list can be
        // compared as a whole.
        mCalls.Clear();

        Behaviours.RunAppPause(paused: true);
        Behaviours.RunAppPause(paused: false);

        Assert.Equal(["pause True", "pause False"], mCalls);
    }

    [Fact]
    public void Run_returns_when_the_application_quits()
    {
        Time.TargetRate = 0;
        // Run blocks until the application quits, so the request has to come from inside a frame.
        // StartRoutine itself reaches the first of the three yields, and the frames 1, 2 and 3
        // each continue after one of them.
        AddRecorder().StartRoutine(QuitInThirdFrame());

        Host.Run();

        Assert.Equal(3, Time.Frame);
        Assert.Equal("quit", mCalls[^1]);

        static IEnumerator QuitInThirdFrame()
        {
            for (int i = 0; i < 3; i++)
                yield return null;
            App.Quit();
        }
    }

    /// <summary>
    /// The base class already holds a host, so a second one is refused while that one exists.
    /// </summary>
    [Fact]
    public void There_can_be_only_one_host() => Assert.Throws<InvalidOperationException>(() => new Host(new()));

    [Fact]
    public void Disposing_the_host_resets_the_engine()
    {
        // Even an object that is marked as persistent must be destroyed together with the host.
        EngineObject.Persist(AddRecorder());
        Time.Scale = 3;
        Layers.Define(3, "Entity");

        Host.Dispose();
        // There is no "start" because that hook waits for the first frame, and none has run.
        Assert.Equal(["destroyed"], mCalls);

        // This succeeds only because the first host has been disposed. The new one must show none
        // of the values set above.
        using var next = new Host(new());
        Assert.Null(SceneObject.Find("recorder"));
        Assert.Equal(1, Time.Scale);
        Assert.Equal(0, Time.Frame);
        Assert.Equal(-1, Layers.IndexOf("Entity"));
        Assert.Equal("", Scenes.ActiveName);
    }

    [Fact]
    public void Components_that_fail_in_every_frame_are_disabled_and_the_others_continue()
    {
        ParticleSystem failingParticles = new SceneObject("failing").AddComponent<ParticleSystem>();
        // The assignment itself succeeds. The exception comes later, when a frame uses the list.
        failingParticles.Bursts = null!;
        ParticleSystem goodParticles = new SceneObject("good").AddComponent<ParticleSystem>();
        // The clip has a curve with a time but without a value for it.
        AnimationPlayer failingPlayer = new SceneObject("player").AddComponent<AnimationPlayer>();
        failingPlayer.AddClip(new("empty", WrapMode.Loop, [new("", CurveKind.Position, [0], [])]), "empty");
        failingPlayer.PlayClip("empty");

        // In these 1.3 seconds, a working system emits about 13 particles.
        Step(40);

        // Each failing component is switched off at its first exception, so 40 frames don't lead
        // to 40 log entries.
        Assert.False(failingParticles.Enabled);
        Assert.False(failingPlayer.Enabled);
        Assert.True(goodParticles.Enabled);
        Assert.InRange(goodParticles.ParticleCount, 10, 15);
        // For each of the two, the log has the exception and a line that says that the component is switched off.
        Assert.Equal(4, Errors.Count);
        Assert.Equal(2, Errors.Count(line => line.Contains("switched off")));
    }

    [Fact]
    public void Frames_with_hooks_routines_and_repeats_allocate_nothing()
    {
        for (int i = 0; i < 100; i++)
        {
            MovingBehaviour moving = new SceneObject("moving").AddComponent<MovingBehaviour>();
            moving.StartRoutine(WaitForever());
            moving.CallRepeatedly(delay: 0, period: 0, static () => { });
        }

        // The objects, iterators and delegates were created above, outside the measurement. With a
        // period of 0, the repeated calls also run in each measured frame.
        Allocations.AssertNone(() => Host.Step());

        static IEnumerator WaitForever()
        {
            while (true)
                yield return null;
        }
    }

    /// <summary>
    /// Changes its transform in two hooks, so that the test for allocations covers moving and
    /// rotating as well as the calls of the hooks.
    /// </summary>
    private sealed class MovingBehaviour : Behaviour
    {
        protected internal override void OnFrame() => Transform.Position += Vector3.UnitX * Time.Delta;
        protected internal override void OnLate() => Transform.Rotate(Vector3.UnitY, 1);
    }

    /// <summary>
    /// Records each hook under a short name. The tests compare these texts literally, so a changed
    /// name must be changed there too.
    /// </summary>
    private sealed class HookRecorder : Behaviour
    {
        protected internal override void OnStart() => mCalls.Add("start");
        protected internal override void OnFixedStep() => mCalls.Add("fixed");
        protected internal override void OnFrame() => mCalls.Add("frame");
        protected internal override void OnLate() => mCalls.Add("late");
        protected internal override void OnGui() => mCalls.Add("gui");
        protected internal override void OnAppPause(bool paused) => mCalls.Add($"pause {paused}");
        protected internal override void OnAppQuit() => mCalls.Add("quit");
        protected internal override void OnDestroyed() => mCalls.Add("destroyed");
    }
}

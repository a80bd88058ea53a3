using System.Collections;
using Xunit;

namespace Engine.Tests.Frame;

public sealed class HostTests : WorldTest
{
    private static readonly List<string> mNotes = [];

    public HostTests() => mNotes.Clear();

    [Fact]
    public void A_frame_runs_its_parts_in_order()
    {
        var all = new SceneObject("all").AddComponent<Everything>();
        all.CallRepeatedly(0, 1, () => mNotes.Add("repeat"));
        all.StartRoutine(Steps());
        Step(1, 0.04f);
        Assert.Equal("start fixed fixed frame repeat routine late gui end", string.Join(' ', mNotes));

        static IEnumerator Steps()
        {
            yield return null;
            mNotes.Add("routine");
            yield return Wait.FrameEnd;
            mNotes.Add("end");
        }
    }

    [Fact]
    public void Clocks_move_by_what_the_step_says()
    {
        Step(2, 0.25f);
        Time.Scale = 2;
        Step(1, 0.25f);
        Assert.Equal((1.0, 0.5f, 0.75, 0.25f, 3), (Time.ExactNow, Time.Delta, Time.RealNow, Time.RealDelta, Time.Frame));
    }

    /// <summary>After one frame at such a pace no clock would tell any time again.</summary>
    [Theory]
    [InlineData(float.NaN)]
    [InlineData(-1)]
    [InlineData(1e30f)]
    public void Time_takes_no_pace_at_which_it_would_be_lost(float pace)
    {
        Assert.Throws<ArgumentOutOfRangeException>(() => Time.Scale = pace);
        Step(2, 0.25f);
        Assert.Equal(0.5, Time.ExactNow);
    }

    [Fact]
    public void Fixed_steps_keep_their_own_rate()
    {
        new SceneObject("all").AddComponent<Everything>();
        Step(100, 0.01f);
        Assert.Equal(50, mNotes.Count(note => note == "fixed"));
    }

    /// <summary>Of the shortest ones a frame would never see the end, and the longest would leave as many behind for later.</summary>
    [Theory]
    [InlineData(float.NaN)]
    [InlineData(-1)]
    [InlineData(1e-9f)]
    [InlineData(1e30f)]
    public void Fixed_steps_take_no_time_that_would_hold_up_the_game(float seconds)
    {
        new SceneObject("all").AddComponent<Everything>();
        Assert.Throws<ArgumentOutOfRangeException>(() => Time.FixedDelta = seconds);
        Step(1, 0.04f);
        Assert.Equal(2, mNotes.Count(note => note == "fixed"));
    }

    [Fact]
    public void Quit_hooks_run_once_after_the_frame()
    {
        new SceneObject("all").AddComponent<Everything>();
        Step();
        App.Quit();
        Step(2);
        Assert.Equal(1, mNotes.Count(note => note == "quit"));
    }

    [Fact]
    public void Behaviours_hear_of_a_pause()
    {
        new SceneObject("all").AddComponent<Everything>();
        Step();
        mNotes.Clear();
        Behaviours.RunAppPause(true);
        Behaviours.RunAppPause(false);
        Assert.Equal(["pause True", "pause False"], mNotes);
    }

    [Fact]
    public void Running_goes_on_until_the_application_quits()
    {
        Time.TargetRate = 0;
        new SceneObject("all").AddComponent<Everything>().StartRoutine(QuitLater());
        Host.Run();
        Assert.Equal(3, Time.Frame);
        Assert.Equal("quit", mNotes[^1]);

        static IEnumerator QuitLater()
        {
            for (int i = 0; i < 3; i++)
                yield return null;
            App.Quit();
        }
    }

    [Fact]
    public void A_disposed_host_leaves_nothing_behind()
    {
        EngineObject.Persist(new SceneObject("all", typeof(Everything)));
        Time.Scale = 3;
        Layers.Define(3, "Entity");
        Assert.Throws<InvalidOperationException>(() => new Host(new()));
        Host.Dispose();
        Assert.Equal(["destroyed"], mNotes);
        using var next = new Host(new());
        Assert.Null(SceneObject.Find("all"));
        Assert.Equal((1, 0, -1, ""), (Time.Scale, Time.Frame, Layers.IndexOf("Entity"), Scenes.ActiveName));
    }

    [Fact]
    public void One_that_fails_in_every_frame_is_switched_off_and_the_others_go_on()
    {
        ParticleSystem broken = new SceneObject("broken").AddComponent<ParticleSystem>();
        ParticleSystem sound = new SceneObject("sound").AddComponent<ParticleSystem>();
        AnimationPlayer player = new SceneObject("player").AddComponent<AnimationPlayer>();
        broken.Bursts = null!;
        player.AddClip(new("empty", WrapMode.Loop, [new("", CurveKind.Position, [0], [])]), "empty");
        player.PlayClip("empty");
        Step(40);
        Assert.Equal((false, true, false), (broken.Enabled, sound.Enabled, player.Enabled));
        Assert.InRange(sound.ParticleCount, 10, 15);
        // What went wrong, and that it won't be tried any more, for each of the two.
        Assert.Equal(4, Errors.Count);
        Assert.Equal(2, Errors.Count(line => line.Contains("switched off")));
    }

    [Fact]
    public void A_steady_frame_allocates_nothing()
    {
        for (int i = 0; i < 100; i++)
        {
            Mover mover = new SceneObject("mover").AddComponent<Mover>();
            mover.StartRoutine(Idle());
            mover.CallRepeatedly(0, 0, static () => { });
        }
        Allocations.AssertNone(() => Host.Step());

        static IEnumerator Idle()
        {
            while (true)
                yield return null;
        }
    }

    private sealed class Mover : Behaviour
    {
        protected internal override void OnFrame() => Transform.Position += Vector3.UnitX * Time.Delta;
        protected internal override void OnLate() => Transform.Rotate(Vector3.UnitY, 1);
    }

    private sealed class Everything : Behaviour
    {
        protected internal override void OnStart() => mNotes.Add("start");
        protected internal override void OnFixed() => mNotes.Add("fixed");
        protected internal override void OnFrame() => mNotes.Add("frame");
        protected internal override void OnLate() => mNotes.Add("late");
        protected internal override void OnGui() => mNotes.Add("gui");
        protected internal override void OnAppPause(bool paused) => mNotes.Add($"pause {paused}");
        protected internal override void OnAppQuit() => mNotes.Add("quit");
        protected internal override void OnDestroyed() => mNotes.Add("destroyed");
    }
}

using System.Collections;
using Xunit;

namespace Engine.Tests.Frame;

public sealed class RoutineTests : WorldTest
{
    private readonly Runner mRunner = new SceneObject("runner").AddComponent<Runner>();
    private readonly List<string> mNotes = [];

    [Fact]
    public void A_routine_runs_at_once_to_its_first_wait_and_then_one_step_a_frame()
    {
        Routine routine = mRunner.StartRoutine(Steps());
        AssertNotes("1");
        Step();
        AssertNotes("2");
        Step();
        AssertNotes("3 end");
        Assert.True(routine.IsDone);

        IEnumerator Steps()
        {
            using var end = new Note(this, "end");
            Write("1");
            yield return null;
            Write("2");
            yield return null;
            Write("3");
        }
    }

    [Fact]
    public void Waits_last_as_long_as_they_say_on_their_clock()
    {
        mRunner.StartRoutine(Waiting("game", Wait.Seconds(0.5f)));
        mRunner.StartRoutine(Waiting("real", Wait.RealSeconds(0.5f)));
        var request = new Request();
        mRunner.StartRoutine(Waiting("request", request));
        Time.Scale = 0.5f;
        Step(4, 0.1f);
        AssertNotes("");
        Step(1, 0.1f);
        AssertNotes("real");
        request.IsDone = true;
        Step(4, 0.1f);
        AssertNotes("request");
        Step(1, 0.1f);
        AssertNotes("game");

        IEnumerator Waiting(string name, object wait)
        {
            yield return wait;
            Write(name);
        }
    }

    [Fact]
    public void The_frames_end_comes_after_the_late_hooks_and_once_a_frame()
    {
        mRunner.Late = () => Write("late");
        mRunner.StartRoutine(Steps());
        AssertNotes("");
        Step();
        AssertNotes("late end1");
        Step();
        AssertNotes("late end2");
        Step();
        AssertNotes("next late");

        IEnumerator Steps()
        {
            yield return Wait.FrameEnd;
            Write("end1");
            yield return Wait.FrameEnd;
            Write("end2");
            yield return null;
            Write("next");
        }
    }

    /// <summary>However the other one ends: by itself, stopped from outside, by an exception, with its behaviour.</summary>
    [Theory]
    [InlineData("ends")]
    [InlineData("throws")]
    [InlineData("is stopped late")]
    [InlineData("is destroyed late")]
    public void Who_waits_for_a_routine_goes_on_in_the_frame_in_which_that_one_ends(string how)
    {
        var other = new SceneObject("other").AddComponent<Runner>();
        // The waiting one stands in front of the other: its turn has passed when that one ends.
        Routine? inner = null;
        mRunner.StartRoutine(Outer());
        inner = other.StartRoutine(Inner());
        Step();
        mRunner.Late = () =>
        {
            if (how == "is stopped late")
                other.StopRoutine(inner);
            if (how == "is destroyed late")
                EngineObject.Destroy(other.SceneObject);
        };
        Step();
        AssertNotes("cleaned after");
        if (how == "throws")
            Assert.Equal(["InvalidOperationException: x"], Errors);

        IEnumerator Outer()
        {
            yield return null;
            yield return inner;
            Write("after");
        }

        IEnumerator Inner()
        {
            using var clean = new Note(this, "cleaned");
            yield return null;
            yield return null;
            if (how == "throws")
                throw new InvalidOperationException("x");
            if (how.StartsWith("is", StringComparison.Ordinal))
                yield return Wait.Seconds(1000);
        }
    }

    [Fact]
    public void Nested_iterators_cost_no_frame_of_their_own_and_what_is_over_is_not_waited_for()
    {
        mRunner.StartRoutine(Outer());
        AssertNotes("a b");
        Step();
        AssertNotes("c d e");

        IEnumerator Outer()
        {
            Write("a");
            yield return Inner();
            Write("d");
            yield return mRunner.StartRoutine(Nothing());
            yield return new Request { IsDone = true };
            Write("e");
        }

        IEnumerator Inner()
        {
            Write("b");
            yield return null;
            Write("c");
        }

        static IEnumerator Nothing()
        {
            yield break;
        }
    }

    [Fact]
    public void Stopping_disposes_the_iterator_and_its_nested_ones()
    {
        var other = new SceneObject("other").AddComponent<Runner>();
        Routine? routine = mRunner.StartRoutine(Outer(stopsItself: false));
        mRunner.StopRoutine(routine);
        AssertNotes("inner outer");
        Assert.True(routine.IsDone);
        mRunner.StopRoutine(routine);

        mRunner.StartRoutine(Outer(stopsItself: false));
        EngineObject.Destroy(mRunner);
        AssertNotes("inner outer");
        Assert.True(mRunner.StartRoutine(Outer(stopsItself: false)).IsDone);

        routine = other.StartRoutine(Outer(stopsItself: true));
        Step();
        AssertNotes("stopped inner outer");

        IEnumerator Outer(bool stopsItself)
        {
            using var clean = new Note(this, "outer");
            yield return Inner(stopsItself);
            Write("never");
        }

        IEnumerator Inner(bool stopsItself)
        {
            using var clean = new Note(this, "inner");
            yield return null;
            if (stopsItself)
                other.StopRoutines();
            Write("stopped");
            yield return null;
            Write("never");
        }
    }

    [Fact]
    public void Routines_go_on_while_their_object_is_inactive()
    {
        mRunner.SceneObject.SetActive(false);
        mRunner.StartRoutine(Steps());
        Step();
        AssertNotes("1");

        IEnumerator Steps()
        {
            yield return null;
            Write("1");
        }
    }

    [Fact]
    public void Repeats_call_by_real_time_once_a_frame_at_most_and_survive_exceptions()
    {
        int calls = 0;
        Time.Scale = 0;
        Repeat repeat = mRunner.CallRepeatedly(0.2f, 0.1f, () =>
        {
            calls++;
            throw new InvalidOperationException("again");
        });
        Step(1, 0.1f);
        Assert.Equal(0, calls);
        Step(1, 0.1f);
        Assert.Equal(1, calls);
        Step(4, 0.05f);
        Assert.Equal(3, calls);
        Step(1, 10);
        Assert.Equal(4, calls);
        Step(1, 0.01f);
        Assert.Equal(4, calls);
        repeat.Cancel();
        Step(5, 1);
        Assert.Equal(4, calls);
        Assert.Equal(4, Errors.Count);

        mRunner.CallRepeatedly(0, 0, () => calls++);
        Step(3, 0.001f);
        Assert.Equal(7, calls);
        EngineObject.Destroy(mRunner);
        Step();
        Assert.Equal(7, calls);
    }

    private void Write(string note) => mNotes.Add(note);

    private void AssertNotes(string expected)
    {
        Assert.Equal(expected, string.Join(' ', mNotes));
        mNotes.Clear();
    }

    private sealed class Runner : Behaviour
    {
        public Action? Late { get; set; }
        protected internal override void OnLate() => Late?.Invoke();
    }

    private sealed class Request : AsyncRequest;

    private sealed class Note(RoutineTests test, string text) : IDisposable
    {
        public void Dispose() => test.Write(text);
    }
}

/*
 * Tests how routines and repeated calls are scheduled, stopped and cleaned up. A test starts
 * iterators on a Runner, advances frames with Step, and checks after each stage what has been
 * recorded. Iterators write to mRecorded through Record, and through a disposable in a using
 * statement, whose entry shows when the iterator was disposed. AssertRecorded compares all entries
 * in order and then clears them, so each check covers just the stage since the last one.
 */
using System.Collections;
using Xunit;

namespace Engine.Tests.Frame;

public sealed class RoutineTests : WorldTest
{
    private readonly Runner mRunner = new SceneObject("runner").AddComponent<Runner>();
    /// <summary>What the routines have recorded since the last call of <see cref="AssertRecorded"/>.</summary>
    private readonly List<string> mRecorded = [];

    [Fact]
    public void A_routine_runs_to_its_first_yield_at_once_and_to_the_next_one_in_each_frame()
    {
        Routine routine = mRunner.StartRoutine(Run());
        // The entry is there before any frame has run, because StartRoutine itself executes the
        // iterator up to its first yield.
        AssertRecorded("1");
        Step();
        AssertRecorded("2");
        Step();
        // The iterator leaves its using block when it ends, so the disposal follows the last entry
        // in the same frame.
        AssertRecorded("3 disposed");
        Assert.True(routine.IsDone);

        IEnumerator Run()
        {
            using IDisposable cleanup = RecordWhenDisposed("disposed");
            Record("1");
            yield return null;
            Record("2");
            yield return null;
            Record("3");
        }
    }

    [Fact]
    public void A_routine_can_wait_for_game_time_real_time_or_a_request()
    {
        var request = new Request();
        mRunner.StartRoutine(WaitAndRecord("game", Wait.Seconds(0.5f)));
        mRunner.StartRoutine(WaitAndRecord("real", Wait.RealSeconds(0.5f)));
        mRunner.StartRoutine(WaitAndRecord("request", request));

        // The game time passes at half speed, so 0.5 seconds of it take 10 frames of 0.1 seconds.
        Time.Scale = 0.5f;
        Step(4, seconds: 0.1f);
        AssertRecorded("");
        // This is the fifth frame: 0.5 seconds of real time have passed, but only 0.25 of game
        // time.
        Step(1, seconds: 0.1f);
        AssertRecorded("real");
        // The request is completed between two frames, so the routine notices it in the next one.
        request.IsDone = true;
        Step(4, seconds: 0.1f);
        AssertRecorded("request");
        Step(1, seconds: 0.1f);
        AssertRecorded("game");

        IEnumerator WaitAndRecord(string name, object wait)
        {
            yield return wait;
            Record(name);
        }
    }

    [Fact]
    public void A_wait_for_the_end_of_the_frame_ends_after_the_late_hooks()
    {
        mRunner.Late = () => Record("late");
        mRunner.StartRoutine(Run());
        AssertRecorded("");
        Step();
        AssertRecorded("late end1");
        // The second wait began at the end of a frame, so it lasts until the end of the next one.
        Step();
        AssertRecorded("late end2");
        // After a yield of null, the routine continues at its normal turn, which comes before the
        // late hooks. So "next" is recorded before "late".
        Step();
        AssertRecorded("next late");

        IEnumerator Run()
        {
            yield return Wait.FrameEnd;
            Record("end1");
            yield return Wait.FrameEnd;
            Record("end2");
            yield return null;
            Record("next");
        }
    }

    /// <summary>
    /// The ways in which the awaited routine can end. The first two happen during its own turn, the
    /// others from outside in the late hook, when the turns of all routines are over.
    /// </summary>
    public enum Ending { Normal, Exception, StopInLateHook, DestructionInLateHook }

    [Theory]
    [InlineData(Ending.Normal)]
    [InlineData(Ending.Exception)]
    [InlineData(Ending.StopInLateHook)]
    [InlineData(Ending.DestructionInLateHook)]
    public void A_routine_that_waits_for_another_one_continues_in_the_frame_in_which_that_one_ends(Ending ending)
    {
        // It has its own object, so that destroying it leaves the waiting routine of mRunner
        // alone.
        var other = new SceneObject("other").AddComponent<Runner>();
        // The waiting routine was started first. So in each frame, its turn is already over when the other one ends.
        Routine? inner = null;
        mRunner.StartRoutine(RunOuter());
        // RunOuter reads this variable only after its first yield, in the first frame, when it has
        // been assigned.
        inner = other.StartRoutine(RunInner());
        Step();
        // Set after the first frame, so that the hook acts in the second one, in which the inner
        // routine would also end by itself.
        mRunner.Late = () =>
        {
            if (ending == Ending.StopInLateHook)
                other.StopRoutine(inner);
            if (ending == Ending.DestructionInLateHook)
                EngineObject.Destroy(other.SceneObject);
        };

        Step();

        AssertRecorded("inner-disposed outer-continued");
        // The exception is logged and ends just the inner routine. The outer one continues as
        // after a normal end.
        if (ending == Ending.Exception)
            Assert.Equal(["InvalidOperationException: x"], Errors);

        IEnumerator RunOuter()
        {
            yield return null;
            yield return inner;
            Record("outer-continued");
        }

        IEnumerator RunInner()
        {
            using IDisposable cleanup = RecordWhenDisposed("inner-disposed");
            yield return null;
            yield return null;
            if (ending == Ending.Exception)
                throw new InvalidOperationException("x");
            // Keeps the routine waiting, so that only the late hook can end it.
            if (ending is Ending.StopInLateHook or Ending.DestructionInLateHook)
                yield return Wait.Seconds(1000);
        }
    }

    [Fact]
    public void Nested_iterators_and_finished_requests_do_not_delay_a_routine()
    {
        mRunner.StartRoutine(RunOuter());
        // A yielded iterator starts at once as part of the same routine, so "inner1" needs no
        // frame.
        AssertRecorded("outer1 inner1");
        Step();
        AssertRecorded("inner2 outer2 outer3");

        IEnumerator RunOuter()
        {
            Record("outer1");
            yield return RunInner();
            Record("outer2");
            // This routine is already done when it is yielded, like the request in the next line,
            // so "outer3" follows in the same frame as "outer2".
            yield return mRunner.StartRoutine(EndAtOnce());
            yield return new Request { IsDone = true };
            Record("outer3");
        }

        IEnumerator RunInner()
        {
            Record("inner1");
            yield return null;
            Record("inner2");
        }

        static IEnumerator EndAtOnce()
        {
            yield break;
        }
    }

    [Fact]
    public void Stopping_a_routine_or_destroying_its_behaviour_disposes_its_iterators()
    {
        Routine routine = mRunner.StartRoutine(RunOuter());
        mRunner.StopRoutine(routine);
        // Disposing a C# iterator runs its pending using blocks. The nested iterator comes first,
        // then the one that waits for it.
        AssertRecorded("inner-disposed outer-disposed");
        Assert.True(routine.IsDone);
        // Stopping it again has no effect.
        mRunner.StopRoutine(routine);
        AssertRecorded("");

        mRunner.StartRoutine(RunOuter());
        // The entries are checked without another frame, so the destruction must dispose the
        // iterators immediately.
        EngineObject.Destroy(mRunner);
        AssertRecorded("inner-disposed outer-disposed");
        // A destroyed behaviour can't start another routine.
        Assert.True(mRunner.StartRoutine(RunOuter()).IsDone);

        IEnumerator RunOuter()
        {
            using IDisposable cleanup = RecordWhenDisposed("outer-disposed");
            yield return RunInner();
            Record("never");
        }

        IEnumerator RunInner()
        {
            using IDisposable cleanup = RecordWhenDisposed("inner-disposed");
            yield return null;
            Record("never");
        }
    }

    [Fact]
    public void A_routine_that_stops_itself_ends_at_its_next_yield()
    {
        mRunner.StartRoutine(RunOuter());
        Step();
        AssertRecorded("stopped inner-disposed outer-disposed");

        IEnumerator RunOuter()
        {
            using IDisposable cleanup = RecordWhenDisposed("outer-disposed");
            yield return RunInner();
            Record("never");
        }

        IEnumerator RunInner()
        {
            using IDisposable cleanup = RecordWhenDisposed("inner-disposed");
            yield return null;
            // The iterator is still executing, so this call returns and "stopped" is recorded. The
            // next yield ends the routine, and both iterators are disposed there, the inner one
            // first.
            mRunner.StopRoutines();
            Record("stopped");
            yield return null;
            Record("never");
        }
    }

    [Fact]
    public void Routines_continue_while_their_object_is_inactive()
    {
        // The object is already inactive when the routine starts, so this covers starting as well
        // as continuing.
        mRunner.SceneObject.SetActive(false);
        mRunner.StartRoutine(Run());
        Step();
        AssertRecorded("continued");

        IEnumerator Run()
        {
            yield return null;
            Record("continued");
        }
    }

    [Fact]
    public void Repeated_calls_use_real_time_until_they_are_cancelled()
    {
        int callCount = 0;
        // The game time stands still.
        Time.Scale = 0;
        // The first call is due after 0.2 seconds, in the second frame, and the next ones at 0.3
        // and 0.4.
        Repeat repeat = mRunner.CallRepeatedly(delay: 0.2f, period: 0.1f, () => callCount++);

        Step(1, seconds: 0.1f);
        Assert.Equal(0, callCount);
        Step(1, seconds: 0.1f);
        Assert.Equal(1, callCount);
        // These 0.2 seconds are two periods.
        Step(4, seconds: 0.05f);
        Assert.Equal(3, callCount);

        repeat.Cancel();
        Step(5, seconds: 1);
        Assert.Equal(3, callCount);
    }

    [Fact]
    public void A_long_frame_has_only_one_repeated_call_and_the_next_one_follows_after_a_whole_period()
    {
        int callCount = 0;
        mRunner.CallRepeatedly(delay: 0.1f, period: 0.1f, () => callCount++);

        // This frame spans about 100 periods, but the missed calls are not made up for. The next
        // call is due 0.1 seconds after this frame, so 0.01 seconds are too short and another 0.1
        // are enough.
        Step(1, seconds: 10);
        Assert.Equal(1, callCount);

        Step(1, seconds: 0.01f);
        Assert.Equal(1, callCount);
        Step(1, seconds: 0.1f);
        Assert.Equal(2, callCount);
    }

    [Fact]
    public void Repeated_calls_continue_after_exceptions()
    {
        mRunner.CallRepeatedly(delay: 0, period: 0.1f, () => throw new InvalidOperationException("again"));

        Step(3, seconds: 0.1f);

        // One error for each of the three frames: an exception is logged but doesn't cancel the
        // repetition.
        Assert.Equal(3, Errors.Count);
    }

    [Fact]
    public void Repeated_calls_without_a_period_run_in_every_frame_until_the_behaviour_is_destroyed()
    {
        int callCount = 0;
        mRunner.CallRepeatedly(delay: 0, period: 0, () => callCount++);
        // Even frames of a millisecond get one call each, since a period of 0 is always over.
        Step(3, seconds: 0.001f);
        Assert.Equal(3, callCount);

        EngineObject.Destroy(mRunner);
        Step();
        Assert.Equal(3, callCount);
    }

    private void Record(string text) => mRecorded.Add(text);

    private RecordingDisposable RecordWhenDisposed(string text) => new(this, text);

    /// <summary>
    /// Clears the list after the comparison, so entries must be checked in the order in which the
    /// stages happen.
    /// </summary>
    private void AssertRecorded(string expected)
    {
        Assert.Equal(expected, string.Join(' ', mRecorded));
        mRecorded.Clear();
    }

    /// <summary>
    /// Owns the routines of the tests. Its late hook can be replaced during a test, and does
    /// nothing while none is set.
    /// </summary>
    private sealed class Runner : Behaviour
    {
        /// <summary>Called in the late hook.</summary>
        public Action? Late { get; set; }
        protected internal override void OnLate() => Late?.Invoke();
    }

    /// <summary>
    /// A request without any work behind it. A test completes it by setting IsDone.
    /// </summary>
    private sealed class Request : AsyncRequest;

    /// <summary>
    /// Used in the using statements of iterators, so its entry appears whether the iterator ends
    /// normally, throws or is disposed early.
    /// </summary>
    private sealed class RecordingDisposable(RoutineTests test, string text) : IDisposable
    {
        public void Dispose() => test.Record(text);
    }
}

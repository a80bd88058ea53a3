/*
 * Checks KxCoroutine, which runs queued commands, destroys objects and drives routines as frames
 * pass. The tests hand work to it, advance the frames with Step and compare what happened, mostly
 * through the log in mCalls. Reading Instance comes first, because Execute starts nothing without
 * a runner.
 */
using System.Collections;
using Engine;

namespace Kestrun.Tests.Core;

public sealed class CommandRunnerTests : WorldTest
{
    /// <summary>
    /// Logs the calls in their order. xUnit creates a new object for each test, so the log starts
    /// empty.
    /// </summary>
    private readonly List<string> mCalls = [];

    [Fact]
    public void Commands_from_another_thread_run_on_the_main_thread()
    {
        int mainThread = Environment.CurrentManagedThreadId;
        int commandThread = 0;
        // The runner is fetched on the main thread, so the other thread only adds to its queue.
        KxCoroutine runner = KxCoroutine.Instance;

        RunOnOtherThread(() => AddCommand(runner, () => commandThread = Environment.CurrentManagedThreadId));
        Step();

        Assert.Equal(mainThread, commandThread);
    }

    [Fact]
    public void A_frame_runs_one_command_that_can_wait_and_all_other_commands()
    {
        KxCoroutine runner = KxCoroutine.Instance;
        RunOnOtherThread(() =>
        {
            foreach (string name in new[] { "a", "b" })
            {
                AddCommand(runner, () => mCalls.Add($"waiting {name}"), canWait: true);
                AddCommand(runner, () => mCalls.Add($"other {name}"));
            }
            // This command adds another one, which still runs in the same frame.
            AddCommand(runner, () => AddCommand(runner, () => mCalls.Add("nested")));
        });

        Step();
        // "waiting b" is missing because the frame's single place for such commands went to
        // "waiting a". It doesn't hold up "other b", which was added after it.
        Assert.Equal(["waiting a", "other a", "other b", "nested"], mCalls);

        Step();
        Assert.Equal("waiting b", mCalls[^1]);
    }

    [Fact]
    public void Each_frame_destroys_one_object_the_newest_first()
    {
        SceneObject[] objects = [new("a"), new("b"), new("c")];
        foreach (SceneObject o in objects)
            KxCoroutine.Instance.SafeDestroy(o);

        for (int remaining = objects.Length; remaining > 0; remaining--)
        {
            // The array still refers to all objects, so Assert.Null would fail even for destroyed
            // ones. The comparison with null is what tells them apart. Of three objects, "c" is
            // gone after the first step.
            Assert.All(objects[..remaining], o => Assert.True(o != null));
            Assert.All(objects[remaining..], o => Assert.True(o == null));
            Step();
        }
        Assert.All(objects, o => Assert.True(o == null));
    }

    [Fact]
    public void A_routine_does_not_start_without_the_runner()
    {
        Assert.Null(KxCoroutine.Execute(RunForever()));

        Step();
        // Calling RunForever runs none of its body, so even a single advance of the routine would
        // show in the log.
        Assert.Empty(mCalls);
    }

    [Fact]
    public void When_the_runner_ends_its_routines_end_and_its_commands_are_dropped()
    {
        KxCoroutine runner = KxCoroutine.Instance;
        Assert.NotNull(KxCoroutine.Execute(RunForever()));
        AddCommand(runner, () => mCalls.Add("command"), canWait: true);
        Step();
        // These are the steps of the routine and the command.
        string[] callsBefore = [.. mCalls];
        Assert.Contains("command", callsBefore);

        // No step follows before the runner ends, so this command is still in the queue at that
        // moment.
        AddCommand(runner, () => mCalls.Add("late command"));
        runner.Destroy();
        Step(2);

        Assert.Equal([.. callsBefore, "routine ended"], mCalls);
    }

    private static void RunOnOtherThread(ThreadStart action)
    {
        var thread = new Thread(action);
        thread.Start();
        // Waiting for the thread ensures that its commands are in the queue before the test takes
        // the next step.
        thread.Join();
    }

    private static void AddCommand(KxCoroutine runner, Action action, bool canWait = false) =>
        runner.AddCmd(new Command(action), bOne: canWait);

    /// <summary>A routine that never ends by itself.</summary>
    private IEnumerator RunForever()
    {
        try
        {
            while (true)
            {
                mCalls.Add("routine step");
                yield return null;
            }
        }
        finally
        {
            // The loop has no exit, so this runs only if the runner disposes of the routine.
            mCalls.Add("routine ended");
        }
    }

    private sealed class Command(Action action) : KxCoroutine.IQueueCmd
    {
        public void Execute() => action();
    }
}

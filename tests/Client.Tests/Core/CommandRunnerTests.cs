using System.Collections;
using Engine;

namespace Kestrun.Tests.Core;

public sealed class CommandRunnerTests : WorldTest
{
    private readonly List<string> mCalls = [];

    [Fact]
    public void Commands_of_any_thread_run_on_the_main_thread_single_ones_one_a_frame()
    {
        int main = Environment.CurrentManagedThreadId;
        KxCoroutine runner = KxCoroutine.Instance;
        var worker = new Thread(() =>
        {
            foreach (string name in new[] { "a", "b" })
            {
                runner.AddCmd(new Command(() => mCalls.Add($"one {name}")), true);
                runner.AddCmd(new Command(() => mCalls.Add($"all {name}")), false);
            }
            runner.AddCmd(new Command(() => runner.AddCmd(new Command(
                () => mCalls.Add($"nested {Environment.CurrentManagedThreadId == main}")), false)), false);
        });
        worker.Start();
        worker.Join();
        Step();
        Assert.Equal(["one a", "all a", "all b", "nested True"], mCalls);
        Step();
        Assert.Equal("one b", mCalls[^1]);
    }

    [Fact]
    public void Objects_are_destroyed_one_a_frame_the_newest_first()
    {
        SceneObject[] objects = [new("a"), new("b"), new("c")];
        foreach (SceneObject o in objects)
            KxCoroutine.Instance.SafeDestroy(o);
        for (int left = 3; left > 0; left--)
        {
            Assert.Equal(left, objects.Count(o => o != null));
            Assert.True(objects[left - 1] != null);
            Step();
        }
        Assert.DoesNotContain(objects, o => o != null);
    }

    [Fact]
    public void Routines_run_until_the_runner_ends_and_never_without_one()
    {
        Assert.Null(KxCoroutine.Execute(Count()));
        KxCoroutine runner = KxCoroutine.Instance;
        Assert.NotNull(KxCoroutine.Execute(Count()));
        runner.AddCmd(new Command(() => mCalls.Add("late")), true);
        Step();
        int before = mCalls.Count;
        runner.AddCmd(new Command(() => mCalls.Add("too late")), false);
        runner.Destroy();
        Step(2);
        Assert.Equal(before + 1, mCalls.Count);
        Assert.Equal("cleaned up", mCalls[^1]);
    }

    private IEnumerator Count()
    {
        try
        {
            while (true)
            {
                mCalls.Add("step");
                yield return null;
            }
        }
        finally
        {
            mCalls.Add("cleaned up");
        }
    }

    private sealed class Command(Action action) : KxCoroutine.IQueueCmd
    {
        public void Execute() => action();
    }
}

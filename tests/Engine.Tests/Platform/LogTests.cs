using Xunit;

namespace Engine.Tests.Platform;

public sealed class LogTests : WorldTest
{
    [Fact]
    public void Lines_of_every_thread_arrive_on_the_main_thread()
    {
        Step();
        int main = Environment.CurrentManagedThreadId;
        var got = new List<(string Text, int Thread)>();
        Log.Received += line => got.Add((line.Text, Environment.CurrentManagedThreadId));

        var other = new Thread(() => Log.Info("from afar"));
        other.Start();
        other.Join();
        Assert.Empty(got);
        Step();
        Assert.Equal([("from afar", main)], got);
        Log.Info("from here");
        Assert.Equal(("from here", main), got[^1]);
    }

    [Fact]
    public void A_receiver_that_fails_or_logs_starts_no_endless_round()
    {
        Step();
        int calls = 0;
        Log.Received += _ =>
        {
            calls++;
            Log.Info("again");
            throw new InvalidOperationException("a receiver that fails on purpose");
        };
        Log.Info("first");
        Assert.Equal(1, calls);
        Step();
        Assert.Equal(2, calls);
    }

    [Fact]
    public void A_line_that_comes_without_end_comes_less_and_less_often()
    {
        Step();
        var got = new List<string>();
        Log.Received += line => got.Add(line.Text);
        for (int i = 0; i < 100_000; i++)
            Log.Warning("the same");
        Log.Warning("another");
        Assert.InRange(got.Count, 10, 50);
        Assert.Contains("65536", got[^2]);
        Assert.Equal("another", got[^1]);
    }

    [Fact]
    public void An_exception_that_comes_without_end_hides_none_from_elsewhere()
    {
        ExpectErrors();
        Step();
        var stacks = new List<string>();
        Log.Received += line => stacks.Add(line.Stack);
        for (int i = 0; i < 100; i++)
            Catch(() => throw new InvalidOperationException());
        Assert.InRange(stacks.Count, 10, 50);
        Catch(FailElsewhere);
        Assert.Contains(nameof(FailElsewhere), stacks[^1]);

        static void FailElsewhere() => throw new InvalidOperationException();

        static void Catch(Action action)
        {
            try
            {
                action();
            }
            catch (InvalidOperationException e)
            {
                Log.Exception(e);
            }
        }
    }
}

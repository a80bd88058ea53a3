using Xunit;

namespace Engine.Tests.Platform;

public sealed class LogTests : WorldTest
{
    [Fact]
    public void Lines_of_every_thread_arrive_on_the_main_thread_in_the_next_frame()
    {
        int main = Environment.CurrentManagedThreadId;
        var got = new List<(string Text, int Thread)>();
        Log.Received += line => got.Add((line.Text, Environment.CurrentManagedThreadId));

        var other = new Thread(() => Log.Plain("from afar"));
        other.Start();
        other.Join();
        Assert.Empty(got);
        Step();
        Assert.Equal([("from afar", main)], got);
    }

    [Fact]
    public void A_receiver_that_fails_or_logs_starts_no_endless_round()
    {
        int calls = 0;
        Log.Received += _ =>
        {
            calls++;
            Log.Plain("again");
            throw new InvalidOperationException("a receiver that fails on purpose");
        };
        Log.Plain("first");
        Step();
        Assert.Equal(1, calls);
        Step();
        Assert.Equal(2, calls);
    }
}

/*
 * Checks when and on which thread the receivers of log messages are called, and which messages
 * they get. The tests call Step before they subscribe, then record what arrives in local
 * variables. A message from the main thread arrives while it is being logged; one from another
 * thread, or from a receiver, waits for the next Step.
 */
using Xunit;

namespace Engine.Tests.Platform;

public sealed class LogTests : WorldTest
{
    [Fact]
    public void Messages_of_all_threads_are_received_on_the_main_thread()
    {
        Step();
        int mainThread = Environment.CurrentManagedThreadId;
        var received = new List<(string Text, int Thread)>();
        Log.Received += line => received.Add((line.Text, Environment.CurrentManagedThreadId));

        var otherThread = new Thread(() => Log.Info("from another thread"));
        otherThread.Start();
        // Without this wait, the list could be empty just because the thread has not logged yet.
        otherThread.Join();
        Assert.Empty(received);

        Step();
        Assert.Equal([("from another thread", mainThread)], received);

        Log.Info("from the main thread");
        Assert.Equal(("from the main thread", mainThread), received[^1]);
    }

    [Fact]
    public void A_receiver_that_logs_or_fails_is_called_only_once_for_each_message()
    {
        // Before the first frame, the log only collects messages.
        Step();
        int calls = 0;
        Log.Received += _ =>
        {
            calls++;
            // If this were delivered at once, the receiver would call itself without end.
            Log.Info("a message from the receiver");
            throw new InvalidOperationException("The receiver fails on purpose.");
        };

        Log.Info("first");
        Assert.Equal(1, calls);

        // Now the receiver gets its own message.
        Step();
        // This second call logs again, but that message has to wait in turn.
        Assert.Equal(2, calls);
    }

    [Fact]
    public void Most_repetitions_of_a_message_are_left_out()
    {
        Step();
        var received = new List<string>();
        Log.Received += line => received.Add(line.Text);

        for (int i = 0; i < 100_000; i++)
            Log.Warning("the same");
        Log.Warning("another");

        // Up to 100,000 there are 17 powers of two, the last being 65,536; the next, 131,072, is
        // not reached.
        Assert.InRange(received.Count, 10, 50);
        // The last repetition that was let through says how many there were. This happens at powers of two.
        Assert.Contains("65536", received[^2]);
        Assert.Equal("another", received[^1]);
    }

    [Fact]
    public void A_repeated_exception_does_not_hide_one_with_the_same_message_from_another_place()
    {
        ExpectErrors();
        Step();
        var stacks = new List<string>();
        Log.Received += line => stacks.Add(line.Stack);

        const int REPETITIONS = 100;
        for (int i = 0; i < REPETITIONS; i++)
            LogExceptionOf(() => throw new InvalidOperationException());
        // The log passes on the first ones, and leaves out most of the others.
        Assert.InRange(stacks.Count, 10, REPETITIONS / 2);

        // Type and message are the same as before, so only the stack can tell this exception from
        // a 101st repetition.
        LogExceptionOf(FailElsewhere);
        Assert.Contains(nameof(FailElsewhere), stacks[^1]);

        static void FailElsewhere() => throw new InvalidOperationException();

        // An exception gets its stack trace only when it is thrown, hence the throw and catch.
        static void LogExceptionOf(Action action)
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

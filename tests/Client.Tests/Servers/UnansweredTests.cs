/*
 * Sends an unhandled request twice: both are refused, but only one line is logged. The log is
 * cleared first, because entering may write to it.
 */
using Kestrun.Server;

namespace Kestrun.Tests.Servers;

public sealed class UnansweredTests : ValleyTest
{
    [Fact]
    public void What_nobody_answers_is_refused_and_named_once()
    {
        List<string> log = [];
        World.Report = log.Add;
        Listener wren = Enter("Wren");
        log.Clear();
        for (int i = 0; i < 2; i++)
            Assert.Equal(Refusal.NOT_NOW, Try(wren, "cheer")["retcode"]!.AsInt());
        Assert.Equal(["the request \"cheer\" has no handler; add one to RequestTable"], log);
    }
}

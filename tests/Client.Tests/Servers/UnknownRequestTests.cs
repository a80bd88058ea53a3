/*
 * Repeats a request without a handler, which must be refused twice but logged once; the log is
 * attached only after the player has entered.
 */
using Kestrun.Server;

namespace Kestrun.Tests.Servers;

public sealed class UnknownRequestTests : ServerWorldTest
{
    [Fact]
    public void An_unknown_request_is_refused_and_logged_only_once()
    {
        List<string> log = [];
        FakePlayer player = AddPlayer("Wren");
        World.Report = log.Add;

        for (int i = 0; i < 2; i++)
            Assert.Equal(Refusal.NOT_NOW, GetReplyCode(player, "cheer"));

        Assert.Equal(["the request \"cheer\" has no handler; add one to RequestTable"], log);
    }
}

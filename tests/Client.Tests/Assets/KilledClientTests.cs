using System.Diagnostics;
using Kestrun.Server;

namespace Kestrun.Tests.Assets;

/// <summary>A client that is killed while it brings itself up to date, or isn't the only one that does.</summary>
public sealed class KilledClientTests : IDisposable
{
    private readonly SampleGame mGame = new();

    public KilledClientTests() => mGame.PublishUpdate();

    public void Dispose() => mGame.Dispose();

    /// <param name="answer">The one that the client waits for when it dies.</param>
    /// <param name="place">So much of it has come; below 0 all but so much.</param>
    [Theory]
    [InlineData("static/md5", 1)]
    [InlineData("version.7z", -1)]
    [InlineData("lua.assets", 0)]
    [InlineData("part3.assets", 100_000)]
    [InlineData("part3.assets", -1)]
    public void Whenever_it_is_killed_no_file_is_half_there_and_the_next_start_ends_the_update(string answer, int place)
    {
        var hold = new WebFault(WebTrouble.Hold, answer, 1) { Byte = place };
        mGame.Server.Faults.Add(hold);
        using Process client = Start();
        Patience.Until(() => hold.Held.IsCompleted || client.HasExited);
        Kill(client);
        CheckEnd();
    }

    [Fact]
    public void A_disk_without_room_leaves_no_half_file_and_once_there_is_room_the_update_ends()
    {
        // No file can have more than 100 KB, which is too little for two of them. The runtime itself wants larger ones
        // unless told otherwise.
        using Process client =
            Start("trap '' XFSZ; ulimit -f 100; export DOTNET_EnableWriteXorExecute=0; ", expectsErrors: true);
        Patience.Until(() => mGame.Server.Asked.Count(path => path.EndsWith("part3.assets")) > 5, "another try");
        Kill(client);
        CheckEnd();
    }

    [Fact]
    public void Several_games_of_one_player_can_bring_themselves_up_to_date_at_once()
    {
        Process[] clients = [.. Enumerable.Range(0, 5).Select(_ => Start())];
        foreach (Process client in clients)
        {
            using (client)
            {
                Patience.Until(() => client.HasExited, "the end of the update");
                Assert.True(client.ExitCode == 0, "One ended with an error. The last: " + ReadEnd());
            }
        }
        CheckUpdate();
    }

    private void Kill(Process client)
    {
        if (client.HasExited)
            Assert.Fail("The client has ended before: " + ReadEnd());
        client.Kill();
        client.WaitForExit();
        mGame.CheckWhole();
    }

    private void CheckEnd()
    {
        using Process last = Start();
        Patience.Until(() => last.HasExited, "the end of the update");
        Assert.Empty(ReadEnd());
        CheckUpdate();
    }

    private void CheckUpdate()
    {
        mGame.CheckWhole();
        string version = File.ReadAllText(Path.Combine(mGame.Writable, "version.txt"));
        Assert.Contains("resources_new.assets", version);
        Assert.DoesNotContain("resources_old.assets", version);
    }

    /// <summary>The error with which the client has ended.</summary>
    private string ReadEnd() => File.ReadAllText(Path.Combine(mGame.Data, "end.txt"));

    private Process Start(string before = "", bool expectsErrors = false)
    {
        string client = typeof(KilledClientTests).Assembly.Location;
        string options = expectsErrors ? "errors" : "";
        string command = $"{before}exec dotnet '{client}' '{mGame.Package}' '{mGame.Data}' {options} >/dev/null 2>&1";
        return Process.Start("bash", ["-c", command]);
    }
}

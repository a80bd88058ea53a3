using System.Diagnostics;
using Kestrun.Server;

namespace Kestrun.Tests.Assets;

/// <summary>
/// Clients in processes of their own, which update the same game and are killed or run at the same time.
/// </summary>
public sealed class KilledClientTests : IDisposable
{
    private readonly SampleGame mGame = new();

    public KilledClientTests() => mGame.PublishVersion2();

    public void Dispose() => mGame.Dispose();

    /// <param name="path">The response during which the client is killed.</param>
    /// <param name="receivedBytes">
    /// The part of the response that it has received. −1 stands for all bytes but the last one.
    /// </param>
    [Theory]
    [InlineData("static/md5", 1)]
    [InlineData("version.7z", -1)]
    [InlineData("lua.assets", 0)]
    [InlineData("part3.assets", 100_000)]
    [InlineData("part3.assets", -1)]
    public void A_client_that_is_killed_leaves_no_incomplete_file_and_the_next_start_finishes_the_update(
        string path, int receivedBytes)
    {
        var hold = new WebFault(WebFaultKind.Hold, path, Times: 1) { HoldPosition = receivedBytes };
        mGame.Server.Faults.Add(hold);
        using Process client = StartClient();
        Poll.Until(() => hold.Held.IsCompleted || client.HasExited);

        Kill(client);

        mGame.AssertFilesAreWhole();
        AssertNextStartFinishesUpdate();
    }

    [Fact]
    public void A_full_disk_leaves_no_incomplete_file_and_the_next_start_finishes_the_update()
    {
        // Instead of filling the disk, limit the size of each file to 100 KB. Part 2 and part 3 are larger. The
        // variable keeps the .NET runtime from creating a large file of its own.
        const string LIMIT_FILE_SIZE = "trap '' XFSZ; ulimit -f 100; export DOTNET_EnableWriteXorExecute=0; ";
        using Process client = StartClient(LIMIT_FILE_SIZE, expectsErrors: true);
        Poll.Until(() => mGame.Server.RequestedPaths.Count(path => path.EndsWith("part3.assets")) > 5, "several tries");

        Kill(client);

        mGame.AssertFilesAreWhole();
        AssertNextStartFinishesUpdate();
    }

    [Fact]
    public void Several_clients_of_one_player_can_update_at_the_same_time()
    {
        Process[] clients = [.. Enumerable.Range(0, 5).Select(_ => StartClient())];
        foreach (Process client in clients)
        {
            using (client)
            {
                Poll.Until(() => client.HasExited, "the end of the update");
                Assert.True(client.ExitCode == 0, "A client has ended with an error. The last error: " + ReadLastError());
            }
        }
        AssertVersion2IsInstalled();
    }

    private void Kill(Process client)
    {
        if (client.HasExited)
            Assert.Fail("The client has ended too early: " + ReadLastError());
        client.Kill();
        client.WaitForExit();
    }

    private void AssertNextStartFinishesUpdate()
    {
        using Process client = StartClient();
        Poll.Until(() => client.HasExited, "the end of the update");
        Assert.Empty(ReadLastError());
        AssertVersion2IsInstalled();
    }

    private void AssertVersion2IsInstalled()
    {
        mGame.AssertFilesAreWhole();
        string versionFile = File.ReadAllText(Path.Combine(mGame.WritableFolder, "version.txt"));
        Assert.Contains("resources_new.assets", versionFile);
        Assert.DoesNotContain("resources_old.assets", versionFile);
    }

    /// <summary>Returns the error with which the last client has ended; empty if there was none.</summary>
    private string ReadLastError() => File.ReadAllText(Path.Combine(mGame.DataFolder, "end.txt"));

    /// <summary>Starts this test program as a client that updates the game and then ends, see Program.cs.</summary>
    /// <param name="shellCommands">Commands to run before in the same shell.</param>
    private Process StartClient(string shellCommands = "", bool expectsErrors = false)
    {
        string program = typeof(KilledClientTests).Assembly.Location;
        string options = expectsErrors ? "errors" : "";
        string command = $"exec dotnet '{program}' '{mGame.PackageFolder}' '{mGame.DataFolder}' {options} >/dev/null 2>&1";
        return Process.Start("bash", ["-c", shellCommands + command]);
    }
}

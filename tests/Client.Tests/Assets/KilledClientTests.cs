using System.Diagnostics;

namespace Kestrun.Tests.Assets;

/// <summary>A client that is killed while it brings itself up to date.</summary>
public sealed class KilledClientTests
{
    private const int ROUNDS = 12;

    [Fact]
    public void Whenever_it_is_killed_no_file_is_half_there_and_a_later_start_ends_the_update()
    {
        using var game = new SampleGame();
        game.PublishUpdate();
        var luck = new Random(7);
        int killed = 0;
        for (int i = 0; i < ROUNDS; i++)
        {
            using Process client = Start(game);
            // It dies some moments after it has asked for its next file.
            int asked = game.Server.Asked.Count + 1 + i % 10;
            SpinWait.SpinUntil(() => client.HasExited || game.Server.Asked.Count >= asked);
            client.WaitForExit(luck.Next(12));
            client.Kill();
            client.WaitForExit();
            game.CheckWhole();
            if (client.ExitCode != 0)
                killed++;
            else
                Directory.Delete(game.Data, recursive: true);
        }
        Assert.True(killed >= ROUNDS / 3, $"{killed} were killed in time");

        CheckEnd(game);
    }

    [Fact]
    public void A_disk_without_room_leaves_no_half_file_and_once_there_is_room_the_update_ends()
    {
        using var game = new SampleGame();
        game.PublishUpdate();
        // No file can have more than 100 KB, which is too little for two of them. The runtime itself wants larger ones
        // unless told otherwise.
        using Process client = Start(
            game, "trap '' XFSZ; ulimit -f 100; export DOTNET_EnableWriteXorExecute=0; ");
        bool hasTriedAgain = SpinWait.SpinUntil(
            () => client.HasExited || game.Server.Asked.Count(path => path.EndsWith("part3.assets")) > 5,
            TimeSpan.FromSeconds(30));
        Assert.True(hasTriedAgain && !client.HasExited);
        client.Kill();
        client.WaitForExit();
        game.CheckWhole();
        CheckEnd(game);
    }

    private static void CheckEnd(SampleGame game)
    {
        using Process last = Start(game);
        Assert.True(last.WaitForExit(TimeSpan.FromSeconds(30)));
        game.CheckWhole();
        string version = File.ReadAllText(Path.Combine(game.Writable, "version.txt"));
        Assert.Contains("resources_new.assets", version);
        Assert.DoesNotContain("resources_old.assets", version);
    }

    private static Process Start(SampleGame game, string before = "")
    {
        string client = typeof(KilledClientTests).Assembly.Location;
        string command = $"{before}exec dotnet '{client}' '{game.Package}' '{game.Data}' >/dev/null 2>&1";
        return Process.Start("bash", ["-c", command]);
    }
}

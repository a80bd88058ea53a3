using System.Diagnostics;
using System.Text.RegularExpressions;
using Kestrun.Server;

namespace Kestrun.Tests.Net;

/// <summary>Several games on one machine use the same servers.</summary>
public sealed partial class SharedServersTests : IDisposable
{
    private readonly TestFolder mFolder = new();
    /// <summary>Stand for games: the servers only look whether they run.</summary>
    private readonly Process mFirst = Process.Start("sleep", "600");
    private readonly Process mSecond = Process.Start("sleep", "600");

    public void Dispose()
    {
        End(mFirst);
        End(mSecond);
        mFolder.Dispose();
    }

    [Fact]
    public async Task They_end_with_the_last_game_and_not_with_the_first()
    {
        var games = new Games();
        Assert.True(games.Join(mFirst.Id) && games.Join(mSecond.Id));
        End(mFirst);
        Patience.Until(() => games.Count == 1, "the end of the first game");
        Assert.False(games.End.IsCompleted);
        End(mSecond);
        await games.End.WaitAsync(Patience.LONGEST);
        Assert.False(games.Join(Environment.ProcessId));
    }

    [Fact]
    public void A_second_start_finds_the_running_ones_and_they_end_by_themselves()
    {
        mFolder.Write("platform.txt", """{ "defaultServerSign": "1" }""");
        using Process servers = Start(mFirst, ["0", "0", "0"]);
        string line = servers.StandardOutput.ReadLine()!;
        string[] ports = [.. Port().Matches(line).Select(match => match.Value)];
        using Process others = Start(mSecond, ports);
        Assert.Equal("The servers run already.", others.StandardOutput.ReadLine());
        Assert.True(others.WaitForExit(Patience.LONGEST));

        End(mFirst);
        End(mSecond);
        Assert.True(servers.WaitForExit(Patience.LONGEST));
        Assert.Equal((0, 0), (servers.ExitCode, others.ExitCode));
    }

    private Process Start(Process game, string[] ports)
    {
        string program = typeof(LogicServer).Assembly.Location;
        return Process.Start(new ProcessStartInfo("dotnet",
        [
            program, "--package", mFolder, "--content", mFolder, "--until", $"{game.Id}",
            "--login", ports[0], "--logic", ports[1], "--web", ports[2],
        ])
        { RedirectStandardOutput = true })!;
    }

    private static void End(Process game)
    {
        game.Kill();
        game.WaitForExit();
    }

    [GeneratedRegex(@"\d{4,5}")]
    private static partial Regex Port();
}

using System.Diagnostics;
using System.Net;
using System.Net.Sockets;
using System.Text.RegularExpressions;
using Engine;
using Kestrun.Packer;
using Kestrun.Server;

namespace Kestrun.Tests.Net;

/// <summary>Several games on one machine use the same servers.</summary>
public sealed partial class SharedServersTests : IDisposable
{
    private readonly TestFolder mFolder = new();
    /// <summary>Stand for games: the servers only look whether they run.</summary>
    private readonly Process mFirst = Process.Start("sleep", "600");
    private readonly Process mSecond = Process.Start("sleep", "600");
    private readonly Process mThird = Process.Start("sleep", "600");
    private readonly List<Process> mServers = [];

    public void Dispose()
    {
        End(mFirst);
        End(mSecond);
        End(mThird);
        // They write into the folder up to their end.
        foreach (Process server in mServers)
            using (server)
                server.WaitForExit(Patience.LONGEST);
        mFolder.Dispose();
    }

    [Fact]
    public async Task They_end_with_the_last_game_and_not_with_the_first()
    {
        var games = new GameProcesses();
        Assert.True(games.TryAdd(mFirst.Id) && games.TryAdd(mSecond.Id));
        End(mFirst);
        Patience.Until(() => games.Count == 1, "the end of the first game");
        Assert.False(games.AllEnded.IsCompleted);
        End(mSecond);
        await games.AllEnded.WaitAsync(Patience.LONGEST);
        Assert.False(games.TryAdd(Environment.ProcessId));
    }

    [Fact]
    public void A_second_start_finds_the_running_ones_and_they_end_by_themselves()
    {
        Process servers = Start(mFirst);
        string place = servers.StandardOutput.ReadLine()!;
        Assert.Contains($", process {servers.Id}", place);
        // Who comes at once finds what those before them left.
        string whereabouts = Path.Combine(mFolder, "running.json");
        Patience.Until(() => File.ReadAllText(whereabouts).Contains($"{servers.Id}"), "their place");
        File.WriteAllText(whereabouts, File.ReadAllText(whereabouts).Replace($"{servers.Id}", "999999999"));
        Process others = Start(mSecond);
        Assert.Equal(place, others.StandardOutput.ReadLine());
        Assert.True(others.WaitForExit(Patience.LONGEST));

        End(mFirst);
        End(mSecond);
        Assert.True(servers.WaitForExit(Patience.LONGEST));
        Assert.Equal((0, 0), (servers.ExitCode, others.ExitCode));
    }

    /// <summary>Whoever knows an account's name can play its heroes.</summary>
    [Fact]
    public void No_other_user_of_the_machine_reads_the_heroes()
    {
        if (OperatingSystem.IsWindows())
            return;
        const UnixFileMode OWNERS = UnixFileMode.UserRead | UnixFileMode.UserWrite | UnixFileMode.UserExecute;
        // One from before, which everybody could open.
        string old = Path.Combine(mFolder, "old"), made = Path.Combine(mFolder, "made");
        Directory.CreateDirectory(old);
        File.SetUnixFileMode(old, OWNERS | UnixFileMode.OtherRead | UnixFileMode.OtherExecute);
        foreach (string folder in (string[])[old, made])
        {
            DataFolder.TryLock(folder)!.Dispose();
            Assert.Equal(OWNERS, File.GetUnixFileMode(folder));
        }
    }

    /// <summary>Another folder's may have their address by then.</summary>
    [Fact]
    public void While_servers_begin_nobody_looks_for_them_where_the_last_ones_were()
    {
        using (DataFolder last = DataFolder.TryLock(mFolder)!)
            last.WriteAddresses(new(1, "http://127.0.0.1:8010/", 8010, 8001, 8888));
        using DataFolder next = DataFolder.TryLock(mFolder)!;
        Assert.Null(DataFolder.ReadAddresses(mFolder)!.Web);
        Assert.Equal((8010, 8001, 8888), (next.LastAddresses!.WebPort, next.LastAddresses.LoginPort, next.LastAddresses.LogicPort));
    }

    /// <summary>As from two checkouts of the project. What lies in a folder counts, not its version's number.</summary>
    [Fact]
    public void Another_copy_of_the_game_joins_them_only_if_its_content_is_the_same_and_keeps_together_otherwise()
    {
        Process servers = Start(mFirst);
        string place = servers.StandardOutput.ReadLine()!;
        string copy = Path.Combine(mFolder, "copy");
        CommonHelper.CopyDir(Path.Combine(SamplePackage.Folder, Publisher.WEB), copy, true);
        Process same = Start(mFirst, "--content", copy);
        Assert.Equal(place, same.StandardOutput.ReadLine());

        string list = Directory.GetFiles(copy, "version.txt", SearchOption.AllDirectories).Single();
        File.AppendAllText(list, " ");
        Process other = Start(mSecond, "--content", copy);
        string beside = other.StandardOutput.ReadLine()!;
        Assert.Contains($", process {other.Id}", beside);
        string otherFolder = Path.Combine(mFolder, "beside");
        Assert.Contains(otherFolder, other.StandardError.ReadLine());
        // Whoever starts them anew finds the heroes there.
        Assert.EndsWith($", heroes in {otherFolder}", beside);

        // The first copy's folder is free again, but that isn't where friends are, even if they are too busy to answer at once.
        End(mFirst);
        Assert.True(servers.WaitForExit(Patience.LONGEST));
        string whereabouts = Path.Combine(otherFolder, "running.json"), answering = File.ReadAllText(whereabouts);
        using var silent = new TcpListener(IPAddress.Loopback, 0);
        silent.Start();
        Files.Replace(whereabouts, Port().Replace(answering, $":{((IPEndPoint)silent.LocalEndpoint).Port}/"));
        Process friend = Start(mSecond, "--content", copy);
        Patience.Until(silent.Pending, "a question");
        Files.Replace(whereabouts, answering);
        silent.Stop();
        Assert.Equal(beside, friend.StandardOutput.ReadLine());
        // Until then it may have the first copy's folder.
        Assert.True(friend.WaitForExit(Patience.LONGEST));
        End(mSecond);
        Assert.True(other.WaitForExit(Patience.LONGEST));

        // Once it is closed, too, whoever plays next has its heroes.
        using (var roles = new Roles(Path.Combine(otherFolder, "roles")))
            roles.Add("anna", new Role { Name = "Wren", Prof = 1 });
        Start(mThird).StandardOutput.ReadLine();
        Assert.Contains("Wren", File.ReadAllText(Assert.Single(Directory.GetFiles(Path.Combine(mFolder, "roles"), "*.json"))));
    }

    [Fact]
    public void Nobody_else_plays_with_their_heroes_and_taken_ports_are_no_obstacle_unless_somebody_names_them()
    {
        Process servers = Start(mFirst);
        string place = servers.StandardOutput.ReadLine()!;
        string port = Port().Match(place).Groups[1].Value;
        Process second = Start(null);
        Assert.Contains($"another server plays with the heroes in {mFolder}", second.StandardError.ReadToEnd());
        Process third = Start(mSecond, "--data", mFolder + "/other", "--web", port);
        Assert.Contains($"port {port} can't be had", third.StandardError.ReadToEnd());
    }

    [Theory]
    [InlineData("--login wants a port, from 0 to 65535, not \"abc\"", "--login", "abc")]
    [InlineData("there is no option \"--crowds\"; perhaps \"--crowd\" is meant", "--crowds", "3")]
    [InlineData("--data needs a value", "--data")]
    public void An_option_that_makes_no_sense_gets_one_clear_line(string answer, params string[] options) =>
        Assert.Equal(answer, Assert.Throws<FormatException>(() => Options.Parse(["--package", "x", .. options])).Message);

    /// <param name="game">For which they run.</param>
    private Process Start(Process? game, params string[] options)
    {
        string[] whole =
        [
            typeof(LogicServer).Assembly.Location, "--package", Path.Combine(SamplePackage.Folder, Publisher.PACKAGE),
            "--content", Path.Combine(SamplePackage.Folder, Publisher.WEB), "--data", mFolder,
            .. game is null ? (string[])[] : ["--until", $"{game.Id}"], .. options,
        ];
        var start = new ProcessStartInfo("dotnet", whole)
        {
            RedirectStandardOutput = true,
            RedirectStandardError = true,
            // They find one another also where the way out leads through a proxy.
            Environment = { ["http_proxy"] = "http://127.0.0.1:1" },
        };
        mServers.Add(Process.Start(start)!);
        return mServers[^1];
    }

    private static void End(Process game)
    {
        game.Kill();
        game.WaitForExit();
    }

    [GeneratedRegex(@":(\d+)/")]
    private static partial Regex Port();
}

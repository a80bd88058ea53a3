using System.Diagnostics;
using System.Net;
using System.Net.Sockets;
using System.Text.RegularExpressions;
using Engine;
using Kestrun.Packer;
using Kestrun.Server;

namespace Kestrun.Tests.Net;

/// <summary>Tests in which several games on one machine use the same local servers.</summary>
public sealed partial class SharedServersTests : IDisposable
{
    private readonly TestFolder mFolder = new();
    // These processes stand for games, because the servers only check whether a game's process still runs.
    private readonly Process mFirstGame = Process.Start("sleep", "600");
    private readonly Process mSecondGame = Process.Start("sleep", "600");
    private readonly Process mThirdGame = Process.Start("sleep", "600");
    private readonly List<Process> mServers = [];

    /// <summary>The file with the addresses of the running servers.</summary>
    private string AddressFile => Path.Combine(mFolder, "running.json");

    /// <summary>The folder of servers that can't use the usual one, because servers with other content are using it.</summary>
    private string FolderOfCopy => Path.Combine(mFolder, "beside");

    public void Dispose()
    {
        EndGame(mFirstGame);
        EndGame(mSecondGame);
        EndGame(mThirdGame);
        // The servers write to the folder until they end.
        foreach (Process server in mServers)
        {
            using (server)
                server.WaitForExit(Poll.TIMEOUT);
        }

        mFolder.Dispose();
    }

    [Fact]
    public async Task The_servers_end_with_the_last_game()
    {
        var games = new GameProcesses();
        Assert.True(games.TryAdd(mFirstGame.Id));
        Assert.True(games.TryAdd(mSecondGame.Id));

        EndGame(mFirstGame);
        Poll.Until(() => games.Count == 1, "the end of the first game");
        Assert.False(games.AllEnded.IsCompleted);

        EndGame(mSecondGame);
        await games.AllEnded.WaitAsync(Poll.TIMEOUT);
        // The servers are ending, so another game can't use them any more.
        Assert.False(games.TryAdd(Environment.ProcessId));
    }

    [Fact]
    public void A_second_start_returns_the_address_of_the_running_servers()
    {
        Process servers = StartServers(mFirstGame);
        string address = servers.StandardOutput.ReadLine()!;
        Assert.Contains($", process {servers.Id}", address);
        // The address file can contain the process ID of earlier servers, here 999999999. The second start must not
        // return this ID, but the one that the running servers report.
        Poll.Until(() => File.ReadAllText(AddressFile).Contains($"{servers.Id}"), "the address file");
        File.WriteAllText(AddressFile, File.ReadAllText(AddressFile).Replace($"{servers.Id}", "999999999"));

        Process secondStart = StartServers(mSecondGame);

        Assert.Equal(address, secondStart.StandardOutput.ReadLine());
        Assert.True(secondStart.WaitForExit(Poll.TIMEOUT));
        Assert.Equal(0, secondStart.ExitCode);
        EndGame(mFirstGame);
        EndGame(mSecondGame);
        Assert.True(servers.WaitForExit(Poll.TIMEOUT));
        Assert.Equal(0, servers.ExitCode);
    }

    /// <summary>The folder contains the accounts' names, and these are enough to play the heroes.</summary>
    [Fact]
    public void Other_users_of_the_machine_can_not_read_the_heroes()
    {
        if (OperatingSystem.IsWindows())
            return;
        const UnixFileMode OWNER_ONLY = UnixFileMode.UserRead | UnixFileMode.UserWrite | UnixFileMode.UserExecute;
        string existingFolder = Path.Combine(mFolder, "existing");
        Directory.CreateDirectory(existingFolder);
        File.SetUnixFileMode(existingFolder, OWNER_ONLY | UnixFileMode.OtherRead | UnixFileMode.OtherExecute);
        string newFolder = Path.Combine(mFolder, "new");

        DataFolder.LockIfFree(existingFolder)!.Dispose();
        DataFolder.LockIfFree(newFolder)!.Dispose();

        Assert.Equal(OWNER_ONLY, File.GetUnixFileMode(existingFolder));
        Assert.Equal(OWNER_ONLY, File.GetUnixFileMode(newFolder));
    }

    /// <summary>Servers with another folder may use the old address by now.</summary>
    [Fact]
    public void The_address_of_the_last_servers_is_invalid_while_new_ones_start()
    {
        var ports = (Web: 8010, Login: 8001, Logic: 8888);
        using (DataFolder lastServers = DataFolder.LockIfFree(mFolder)!)
            lastServers.WriteAddresses(new(1, $"http://127.0.0.1:{ports.Web}/", ports.Web, ports.Login, ports.Logic));

        using DataFolder newServers = DataFolder.LockIfFree(mFolder)!;

        Assert.Null(DataFolder.ReadAddresses(mFolder)!.Web);
        // The new servers know the old ports, because they try to use the same ones.
        Assert.Equal(ports.Web, newServers.LastAddresses!.WebPort);
        Assert.Equal(ports.Login, newServers.LastAddresses.LoginPort);
        Assert.Equal(ports.Logic, newServers.LastAddresses.LogicPort);
    }

    /// <summary>For example, two checkouts of the project. The content of the files counts, not the version number.</summary>
    [Fact]
    public void Copies_of_the_game_share_their_servers_only_if_their_content_is_the_same()
    {
        string address = StartServers(mFirstGame).StandardOutput.ReadLine()!;
        string copy = CopyContent();
        Process sameContent = StartServers(mFirstGame, "--content", copy);
        Assert.Equal(address, sameContent.StandardOutput.ReadLine());

        // With changed content, the copy starts servers of its own, which keep their heroes in another folder.
        ChangeContent(copy);
        Process otherServers = StartServers(mSecondGame, "--content", copy);
        string otherAddress = otherServers.StandardOutput.ReadLine()!;
        Assert.Contains($", process {otherServers.Id}", otherAddress);
        Assert.EndsWith($", heroes in {FolderOfCopy}", otherAddress);
        // A message also tells the player where the heroes are.
        Assert.Contains(FolderOfCopy, otherServers.StandardError.ReadLine());
    }

    /// <summary>
    /// While other servers use the usual folder, the servers of a changed copy use a folder of their own. Another game of
    /// the copy must join them there, even if the usual folder is free by now, and even if the servers of the copy are
    /// too busy to answer at once. Otherwise the players of the copy couldn't meet.
    /// </summary>
    [Fact]
    public void Another_game_of_a_changed_copy_joins_the_running_servers_of_the_copy()
    {
        Process usualServers = StartServers(mFirstGame);
        usualServers.StandardOutput.ReadLine();
        string copy = CopyContent();
        ChangeContent(copy);
        string addressOfCopy = StartServers(mSecondGame, "--content", copy).StandardOutput.ReadLine()!;
        // The usual servers end with their only game.
        EndGame(mFirstGame);
        Assert.True(usualServers.WaitForExit(Poll.TIMEOUT));

        Process nextStart = StartWhileServersAreSilent(FolderOfCopy, copy);

        Assert.Equal(addressOfCopy, nextStart.StandardOutput.ReadLine());
        // It has started no servers, so it ends at once.
        Assert.True(nextStart.WaitForExit(Poll.TIMEOUT));
    }

    /// <summary>
    /// The servers of a changed copy keep their heroes in a folder of their own while other servers use the usual
    /// folder. The players find these heroes again later, when both have ended and new servers use the usual folder.
    /// </summary>
    [Fact]
    public void The_next_servers_import_the_heroes_of_a_changed_copy_whose_servers_have_ended()
    {
        Process usualServers = StartServers(mFirstGame);
        usualServers.StandardOutput.ReadLine();
        string copy = CopyContent();
        ChangeContent(copy);
        Process serversOfCopy = StartServers(mSecondGame, "--content", copy);
        serversOfCopy.StandardOutput.ReadLine();
        EndGame(mFirstGame);
        EndGame(mSecondGame);
        Assert.True(usualServers.WaitForExit(Poll.TIMEOUT));
        Assert.True(serversOfCopy.WaitForExit(Poll.TIMEOUT));
        using (var rolesOfCopy = new Roles(Path.Combine(FolderOfCopy, "roles")))
            rolesOfCopy.Add("anna", new Role { Name = "Wren", Prof = 1 });

        // The first line of the output means that the servers are ready.
        StartServers(mThirdGame).StandardOutput.ReadLine();

        string usualFolder = Path.Combine(mFolder, "roles");
        string heroFile = Assert.Single(Directory.GetFiles(usualFolder, "*.json"));
        Assert.Contains("Wren", File.ReadAllText(heroFile));
    }

    /// <summary>Copies the content that the servers send to the games, and returns the folder of the copy.</summary>
    private string CopyContent()
    {
        string copy = Path.Combine(mFolder, "copy");
        CommonHelper.CopyDir(Path.Combine(SamplePackage.Folder, Publisher.WEB), copy, clear: true);
        return copy;
    }

    private static void ChangeContent(string folder)
    {
        string versionFile = Directory.GetFiles(folder, "version.txt", SearchOption.AllDirectories).Single();
        File.AppendAllText(versionFile, " ");
    }

    [Fact]
    public void Two_servers_can_not_use_the_same_heroes()
    {
        StartServers(mFirstGame).StandardOutput.ReadLine();

        // A start without a game doesn't join the running servers.
        Process otherServers = StartServers(game: null);

        Assert.Contains($"another server is already using the heroes in {mFolder}", otherServers.StandardError.ReadToEnd());
    }

    [Fact]
    public void The_servers_do_not_start_if_a_port_from_the_options_is_in_use()
    {
        string address = StartServers(mFirstGame).StandardOutput.ReadLine()!;
        string port = PortPattern().Match(address).Groups[1].Value;

        Process otherServers = StartServers(mSecondGame, "--data", mFolder + "/other", "--web", port);

        Assert.Contains($"port {port} can't be used", otherServers.StandardError.ReadToEnd());
    }

    [Theory]
    [InlineData("--login needs a port from 0 to 65535, not \"abc\"", "--login", "abc")]
    [InlineData("unknown option --crowds; did you mean \"--crowd\"?", "--crowds", "3")]
    [InlineData("--data needs a value", "--data")]
    public void An_invalid_option_causes_a_message(string message, params string[] options)
    {
        var exception = Assert.Throws<FormatException>(() => Options.Parse(["--package", "x", .. options]));

        Assert.Equal(message, exception.Message);
    }

    /// <summary>Starts the program of the local servers. It reports the address of the servers in its first line.</summary>
    /// <param name="game">The game that needs the servers. Null for servers that run until somebody ends them.</param>
    private Process StartServers(Process? game, params string[] options)
    {
        string[] gameOptions = game is null ? [] : ["--until", $"{game.Id}"];
        string[] args =
        [
            typeof(LogicServer).Assembly.Location, "--package", Path.Combine(SamplePackage.Folder, Publisher.PACKAGE),
            "--content", Path.Combine(SamplePackage.Folder, Publisher.WEB), "--data", mFolder, .. gameOptions, .. options,
        ];
        var start = new ProcessStartInfo("dotnet", args)
        {
            RedirectStandardOutput = true,
            RedirectStandardError = true,
            // The programs must find each other even if the system uses a proxy. Nothing listens at this address.
            Environment = { ["http_proxy"] = "http://127.0.0.1:1" },
        };
        Process servers = Process.Start(start)!;
        mServers.Add(servers);
        return servers;
    }

    /// <summary>
    /// Starts the servers for the second game, while those that already run in a folder seem to be too busy to answer.
    /// They answer as soon as the new process has tried to reach them.
    /// </summary>
    private Process StartWhileServersAreSilent(string serverFolder, string content)
    {
        string addressFile = Path.Combine(serverFolder, "running.json");
        string addresses = File.ReadAllText(addressFile);
        using var silentServer = new TcpListener(IPAddress.Loopback, 0);
        silentServer.Start();
        int silentPort = ((IPEndPoint)silentServer.LocalEndpoint).Port;
        Files.Replace(addressFile, PortPattern().Replace(addresses, $":{silentPort}/"));

        Process servers = StartServers(mSecondGame, "--content", content);
        Poll.Until(silentServer.Pending, "a connection");
        Files.Replace(addressFile, addresses);
        silentServer.Stop();
        return servers;
    }

    private static void EndGame(Process game)
    {
        game.Kill();
        game.WaitForExit();
    }

    [GeneratedRegex(@":(\d+)/")]
    private static partial Regex PortPattern();
}

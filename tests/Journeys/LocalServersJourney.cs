using System.Diagnostics;
using Engine;
using Kestrun.Desktop;
using Kestrun.Server;

namespace Kestrun.Journeys;

/// <summary>The servers that the game itself starts as a separate process, and what happens when they don't start or stop.</summary>
public sealed class LocalServersJourney : GameJourney
{
    /// <summary>The environment variable for the encoding of file names.</summary>
    private const string LANGUAGE_VARIABLE = "LC_ALL";

    /// <summary>
    /// A port that only this test process uses. Servers of other tests would take the default port while the servers of this one are
    /// stopped. It is below the ports that the system gives to programs that don't choose one.
    /// </summary>
    private static readonly int mPort = 10_000 + Environment.ProcessId % 20_000;

    private readonly string? mPreviousLanguage = Environment.GetEnvironmentVariable(LANGUAGE_VARIABLE);

    /// <summary>Sets an encoding other than that of .NET, because the servers must find a folder with a letter like "ö", too.</summary>
    public LocalServersJourney() => Environment.SetEnvironmentVariable(LANGUAGE_VARIABLE, "de_DE.ISO-8859-1");

    /// <summary>The data folder of the servers, which contains the heroes.</summary>
    private string DataPath => Path.Combine(Folder, "Jörg");

    private string[] ServerCommand =>
    [
        "dotnet", typeof(LogicServer).Assembly.Location, "--package", Package.Folder, "--content", Package.WebFolder, "--data", DataPath,
    ];

    public override void Dispose()
    {
        Environment.SetEnvironmentVariable(LANGUAGE_VARIABLE, mPreviousLanguage);
        // The servers write into the test's folder until they end, so end them before it is deleted.
        KillServers();
        base.Dispose();
    }

    private void KillServers()
    {
        using Process servers = Process.GetProcessById(DataFolder.ReadAddresses(DataPath)!.Process);
        servers.Kill();
        servers.WaitForExit();
    }

    [Fact]
    public void If_the_servers_dont_start_the_game_tries_again_when_the_player_confirms()
    {
        // The first start fails because its command is empty, and the next one because the servers can't create their data folder.
        File.WriteAllText(DataPath, "a file in place of the folder");
        LocalServers.KeepRunning(LocalServers.StartAsync([""]), ServerCommand);
        Assert.True(FirstScene.Open());

        Assert.Contains("can't be started", WaitForQuestion());
        Press(Key.Enter);
        Assert.Contains("can't be started", WaitForQuestion());
        File.Delete(DataPath);
        Press(Key.Enter);

        WaitForScene(GlobalConstant.SCENE_LOGIN);
        // The game didn't connect to the servers at the address in its package instead.
        Assert.Empty(Web.RequestedPaths);
    }

    [Fact]
    public void The_window_opens_before_the_servers_run_and_says_that_it_waits_for_them()
    {
        var canStart = new TaskCompletionSource();
        LocalServers.KeepRunning(StartLater(), ServerCommand);
        Assert.True(FirstScene.Open());
        Until(() => SceneObject.Find("txt_tips").OrNull()?.GetComponent<Text>()!.Value.Contains("servers") == true, "the reason");

        canStart.SetResult();
        WaitForScene(GlobalConstant.SCENE_LOGIN);

        async Task<LocalServers.RunningServers?> StartLater()
        {
            await canStart.Task;
            return await LocalServers.StartAsync(ServerCommand);
        }
    }

    [Fact]
    public void Servers_that_have_died_start_again_with_the_same_address_and_data()
    {
        // The servers use the port that is stored in their data folder. So choose one that no other test uses.
        using (DataFolder folder = DataFolder.LockIfFree(DataPath)!)
            folder.WriteAddresses(new(Process: int.MaxValue, Web: null, WebPort: mPort, LoginPort: 0, LogicPort: 0));
        LocalServers.KeepRunning(LocalServers.StartAsync(ServerCommand), ServerCommand);
        StartGame();
        string address = GlobalContext.webServer!;

        KillServers();
        Until(() => GlobalContext.platformManager.areLocalServersDown, "the end of the servers");
        Until(() => !GlobalContext.platformManager.areLocalServersDown, "the new servers");

        // The data folder has an "ö" in its name. With a wrong encoding, the new servers would have created a second folder.
        Assert.Equal([DataPath], Directory.GetDirectories(Folder, "J*"));
        Assert.Equal(address, GlobalContext.platformManager.serverKey);
    }

    [Fact]
    public void The_game_requests_new_servers_if_they_are_down_when_the_player_logs_in()
    {
        LocalServers.KeepRunning(LocalServers.StartAsync(ServerCommand), ServerCommand);
        StartGame();

        GlobalContext.platformManager.areLocalServersDown = true;
        LogIn();
        Step(2);
        Assert.True(GlobalContext.platformManager.areLocalServersRequested);
    }
}

using System.Diagnostics;
using Engine;
using Kestrun.Desktop;
using Kestrun.Server;

namespace Kestrun.Journeys;

/// <summary>The servers that the game runs itself, whatever becomes of them.</summary>
public sealed class LocalServersJourney : GameJourney
{
    private const string LANGUAGE = "LC_ALL";

    /// <summary>
    /// Other tests' servers take the usual port as soon as it is free, also while these are gone for a moment. This one belongs to this
    /// process, and lies below those that the system gives out.
    /// </summary>
    private static readonly int mPort = 10_000 + Environment.ProcessId % 20_000;

    private readonly string? mLanguage = Environment.GetEnvironmentVariable(LANGUAGE);

    // Not every system writes other letters than the Latin ones as the game reads them.
    public LocalServersJourney() => Environment.SetEnvironmentVariable(LANGUAGE, "de_DE.ISO-8859-1");

    private string Heroes => Path.Combine(Folder, "Jörg");

    private string[] Command =>
    [
        "dotnet", typeof(LogicServer).Assembly.Location, "--package", Package.Folder, "--content", Package.WebFolder, "--data", Heroes,
    ];

    public override void Dispose()
    {
        Environment.SetEnvironmentVariable(LANGUAGE, mLanguage);
        // They write into the folder up to their end.
        Kill();
        base.Dispose();
    }

    private void Kill()
    {
        using Process servers = Process.GetProcessById(DataFolder.ReadAddresses(Heroes)!.Process);
        servers.Kill();
        servers.WaitForExit();
    }

    /// <summary>Whatever program listens where they would be has nothing to say.</summary>
    [Fact]
    public void Those_that_cant_start_are_tried_again_when_the_player_says_so()
    {
        File.WriteAllText(Heroes, "in its place");
        LocalServers.KeepRunning(LocalServers.StartAsync([""]), Command);
        Assert.True(FirstScene.Open());
        for (int i = 0; i < 2; i++)
        {
            Assert.Contains("can't be started", WaitForQuestion());
            if (i == 1)
                File.Delete(Heroes);
            Press(Key.Enter);
        }
        WaitForScene(GlobalConstant.SCENE_LOGIN);
        Assert.Empty(Web.RequestedPaths);
    }

    [Fact]
    public void The_window_opens_before_they_run_and_says_so_when_they_take_long()
    {
        var start = new TaskCompletionSource();
        LocalServers.KeepRunning(Begin(), Command);
        Assert.True(FirstScene.Open());
        Until(() => SceneObject.Find("txt_tips").OrNull()?.GetComponent<Text>()!.Value.Contains("servers") == true, "the reason");
        start.SetResult();
        WaitForScene(GlobalConstant.SCENE_LOGIN);

        async Task<LocalServers.RunningServers?> Begin()
        {
            await start.Task;
            return await LocalServers.StartAsync(Command);
        }
    }

    [Fact]
    public void Those_that_have_died_come_back_where_they_were_with_the_same_heroes()
    {
        using (DataFolder folder = DataFolder.LockIfFree(Heroes)!)
            folder.WriteAddresses(new(int.MaxValue, null, mPort, 0, 0));
        LocalServers.KeepRunning(LocalServers.StartAsync(Command), Command);
        StartGame();
        string place = GlobalContext.webServer!;
        Kill();
        Until(() => GlobalContext.platformManager.areLocalServersDown, "their end");
        Until(() => !GlobalContext.platformManager.areLocalServersDown, "others");
        Assert.Equal([Heroes], Directory.GetDirectories(Folder, "J*"));
        Assert.Equal(place, GlobalContext.platformManager.serverKey);

        // Whoever has waited at the login while they couldn't be started needs them as soon as he goes on.
        GlobalContext.platformManager.areLocalServersDown = true;
        LogIn();
        Step(2);
        Assert.True(GlobalContext.platformManager.areLocalServersRequested);
    }
}

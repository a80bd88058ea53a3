using Engine;
using Kestrun.Desktop;
using Kestrun.Entity;
using Kestrun.Journeys;
using Kestrun.Tests;

namespace Kestrun.Benchmarks;

/// <summary>
/// The whole game in offline mode, with a hero in the valley. Frames follow one another without a pause. Errors are
/// printed as soon as they occur.
/// </summary>
internal sealed class OfflineRun : IDisposable
{
    private const float FRAME_SECONDS = 1 / 30f;
    /// <summary>Frames after which waiting for something fails.</summary>
    private const int MAX_WAITING_FRAMES = 100_000;

    private readonly string mFolder = Directory.CreateTempSubdirectory("kestrun-solo-").FullName;

    public OfflineRun(int calling)
    {
        Host = new Host(new() { PackagePath = Stage.Package, DataPath = mFolder });
        // Don't print the client's log, so that the errors are easy to see.
        Prefs.Set(Setting.IS_SHOW_LOG, 0);
        Log.Received += OnLogLine;
        GlobalConstant.IS_NETWORK = false;
        EnterGame(calling);
    }

    public Host Host { get; }
    public int Errors { get; private set; }

    /// <summary>Returns whether the hero is in a place and can be controlled.</summary>
    public static bool IsHeroReady() => HeroControl.IsGameVisible && GlobalContext.sceneManager.GetHeroData() is { } hero &&
        GlobalContext.sceneManager.GetObjectById<HeroEntity>(hero.id) is { isActive: true };

    public void Step() => Host.Step(FRAME_SECONDS);

    /// <param name="name">What the method waits for, for the error message.</param>
    public void Until(Func<bool> isDone, string name)
    {
        int frames = 0;
        while (!isDone())
        {
            if (frames == MAX_WAITING_FRAMES)
                throw new TimeoutException($"Still waiting for {name}.");
            Step();
            frames++;
        }
    }

    public void Dispose()
    {
        Host.Dispose();
        Directory.Delete(mFolder, recursive: true);
    }

    /// <summary>Creates a hero and enters the valley with it.</summary>
    private void EnterGame(int calling)
    {
        if (!FirstScene.Open())
            throw new InvalidOperationException("The game can't be opened.");
        Until(() => Scenes.ActiveName == GlobalConstant.SCENE_LOGIN, "the login");
        ConnectParams player = KxLuaHelper.GetConnectParam();
        player.user = "solo";
        player.rolename = "Wren";
        player.prof = calling;
        KxLuaHelper.SetConnectParam(player);
        KxLuaHelper.DoSchemeLoginGame();
        Until(() => Scenes.ActiveName == GlobalConstant.SCENE_LEVEL_CREATE, "the list of heroes");
        KxLuaHelper.DoSchemeEnterGame();
        Until(IsHeroReady, "the valley");
    }

    private void OnLogLine(LogLine line)
    {
        if (line.Level is not (LogLevel.Error or LogLevel.Exception))
            return;
        Errors++;
        Console.WriteLine($"{line.Text}\n{line.Stack}");
    }
}

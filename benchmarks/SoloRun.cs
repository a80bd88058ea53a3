/*
 * Starts the game without a network and takes it through the login until the hero is in the
 * valley, all in the constructor, so the object can be used at once. After that, callers let time
 * pass with Step or Until. A frame counts as a thirtieth of a second, however long it really took.
 */
using Engine;
using Kestrun.Desktop;
using Kestrun.Entity;
using Kestrun.Journeys;
using Kestrun.Tests;

namespace Kestrun.Benchmarks;

/// <summary>The game of somebody who plays alone, as fast as frames go. Errors are told as they come.</summary>
internal sealed class SoloRun : IDisposable
{
    private const float FRAME = 1 / 30f;
    /// <summary>Frames after which nothing comes any more.</summary>
    private const int PATIENCE = 100_000;

    private readonly string mFolder = Directory.CreateTempSubdirectory("kestrun-solo-").FullName;

    public SoloRun(int calling)
    {
        Host = new Host(new() { PackagePath = Stage.Package, DataPath = mFolder });
        // What else the client has to say would hide it.
        Prefs.Set(Setting.IS_SHOW_LOG, 0);
        // Comes before the login, so that errors during the login are counted, too.
        Log.Received += Note;
        GlobalConstant.IS_NETWORK = false;
        Enter(calling);
    }

    public Host Host { get; }
    public int Errors { get; private set; }

    public void Step() => Host.Step(FRAME);

    /// <summary>
    /// The condition is checked before each step, so nothing moves if it holds already. It gives up
    /// after 100,000 frames, which are about 55 minutes in the game.
    /// </summary>
    public void Until(Func<bool> holds, string what)
    {
        for (int frame = 0; !holds(); frame++)
        {
            if (frame == PATIENCE)
                throw new TimeoutException($"Still waiting for {what}.");
            Step();
        }
    }

    public void Dispose()
    {
        Host.Dispose();
        Directory.Delete(mFolder, recursive: true);
    }

    private void Enter(int calling)
    {
        if (!FirstScene.Open())
            throw new InvalidOperationException("The game can't be opened.");
        Until(() => Scenes.ActiveName == GlobalConstant.SCENE_LOGIN, "the login");
        ConnectParams player = KxLuaHelper.GetConnectParam();
        (player.user, player.rolename, player.prof) = ("solo", "Wren", calling);
        KxLuaHelper.SetConnectParam(player);
        KxLuaHelper.DoSchemeLoginGame();
        Until(() => Scenes.ActiveName == GlobalConstant.SCENE_LEVEL_CREATE, "her heroes");
        KxLuaHelper.DoSchemeEnterGame();
        // The hero's data alone isn't enough: the entity with the same id must exist and be
        // active, too.
        Until(() => Hands.IsOpen && GlobalContext.sceneManager.GetHeroData() is { } hero &&
            GlobalContext.sceneManager.GetObjectById<HeroEntity>(hero.id) is { isActive: true }, "the valley");
    }

    private void Note(LogLine line)
    {
        if (line.Level is not (LogLevel.Error or LogLevel.Exception))
            return;
        Errors++;
        Console.WriteLine($"{line.Text}\n{line.Stack}");
    }
}

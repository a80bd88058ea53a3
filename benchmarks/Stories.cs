using Engine;
using Kestrun.Desktop;
using Kestrun.Entity;
using Kestrun.Journeys;
using Kestrun.Tests;

namespace Kestrun.Benchmarks;

/// <summary>
/// A hero of a calling is led through stories of random acts, as fast as frames go:
/// dotnet run -c Release --project benchmarks -- stories 300 1. One that ends badly is told as short as it can be.
/// A third number is the seed of the first one.
/// </summary>
internal sealed class Stories : IDisposable
{
    private const float FRAME = 1 / 30f;
    /// <summary>Frames after which the valley doesn't open any more.</summary>
    private const int PATIENCE = 100_000;

    private readonly string mFolder = Directory.CreateTempSubdirectory("kestrun-stories-").FullName;
    private readonly Host mHost;
    private int mErrors;

    private Stories()
    {
        mHost = new Host(new() { PackagePath = Stage.Package, DataPath = mFolder });
        // What else the client has to say would hide it.
        Prefs.Set(Setting.IS_SHOW_LOG, 0);
        Log.Received += Note;
        GlobalConstant.IS_NETWORK = false;
    }

    public static int Run(int count, int calling, int first)
    {
        using var run = new Stories();
        Hands hands = run.Enter(calling);
        int bad = 0;
        for (int seed = first; seed < first + count; seed++)
            bad += Tell(new Tale(hands, seed)) ? 0 : 1;
        Console.WriteLine($"{count} stories, {bad} of them end badly, {run.mErrors} errors");
        return bad + run.mErrors == 0 ? 0 : 1;
    }

    public void Dispose()
    {
        mHost.Dispose();
        Directory.Delete(mFolder, recursive: true);
    }

    private static bool Tell(Tale tale)
    {
        if (tale.Tell() is not { } fault)
            return true;
        tale.Shrink();
        Console.WriteLine($"At the end she {fault}. {tale}");
        return false;
    }

    private Hands Enter(int calling)
    {
        if (!FirstScene.Open())
            throw new InvalidOperationException("The game can't be opened.");
        Until(() => Scenes.ActiveName == GlobalConstant.SCENE_LOGIN);
        ConnectParams player = KxLuaHelper.GetConnectParam();
        (player.user, player.rolename, player.prof) = ("stories", "Wren", calling);
        KxLuaHelper.SetConnectParam(player);
        KxLuaHelper.DoSchemeLoginGame();
        Until(() => Scenes.ActiveName == GlobalConstant.SCENE_LEVEL_CREATE);
        KxLuaHelper.DoSchemeEnterGame();
        Until(() => SceneObject.Find("Windows/valley") != null && GlobalContext.sceneManager.GetHeroData() is { } hero &&
            GlobalContext.sceneManager.GetObjectById<HeroEntity>(hero.id) is { isActive: true });
        var hands = new Hands(mHost);
        hands.Prepare();
        return hands;
    }

    private void Until(Func<bool> holds)
    {
        for (int frame = 0; !holds(); frame++)
        {
            if (frame == PATIENCE)
                throw new TimeoutException("The valley doesn't open.");
            mHost.Step(FRAME);
        }
    }

    private void Note(LogLine line)
    {
        if (line.Level is not (LogLevel.Error or LogLevel.Exception))
            return;
        mErrors++;
        Console.WriteLine($"{line.Text}\n{line.Stack}");
    }
}

using System.Diagnostics;
using System.Globalization;
using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Desktop;
using Kestrun.Entity;
using Kestrun.Game;
using Kestrun.Journeys;
using Kestrun.Tests;

namespace Kestrun.Benchmarks;

/// <summary>
/// Plays alone, and measures frames as the player sees them in the valley, in fights, in the hollow and in the menu:
/// dotnet run -c Release --project benchmarks -- views 60. It needs a display. After the number of frames the views can be named
/// that matter, "valley,menu" or "all", and then a folder that keeps a picture of each view.
/// </summary>
internal sealed partial class Views : IDisposable
{
    private const int VALLEY = 1001, HOLLOW = 5001;
    private const int MOSSRAM = 21;
    private const int LONGEST_WAIT = 3000;

    private readonly int mFrames;
    private readonly string[] mWanted;
    private readonly string? mPictures;
    private readonly string mFolder = Directory.CreateTempSubdirectory("kestrun-views-").FullName;
    private readonly Host mHost;

    private Views(int frames, string wanted, string? pictures)
    {
        (mFrames, mWanted, mPictures) = (frames, wanted.Split(','), pictures);
        mHost = new Host(new() { PackagePath = Stage.Package, DataPath = mFolder, Window = true });
        GlobalConstant.IS_NETWORK = false;
        // The picture stays as the player wants it, however slow it is.
        PerformManager.LOW_FPS = -1;
    }

    private static SceneManager Scene => GlobalContext.sceneManager;
    private static HeroEntity Hero => Scene.GetObjectById<HeroEntity>(Scene.GetHeroID())!;

    public static int Run(int frames, string wanted, string? pictures)
    {
        using var views = new Views(frames, wanted, pictures);
        if (!FirstScene.Open())
            return 1;
        views.Enter();
        if (views.mWanted[0] == "around")
        {
            if (views.Wants("hollow"))
                views.GoTo(HOLLOW);
            views.LookAround(views.Wants("hollow") ? mHollowSpots : mSpots);
            return 0;
        }
        views.Look("valley", new(10, 0, 1), 40);
        views.Look("meadow", new(-5, 0, 15), 200);
        views.Look("town", new(-4, 0, 22), 0);
        views.Look("ridge", new(20, 3.6f, -2), -60);
        views.Look("wood", new(-16, 0, 2), 120);
        if (views.Wants("fight"))
            views.FightRams();
        if (views.Wants("menu"))
            views.OpenMenu();
        if (!views.Wants("arrival") && !views.Wants("hollow") && !views.Wants("cairn"))
            return 0;
        views.GoTo(HOLLOW);
        views.Look("arrival", new(-2.5f, 0, 8.5f), 180);
        views.Look("hollow", new(0, 0, 6), 180);
        if (views.Wants("cairn"))
            views.FightCairn();
        return 0;
    }

    public void Dispose()
    {
        mHost.Dispose();
        Directory.Delete(mFolder, recursive: true);
    }

    private bool Wants(string view) => mWanted[0] == "all" || mWanted.Contains(view);

    private void Enter()
    {
        UntilOpen("login");
        Press(Key.Enter);
        UntilOpen("create");
        Frames(60);
        Keep("heroes");
        Input.Simulate.Type("Wren");
        mHost.Step();
        Press(Key.Enter);
        UntilThere();
        Hands.ShutGates();
    }

    private void GoTo(int place)
    {
        KxLuaHelper.DoSchemeChangeScene(place, 0, 0, 0, 0);
        Until(() => GlobalContext.flowManager.isRunning, "the way");
        UntilThere();
    }

    /// <summary>From a place, while the camera turns once around the hero.</summary>
    private void Look(string name, Vector3 place, float turn)
    {
        if (!Wants(name))
            return;
        Hero.UpdateToPoint(place);
        Turn(turn);
        Frames(60);
        Keep(name);
        Measure(name, () => Turn(360f / mFrames));
    }

    private void FightRams()
    {
        var home = new Vector3(10, 0, 1);
        Hero.UpdateToPoint(home);
        Frames(30);
        for (int i = 0; i < 3; i++)
        {
            (float x, float z) = MathF.SinCos(i * 0.8f);
            KxLuaWrapper.CreateEntity(EntityType.Monster, MOSSRAM, home.X + x * 2, 0, home.Z + z * 2);
        }
        Frames(30);
        Fight("fight");
    }

    /// <summary>Just as it looks there: with bars, squire and flying stones.</summary>
    private void FightCairn()
    {
        Hero.UpdateToPoint(new(0, 0, 1));
        Until(() => SceneObject.Find("Windows/valley/guardian").OrNull()?.ActiveInHierarchy == true, "the Old Cairn");
        foreach (MonsterData cairn in Hands.Around<MonsterData>())
            Strengthen(cairn);
        // The camera has come to rest behind the hero.
        Frames(60);
        Fight("cairn");
    }

    private static void Strengthen(EntityData fighter)
    {
        fighter.coreProp.SetProp(PropDefine.hpMax, 1_000_000L);
        fighter.coreProp.SetProp(PropDefine.hp, 1_000_000L);
    }

    private void Fight(string name)
    {
        int frame = 0;
        Strengthen(Scene.GetHeroData()!);
        while (frame < 40)
        {
            Strike();
            mHost.Step();
        }
        Keep(name);
        Measure(name, Strike);
        foreach (Key key in (Key[])[Key.D1, Key.D2, Key.D3])
            Input.Simulate.Press(key, down: false);
        Frames(60);

        void Strike()
        {
            Key key = (frame / 20 % 4) switch { 1 => Key.D2, 3 => Key.D3, _ => Key.D1 };
            Input.Simulate.Press(key, down: frame % 20 < 10);
            frame++;
        }
    }

    private void OpenMenu()
    {
        Hero.UpdateToPoint(new(10, 0, 1));
        Frames(60);
        Press(Key.Escape);
        UntilOpen("menu");
        Frames(30);
        Keep("menu");
        Measure("menu", () => { });
        Press(Key.Escape);
        Until(() => SceneObject.Find("Windows/menu") == null, "the end of the menu");
    }

    private void Measure(string name, Action before)
    {
        var frames = new List<double>();
        TimeSpan start = Environment.CpuUsage.TotalTime;
        int calls = 0;
        for (int i = 0; i < mFrames; i++)
        {
            before();
            long began = Stopwatch.GetTimestamp();
            mHost.Step();
            frames.Add(Stopwatch.GetElapsedTime(began).TotalMilliseconds);
            calls += Graphics.DrawCalls;
        }
        TimeSpan worked = Environment.CpuUsage.TotalTime - start;
        frames.Sort();
        Console.WriteLine(string.Create(CultureInfo.InvariantCulture,
            $"{name,-8} {frames[mFrames / 2],6:F1} ms a frame, one in ten less than {frames[mFrames / 10],6:F1} ms " +
            $"and one more than {frames[^(mFrames / 10 + 1)],6:F1} ms, " +
            $"{worked.TotalMilliseconds / mFrames,6:F1} ms of all cores together, {calls / mFrames} draw calls"));
    }

    private void Keep(string name)
    {
        if (mPictures is null)
            return;
        Directory.CreateDirectory(mPictures);
        Screen.Capture(Path.Combine(mPictures, name + ".png"));
    }

    private static void Turn(float degrees) =>
        Hands.Run(string.Create(CultureInfo.InvariantCulture, $"require('play.camera').turn({degrees * 4}, 0)"));

    private void Press(Key key)
    {
        Input.Simulate.Press(key, down: true);
        mHost.Step();
        Input.Simulate.Press(key, down: false);
        mHost.Step();
    }

    private void Frames(int count)
    {
        for (int i = 0; i < count; i++)
            mHost.Step();
    }

    private void UntilOpen(string window) => Until(
        () => SceneObject.Find("Windows/" + window).OrNull()?.GetComponent<CanvasGroup>().OrNull()?.Alpha == 1, $"the window \"{window}\"");

    private void UntilThere()
    {
        Until(() => Scene.OrNull()?.GetHeroData() is not null && Hero is { isActive: true } && !GlobalContext.flowManager.isRunning
            && !GlobalContext.chainNodeMgr.activeNodes.Any(), "the hero");
        UntilOpen("valley");
        Until(() => SceneObject.Find("Curtain") == null, "the view");
    }

    private void Until(Func<bool> holds, string what)
    {
        for (int i = 0; !holds(); i++)
        {
            if (i == LONGEST_WAIT)
                throw new TimeoutException($"Still waiting for {what}.");
            mHost.Step();
        }
    }
}

/*
 * Starts the game with a temporary data folder, goes through the login and the creation of a hero,
 * and then prints the timing of each chosen view. Run visits the views in the valley before those
 * in the hollow, because GoTo leaves the valley. The game advances through mHost.Step, so waiting,
 * pressing keys and measuring are loops of steps. A view places the hero, lets the scene settle,
 * saves an image if there is a folder, and gives Measure an action to run before each frame. If
 * the first name is "around", it saves images of spots and times nothing.
 */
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
/// Measures frames of the whole game in offline mode, in the valley, in fights, in the hollow and in the menu:
/// dotnet run -c Release --project benchmarks -- views 60. It needs a display. The number is that of the frames for each view. It
/// can be followed by the names of the views, such as "valley,menu", or "all", and by a folder that gets an image of each
/// view.
/// </summary>
internal sealed partial class Views : IDisposable
{
    private const int VALLEY = 1001, HOLLOW = 5001;
    private const int MOSSRAM = 21;
    private const int MAX_WAITING_FRAMES = 3000;

    /// <summary>
    /// The number of measured frames for each view, which must be at least 1 there. Only with
    /// "around" may it be 0, because that path never reaches the divisions by it.
    /// </summary>
    private readonly int mFrames;
    private readonly string[] mViews;
    private readonly string? mImageFolder;
    private readonly string mFolder = Directory.CreateTempSubdirectory("kestrun-views-").FullName;
    private readonly Host mHost;

    private Views(int frames, string views, string? imageFolder)
    {
        mFrames = frames;
        mViews = views.Split(',');
        mImageFolder = imageFolder;
        mHost = new Host(new() { PackagePath = Stage.Package, DataPath = mFolder, Window = true });
        GlobalConstant.IS_NETWORK = false;
        // Keep the graphics quality, even if the frames are slow.
        PerformManager.LOW_FPS = -1;
    }

    private static SceneManager Scene => GlobalContext.sceneManager;
    /// <summary>
    /// Looks up the hero again on each use, so it is the one of the current scene. It may only be
    /// relied on after UntilHeroIsReady.
    /// </summary>
    private static HeroEntity Hero => Scene.GetObjectById<HeroEntity>(Scene.GetHeroID())!;

    public static int Run(int frames, string viewNames, string? imageFolder)
    {
        using var views = new Views(frames, viewNames, imageFolder);
        if (!FirstScene.Open())
            return 1;
        views.EnterGame();
        if (views.mViews[0] == "around")
        {
            if (views.Includes("hollow"))
                views.GoTo(HOLLOW);
            views.CaptureSpots(views.Includes("hollow") ? mHollowSpots : mSpots);
            return 0;
        }

        views.MeasureTurn("valley", new(10, 0, 1), startAngle: 40);
        views.MeasureTurn("meadow", new(-5, 0, 15), startAngle: 200);
        views.MeasureTurn("town", new(-4, 0, 22), startAngle: 0);
        views.MeasureTurn("ridge", new(20, 3.6f, -2), startAngle: -60);
        views.MeasureTurn("wood", new(-16, 0, 2), startAngle: 120);
        if (views.Includes("fight"))
            views.MeasureFightWithRams();
        if (views.Includes("menu"))
            views.MeasureMenu();

        if (!views.Includes("arrival") && !views.Includes("hollow") && !views.Includes("cairn"))
            return 0;
        views.GoTo(HOLLOW);
        views.MeasureTurn("arrival", new(-2.5f, 0, 8.5f), startAngle: 180);
        views.MeasureTurn("hollow", new(0, 0, 6), startAngle: 180);
        if (views.Includes("cairn"))
            views.MeasureFightWithCairn();
        return 0;
    }

    public void Dispose()
    {
        // The host uses the folder as its data path, so it has to end before the folder is
        // deleted.
        mHost.Dispose();
        Directory.Delete(mFolder, recursive: true);
    }

    /// <summary>
    /// "all" counts only as the first name. Other names must match completely, including upper and
    /// lower case.
    /// </summary>
    private bool Includes(string view) => mViews[0] == "all" || mViews.Contains(view);

    private void EnterGame()
    {
        UntilOpen("login");
        Press(Key.Enter);
        UntilOpen("create");
        RunFrames(60);
        SaveImage("heroes");
        Input.Simulate.Type("Wren");
        mHost.Step();
        Press(Key.Enter);
        UntilHeroIsReady();
        HeroControl.DisableGates();
    }

    private void GoTo(int place)
    {
        KxLuaHelper.DoSchemeChangeScene(place, 0, 0, 0, 0);
        // Wait for the start of the change first. Otherwise UntilHeroIsReady could accept the hero
        // of the old scene, who is still ready.
        Until(() => GlobalContext.flowManager.isRunning, "the change of the scene");
        UntilHeroIsReady();
    }

    /// <summary>Measures frames while the camera turns once around the hero.</summary>
    /// <param name="position">The position of the hero.</param>
    /// <param name="startAngle">The angle in degrees by which the camera turns before the measurement.</param>
    private void MeasureTurn(string view, Vector3 position, float startAngle)
    {
        if (!Includes(view))
            return;
        Hero.UpdateToPoint(position);
        TurnCamera(startAngle);
        RunFrames(60);
        SaveImage(view);
        // The steps add up to one full turn: with 60 frames, the camera turns by 6 degrees before
        // each.
        Measure(view, beforeFrame: () => TurnCamera(360f / mFrames));
    }

    private void MeasureFightWithRams()
    {
        var position = new Vector3(10, 0, 1);
        Hero.UpdateToPoint(position);
        RunFrames(30);
        // Puts the rams 2 metres from the hero, at 0, 0.8 and 1.6 radians, which is about 46
        // degrees apart. The first stands straight ahead along the z axis.
        for (int i = 0; i < 3; i++)
        {
            (float x, float z) = MathF.SinCos(i * 0.8f);
            KxLuaWrapper.CreateEntity(EntityType.Monster, MOSSRAM, position.X + x * 2, 0, position.Z + z * 2);
        }
        RunFrames(30);
        MeasureFight("fight");
    }

    /// <summary>Measures the fight with the Old Cairn, including its health bar, the squire and the flying stones.</summary>
    private void MeasureFightWithCairn()
    {
        Hero.UpdateToPoint(new(0, 0, 1));
        // A window that is missing or inactive gives null or false, and both keep the loop
        // waiting.
        Until(() => SceneObject.Find("Windows/valley/guardian").OrNull()?.ActiveInHierarchy == true, "the Old Cairn");
        foreach (MonsterData cairn in HeroControl.FindNearby<MonsterData>())
            MakeInvincible(cairn);
        // Wait until the camera has stopped behind the hero.
        RunFrames(60);
        MeasureFight("cairn");
    }

    /// <summary>
    /// Works through the amount of health alone: a million points are meant to outlast the measured
    /// frames, so that the fight doesn't end early.
    /// </summary>
    private static void MakeInvincible(EntityData fighter)
    {
        fighter.coreProp.SetProp(PropDefine.hpMax, 1_000_000L);
        fighter.coreProp.SetProp(PropDefine.hp, 1_000_000L);
    }

    private void MeasureFight(string view)
    {
        // PressSkillKeys counts this up, both in the 40 frames of warm-up and in Measure, so the
        // rhythm of the keys continues without a break.
        int frame = 0;
        MakeInvincible(Scene.GetHeroData()!);
        while (frame < 40)
        {
            PressSkillKeys();
            mHost.Step();
        }
        SaveImage(view);
        Measure(view, beforeFrame: PressSkillKeys);
        // The measurement can end while a key is held. With 65 frames, the last one has the number
        // 104, and 104 % 20 = 4 means that D2 is still down.
        foreach (Key key in (Key[])[Key.D1, Key.D2, Key.D3])
            Input.Simulate.Press(key, down: false);
        RunFrames(60);

        // Holds a key for 10 frames, releases it for 10 frames, and then takes the next key.
        void PressSkillKeys()
        {
            // The keys repeat every 80 frames in the order D1, D2, D1, D3. Frame 25 holds D2, as
            // 25 / 20 = 1 and 25 % 20 = 5, and frame 35 releases it.
            Key key = (frame / 20 % 4) switch { 1 => Key.D2, 3 => Key.D3, _ => Key.D1 };
            Input.Simulate.Press(key, down: frame % 20 < 10);
            frame++;
        }
    }

    private void MeasureMenu()
    {
        Hero.UpdateToPoint(new(10, 0, 1));
        RunFrames(60);
        Press(Key.Escape);
        UntilOpen("menu");
        RunFrames(30);
        SaveImage("menu");
        Measure("menu", beforeFrame: () => { });
        Press(Key.Escape);
        // The menu must be gone before a later view is measured, or it would be drawn there too.
        Until(() => SceneObject.Find("Windows/menu") == null, "the end of the menu");
    }

    /// <summary>
    /// Runs beforeFrame ahead of the stopwatch, so its work isn't part of the frame times. The
    /// processor time covers the whole loop and does include it.
    /// </summary>
    private void Measure(string view, Action beforeFrame)
    {
        var frames = new List<double>();
        TimeSpan startCpuTime = Environment.CpuUsage.TotalTime;
        int drawCalls = 0;
        for (int i = 0; i < mFrames; i++)
        {
            beforeFrame();
            long start = Stopwatch.GetTimestamp();
            mHost.Step();
            frames.Add(Stopwatch.GetElapsedTime(start).TotalMilliseconds);
            drawCalls += Graphics.DrawCalls;
        }
        TimeSpan cpuTime = Environment.CpuUsage.TotalTime - startCpuTime;
        frames.Sort();
        // The list is sorted, so positions in it are shares of the frames. With 60 frames, the
        // median is at index 30, the fast tenth at 6 and the slow tenth at 53. Below 10 frames,
        // the last two are the fastest and the slowest frame.
        Console.WriteLine(string.Create(CultureInfo.InvariantCulture,
            $"{view,-8} frames of {frames[mFrames / 2],6:F1} ms, one in ten takes {frames[mFrames / 10],6:F1} ms or less, " +
            $"and one {frames[^(mFrames / 10 + 1)],6:F1} ms or more, " +
            $"{cpuTime.TotalMilliseconds / mFrames,6:F1} ms of all cores together, {drawCalls / mFrames} draw calls"));
    }

    private void SaveImage(string name)
    {
        if (mImageFolder is null)
            return;
        Directory.CreateDirectory(mImageFolder);
        Screen.Capture(Path.Combine(mImageFolder, name + ".png"));
    }

    /// <summary>
    /// The camera script gets four units for each degree, so 6 degrees become 24. The invariant
    /// culture matters because Lua would read a decimal comma as the start of another argument.
    /// </summary>
    private static void TurnCamera(float degrees) =>
        HeroControl.RunScript(string.Create(CultureInfo.InvariantCulture, $"require('play.camera').turn({degrees * 4}, 0)"));

    /// <summary>
    /// Gives the press and the release a frame each, so that the game can notice both.
    /// </summary>
    private void Press(Key key)
    {
        Input.Simulate.Press(key, down: true);
        mHost.Step();
        Input.Simulate.Press(key, down: false);
        mHost.Step();
    }

    private void RunFrames(int count)
    {
        for (int i = 0; i < count; i++)
            mHost.Step();
    }

    /// <summary>
    /// An alpha of exactly 1 means that the window is fully faded in. While the window or its group
    /// is missing, the comparison with null is false and the waiting goes on.
    /// </summary>
    private void UntilOpen(string window) => Until(
        () => SceneObject.Find("Windows/" + window).OrNull()?.GetComponent<CanvasGroup>().OrNull()?.Alpha == 1, $"the window \"{window}\"");

    private void UntilHeroIsReady()
    {
        // The data of the hero is checked first, because the later conditions need a scene that
        // exists.
        Until(() => Scene.OrNull()?.GetHeroData() is not null && Hero is { isActive: true } && !GlobalContext.flowManager.isRunning
            && !GlobalContext.chainNodeMgr.activeNodes.Any(), "the hero");
        UntilOpen("valley");
        Until(() => SceneObject.Find("Curtain") == null, "the end of the curtain that hides the new scene");
    }

    /// <param name="name">What the method waits for, for the error message.</param>
    private void Until(Func<bool> isDone, string name)
    {
        // The condition is tested before each step, so one that already holds costs no frame.
        // After 3000 steps in vain, the exception ends the run instead of letting it hang.
        int frames = 0;
        while (!isDone())
        {
            if (frames == MAX_WAITING_FRAMES)
                throw new TimeoutException($"Still waiting for {name}.");
            mHost.Step();
            frames++;
        }
    }
}

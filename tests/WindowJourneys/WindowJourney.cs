using System.Globalization;
using Engine;
using Kestrun.Entity;

namespace Kestrun.Journeys;

/// <summary>
/// The base of journeys by mouse and keys alone. They leave pictures in the folder "pictures" beside the tests;
/// KESTRUN_SIZE=1920x1080 in the environment takes them in another size, and KESTRUN_CARD=1 as with a graphics card.
/// </summary>
public abstract class WindowJourney : GameJourney
{
    protected const string WINDOWS = "Windows/";
    /// <summary>Frames from one that is drawn to the next: on a machine without a graphics card that takes most of the time.</summary>
    private const int DRAW_INTERVAL = 5;
    /// <summary>Frames in a row by which one knows that nothing happens.</summary>
    private const int STEADY_FRAMES = 8;

    private static readonly string mSize = Environment.GetEnvironmentVariable("KESTRUN_SIZE") ?? "1136x640";
    private static readonly bool? mHasGraphicsCard = GetIntFromEnvironment("KESTRUN_CARD", 0) == 1 ? true : null;

    protected override HostOptions Options
    {
        get
        {
            int[] sides = [.. mSize.Split('x').Select(side => int.Parse(side, CultureInfo.InvariantCulture))];
            return base.Options with { Window = true, IsResizable = true, Width = sides[0], Height = sides[1],
                HasGraphicsCard = mHasGraphicsCard };
        }
    }

    protected WindowJourney() => Engine.WindowImage.DrawInterval = DRAW_INTERVAL;

    protected static RectTransform FindPart(string path) => (RectTransform)SceneObject.Find(WINDOWS + path)!.Transform;
    protected static string GetText(string path) => FindPart(path).GetComponent<Text>()!.Value;

    /// <summary>It is there, and has come to rest.</summary>
    protected void WaitForWindow(string window)
    {
        Until(() => SceneObject.Find(WINDOWS + window).OrNull() is { } found && found.GetComponent<CanvasGroup>()!.Alpha == 1,
            $"the window \"{window}\"");
    }

    protected void WaitUntilClosed(string window) => Until(() => SceneObject.Find(WINDOWS + window) == null, $"the end of \"{window}\"");

    protected void Click(string path) => Click(FindPart(path).SceneObject);

    protected void TypeText(string text)
    {
        Input.Simulate.Type(text);
        Step();
    }

    /// <summary>The news have been read, and the name field waits.</summary>
    protected void OpenLoginWindow()
    {
        StartGame();
        WaitForWindow("notice");
        Press(Key.Enter);
        WaitUntilClosed("notice");
    }

    /// <summary>From the first window to a new hero's first steps.</summary>
    protected HeroEntity EnterValley(bool isOnline)
    {
        GlobalConstant.IS_NETWORK = isOnline;
        if (isOnline)
        {
            OpenLoginWindow();
            TypeText("anna");
        }
        else
        {
            StartGame();
            WaitForWindow("login");
        }
        Press(Key.Enter);
        WaitForWindow("create");
        TypeText("Wren");
        Press(Key.Enter);
        WaitForWindow("valley");
        HeroEntity? hero = null;
        Until(() => (hero = GlobalContext.sceneManager.GetObjectById<HeroEntity>(GlobalContext.sceneManager.GetHeroID())) is
            { isActive: true }, "the hero");
        Until(() => SceneObject.Find("Curtain") == null, "the view");
        return hero!;
    }

    /// <summary>Nothing happens, and frames that are drawn leave no garbage.</summary>
    protected void WaitUntilSteady()
    {
        int frames = 0;
        Engine.WindowImage.DrawInterval = 1;
        Until(() =>
        {
            long before = GC.GetAllocatedBytesForCurrentThread();
            Host.Step();
            frames = GC.GetAllocatedBytesForCurrentThread() == before ? frames + 1 : 0;
            return frames == STEADY_FRAMES;
        }, "frames without garbage");
        Engine.WindowImage.DrawInterval = DRAW_INTERVAL;
    }

    protected void SavePicture(string name)
    {
        string folder = Path.Combine(AppContext.BaseDirectory, "pictures", mSize);
        Directory.CreateDirectory(folder);
        Step(5);
        Assert.True(Screen.Capture(Path.Combine(folder, name + ".png")));
    }
}

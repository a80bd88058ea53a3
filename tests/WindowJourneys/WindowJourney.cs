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
    private const int DRAWN = 5;
    /// <summary>Frames in a row by which one knows that nothing happens.</summary>
    private const int STEADY = 8;

    private static readonly string mSize = Environment.GetEnvironmentVariable("KESTRUN_SIZE") ?? "1136x640";
    private static readonly bool? mHasCard = GetIntFromEnvironment("KESTRUN_CARD", 0) == 1 ? true : null;

    protected override HostOptions Options
    {
        get
        {
            int[] sides = [.. mSize.Split('x').Select(side => int.Parse(side, CultureInfo.InvariantCulture))];
            return base.Options with { Window = true, IsResizable = true, Width = sides[0], Height = sides[1], HasGraphicsCard = mHasCard };
        }
    }

    protected WindowJourney() => Engine.WindowImage.DrawInterval = DRAWN;

    protected static RectTransform Part(string path) => (RectTransform)SceneObject.Find(WINDOWS + path)!.Transform;
    protected static string TextOf(string path) => Part(path).GetComponent<Text>()!.Value;

    /// <summary>It is there, and has come to rest.</summary>
    protected void UntilOpen(string window)
    {
        Until(() => SceneObject.Find(WINDOWS + window).OrNull() is { } found && found.GetComponent<CanvasGroup>()!.Alpha == 1,
            $"the window \"{window}\"");
    }

    protected void UntilGone(string window) => Until(() => SceneObject.Find(WINDOWS + window) == null, $"the end of \"{window}\"");

    protected void Click(string path) => Click(Part(path).SceneObject);

    protected void Write(string text)
    {
        Input.Simulate.Type(text);
        Step();
    }

    /// <summary>The news have been read, and the name field waits.</summary>
    protected void OpenLogin()
    {
        Start();
        UntilOpen("notice");
        Press(Key.Enter);
        UntilGone("notice");
    }

    /// <summary>From the first window to a new hero's first steps.</summary>
    protected HeroEntity EnterValley(bool isOnline)
    {
        GlobalConstant.IS_NETWORK = isOnline;
        if (isOnline)
        {
            OpenLogin();
            Write("anna");
        }
        else
        {
            Start();
            UntilOpen("login");
        }
        Press(Key.Enter);
        UntilOpen("create");
        Write("Wren");
        Press(Key.Enter);
        UntilOpen("valley");
        HeroEntity? hero = null;
        Until(() => (hero = GlobalContext.sceneManager.GetObjectById<HeroEntity>(GlobalContext.sceneManager.GetHeroID())) is
            { isActive: true }, "the hero");
        Until(() => SceneObject.Find("Curtain") == null, "the view");
        return hero!;
    }

    /// <summary>Nothing happens, and frames that are drawn leave no garbage.</summary>
    protected void UntilSteady()
    {
        int frames = 0;
        Engine.WindowImage.DrawInterval = 1;
        Until(() =>
        {
            long before = GC.GetAllocatedBytesForCurrentThread();
            Host.Step();
            frames = GC.GetAllocatedBytesForCurrentThread() == before ? frames + 1 : 0;
            return frames == STEADY;
        }, "frames without garbage");
        Engine.WindowImage.DrawInterval = DRAWN;
    }

    protected void Picture(string name)
    {
        string folder = Path.Combine(AppContext.BaseDirectory, "pictures", mSize);
        Directory.CreateDirectory(folder);
        Step(5);
        Assert.True(Screen.Capture(Path.Combine(folder, name + ".png")));
    }
}

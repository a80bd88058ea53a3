using System.Globalization;
using Engine;
using Kestrun.Entity;

namespace Kestrun.Journeys;

/// <summary>
/// The base of tests that play the game in a window, by mouse and keys. They save pictures of it to the folder "pictures" beside the test
/// assembly, for a developer to look at. In the environment, KESTRUN_SIZE=1920x1080 sets another window size, and KESTRUN_CARD=1 makes the
/// game draw everything that it draws with a graphics card.
/// </summary>
public abstract class WindowJourney : GameJourney
{
    protected const string WINDOWS = "Windows/";
    /// <summary>Only one of this number of frames is drawn, because drawing is slow without a graphics card.</summary>
    private const int DRAW_INTERVAL = 10;
    /// <summary>After this number of frames in a row without any allocation, nothing changes in the window any more.</summary>
    private const int STEADY_FRAMES = 8;

    private static readonly string mSize = Environment.GetEnvironmentVariable("KESTRUN_SIZE") ?? "1136x640";
    /// <summary>Null if the engine is to find out by itself.</summary>
    private static readonly bool? mHasGraphicsCard = GetIntFromEnvironment("KESTRUN_CARD", defaultValue: 0) == 1 ? true : null;

    protected override HostOptions Options
    {
        get
        {
            int[] sides = [.. mSize.Split('x').Select(side => int.Parse(side, CultureInfo.InvariantCulture))];
            return base.Options with
            {
                Window = true,
                IsResizable = true,
                Width = sides[0],
                Height = sides[1],
                HasGraphicsCard = mHasGraphicsCard,
            };
        }
    }

    protected WindowJourney() => Engine.WindowImage.DrawInterval = DRAW_INTERVAL;

    /// <summary>Returns a part of a window. It must be there.</summary>
    /// <param name="path">The window's name and the path within it: "login/panel/server".</param>
    protected static RectTransform FindPart(string path) => (RectTransform)SceneObject.Find(WINDOWS + path)!.Transform;
    /// <summary>Returns what a text in a window says.</summary>
    /// <inheritdoc cref="FindPart"/>
    protected static string GetText(string path) => FindPart(path).GetComponent<Text>()!.Value;

    /// <summary>Waits until a window is there and fully visible.</summary>
    protected void WaitForWindow(string window)
    {
        Until(() => SceneObject.Find(WINDOWS + window).OrNull() is { } found && found.GetComponent<CanvasGroup>()!.Alpha == 1,
            $"the window \"{window}\"");
    }

    protected void WaitUntilClosed(string window) => Until(() => SceneObject.Find(WINDOWS + window) == null, $"the end of \"{window}\"");

    /// <summary>Changes the size of the game's window, and waits until everything in it has adapted.</summary>
    protected void ResizeWindow(int width, int height)
    {
        Screen.Resize(width, height);
        Until(() => (Screen.Width, Screen.Height) == (width, height), "the window's size");
        Step(10);
    }

    /// <summary>Clicks a part of a window.</summary>
    /// <inheritdoc cref="FindPart"/>
    protected void Click(string path) => Click(FindPart(path).SceneObject);

    /// <summary>Types into the field that receives the keys.</summary>
    protected void TypeText(string text)
    {
        Input.Simulate.Type(text);
        Step();
    }

    /// <summary>Starts the game, and closes the news, so that the login window receives the keys.</summary>
    protected void OpenLoginWindow()
    {
        StartGame();
        WaitForWindow("notice");
        Press(Key.Enter);
        WaitUntilClosed("notice");
    }

    /// <summary>Starts the game, logs in and creates a hero. After that, the player sees it in the valley.</summary>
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
        WaitForHero();
        return HeroControl.Hero;
    }

    /// <summary>Waits until nothing changes in the window any more, and several drawn frames in a row allocate no memory.</summary>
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
        }, "frames without allocations");
        Engine.WindowImage.DrawInterval = DRAW_INTERVAL;
    }

    /// <summary>Saves a picture of the window. It must show something, but isn't compared with another one.</summary>
    protected void SavePicture(string name)
    {
        string folder = Path.Combine(AppContext.BaseDirectory, "pictures", mSize);
        Directory.CreateDirectory(folder);
        Step(5);
        Assert.True(Screen.Capture(Path.Combine(folder, name + ".png")));
    }
}

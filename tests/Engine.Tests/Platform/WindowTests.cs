using Raylib_cs;
using Xunit;

namespace Engine.Tests.Platform;

[Collection(WorldTest.NAME)]
public sealed class WindowTests : IDisposable
{
    private static readonly Color32 mWhite = new(255, 255, 255), mBlack = new(0, 0, 0);

    private readonly TestFolder mFolder = new();

    public void Dispose() => mFolder.Dispose();

    [WindowFact]
    public void The_finished_frame_can_be_read_and_saved()
    {
        const int WIDTH = 64, HEIGHT = 48;
        Color32 red = new(255, 0, 0), blue = new(0, 0, 255);
        using Host host = OpenWindow("test", WIDTH, HEIGHT);
        Rlgl.ClearColor(blue.R, blue.G, blue.B, blue.A);
        Rlgl.ClearScreenBuffers();
        // A red bar at the top.
        Raylib.DrawRectangle(0, 0, WIDTH, 10, new Raylib_cs.Color(red.R, red.G, red.B));

        // The lowest row comes first.
        Color32[] pixels = Screen.ReadPixels();
        Assert.Equal(WIDTH, Screen.Width);
        Assert.Equal(HEIGHT, Screen.Height);
        Assert.Equal(blue, pixels[0]);
        Assert.Equal(red, pixels[^1]);

        string file = Path.Combine(mFolder, "deep", "frame.png");
        Assert.True(Screen.Capture(file));
        Raylib_cs.Image image = Raylib.LoadImage(file);
        Raylib_cs.Color top = Raylib.GetImageColor(image, 5, 5);
        Raylib.UnloadImage(image);
        Assert.Equal(red, new Color32(top.R, top.G, top.B, top.A));
    }

    [WindowFact]
    public void The_pixels_per_inch_are_plausible()
    {
        using Host host = OpenWindow("density");

        Assert.InRange(Screen.Density, 0, 1000);
    }

    [WindowFact]
    public void A_window_without_a_title_does_not_get_the_title_of_the_previous_one()
    {
        OpenWindow("previous").Dispose();

        using Host host = OpenWindow("");

        // This throws an exception if there is no window with this title.
        using var window = new OtherX11Program(" ");
    }

    [WindowFact]
    public void A_larger_window_is_reported_once_and_filled_completely()
    {
        const int NEW_WIDTH = 600, NEW_HEIGHT = 400;
        using Host host = OpenWindow("larger", 400, 320, isResizable: true);
        // A white image in the upper right corner.
        var canvas = new SceneObject("canvas", typeof(Canvas), typeof(CanvasScaler));
        var corner = new SceneObject("corner", typeof(Image)).GetComponent<Image>()!;
        corner.Rect.SetParent(canvas.Transform, false);
        corner.Rect.AnchorMin = Vector2.One;
        corner.Rect.AnchorMax = Vector2.One;
        corner.Rect.Pivot = Vector2.One;
        // With this setting, the camera draws into a texture first, which must change its size, too.
        new SceneObject("camera").AddComponent<Camera>().DepthTexture = true;
        int resizedCount = 0;
        Screen.Resized += () => resizedCount++;
        host.Step();
        Assert.Equal(mWhite, Screen.ReadPixels()[^1]);

        Screen.Resize(NEW_WIDTH, NEW_HEIGHT);
        StepUntil(host, () => Screen.Width == NEW_WIDTH, "the new size");
        host.Step();

        Assert.Equal(NEW_HEIGHT, Screen.Height);
        Assert.Equal(1, resizedCount);
        Color32[] pixels = Screen.ReadPixels();
        Assert.Equal(NEW_WIDTH * NEW_HEIGHT, pixels.Length);
        Assert.Equal(mWhite, pixels[^1]);
        Assert.Equal(mBlack, pixels[0]);
    }

    /// <summary>The system would end the program if it asked for a size of 0 or less.</summary>
    [WindowFact]
    public void An_impossible_width_is_replaced_by_one_pixel()
    {
        using Host host = OpenWindow("sizes", 400, 320);

        foreach ((int width, int height, int actualWidth) in (ReadOnlySpan<(int, int, int)>)[(0, 200, 1), (-5, 100, 1), (500, 400, 500)])
        {
            Screen.Resize(width, height);
            StepUntil(host, () => Screen.Width == actualWidth && Screen.Height == height, $"a width of {actualWidth}");
        }
    }

    [WindowFact]
    public void A_window_only_moves_to_positions_and_gets_sizes_that_fit_a_monitor()
    {
        using Host host = OpenWindow("place", 400, 320, isResizable: true);
        host.Step();

        var valid = new WindowPlace(60, 50, 500, 400);
        AssertPlaceBecomes(valid, valid);

        // The position is too far to the right, so only the size changes.
        AssertPlaceBecomes(new(99999, 50, 520, 420), new(60, 50, 520, 420));

        // The window would be too wide, so nothing changes.
        AssertPlaceBecomes(new(10, 10, 99999, 400), new(60, 50, 520, 420));

        void AssertPlaceBecomes(WindowPlace requested, WindowPlace expected)
        {
            Screen.Place = requested;
            StepUntil(host, () => Screen.Place == expected, $"{expected}");
        }
    }

    /// <summary>The window would have 1136 × 640 pixels at normal scale.</summary>
    [Theory]
    [InlineData(1920, 1080, 1, 1136, 640)]
    [InlineData(3840, 2160, 2, 2272, 1280)]
    // This monitor isn't high enough for the whole scale. For title bar and task bar, 96 pixels times the scale stay free.
    [InlineData(1920, 1080, 2, 1576, 1080 - 2 * 96)]
    // This monitor isn't wide enough.
    [InlineData(1024, 768, 1, 1024, 576)]
    public void A_new_window_is_enlarged_by_the_display_scale_as_far_as_the_monitor_has_room(
        int monitorWidth, int monitorHeight, float scale, int width, int height)
    {
        const int MONITOR_LEFT = 100;
        var monitor = new WindowPlace(MONITOR_LEFT, 0, monitorWidth, monitorHeight);

        WindowPlace window = monitor.GetCentredPlace(1136, 640, scale);

        int left = MONITOR_LEFT + (monitorWidth - width) / 2;
        int top = (monitorHeight - height) / 2;
        Assert.Equal(new WindowPlace(left, top, width, height), window);
    }

    /// <summary>By default, the window library would stop the game until the player sees the window again.</summary>
    [WindowFact]
    public void A_minimised_game_continues_without_drawing()
    {
        if (!OperatingSystem.IsLinux())
            return;
        using Host host = OpenWindow("minimised");
        // Particles move, so each frame has to be drawn while the player can see them.
        new SceneObject("particles", typeof(ParticleSystem)).Transform.Position = new(0, 0, 3);
        new SceneObject("camera", typeof(Camera));
        host.Step();

        using var windowManager = new OtherX11Program("minimised");
        foreach (bool isMinimised in (ReadOnlySpan<bool>)[true, false])
        {
            windowManager.SetMinimised(isMinimised);
            StepUntil(host, () => Screen.IsMinimised == isMinimised, "the new state of the window");
            host.Step();
            Assert.Equal(isMinimised, WindowImage.IsUnchanged);
        }
    }

    [WindowFact]
    public void The_label_of_a_key_is_the_letter_on_the_players_keyboard()
    {
        if (!OperatingSystem.IsLinux())
            return;
        // A French keyboard has a Z in place of the W.
        Assert.Equal("Z", GetLabelOfW("z"));
        // Players with Russian keyboards know the Latin letters, too.
        Assert.Equal("W", GetLabelOfW("Cyrillic_tse"));
        Assert.Equal("W", GetLabelOfW("w"));
        Assert.Equal("Space", Input.GetKeySign(Key.Space));

        static string GetLabelOfW(string letterOnKeyboard)
        {
            const byte KEY_CODE_OF_W = 25;
            string label = "";
            OtherX11Program.RunWithKeyLabel(KEY_CODE_OF_W, letterOnKeyboard, () =>
            {
                using Host host = OpenWindow("letters");
                label = Input.GetKeySign(Key.W);
            });
            return label;
        }
    }

    [WindowFact]
    public void No_click_or_step_of_the_wheel_between_two_frames_gets_lost()
    {
        if (!OperatingSystem.IsLinux())
            return;
        const int HEIGHT = 48;
        using Host host = OpenWindow("clicks", 64, HEIGHT);
        host.Step();

        // The numbers are those of X11: 1 is the left button, 3 the right one, and 4 a step of the wheel.
        using (var mouse = new OtherX11Program("clicks"))
        {
            mouse.SendButton(1, down: true, 10, 20);
            mouse.SendButton(1, down: false, 10, 20);
            mouse.SendButton(3, down: true, 30, 40);
            mouse.SendButton(3, down: false, 30, 40);
            for (int i = 0; i < 3; i++)
                mouse.SendButton(4, down: true, 30, 40);
        }

        float scrolled = 0;
        // The game measures positions from the lower edge, and X11 from the upper one. A click is in the middle of its pixel.
        Vector2 leftClick = new(10.5f, HEIGHT - 20.5f), rightClick = new(30.5f, HEIGHT - 40.5f);
        StepAndCheckButtons(isLeftHeld: true, isRightHeld: false);
        Assert.Equal(leftClick, Input.MousePosition);
        StepAndCheckButtons(isLeftHeld: false, isRightHeld: false);
        Assert.Equal(leftClick, Input.MousePosition);
        StepAndCheckButtons(isLeftHeld: false, isRightHeld: true);
        Assert.Equal(rightClick, Input.MousePosition);
        StepAndCheckButtons(isLeftHeld: false, isRightHeld: false);
        Assert.Equal(rightClick, Input.MousePosition);
        StepAndCheckButtons(isLeftHeld: false, isRightHeld: false);
        Assert.Equal(3, scrolled);

        void StepAndCheckButtons(bool isLeftHeld, bool isRightHeld)
        {
            host.Step();
            scrolled += Input.Scroll.Y;
            Assert.Equal(isLeftHeld, Input.GetMouseButton(0));
            Assert.Equal(isRightHeld, Input.GetMouseButton(1));
        }
    }

    [WindowFact]
    public void A_click_in_a_corner_of_the_window_hits_the_image_that_fills_it()
    {
        if (!OperatingSystem.IsLinux())
            return;
        const int RIGHT = 63, BOTTOM = 47;
        using Host host = OpenWindow("corners", RIGHT + 1, BOTTOM + 1);
        var canvas = new SceneObject("canvas", typeof(Canvas), typeof(CanvasScaler));
        var background = new SceneObject("background", typeof(Image)).GetComponent<Image>()!;
        background.Rect.SetParent(canvas.Transform, false);
        background.Rect.AnchorMin = Vector2.Zero;
        background.Rect.AnchorMax = Vector2.One;
        background.Rect.SizeDelta = Vector2.Zero;
        EventSystem events = new SceneObject("events").AddComponent<EventSystem>();
        host.Step();

        foreach ((int x, int y) in (ReadOnlySpan<(int, int)>)[(0, 0), (RIGHT, 0), (0, BOTTOM), (RIGHT, BOTTOM)])
        {
            using (var mouse = new OtherX11Program("corners"))
            {
                mouse.SendButton(1, down: true, x, y);
                mouse.SendButton(1, down: false, x, y);
            }
            host.Step();

            List<SceneObject> hits = [];
            events.RaycastAll(Input.MousePosition, hits);
            Assert.True(Input.GetMouseButtonDown(0));
            Assert.True(hits.Count == 1, $"The click at {x}, {y} hits nothing.");
            host.Step();
        }
    }

    /// <summary>
    /// All keys are pressed during one slow frame: the player walks with W, opens the chat with Enter, writes, and sends
    /// the text with Enter.
    /// </summary>
    [WindowFact]
    public void Text_that_was_typed_after_Enter_arrives_in_a_later_frame_than_Enter()
    {
        if (!OperatingSystem.IsLinux())
            return;
        using Host host = OpenWindow("typing");
        host.Step();
        using (var keyboard = new OtherX11Program("typing"))
        {
            for (int i = 0; i < 3; i++)
                keyboard.SendKey("w", down: true);
            keyboard.SendKey("Return", down: true);
            foreach (string letter in (ReadOnlySpan<string>)["h", "e", "l", "l", "o"])
            {
                keyboard.SendKey(letter, down: true);
                keyboard.SendKey(letter, down: false);
            }
            keyboard.SendKey("Return", down: false);
            keyboard.SendKey("Return", down: true);
        }

        StepAndCheck(typed: "www", isEnterPressed: true);
        StepAndCheck(typed: "hello", isEnterPressed: false);
        StepAndCheck(typed: "", isEnterPressed: true);

        void StepAndCheck(string typed, bool isEnterPressed)
        {
            host.Step();
            Assert.Equal(typed, Input.Typed);
            Assert.Equal(isEnterPressed, Input.GetKeyDown(Key.Enter));
        }
    }

    private static Host OpenWindow(string title, int width = 64, int height = 48, bool isResizable = false) => new(new HostOptions
    {
        Window = true,
        Title = title,
        Width = width,
        Height = height,
        IsResizable = isResizable,
    });

    private static void StepUntil(Host host, Func<bool> condition, string description) => Poll.Until(() =>
    {
        host.Step();
        return condition();
    }, description);
}

using Raylib_cs;
using Xunit;

namespace Engine.Tests.Platform;

[Collection(WorldTest.NAME)]
public sealed class WindowTests : IDisposable
{
    private readonly TestFolder mFolder = new();

    public void Dispose() => mFolder.Dispose();

    [WindowFact]
    public void The_finished_frame_is_captured_with_its_lowest_row_first()
    {
        string file = Path.Combine(mFolder, "deep", "frame.png");
        using var host = new Host(new HostOptions { Window = true, Width = 64, Height = 48, Title = "test" });
        Rlgl.ClearColor(0, 0, 255, 255);
        Rlgl.ClearScreenBuffers();
        Raylib.DrawRectangle(0, 0, 64, 10, new Raylib_cs.Color(255, 0, 0));

        Color32[] pixels = Screen.ReadPixels();
        Assert.Equal((64, 48), (Screen.Width, Screen.Height));
        Assert.InRange(Screen.Density, 0, 1000);
        Assert.Equal(new Color32(0, 0, 255), pixels[0]);
        Assert.Equal(new Color32(255, 0, 0), pixels[^1]);
        Assert.True(Screen.Capture(file));

        Raylib_cs.Image picture = Raylib.LoadImage(file);
        Raylib_cs.Color top = Raylib.GetImageColor(picture, 5, 5);
        Raylib.UnloadImage(picture);
        Assert.Equal((255, 0, 0, 255), (top.R, top.G, top.B, top.A));
    }

    [WindowFact]
    public void One_without_a_title_gets_none_from_the_window_before()
    {
        new Host(new HostOptions { Window = true, Width = 64, Height = 48, Title = "the one before" }).Dispose();
        using var host = new Host(new HostOptions { Window = true, Width = 64, Height = 48 });
        using var found = new XMouse(" ");
    }

    [WindowFact]
    public void What_is_shown_follows_a_window_that_grows()
    {
        using var host = new Host(new HostOptions { Window = true, IsResizable = true, Width = 400, Height = 320, Title = "grows" });
        var canvas = new SceneObject("canvas", typeof(Canvas), typeof(CanvasScaler));
        var corner = new SceneObject("corner", typeof(Image)).GetComponent<Image>()!;
        corner.Rect.SetParent(canvas.Transform, false);
        corner.Rect.AnchorMin = corner.Rect.AnchorMax = corner.Rect.Pivot = Vector2.One;
        // Whose picture takes a detour.
        new SceneObject("camera").AddComponent<Camera>().DepthTexture = true;
        int told = 0;
        Screen.Resized += () => told++;
        host.Step();
        Assert.Equal(new Color32(255, 255, 255), Screen.ReadPixels()[^1]);

        Screen.Resize(600, 400);
        Patience.Until(() =>
        {
            host.Step();
            return Screen.Width == 600;
        }, "the new size");
        host.Step();
        Assert.Equal((400, 1), (Screen.Height, told));
        Color32[] pixels = Screen.ReadPixels();
        Assert.Equal((600 * 400, new Color32(255, 255, 255), new Color32(0, 0, 0)), (pixels.Length, pixels[^1], pixels[0]));
    }

    /// <summary>The system ends a program that asks for anything else.</summary>
    [WindowFact]
    public void It_takes_only_sizes_that_there_can_be()
    {
        using var host = new Host(new HostOptions { Window = true, Width = 400, Height = 320, Title = "sizes" });
        foreach ((int width, int height, int got) in (ReadOnlySpan<(int, int, int)>)[(0, 200, 1), (-5, 100, 1), (500, 400, 500)])
        {
            Screen.Resize(width, height);
            Patience.Until(() =>
            {
                host.Step();
                return (Screen.Width, Screen.Height) == (got, height);
            }, $"a width of {got}");
        }
    }

    [WindowFact]
    public void It_goes_back_to_its_place_as_long_as_a_monitor_has_that()
    {
        using var host = new Host(new HostOptions { Window = true, IsResizable = true, Width = 400, Height = 320, Title = "place" });
        host.Step();
        foreach ((WindowPlace wanted, WindowPlace got) in (ReadOnlySpan<(WindowPlace, WindowPlace)>)
            [
                (new(60, 50, 500, 400), new(60, 50, 500, 400)),
                (new(99999, 50, 520, 420), new(60, 50, 520, 420)),
                (new(10, 10, 99999, 400), new(60, 50, 520, 420)),
            ])
        {
            Screen.Place = wanted;
            Patience.Until(() =>
            {
                host.Step();
                return Screen.Place == got;
            }, $"{got}");
        }
    }

    [Theory]
    [InlineData(1920, 1080, 1, 1136, 640)]
    [InlineData(3840, 2160, 2, 2272, 1280)]
    [InlineData(1920, 1080, 2, 1576, 888)]
    [InlineData(1024, 768, 1, 1024, 576)]
    public void Its_first_size_follows_the_systems_as_far_as_the_monitor_has_room(
        int wide, int high, float scale, int width, int height)
    {
        WindowPlace first = new WindowPlace(100, 0, wide, high).GetCentredPlace(1136, 640, scale);
        Assert.Equal(new(100 + (wide - width) / 2, (high - height) / 2, width, height), first);
    }

    /// <summary>The window library would wait until it is seen again.</summary>
    [WindowFact]
    public void In_the_task_bar_the_game_goes_on_without_drawing()
    {
        if (!OperatingSystem.IsLinux())
            return;
        using var host = new Host(new HostOptions { Window = true, Width = 64, Height = 48, Title = "minimised" });
        // Something that moves by itself is drawn in each frame.
        new SceneObject("light", typeof(ParticleSystem)).Transform.Position = new(0, 0, 3);
        new SceneObject("eye", typeof(Camera));
        host.Step();
        using var manager = new XMouse("minimised");
        foreach (bool isMinimised in (ReadOnlySpan<bool>)[true, false])
        {
            manager.Minimise(isMinimised);
            Patience.Until(() =>
            {
                host.Step();
                return Screen.IsMinimised == isMinimised;
            }, "the window's move");
            host.Step();
            Assert.Equal(isMinimised, WindowImage.IsUnchanged);
        }
    }

    [WindowFact]
    public void Keys_are_named_by_what_stands_on_the_players_keyboard()
    {
        const byte PLACE_OF_W = 25;
        if (!OperatingSystem.IsLinux())
            return;
        var signs = new List<string>();
        // A French one, a Russian one, which has the usual letters, too, and the usual one, which stays.
        foreach (string letter in (ReadOnlySpan<string>)["z", "Cyrillic_tse", "w"])
        {
            XMouse.Label(PLACE_OF_W, letter, () =>
            {
                using var host = new Host(new HostOptions { Window = true, Width = 64, Height = 48, Title = "letters" });
                signs.Add(Input.GetKeySign(Key.W));
            });
        }
        Assert.Equal(["Z", "W", "W"], signs);
        Assert.Equal("Space", Input.GetKeySign(Key.Space));
    }

    [WindowFact]
    public void Taps_and_turns_of_the_wheel_between_two_frames_all_count()
    {
        if (!OperatingSystem.IsLinux())
            return;
        using var host = new Host(new HostOptions { Window = true, Width = 64, Height = 48, Title = "taps" });
        host.Step();
        using (var mouse = new XMouse("taps"))
        {
            mouse.Button(1, down: true, 10, 20);
            mouse.Button(1, down: false, 10, 20);
            mouse.Button(3, down: true, 30, 40);
            mouse.Button(3, down: false, 30, 40);
            for (int i = 0; i < 3; i++)
                mouse.Button(4, down: true, 30, 40);
        }

        float scrolled = 0;
        var seen = new List<(bool, bool, Vector2)>();
        for (int i = 0; i < 5; i++)
        {
            host.Step();
            seen.Add((Input.GetMouseButton(0), Input.GetMouseButton(1), Input.MousePosition));
            scrolled += Input.Scroll.Y;
        }
        Vector2 first = new(10, 28), second = new(30, 8);
        Assert.Equal([(true, false, first), (false, false, first), (false, true, second), (false, false, second)], seen[..4]);
        Assert.False(seen[4].Item1 || seen[4].Item2);
        Assert.Equal(3, scrolled);
    }

    /// <summary>A slow frame, while which somebody who walks begins to write.</summary>
    [WindowFact]
    public void What_is_typed_after_Enter_comes_after_it()
    {
        if (!OperatingSystem.IsLinux())
            return;
        using var host = new Host(new HostOptions { Window = true, Width = 64, Height = 48, Title = "typing" });
        host.Step();
        using (var keys = new XMouse("typing"))
        {
            for (int i = 0; i < 3; i++)
                keys.Key("w", down: true);
            keys.Key("Return", down: true);
            foreach (string letter in (ReadOnlySpan<string>)["h", "e", "l", "l", "o"])
            {
                keys.Key(letter, down: true);
                keys.Key(letter, down: false);
            }
            keys.Key("Return", down: false);
            keys.Key("Return", down: true);
        }

        var seen = new List<(string, bool)>();
        for (int i = 0; i < 3; i++)
        {
            host.Step();
            seen.Add((Input.Typed, Input.GetKeyDown(Key.Enter)));
        }
        Assert.Equal([("www", true), ("hello", false), ("", true)], seen);
    }
}

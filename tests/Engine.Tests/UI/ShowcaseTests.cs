using Xunit;

namespace Engine.Tests.UI;

public sealed class ShowcaseTests : PictureTest
{
    protected override HostOptions Options => new() { Window = true, Width = 1136, Height = 640, Title = "Showcase" };

    [WindowFact]
    public void Every_control_in_the_games_look()
    {
        Show(new Showcase(GameFont()));
        AssertPicture("interface");
    }

    /// <summary>Holds the characters of the pictures in the game's own face.</summary>
    internal static Font GameFont()
    {
        using Stream stream = typeof(ShowcaseTests).Assembly.GetManifestResourceStream("Showcase.ttf")!;
        var file = new byte[stream.Length];
        stream.ReadExactly(file);
        return Font.Decode("Showcase", file)!;
    }

    private void Show(Showcase showcase)
    {
        Step();
        showcase.Field.Focus();
        Input.Simulate.Type("你好 world");
        Step();
        Input.Simulate.Press(Key.LeftShift, true);
        Input.Simulate.Press(Key.Left, true);
        Step();
        showcase.Messages.Position = Vector2.Zero;
        Step(3);
    }
}

/// <summary>The same on a larger window: everything grows, and text is drawn anew at its true size.</summary>
public sealed class LargeShowcaseTests : PictureTest
{
    protected override HostOptions Options => new() { Window = true, Width = 1280, Height = 720, Title = "Showcase" };

    [WindowFact]
    public void Text_in_several_sizes_on_a_larger_window()
    {
        TextSamples.Build(ShowcaseTests.GameFont());
        Step(3);
        AssertPicture("text");
    }
}

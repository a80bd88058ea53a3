using Xunit;

namespace Engine.Tests.UI;

public sealed class ShowcaseTests : PictureTest
{
    protected override HostOptions Options => new() { Window = true, Width = 1136, Height = 640, Title = "Showcase" };

    [WindowFact]
    public void Every_control_in_the_games_look()
    {
        Show(new Showcase());
        Pictures.Compare("interface");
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
        TextSamples.Build(new Skin().TextFont);
        Step(3);
        Pictures.Compare("text");
    }
}

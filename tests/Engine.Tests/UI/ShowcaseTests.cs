using Xunit;

namespace Engine.Tests.UI;

public sealed class ShowcaseTests : PictureTest
{
    protected override HostOptions Options => new() { Window = true, Width = 1136, Height = 640, Title = "Showcase" };

    [WindowFact]
    public void All_controls_look_as_stored()
    {
        var showcase = new Showcase();
        Step();
        showcase.Field.Focus();
        Input.Simulate.Type("你好 world");
        Step();
        // Select the last letter.
        Input.Simulate.Press(Key.LeftShift, down: true);
        Input.Simulate.Press(Key.Left, down: true);
        Step();
        // Scroll to the last message.
        showcase.Messages.Position = Vector2.Zero;
        Step(3);

        Pictures.Compare("interface");
    }
}

/// <summary>Text in a window that is larger than the design area, so that each text is drawn in a larger size.</summary>
public sealed class LargeTextTests : PictureTest
{
    protected override HostOptions Options => new() { Window = true, Width = 1280, Height = 720, Title = "Showcase" };

    [WindowFact]
    public void Text_in_several_sizes_looks_as_stored()
    {
        TextSamples.Build(new Skin().TextFont);
        Step(3);
        Pictures.Compare("text");
    }
}

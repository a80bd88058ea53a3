namespace Engine.Tests.Graphics;

/// <summary>The drawing tests with the settings for a graphics card, which most players have.</summary>
public sealed class HardwareDrawingTests : DrawingTests
{
    protected override bool HasGraphicsCard => true;
}

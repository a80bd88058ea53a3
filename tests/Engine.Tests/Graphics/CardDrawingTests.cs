namespace Engine.Tests.Graphics;

/// <summary>What most players see.</summary>
public sealed class CardDrawingTests : DrawingTests
{
    protected override bool HasCard => true;
}

using Xunit;

namespace Engine.Tests;

/// <summary>The base of tests that draw into a real window and compare what stands there with a stored picture.</summary>
public abstract class PictureTest : WorldTest
{
    /// <summary>With a graphics card and without one the edges are the same.</summary>
    protected PictureTest() => Engine.Graphics.Samples = 4;

    protected override HostOptions Options => new() { Window = true, Width = 640, Height = 360, Title = GetType().Name };

    public override void Dispose()
    {
        uint error = Gpu.LastError;
        base.Dispose();
        Assert.Equal(0u, error);
    }
}

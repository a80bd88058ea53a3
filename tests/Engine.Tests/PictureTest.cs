using Xunit;

namespace Engine.Tests;

/// <summary>The base class of tests that draw into a real window and compare its content with a stored image.</summary>
public abstract class PictureTest : WorldTest
{
    /// <summary>Sets the number of samples, so that edges look the same with and without a graphics card.</summary>
    protected PictureTest() => Engine.Graphics.Samples = 4;

    protected override HostOptions Options => new() { Window = true, Width = 640, Height = 360, Title = GetType().Name };

    public override void Dispose()
    {
        uint error = Gpu.LastError;
        base.Dispose();
        Assert.Equal(0u, error);
    }
}

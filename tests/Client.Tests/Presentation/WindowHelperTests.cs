using System.Numerics;
using Engine;
using Xunit;

namespace Kestrun.Tests.Presentation;

[Collection(Engine.Tests.WorldTest.NAME)]
public sealed class WindowHelperTests : IDisposable
{
    /// <summary>Other tests rely on a screen of the design's own size.</summary>
    public void Dispose()
    {
        using var host = new Host(new HostOptions());
        WindowHelper.InitSceen();
    }

    [Theory]
    [InlineData(1136, 640, 0, 0, 1136, 640)]
    [InlineData(2560, 1080, 190.5f, 0, 1517, 640)]
    [InlineData(1920, 1080, 0.89f, 0, 1137, 640)]
    [InlineData(1024, 768, 0, 106, 1136, 852)]
    public void The_design_area_gets_borders_to_fill_the_screen(
        int width, int height, float side, float top, int viewportWidth, int viewportHeight)
    {
        using var host = new Host(new HostOptions { Width = width, Height = height });
        WindowHelper.InitSceen();
        Assert.Equal(side, WindowHelper.BorderWidth, 0.05f);
        Assert.Equal(top, WindowHelper.BorderHeight, 0.05f);
        Assert.Equal((viewportWidth, viewportHeight), (WindowHelper.ViewportWidth, WindowHelper.ViewportHeight));
    }

    [Fact]
    public void Places_of_the_world_count_from_the_middle_of_the_screen()
    {
        using var host = new Host(new HostOptions { Width = 1920, Height = 1080 });
        WindowHelper.InitSceen();
        Assert.Equal(Vector2.Zero, WindowHelper.WorldToUIPos(Vector3.UnitZ));

        var camera = new SceneObject("camera", typeof(Camera)) { Tag = "MainCamera" }.GetComponent<Camera>()!;
        camera.Orthographic = true;
        camera.OrthographicSize = 10;
        Vector2 middle = WindowHelper.WorldToUIPos(new Vector3(0, 0, 5));
        Vector2 top = WindowHelper.WorldToUIPos(new Vector3(0, 10, 5));
        Assert.True(middle.Length() < 0.01f, $"{middle}");
        Assert.Equal(320, top.Y, 0.1f);
        Assert.True(WindowHelper.IsInScreen(new Vector3(30, 0, 5)));
        Assert.False(WindowHelper.IsInScreen(new Vector3(40, 0, 5)));
    }

    /// <summary>Such a window has fewer pixels than the design has units.</summary>
    [Theory]
    [InlineData(500, 800)]
    [InlineData(480, 270)]
    public void Who_stands_at_the_edge_of_a_small_window_is_on_the_screen(int width, int height)
    {
        using var host = new Host(new HostOptions { Width = width, Height = height });
        WindowHelper.InitSceen();
        var camera = new SceneObject("camera", typeof(Camera)) { Tag = "MainCamera" }.GetComponent<Camera>()!;
        Assert.True(WindowHelper.IsInScreen(camera.ViewportToWorld(new(0.5f, 0, 5))));
        Assert.True(WindowHelper.IsInScreen(camera.ViewportToWorld(new(1, 0.5f, 5))));
        Assert.False(WindowHelper.IsInScreen(camera.ViewportToWorld(new(0.5f, -1, 5))));
        // Others reckon with these in pixels.
        Assert.Equal((width / 2f + 200, height / 2f + 200), (WindowHelper.Right, WindowHelper.Top));
    }
}

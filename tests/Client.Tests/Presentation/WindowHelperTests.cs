using System.Numerics;
using Engine;
using Xunit;

namespace Kestrun.Tests.Presentation;

[Collection(Engine.Tests.WorldTest.NAME)]
public sealed class WindowHelperTests : IDisposable
{
    /// <summary>Restores the values for a screen with the size of the design area, because other tests rely on them.</summary>
    public void Dispose()
    {
        using var host = new Host(new HostOptions());
        WindowHelper.InitSceen();
    }

    /// <summary>
    /// With its borders, the design area of 1136 × 640 units has the proportions of the screen. Each case has the size of the
    /// screen in pixels, the width of the border on each side, the height of the one above and below, and the size of the area
    /// with its borders.
    /// </summary>
    [Theory]
    // The second screen is wider: 640 units of height need 2560 / 1080 * 640 = 1517 units of width. The last one is higher.
    [InlineData(1136, 640, 0, 0, 1136, 640)]
    [InlineData(2560, 1080, 190.5f, 0, 1517, 640)]
    [InlineData(1920, 1080, 0.89f, 0, 1137, 640)]
    [InlineData(1024, 768, 0, 106, 1136, 852)]
    public void The_design_area_gets_borders_to_fill_the_screen(
        int width, int height, float borderWidth, float borderHeight, int viewportWidth, int viewportHeight)
    {
        using var host = new Host(new HostOptions { Width = width, Height = height });

        WindowHelper.InitSceen();

        Assert.Equal(borderWidth, WindowHelper.BorderWidth, 0.05f);
        Assert.Equal(borderHeight, WindowHelper.BorderHeight, 0.05f);
        Assert.Equal(viewportWidth, WindowHelper.ViewportWidth);
        Assert.Equal(viewportHeight, WindowHelper.ViewportHeight);
    }

    [Fact]
    public void Positions_on_the_screen_are_relative_to_its_middle()
    {
        using var host = new Host(new HostOptions { Width = 1920, Height = 1080 });
        WindowHelper.InitSceen();
        // There is no camera yet.
        Assert.Equal(Vector2.Zero, WindowHelper.WorldToUIPos(Vector3.UnitZ));

        const float VIEW_HALF_HEIGHT = 10;
        Camera camera = CreateMainCamera();
        camera.Orthographic = true;
        camera.OrthographicSize = VIEW_HALF_HEIGHT;
        Vector2 middle = WindowHelper.WorldToUIPos(new Vector3(0, 0, 5));
        Vector2 top = WindowHelper.WorldToUIPos(new Vector3(0, VIEW_HALF_HEIGHT, 5));
        Assert.True(middle.Length() < 0.01f, $"{middle}");
        Assert.Equal(WindowHelper.DesignHeight / 2, top.Y, 0.1f);
    }

    [Fact]
    public void Some_space_beside_the_view_still_counts_as_visible()
    {
        using var host = new Host(new HostOptions { Width = 1920, Height = 1080 });
        WindowHelper.InitSceen();
        Camera camera = CreateMainCamera();
        camera.Orthographic = true;
        camera.OrthographicSize = 10;

        // The camera shows 20 metres on the height of the design area, which is 640 units, so a metre is 32 units long. The
        // view extends 18 metres to each side. An object counts as visible up to 1920 / 2 + 200 = 1160 units from the middle,
        // which are 36 metres.
        Assert.True(WindowHelper.IsInScreen(new Vector3(30, 0, 5)));
        Assert.False(WindowHelper.IsInScreen(new Vector3(40, 0, 5)));
    }

    /// <summary>These windows have fewer pixels than the design area has units.</summary>
    [Theory]
    [InlineData(500, 800)]
    [InlineData(480, 270)]
    public void The_edges_of_a_small_window_belong_to_the_screen(int width, int height)
    {
        using var host = new Host(new HostOptions { Width = width, Height = height });
        WindowHelper.InitSceen();
        Camera camera = CreateMainCamera();

        Assert.True(WindowHelper.IsInScreen(camera.ViewportToWorld(new(0.5f, 0, 5))));
        Assert.True(WindowHelper.IsInScreen(camera.ViewportToWorld(new(1, 0.5f, 5))));
        Assert.False(WindowHelper.IsInScreen(camera.ViewportToWorld(new(0.5f, -1, 5))));

        // These edges of the visible area are in pixels from the middle of the window. The area extends 200 pixels beyond
        // the window, because an object outside can have parts inside.
        const float MARGIN = 200;
        Assert.Equal(width / 2f + MARGIN, WindowHelper.Right);
        Assert.Equal(height / 2f + MARGIN, WindowHelper.Top);
    }

    private static Camera CreateMainCamera() =>
        new SceneObject("camera", typeof(Camera)) { Tag = "MainCamera" }.GetComponent<Camera>()!;
}

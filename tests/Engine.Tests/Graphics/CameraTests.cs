using Xunit;

namespace Engine.Tests.Graphics;

/// <summary>What cameras see and compute without a window.</summary>
public sealed class CameraTests : WorldTest
{
    private readonly Camera mCamera = new SceneObject("camera", typeof(Camera)).GetComponent<Camera>()!;

    [Theory]
    [InlineData(false, false)]
    [InlineData(true, false)]
    [InlineData(false, true)]
    public void World_viewport_and_screen_lead_into_one_another(bool orthographic, bool ownView)
    {
        mCamera.Transform.Position = new(3, 2, -5);
        mCamera.Transform.EulerAngles = new(12, 40, 5);
        mCamera.Transform.LocalScale = new(3, 0.5f, 1);
        mCamera.Orthographic = orthographic;
        mCamera.Viewport = new(0.25f, 0, 0.5f, 0.5f);
        if (ownView)
            (mCamera.View, mCamera.Projection) = (mCamera.View, mCamera.Projection);

        foreach (Vector3 point in new Vector3[] { new(0.5f, 0.5f, 10), new(0, 1, 3), new(0.9f, 0.2f, 400) })
        {
            Vector3 world = mCamera.ViewportToWorld(point);
            AssertNear(point, mCamera.WorldToViewport(world), 0.001f * point.Z);
            Vector3 screen = mCamera.WorldToScreen(world);
            AssertNear(new(284 + point.X * 568, point.Y * 320, point.Z), screen, 0.01f * point.Z);
            AssertNear(world, mCamera.ScreenToWorld(screen), 0.01f * point.Z);
            Ray ray = mCamera.ScreenToRay(new(screen.X, screen.Y));
            Assert.Equal(0, Vector3.Cross(ray.Direction, world - ray.Origin).Length() / point.Z, 0.002f);
        }
    }

    /// <summary>Drivers have ended the game at some of these.</summary>
    [Theory]
    [InlineData(300, 200, 300, 200)]
    [InlineData(0, -5, 1, 1)]
    [InlineData(int.MaxValue, 30, 16384, 30)]
    [InlineData(int.MaxValue, int.MaxValue, 16384, 4096)]
    public void What_cameras_draw_into_is_no_larger_than_it_can_be(int width, int height, int widest, int highest)
    {
        var texture = new RenderTexture(width, height);
        RenderTexture temporary = RenderTexture.GetTemporary(width, height);
        Assert.Equal((widest, highest, widest, highest), (texture.Width, texture.Height, temporary.Width, temporary.Height));
    }

    [Fact]
    public void The_centre_lies_straight_ahead_and_up_is_up()
    {
        mCamera.Transform.Position = new(0, 1, 0);
        mCamera.Transform.LookAt(new(7, 1, 0));
        AssertNear(new(0.5f, 0.5f, 7), mCamera.WorldToViewport(new(7, 1, 0)));
        Assert.True(mCamera.WorldToViewport(new(7, 2, 0)).Y > 0.5f);
        // Looking along x, the world's z runs to the left.
        Assert.True(mCamera.WorldToViewport(new(7, 1, 1)).X < 0.5f);
        Assert.True(mCamera.WorldToViewport(new(-7, 1, 0)).Z < 0);
    }

    [Fact]
    public void Renderers_are_visible_while_a_camera_sees_them()
    {
        MeshRenderer box = AddBox(new(0, 0, 10));
        Step();
        Assert.True(box.IsVisible);

        (Action Change, bool Visible)[] changes =
        [
            (() => box.Transform.Position = new(0, 0, -10), false),
            (() => box.Transform.Position = new(0, 6.2f, 10), true),    // its lower edge reaches into the view
            (() => box.Transform.Position = new(0, 7.5f, 10), false),
            (() => box.Transform.Position = new(0, 0, 1000.5f), true),
            (() => box.Transform.Position = new(0, 0, 1002), false),
            (() => box.Transform.Position = new(0, 0, 10), true),
            (() => box.Enabled = false, false),
            (() => box.Enabled = true, true),
            (() => box.SceneObject.SetActive(false), false),
            (() => box.SceneObject.SetActive(true), true),
            (() => box.SceneObject.Layer = 4, true),
            (() => mCamera.CullingMask = ~(1 << 4), false),
            (() => mCamera.CullingMask = 1 << 4, true),
            (() => mCamera.Enabled = false, false),
        ];
        for (int i = 0; i < changes.Length; i++)
        {
            changes[i].Change();
            Step();
            Assert.True(changes[i].Visible == box.IsVisible, $"change {i}");
        }
    }

    [Fact]
    public void Cameras_run_by_depth_and_their_hooks_in_turn()
    {
        var calls = new List<string>();
        mCamera.SceneObject.AddComponent<Recorder>().Calls = calls;
        mCamera.SceneObject.AddComponent<Recorder>().Fails = true;
        var other = new SceneObject("under", typeof(Camera), typeof(Recorder));
        other.GetComponent<Camera>()!.Depth = -1;
        other.GetComponent<Recorder>()!.Calls = calls;
        Step();
        // What comes after the scene is for everybody, the rest for the camera's own object.
        string[] each = ["before", "scene", "scene", "after", "image"];
        Assert.Equal([.. each.Select(c => "under " + c), .. each.Select(c => "camera " + c)], calls);
        Assert.Equal(5, Errors.Count(e => e.Contains("on purpose")) / 2);

        calls.Clear();
        other.Layer = 3;
        mCamera.CullingMask = 1;
        Step();
        Assert.Equal(3, calls.Count(c => c.EndsWith("scene")));
        mCamera.CullingMask = -1;

        calls.Clear();
        mCamera.Enabled = false;
        Assert.Equal([other.GetComponent<Camera>()!], Camera.All);
        mCamera.Render();
        Assert.Equal(each.Select(c => "camera " + c), calls);
    }

    [Fact]
    public void The_main_camera_is_the_first_enabled_one_with_the_tag()
    {
        Assert.True(Camera.Main == null);
        mCamera.SceneObject.Tag = "MainCamera";
        var second = new SceneObject("second", typeof(Camera)) { Tag = "MainCamera" };
        Assert.Equal(mCamera, Camera.Main);
        mCamera.Enabled = false;
        Assert.Equal(second.GetComponent<Camera>(), Camera.Main);
        EngineObject.Destroy(second);
        Assert.True(Camera.Main == null);
    }

    [Fact]
    public void A_steady_frame_of_moving_things_allocates_nothing()
    {
        MeshRenderer[] boxes = [.. Enumerable.Range(0, 100).Select(i => AddBox(new(i % 10 - 5, i / 10 - 5, 12)))];
        var list = new DrawList();
        float turn = 0;
        Allocations.AssertNone(() =>
        {
            turn++;
            foreach (MeshRenderer box in boxes)
                box.Transform.EulerAngles = new(0, turn, 0);
            Host.Step();
            CameraRenderer.FindVisible(mCamera, mCamera.View, mCamera.Projection, list);
        });
        Assert.Equal(100, list.Count);
    }

    private static MeshRenderer AddBox(Vector3 position) =>
        Shapes.Place("box", Shapes.Make("box", Shapes.Box(default, new(2), Color.White)), new Material(Shader.Find("Engine/Lit")), position)
            .GetComponent<MeshRenderer>()!;

    private static void AssertNear(Vector3 expected, Vector3 actual, float tolerance = 0.001f) =>
        Assert.True(Vector3.Distance(expected, actual) <= tolerance, $"{actual} in place of {expected}");

    private sealed class Recorder : Behaviour
    {
        public List<string>? Calls;
        public bool Fails;

        protected internal override void OnBeforeRender(Camera camera) => Note(camera, "before");
        protected internal override void OnAfterScene(Camera camera) => Note(camera, "scene");
        protected internal override void OnAfterRender(Camera camera) => Note(camera, "after");
        protected internal override void OnImage(RenderTexture source, RenderTexture? destination) =>
            Note(GetComponent<Camera>()!, "image");

        private void Note(Camera camera, string hook)
        {
            if (Fails)
                throw new InvalidOperationException("on purpose");
            Calls?.Add($"{camera.Name} {hook}");
        }
    }
}

using Xunit;

namespace Engine.Tests.Graphics;

/// <summary>Tests of cameras without a window: coordinates, visible objects and the order of hooks.</summary>
public sealed class CameraTests : WorldTest
{
    private readonly Camera mCamera = new SceneObject("camera", typeof(Camera)).GetComponent<Camera>()!;

    [Theory]
    [InlineData(false, false)]
    [InlineData(true, false)]
    [InlineData(false, true)]
    public void World_viewport_and_screen_coordinates_can_be_converted_back(bool isOrthographic, bool hasOwnMatrices)
    {
        mCamera.Transform.Position = new(3, 2, -5);
        mCamera.Transform.EulerAngles = new(12, 40, 5);
        mCamera.Transform.LocalScale = new(3, 0.5f, 1);
        mCamera.Orthographic = isOrthographic;
        mCamera.Viewport = new(0.25f, 0, 0.5f, 0.5f);
        // Matrices that were set stay the same. Here they are the ones that the camera has computed.
        if (hasOwnMatrices)
            (mCamera.View, mCamera.Projection) = (mCamera.View, mCamera.Projection);

        foreach (Vector3 viewport in new Vector3[] { new(0.5f, 0.5f, 10), new(0, 1, 3), new(0.9f, 0.2f, 400) })
        {
            float distance = viewport.Z;
            Vector3 world = mCamera.ViewportToWorld(viewport);
            AssertNear(viewport, mCamera.WorldToViewport(world), 0.001f * distance);

            // The viewport covers half of the screen in both directions, and begins at a quarter of the width.
            Vector3 screen = mCamera.WorldToScreen(world);
            float expectedX = (0.25f + viewport.X * 0.5f) * Screen.Width, expectedY = viewport.Y * 0.5f * Screen.Height;
            AssertNear(new(expectedX, expectedY, distance), screen, 0.01f * distance);
            AssertNear(world, mCamera.ScreenToWorld(screen), 0.01f * distance);

            // The ray through this point of the screen also goes through the point in the world.
            Ray ray = mCamera.ScreenToRay(new(screen.X, screen.Y));
            float distanceFromRay = Vector3.Cross(ray.Direction, world - ray.Origin).Length();
            Assert.Equal(0, distanceFromRay / distance, 0.002f);
        }
    }

    /// <summary>
    /// Some graphics drivers crash if a texture has a size that isn't possible. A side can have 16384 pixels, and the whole
    /// texture 16384 x 4096.
    /// </summary>
    [Theory]
    [InlineData(300, 200, 300, 200)]
    [InlineData(0, -5, 1, 1)]
    [InlineData(int.MaxValue, 30, 16384, 30)]
    [InlineData(int.MaxValue, int.MaxValue, 16384, 4096)]
    public void Render_textures_get_the_nearest_possible_size(int width, int height, int expectedWidth, int expectedHeight)
    {
        foreach (RenderTexture texture in new[] { new RenderTexture(width, height), RenderTexture.GetTemporary(width, height) })
        {
            Assert.Equal(expectedWidth, texture.Width);
            Assert.Equal(expectedHeight, texture.Height);
        }
    }

    [Fact]
    public void Viewport_coordinates_start_at_the_lower_left_and_contain_the_distance()
    {
        mCamera.Transform.Position = new(0, 1, 0);
        mCamera.Transform.LookAt(new(7, 1, 0));

        AssertNear(new(0.5f, 0.5f, 7), mCamera.WorldToViewport(new(7, 1, 0)));
        Vector3 above = mCamera.WorldToViewport(new(7, 2, 0));
        Assert.True(above.Y > 0.5f);
        // For a camera that looks along the x axis, the z axis points to the left.
        Vector3 left = mCamera.WorldToViewport(new(7, 1, 1));
        Assert.True(left.X < 0.5f);
        Vector3 behind = mCamera.WorldToViewport(new(-7, 1, 0));
        Assert.True(behind.Z < 0);
    }

    /// <summary>
    /// The box has sides of 2 metres. At its distance of 10 metres, the camera sees about 5.8 metres above the middle. The
    /// camera sees objects up to a distance of 1000 metres.
    /// </summary>
    [Fact]
    public void Renderers_are_visible_while_a_camera_sees_them()
    {
        const int LAYER = 4;
        MeshRenderer box = AddBox(new(0, 0, 10));
        Step();
        Assert.True(box.IsVisible);

        (Action Change, bool IsVisible)[] changes =
        [
            (() => box.Transform.Position = new(0, 0, -10), false),
            (() => box.Transform.Position = new(0, 6.2f, 10), true),
            (() => box.Transform.Position = new(0, 7.5f, 10), false),
            (() => box.Transform.Position = new(0, 0, 1000.5f), true),
            (() => box.Transform.Position = new(0, 0, 1002), false),
            (() => box.Transform.Position = new(0, 0, 10), true),
            (() => box.Enabled = false, false),
            (() => box.Enabled = true, true),
            (() => box.SceneObject.SetActive(false), false),
            (() => box.SceneObject.SetActive(true), true),
            (() => box.SceneObject.Layer = LAYER, true),
            (() => mCamera.CullingMask = ~(1 << LAYER), false),
            (() => mCamera.CullingMask = 1 << LAYER, true),
            (() => mCamera.Enabled = false, false),
        ];
        for (int i = 0; i < changes.Length; i++)
        {
            changes[i].Change();
            Step();
            Assert.True(changes[i].IsVisible == box.IsVisible, $"change {i}");
        }
    }

    [Fact]
    public void Cameras_draw_in_the_order_of_their_depth_and_call_their_hooks()
    {
        var calls = new List<string>();
        AddRecorder(mCamera, calls);
        AddRecorder(AddCamera("first", depth: mCamera.Depth - 1), calls);

        Step();

        // The hook after the scene is called on all objects, so both recorders receive it from both cameras. The other hooks
        // are only called on the camera's own object.
        Assert.Equal(
            [
                "first before", "first scene", "first scene", "first after", "first image",
                "camera before", "camera scene", "camera scene", "camera after", "camera image",
            ], calls);
    }

    [Fact]
    public void A_rendering_hook_that_throws_an_exception_does_not_stop_the_others()
    {
        mCamera.SceneObject.AddComponent<HookRecorder>().ThrowsExceptions = true;
        var calls = new List<string>();
        AddRecorder(mCamera, calls);

        Step();

        Assert.Equal(["camera before", "camera scene", "camera after", "camera image"], calls);
        // There were two frames, because reading the errors runs another one.
        const int HOOKS = 4, FRAMES = 2;
        Assert.Equal(HOOKS * FRAMES, Errors.Count(error => error.Contains(HookRecorder.ERROR)));
    }

    [Fact]
    public void The_hook_after_the_scene_is_called_only_by_cameras_that_draw_the_layer_of_the_object()
    {
        const int LAYER = 3;
        var calls = new List<string>();
        Camera other = AddCamera("other", depth: 1);
        HookRecorder recorder = new SceneObject("recorder").AddComponent<HookRecorder>();
        recorder.Calls = calls;
        recorder.SceneObject.Layer = LAYER;
        other.CullingMask = ~(1 << LAYER);

        Step();

        Assert.Equal(["camera scene"], calls);
    }

    [Fact]
    public void A_disabled_camera_draws_only_if_Render_is_called()
    {
        var calls = new List<string>();
        AddRecorder(mCamera, calls);
        Camera enabled = AddCamera("enabled", depth: 1);
        mCamera.Enabled = false;

        Step();
        Assert.Equal([enabled], Camera.All);
        // The hook after the scene runs for each camera that draws, also if the recorder belongs to another one.
        Assert.Equal(["enabled scene"], calls);

        calls.Clear();
        mCamera.Render();
        Assert.Equal(["camera before", "camera scene", "camera after", "camera image"], calls);
    }

    [Fact]
    public void The_main_camera_is_the_first_enabled_camera_with_the_tag()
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
    public void Finding_visible_objects_that_move_allocates_no_memory()
    {
        const int BOX_COUNT = 100;
        MeshRenderer[] boxes = [.. Enumerable.Range(0, BOX_COUNT).Select(i => AddBox(new(i % 10 - 5, i / 10 - 5, 12)))];
        var list = new DrawList();
        float angle = 0;

        Allocations.AssertNone(() =>
        {
            angle++;
            foreach (MeshRenderer box in boxes)
                box.Transform.EulerAngles = new(0, angle, 0);
            Host.Step();
            CameraRenderer.MarkAndCollectVisible(mCamera, mCamera.View, mCamera.Projection, list);
        });

        Assert.Equal(BOX_COUNT, list.Count);
    }

    private static Camera AddCamera(string name, float depth)
    {
        var camera = new SceneObject(name).AddComponent<Camera>();
        camera.Depth = depth;
        return camera;
    }

    private static void AddRecorder(Camera camera, List<string> calls) =>
        camera.SceneObject.AddComponent<HookRecorder>().Calls = calls;

    private static MeshRenderer AddBox(Vector3 position)
    {
        Mesh mesh = Shapes.CreateMesh("box", Shapes.CreateBox(default, new(2), Color.White));
        SceneObject box = Shapes.AddObject("box", mesh, new Material(Shader.Find("Engine/Lit")), position);
        return box.GetComponent<MeshRenderer>()!;
    }

    private static void AssertNear(Vector3 expected, Vector3 actual, float tolerance = 0.001f) =>
        Assert.True(Vector3.Distance(expected, actual) <= tolerance, $"{actual} instead of {expected}");

    /// <summary>Records the rendering hooks, each with the name of the camera that draws.</summary>
    private sealed class HookRecorder : Behaviour
    {
        public const string ERROR = "on purpose";

        public List<string>? Calls;
        public bool ThrowsExceptions;

        protected internal override void OnBeforeRender(Camera camera) => Record(camera, "before");
        protected internal override void OnAfterScene(Camera camera) => Record(camera, "scene");
        protected internal override void OnAfterRender(Camera camera) => Record(camera, "after");
        protected internal override void OnImage(RenderTexture source, RenderTexture? destination) =>
            Record(GetComponent<Camera>()!, "image");

        private void Record(Camera camera, string hook)
        {
            if (ThrowsExceptions)
                throw new InvalidOperationException(ERROR);
            Calls?.Add($"{camera.Name} {hook}");
        }
    }
}

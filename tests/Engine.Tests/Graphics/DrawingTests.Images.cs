using Xunit;

namespace Engine.Tests.Graphics;

/// <content>Tests of render textures, image effects, smooth edges and cameras that share a target.</content>
public partial class DrawingTests
{
    /// <summary>
    /// The width and height of two images. With software rendering, the edges in the large one are smoothed after drawing,
    /// and those in the small one by multisampling.
    /// </summary>
    private const int SMALL_SIZE = 32, LARGE_SIZE = 1024;

    [WindowFact]
    public void A_hook_after_rendering_can_draw_over_the_image_in_the_window()
    {
        mCamera.Target = null;
        // Two squares, because a camera draws a single one without smooth edges.
        AddSquare(CreateMaterial(mRed));
        AddSquare(CreateMaterial(mRed), z: 1);
        mCamera.SceneObject.AddComponent<WindowFiller>().Texture = CreateTexture(mGreen);

        // With and without multisampling.
        foreach (int samples in (int[])[0, 4])
        {
            Engine.Graphics.Samples = samples;
            Step();
            Assert.Equal(mGreen, GetWindowCenter());
        }
    }

    [WindowFact]
    public void A_hook_can_change_the_target_of_the_camera_for_one_frame()
    {
        mCamera.Target = null;
        AddSquare(CreateMaterial(mRed));
        mCamera.SceneObject.AddComponent<TargetChanger>().Target = mImage;

        Step(2);

        Assert.Equal(mRed, GetCenter());
        Assert.Equal(mRed, GetWindowCenter());
        Assert.Null(mCamera.Target);
    }

    [WindowFact]
    public void Blit_copies_the_image_if_the_shader_is_missing_or_does_not_compile()
    {
        Shader broken = Shader.Parse("Scene/Bad.shader", CreateBrokenShader("Test/BadEffect"));
        foreach (Material effect in (Material[])[new((Shader?)null), new(broken)])
        {
            Engine.Graphics.Blit(CreateTexture(mGreen), mImage, effect);
            Assert.Equal(mGreen, GetCenter());
        }
        Assert.Single(Errors);
    }

    [WindowFact]
    public void An_image_effect_that_throws_an_exception_leaves_the_image_unchanged()
    {
        AddSquare(CreateMaterial(mRed));
        mCamera.SceneObject.AddComponent<FailingEffect>();

        Assert.Equal(mRed, DrawCenter());
        Assert.NotEmpty(Errors);
    }

    [WindowFact]
    public void ResolutionDivisor_reduces_the_size_of_the_image_for_image_effects()
    {
        AddSquare(CreateMaterial(mRed));
        AddSquare(CreateMaterial(mGreen), z: 1);
        CopyEffect effect = mCamera.SceneObject.AddComponent<CopyEffect>();

        mCamera.ResolutionDivisor = 4;
        Assert.Equal(mRed, DrawCenter());
        Assert.Equal(IMAGE_SIZE / 4, effect.SourceWidth);

        mCamera.ResolutionDivisor = 1;
        DrawCenter();
        Assert.Equal(IMAGE_SIZE, effect.SourceWidth);
    }

    /// <summary>
    /// The camera sees the scene as a mirror on the ground would show it. Its near plane is tilted, so that it lies in the
    /// ground and cuts off everything below.
    /// </summary>
    [WindowFact]
    public void A_mirrored_view_shows_objects_above_the_mirror_but_not_those_below()
    {
        const float GROUND_HEIGHT = -0.4f;
        new SceneObject("sun").AddComponent<Light>().Shadows = true;
        MeshRenderer above = AddSquare(CreateMaterial(mGreen), z: 1);
        above.Transform.Position += new Vector3(0, 0.6f, 0);
        // This square is where the mirror image of the first one appears, but nearer to the camera.
        MeshRenderer below = AddSquare(CreateMaterial(mRed));
        below.Transform.Position += new Vector3(0, -1.4f, 0);
        mCamera.Orthographic = false;
        mCamera.FieldOfView = 60;

        Matrix4x4 projection = mCamera.Projection;
        mCamera.View = Matrix4x4.CreateReflection(new Plane(Vector3.UnitY, -GROUND_HEIGHT)) * mCamera.View;
        Vector3 groundPoint = Vector3.Transform(new(0, GROUND_HEIGHT, 0), mCamera.View);
        Vector3 groundNormal = Vector3.Normalize(Vector3.TransformNormal(Vector3.UnitY, mCamera.View));
        mCamera.Projection = TiltNearPlane(projection, new(groundNormal, -Vector3.Dot(groundPoint, groundNormal)));
        Engine.Graphics.InvertCulling = true;
        mCamera.Render();

        Color32[] pixels = mImage.ReadPixels();
        Assert.Contains(mGreen, pixels);
        Assert.DoesNotContain(mRed, pixels);
    }

    /// <summary>Returns a projection with another near plane, which is given in the camera's space.</summary>
    private static Matrix4x4 TiltNearPlane(Matrix4x4 projection, Vector4 plane)
    {
        // Scale the plane so that the far plane still contains the opposite corner of the view.
        Matrix4x4.Invert(projection, out Matrix4x4 fromClip);
        Vector4 corner = Vector4.Transform(new Vector4(Math.Sign(plane.X), Math.Sign(plane.Y), 1, 1), fromClip);
        Vector4 scaled = plane * (2 / Vector4.Dot(plane, corner));
        // The third column of the matrix computes the depth.
        projection.M13 = scaled.X - projection.M14;
        projection.M23 = scaled.Y - projection.M24;
        projection.M33 = scaled.Z - projection.M34;
        projection.M43 = scaled.W - projection.M44;
        return projection;
    }

    /// <summary>Games draw reflections and previews in frame hooks, before the engine draws the cameras.</summary>
    [WindowFact]
    public void Cameras_can_draw_at_any_time_of_the_frame()
    {
        AddSquare(CreateMaterial(mRed));
        mCamera.Enabled = false;
        var renderer = mCamera.SceneObject.AddComponent<FrameHookRenderer>();
        for (int i = 0; i < 3; i++)
        {
            Step();
            Assert.Equal(mRed, renderer.Center);
            renderer.Center = default;

            Screen.ReadPixels();
            Assert.Equal(mRed, DrawCenter());
        }
    }

    [WindowFact]
    public void A_camera_can_use_the_depth_buffer_of_another_image()
    {
        MeshRenderer square = AddSquare(CreateMaterial(mRed), z: 1);
        DrawCenter();
        var other = new RenderTexture(IMAGE_SIZE, IMAGE_SIZE, depthBits: 0);
        Engine.Graphics.SetTarget(other);
        Engine.Graphics.Clear(depth: false, color: true, Color.Black);
        mCamera.Target = other;
        mCamera.TargetDepth = mImage;
        mCamera.Clear = ClearMode.Nothing;
        square.SharedMaterial = CreateMaterial(mGreen);

        // The square is now behind its old position, so the old depth hides it.
        square.Transform.Position += new Vector3(0, 0, 2);
        mCamera.Render();
        Assert.Equal(mBlack, other.ReadPixels()[CENTER * IMAGE_SIZE + CENTER]);

        square.Transform.Position -= new Vector3(0, 0, 2);
        mCamera.Render();
        Assert.Equal(mGreen, other.ReadPixels()[CENTER * IMAGE_SIZE + CENTER]);
    }

    [WindowFact]
    public void Transparent_objects_use_the_same_depth_buffer_as_solid_ones_if_shaders_can_read_the_depth()
    {
        MeshRenderer solid = AddSquare(CreateMaterial(mRed), z: 1);
        DrawCenter();
        var other = new RenderTexture(IMAGE_SIZE, IMAGE_SIZE, depthBits: 24);
        Engine.Graphics.SetTarget(other);
        Engine.Graphics.Clear(depth: true, color: true, Color.Black);
        mCamera.Target = other;
        mCamera.TargetDepth = mImage;
        mCamera.Clear = ClearMode.Nothing;
        mCamera.DepthTexture = true;

        // The depth buffer of the first image still contains the solid square, which hides everything behind it.
        solid.Enabled = false;
        Material transparent = CreateMaterial(mGreen);
        transparent.Queue = SortKey.FIRST_TRANSPARENT_QUEUE;
        AddSquare(transparent, z: 3);
        mCamera.Render();

        Assert.Equal(mBlack, other.ReadPixels()[CENTER * IMAGE_SIZE + CENTER]);
    }

    /// <summary>The engine remembers which textures are bound, and a new texture can get the name of an old one.</summary>
    [WindowFact]
    public void Blit_reads_a_new_render_texture_after_other_textures_were_drawn()
    {
        Texture red = CreateTexture(mRed), blue = CreateTexture(mBlue);
        Engine.Graphics.Blit(red, mImage);
        Engine.Graphics.Blit(blue, mImage);
        var green = new RenderTexture(8, 8, depthBits: 0);
        Engine.Graphics.SetTarget(green);
        Engine.Graphics.Clear(depth: false, color: true, mGreen);

        Engine.Graphics.Blit(red, mImage);
        Engine.Graphics.Blit(green, mImage);

        Assert.Equal(mGreen, GetCenter());
    }

    /// <summary>Otherwise a small bright point would flicker when the image moves, for example in the glow effect.</summary>
    [WindowFact]
    public void A_much_smaller_copy_contains_the_average_of_all_pixels()
    {
        const int SOURCE_SIZE = 32, COPY_SIZE = 2, PIXELS_PER_PIXEL = SOURCE_SIZE / COPY_SIZE;
        for (int position = 0; position < SOURCE_SIZE; position += 3)
        {
            var source = new Texture(SOURCE_SIZE, SOURCE_SIZE);
            Color32[] pixels = [.. Enumerable.Repeat(mBlack, SOURCE_SIZE * SOURCE_SIZE)];
            pixels[position * SOURCE_SIZE + position] = mWhite;
            source.SetPixels(pixels);
            var copy = new RenderTexture(COPY_SIZE, COPY_SIZE, depthBits: 0);

            Engine.Graphics.Blit(source, copy);

            // One of 16 x 16 pixels is white, so the average is 255 / 256, which is rounded to 1.
            int copyPosition = position / PIXELS_PER_PIXEL;
            Assert.Equal(1, copy.ReadPixels()[copyPosition * COPY_SIZE + copyPosition].R);
        }
    }

    [WindowFact]
    public void Edges_are_smooth_unless_multisampling_is_disabled()
    {
        // Two squares, because a camera draws a single one without smooth edges. An edge without smoothing has two colours.
        foreach (float z in (float[])[0, 1])
            AddSquare(CreateMaterial(mRed), z).Transform.EulerAngles = new(0, 0, 20);
        Assert.All([SMALL_SIZE, LARGE_SIZE], size => Assert.True(CountColors(size) > 2, $"{size} pixels"));

        Engine.Graphics.Samples = 4;
        Assert.True(CountColors(SMALL_SIZE) > 2);

        Engine.Graphics.Samples = 0;
        Assert.All([SMALL_SIZE, LARGE_SIZE], size => Assert.Equal(2, CountColors(size)));

        int CountColors(int size)
        {
            RenderTexture image = RenderTexture.GetTemporary(size, size, depthBits: 24);
            mCamera.Target = image;
            mCamera.Render();
            int count = image.ReadPixels().Distinct().Count();
            RenderTexture.ReturnTemporary(image);
            return count;
        }
    }

    /// <summary>Otherwise a window that shows the image would have the colour of the background around the object.</summary>
    [WindowFact]
    public void Smooth_outlines_on_a_transparent_background_keep_the_colour_of_the_object()
    {
        AddSquare(CreateMaterial(mRed)).Transform.EulerAngles = new(0, 0, 20);
        Step();
        mCamera.Background = default;
        foreach (int size in (int[])[SMALL_SIZE, LARGE_SIZE])
        {
            mCamera.Target = new RenderTexture(size, size);
            mCamera.Render();
            Color32[] visiblePixels = [.. mCamera.Target.ReadPixels().Where(pixel => pixel.A > 0)];
            Assert.Contains(visiblePixels, pixel => pixel.A is > 50 and < 200);
            Assert.All(visiblePixels, pixel => Assert.Equal(mRed, new Color32(pixel.R, pixel.G, pixel.B)));
        }

        // If no smooth edges were requested, all pixels are either opaque or empty.
        mCamera.Target = RenderTexture.GetTemporary(SMALL_SIZE, SMALL_SIZE, depthBits: 24, highRange: false, isSmooth: false);
        mCamera.Render();
        Assert.DoesNotContain(mCamera.Target.ReadPixels(), pixel => pixel.A is > 0 and < 255);
    }

    [WindowFact]
    public void A_camera_with_a_small_viewport_keeps_the_rest_of_the_image()
    {
        AddSquare(CreateMaterial(mRed));
        mCamera.Background = default;
        mCamera.Render();

        mCamera.Background = mBlue;
        mCamera.Viewport = new(0, 0, 0.25f, 1);
        Assert.Equal(mRed, DrawCenter());
    }

    /// <summary>Draws a texture over the whole window after the camera.</summary>
    private sealed class WindowFiller : Behaviour
    {
        public Texture Texture = null!;

        protected internal override void OnAfterRender(Camera camera) => Engine.Graphics.Blit(Texture, null);
    }

    /// <summary>Makes the camera draw into a texture, and copies it to the window afterwards.</summary>
    private sealed class TargetChanger : Behaviour
    {
        public RenderTexture Target = null!;

        protected internal override void OnBeforeRender(Camera camera) => camera.Target = Target;

        protected internal override void OnAfterRender(Camera camera)
        {
            camera.Target = null;
            Engine.Graphics.Blit(Target, null);
        }
    }

    private sealed class FailingEffect : Behaviour
    {
        protected internal override void OnImage(RenderTexture source, RenderTexture? destination) =>
            throw new InvalidOperationException("on purpose");
    }

    /// <summary>Lets the camera draw in a frame hook, and remembers the colour in the middle of the image.</summary>
    private sealed class FrameHookRenderer : Behaviour
    {
        public Color32 Center;

        protected internal override void OnFrame()
        {
            Camera camera = GetComponent<Camera>()!;
            camera.Render();
            Center = camera.Target!.ReadPixels()[CENTER * IMAGE_SIZE + CENTER];
        }
    }
}

using Xunit;

namespace Engine.Tests.Graphics;

/// <summary>
/// Draws a square in front of a camera into a small image, and checks single pixels. All tests run twice on every machine:
/// with the settings for a graphics card, and with those for software rendering.
/// </summary>
public abstract partial class DrawingTests : WorldTest
{
    /// <summary>The width and height of <see cref="mImage"/> in pixels.</summary>
    protected const int IMAGE_SIZE = 32;
    /// <summary>The column and the row of the pixel in the middle.</summary>
    protected const int CENTER = IMAGE_SIZE / 2;
    private const int WINDOW_SIZE = 64;

    protected static readonly Color32 mRed = new(255, 0, 0), mGreen = new(0, 255, 0), mBlue = new(0, 0, 255);
    private static readonly Color32 mWhite = new(255, 255, 255), mBlack = new(0, 0, 0), mYellow = new(255, 255, 0);
    /// <summary>The colour of objects whose shader is missing or doesn't compile.</summary>
    private static readonly Color32 mErrorColor = new(255, 0, 255);

    /// <summary>
    /// A shader that draws one colour: the texture times "_Color" plus "_Shared", which it doesn't declare as a property.
    /// With the keyword BLUE, it draws blue instead.
    /// </summary>
    private const string SHADER = """
        shader "Test/Plain"
        queue 2000
        tag Kind solid
        property color _Color FFFFFF
        property texture _MainTex white
        keyword BLUE
        pass
        shared
        #include "engine"
        vertex
        void main() { gl_Position = ToClip(ReadVertex().position); }
        fragment
        uniform vec4 _Shared;
        out vec4 oColor;
        void main()
        {
            oColor = texture(_MainTex, vec2(0.5)) * _Color + _Shared;
        #ifdef BLUE
            oColor = vec4(0.0, 0.0, 1.0, 1.0);
        #endif
        }
        """;
    private const string SHADER_NAME = "Test/Plain";
    /// <summary>The expression in <see cref="SHADER"/> that tests replace.</summary>
    private const string SHADER_COLOR = "texture(_MainTex, vec2(0.5)) * _Color + _Shared";

    protected readonly Camera mCamera;
    /// <summary>The image that the camera draws. It shows an area of 2 x 2 metres.</summary>
    protected readonly RenderTexture mImage = new(IMAGE_SIZE, IMAGE_SIZE);

    protected DrawingTests()
    {
        mCamera = new SceneObject("camera", typeof(Camera)).GetComponent<Camera>()!;
        mCamera.Target = mImage;
        mCamera.Orthographic = true;
        mCamera.OrthographicSize = 1;
        mCamera.Transform.Position = new(0, 0, -5);
    }

    protected override HostOptions Options =>
        new() { Window = true, Width = WINDOW_SIZE, Height = WINDOW_SIZE, HasGraphicsCard = HasGraphicsCard };

    protected abstract bool HasGraphicsCard { get; }

    public override void Dispose()
    {
        uint error = Gpu.LastError;
        base.Dispose();
        Assert.Equal(0u, error);
    }

    [WindowFact]
    public void Triangles_have_their_front_on_the_clockwise_side_even_if_they_are_mirrored()
    {
        MeshRenderer square = AddSquare(CreateMaterial(mRed));
        Assert.Equal(mRed, DrawCenter());

        square.Transform.LocalScale = new(-1, 1, 1);
        Assert.Equal(mRed, DrawCenter());

        // The back of the square isn't drawn.
        square.Transform.EulerAngles = new(0, 180, 0);
        Assert.Equal(mBlack, DrawCenter());

        Engine.Graphics.InvertCulling = true;
        Assert.Equal(mRed, DrawCenter());
    }

    [WindowFact]
    public void Near_objects_hide_distant_ones()
    {
        AddSquare(CreateMaterial(mRed), z: 1);
        AddSquare(CreateMaterial(mGreen), z: 2);

        Assert.Equal(mRed, DrawCenter());
    }

    [WindowFact]
    public void Transparent_objects_are_drawn_from_far_to_near_but_after_solid_ones()
    {
        AddSquare(CreateMaterial(mRed));
        // These squares belong to the queue of transparent objects. They are opaque but write no depth, so the one that is drawn
        // last is visible.
        Shader shader = Shader.Parse("t", SHADER.Replace(SHADER_NAME, "Test/NoDepth").Replace("pass\n", "pass\nwrite off\n"));
        var blue = new Material(shader) { Color = mBlue, Queue = SortKey.FIRST_TRANSPARENT_QUEUE };
        var white = new Material(blue) { Color = mWhite };
        AddSquare(white, z: -2);
        MeshRenderer blueSquare = AddSquare(blue, z: -1);
        Assert.Equal(mWhite, DrawCenter());

        // The order comes before the distance.
        blueSquare.Order = 1;
        Assert.Equal(mBlue, DrawCenter());
    }

    [WindowFact]
    public void Bones_move_the_vertices_that_are_bound_to_them()
    {
        // All vertices are bound to the second bone.
        Mesh mesh = CreateSquare();
        mesh.BindPoses = [Matrix4x4.Identity, Matrix4x4.CreateTranslation(0, -1, 0)];
        mesh.BoneWeights = [.. Enumerable.Repeat(new BoneWeight { Bone0 = 1, Weight0 = 1 }, mesh.VertexCount)];
        Transform bone = new SceneObject("bone").Transform;
        bone.Position = new(0, 1, 0);
        var renderer = new SceneObject("skin", typeof(SkinnedMeshRenderer)).GetComponent<SkinnedMeshRenderer>()!;
        renderer.Mesh = mesh;
        renderer.Bones = [null, bone];
        renderer.SharedMaterial = CreateMaterial(mRed);

        // The bone is where it was when the mesh was bound to it.
        Assert.Equal(mRed, DrawCenter());
        Assert.Equal(new Bounds(default, new(0.5f, 0.5f, 0)), renderer.Bounds);

        bone.Position = new(0.9f, 1, 0);
        Assert.Equal(mBlack, DrawCenter());
        Assert.Equal(new Vector3(0.9f, 0, 0), renderer.Bounds.Center);
    }

    /// <summary>
    /// The first renderer fails when it adds itself to the draw list, the second one when its mesh is sent to the GPU. The
    /// engine disables a renderer that fails again and again.
    /// </summary>
    [WindowFact]
    public void A_renderer_that_throws_exceptions_does_not_affect_other_renderers()
    {
        var withoutBones = new SceneObject("without bones").AddComponent<SkinnedMeshRenderer>();
        withoutBones.Mesh = CreateSquare();
        withoutBones.Mesh.BindPoses = [Matrix4x4.Identity];
        withoutBones.SharedMaterial = CreateMaterial(mRed);
        withoutBones.Bones = null!;
        MeshRenderer withoutPositions = AddSquare(CreateMaterial(mRed), z: -1);
        withoutPositions.Mesh!.Bounds = new(default, Vector3.One);
        withoutPositions.Mesh.Positions = null!;
        withoutPositions.Mesh.Bounds = new(default, Vector3.One);
        AddSquare(CreateMaterial(mGreen));

        for (int i = 0; i < 40; i++)
        {
            Step();
            Assert.Equal(mGreen, GetCenter());
        }

        Assert.False(withoutBones.Enabled);
        Assert.False(withoutPositions.Enabled);
        // The log contains the first exception of each renderer, and a message that it was disabled.
        Assert.Equal(4, Errors.Count);
    }

    [WindowFact]
    public void A_custom_renderer_draws_many_shapes_in_one_call()
    {
        var renderer = new SceneObject("squares").AddComponent<SquaresRenderer>();
        renderer.SharedMaterial = CreateMaterial(mRed);

        Step();

        Assert.Equal(mRed, GetCenter());
        Assert.Equal(1, Gpu.DrawCalls);
        Assert.True(renderer.IsVisible);
    }

    [WindowFact]
    public void Objects_with_the_same_mesh_and_material_are_drawn_in_one_call()
    {
        Material material = CreateMaterial(mRed);
        Mesh mesh = CreateSquare();
        for (int i = 0; i < 200; i++)
            AddSquare(material, z: i * 0.01f).Mesh = mesh;

        Step();

        Assert.Equal(1, Gpu.DrawCalls);
    }

    [WindowFact]
    public void Consecutive_transparent_lines_with_the_same_material_are_drawn_in_one_call()
    {
        // 200 red lines are followed by 100 green ones, which are nearer and hide the red ones.
        Material red = CreateTransparentMaterial(mRed), green = CreateTransparentMaterial(mGreen);
        for (int i = 0; i < 300; i++)
            AddLine(i < 200 ? red : green, 3 - i * 0.01f);
        Step();
        Assert.Equal(mGreen, GetCenter());
        Assert.Equal(2, Gpu.DrawCalls);

        // Another red line between the green ones divides them: red, green, red, green.
        AddLine(red, 0.5f);
        Step();
        Assert.Equal(mGreen, GetCenter());
        Assert.Equal(4, Gpu.DrawCalls);

        static Material CreateTransparentMaterial(Color32 color) =>
            new(CreateMaterial(color)) { Queue = SortKey.FIRST_TRANSPARENT_QUEUE };

        static void AddLine(Material material, float z)
        {
            var line = new SceneObject("line").AddComponent<LineRenderer>();
            line.SharedMaterial = material;
            line.SetPoints([new(-1, 0, z), new(1, 0, z)]);
        }
    }

    [WindowFact]
    public void Drawing_the_same_scene_again_allocates_no_memory()
    {
        mCamera.Clear = ClearMode.Sky;
        mCamera.SceneObject.AddComponent<CopyEffect>();
        new SceneObject("second", typeof(Camera)).GetComponent<Camera>()!.DepthTexture = true;
        for (int i = 0; i < 50; i++)
            AddSquare(CreateMaterial(mRed), z: i * 0.01f);

        Allocations.AssertNone(() => Host.Step());
    }

    [WindowFact]
    public void DrawLines_uses_the_view_of_the_camera()
    {
        new SceneObject("lines").AddComponent<LineDrawer>();
        Step();

        AddSquare(CreateMaterial(mBlue), z: 1);
        Assert.Equal(mRed, DrawCenter());

        AddSquare(CreateMaterial(mBlue), z: -1);
        Assert.Equal(mBlue, DrawCenter());
    }

    /// <summary>The test's own shader ignores the colours of vertices, and "Engine/Unlit" multiplies by them.</summary>
    [WindowFact]
    public void DrawLines_passes_the_colour_to_the_shader_of_the_material()
    {
        Material material = CreateMaterial(mYellow);
        new SceneObject("lines").AddComponent<LineDrawer>().Material = material;
        Step();
        Assert.Equal(mYellow, DrawCenter());

        material.Shader = Shader.Find("Engine/Unlit");
        Assert.Equal(mRed, DrawCenter());
    }

    [WindowFact]
    public void A_quad_in_front_of_a_perspective_camera_can_fill_its_view_exactly()
    {
        const float FIELD_OF_VIEW = 60, ASPECT = 2;
        mCamera.Orthographic = false;
        mCamera.FieldOfView = FIELD_OF_VIEW;
        mCamera.Aspect = ASPECT;
        // The height of the view at a distance of one metre.
        float height = 2 * MathF.Tan(FIELD_OF_VIEW / 2 * MathF.PI / 180);
        Transform quad = Shapes.AddObject("quad", Mesh.Quad, CreateMaterial(mRed)).Transform;
        quad.SetParent(mCamera.Transform, keepWorld: false);
        quad.LocalPosition = Vector3.UnitZ;
        quad.LocalScale = new(height * ASPECT, height, 1);
        mCamera.Render();
        Assert.All(mImage.ReadPixels(), pixel => Assert.Equal(mRed, pixel));

        quad.LocalScale *= 0.9f;
        mCamera.Render();
        Color32[] pixels = mImage.ReadPixels();
        int[] corners = [0, IMAGE_SIZE - 1, (IMAGE_SIZE - 1) * IMAGE_SIZE, IMAGE_SIZE * IMAGE_SIZE - 1];
        Assert.All(corners, corner => Assert.Equal(mBlack, pixels[corner]));
    }

    /// <summary>Draws the camera's view, and returns the colour in the middle of the image.</summary>
    protected Color32 DrawCenter()
    {
        mCamera.Render();
        return GetCenter();
    }

    /// <summary>Returns the colour in the middle of the image that was drawn last.</summary>
    private Color32 GetCenter() => mImage.ReadPixels()[CENTER * IMAGE_SIZE + CENTER];

    /// <summary>Returns the colour in the middle of the window.</summary>
    private static Color32 GetWindowCenter() => Screen.ReadPixels()[WINDOW_SIZE / 2 * WINDOW_SIZE + WINDOW_SIZE / 2];

    private static Texture CreateTexture(Color32 color)
    {
        var texture = new Texture(1, 1);
        texture.SetPixels([color]);
        return texture;
    }

    /// <summary>Returns a material with the shader <see cref="SHADER"/>.</summary>
    protected static Material CreateMaterial(Color color)
    {
        Shader? shader = Shader.Find(SHADER_NAME);
        return new Material(shader == null ? Shader.Parse("Plain.shader", SHADER) : shader) { Color = color };
    }

    /// <summary>
    /// Returns a variant of <see cref="SHADER"/> with another name, which draws the result of another expression.
    /// </summary>
    private static string ChangeShader(string name, string color) => SHADER.Replace(SHADER_NAME, name).Replace(SHADER_COLOR, color);

    /// <summary>Returns a variant of <see cref="SHADER"/> that doesn't compile.</summary>
    private static string CreateBrokenShader(string name) => ChangeShader(name, "nonsense");

    /// <summary>Adds a square with sides of 1 metre, which faces the camera.</summary>
    protected static MeshRenderer AddSquare(Material material, float z = 0) =>
        Shapes.AddObject("square", CreateSquare(), material, new(0, 0, z)).GetComponent<MeshRenderer>()!;

    private static Mesh CreateSquare()
    {
        var mesh = new Mesh { Positions = [new(-0.5f, -0.5f, 0), new(-0.5f, 0.5f, 0), new(0.5f, 0.5f, 0), new(0.5f, -0.5f, 0)] };
        mesh.SetTriangles(0, [0, 1, 2, 0, 2, 3]);
        mesh.RecalculateNormals();
        return mesh;
    }

    /// <summary>Draws ten squares from one buffer.</summary>
    private sealed class SquaresRenderer : Renderer
    {
        private readonly DrawBuffer mBuffer = new();

        public override Bounds Bounds => new(Transform.Position, Vector3.One);

        protected internal override void AddToDrawList(Camera camera, DrawList list)
        {
            var vertices = new UIVertex[40];
            var indices = new List<int>();
            for (int i = 0; i < vertices.Length; i += 4)
            {
                foreach ((int corner, Vector3 position) in CreateSquare().Positions.Index())
                    vertices[i + corner].Position = position;
                indices.AddRange([i, i + 1, i + 2, i, i + 2, i + 3]);
            }
            mBuffer.Fill(vertices, [.. indices]);
            list.Add(mBuffer, 0, indices.Count, Transform.LocalToWorld, Transform.Position, GetMaterial(0));
        }
    }

    /// <summary>Draws red lines through the middle of the image.</summary>
    private sealed class LineDrawer : Behaviour
    {
        public Material? Material;

        protected internal override void OnAfterScene(Camera camera)
        {
            // Draw many lines next to each other, because drivers may draw a single line through different pixels.
            for (float y = -0.1f; y < 0.1f; y += 0.01f)
            {
                Vector3[] ends = [new(-1, y, 0), new(1, y, 0)];
                if (Material == null)
                    Engine.Graphics.DrawLines(ends, mRed);
                else
                    Engine.Graphics.DrawLines(ends, Material, mRed);
            }
        }
    }

    /// <summary>An image effect that copies the image, and remembers its width.</summary>
    protected sealed class CopyEffect : Behaviour
    {
        public int SourceWidth;

        protected internal override void OnImage(RenderTexture source, RenderTexture? destination)
        {
            SourceWidth = source.Width;
            Engine.Graphics.Blit(source, destination);
        }
    }
}

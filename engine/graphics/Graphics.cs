namespace Engine;

public enum FogMode { Linear, Exponential, ExponentialSquared }

/// <summary>Settings that apply to all drawing, and methods that draw without a renderer.</summary>
public static class Graphics
{
    /// <summary>
    /// With software rendering, images with more pixels than this are smoothed after drawing instead of being
    /// multisampled.
    /// </summary>
    private const int MAX_MULTISAMPLED_PIXELS = 1 << 17;
    /// <summary>
    /// With software rendering, cameras draw at most this many pixels. Larger images are drawn at a lower resolution
    /// and then scaled up.
    /// </summary>
    private const int MAX_SOFTWARE_PIXELS = 1136 * 640;
    private const int DEFAULT_SAMPLES = 4;

    private static readonly DrawList mList = new();
    private static Material? mBlit, mShrink, mOutlineSmoothing, mLines, mSky;
    private static Mesh? mQuad;
    private static DrawBuffer? mLineBuffer;
    private static UIVertex[] mLineVertices = [];
    private static int[] mLineIndices = [];
    /// <summary>The number of samples that was set; null as long as the default applies.</summary>
    private static int? mSamples;

    public static bool Fog { get; set; }
    public static FogMode FogMode { get; set; }
    /// <summary>
    /// The colour of the fog. Its alpha is the largest share that the fog can have in the colour of a pixel. If the
    /// alpha is less than 1, even the most distant objects remain visible.
    /// </summary>
    public static Color FogColor { get; set; }
    /// <summary>
    /// The colour of the fog in the direction of <see cref="FogGlowTurn"/>. If its alpha is 0, the fog glows below the
    /// sun instead, in a pale shade of the sunlight.
    /// </summary>
    public static Color FogGlow { get; set; }
    /// <summary>The direction in which the fog glows, in degrees around the vertical axis.</summary>
    public static float FogGlowTurn { get; set; }
    public static float FogStart { get; set; }
    public static float FogEnd { get; set; } = 300;
    public static float FogDensity { get; set; } = 0.01f;
    public static Color Ambient { get; set; } = new(0.3f, 0.3f, 0.3f);
    /// <summary>
    /// The material that cameras with <see cref="ClearMode.Sky"/> draw behind everything; null for a plain gradient.
    /// </summary>
    public static Material? Sky { get; set; }
    /// <summary>
    /// The light maps of the scene. Renderers refer to a light map by its index in this list. Setting null, which
    /// scripts do, clears the list.
    /// </summary>
    public static Texture?[] LightMaps { get; set => field = value ?? []; } = [];
    /// <summary>The number of draw calls in the last frame.</summary>
    public static int DrawCalls => Gpu.DrawCalls;

    /// <summary>True while a mirrored view is drawn. Mirroring swaps the front and back sides of triangles.</summary>
    public static bool InvertCulling { get; set; }
    /// <summary>
    /// The highest level of detail that shaders may have. A shader with a higher level is replaced by its fallback.
    /// </summary>
    public static int DetailLevel { get; set; } = int.MaxValue;

    /// <summary>
    /// The number of samples per pixel for smooth edges (multisampling); 4 by default. 0 and 1 switch multisampling
    /// off. A change applies to render textures that are created later.
    /// </summary>
    public static int Samples
    {
        get => Math.Clamp(mSamples ?? DEFAULT_SAMPLES, 1, Gpu.MaxSamples);
        set
        {
            mSamples = value;
            // Empty the pool. Its textures still have the old number of samples, and cameras would use them again.
            RenderTexture.TrimPool(all: true);
        }
    }

    /// <summary>
    /// The resolution at which cameras draw into the window with software rendering, as a factor from 0 to 1 for its
    /// width and height. Small images ignore the factor. Very large images have a lower resolution even if the factor
    /// is 1. The user interface always has the full resolution.
    /// </summary>
    public static float Fineness
    {
        get;
        set
        {
            if (value is not (> 0 and <= 1))
                throw new ArgumentOutOfRangeException(nameof(value), value, "The factor must be above 0 and at most 1.");
            field = value;
        }
    } = 1;

    /// <summary>
    /// Returns the size in which the scene should be drawn for an image of a given size. It is smaller than the image
    /// only with software rendering, if the image is very large.
    /// </summary>
    public static (int Width, int Height) LimitSceneSize(int width, int height)
    {
        float factor = Gpu.IsSoftware ? GetMaxResolutionFactor(width, height) : 1;
        return ((int)(width * factor), (int)(height * factor));
    }

    /// <summary>
    /// Returns the largest factor, up to 1, for the width and height of an image that keeps it within the limit for
    /// software rendering.
    /// </summary>
    internal static float GetMaxResolutionFactor(float width, float height) =>
        MathF.Min(1, MathF.Sqrt(MAX_SOFTWARE_PIXELS / (width * height)));

    /// <summary>
    /// The global values of shader properties. A global value applies if neither the material nor its shader has a
    /// value of the same name.
    /// </summary>
    internal static PropertySheet Globals { get; } = new();
    internal static KeywordSet Keywords { get; } = new();
    internal static Material SkyOrDefault => Sky != null ? Sky : GetOrCreateMaterial(ref mSky, "Engine/Sky");
    /// <summary>
    /// The material that smooths the edges of an image with a transparent background, including the outlines of its
    /// objects.
    /// </summary>
    internal static Material OutlineSmoothing => GetOrCreateMaterial(ref mOutlineSmoothing, "Engine/SmoothShape");

    /// <summary>
    /// True if the edges of an image of this size are smoothed after drawing instead of by multisampling. Multisampling
    /// looks a little better, but it would double the time of software rendering. If a number of samples was set, images
    /// of any size have this number.
    /// </summary>
    internal static bool IsSmoothedAfterDrawing(int width, int height) =>
        Gpu.IsSoftware && mSamples is null && width * height > MAX_MULTISAMPLED_PIXELS;

    public static void SetGlobal(string name, float value) => SetGlobal(name, new Vector4(value, 0, 0, 0));
    public static void SetGlobal(string name, Color c) => SetGlobal(name, new Vector4(c.R, c.G, c.B, c.A));
    public static void SetGlobal(string name, Vector4 value) => Globals.Set(PropertyIds.GetId(name), value);
    public static void SetGlobal(string name, Matrix4x4 value) => Globals.Set(PropertyIds.GetId(name), value);
    public static void SetGlobal(string name, Texture? value) => Globals.Set(PropertyIds.GetId(name), value);
    public static void SetGlobalKeyword(string keyword, bool on)
    {
        Keywords.Set(keyword, on);
        // The keyword may have been limited to a box before.
        KeywordAreas.Set(keyword, box: null);
    }

    /// <summary>
    /// Enables a global keyword whose effect is limited to a box, such as the light of a lamp. Parts outside the box
    /// may be drawn without the keyword.
    /// </summary>
    public static void SetGlobalKeyword(string keyword, Bounds area)
    {
        Keywords.Set(keyword, true);
        KeywordAreas.Set(keyword, area);
    }

    public static bool HasGlobalKeyword(string keyword) => Keywords.Has(keyword);

    /// <summary>
    /// Draws a texture over a whole render texture, or over the whole window if the destination is null.
    /// </summary>
    /// <param name="material">
    /// The material to draw with, which receives the source as "_MainTex". If the material is null or has no shader,
    /// the source is copied unchanged.
    /// </param>
    /// <param name="pass">The index of the only pass of the material to draw; -1 for all passes.</param>
    public static void Blit(Texture source, RenderTexture? destination, Material? material = null, int pass = -1)
    {
        DrawTarget.Set(destination);
        if (!Gpu.IsReady)
            return;
        (int width, int height) = DrawTarget.Size;
        bool isCopy = material == null || material.Shader == null;
        if (isCopy && source is RenderTexture sourceTarget && sourceTarget.Size == (width, height))
        {
            bool isCopied = TryCopyPixels(sourceTarget, destination);
            if (isCopied)
                return;
        }
        CameraRenderer.SetCameraBlock(CameraBlock.CreateFlat(width, height));
        DrawFullTarget(source, isCopy ? GetCopyMaterial(source, width, height) : material!, pass);
    }

    /// <summary>
    /// Copies the pixels without drawing them, which is faster. Returns false if the destination may have several
    /// samples per pixel, or if only a part of it is covered. The caller must then draw the texture.
    /// </summary>
    private static bool TryCopyPixels(RenderTexture source, RenderTexture? destination)
    {
        if (destination == null)
        {
            source.GpuTarget.CopyToWindow(DrawTarget.Corner.X, DrawTarget.Corner.Y);
            return true;
        }
        // A texture with a depth buffer may have several samples per pixel, which this copy wouldn't change.
        if (destination.Size != source.Size || destination.DepthBits != 0)
            return false;
        destination.GpuTarget.CopyFrom(source.GpuTarget, x: 0, y: 0);
        return true;
    }

    private static Material GetCopyMaterial(Texture source, int width, int height)
    {
        bool isMuchSmaller = source.Width > width * 2 || source.Height > height * 2;
        return isMuchSmaller
            ? GetOrCreateMaterial(ref mShrink, "Engine/Shrink")
            : GetOrCreateMaterial(ref mBlit, Shader.COPY_NAME);
    }

    /// <summary>Sets the render texture that the following calls draw into; null for the window.</summary>
    public static void SetTarget(RenderTexture? color) => DrawTarget.Set(color);

    public static void Clear(bool depth, bool color, Color background) => DrawTarget.Clear(depth, color, background);

    /// <summary>
    /// Draws lines between pairs of points in world space, in the view of the camera that is currently drawing.
    /// </summary>
    /// <param name="onTop">True to draw the lines even where an object is in front of them.</param>
    public static void DrawLines(ReadOnlySpan<Vector3> points, Color color, bool onTop = false) =>
        DrawLines(points, GetOrCreateMaterial(ref mLines, "Engine/Lines"), color, onTop);

    /// <summary>
    /// Draws lines with the first pass of a material. Its shader receives the colour as the colour of each vertex.
    /// </summary>
    public static void DrawLines(ReadOnlySpan<Vector3> points, Material material, Color color, bool onTop = false)
    {
        if (!Gpu.IsReady || points.Length < 2)
            return;
        if (mLineVertices.Length < points.Length)
        {
            mLineVertices = new UIVertex[points.Length * 2];
            mLineIndices = [.. Enumerable.Range(0, points.Length * 2)];
        }
        for (int i = 0; i < points.Length; i++)
            mLineVertices[i] = new UIVertex { Position = points[i], Color = color };
        mLineBuffer ??= new DrawBuffer();
        // Each line needs two points, so ignore the last point of an odd number.
        int count = points.Length & ~1;
        mLineBuffer.Fill(mLineVertices.AsSpan(0, count), mLineIndices.AsSpan(0, count), MeshTopology.Lines);

        BeginLineDrawing();
        mList.Add(mLineBuffer, first: 0, count, transform: Matrix4x4.Identity, center: default, material);
        mList.Upload();
        mList.Draw(onlyPass: 0, onTop: onTop);
    }

    /// <summary>Uses the view of the camera that is currently drawing or, without one, a flat view of the target.</summary>
    private static void BeginLineDrawing()
    {
        (int width, int height) = DrawTarget.Size;
        bool isCameraDrawing = CameraRenderer.Current is not null;
        CameraRenderer.SetCameraBlock(isCameraDrawing ? CameraRenderer.CurrentBlock : CameraBlock.CreateFlat(width, height));
        mList.Begin(eye: default, forward: Vector3.UnitZ, orthographic: true);
    }

    /// <summary>Draws a texture over the whole target. Ignores the material's settings for depth and culling.</summary>
    internal static void DrawFullTarget(Texture? source, Material material, int pass = -1)
    {
        mList.Begin(eye: default, forward: Vector3.UnitZ, orthographic: true);
        mList.Add(FullTargetQuad, submesh: 0, material, Matrix4x4.Identity, source);
        mList.Upload();
        mList.Draw(onlyPass: pass, onTop: true);
    }

    /// <summary>A rectangle that covers the whole target, with corners at -1 and 1.</summary>
    internal static Mesh FullTargetQuad
    {
        get
        {
            if (mQuad != null)
                return mQuad;
            mQuad = new Mesh { Positions = [new(-1, -1, 0), new(-1, 1, 0), new(1, 1, 0), new(1, -1, 0)] };
            mQuad.SetCoordinates(0, [new(0, 0), new(0, 1), new(1, 1), new(1, 0)]);
            mQuad.SetTriangles(0, [0, 1, 2, 0, 2, 3]);
            return mQuad;
        }
    }

    private static Material GetOrCreateMaterial(ref Material? material, string shader)
    {
        if (material == null || material.Shader == null)
            material = new Material(Shader.Find(shader)) { Name = shader };
        return material;
    }

    internal static void Reset()
    {
        Fog = false;
        InvertCulling = false;
        FogMode = default;
        FogColor = default;
        FogGlow = default;
        FogGlowTurn = 0;
        FogStart = 0;
        FogEnd = 300;
        FogDensity = 0.01f;
        Ambient = new(0.3f, 0.3f, 0.3f);
        Sky = null;
        LightMaps = [];
        DetailLevel = int.MaxValue;
        Fineness = 1;
        mSamples = null;
        Globals.Clear();
        Keywords.Replace([]);
        KeywordAreas.Reset();
        RenderTexture.TrimPool(all: true);
    }
}

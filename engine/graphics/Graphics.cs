namespace Engine;

public enum FogMode { Linear, Exponential, ExponentialSquared }

/// <summary>What holds for all drawing, and drawing without renderers.</summary>
public static class Graphics
{
    /// <summary>
    /// Pixels of the largest picture that a processor, for want of a graphics card, draws with several samples each.
    /// </summary>
    private const int LARGEST_SAMPLED = 1 << 17;
    /// <summary>Pixels of the world for which a processor has time in a frame.</summary>
    private const int LARGEST_DRAWN = 1136 * 640;

    private static readonly DrawList mList = new();
    private static Material? mBlit, mShrink, mSmoothShape, mLines, mSky;
    private static Mesh? mQuad;
    private static DrawBuffer? mLineBuffer;
    private static UIVertex[] mLineVertices = [];
    private static int[] mLineIndices = [];
    private static int? mSamples;

    public static bool Fog { get; set; }
    public static FogMode FogMode { get; set; }
    /// <summary>Its alpha is how much of the furthest things the fog takes.</summary>
    public static Color FogColor { get; set; }
    /// <summary>What the fog's colour becomes in one direction; without alpha, a pale shade of the sun's, below it.</summary>
    public static Color FogGlow { get; set; }
    /// <summary>Where it glows, in degrees about the vertical.</summary>
    public static float FogGlowTurn { get; set; }
    public static float FogStart { get; set; }
    public static float FogEnd { get; set; } = 300;
    public static float FogDensity { get; set; } = 0.01f;
    public static Color Ambient { get; set; } = new(0.3f, 0.3f, 0.3f);
    /// <summary>What cameras that clear to the sky draw behind everything; null for a plain gradient.</summary>
    public static Material? Sky { get; set; }
    /// <summary>None also where scripts say nil.</summary>
    public static Texture?[] LightMaps { get; set => field = value ?? []; } = [];
    /// <summary>How often the graphics card was called to draw the last picture.</summary>
    public static int DrawCalls => Gpu.DrawCalls;

    /// <summary>For mirrored views.</summary>
    public static bool InvertCulling { get; set; }
    public static int DetailLevel { get; set; } = int.MaxValue;

    /// <summary>
    /// How finely edges are smoothed; set to 0 or 1, not at all. Counts for pictures with depth that are made from then
    /// on. Four unless set.
    /// </summary>
    public static int Samples
    {
        get => Math.Clamp(mSamples ?? 4, 1, Gpu.MaxSamples);
        set
        {
            mSamples = value;
            // Cameras borrow the same pictures in every frame, which would never be made anew.
            RenderTexture.TrimPool(all: true);
        }
    }

    /// <summary>
    /// Pixels in a row that cameras draw for each of the window's, up to 1, where a processor draws a large picture. Very
    /// large ones have fewer anyway. The interface keeps all of its own.
    /// </summary>
    public static float Fineness
    {
        get;
        set => field = value is > 0 and <= 1
            ? value
            : throw new ArgumentOutOfRangeException(nameof(value), value, "Cameras draw more than none, and at most all of the pixels.");
    } = 1;

    /// <summary>
    /// The size in which the world is to be drawn for a picture that the player sees in another one. They differ where a
    /// processor draws a very large picture.
    /// </summary>
    public static (int Width, int Height) Bearable(int width, int height)
    {
        float fineness = Gpu.IsSoftware ? BearableFineness(width, height) : 1;
        return ((int)(width * fineness), (int)(height * fineness));
    }

    internal static float BearableFineness(float width, float height) =>
        MathF.Min(1, MathF.Sqrt(LARGEST_DRAWN / (width * height)));

    /// <summary>Values that shaders see where a material has none of that name.</summary>
    internal static PropertySheet Globals { get; } = new();
    internal static KeywordSet Keywords { get; } = new();
    internal static Material SkyOrOwn => Sky != null ? Sky : Own(ref mSky, "Engine/Sky");
    /// <summary>Smoothes a picture with nothing behind its bodies, and also their outline.</summary>
    internal static Material ShapeSmoothing => Own(ref mSmoothShape, "Engine/SmoothShape");

    /// <summary>
    /// Whether a picture's edges are smoothed when it is whole. Several samples of each pixel look a little better, but
    /// would take a processor as long again as all the rest.
    /// </summary>
    internal static bool SmoothsLast(int width, int height) =>
        Gpu.IsSoftware && mSamples is null && width * height > LARGEST_SAMPLED;

    public static void SetGlobal(string name, float value) => SetGlobal(name, new Vector4(value, 0, 0, 0));
    public static void SetGlobal(string name, Color c) => SetGlobal(name, new Vector4(c.R, c.G, c.B, c.A));
    public static void SetGlobal(string name, Vector4 value) => Globals.Set(PropertyIds.Of(name), value);
    public static void SetGlobal(string name, Matrix4x4 value) => Globals.Set(PropertyIds.Of(name), value);
    public static void SetGlobal(string name, Texture? value) => Globals.Set(PropertyIds.Of(name), value);
    public static void SetGlobalKeyword(string keyword, bool on)
    {
        Keywords.Set(keyword, on);
        KeywordReach.Set(keyword, null);
    }

    /// <summary>Switches on a keyword that changes nothing outside of a box.</summary>
    public static void SetGlobalKeyword(string keyword, Bounds reach)
    {
        Keywords.Set(keyword, true);
        KeywordReach.Set(keyword, reach);
    }

    public static bool HasGlobalKeyword(string keyword) => Keywords.Has(keyword);

    /// <summary>Draws a texture over all of another (null: the window), through one pass or all of them.</summary>
    /// <param name="material">Finds the source as "_MainTex"; null copies, and so does one that can't be drawn with.</param>
    public static void Blit(Texture source, RenderTexture? destination, Material? material = null, int pass = -1)
    {
        DrawTarget.Set(destination);
        if (!Gpu.IsReady)
            return;
        (int width, int height) = DrawTarget.Size;
        bool isCopy = material == null || material.Shader == null;
        if (isCopy && source is RenderTexture other && other.Size == (width, height) && CopyAsItIs(other, destination))
            return;
        CameraRenderer.Use(CameraBlock.Flat(width, height));
        DrawOver(source, isCopy ? Copying(source, width, height) : material!, pass);
    }

    /// <summary>Several samples of each pixel can only be drawn, and a part of a texture too.</summary>
    private static bool CopyAsItIs(RenderTexture source, RenderTexture? destination)
    {
        if (destination == null)
            source.Target.CopyToWindow(DrawTarget.Corner.X, DrawTarget.Corner.Y);
        else if (destination.Size == source.Size && destination.DepthBits == 0)
            destination.Target.CopyFrom(source.Target, 0, 0);
        else
            return false;
        return true;
    }

    private static Material Copying(Texture source, int width, int height) =>
        source.Width > width * 2 || source.Height > height * 2
            ? Own(ref mShrink, "Engine/Shrink")
            : Own(ref mBlit, Shader.COPY);

    /// <summary>Where the next drawing by hand goes.</summary>
    public static void SetTarget(RenderTexture? color) => DrawTarget.Set(color);

    public static void Clear(bool depth, bool color, Color background) => DrawTarget.Clear(depth, color, background);

    /// <summary>Pairs of world points, drawn by the camera that is drawing now.</summary>
    /// <param name="overAll">Also where something stands before them.</param>
    public static void DrawLines(ReadOnlySpan<Vector3> points, Color color, bool overAll = false) =>
        DrawLines(points, Own(ref mLines, "Engine/Lines"), color, overAll);

    /// <summary>The same with the first pass of a material, which finds the colour in the vertices.</summary>
    public static void DrawLines(ReadOnlySpan<Vector3> points, Material material, Color color, bool overAll = false)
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
        int count = points.Length & ~1;
        mLineBuffer.Fill(mLineVertices.AsSpan(0, count), mLineIndices.AsSpan(0, count), MeshTopology.Lines);

        Begin();
        mList.Add(mLineBuffer, 0, count, Matrix4x4.Identity, default, material);
        mList.Upload();
        mList.Draw(onlyPass: 0, overAll: overAll);
    }

    /// <summary>Covers the whole target, whatever depth and faces the material asks for.</summary>
    internal static void DrawOver(Texture? source, Material material, int pass = -1)
    {
        mList.Begin(default, Vector3.UnitZ, orthographic: true);
        mList.Add(Quad, 0, material, Matrix4x4.Identity, source);
        mList.Upload();
        mList.Draw(onlyPass: pass, overAll: true);
    }

    private static void Begin()
    {
        (int width, int height) = DrawTarget.Size;
        bool isInView = CameraRenderer.Current is not null;
        CameraRenderer.Use(isInView ? CameraRenderer.CurrentBlock : CameraBlock.Flat(width, height));
        mList.Begin(default, Vector3.UnitZ, orthographic: true);
    }

    /// <summary>The whole target, for shaders that place it by the camera's matrices or take it as it is.</summary>
    internal static Mesh Quad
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

    private static Material Own(ref Material? material, string shader)
    {
        if (material == null || material.Shader == null)
            material = new Material(Shader.Find(shader)) { Name = shader };
        return material;
    }

    internal static void Reset()
    {
        Fog = InvertCulling = false;
        FogMode = default;
        FogColor = FogGlow = default;
        FogGlowTurn = 0;
        (FogStart, FogEnd, FogDensity) = (0, 300, 0.01f);
        Ambient = new(0.3f, 0.3f, 0.3f);
        Sky = null;
        LightMaps = [];
        DetailLevel = int.MaxValue;
        Fineness = 1;
        mSamples = null;
        Globals.Clear();
        Keywords.Replace([]);
        KeywordReach.Reset();
        RenderTexture.TrimPool(all: true);
    }
}

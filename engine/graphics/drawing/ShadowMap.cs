namespace Engine;

/// <summary>
/// What throws shadows before one camera, as the sun sees it. The map has two parts: a fine one closely around those who
/// stand near the camera, and one around all others. Each is drawn anew only when something in it has moved, so that the
/// shadows of a still scene cost next to nothing.
/// </summary>
internal sealed class ShadowMap
{
    /// <summary>How far from the camera each part reaches.</summary>
    private const float NEAR = 16, FAR = 60;
    /// <summary>What lies beyond this shows no shadows.</summary>
    private const float FURTHEST = 2 * FAR;
    /// <summary>In a smaller part the pixels would be finer than the screen's, and edges hard.</summary>
    private const float SMALLEST = 9;
    /// <summary>How far the light is followed to both sides, and the steps in which that goes with the camera.</summary>
    private const float DEPTH = 150, DEPTH_STEP = 50;
    /// <summary>Pixels along a part's edges that stay empty. Places outside look there, and find no shadow.</summary>
    private const int RIM = 2;

    private static readonly DrawList mList = new();
    private static readonly List<ShadowCaster> mCasters = [];
    /// <summary>
    /// Who throws shadows before the camera that looks now: in the world, as <see cref="mAcross"/> turns that, and from which
    /// depth on.
    /// </summary>
    private static readonly List<(Bounds Box, Bounds Across, float Depth)> mPlaces = [];
    private static Matrix4x4 mToLight;
    /// <summary>
    /// Measures boxes across the light, square to each of their edges. In the light's way lie exactly those that then overlap.
    /// </summary>
    private static Matrix4x4 mAcross;
    private static Vector3 mEye;
    /// <summary>For cameras before which nobody throws a shadow.</summary>
    private static GpuDepth? mEmpty;
    private static Freshness mFresh;

    private readonly GpuDepth mDepth;
    private readonly int mSize;
    private (ShadowWindow Near, ShadowWindow Far, Matrix4x4 ToLight, long Stamp) mDrawn;

    private ShadowMap(int size) => (mSize, mDepth) = (size, MakeEmpty(size * 2, size));

    public bool IsLost => mDepth.IsLost;

    /// <summary>The light whose shadows a camera sees; null where none wants any.</summary>
    public static Light? FindLight(Camera camera)
    {
        if (!camera.DrawsShadows)
            return null;
        foreach (Light light in Light.Active)
        {
            if (light.ThrowsShadows && LayersOf(light, camera) != 0)
                return light;
        }
        return null;
    }

    /// <summary>Brings a camera's map up to date, and tells shaders where its parts lie.</summary>
    /// <param name="light">Null for a camera that sees no shadows.</param>
    public static void Prepare(Camera camera, Light? light, ref CameraBlock block)
    {
        mPlaces.Clear();
        if (light is null)
            return;
        int size = Gpu.IsSoftware ? 1024 : 2048;
        Matrix4x4 toLight = LookAlong(light, block);
        Renderers.FindCasters(LayersOf(light, camera), toLight, mCasters);
        // A low sun draws shadows out in length, and the pixels with them.
        var smallest = new Vector2(SMALLEST, SMALLEST * Math.Max(Math.Abs(light.Transform.Forward.Y), 0.3f));
        ShadowWindow near = WindowFor(ShadowWindow.Of(block, NEAR, toLight), ShadowWindow.Nothing, smallest, size);
        ShadowWindow far = WindowFor(ShadowWindow.Of(block, FAR, toLight), Inside(near, size), smallest, size);
        if (near.IsEmpty)
            (near, far) = (far, near);
        mEye = new(block.Position.X, block.Position.Y, block.Position.Z);
        KeepPlaces(near, far, toLight, size);

        if (near.IsEmpty)
        {
            if (mEmpty is null or { IsLost: true })
            {
                mEmpty = MakeEmpty(1, 1);
                mFresh.Begin();
            }
            Gpu.BindTexture(ShaderProgram.SHADOW_UNIT, mEmpty.Texture);
            mCasters.Clear();
            return;
        }
        if (camera.Shadows is null or { IsLost: true })
            camera.Shadows = new ShadowMap(size);
        camera.Shadows.Draw(near, far, toLight, camera);
        Gpu.BindTexture(ShaderProgram.SHADOW_UNIT, camera.Shadows.mDepth.Texture);
        mCasters.Clear();

        block.ShadowMatrix = ToPart(near, toLight) * Matrix4x4.CreateScale(0.5f) * Matrix4x4.CreateTranslation(new(0.5f));
        if (!far.IsEmpty)
        {
            Vector2 offset = (near.Min - far.Min) / far.Size;
            block.ShadowRest = new(near.Size / far.Size, offset.X, offset.Y);
        }
        block.ShadowStep = new(near.Size.X / size, 1f / size, 0, 0);
    }

    /// <summary>Whether any shadow can fall on what lies in a box, before the camera that was last prepared.</summary>
    public static bool FallsOn(in Bounds box)
    {
        Vector3 nearest = Vector3.Clamp(mEye, box.Min, box.Max);
        if (mPlaces.Count == 0 || Vector3.DistanceSquared(mEye, nearest) > FURTHEST * FURTHEST)
            return false;
        Bounds across = box.Transform(mAcross);
        float depth = box.Transform(mToLight).Max.Z;
        foreach ((Bounds _, Bounds placeAcross, float from) in mPlaces)
            if (from <= depth && across.Intersects(placeAcross))
                return true;
        return false;
    }

    /// <summary>Whether any can fall on a triangle.</summary>
    public static bool FallsOn(Vector3 a, Vector3 b, Vector3 c)
    {
        var along = new Vector3(mToLight.M13, mToLight.M23, mToLight.M33);
        float depth = mToLight.M43 + Math.Max(Vector3.Dot(a, along), Math.Max(Vector3.Dot(b, along), Vector3.Dot(c, along)));
        (Vector3 x, Vector3 y, Vector3 z) = (Vector3.Transform(a, mAcross), Vector3.Transform(b, mAcross), Vector3.Transform(c, mAcross));
        var across = Bounds.FromMinMax(Vector3.Min(x, Vector3.Min(y, z)), Vector3.Max(x, Vector3.Max(y, z)));
        foreach ((Bounds box, Bounds placeAcross, float from) in mPlaces)
            if (from <= depth && across.Intersects(placeAcross)
                && Meets(box, Vector3.Cross(along, b - a), a, c) && Meets(box, Vector3.Cross(along, c - b), b, a)
                && Meets(box, Vector3.Cross(along, a - c), c, b))
                return true;
        return false;

        // Measured along an axis, between one edge of the triangle and the corner across.
        static bool Meets(in Bounds box, Vector3 axis, Vector3 edge, Vector3 corner)
        {
            float center = Vector3.Dot(box.Center, axis), reach = Vector3.Dot(box.Extents, Vector3.Abs(axis));
            float one = Vector3.Dot(edge, axis), other = Vector3.Dot(corner, axis);
            return center - reach <= Math.Max(one, other) && center + reach >= Math.Min(one, other);
        }
    }

    /// <summary>A shader will look into it.</summary>
    public static void PrepareForReading() => mFresh.EndBeforeReading();

    public void Free() => mDepth.Free();

    /// <summary>Both parts together: clearing one alone costs more than drawing the other's few bodies again.</summary>
    private void Draw(in ShadowWindow near, in ShadowWindow far, in Matrix4x4 toLight, Camera camera)
    {
        ShadowWindow inside = Inside(near, mSize);
        long stamp = 17;
        foreach (ShadowCaster caster in mCasters)
            if (near.Overlaps(caster.Place) || IsIn(caster, far, inside))
                stamp = stamp * 31 + caster.Stamp;
        if (mDrawn == (near, far, toLight, stamp))
            return;
        mDrawn = (near, far, toLight, stamp);

        // Otherwise the driver could take it for something that is still being drawn whenever it is read.
        GpuFences.Finish();
        Gpu.BindFramebuffer(mDepth.Framebuffer);
        Gpu.SetScissor(null);
        Gpu.Clear(depth: true, color: false, default);
        DrawPart(0, near, ShadowWindow.Nothing, toLight, camera);
        DrawPart(1, far, inside, toLight, camera);
        mFresh.Begin();
    }

    private void DrawPart(int part, in ShadowWindow window, in ShadowWindow except, in Matrix4x4 toLight, Camera camera)
    {
        mList.Begin(default, Vector3.UnitZ, orthographic: true, Shader.Find("Engine/Shadow"),
            pixels: mSize / Math.Min(window.Size.X, window.Size.Y));
        foreach (ShadowCaster caster in mCasters)
        {
            if (!IsIn(caster, window, except))
                continue;
            try
            {
                caster.Renderer.Collect(camera, mList);
            }
            catch (Exception e)
            {
                Guard.Blame(caster.Renderer, e);
            }
        }
        if (mList.Count == 0)
            return;
        mList.Sort();

        int room = mSize - 2 * RIM;
        Gpu.SetViewport(part * mSize + RIM, RIM, room, room);
        CameraBlock block = CameraBlock.Flat(room, room);
        float scale = (float)mSize / room;
        block.ViewProjection = ToPart(window, toLight) * Matrix4x4.CreateScale(scale, scale, 1);
        CameraRenderer.Use(block);
        mList.Upload();
        mList.Draw(0, SortKey.FIRST_TRANSPARENT);
    }

    private static void KeepPlaces(in ShadowWindow near, in ShadowWindow far, in Matrix4x4 toLight, int size)
    {
        mToLight = toLight;
        var along = new Vector3(toLight.M13, toLight.M23, toLight.M33);
        mAcross = new Matrix4x4(
            0, -along.Z, along.Y, 0,
            along.Z, 0, -along.X, 0,
            -along.Y, along.X, 0, 0,
            0, 0, 0, 1);
        ShadowWindow all = near.Around(far), inside = Inside(near, size);
        foreach (ShadowCaster caster in mCasters)
        {
            if (!all.Overlaps(caster.Place))
                continue;
            // Their edges are soft, and surfaces look a little beside themselves.
            Vector2 part = inside.Contains(caster.Place) ? near.Size : Vector2.Max(near.Size, far.Size);
            var soft = new Vector3((part.X + part.Y) * (4f / size));
            Bounds box = caster.Renderer.BoundsInFrame;
            Bounds across = box.Transform(mAcross);
            mPlaces.Add((new(box.Center, box.Extents + soft), new(across.Center, across.Extents + soft), caster.Depth));
        }
    }

    private static bool IsIn(in ShadowCaster caster, in ShadowWindow window, in ShadowWindow except) =>
        window.Overlaps(caster.Place) && !except.Contains(caster.Place);

    private static int LayersOf(Light light, Camera camera) => light.ShadowMask & light.CullingMask & camera.CullingMask;

    /// <summary>Along the light; its depth begins anew now and then, so that a moving camera keeps its map.</summary>
    private static Matrix4x4 LookAlong(Light light, in CameraBlock camera)
    {
        var turn = Matrix4x4.CreateFromQuaternion(Quaternion.Conjugate(light.Transform.Rotation));
        float depth = Vector4.Transform(camera.Position, turn).Z;
        return turn * Matrix4x4.CreateTranslation(0, 0, -MathF.Round(depth / DEPTH_STEP) * DEPTH_STEP);
    }

    /// <summary>Around those casters whose shadows fall into what is seen.</summary>
    private static ShadowWindow WindowFor(in ShadowWindow seen, in ShadowWindow except, Vector2 smallest, int size)
    {
        ShadowWindow window = ShadowWindow.Nothing;
        foreach (ShadowCaster caster in mCasters)
            if (IsIn(caster, seen, except))
                window = window.Around(caster.Place);
        window = window.Within(seen);
        return window.IsEmpty ? window : window.Grown(window.Size * (RIM * 2f / size)).Steady(size, smallest);
    }

    /// <summary>The window without its rim.</summary>
    private static ShadowWindow Inside(in ShadowWindow window, int size) =>
        window.IsEmpty ? window : window.Grown(window.Size * (-(RIM + 1f) / size));

    /// <summary>From the world to a part's corners at -1 and 1.</summary>
    private static Matrix4x4 ToPart(in ShadowWindow window, in Matrix4x4 toLight)
    {
        Vector2 center = (window.Min + window.Max) / 2;
        return toLight * Matrix4x4.CreateTranslation(-center.X, -center.Y, 0)
            * Matrix4x4.CreateScale(2 / window.Size.X, 2 / window.Size.Y, 1 / DEPTH);
    }

    private static GpuDepth MakeEmpty(int width, int height)
    {
        var depth = new GpuDepth(width, height, isCompared: true);
        Gpu.BindFramebuffer(depth.Framebuffer);
        Gpu.SetScissor(null);
        Gpu.Clear(depth: true, color: false, default);
        return depth;
    }
}

namespace Engine;

/// <summary>
/// An image of the depth of all objects around a camera, seen from the sun. It has a fine part for objects near the
/// camera and a coarse part for the others. It is drawn again only after something in it has moved, so the shadows of a
/// still scene take almost no time.
/// </summary>
internal sealed class ShadowMap
{
    /// <summary>How far from the camera each part of the map reaches, in metres.</summary>
    private const float NEAR_DISTANCE = 16, FAR_DISTANCE = 60;
    /// <summary>The distance from the camera beyond which no shadows are visible, in metres.</summary>
    private const float MAX_DISTANCE = 2 * FAR_DISTANCE;
    /// <summary>
    /// The smallest width of the area that a part covers, in metres. In a smaller area the pixels would be finer than
    /// those of the screen, and the edges of shadows would be hard.
    /// </summary>
    private const float MIN_WIDTH = 9;
    /// <summary>
    /// How far the map reaches along the light in both directions, and the steps in which this range follows the
    /// camera, in metres.
    /// </summary>
    private const float DEPTH = 150, DEPTH_STEP = 50;
    /// <summary>
    /// The width of the empty border inside each part of the map, in pixels. Shaders read the border for places outside
    /// the part, where they must find no shadow.
    /// </summary>
    private const int RIM = 2;

    private static readonly DrawList mList = new();
    private static readonly List<ShadowCaster> mCasters = [];
    /// <summary>
    /// The objects that cast shadows for the current camera: the box in world space, the same box transformed by <see
    /// cref="mAcrossLight"/>, and the depth at which the shadow begins.
    /// </summary>
    private static readonly List<(Bounds Box, Bounds Across, float StartDepth)> mCasterBoxes = [];
    private static Matrix4x4 mToLight;
    /// <summary>
    /// The matrix from world space to coordinates on three axes. Each axis is at a right angle to the light and to one
    /// axis of the world. The shadow of one box can reach another box only if the boxes overlap on all three axes
    /// (separating axis theorem).
    /// </summary>
    private static Matrix4x4 mAcrossLight;
    private static Vector3 mEye;
    /// <summary>An empty map for cameras that see no shadows.</summary>
    private static GpuDepth? mEmpty;
    private static ReadTracker mReadTracker;

    private readonly GpuDepth mDepth;
    private readonly int mSize;
    /// <summary>What the map shows. It must be drawn again if any of these values has changed.</summary>
    private (ShadowArea Near, ShadowArea Far, Matrix4x4 ToLight, long CasterVersion) mDrawnState;

    private ShadowMap(int size) => (mSize, mDepth) = (size, CreateEmpty(size * 2, size));

    public bool IsLost => mDepth.IsLost;

    /// <summary>Returns the light whose shadows a camera shows; null if there is none.</summary>
    public static Light? FindLight(Camera camera)
    {
        if (!camera.DrawsShadows)
            return null;
        foreach (Light light in Light.Active)
        {
            if (light.CastsShadows && GetShadowLayers(light, camera) != 0)
                return light;
        }
        return null;
    }

    /// <summary>Updates a camera's shadow map, and writes the positions of its parts into the values for shaders.</summary>
    /// <param name="light">The light that causes the shadows; null if the camera shows none.</param>
    public static void Prepare(Camera camera, Light? light, ref CameraBlock block)
    {
        mCasterBoxes.Clear();
        if (light is null)
            return;
        int size = Gpu.IsSoftware ? 1024 : 2048;
        Matrix4x4 toLight = GetLightMatrix(light, block);
        Renderers.FindShadowCasters(GetShadowLayers(light, camera), toLight, mCasters);

        // Find the areas that the two parts of the map must cover. Objects that are completely in the fine part aren't
        // drawn in the coarse part. A low sun makes shadows longer and stretches the map's pixels, so the area may be
        // smaller in this direction.
        var minSize = new Vector2(MIN_WIDTH, MIN_WIDTH * Math.Max(Math.Abs(light.Transform.Forward.Y), 0.3f));
        ShadowArea nearView = ShadowArea.From(block, NEAR_DISTANCE, toLight);
        ShadowArea near = GetCasterArea(nearView, excluded: ShadowArea.Empty, minSize, size);
        ShadowArea farView = ShadowArea.From(block, FAR_DISTANCE, toLight);
        ShadowArea far = GetCasterArea(farView, excluded: GetAreaWithoutRim(near, size), minSize, size);
        // If there is nothing near the camera, use the fine part for distant objects.
        if (near.IsEmpty)
            (near, far) = (far, near);
        mEye = new(block.Position.X, block.Position.Y, block.Position.Z);
        SetCasterBoxes(near, far, toLight, size);

        if (near.IsEmpty)
        {
            BindEmptyMap();
            mCasters.Clear();
            return;
        }
        if (camera.ShadowMap is null or { IsLost: true })
            camera.ShadowMap = new ShadowMap(size);
        camera.ShadowMap.Draw(near, far, toLight, camera);
        Gpu.BindTexture(ShaderProgram.SHADOW_UNIT, camera.ShadowMap.mDepth.Texture);
        mCasters.Clear();

        // The corners of the part are at -1 and 1, but shaders read it from 0 to 1.
        block.ShadowMatrix = GetPartMatrix(near, toLight) * Matrix4x4.CreateScale(0.5f) * Matrix4x4.CreateTranslation(new(0.5f));
        if (!far.IsEmpty)
        {
            Vector2 offset = (near.Min - far.Min) / far.Size;
            block.ShadowRest = new(near.Size / far.Size, offset.X, offset.Y);
        }
        block.ShadowStep = new(near.Size.X / size, 1f / size, 0, 0);
    }

    private static void BindEmptyMap()
    {
        if (mEmpty is null or { IsLost: true })
        {
            mEmpty = CreateEmpty(1, 1);
            mReadTracker.MarkDrawn();
        }
        Gpu.BindTexture(ShaderProgram.SHADOW_UNIT, mEmpty.Texture);
    }

    /// <summary>
    /// True if a shadow may fall on something inside a box. Applies to the camera for which <see cref="Prepare"/> was
    /// called last.
    /// </summary>
    public static bool CanShadowFallOn(in Bounds box)
    {
        Vector3 nearest = Vector3.Clamp(mEye, box.Min, box.Max);
        if (mCasterBoxes.Count == 0 || Vector3.DistanceSquared(mEye, nearest) > MAX_DISTANCE * MAX_DISTANCE)
            return false;
        // A shadow begins at the depth of its caster, so it can't reach a box that ends before that depth. The box and the
        // caster must also overlap across the light. mAcrossLight gives their positions on three axes for this.
        Bounds across = box.Transform(mAcrossLight);
        float endDepth = box.Transform(mToLight).Max.Z;
        foreach ((Bounds _, Bounds casterAcross, float startDepth) in mCasterBoxes)
            if (startDepth <= endDepth && across.Intersects(casterAcross))
                return true;
        return false;
    }

    /// <summary>
    /// True if a shadow may fall on a triangle. Applies to the camera for which <see cref="Prepare"/> was called last.
    /// </summary>
    public static bool CanShadowFallOn(Vector3 a, Vector3 b, Vector3 c)
    {
        // The direction in which the light shines, and the greatest depth of the triangle in this direction.
        var along = new Vector3(mToLight.M13, mToLight.M23, mToLight.M33);
        float endDepth = mToLight.M43 + Math.Max(Vector3.Dot(a, along), Math.Max(Vector3.Dot(b, along), Vector3.Dot(c, along)));
        Vector3 acrossA = Vector3.Transform(a, mAcrossLight);
        Vector3 acrossB = Vector3.Transform(b, mAcrossLight);
        Vector3 acrossC = Vector3.Transform(c, mAcrossLight);
        var across = Bounds.FromMinMax(
            Vector3.Min(acrossA, Vector3.Min(acrossB, acrossC)), Vector3.Max(acrossA, Vector3.Max(acrossB, acrossC)));
        // Seen in the direction of the light, the shadow falls on the triangle if the outlines of the box and the triangle
        // overlap. They don't if a straight line separates them. It is enough to try lines that are parallel to an edge of
        // either outline (separating axis theorem): casterAcross tries the edges of the box, and OverlapsAtEdge those of the
        // triangle.
        foreach ((Bounds box, Bounds casterAcross, float startDepth) in mCasterBoxes)
        {
            bool canReachBox = startDepth <= endDepth && across.Intersects(casterAcross);
            if (canReachBox
                && OverlapsAtEdge(box, Vector3.Cross(along, b - a), a, c)
                && OverlapsAtEdge(box, Vector3.Cross(along, c - b), b, a)
                && OverlapsAtEdge(box, Vector3.Cross(along, a - c), c, b))
                return true;
        }
        return false;

        // True if the box and the triangle overlap on an axis that is at a right angle to one edge of the triangle.
        // Seen along this edge, the triangle reaches from the edge to the opposite corner.
        static bool OverlapsAtEdge(in Bounds box, Vector3 axis, Vector3 edge, Vector3 corner)
        {
            float boxCenter = Vector3.Dot(box.Center, axis), boxExtent = Vector3.Dot(box.Extents, Vector3.Abs(axis));
            float edgePosition = Vector3.Dot(edge, axis), cornerPosition = Vector3.Dot(corner, axis);
            return boxCenter - boxExtent <= Math.Max(edgePosition, cornerPosition)
                && boxCenter + boxExtent >= Math.Min(edgePosition, cornerPosition);
        }
    }

    /// <summary>Call this before a shader reads the shadow map.</summary>
    public static void PrepareForReading() => mReadTracker.PrepareForReading();

    public void Free() => mDepth.Free();

    /// <summary>
    /// Draws both parts of the map again if anything in them has changed. Clearing only one part would take longer than
    /// drawing the few objects of the other part again.
    /// </summary>
    private void Draw(in ShadowArea near, in ShadowArea far, in Matrix4x4 toLight, Camera camera)
    {
        ShadowArea nearWithoutRim = GetAreaWithoutRim(near, mSize);
        // Combine the versions of all objects in the map to one number.
        long casterVersion = 17;
        foreach (ShadowCaster caster in mCasters)
            if (near.Overlaps(caster.Area) || IsInArea(caster, far, nearWithoutRim))
                casterVersion = casterVersion * 31 + caster.Version;
        if (mDrawnState == (near, far, toLight, casterVersion))
            return;
        mDrawnState = (near, far, toLight, casterVersion);

        // Wait for the driver. Otherwise it might assume at each reading that the map is still being drawn.
        GpuFences.Finish();
        Gpu.BindFramebuffer(mDepth.Framebuffer);
        Gpu.SetScissor(null);
        Gpu.Clear(depth: true, color: false, default);
        DrawMapPart(part: 0, near, excluded: ShadowArea.Empty, toLight, camera);
        DrawMapPart(part: 1, far, excluded: nearWithoutRim, toLight, camera);
        mReadTracker.MarkDrawn();
    }

    /// <param name="part">0 for the fine part, which is the left half of the map; 1 for the coarse part.</param>
    /// <param name="excluded">Objects whose shadows lie completely in this area are left out.</param>
    private void DrawMapPart(int part, in ShadowArea area, in ShadowArea excluded, in Matrix4x4 toLight, Camera camera)
    {
        mList.Begin(eye: default, forward: Vector3.UnitZ, orthographic: true, Shader.Find("Engine/Shadow"),
            pixelsPerMetre: mSize / Math.Min(area.Size.X, area.Size.Y));
        foreach (ShadowCaster caster in mCasters)
        {
            if (!IsInArea(caster, area, excluded))
                continue;
            try
            {
                caster.Renderer.AddToDrawList(camera, mList);
            }
            catch (Exception e)
            {
                Guard.HandleFailure(caster.Renderer, e);
            }
        }
        if (mList.Count == 0)
            return;
        mList.Sort();

        int usableSize = mSize - 2 * RIM;
        Gpu.SetViewport(part * mSize + RIM, RIM, usableSize, usableSize);
        CameraBlock block = CameraBlock.CreateFlat(usableSize, usableSize);
        // The area belongs to the whole part, including its rim. So enlarge what is drawn inside the rim.
        float scale = (float)mSize / usableSize;
        block.ViewProjection = GetPartMatrix(area, toLight) * Matrix4x4.CreateScale(scale, scale, 1);
        CameraRenderer.SetCameraBlock(block);
        mList.Upload();
        mList.Draw(toQueue: SortKey.FIRST_TRANSPARENT_QUEUE);
    }

    /// <summary>Fills <see cref="mCasterBoxes"/> with all objects in the map.</summary>
    private static void SetCasterBoxes(in ShadowArea near, in ShadowArea far, in Matrix4x4 toLight, int size)
    {
        mToLight = toLight;
        // This matrix gives positions on three axes, each at a right angle to the light and to one axis of the world. A box
        // can only be in the shadow of another one if they overlap on all three. So each column is the cross product of the
        // light's direction and one axis of the world.
        var along = new Vector3(toLight.M13, toLight.M23, toLight.M33);
        mAcrossLight = new Matrix4x4(
            0, -along.Z, along.Y, 0,
            along.Z, 0, -along.X, 0,
            -along.Y, along.X, 0, 0,
            0, 0, 0, 1);
        ShadowArea all = near.Union(far), nearWithoutRim = GetAreaWithoutRim(near, size);
        foreach (ShadowCaster caster in mCasters)
        {
            if (!all.Overlaps(caster.Area))
                continue;
            // Make the boxes larger by about 8 pixels of the map, because shadows have soft edges and shaders read the map
            // slightly beside the exact position. The pixels are larger for objects that aren't completely in the near part.
            Vector2 partSize = nearWithoutRim.Contains(caster.Area) ? near.Size : Vector2.Max(near.Size, far.Size);
            var margin = new Vector3((partSize.X + partSize.Y) * (4f / size));
            Bounds box = caster.Renderer.CachedBounds;
            Bounds across = box.Transform(mAcrossLight);
            mCasterBoxes.Add((new(box.Center, box.Extents + margin), new(across.Center, across.Extents + margin), caster.Depth));
        }
    }

    private static bool IsInArea(in ShadowCaster caster, in ShadowArea area, in ShadowArea excluded) =>
        area.Overlaps(caster.Area) && !excluded.Contains(caster.Area);

    private static int GetShadowLayers(Light light, Camera camera) => light.ShadowMask & light.CullingMask & camera.CullingMask;

    /// <summary>
    /// Returns the matrix from world space to the light's space. Its depth follows the camera only in large steps, so
    /// that a moving camera can keep its map.
    /// </summary>
    private static Matrix4x4 GetLightMatrix(Light light, in CameraBlock camera)
    {
        var turn = Matrix4x4.CreateFromQuaternion(Quaternion.Conjugate(light.Transform.Rotation));
        float depth = Vector4.Transform(camera.Position, turn).Z;
        return turn * Matrix4x4.CreateTranslation(0, 0, -MathF.Round(depth / DEPTH_STEP) * DEPTH_STEP);
    }

    /// <summary>
    /// Returns the part of a visible area in which objects cast shadows, without objects that lie inside the excluded
    /// area.
    /// </summary>
    private static ShadowArea GetCasterArea(in ShadowArea visibleArea, in ShadowArea excluded, Vector2 minSize, int size)
    {
        ShadowArea area = ShadowArea.Empty;
        foreach (ShadowCaster caster in mCasters)
            if (IsInArea(caster, visibleArea, excluded))
                area = area.Union(caster.Area);
        area = area.Intersect(visibleArea);
        if (area.IsEmpty)
            return area;
        Vector2 rimSize = area.Size * (RIM * 2f / size);
        return area.Enlarge(rimSize).RoundSizeAndPosition(size, minSize);
    }

    /// <summary>
    /// Returns the area in which shaders read the fine part: without its empty rim, and without the pixels next to the
    /// rim.
    /// </summary>
    private static ShadowArea GetAreaWithoutRim(in ShadowArea area, int size)
    {
        const int UNUSED_PIXELS = RIM + 1;
        return area.IsEmpty ? area : area.Enlarge(area.Size * (-(float)UNUSED_PIXELS / size));
    }

    /// <summary>Returns the matrix from world space to a part of the map, whose corners are at -1 and 1.</summary>
    private static Matrix4x4 GetPartMatrix(in ShadowArea area, in Matrix4x4 toLight)
    {
        Vector2 center = (area.Min + area.Max) / 2;
        return toLight * Matrix4x4.CreateTranslation(-center.X, -center.Y, 0)
            * Matrix4x4.CreateScale(2 / area.Size.X, 2 / area.Size.Y, 1 / DEPTH);
    }

    private static GpuDepth CreateEmpty(int width, int height)
    {
        var depth = new GpuDepth(width, height, isCompared: true);
        Gpu.BindFramebuffer(depth.Framebuffer);
        Gpu.SetScissor(null);
        Gpu.Clear(depth: true, color: false, default);
        return depth;
    }
}

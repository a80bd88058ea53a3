namespace Engine;

/// <summary>
/// Everything that one camera draws in a frame. Renderers in view add their parts (<see cref="Renderer.AddToDrawList"/>). The
/// list sorts the parts and draws equal ones together in one call.
/// </summary>
public sealed class DrawList
{
    /// <summary>The number of vectors that shaders read for each object and for each bone.</summary>
    private const int OBJECT_SIZE = 4, BONE_SIZE = 3;

    /// <summary>
    /// How far a simplified skinned mesh may deviate from the original, in pixels: in the camera's image, and in the
    /// shadow map. The shadow may deviate more, because it has soft edges.
    /// </summary>
    private const float MAX_DEVIATION = 1, MAX_SHADOW_DEVIATION = 4;

    private static readonly Vector4 mNoLightMap = new(1, 1, 0, 0);
    private static TexelBuffer? mObjectBuffer, mBoneBuffer;

    /// <summary>
    /// If an object is larger than this, in metres, software rendering checks for each triangle whether a shadow may
    /// fall on it.
    /// </summary>
    private const float MIN_LARGE_SIZE = 3;

    private readonly DrawShapes mShapes = new();
    private readonly TriangleGroups mTriangleGroups = new();
    private DrawPart[] mParts = new DrawPart[64];
    private ulong[] mKeys = new ulong[64];
    private int[] mOrder = new int[64];
    private Vector4[] mObjects = new Vector4[64 * OBJECT_SIZE];
    private Vector4[] mBones = new Vector4[64 * BONE_SIZE];
    private int mBoneCount;
    /// <summary>The number of parts in the previous frame.</summary>
    private int mPreviousCount;
    private Vector3 mEye, mForward;
    private bool mIsOrthographic;
    private Frustum? mView;
    private float mPixelsPerMetre;
    private Shader? mReplacement;
    private string mReplacementTag = "";
    private (int X, int Y, int Width, int Height)? mScissor;

    internal DrawList() { }

    internal int Count { get; private set; }

    /// <summary>Clears the list, and sets the position and direction of the camera.</summary>
    /// <param name="replacement">
    /// The shader that replaces the objects' own shaders; null to keep them. If a tag is given, only objects whose own
    /// shader has the same value for this tag as the replacement are drawn.
    /// </param>
    /// <param name="view">The space that the camera sees; null to draw everything.</param>
    /// <param name="pixelsPerMetre">
    /// How many pixels one metre covers at a distance of one metre. This decides how many triangles skinned meshes
    /// need; 0 for all triangles.
    /// </param>
    internal void Begin(Vector3 eye, Vector3 forward, bool orthographic, Shader? replacement = null, string tag = "",
        in Frustum? view = null, float pixelsPerMetre = 0)
    {
        // Clear the parts that the last frame didn't overwrite. They would keep their assets in memory.
        if (Count < mPreviousCount)
            mParts.AsSpan(Count, mPreviousCount - Count).Clear();
        mPreviousCount = Count;
        Count = 0;
        mBoneCount = 0;
        mShapes.Clear();
        mTriangleGroups.Clear();
        mScissor = null;

        mEye = eye;
        mForward = forward;
        mIsOrthographic = orthographic;
        mReplacement = replacement;
        mReplacementTag = tag;
        mView = view;
        mPixelsPerMetre = pixelsPerMetre;
    }

    /// <summary>Limits drawing to a part of the target, in pixels; null for the whole target.</summary>
    internal void SetScissor(Rect? part) => mScissor = ToPixels(part);

    /// <summary>Adds a submesh of a renderer.</summary>
    /// <param name="firstBone">
    /// The index that <see cref="AddBone"/> returned for the first bone; -1 if the mesh has no bones.
    /// </param>
    public void Add(Renderer renderer, Mesh mesh, int submesh, Material? material, in Matrix4x4 transform,
        Vector3 center, int firstBone = -1)
    {
        if (!TryFindShader(material, out Shader? shader))
            return;
        bool isShadowed = mView is not null && renderer.ReceiveShadows && ShadowMap.CanShadowFallOn(renderer.CachedBounds);
        var part = new DrawPart
        {
            Renderer = renderer,
            Mesh = mesh,
            // First is the number of a submesh while Count is 0. Otherwise it is an index in the mesh's list of triangles.
            First = submesh,
            Material = material!,
            Shader = shader!,
            Transform = transform,
            Layer = renderer.SceneObject.Layer,
            LightMapIndex = renderer.LightMapIndex,
            LightMapOffset = renderer.LightMapOffset,
            FirstBone = firstBone,
            Lighting = isShadowed ? Lighting.Shadowed : Lighting.Full,
        };
        if (firstBone >= 0 && mPixelsPerMetre > 0 && mesh.Levels is { } levels)
        {
            (int first, int count) = levels.GetIndexRange(submesh, GetMaxSimplificationDeviation(renderer, firstBone));
            bool canBeSimplified = count > 0;
            if (canBeSimplified)
            {
                part.First = first;
                part.Count = count;
                part.HasSmallTriangles = true;
            }
        }

        // Skinned and transparent meshes are always drawn as a whole, and so is everything if there is no view. Other
        // large meshes are split: cells out of view aren't drawn, and only triangles in a shadow need the slower shader.
        if (mView is not { } view || firstBone >= 0 || material!.Queue >= SortKey.FIRST_TRANSPARENT_QUEUE)
            Add(part, center, renderer.Order);
        else if (mesh.Cells is { } cells)
            AddCells(part, cells, view);
        else if (isShadowed && Gpu.IsSoftware && IsLarge(renderer) && mesh is { SubmeshCount: 1, IsFlatShaded: true })
            AddTriangles(part, center);
        else
            Add(part, center, renderer.Order);
    }

    /// <summary>
    /// Returns how far a simplified mesh may deviate from the original before players notice it, in the mesh's space.
    /// </summary>
    private float GetMaxSimplificationDeviation(Renderer renderer, int firstBone)
    {
        Bounds box = renderer.CachedBounds;
        float distance = mIsOrthographic ? 1 : Vector3.Distance(mEye, Vector3.Clamp(mEye, box.Min, box.Max));
        // The length of a column of the bone's matrix is the scale from the mesh's space to the world.
        Vector4 column = mBones[firstBone * BONE_SIZE];
        float scale = new Vector3(column.X, column.Y, column.Z).Length();
        // Only shadow maps are drawn without a view.
        float maxPixels = mView is null ? MAX_SHADOW_DEVIATION : MAX_DEVIATION;
        return maxPixels * distance / (mPixelsPerMetre * Math.Max(scale, 1e-6f));
    }

    /// <summary>
    /// Adds only those cells of a large mesh that are in view. Cells at a similar distance with the same lighting are
    /// drawn together.
    /// </summary>
    private void AddCells(in DrawPart part, MeshCells cells, in Frustum view)
    {
        // With this tag, the alpha of a vertex colour says how much sun reaches the vertex.
        bool usesSunInAlpha = part.Shader.GetTag("SunInAlpha") is not null;
        foreach (MeshCells.Cell cell in cells.Cells)
        {
            Bounds box = cell.Box.Transform(part.Transform);
            if (!view.Intersects(box))
                continue;
            int distanceStep = GetDistanceStep(part, box.Center);
            int first = cells.FirstIndex + cell.FirstIndex;
            // Where the sun never shines, there are no shadows.
            bool isSunless = usesSunInAlpha && cell.HasOnlyZeroAlpha;
            bool isShadowed = part.IsShadowed && !isSunless && ShadowMap.CanShadowFallOn(box);
            // Shadows take much time in software rendering, so only those triangles get them that need them.
            if (isShadowed && Gpu.IsSoftware)
            {
                GroupByShadow(part, cells.Indices.AsSpan(cell.FirstIndex, cell.Count), first, distanceStep, box.Center);
                continue;
            }
            Lighting lighting = isShadowed ? Lighting.Shadowed : GetUnshadowedLighting(part, isSunless, box);
            mTriangleGroups.Add(distanceStep, lighting, first, cell.Count, box.Center);
        }
        AddGroups(part);
    }

    /// <summary>Returns the lighting inside a box on which no shadows fall.</summary>
    private static Lighting GetUnshadowedLighting(in DrawPart part, bool isSunless, in Bounds box)
    {
        if (!isSunless || !part.Shader.HasSunlessVariant)
            return Lighting.Full;
        return KeywordAreas.IsAnyActiveIn(box) ? Lighting.Sunless : Lighting.Dark;
    }

    /// <summary>Adds a mesh without cells, with separate groups for triangles with and without shadows.</summary>
    private void AddTriangles(in DrawPart part, Vector3 center)
    {
        GroupByShadow(part, part.Mesh!.GetTriangles(0), first: 0, GetDistanceStep(part, center), center);
        AddGroups(part);
    }

    /// <summary>
    /// Separates triangles on which shadows may fall from the others. Software rendering is slow at reading the shadow
    /// map, so it should only do so where necessary.
    /// </summary>
    /// <param name="first">The position of the indices in the GPU's index buffer.</param>
    private void GroupByShadow(in DrawPart part, ReadOnlySpan<int> indices, int first, int distanceStep, Vector3 center)
    {
        Vector3[] positions = part.Mesh!.Positions;
        for (int i = 0; i + 2 < indices.Length; i += 3)
        {
            bool isShadowed = ShadowMap.CanShadowFallOn(
                Vector3.Transform(positions[indices[i]], part.Transform),
                Vector3.Transform(positions[indices[i + 1]], part.Transform),
                Vector3.Transform(positions[indices[i + 2]], part.Transform));
            Lighting lighting = isShadowed ? Lighting.Shadowed : Lighting.Full;
            mTriangleGroups.Add(distanceStep, lighting, first + i, count: 3, center);
        }
    }

    /// <summary>Adds a part for each group of the mesh's triangles.</summary>
    private void AddGroups(DrawPart part)
    {
        int group = 0;
        while (mTriangleGroups.TryTakeGroup(ref group, ref part, out Vector3 center))
            Add(part, center, order: 0);
    }

    private static bool IsLarge(Renderer renderer) => renderer.CachedBounds.Size.LengthSquared() > MIN_LARGE_SIZE * MIN_LARGE_SIZE;

    /// <summary>Adds a submesh that doesn't belong to a renderer.</summary>
    internal void Add(Mesh mesh, int submesh, Material? material, in Matrix4x4 transform, Texture? texture = null)
    {
        if (!TryFindShader(material, out Shader? shader))
            return;
        DrawPart part = CreatePart(material!, shader!, transform);
        part.Mesh = mesh;
        part.First = submesh;
        part.Texture = texture;
        Add(part, center: default, order: 0);
    }

    /// <summary>
    /// Returns memory for vertices and indices that are built again for each frame. Fill all of it and add the shape
    /// before you request another one.
    /// </summary>
    public DrawShape AllocateShape(int vertices, int indices) => mShapes.Allocate(vertices, indices);

    /// <summary>Adds a shape. Consecutive shapes with the same material are drawn in one call.</summary>
    /// <param name="center">A point in world space. Transparent parts are sorted by its distance from the camera.</param>
    /// <param name="order">
    /// The order of transparent parts in the same queue, which counts before the distance. Higher values are drawn
    /// later.
    /// </param>
    public void Add(in DrawShape shape, Vector3 center, Material? material, int order = 0)
    {
        if (shape.Indices.Length == 0 || !TryFindShader(material, out Shader? shader))
            return;
        DrawPart part = CreatePart(material!, shader!, Matrix4x4.Identity);
        part.Buffer = mShapes.Buffer;
        part.First = mShapes.AddShape(shape);
        part.Count = shape.Indices.Length;
        Add(part, center, order);
    }

    /// <summary>Adds a range of a buffer's indices, for example a canvas that stands in the world.</summary>
    /// <param name="transform">The matrix from the vertices' space to world space.</param>
    /// <param name="center">A point in world space. Transparent parts are sorted by its distance from the camera.</param>
    /// <param name="order">
    /// The order of transparent parts in the same queue, which counts before the distance. Higher values are drawn
    /// later.
    /// </param>
    /// <param name="texture">Replaces the material's "_MainTex"; null keeps it.</param>
    /// <param name="scissor">Limits drawing to a rectangle, in pixels of the target; null for no limit.</param>
    public void Add(DrawBuffer buffer, int first, int count, in Matrix4x4 transform, Vector3 center, Material? material,
        int order = 0, Texture? texture = null, Rect? scissor = null)
    {
        if (count == 0 || !TryFindShader(material, out Shader? shader))
            return;
        DrawPart part = CreatePart(material!, shader!, transform);
        part.Buffer = buffer;
        part.First = first;
        part.Count = count;
        part.Texture = texture;
        part.Scissor = ToPixels(scissor);
        Add(part, center, order);
    }

    /// <summary>Adds a bone's matrix from mesh space to world space, and returns its index.</summary>
    public int AddBone(in Matrix4x4 matrix)
    {
        int offset = mBoneCount * BONE_SIZE;
        if (offset + BONE_SIZE > mBones.Length)
            Array.Resize(ref mBones, mBones.Length * 2);
        WriteMatrix(mBones.AsSpan(offset), matrix);
        mBoneCount++;
        return mBoneCount - 1;
    }

    /// <summary>Sorts the keys. <see cref="mOrder"/> then contains the parts' indices in the order of drawing.</summary>
    internal void Sort() => Array.Sort(mKeys, mOrder, 0, Count);

    /// <summary>
    /// Sends the matrices of all objects and bones to the GPU, in the order in which they will be drawn. Must be called
    /// only once for each content of the list, because it also changes the positions of the shapes.
    /// </summary>
    internal void Upload()
    {
        if (mObjects.Length < Count * OBJECT_SIZE)
            mObjects = new Vector4[mParts.Length * OBJECT_SIZE];
        for (int i = 0; i < Count; i++)
        {
            ref DrawPart part = ref mParts[mOrder[i]];
            Span<Vector4> target = mObjects.AsSpan(i * OBJECT_SIZE);
            WriteMatrix(target, part.Transform);
            // The fourth vector contains the first bone or, without bones, the object's area in the light map.
            target[3] = part.FirstBone >= 0 ? new(part.FirstBone, 0, 0, 0) : part.LightMapOffset;
            // Shapes are sent in the order of drawing, so their indices have new positions.
            if (part.Buffer == mShapes.Buffer)
                part.First = mShapes.AppendInOrder(part.First, part.Count);
        }
        mShapes.Upload();
        if (mObjectBuffer is null or { IsLost: true })
            (mObjectBuffer, mBoneBuffer) = (new(), new());
        mObjectBuffer.Write(mObjects.AsSpan(0, Count * OBJECT_SIZE), ShaderProgram.OBJECTS_UNIT);
        mBoneBuffer!.Write(mBones.AsSpan(0, mBoneCount * BONE_SIZE), ShaderProgram.BONES_UNIT);
    }

    /// <summary>
    /// Draws the parts from one queue up to, but not including, another one. Call <see cref="Upload"/> first.
    /// </summary>
    /// <param name="onlyPass">The index of the only pass to draw; -1 for all passes.</param>
    /// <param name="onTop">True to ignore the materials' settings for depth and culling.</param>
    internal void Draw(int fromQueue = 0, int toQueue = int.MaxValue, int onlyPass = -1, bool onTop = false)
    {
        int i = FindStartOfQueue(fromQueue);
        int end = toQueue == int.MaxValue ? Count : FindStartOfQueue(toQueue);
        while (i < end)
        {
            int next = FindEndOfSameShader(i, end);
            int passCount = mParts[mOrder[i]].Shader.PassCount;
            for (int pass = 0; pass < passCount; pass++)
                if (onlyPass < 0 || pass == onlyPass)
                    DrawPass(pass, i, next, onTop);
            i = next;
        }
    }

    /// <summary>
    /// Draws one triangle with each material, in every lighting that it may have. Call <see cref="Upload"/> first. This
    /// changes the parts, so the list can't be drawn normally afterwards.
    /// </summary>
    internal void DrawOneTrianglePerMaterial()
    {
        // Drivers prepare a shader variant when it is first used, which takes long. So use each variant once in advance.
        for (int i = 0; i < Count; i++)
        {
            ref DrawPart part = ref mParts[mOrder[i]];
            if (i > 0 && part.HasSameVariants(mParts[mOrder[i - 1]]))
                continue;
            bool isWholeSubmesh = part.Mesh is not null && part.Count == 0;
            if (isWholeSubmesh)
                (part.First, part.Count, _) = part.Mesh!.GetIndexRange(part.First);
            // One triangle is enough.
            part.Count = Math.Min(part.Count, 3);

            // Skinned meshes that are far away use another shader variant, because their triangles are small.
            if (part.FirstBone >= 0)
            {
                part.HasSmallTriangles = true;
                DrawWithEachLighting(i);
            }
            part.HasSmallTriangles = false;
            DrawWithEachLighting(i);
        }
    }

    private void DrawWithEachLighting(int index)
    {
        // Each lighting has its own shader variant, and each variant must be used once, so that the driver prepares it.
        ref DrawPart part = ref mParts[mOrder[index]];
        for (int pass = 0; pass < part.Shader.PassCount; pass++)
            for (Lighting lighting = Lighting.Full; lighting <= Lighting.Dark; lighting++)
            {
                part.Lighting = lighting;
                if (part.CanHaveLighting)
                    DrawPass(pass, index, index + 1, onTop: false);
            }
    }

    /// <summary>
    /// Returns the end of the parts that are drawn together pass by pass. All solid parts with the same shader are
    /// drawn in one pass before the next pass begins. A transparent part is drawn in all passes before the next part
    /// begins.
    /// </summary>
    private int FindEndOfSameShader(int first, int end)
    {
        Shader shader = mParts[mOrder[first]].Shader;
        int next = first + 1;
        bool isSolid = mKeys[first] < SortKey.GetFirstKey(SortKey.FIRST_TRANSPARENT_QUEUE);
        // A transparent part must be complete before the next one covers it.
        if (!isSolid && shader.PassCount > 1)
            return next;
        while (next < end && ReferenceEquals(mParts[mOrder[next]].Shader, shader))
            next++;
        return next;
    }

    /// <summary>Draws one pass of consecutive parts, and joins equal parts to one draw call.</summary>
    private void DrawPass(int pass, int first, int end, bool onTop)
    {
        while (first < end)
        {
            ref DrawPart part = ref mParts[mOrder[first]];
            int next = first + 1, count = part.Count;
            while (next < end && part.CanJoin(mParts[mOrder[next]], count))
            {
                count += mParts[mOrder[next]].Count;
                next++;
            }
            try
            {
                DrawJoined(part, first, next - first, count, pass, onTop);
            }
            catch (Exception e) when (part.Renderer is not null)
            {
                Guard.HandleFailure(part.Renderer, e);
            }
            first = next;
        }
    }

    /// <summary>Draws one or more equal parts in one call.</summary>
    /// <param name="part">The first part.</param>
    /// <param name="first">The position of the first part in the order of drawing.</param>
    /// <param name="partCount">The number of parts.</param>
    /// <param name="count">The number of indices of all parts, if they are in a buffer.</param>
    private void DrawJoined(in DrawPart part, int first, int partCount, int count, int pass, bool onTop)
    {
        // Find the triangles or lines.
        int firstIndex = part.First;
        VertexArray? vertices;
        MeshTopology topology;
        if (part.Mesh is null)
        {
            vertices = part.Buffer!.Vertices;
            topology = part.Buffer.Topology;
        }
        else
        {
            vertices = part.Mesh.Upload();
            topology = MeshTopology.Triangles;
            count = part.Count;
            bool isWholeSubmesh = part.Count == 0;
            if (isWholeSubmesh)
                (firstIndex, count, topology) = part.Mesh.GetIndexRange(part.First);
        }
        if (vertices is null || count == 0)
            return;

        // Find the variant of the shader.
        Texture? lightMap = FindLightMap(part);
        Suns suns = CameraRenderer.GetSuns(part.Layer);
        uint features = GetFeatures(part, suns, hasLightMap: lightMap is not null);
        RenderState state = part.Shader.GetPass(pass).GetState(part.Material);
        uint keywords = part.Shader.GetKeywordBits(part.Material, part.Texture);
        uint variant = part.Shader.GetVariantForLighting(keywords, part.Lighting) | features;
        bool canLightVertices = part.FirstBone >= 0 ? part.HasSmallTriangles : part.Mesh is { IsFlatShaded: true };
        if (canLightVertices)
            variant |= part.Shader.GetVertexLightBit(features, state.Cull);

        Gpu.SetScissor(part.Scissor ?? mScissor);
        ShaderProgram? program = part.Shader.GetProgram(pass, variant);
        if (program is null)
        {
            Shader substitute = onTop ? Shader.CopyShader : Shader.ErrorShader;
            program = substitute.GetProgram(pass: 0, features)!;
        }
        program.Use(part.Material, part.Texture, lightMap);
        program.SetObjectValues(first, part.Layer, suns);
        if (onTop)
            state = state with { Cull = CullMode.Off, Test = DepthTest.Always, WritesDepth = false };
        Gpu.SetState(state, part.IsMirrored ^ Graphics.InvertCulling);
        if (part.HasRanges)
        {
            vertices.Draw(mTriangleGroups.GetRanges(part));
            return;
        }
        // Equal meshes are instances of the same triangles. The parts of a buffer follow each other in one long range.
        int instances = part.Mesh is null ? 1 : partCount;
        vertices.Draw(topology == MeshTopology.Lines ? GL.LINES : GL.TRIANGLES, firstIndex, count, instances);
    }

    /// <summary>Returns the shader features that a part needs; see <see cref="ShaderFeatures"/>.</summary>
    private static uint GetFeatures(in DrawPart part, in Suns suns, bool hasLightMap)
    {
        uint features = CameraRenderer.Features;
        if (!part.IsShadowed)
            features &= ~ShaderFeatures.SHADOWS;
        if (part.FirstBone >= 0)
            features |= ShaderFeatures.SKINNED;
        if (hasLightMap)
            features |= ShaderFeatures.LIGHT_MAP;
        if (suns.SecondColor != default)
            features |= ShaderFeatures.SECOND_SUN;
        return features;
    }

    /// <summary>
    /// Finds the shader for a material. Returns false if nothing is drawn: there is no material, its level of detail is
    /// too high, or the replacement shader doesn't apply to it.
    /// </summary>
    private bool TryFindShader(Material? material, out Shader? shader)
    {
        shader = null;
        if (material == null)
            return false;
        Shader? own = material.Shader;
        if (mReplacement is not null)
        {
            // If there is a tag, only draw objects whose own shader has the same value for it.
            shader = mReplacement;
            if (mReplacementTag == "")
                return true;
            string? tagValue = own == null ? null : own.GetTag(mReplacementTag);
            return tagValue is not null && tagValue == mReplacement.GetTag(mReplacementTag);
        }
        shader = own == null ? Shader.ErrorShader : own.FindForDetail(Graphics.DetailLevel);
        return shader is not null;
    }

    private static (int X, int Y, int Width, int Height)? ToPixels(Rect? rect) =>
        rect is { } r ? ((int)r.X, (int)r.Y, (int)r.Width, (int)r.Height) : null;

    private static DrawPart CreatePart(Material material, Shader shader, in Matrix4x4 transform) => new()
    {
        Material = material,
        Shader = shader,
        Transform = transform,
        FirstBone = -1,
        LightMapIndex = -1,
        LightMapOffset = mNoLightMap,
    };

    private void Add(in DrawPart part, Vector3 center, int order)
    {
        if (Count == mParts.Length)
        {
            Array.Resize(ref mParts, Count * 2);
            Array.Resize(ref mKeys, Count * 2);
            Array.Resize(ref mOrder, Count * 2);
        }
        int queue = part.Material.Queue;
        if (queue < SortKey.FIRST_TRANSPARENT_QUEUE)
        {
            int meshId = part.Mesh is null ? 0 : part.Mesh.InstanceId;
            // Skinned meshes can only be drawn in one call if they use the same triangles, so the key also contains the
            // first index.
            if (part.FirstBone >= 0)
                meshId += part.First;
            mKeys[Count] = SortKey.CreateSolid(queue, GetDistanceStep(part, center), part.Shader.SortId,
                part.Material.InstanceId, part.Lighting, meshId);
        }
        else
        {
            mKeys[Count] = SortKey.CreateTransparent(queue, order, GetDistance(center), Count);
        }
        mOrder[Count] = Count;
        mParts[Count] = part;
        mParts[Count].IsMirrored = IsMirrored(part.Transform);
        Count++;
    }

    /// <summary>
    /// Returns the distance of a solid part as the number of a step. Each step is twice as long as the one before. Near
    /// parts are drawn first, so that fewer hidden pixels are computed. Shaders with several passes always get 0,
    /// because their parts must stay together.
    /// </summary>
    private int GetDistanceStep(in DrawPart part, Vector3 center)
    {
        if (mView is null || part.Shader.PassCount > 1)
            return 0;
        int step = (int)MathF.Log2(Math.Max(GetDistance(center), 1));
        return Math.Min(step, SortKey.DISTANCE_STEPS - 1);
    }

    private float GetDistance(Vector3 center) =>
        mIsOrthographic ? Vector3.Dot(center - mEye, mForward) : Vector3.Distance(center, mEye);

    /// <summary>Returns the position of the first part whose queue isn't lower than the given one.</summary>
    private int FindStartOfQueue(int queue)
    {
        if (queue == 0)
            return 0;
        int index = Array.BinarySearch(mKeys, 0, Count, SortKey.GetFirstKey(queue));
        bool isFound = index >= 0;
        if (!isFound)
            return ~index;
        // Several parts can have the same key, and the search may return any of them.
        while (index > 0 && mKeys[index - 1] == mKeys[index])
            index--;
        return index;
    }

    private static Texture? FindLightMap(in DrawPart part)
    {
        if ((uint)part.LightMapIndex >= (uint)Graphics.LightMaps.Length)
            return null;
        return Graphics.LightMaps[part.LightMapIndex].OrNull();
    }

    private static bool IsMirrored(in Matrix4x4 m)
    {
        var x = new Vector3(m.M11, m.M12, m.M13);
        var y = new Vector3(m.M21, m.M22, m.M23);
        var z = new Vector3(m.M31, m.M32, m.M33);
        return Vector3.Dot(Vector3.Cross(x, y), z) < 0;
    }

    /// <summary>Writes three columns of a matrix. The fourth is always (0, 0, 0, 1).</summary>
    private static void WriteMatrix(Span<Vector4> target, in Matrix4x4 m)
    {
        target[0] = new(m.M11, m.M21, m.M31, m.M41);
        target[1] = new(m.M12, m.M22, m.M32, m.M42);
        target[2] = new(m.M13, m.M23, m.M33, m.M43);
    }
}

namespace Engine;

/// <summary>
/// What one camera is about to draw. A renderer puts its parts in when it is in view (<see cref="Renderer.Collect"/>);
/// the list sorts them and draws alike ones in one call.
/// </summary>
public sealed class DrawList
{
    /// <summary>Vectors that shaders read for each object and for each bone.</summary>
    private const int OBJECT_SIZE = 4, BONE_SIZE = 3;

    /// <summary>So many pixels may a body's surface be beside its place, and its shadow, whose edge is soft.</summary>
    private const float UNSEEN = 1, UNSEEN_SHADOW = 4;

    private static readonly Vector4 mNoLightMap = new(1, 1, 0, 0);
    private static TexelBuffer? mObjectBuffer, mBoneBuffer;

    /// <summary>From this size on, in metres, it is worth finding on which triangles shadows may fall.</summary>
    private const float LARGE = 3;

    private readonly DrawShapes mShapes = new();
    private readonly MeshRuns mRuns = new();
    private DrawPart[] mParts = new DrawPart[64];
    private ulong[] mKeys = new ulong[64];
    private int[] mOrder = new int[64];
    private Vector4[] mObjects = new Vector4[64 * OBJECT_SIZE];
    private Vector4[] mBones = new Vector4[64 * BONE_SIZE];
    private int mBoneCount;
    private int mLastCount;
    private Vector3 mEye, mForward;
    private bool mIsOrthographic;
    private Frustum? mView;
    private float mPixels;
    private Shader? mReplacement;
    private string mReplacementTag = "";
    private (int X, int Y, int Width, int Height)? mLimit;

    internal DrawList() { }

    internal int Count { get; private set; }

    /// <summary>Empties the list for a camera that looks from a place along a direction.</summary>
    /// <param name="replacement">Takes the place of every shader whose tag has the same value.</param>
    /// <param name="view">What the camera sees; null where everything is drawn.</param>
    /// <param name="pixels">
    /// How many one metre covers, seen from a distance of one metre; without them, bodies have all of their triangles.
    /// </param>
    internal void Begin(Vector3 eye, Vector3 forward, bool orthographic, Shader? replacement = null, string tag = "",
        in Frustum? view = null, float pixels = 0)
    {
        // What was in it last time mustn't keep assets alive.
        if (Count < mLastCount)
            mParts.AsSpan(Count, mLastCount - Count).Clear();
        mLastCount = Count;
        Count = mBoneCount = 0;
        mShapes.Clear();
        mRuns.Clear();
        (mEye, mForward, mIsOrthographic) = (eye, forward, orthographic);
        (mReplacement, mReplacementTag, mView) = (replacement, tag, view);
        mPixels = pixels;
        mLimit = null;
    }

    /// <summary>Nothing is drawn beside a part of the target, in its pixels; null for all of it.</summary>
    internal void LimitTo(Rect? part) => mLimit = PixelsOf(part);

    /// <summary>Adds a submesh of a renderer.</summary>
    /// <param name="firstBone">What <see cref="AddBone"/> gave for the first one; -1 where no bones are.</param>
    public void Add(Renderer renderer, Mesh mesh, int submesh, Material? material, in Matrix4x4 transform,
        Vector3 center, int firstBone = -1)
    {
        if (!FindShader(material, out Shader? shader))
            return;
        var part = new DrawPart
        {
            Renderer = renderer,
            Mesh = mesh,
            First = submesh,
            Material = material!,
            Shader = shader!,
            Transform = transform,
            Layer = renderer.SceneObject.Layer,
            LightMap = renderer.LightMapIndex,
            LightMapOffset = renderer.LightMapOffset,
            FirstBone = firstBone,
            Lighting = mView is not null && renderer.ReceiveShadows && ShadowMap.FallsOn(renderer.BoundsInFrame)
                ? Lighting.Shadowed : Lighting.Full,
        };
        if (firstBone >= 0 && mPixels > 0 && mesh.Levels is { } levels)
        {
            (int first, int count) = levels.RunOf(submesh, UnseenError(renderer, firstBone));
            if (count > 0)
                (part.First, part.Count, part.IsFine) = (first, count, true);
        }
        if (mView is not { } view || firstBone >= 0 || material!.Queue >= SortKey.FIRST_TRANSPARENT)
            Add(part, center, renderer.Order);
        else if (mesh.Cells is { } cells)
            AddCells(part, cells, view);
        else if (part.IsShadowed && Gpu.IsSoftware && IsLarge(renderer) && mesh is { SubmeshCount: 1, IsFaceted: true })
            AddTriangles(part, center);
        else
            Add(part, center, renderer.Order);
    }

    /// <summary>By how much a body's surface may stray before somebody sees it, in the space of its mesh.</summary>
    private float UnseenError(Renderer renderer, int firstBone)
    {
        Bounds box = renderer.BoundsInFrame;
        float distance = mIsOrthographic ? 1 : Vector3.Distance(mEye, Vector3.Clamp(mEye, box.Min, box.Max));
        Vector4 column = mBones[firstBone * BONE_SIZE];
        float scale = new Vector3(column.X, column.Y, column.Z).Length();
        return (mView is null ? UNSEEN_SHADOW : UNSEEN) * distance / (mPixels * Math.Max(scale, 1e-6f));
    }

    /// <summary>
    /// Of a large mesh, only the cells in view; those that are as far away and on which the same light falls go together.
    /// </summary>
    private void AddCells(in DrawPart part, MeshCells cells, in Frustum view)
    {
        bool isClearDark = part.Shader.Tag("SunInAlpha") is not null;
        foreach (MeshCells.Cell cell in cells.All)
        {
            Bounds place = cell.Box.Transform(part.Transform);
            if (!view.Sees(place))
                continue;
            int ring = RingOf(part, place.Center), first = cells.First + cell.First;
            // Where the sun never shines it throws no shadows.
            bool isDark = isClearDark && cell.IsClear, isShadowed = part.IsShadowed && !isDark && ShadowMap.FallsOn(place);
            if (isShadowed && Gpu.IsSoftware)
                FindShadowed(part, cells.Indices.AsSpan(cell.First, cell.Count), first, ring, place.Center);
            else
                mRuns.Add(ring, isShadowed ? Lighting.Shadowed : LightingOf(part, isDark, place), first, cell.Count, place.Center);
        }
        AddRuns(part);
    }

    /// <summary>Of what no shadows fall on.</summary>
    private static Lighting LightingOf(in DrawPart part, bool isDark, in Bounds place)
    {
        if (!isDark || !part.Shader.KnowsDark)
            return Lighting.Full;
        return KeywordReach.Meets(place) ? Lighting.Sunless : Lighting.Dark;
    }

    private void AddTriangles(in DrawPart part, Vector3 center)
    {
        FindShadowed(part, part.Mesh!.GetTriangles(0), 0, RingOf(part, center), center);
        AddRuns(part);
    }

    /// <summary>A processor that draws looks for shadows only on those triangles on which some may fall: each look is dear.</summary>
    private void FindShadowed(in DrawPart part, ReadOnlySpan<int> indices, int first, int ring, Vector3 center)
    {
        Vector3[] places = part.Mesh!.Positions;
        for (int i = 0; i + 2 < indices.Length; i += 3)
        {
            bool isShadowed = ShadowMap.FallsOn(
                Vector3.Transform(places[indices[i]], part.Transform),
                Vector3.Transform(places[indices[i + 1]], part.Transform),
                Vector3.Transform(places[indices[i + 2]], part.Transform));
            mRuns.Add(ring, isShadowed ? Lighting.Shadowed : Lighting.Full, first + i, 3, center);
        }
    }

    private void AddRuns(DrawPart part)
    {
        for (int group = 0; mRuns.Take(ref group, ref part, out Vector3 center);)
            Add(part, center, 0);
    }

    private static bool IsLarge(Renderer renderer) => renderer.BoundsInFrame.Size.LengthSquared() > LARGE * LARGE;

    /// <summary>Adds a submesh that no renderer stands for.</summary>
    internal void Add(Mesh mesh, int submesh, Material? material, in Matrix4x4 transform, Texture? texture = null)
    {
        if (!FindShader(material, out Shader? shader))
            return;
        Add(NewPart(material!, shader!, transform) with { Mesh = mesh, First = submesh, Texture = texture }, default, 0);
    }

    /// <summary>
    /// Room for a shape that is made anew for each picture. Fill all of it and add it, before you ask for another one.
    /// </summary>
    public DrawShape MakeShape(int vertices, int indices) => mShapes.Make(vertices, indices);

    /// <summary>Adds a shape. Neighbours of one material are drawn in one call.</summary>
    /// <param name="center">A point in the world by whose distance transparent parts are sorted.</param>
    /// <param name="order">Goes before the distance among transparent parts of a queue; higher is later.</param>
    public void Add(in DrawShape shape, Vector3 center, Material? material, int order = 0)
    {
        if (shape.Indices.Length == 0 || !FindShader(material, out Shader? shader))
            return;
        DrawPart part = NewPart(material!, shader!, Matrix4x4.Identity);
        part.Buffer = mShapes.Buffer;
        part.First = mShapes.Keep(shape);
        part.Count = shape.Indices.Length;
        Add(part, center, order);
    }

    /// <summary>Adds a run of a buffer's indices, such as a canvas that stands in the world.</summary>
    /// <param name="transform">From the vertices' space to the world.</param>
    /// <param name="center">A point in the world by whose distance transparent parts are sorted.</param>
    /// <param name="order">Goes before the distance among transparent parts of a queue; higher is later.</param>
    /// <param name="texture">Takes the place of the material's "_MainTex"; null keeps it.</param>
    /// <param name="scissor">In pixels of the target; null for all of it.</param>
    public void Add(DrawBuffer buffer, int first, int count, in Matrix4x4 transform, Vector3 center, Material? material,
        int order = 0, Texture? texture = null, Rect? scissor = null)
    {
        if (count == 0 || !FindShader(material, out Shader? shader))
            return;
        DrawPart part = NewPart(material!, shader!, transform);
        part.Buffer = buffer;
        part.First = first;
        part.Count = count;
        part.Texture = texture;
        part.Scissor = PixelsOf(scissor);
        Add(part, center, order);
    }

    /// <summary>Adds a bone's way from the mesh to the world; gives its number.</summary>
    public int AddBone(in Matrix4x4 matrix)
    {
        int at = mBoneCount * BONE_SIZE;
        if (at + BONE_SIZE > mBones.Length)
            Array.Resize(ref mBones, mBones.Length * 2);
        WriteMatrix(mBones.AsSpan(at), matrix);
        return mBoneCount++;
    }

    internal void Sort() => Array.Sort(mKeys, mOrder, 0, Count);

    /// <summary>Sends the objects' places to the GPU, in the order in which they will be drawn.</summary>
    internal void Upload()
    {
        if (mObjects.Length < Count * OBJECT_SIZE)
            mObjects = new Vector4[mParts.Length * OBJECT_SIZE];
        for (int i = 0; i < Count; i++)
        {
            ref DrawPart part = ref mParts[mOrder[i]];
            Span<Vector4> target = mObjects.AsSpan(i * OBJECT_SIZE);
            WriteMatrix(target, part.Transform);
            target[3] = part.FirstBone >= 0 ? new(part.FirstBone, 0, 0, 0) : part.LightMapOffset;
            if (part.Buffer == mShapes.Buffer)
                part.First = mShapes.Place(part.First, part.Count);
        }
        mShapes.Upload();
        if (mObjectBuffer is null or { IsLost: true })
            (mObjectBuffer, mBoneBuffer) = (new(), new());
        mObjectBuffer.Write(mObjects.AsSpan(0, Count * OBJECT_SIZE), ShaderProgram.OBJECTS_UNIT);
        mBoneBuffer!.Write(mBones.AsSpan(0, mBoneCount * BONE_SIZE), ShaderProgram.BONES_UNIT);
    }

    /// <summary>Draws the parts from one queue up to another, after <see cref="Upload"/>.</summary>
    /// <param name="onlyPass">One pass of every shader; -1 for all.</param>
    internal void Draw(int fromQueue = 0, int toQueue = int.MaxValue, int onlyPass = -1, bool overAll = false)
    {
        int i = IndexOf(fromQueue), end = toQueue == int.MaxValue ? Count : IndexOf(toQueue);
        while (i < end)
        {
            int next = EndOfShader(i, end), passes = mParts[mOrder[i]].Shader.PassCount;
            for (int pass = 0; pass < passes; pass++)
                if (onlyPass < 0 || pass == onlyPass)
                    DrawPass(pass, i, next, overAll);
            i = next;
        }
    }

    /// <summary>
    /// Draws one triangle of each material, after <see cref="Upload"/>: as it is lit, and where shadows may fall on it.
    /// </summary>
    internal void Rehearse()
    {
        for (int i = 0; i < Count; i++)
        {
            ref DrawPart part = ref mParts[mOrder[i]];
            if (i > 0 && part.IsRehearsedWith(mParts[mOrder[i - 1]]))
                continue;
            if (part is { Mesh: { } mesh, Count: 0 })
                (part.First, part.Count, _) = mesh.RangeOf(part.First);
            part.Count = Math.Min(part.Count, 3);
            // Whoever comes near is drawn with larger triangles.
            for (int nearness = part.FirstBone >= 0 ? 0 : 1; nearness < 2; nearness++)
            {
                part.IsFine = nearness == 0;
                for (int pass = 0; pass < part.Shader.PassCount; pass++)
                {
                    for (part.Lighting = Lighting.Full; part.Lighting <= Lighting.Dark; part.Lighting++)
                        if (part.CanHaveLighting)
                            DrawPass(pass, i, i + 1, overAll: false);
                }
            }
        }
    }

    /// <summary>
    /// Where the parts end that are drawn pass by pass. Solid ones of a shader go together, so that each pass finds
    /// what the one before left of them all; something transparent is finished before the next object begins.
    /// </summary>
    private int EndOfShader(int first, int end)
    {
        Shader shader = mParts[mOrder[first]].Shader;
        int next = first + 1;
        if (shader.PassCount == 1 || mKeys[first] < SortKey.First(SortKey.FIRST_TRANSPARENT))
            while (next < end && ReferenceEquals(mParts[mOrder[next]].Shader, shader))
                next++;
        return next;
    }

    private void DrawPass(int pass, int i, int end, bool overAll)
    {
        while (i < end)
        {
            ref DrawPart part = ref mParts[mOrder[i]];
            int next = i + 1, count = part.Count;
            for (; next < end && part.IsJoinedBy(mParts[mOrder[next]], count); next++)
                count += mParts[mOrder[next]].Count;
            try
            {
                DrawRun(part, i, next - i, count, pass, overAll);
            }
            catch (Exception e) when (part.Renderer is not null)
            {
                Guard.Blame(part.Renderer, e);
            }
            i = next;
        }
    }

    /// <param name="joined">Parts that are drawn in one call.</param>
    /// <param name="count">Their indices, where they lie in a buffer.</param>
    private void DrawRun(in DrawPart part, int first, int joined, int count, int pass, bool overAll)
    {
        uint topology;
        int firstIndex = part.First;
        VertexArray? vertices;
        if (part.Mesh is not null)
        {
            vertices = part.Mesh.Upload();
            topology = GL.TRIANGLES;
            if (part.Count == 0)
            {
                (firstIndex, count, MeshTopology kind) = part.Mesh.RangeOf(part.First);
                topology = kind == MeshTopology.Lines ? GL.LINES : GL.TRIANGLES;
            }
            else
            {
                count = part.Count;
            }
        }
        else
        {
            vertices = part.Buffer!.Vertices;
            topology = part.Buffer.Topology == MeshTopology.Lines ? GL.LINES : GL.TRIANGLES;
        }
        if (vertices is null || count == 0)
            return;

        Texture? lightMap = LightMapOf(part);
        uint features = CameraRenderer.Features;
        if (!part.IsShadowed)
            features &= ~Features.SHADOWS;
        if (part.FirstBone >= 0)
            features |= Features.SKINNED;
        if (lightMap is not null)
            features |= Features.LIGHT_MAP;
        Suns suns = CameraRenderer.SunsOn(part.Layer);
        if (suns.SecondColor != default)
            features |= Features.SECOND_SUN;
        RenderState state = part.Shader.Pass(pass).StateFor(part.Material);
        uint variant = part.Shader.Darken(part.Shader.VariantFor(part.Material, part.Texture), part.Lighting) | features;
        if (part.FirstBone >= 0 ? part.IsFine : part.Mesh is { IsFaceted: true })
            variant |= part.Shader.CornersFor(features, state.Cull);
        Gpu.SetScissor(part.Scissor ?? mLimit);
        ShaderProgram program = part.Shader.Program(pass, variant)
            ?? (overAll ? Shader.Copy : Shader.Broken).Program(0, features)!;
        program.Use(part.Material, part.Texture, lightMap);
        program.Place(first, part.Layer, suns);
        if (overAll)
            state = state with { Cull = CullMode.Off, Test = DepthTest.Always, Write = false };
        Gpu.SetState(state, part.IsMirrored ^ Graphics.InvertCulling);
        if (part.HasRuns)
            vertices.Draw(mRuns.Of(part));
        else
            vertices.Draw(topology, firstIndex, count, part.Mesh is null ? 1 : joined);
    }

    /// <summary>False when nothing is to be drawn: a hole, too fine a detail, not the replacement's kind.</summary>
    private bool FindShader(Material? material, out Shader? shader)
    {
        shader = null;
        if (material == null)
            return false;
        Shader? own = material.Shader;
        if (mReplacement is not null)
        {
            shader = mReplacement;
            if (mReplacementTag == "")
                return true;
            return own != null && own.Tag(mReplacementTag) is { } value && value == mReplacement.Tag(mReplacementTag);
        }
        shader = own == null ? Shader.Broken : own.ForDetail(Graphics.DetailLevel);
        return shader is not null;
    }

    private static (int X, int Y, int Width, int Height)? PixelsOf(Rect? rect) =>
        rect is { } r ? ((int)r.X, (int)r.Y, (int)r.Width, (int)r.Height) : null;

    private static DrawPart NewPart(Material material, Shader shader, in Matrix4x4 transform) => new()
    {
        Material = material,
        Shader = shader,
        Transform = transform,
        FirstBone = -1,
        LightMap = -1,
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
        int queue = part.Material.Queue, mesh = part.Mesh is null ? 0 : part.Mesh.InstanceId;
        // Only bodies that are equally coarse can be drawn together.
        if (part.FirstBone >= 0)
            mesh += part.First;
        mKeys[Count] = queue < SortKey.FIRST_TRANSPARENT
            ? SortKey.Solid(queue, RingOf(part, center), part.Shader.SortId, part.Material.InstanceId, part.Lighting, mesh)
            : SortKey.Transparent(queue, order, DistanceTo(center), Count);
        mOrder[Count] = Count;
        mParts[Count] = part;
        mParts[Count++].IsMirrored = IsMirrored(part.Transform);
    }

    /// <summary>
    /// How far away something solid is, in steps that double. Near things are drawn first, so that fewer pixels are coloured
    /// in vain. What has several passes stays together.
    /// </summary>
    private int RingOf(in DrawPart part, Vector3 center) => mView is null || part.Shader.PassCount > 1
        ? 0 : Math.Min((int)MathF.Log2(Math.Max(DistanceTo(center), 1)), SortKey.RINGS - 1);

    private float DistanceTo(Vector3 center) =>
        mIsOrthographic ? Vector3.Dot(center - mEye, mForward) : Vector3.Distance(center, mEye);

    private int IndexOf(int queue)
    {
        if (queue == 0)
            return 0;
        int i = Array.BinarySearch(mKeys, 0, Count, SortKey.First(queue));
        if (i < 0)
            return ~i;
        while (i > 0 && mKeys[i - 1] == mKeys[i])
            i--;
        return i;
    }

    private static Texture? LightMapOf(in DrawPart part)
    {
        if ((uint)part.LightMap >= (uint)Graphics.LightMaps.Length)
            return null;
        Texture? map = Graphics.LightMaps[part.LightMap];
        return map == null ? null : map;
    }

    private static bool IsMirrored(in Matrix4x4 m)
    {
        var z = new Vector3(m.M31, m.M32, m.M33);
        return Vector3.Dot(Vector3.Cross(new(m.M11, m.M12, m.M13), new(m.M21, m.M22, m.M23)), z) < 0;
    }

    /// <summary>As three columns, for the fourth is always (0, 0, 0, 1).</summary>
    private static void WriteMatrix(Span<Vector4> target, in Matrix4x4 m)
    {
        target[0] = new(m.M11, m.M21, m.M31, m.M41);
        target[1] = new(m.M12, m.M22, m.M32, m.M42);
        target[2] = new(m.M13, m.M23, m.M33, m.M43);
    }
}

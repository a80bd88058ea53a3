using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// The vertices of a canvas and the calls that draw them. Elements with the same material, texture and mask share a
/// call, also when others lie between them in the tree, as long as none of those overlaps them on the screen.
/// </summary>
internal sealed class CanvasBatches
{
    /// <summary>How many calls an element looks back for one that it can join.</summary>
    private const int LOOK_BACK = 12;
    private const int ROOM_STEP = 16;
    private const int LOOSE_ROOM = 4096;

    private static int mLastGeneration;

    private struct Batch
    {
        public Material? Material;
        public Texture? Texture;
        public Rect Clip;
        /// <summary>Around all of its elements.</summary>
        public Rect Bounds;
        public int First, Last;
        public int Start, Count;
    }

    private readonly List<Graphic> mShown = [];
    private readonly List<Batch> mBatches = [];
    private readonly DrawBuffer mBuffer = new();
    private UIVertex[] mVertices = [];
    private int[] mIndices = [];
    private int mUsed, mIndexCount;
    private bool mCutsInPixels, mIsFilled;

    public int Count => mBatches.Count;
    /// <summary>Elements that carry another number have no place here, or lost it.</summary>
    public int Generation { get; private set; } = ++mLastGeneration;

    /// <summary>Writes an element's vertices to their place in the canvas's pixels.</summary>
    public void Place(Graphic graphic)
    {
        GraphicMesh mesh = graphic.Mesh;
        ReadOnlySpan<UIVertex> source = mesh.Vertices;
        Span<UIVertex> target = RoomFor(mesh, source.Length);
        Matrix4x4 matrix = mesh.Place;
        // Depth means nothing on a flat page, and would leave the range that can be seen.
        matrix.M13 = matrix.M23 = matrix.M33 = matrix.M43 = 0;
        PixelSnap snap = PixelSnap.None;
        if (graphic.SnapToPixels && IsUpright(matrix))
            snap = graphic.SnapAt(mesh.Scale, out Vector2 origin) switch
        {
            PixelSnap.Whole => SnapWhole(ref matrix, origin),
            PixelSnap other => other,
        };

        bool tinted = mesh.Tint != Color.White;
        Vector3 min = new(float.PositiveInfinity), max = new(float.NegativeInfinity);
        for (int i = 0; i < source.Length; i++)
        {
            ref UIVertex vertex = ref target[i];
            vertex = source[i];
            Vector3 position = Vector3.Transform(vertex.Position, matrix);
            if (snap == PixelSnap.Corners)
                position = Vector3.Round(position);
            vertex.Position = position;
            if (tinted)
                vertex.Color = (Color)vertex.Color * mesh.Tint;
            min = Vector3.Min(min, position);
            max = Vector3.Max(max, position);
        }
        mesh.Bounds = source.Length == 0 ? default : new Rect(min.X, min.Y, max.X - min.X, max.Y - min.Y);
    }

    /// <summary>Starts over with the room once most of it belongs to elements that are gone.</summary>
    /// <param name="live">The room of those that are still there.</param>
    public void Pack(int live)
    {
        if (mUsed <= live * 2 + LOOSE_ROOM)
            return;
        mUsed = 0;
        Generation = ++mLastGeneration;
    }

    /// <param name="cutsInPixels">What its mask hides can be left out.</param>
    public void Begin(bool cutsInPixels)
    {
        mCutsInPixels = cutsInPixels;
        mShown.Clear();
        mBatches.Clear();
    }

    public void Add(Graphic graphic)
    {
        GraphicMesh mesh = graphic.Mesh;
        if (mesh.Indices.Length == 0 || (mCutsInPixels && !Overlap(mesh.Bounds, mesh.Clip)))
            return;
        int index = mShown.Count;
        mShown.Add(graphic);
        mesh.Next = -1;

        Material? material = graphic.Material;
        Texture? texture = graphic.MainTexture;
        int found = FindBatch(mesh, material, texture);
        if (found < 0)
        {
            mBatches.Add(new Batch
            {
                Material = material,
                Texture = texture,
                Clip = mesh.Clip,
                Bounds = mesh.Bounds,
                First = index,
                Last = index,
            });
            return;
        }
        ref Batch batch = ref CollectionsMarshal.AsSpan(mBatches)[found];
        mShown[batch.Last].Mesh.Next = index;
        batch.Last = index;
        batch.Bounds = Around(batch.Bounds, mesh.Bounds);
    }

    public void End()
    {
        mIndexCount = 0;
        foreach (ref Batch batch in CollectionsMarshal.AsSpan(mBatches))
        {
            batch.Start = mIndexCount;
            for (int i = batch.First; i >= 0; i = mShown[i].Mesh.Next)
                Append(mShown[i].Mesh);
            batch.Count = mIndexCount - batch.Start;
        }
        mIsFilled = false;
    }

    /// <summary>Whether they show the same as long as the look stays the same; a shader of its own may move.</summary>
    public bool AreStill(ref HashCode look)
    {
        foreach (ref readonly Batch batch in CollectionsMarshal.AsSpan(mBatches))
        {
            Texture texture = TextureOf(batch);
            if (batch.Material != null || texture is RenderTexture)
                return false;
            look.Add(texture.InstanceId);
            look.Add(texture.Version);
        }
        return true;
    }

    public void Paint()
    {
        Fill();
        foreach (ref readonly Batch batch in CollectionsMarshal.AsSpan(mBatches))
        {
            Painter.SetScissor(batch.Clip == CanvasState.Everywhere ? null : batch.Clip);
            Painter.Draw(mBuffer, batch.Start, batch.Count, Matrix4x4.Identity, MaterialOf(batch), TextureOf(batch));
        }
    }

    public void Collect(DrawList list, in Matrix4x4 toWorld, Vector3 center, int order)
    {
        Fill();
        int place = order * 1000;
        foreach (ref readonly Batch batch in CollectionsMarshal.AsSpan(mBatches))
        {
            Rect? scissor = batch.Clip == CanvasState.Everywhere ? null : batch.Clip;
            list.Add(mBuffer, batch.Start, batch.Count, toWorld, center,
                MaterialOf(batch), place++, TextureOf(batch), scissor);
        }
    }

    public void Free()
    {
        mBuffer.Free();
        mIsFilled = false;
    }

    private static Material MaterialOf(in Batch batch) =>
        batch.Material == null ? CanvasStage.DefaultMaterial : batch.Material;
    private static Texture TextureOf(in Batch batch) => batch.Texture == null ? Texture.White : batch.Texture;

    private static bool IsUpright(in Matrix4x4 m) =>
        Math.Abs(m.M12) + Math.Abs(m.M21) < 1e-4f && m.M11 > 0 && Math.Abs(m.M11 - m.M22) < 1e-4f * m.M11;

    private static PixelSnap SnapWhole(ref Matrix4x4 matrix, Vector2 origin)
    {
        Vector3 point = Vector3.Transform(new Vector3(origin, 0), matrix);
        matrix.Translation += Vector3.Round(point) - point;
        return PixelSnap.Whole;
    }

    private static bool Overlap(in Rect a, in Rect b) =>
        a.XMin < b.XMax && b.XMin < a.XMax && a.YMin < b.YMax && b.YMin < a.YMax;

    private static Rect Around(in Rect a, in Rect b)
    {
        float x = Math.Min(a.XMin, b.XMin), y = Math.Min(a.YMin, b.YMin);
        return new Rect(x, y, Math.Max(a.XMax, b.XMax) - x, Math.Max(a.YMax, b.YMax) - y);
    }

    private Span<UIVertex> RoomFor(GraphicMesh mesh, int count)
    {
        if (mesh.Room < count || mesh.Generation != Generation)
        {
            mesh.Generation = Generation;
            mesh.Room = (count + ROOM_STEP - 1) / ROOM_STEP * ROOM_STEP;
            mesh.Start = mUsed;
            mUsed += mesh.Room;
            if (mVertices.Length < mUsed)
                Array.Resize(ref mVertices, Math.Max(mUsed, mVertices.Length * 2));
        }
        return mVertices.AsSpan(mesh.Start, count);
    }

    private int FindBatch(GraphicMesh mesh, Material? material, Texture? texture)
    {
        int oldest = Math.Max(0, mBatches.Count - LOOK_BACK);
        for (int i = mBatches.Count - 1; i >= oldest; i--)
        {
            ref readonly Batch batch = ref CollectionsMarshal.AsSpan(mBatches)[i];
            if (ReferenceEquals(batch.Material, material) && ReferenceEquals(batch.Texture, texture)
                && batch.Clip == mesh.Clip)
                return i;
            if (Covers(batch, mesh.Bounds))
                return -1;
        }
        return -1;
    }

    private bool Covers(in Batch batch, in Rect bounds)
    {
        if (!Overlap(batch.Bounds, bounds))
            return false;
        for (int i = batch.First; i >= 0; i = mShown[i].Mesh.Next)
            if (Overlap(mShown[i].Mesh.Bounds, bounds))
                return true;
        return false;
    }

    private void Append(GraphicMesh mesh)
    {
        ReadOnlySpan<int> indices = mesh.Indices;
        if (mIndices.Length < mIndexCount + indices.Length)
            Array.Resize(ref mIndices, Math.Max(mIndexCount + indices.Length, mIndices.Length * 2));
        foreach (int index in indices)
            mIndices[mIndexCount++] = index + mesh.Start;
    }

    private void Fill()
    {
        if (mIsFilled)
            return;
        mIsFilled = true;
        mBuffer.Fill(mVertices.AsSpan(0, mUsed), mIndices.AsSpan(0, mIndexCount));
    }
}

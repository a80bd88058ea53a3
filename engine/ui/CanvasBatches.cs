using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// The vertices of a canvas and the draw calls for them. Elements with the same material, texture and mask share a draw
/// call. An element can join an earlier draw call only if it doesn't overlap the elements that are drawn between them.
/// </summary>
internal sealed class CanvasBatches
{
    /// <summary>The number of most recent draw calls that are searched for one that an element can join.</summary>
    private const int BATCHES_TO_CHECK = 12;
    private const int RESERVE_STEP = 16;
    private const int MAX_UNUSED_VERTICES = 4096;
    /// <summary>
    /// The distance between the draw orders of two canvases whose <see cref="Canvas.Order"/> differs by 1. The draw
    /// calls of a canvas use the numbers between them.
    /// </summary>
    private const int DRAW_ORDER_STEP = 1000;

    private static int mLastGeneration;

    private struct Batch
    {
        public Material? Material;
        public Texture? Texture;
        public Rect Clip;
        /// <summary>The area that contains all elements of the batch.</summary>
        public Rect Bounds;
        /// <summary>
        /// Indices in the list of graphics. Between them, <see cref="GraphicMesh.NextInBatch"/> leads from one graphic
        /// of the batch to the next.
        /// </summary>
        public int FirstGraphic, LastGraphic;
        /// <summary>The part of the index array that the draw call uses.</summary>
        public int Start, Count;
    }

    private readonly List<Graphic> mGraphics = [];
    private readonly List<Batch> mBatches = [];
    private readonly DrawBuffer mBuffer = new();
    private UIVertex[] mVertices = [];
    private int[] mIndices = [];
    private int mUsedVertices, mIndexCount;
    private bool mSkipsHidden;
    /// <summary>True if the vertices and indices on the GPU are up to date.</summary>
    private bool mIsFilled;

    public int Count => mBatches.Count;
    /// <summary>
    /// Increases whenever the vertex array is emptied. Vertices that a <see cref="GraphicMesh"/> reserved in an older
    /// generation are lost.
    /// </summary>
    public int Generation { get; private set; } = ++mLastGeneration;

    /// <summary>Writes the vertices of an element into the array, converted to pixels of the canvas.</summary>
    public void WriteVertices(Graphic graphic)
    {
        GraphicMesh mesh = graphic.Mesh;
        ReadOnlySpan<UIVertex> source = mesh.Vertices;
        Span<UIVertex> target = ReserveVertices(mesh, source.Length);
        Matrix4x4 matrix = mesh.ToPixels;
        // A canvas is flat, so the depth is set to 0. Otherwise elements could be outside the depth range that is
        // drawn.
        matrix.M13 = matrix.M23 = matrix.M33 = matrix.M43 = 0;
        PixelSnap snap = PixelSnap.None;
        if (graphic.SnapToPixels && KeepsDirectionAndProportions(matrix))
        {
            snap = graphic.GetPixelSnap(mesh.Scale, out Vector2 origin);
            if (snap == PixelSnap.Whole)
                MoveToWholePixel(ref matrix, origin);
        }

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

    /// <summary>
    /// Empties the vertex array if most of it belongs to elements that don't exist any more. The remaining elements
    /// then reserve their vertices again.
    /// </summary>
    /// <param name="neededVertices">The number of vertices that are reserved for elements that still exist.</param>
    public void ClearIfMostlyUnused(int neededVertices)
    {
        if (mUsedVertices <= neededVertices * 2 + MAX_UNUSED_VERTICES)
            return;
        mUsedVertices = 0;
        Generation = ++mLastGeneration;
    }

    /// <param name="skipsHidden">
    /// True to leave out elements that a mask hides completely. This needs masks and elements with the same pixel
    /// coordinates; see <see cref="CanvasSpace.AreMasksInCanvasPixels"/>.
    /// </param>
    public void Begin(bool skipsHidden)
    {
        mSkipsHidden = skipsHidden;
        mGraphics.Clear();
        mBatches.Clear();
    }

    /// <summary>Adds an element to a draw call, and begins a new one if it can't join any.</summary>
    public void Add(Graphic graphic)
    {
        GraphicMesh mesh = graphic.Mesh;
        bool isHiddenByMask = mSkipsHidden && !Overlaps(mesh.Bounds, mesh.Clip);
        if (mesh.Indices.Length == 0 || isHiddenByMask)
            return;
        int index = mGraphics.Count;
        mGraphics.Add(graphic);
        mesh.NextInBatch = -1;

        Material? material = graphic.Material;
        Texture? texture = graphic.MainTexture;
        int batchIndex = FindBatch(mesh, material, texture);
        if (batchIndex < 0)
        {
            mBatches.Add(new Batch
            {
                Material = material,
                Texture = texture,
                Clip = mesh.Clip,
                Bounds = mesh.Bounds,
                FirstGraphic = index,
                LastGraphic = index,
            });
            return;
        }
        ref Batch batch = ref CollectionsMarshal.AsSpan(mBatches)[batchIndex];
        mGraphics[batch.LastGraphic].Mesh.NextInBatch = index;
        batch.LastGraphic = index;
        batch.Bounds = Unite(batch.Bounds, mesh.Bounds);
    }

    /// <summary>Writes the indices of all added elements, one draw call after another.</summary>
    public void End()
    {
        mIndexCount = 0;
        foreach (ref Batch batch in CollectionsMarshal.AsSpan(mBatches))
        {
            batch.Start = mIndexCount;
            for (int i = batch.FirstGraphic; i >= 0; i = mGraphics[i].Mesh.NextInBatch)
                Append(mGraphics[i].Mesh);
            batch.Count = mIndexCount - batch.Start;
        }
        // The GPU still has the old indices.
        mIsFilled = false;
    }

    /// <summary>
    /// Adds the textures of the canvas to a hash, so that a frame with the same hash doesn't have to be drawn again.
    /// Returns false if this isn't possible: a render texture, or a material other than the default one, may change the
    /// image at any time.
    /// </summary>
    public bool TryAddToFrameHash(ref HashCode hash)
    {
        // If the hash is the same as in the last frame, the old image stays on the screen. A render texture, or a material
        // other than the default one, can change the image without changing the hash.
        foreach (ref readonly Batch batch in CollectionsMarshal.AsSpan(mBatches))
        {
            Texture texture = GetTexture(batch);
            if (batch.Material != null || texture is RenderTexture)
                return false;
            hash.Add(texture.InstanceId);
            hash.Add(texture.Version);
        }
        return true;
    }

    /// <summary>Draws the canvas directly onto the screen.</summary>
    public void Paint()
    {
        Fill();
        foreach (ref readonly Batch batch in CollectionsMarshal.AsSpan(mBatches))
        {
            Painter.SetScissor(batch.Clip == CanvasState.NoClip ? null : batch.Clip);
            Painter.Draw(mBuffer, batch.Start, batch.Count, Matrix4x4.Identity, GetMaterial(batch), GetTexture(batch));
        }
    }

    /// <summary>Adds the draw calls to the list of a camera that shows the canvas.</summary>
    /// <param name="order">The <see cref="Canvas.Order"/> of the canvas.</param>
    public void AddToDrawList(DrawList list, in Matrix4x4 toWorld, Vector3 center, int order)
    {
        Fill();
        int drawOrder = order * DRAW_ORDER_STEP;
        foreach (ref readonly Batch batch in CollectionsMarshal.AsSpan(mBatches))
        {
            Rect? scissor = batch.Clip == CanvasState.NoClip ? null : batch.Clip;
            list.Add(mBuffer, batch.Start, batch.Count, toWorld, center,
                GetMaterial(batch), drawOrder, GetTexture(batch), scissor);
            drawOrder++;
        }
    }

    public void Free()
    {
        mBuffer.Free();
        mIsFilled = false;
    }

    private static Material GetMaterial(in Batch batch) =>
        batch.Material == null ? CanvasSystem.DefaultMaterial : batch.Material;
    private static Texture GetTexture(in Batch batch) => batch.Texture == null ? Texture.White : batch.Texture;

    /// <summary>True if a matrix doesn't rotate or mirror anything, and has the same scale on both axes.</summary>
    private static bool KeepsDirectionAndProportions(in Matrix4x4 m) =>
        Math.Abs(m.M12) + Math.Abs(m.M21) < 1e-4f && m.M11 > 0 && Math.Abs(m.M11 - m.M22) < 1e-4f * m.M11;

    /// <summary>Changes a matrix so that it moves a point of the mesh exactly to a whole pixel.</summary>
    private static void MoveToWholePixel(ref Matrix4x4 matrix, Vector2 origin)
    {
        Vector3 point = Vector3.Transform(new Vector3(origin, 0), matrix);
        matrix.Translation += Vector3.Round(point) - point;
    }

    private static bool Overlaps(in Rect a, in Rect b) =>
        a.XMin < b.XMax && b.XMin < a.XMax && a.YMin < b.YMax && b.YMin < a.YMax;

    private static Rect Unite(in Rect a, in Rect b)
    {
        float x = Math.Min(a.XMin, b.XMin), y = Math.Min(a.YMin, b.YMin);
        return new Rect(x, y, Math.Max(a.XMax, b.XMax) - x, Math.Max(a.YMax, b.YMax) - y);
    }

    /// <summary>
    /// Returns the part of the vertex array that belongs to a mesh. Reserves a new part if the mesh has none, or if its
    /// part is too small.
    /// </summary>
    private Span<UIVertex> ReserveVertices(GraphicMesh mesh, int count)
    {
        // When the vertex array is emptied, a new generation begins, and the parts of older generations are lost.
        if (mesh.ReservedVertices < count || mesh.Generation != Generation)
        {
            mesh.Generation = Generation;
            // Round up, so that the mesh can grow a little without moving to a new part of the array.
            mesh.ReservedVertices = (count + RESERVE_STEP - 1) / RESERVE_STEP * RESERVE_STEP;
            mesh.FirstVertex = mUsedVertices;
            mUsedVertices += mesh.ReservedVertices;
            if (mVertices.Length < mUsedVertices)
                Array.Resize(ref mVertices, Math.Max(mUsedVertices, mVertices.Length * 2));
        }
        return mVertices.AsSpan(mesh.FirstVertex, count);
    }

    /// <summary>Returns the index of the draw call that a mesh can join, or -1 if there is none.</summary>
    private int FindBatch(GraphicMesh mesh, Material? material, Texture? texture)
    {
        int oldest = Math.Max(0, mBatches.Count - BATCHES_TO_CHECK);
        for (int i = mBatches.Count - 1; i >= oldest; i--)
        {
            ref readonly Batch batch = ref CollectionsMarshal.AsSpan(mBatches)[i];
            bool isSameKind = ReferenceEquals(batch.Material, material) && ReferenceEquals(batch.Texture, texture)
                && batch.Clip == mesh.Clip;
            if (isSameKind)
                return i;
            // In an earlier draw call, the new element would be behind this one, which it must cover.
            if (Overlaps(batch, mesh.Bounds))
                return -1;
        }
        return -1;
    }

    private bool Overlaps(in Batch batch, in Rect bounds)
    {
        if (!Overlaps(batch.Bounds, bounds))
            return false;
        for (int i = batch.FirstGraphic; i >= 0; i = mGraphics[i].Mesh.NextInBatch)
            if (Overlaps(mGraphics[i].Mesh.Bounds, bounds))
                return true;
        return false;
    }

    private void Append(GraphicMesh mesh)
    {
        ReadOnlySpan<int> indices = mesh.Indices;
        if (mIndices.Length < mIndexCount + indices.Length)
            Array.Resize(ref mIndices, Math.Max(mIndexCount + indices.Length, mIndices.Length * 2));
        foreach (int index in indices)
            mIndices[mIndexCount++] = index + mesh.FirstVertex;
    }

    /// <summary>Copies the vertices and indices to the GPU, unless they are already there.</summary>
    private void Fill()
    {
        if (mIsFilled)
            return;
        mIsFilled = true;
        mBuffer.Fill(mVertices.AsSpan(0, mUsedVertices), mIndices.AsSpan(0, mIndexCount));
    }
}

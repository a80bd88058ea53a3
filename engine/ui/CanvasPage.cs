using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// All elements of one canvas in the order in which they are drawn. In each frame, only elements that have changed get
/// a new mesh, and only elements that have moved get new positions. After any change, the draw calls are created again.
/// </summary>
internal sealed class CanvasPage(Canvas canvas)
{
    /// <summary>Images with at least this opacity count as hiding what is behind them.</summary>
    private const float OPAQUE_ALPHA = 0.6f;
    /// <summary>Texts with at least this opacity count as readable.</summary>
    private const float READABLE_ALPHA = 0.1f;

    /// <summary>A graphic, group or mask, with the state that applies to it and to all elements inside it.</summary>
    private struct Node(Behaviour part, int parent)
    {
        public readonly Behaviour Part = part;
        public readonly int Parent = parent;
        /// <summary>The mask on the graphic's own object, if there is one. It can hide the graphic.</summary>
        public Mask? Mask;
        public CanvasState State;
    }

    private readonly List<Node> mNodes = [];
    private readonly CanvasBatches mBatches = new();
    private CanvasSpace mSpace;
    private int mTreeVersion = -1;
    private int mChangeCount;

    public Canvas Canvas => canvas;
    /// <summary>
    /// The number of this page in the order in which canvases were activated. If two canvases have the same order, the
    /// one with the higher number is drawn on top.
    /// </summary>
    public int Serial { get; set; }
    /// <summary>The number of meshes that were built since the start. Tests and measurements read it.</summary>
    public int RebuildCount { get; private set; }
    public int DrawCalls => mBatches.Count;

    public bool IsDrawnSeparately => canvas.OverrideOrder || canvas.RootCanvas == canvas;

    /// <summary>Updates all elements that have changed. If there are any, also creates the draw calls again.</summary>
    public void Update()
    {
        Canvas root = canvas.RootCanvas;
        bool changed = UpdateNodes(root);
        mSpace = new CanvasSpace(root);
        Span<Node> nodes = CollectionsMarshal.AsSpan(mNodes);
        for (int i = 0; i < nodes.Length; i++)
        {
            ref Node node = ref nodes[i];
            node.State = node.Parent < 0 ? CanvasState.Default : nodes[node.Parent].State;
            switch (node.Part)
            {
                case Graphic graphic: changed |= UpdateGraphic(graphic, node); break;
                case CanvasGroup { Enabled: true } group: node.State = node.State.Within(group); break;
                case Mask { Enabled: true } mask: node.State = node.State.Within(mSpace.GetBounds(mask.Rect)); break;
            }
        }
        if (!changed)
            return;
        mChangeCount++;
        // Only if masks and elements use the same coordinates can the batches find out which elements a mask hides.
        mBatches.Begin(skipsHidden: mSpace.AreMasksInCanvasPixels);
        foreach (ref readonly Node node in nodes)
            if (node.Part is Graphic { Mesh.IsShown: true } graphic)
                mBatches.Add(graphic);
        mBatches.End();
    }

    /// <summary>
    /// Adds everything that determines the look of the page to a hash, so that a frame with the same hash doesn't have
    /// to be drawn again. Returns false if the look may change while the hash stays the same.
    /// </summary>
    public bool TryAddToFrameHash(ref HashCode hash)
    {
        hash.Add(Serial);
        hash.Add(mChangeCount);
        return mBatches.TryAddToFrameHash(ref hash);
    }

    /// <summary>Draws the page directly onto the screen. Used for canvases in the mode Screen.</summary>
    public void Paint() => mBatches.Paint();

    /// <summary>
    /// Adds the page's draw calls to the draw list of a camera. Used for canvases in the modes Camera and World.
    /// </summary>
    public void AddToDrawList(DrawList list) =>
        mBatches.AddToDrawList(list, mSpace.ToWorld, canvas.Transform.Position, canvas.Order);

    /// <summary>Frees the GPU memory of the page.</summary>
    public void Free() => mBatches.Free();

    /// <summary>Finds the elements that can receive the pointer at a point of the screen, topmost first.</summary>
    /// <param name="onlyFirst">True to stop after the topmost element.</param>
    public void FindElementsAt(Vector2 screen, Camera? camera, bool onlyFirst, List<SceneObject> hits)
    {
        if (mTreeVersion != canvas.RootCanvas.Transform.TreeVersion)
            Update();
        // The topmost element is drawn last.
        for (int i = mNodes.Count - 1; i >= 0; i--)
        {
            Node node = mNodes[i];
            if (node.Part is not Graphic { RaycastTarget: true, IsActiveAndEnabled: true } graphic)
                continue;
            if (!node.State.ReceivesPointer || !node.State.Clip.Contains(screen))
                continue;
            if (!graphic.Rect.ContainsScreenPoint(screen, camera) || !graphic.IsHit(screen, camera))
                continue;
            hits.Add(graphic.SceneObject);
            if (onlyFirst)
                return;
        }
    }

    /// <summary>
    /// Adds to a list the areas of images that are opaque enough to hide what is behind them, and those of texts, which
    /// can't be read with something behind them. The areas are those of the last update.
    /// </summary>
    public void AddCoveredAreas(List<Rect> areas)
    {
        foreach (ref readonly Node node in CollectionsMarshal.AsSpan(mNodes))
        {
            if (node.Part is not Graphic graphic || graphic is not (Image or Text))
                continue;
            GraphicMesh mesh = graphic.Mesh;
            bool isVisible = graphic.IsActiveAndEnabled && mesh.IsShown && mesh.Bounds.Width > 0;
            float minAlpha = graphic is Text ? READABLE_ALPHA : OPAQUE_ALPHA;
            if (isVisible && graphic.Color.A * mesh.Tint.A >= minAlpha)
                areas.Add(mesh.Bounds);
        }
    }

    /// <summary>Updates one element. Returns false if it looks the same as before.</summary>
    private bool UpdateGraphic(Graphic graphic, in Node node)
    {
        GraphicMesh mesh = graphic.Mesh;
        bool isHiddenByMask = node.Mask is { Enabled: true, ShowGraphic: false };
        bool isShown = graphic.Enabled && node.State.Alpha > 0 && !isHiddenByMask;
        if (!isShown)
        {
            bool wasShown = mesh.IsShown;
            mesh.IsShown = false;
            return wasShown;
        }

        RectTransform rect = graphic.Rect;
        int version = rect.Version;
        // If the vertex array was emptied, the element must write its vertices again, as if it had moved.
        bool moved = mesh.Generation != mBatches.Generation;
        if (version != mesh.TransformVersion || moved)
        {
            mesh.TransformVersion = version;
            moved |= mSpace.UpdateMatrix(rect, ref mesh.ToPixels);
            if (rect.Rect.Size != mesh.Size)
                graphic.MarkDirty();
        }
        // While a window grows, the scale of its texts changes in each frame. So a text draws its glyphs for the new
        // scale only when the scale has stopped changing.
        if (!moved)
            graphic.OnFrameWithoutMovement(mesh.Scale);
        bool rebuilt = graphic.IsDirty;
        if (rebuilt)
        {
            RebuildCount++;
            graphic.Rebuild();
        }

        Color tint = graphic.Tint;
        tint.A *= node.State.Alpha;
        bool hasSameVertices = !moved && !rebuilt && mesh.IsShown && tint == mesh.Tint;
        if (hasSameVertices && mesh.Clip == node.State.Clip)
            return false;
        mesh.Clip = node.State.Clip;
        mesh.IsShown = true;
        if (!hasSameVertices)
        {
            mesh.Tint = tint;
            mBatches.WriteVertices(graphic);
        }
        return true;
    }

    /// <summary>If the object tree has changed, collects all elements again and returns true.</summary>
    private bool UpdateNodes(Canvas root)
    {
        int version = root.Transform.TreeVersion;
        if (version == mTreeVersion)
            return false;
        mTreeVersion = version;
        mNodes.Clear();
        int parent = root == canvas ? -1 : AddGroupsAbove(canvas.Transform.Parent!, root.Transform);
        AddNodesBelow(canvas.Transform, parent);

        // Elements that were removed still occupy a part of the vertex array. Count what the remaining ones need.
        int reservedVertices = 0;
        foreach (Node node in mNodes)
            if (node.Part is Graphic graphic && graphic.Mesh.Generation == mBatches.Generation)
                reservedVertices += graphic.Mesh.ReservedVertices;
        mBatches.ClearIfMostlyUnused(reservedVertices);
        return true;
    }

    /// <summary>
    /// Adds the groups and masks that contain an inner canvas, because they apply to the elements of that canvas too.
    /// Returns the index of the innermost one, or -1 if there is none.
    /// </summary>
    private int AddGroupsAbove(Transform ancestor, Transform root)
    {
        int parent = ancestor == root ? -1 : AddGroupsAbove(ancestor.Parent!, root);
        return AddNodes(ancestor.SceneObject, parent);
    }

    /// <summary>Adds an object and everything inside it, except for canvases that are drawn separately.</summary>
    /// <param name="parent">The index of the innermost group or mask that contains the object; -1 for none.</param>
    private void AddNodesBelow(Transform transform, int parent)
    {
        SceneObject element = transform.SceneObject;
        if (!element.ActiveInHierarchy)
            return;
        if (element.GetComponent<Canvas>() is { } found)
        {
            bool isDrawnSeparately = found != canvas && found.OverrideOrder;
            if (!found.Enabled || isDrawnSeparately)
                return;
        }

        parent = AddNodes(element, parent, withGraphics: true);
        for (int i = 0; i < transform.ChildCount; i++)
            AddNodesBelow(transform.GetChild(i), parent);
    }

    /// <summary>
    /// Adds the group, the graphics and the mask of an object. The group also applies to the object's own graphics, but
    /// the mask applies only to the objects inside it.
    /// </summary>
    /// <returns>The index of the node that is the parent of the objects inside this one.</returns>
    private int AddNodes(SceneObject element, int parent, bool withGraphics = false)
    {
        CanvasGroup? group = element.GetComponent<CanvasGroup>();
        Mask? mask = element.GetComponent<Mask>();
        if (group is not null)
            parent = Add(new Node(group, parent));
        if (withGraphics)
        {
            foreach (Component component in element.Components)
                if (component is Graphic { IsDestroyed: false } graphic)
                    Add(new Node(graphic, parent) { Mask = mask });
        }
        return mask is null ? parent : Add(new Node(mask, parent));
    }

    /// <summary>Adds a node and returns its index.</summary>
    private int Add(Node node)
    {
        mNodes.Add(node);
        return mNodes.Count - 1;
    }
}

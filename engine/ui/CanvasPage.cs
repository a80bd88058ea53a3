using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// All elements of one canvas in the order in which they are drawn. In each frame, only elements that have changed get
/// a new mesh, and only elements that have moved get new positions. After any change, the draw calls are created again.
/// </summary>
internal sealed class CanvasPage(Canvas canvas)
{
    private const float OPAQUE_ALPHA = 0.6f;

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
        mBatches.Begin(mSpace.ClipsInPixels);
        foreach (ref readonly Node node in nodes)
            if (node.Part is Graphic { Mesh.IsShown: true } graphic)
                mBatches.Add(graphic);
        mBatches.End();
    }

    /// <summary>
    /// Adds everything that determines the look of the page to a hash. Returns false if the look can change while the
    /// hash stays the same.
    /// </summary>
    public bool IsStill(ref HashCode look)
    {
        look.Add(Serial);
        look.Add(mChangeCount);
        return mBatches.IsStill(ref look);
    }

    /// <summary>Draws the page directly onto the screen. Used for canvases in the mode Screen.</summary>
    public void Paint() => mBatches.Paint();

    /// <summary>
    /// Adds the page's draw calls to the draw list of a camera. Used for canvases in the modes Camera and World.
    /// </summary>
    public void Collect(DrawList list) =>
        mBatches.Collect(list, mSpace.ToWorld, canvas.Transform.Position, canvas.Order);

    /// <summary>Frees the GPU memory of the page.</summary>
    public void Free() => mBatches.Free();

    /// <summary>Finds the elements that can receive the pointer at a point of the screen, topmost first.</summary>
    /// <param name="onlyFirst">True to stop after the topmost element.</param>
    public void Find(Vector2 screen, Camera? camera, bool onlyFirst, List<SceneObject> hits)
    {
        if (mTreeVersion != canvas.RootCanvas.Transform.TreeVersion)
            Update();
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
    /// Adds to a list the areas of images and texts that are opaque enough to hide what is behind them. The areas are
    /// those of the last update.
    /// </summary>
    public void AddCoveredAreas(List<Rect> places)
    {
        foreach (ref readonly Node node in CollectionsMarshal.AsSpan(mNodes))
        {
            if (node.Part is not Graphic { Mesh: { IsShown: true, Bounds.Width: > 0 }, IsActiveAndEnabled: true } part)
                continue;
            if (part is Image or Text && part.Color.A * part.Mesh.Tint.A >= OPAQUE_ALPHA)
                places.Add(part.Mesh.Bounds);
        }
    }

    /// <summary>Updates one element. Returns false if it looks the same as before.</summary>
    private bool UpdateGraphic(Graphic graphic, in Node node)
    {
        GraphicMesh mesh = graphic.Mesh;
        bool shown = graphic.Enabled && node.State.Alpha > 0 && node.Mask is not { Enabled: true, ShowGraphic: false };
        if (!shown)
        {
            bool disappears = mesh.IsShown;
            mesh.IsShown = false;
            return disappears;
        }

        RectTransform rect = graphic.Rect;
        int version = rect.Version;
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
            graphic.OnScaleSettled(mesh.Scale);
        bool rebuilt = graphic.IsDirty;
        if (rebuilt)
        {
            RebuildCount++;
            graphic.Rebuild();
        }

        Color tint = graphic.Tint;
        tint.A *= node.State.Alpha;
        bool same = !moved && !rebuilt && mesh.IsShown && tint == mesh.Tint;
        if (same && mesh.Clip == node.State.Clip)
            return false;
        mesh.Clip = node.State.Clip;
        mesh.IsShown = true;
        if (same)
            return true;

        mesh.Tint = tint;
        mBatches.WriteVertices(graphic);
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
        int room = 0;
        foreach (Node node in mNodes)
            if (node.Part is Graphic graphic && graphic.Mesh.Generation == mBatches.Generation)
                room += graphic.Mesh.ReservedVertices;
        mBatches.ClearIfMostlyUnused(room);
        return true;
    }

    /// <summary>
    /// Adds the groups and masks that contain an inner canvas, because they apply to the elements of that canvas too.
    /// Returns the index of the innermost one, or -1 if there is none.
    /// </summary>
    private int AddGroupsAbove(Transform at, Transform root)
    {
        int parent = at == root ? -1 : AddGroupsAbove(at.Parent!, root);
        return AddNodes(at.SceneObject, parent);
    }

    private void AddNodesBelow(Transform at, int parent)
    {
        SceneObject element = at.SceneObject;
        if (!element.ActiveInHierarchy)
            return;
        if (element.GetComponent<Canvas>() is { } inner && (!inner.Enabled || (inner != canvas && inner.OverrideOrder)))
            return;

        parent = AddNodes(element, parent, withGraphics: true);
        for (int i = 0; i < at.ChildCount; i++)
            AddNodesBelow(at.GetChild(i), parent);
    }

    /// <summary>
    /// Adds the group, the graphics and the mask of an object. The group also applies to the object's own graphics, but
    /// the mask applies only to the objects inside it.
    /// </summary>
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

    private int Add(Node node)
    {
        mNodes.Add(node);
        return mNodes.Count - 1;
    }
}

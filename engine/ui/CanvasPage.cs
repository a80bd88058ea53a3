using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// Everything that one canvas draws, in the order of the tree. Each frame it looks through its elements and does again
/// only what changed: a new mesh for dirty ones, new places for moved ones, and new drawing calls if there was any.
/// </summary>
internal sealed class CanvasPage(Canvas canvas)
{
    private const float SOLID = 0.6f;

    /// <summary>A graphic, group or mask, with the state that holds for it and those below it.</summary>
    private struct Node(Behaviour part, int parent)
    {
        public readonly Behaviour Part = part;
        public readonly int Parent = parent;
        /// <summary>The mask on the object of a graphic.</summary>
        public Mask? Mask;
        public CanvasState State;
    }

    private readonly List<Node> mNodes = [];
    private readonly CanvasBatches mBatches = new();
    private CanvasSpace mSpace;
    private int mTreeVersion = -1;
    private int mChanges;

    public Canvas Canvas => canvas;
    /// <summary>Among pages of the same order, the one that was shown later lies on top.</summary>
    public int Serial { get; set; }
    /// <summary>Meshes built since the start, for tests and measurements.</summary>
    public int Rebuilds { get; private set; }
    public int DrawCalls => mBatches.Count;

    public bool IsDrawnItself => canvas.OverrideOrder || canvas.RootCanvas == canvas;

    public void Update()
    {
        Canvas root = canvas.RootCanvas;
        bool changed = Collect(root);
        mSpace = new CanvasSpace(root);
        Span<Node> nodes = CollectionsMarshal.AsSpan(mNodes);
        for (int i = 0; i < nodes.Length; i++)
        {
            ref Node node = ref nodes[i];
            node.State = node.Parent < 0 ? CanvasState.Open : nodes[node.Parent].State;
            switch (node.Part)
            {
                case Graphic graphic: changed |= Show(graphic, node); break;
                case CanvasGroup { Enabled: true } group: node.State = node.State.Within(group); break;
                case Mask { Enabled: true } mask: node.State = node.State.Within(mSpace.Around(mask.Rect)); break;
            }
        }
        if (!changed)
            return;
        mChanges++;
        mBatches.Begin(mSpace.CutsInPixels);
        foreach (ref readonly Node node in nodes)
            if (node.Part is Graphic { Mesh.IsShown: true } graphic)
                mBatches.Add(graphic);
        mBatches.End();
    }

    /// <summary>Whether it is drawn the same as long as the look stays the same.</summary>
    public bool IsStill(ref HashCode look)
    {
        look.Add(Serial);
        look.Add(mChanges);
        return mBatches.AreStill(ref look);
    }

    /// <summary>Draws over the whole target, in screen pixels.</summary>
    public void Paint() => mBatches.Paint();

    /// <summary>Puts its calls into a camera's list.</summary>
    public void Collect(DrawList list) =>
        mBatches.Collect(list, mSpace.ToWorld, canvas.Transform.Position, canvas.Order);

    /// <summary>Gives back what the GPU holds for it.</summary>
    public void Free() => mBatches.Free();

    /// <summary>The elements at a point, topmost first.</summary>
    /// <param name="onlyFirst">Stops at the first one.</param>
    public void Find(Vector2 screen, Camera? camera, bool onlyFirst, List<SceneObject> hits)
    {
        if (mTreeVersion != canvas.RootCanvas.Transform.TreeVersion)
            Update();
        for (int i = mNodes.Count - 1; i >= 0; i--)
        {
            Node node = mNodes[i];
            if (node.Part is not Graphic { RaycastTarget: true, IsActiveAndEnabled: true } graphic)
                continue;
            if (!node.State.TakesPointer || !node.State.Clip.Contains(screen))
                continue;
            if (!graphic.Rect.ContainsScreen(screen, camera) || !graphic.IsHit(screen, camera))
                continue;
            hits.Add(graphic.SceneObject);
            if (onlyFirst)
                return;
        }
    }

    /// <summary>Adds the places of pictures and texts, as they were drawn last, that can't be read through one another.</summary>
    public void FindPanels(List<Rect> places)
    {
        foreach (ref readonly Node node in CollectionsMarshal.AsSpan(mNodes))
        {
            if (node.Part is not Graphic { Mesh: { IsShown: true, Bounds.Width: > 0 }, IsActiveAndEnabled: true } part)
                continue;
            if (part is Image or Text && part.Color.A * part.Mesh.Tint.A >= SOLID)
                places.Add(part.Mesh.Bounds);
        }
    }

    /// <summary>Brings one element up to date; false when it looks as before.</summary>
    private bool Show(Graphic graphic, in Node node)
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
            moved |= mSpace.Place(rect, ref mesh.Place);
            if (rect.Rect.Size != mesh.Size)
                graphic.MarkDirty();
        }
        // Glyphs are drawn for a new scale once it stays, not all along while a window grows.
        if (!moved)
            graphic.SettledAt(mesh.Scale);
        bool rebuilt = graphic.IsDirty;
        if (rebuilt)
        {
            Rebuilds++;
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
        mBatches.Place(graphic);
        return true;
    }

    /// <summary>Lists the parts anew when the tree changed.</summary>
    private bool Collect(Canvas root)
    {
        int version = root.Transform.TreeVersion;
        if (version == mTreeVersion)
            return false;
        mTreeVersion = version;
        mNodes.Clear();
        int parent = root == canvas ? -1 : CollectAbove(canvas.Transform.Parent!, root.Transform);
        CollectBelow(canvas.Transform, parent);
        int room = 0;
        foreach (Node node in mNodes)
            if (node.Part is Graphic graphic && graphic.Mesh.Generation == mBatches.Generation)
                room += graphic.Mesh.Room;
        mBatches.Pack(room);
        return true;
    }

    /// <summary>Groups and masks around a canvas within another one hold for it too.</summary>
    private int CollectAbove(Transform at, Transform root)
    {
        int parent = at == root ? -1 : CollectAbove(at.Parent!, root);
        return AddStates(at.SceneObject, parent);
    }

    private void CollectBelow(Transform at, int parent)
    {
        SceneObject element = at.SceneObject;
        if (!element.ActiveInHierarchy)
            return;
        if (element.GetComponent<Canvas>() is { } inner && (!inner.Enabled || (inner != canvas && inner.OverrideOrder)))
            return;

        parent = AddStates(element, parent, withGraphics: true);
        for (int i = 0; i < at.ChildCount; i++)
            CollectBelow(at.GetChild(i), parent);
    }

    /// <summary>A group holds for the graphic on its object, a mask only for what is below.</summary>
    private int AddStates(SceneObject element, int parent, bool withGraphics = false)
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

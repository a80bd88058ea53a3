using Jitter2.Collision;
using Jitter2.DataStructures;
using Jitter2.LinearMath;

namespace Engine;

/// <summary>
/// All colliders of active objects, in a tree that is sorted by position. Objects can move between two queries in the
/// same frame, so each query first updates the entries of all objects that have moved.
/// </summary>
internal static class ColliderTree
{
    /// <summary>The entries whose colliders have moved or changed since the last query.</summary>
    private static readonly List<ColliderEntry> mStale = [];
    private static DynamicTree mTree = CreateTree();

    public static void Add(Collider collider)
    {
        var entry = new ColliderEntry(collider);
        collider.Entry = entry;
        collider.Transform.Moved += entry.MarkStale;
        mTree.AddProxy(entry, active: false);
    }

    public static void Remove(Collider collider)
    {
        if (collider.Entry is not { } entry)
            return;
        collider.Entry = null;
        collider.Transform.Moved -= entry.MarkStale;
        mTree.RemoveProxy(entry);
        if (entry.StaleIndex < 0)
            return;
        // The last entry of the list takes the place of the removed one.
        mStale[entry.StaleIndex] = mStale[^1];
        mStale[^1].StaleIndex = entry.StaleIndex;
        mStale.RemoveAt(mStale.Count - 1);
    }

    public static void AddStale(ColliderEntry entry)
    {
        entry.StaleIndex = mStale.Count;
        mStale.Add(entry);
    }

    /// <summary>
    /// Adds all colliders on the given layers whose bounds touch a box to a list, in no particular order.
    /// </summary>
    public static void Find(Bounds box, int layers, List<Collider> into)
    {
        Update();
        var sink = new Sink(into, layers);
        mTree.Query(ref sink, new JBoundingBox(box.Min, box.Max));
    }

    /// <summary>
    /// Adds all colliders on the given layers whose bounds a ray hits to a list, in no particular order.
    /// </summary>
    public static void Find(Ray ray, int layers, List<Collider> into)
    {
        Update();
        var sink = new Sink(into, layers);
        mTree.Query(ref sink, ray.Origin, ray.Direction);
    }

    private static void Update()
    {
        foreach (ColliderEntry entry in mStale)
        {
            entry.Update();
            mTree.Update(entry);
        }
        mStale.Clear();
    }

    public static void Reset()
    {
        mStale.Clear();
        mTree = CreateTree();
    }

    /// <summary>
    /// Creates an empty tree. Its filter rejects all pairs of colliders, because the tree is only used for queries.
    /// </summary>
    private static DynamicTree CreateTree() => new((_, _) => false);

    /// <summary>Receives the entries that a query finds.</summary>
    private readonly struct Sink(List<Collider> into, int layers) : ISink<IDynamicTreeProxy>
    {
        public void Add(in IDynamicTreeProxy item)
        {
            Collider collider = ((ColliderEntry)item).Collider;
            bool isOnLayers = (layers & (1 << collider.SceneObject.Layer)) != 0;
            if (collider.Enabled && isOnLayers)
                into.Add(collider);
        }
    }
}

/// <summary>The entry of a collider in the tree.</summary>
internal sealed class ColliderEntry : IDynamicTreeProxy
{
    public ColliderEntry(Collider collider)
    {
        Collider = collider;
        Update();
    }

    public Collider Collider { get; }
    /// <summary>The entry's index in the list of entries to update; -1 if the entry is up to date.</summary>
    public int StaleIndex { get; set; }
    public int SetIndex { get; set; } = -1;
    public int NodePtr { get; set; }
    public JVector Velocity => default;
    public JBoundingBox WorldBoundingBox { get; private set; }

    public void MarkStale()
    {
        if (StaleIndex < 0)
            ColliderTree.AddStale(this);
    }

    public void Update()
    {
        StaleIndex = -1;
        Bounds box = Collider.Bounds;
        WorldBoundingBox = new(box.Min, box.Max);
    }
}

using Jitter2.Collision;
using Jitter2.DataStructures;
using Jitter2.LinearMath;

namespace Engine;

/// <summary>
/// All colliders of active objects, sorted by place. Objects move between queries without a frame in between, so those
/// that did are sorted in anew before each query.
/// </summary>
internal static class ColliderTree
{
    private static readonly List<ColliderEntry> mStale = [];
    private static DynamicTree mTree = MakeTree();

    public static void Add(Collider collider)
    {
        var entry = new ColliderEntry(collider);
        collider.Entry = entry;
        collider.Transform.Moved += entry.MarkStale;
        mTree.AddProxy(entry, false);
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
        // The last one takes its place.
        mStale[entry.StaleIndex] = mStale[^1];
        mStale[^1].StaleIndex = entry.StaleIndex;
        mStale.RemoveAt(mStale.Count - 1);
    }

    public static void NoteStale(ColliderEntry entry)
    {
        entry.StaleIndex = mStale.Count;
        mStale.Add(entry);
    }

    /// <summary>Adds the colliders of the layers whose boxes touch a box, in no order.</summary>
    public static void Find(Bounds box, int layers, List<Collider> into)
    {
        Renew();
        var sink = new Sink(into, layers);
        mTree.Query(ref sink, new JBoundingBox(box.Min, box.Max));
    }

    /// <summary>Adds the colliders of the layers whose boxes a line meets, in no order.</summary>
    public static void Find(Ray ray, int layers, List<Collider> into)
    {
        Renew();
        var sink = new Sink(into, layers);
        mTree.Query(ref sink, ray.Origin, ray.Direction);
    }

    private static void Renew()
    {
        foreach (ColliderEntry entry in mStale)
        {
            entry.Renew();
            mTree.Update(entry);
        }
        mStale.Clear();
    }

    public static void Reset()
    {
        mStale.Clear();
        mTree = MakeTree();
    }

    /// <summary>Nobody asks it for pairs.</summary>
    private static DynamicTree MakeTree() => new((_, _) => false);

    private readonly struct Sink(List<Collider> into, int layers) : ISink<IDynamicTreeProxy>
    {
        public void Add(in IDynamicTreeProxy item)
        {
            Collider collider = ((ColliderEntry)item).Collider;
            if (collider.Enabled && (layers & 1 << collider.SceneObject.Layer) != 0)
                into.Add(collider);
        }
    }
}

/// <summary>A collider as the tree knows it.</summary>
internal sealed class ColliderEntry : IDynamicTreeProxy
{
    public ColliderEntry(Collider collider)
    {
        Collider = collider;
        Renew();
    }

    public Collider Collider { get; }
    /// <summary>Among those that have to be sorted in anew; -1 for one that lies right.</summary>
    public int StaleIndex { get; set; }
    public int SetIndex { get; set; } = -1;
    public int NodePtr { get; set; }
    public JVector Velocity => default;
    public JBoundingBox WorldBoundingBox { get; private set; }

    public void MarkStale()
    {
        if (StaleIndex < 0)
            ColliderTree.NoteStale(this);
    }

    public void Renew()
    {
        StaleIndex = -1;
        Bounds box = Collider.Bounds;
        WorldBoundingBox = new(box.Min, box.Max);
    }
}

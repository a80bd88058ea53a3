using Jitter2.Collision;
using Jitter2.DataStructures;
using Jitter2.LinearMath;

namespace Engine;

/// <summary>
/// All colliders of active objects, sorted by place. Objects move between queries without a frame in between, so it
/// looks for changes before each query.
/// </summary>
internal static class ColliderTree
{
    private static readonly List<ColliderEntry> mEntries = [];
    private static DynamicTree mTree = new((_, _) => false);
    private static int mMoves = -1;
    private static int mShapes;

    static ColliderTree() => Stages.AddReset(Clear);

    public static void Add(Collider collider)
    {
        var entry = new ColliderEntry(collider) { Index = mEntries.Count };
        collider.Entry = entry;
        mEntries.Add(entry);
        mTree.AddProxy(entry, false);
    }

    public static void Remove(Collider collider)
    {
        if (collider.Entry is not { } entry) return;
        collider.Entry = null;
        mTree.RemoveProxy(entry);
        ColliderEntry last = mEntries[^1];
        mEntries[entry.Index] = last;
        last.Index = entry.Index;
        mEntries.RemoveAt(mEntries.Count - 1);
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
        if (mMoves == Transform.Moves && mShapes == Collider.Changes) return;
        foreach (ColliderEntry entry in mEntries)
            if (entry.Renew()) mTree.Update(entry);
        mMoves = Transform.Moves;
        mShapes = Collider.Changes;
    }

    private static void Clear()
    {
        mEntries.Clear();
        mTree = new((_, _) => false);
    }

    private readonly struct Sink(List<Collider> into, int layers) : ISink<IDynamicTreeProxy>
    {
        public void Add(in IDynamicTreeProxy item)
        {
            Collider collider = ((ColliderEntry)item).Collider;
            if (collider.Enabled && (layers & 1 << collider.SceneObject.Layer) != 0) into.Add(collider);
        }
    }
}

/// <summary>A collider as the tree knows it.</summary>
internal sealed class ColliderEntry : IDynamicTreeProxy
{
    private (int, int) mKnown;

    public ColliderEntry(Collider collider)
    {
        Collider = collider;
        Renew();
    }

    public Collider Collider { get; }
    /// <summary>Its place in the list of all.</summary>
    public int Index { get; set; }
    public int SetIndex { get; set; } = -1;
    public int NodePtr { get; set; }
    public JVector Velocity => default;
    public JBoundingBox WorldBoundingBox { get; private set; }

    /// <summary>Whether the collider has moved or changed since the last time.</summary>
    public bool Renew()
    {
        (int, int) now = (Collider.Transform.Version, Collider.ShapeVersion);
        if (mKnown == now) return false;
        mKnown = now;
        Bounds box = Collider.Bounds;
        WorldBoundingBox = new(box.Min, box.Max);
        return true;
    }
}

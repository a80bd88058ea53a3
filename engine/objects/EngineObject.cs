namespace Engine;

/// <summary>
/// The base of everything that the engine can destroy. A destroyed object equals null from the moment of
/// <see cref="Destroy"/>, so write <c>x == null</c>: never <c>is null</c>, <c>?.</c> or <c>??</c>, which the language
/// doesn't let us overload.
/// </summary>
public abstract class EngineObject
{
    private static int mLastId;

    public virtual string Name { get; set; } = "";
    public int InstanceId { get; } = Interlocked.Increment(ref mLastId);

    /// <summary>
    /// True from the moment of destruction on; the same as <c>x == null</c> for an object that isn't null.
    /// </summary>
    public bool IsDestroyed { get; internal set; }

    /// <summary>
    /// At once it tests as none; its last hooks run at the frame's end, or after the delay in seconds.
    /// </summary>
    public static void Destroy(EngineObject? target, float delay = 0)
    {
        if (target == null || !MayGo(target))
            return;
        if (delay > 0)
        {
            Doomed.Schedule(target, delay);
            return;
        }
        target.Doom();
        Doomed.Add(target);
    }

    /// <summary>Destroys and runs the last hooks of the whole subtree before it returns.</summary>
    public static void DestroyNow(EngineObject? target)
    {
        if (target == null || !MayGo(target))
            return;
        target.Doom();
        target.Bury();
    }

    /// <summary>Keeps an object (with its whole tree, which becomes a root) across scene changes.</summary>
    public static void Persist(EngineObject target)
    {
        SceneObject? thing = target as SceneObject ?? (target as Component)?.SceneObject;
        if (thing == null)
            return;
        thing.Transform.SetParent(null);
        thing.IsPersistent = true;
    }

    public static bool operator ==(EngineObject? a, EngineObject? b) =>
        IsNone(a) ? IsNone(b) : ReferenceEquals(a, b);

    public static bool operator !=(EngineObject? a, EngineObject? b) => !(a == b);

    public override bool Equals(object? other) => ReferenceEquals(this, other);
    public override int GetHashCode() => InstanceId;
    public override string ToString() => IsDestroyed ? "null" : $"{Name} ({GetType().Name})";

    /// <summary>
    /// The first half of destruction, at once: it tests as none, and nothing finds or draws it any more.
    /// </summary>
    internal virtual void Doom() => IsDestroyed = true;

    /// <summary>The second half, at the frame's end: the last hooks run.</summary>
    internal virtual void Bury() => Released();

    /// <summary>Runs once, at the very end: gives back what the garbage collector can't, such as GPU memory.</summary>
    internal virtual void Released() { }

    private static bool MayGo(EngineObject target)
    {
        if (target is not Transform)
            return true;
        Log.Error($"The transform of \"{target.Name}\" can't be destroyed without its object.");
        return false;
    }

    private static bool IsNone(EngineObject? o) => o is null || o.IsDestroyed;
}

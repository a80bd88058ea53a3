namespace Engine;

/// <summary>
/// The base class of everything that the engine can destroy. A destroyed object equals null, so write <c>x == null</c>
/// to test for it. Don't write <c>x is null</c>, <c>x?.</c> or <c>x ??</c>: they treat a destroyed object as an
/// existing one, because C# doesn't let us overload them.
/// </summary>
public abstract class EngineObject
{
    private static int mLastId;

    public virtual string Name { get; set; } = "";
    public int InstanceId { get; } = Interlocked.Increment(ref mLastId);

    /// <summary>True as soon as the object is destroyed. From then on, the object also equals null.</summary>
    public bool IsDestroyed { get; internal set; }

    /// <summary>
    /// Destroys an object: it equals null at once, and its last hooks run at the end of the frame. With a delay in
    /// seconds, all of this happens after the delay.
    /// </summary>
    public static void Destroy(EngineObject? target, float delay = 0)
    {
        if (target == null || !CanDestroy(target))
            return;
        if (delay > 0)
        {
            DestructionQueue.Schedule(target, delay);
            return;
        }
        target.MarkDestroyed();
        DestructionQueue.Add(target);
    }

    /// <summary>
    /// Destroys an object with all its descendants. Their last hooks have run when this method returns.
    /// </summary>
    public static void DestroyNow(EngineObject? target)
    {
        if (target == null || !CanDestroy(target))
            return;
        target.MarkDestroyed();
        target.RunLastHooks();
    }

    /// <summary>
    /// Makes an object stay when the scene changes. The object becomes a root, and its descendants stay too.
    /// </summary>
    public static void Persist(EngineObject target)
    {
        SceneObject? sceneObject = target as SceneObject ?? (target as Component)?.SceneObject;
        if (sceneObject == null)
            return;
        sceneObject.Transform.SetParent(null);
        sceneObject.IsPersistent = true;
    }

    public static bool operator ==(EngineObject? a, EngineObject? b) =>
        IsNullOrDestroyed(a) ? IsNullOrDestroyed(b) : ReferenceEquals(a, b);

    public static bool operator !=(EngineObject? a, EngineObject? b) => !(a == b);

    public override bool Equals(object? other) => ReferenceEquals(this, other);
    public override int GetHashCode() => InstanceId;
    public override string ToString() => IsDestroyed ? "null" : $"{Name} ({GetType().Name})";

    /// <summary>
    /// The first half of destruction, which happens at once: the object equals null, and nothing finds or draws it any
    /// more.
    /// </summary>
    internal virtual void MarkDestroyed() => IsDestroyed = true;

    /// <summary>The second half of destruction, at the end of the frame: runs the last hooks.</summary>
    internal virtual void RunLastHooks() => OnReleased();

    /// <summary>
    /// Called once, after the last hooks. Frees what the garbage collector can't free, such as GPU memory.
    /// </summary>
    internal virtual void OnReleased() { }

    private static bool CanDestroy(EngineObject target)
    {
        if (target is not Transform)
            return true;
        Log.Error($"The transform of \"{target.Name}\" can't be destroyed without its object.");
        return false;
    }

    private static bool IsNullOrDestroyed(EngineObject? o) => o is null || o.IsDestroyed;
}

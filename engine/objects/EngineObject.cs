namespace Engine;

/// <summary>
/// The base of everything that the engine can destroy. A destroyed object equals null from the moment of
/// <see cref="Destroy"/>, so write <c>x == null</c>: never <c>is null</c>, <c>?.</c> or <c>??</c>, which the language
/// doesn't let us overload.
/// </summary>
public abstract class EngineObject
{
    public virtual string Name { get; set; } = "";
    public int InstanceId { get; }

    /// <summary>True from the moment of destruction on; the same as <c>x == null</c> for an object that isn't null.</summary>
    public bool IsDestroyed { get; internal set; }

    /// <summary>At once it tests as none; its last hooks run at the frame's end, or after the delay in seconds.</summary>
    public static void Destroy(EngineObject? target, float delay = 0) => throw new NotImplementedException();

    /// <summary>Destroys and runs the last hooks of the whole subtree before it returns.</summary>
    public static void DestroyNow(EngineObject? target) => throw new NotImplementedException();

    /// <summary>Keeps an object (with its whole tree, which becomes a root) across scene changes.</summary>
    public static void Persist(EngineObject target) => throw new NotImplementedException();

    public static bool operator ==(EngineObject? a, EngineObject? b) =>
        IsNone(a) ? IsNone(b) : ReferenceEquals(a, b);

    public static bool operator !=(EngineObject? a, EngineObject? b) => !(a == b);

    public override bool Equals(object? other) => ReferenceEquals(this, other);
    public override int GetHashCode() => InstanceId;
    public override string ToString() => IsDestroyed ? "null" : $"{Name} ({GetType().Name})";

    private static bool IsNone(EngineObject? o) => o is null || o.IsDestroyed;
}

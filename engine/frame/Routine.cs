namespace Engine;

/// <summary>
/// A running iterator. It can yield null (next frame), a <see cref="Wait"/>, an <see cref="AsyncRequest"/>, another
/// routine or a nested iterator. Stopping it disposes the iterator, so its clean-up runs.
/// </summary>
public sealed class Routine
{
    internal Routine() { }
    public bool IsDone => throw new NotImplementedException();
}

/// <summary>What a routine yields to wait for something other than the next frame.</summary>
public sealed class Wait
{
    private Wait() { }
    /// <summary>Scaled seconds.</summary>
    public static Wait Seconds(float seconds) => throw new NotImplementedException();
    public static Wait RealSeconds(float seconds) => throw new NotImplementedException();
    public static Wait FrameEnd => throw new NotImplementedException();
}

/// <summary>Work that finishes on a later frame, never inside the call that asked for it.</summary>
public abstract class AsyncRequest
{
    public virtual bool IsDone { get; protected internal set; }
    public virtual float Progress { get; protected internal set; }
}

/// <summary>A repeated call; see <see cref="Behaviour.Every"/>.</summary>
public sealed class Repeat
{
    internal Repeat() { }
    public void Cancel() => throw new NotImplementedException();
}

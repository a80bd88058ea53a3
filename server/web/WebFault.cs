namespace Kestrun.Server;

/// <summary>The errors that can be caused in a response.</summary>
public enum WebFaultKind
{
    /// <summary>The server answers with an error code.</summary>
    ErrorCode,
    /// <summary>A web page is sent instead, such as the login page of a public network.</summary>
    WrongPage,
    /// <summary>The connection is closed after half of the response.</summary>
    Disconnect,
    /// <summary>One byte in the middle of the response is changed.</summary>
    Corrupt,
    /// <summary>Each part of the response is delayed.</summary>
    Slow,
    /// <summary>Nothing is sent until the client gives up.</summary>
    NoAnswer,
    /// <summary>From a certain byte on, nothing is sent until the client gives up.</summary>
    Hold,
}

/// <summary>An error that the web server causes on purpose, to test how clients handle it.</summary>
/// <param name="Path">Only requests whose path contains this text are affected.</param>
/// <param name="Times">How many responses are affected. Later ones are normal.</param>
public sealed record WebFault(WebFaultKind Kind, string Path = "", int Times = int.MaxValue)
{
    private readonly TaskCompletionSource mHeld = new(TaskCreationOptions.RunContinuationsAsynchronously);
    private int mTimesLeft = Times;

    /// <summary>
    /// For <see cref="WebFaultKind.Hold"/>: how many bytes are sent first. A negative number counts from the end.
    /// </summary>
    public long HoldPosition { get; init; }

    /// <summary>Completes when a response has stopped at <see cref="HoldPosition"/>.</summary>
    public Task Held => mHeld.Task;

    /// <summary>
    /// Returns whether this error affects a request. If it does, the request counts towards <see cref="Times"/>.
    /// </summary>
    public bool CountIfAffected(string path)
    {
        if (!path.Contains(Path))
            return false;
        int timesLeft = Interlocked.Decrement(ref mTimesLeft);
        return timesLeft >= 0;
    }

    internal async Task Hold(CancellationToken end)
    {
        mHeld.TrySetResult();
        await Task.Delay(Timeout.Infinite, end);
    }
}

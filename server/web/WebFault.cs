namespace Kestrun.Server;

/// <summary>What goes wrong with an answer.</summary>
public enum WebTrouble
{
    /// <summary>The server says that it can't.</summary>
    Refuse,
    /// <summary>A page comes instead, as from a proxy that wants the player to log in first.</summary>
    Page,
    /// <summary>The connection breaks off after half of the answer.</summary>
    CutOff,
    /// <summary>One byte in the middle is another one.</summary>
    Corrupt,
    /// <summary>Each piece of the answer takes its time.</summary>
    Slow,
    /// <summary>Nothing comes until the client gives up.</summary>
    Silence,
    /// <summary>From a chosen byte on nothing comes until the client gives up.</summary>
    Hold,
}

/// <summary>Bad luck on purpose, so that clients can be tried on it.</summary>
/// <param name="Path">Any part of the address.</param>
/// <param name="Times">So many answers suffer; the ones after these are good.</param>
public sealed record WebFault(WebTrouble Trouble, string Path = "", int Times = int.MaxValue)
{
    private readonly TaskCompletionSource mHeld = new(TaskCreationOptions.RunContinuationsAsynchronously);
    private int mLeft = Times;

    /// <summary>So many bytes come before the answer is held; below 0 all but so many.</summary>
    public long Byte { get; init; }

    /// <summary>Completed once an answer has come so far.</summary>
    public Task Held => mHeld.Task;

    /// <summary>Whether this answer is one of them.</summary>
    public bool Strikes(string path) => path.Contains(Path) && Interlocked.Decrement(ref mLeft) >= 0;

    internal async Task Hold(CancellationToken end)
    {
        mHeld.TrySetResult();
        await Task.Delay(Timeout.Infinite, end);
    }
}

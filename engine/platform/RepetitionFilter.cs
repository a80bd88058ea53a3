namespace Engine;

/// <summary>
/// Leaves out most repetitions of a message that is logged very often. The repetitions that are let through say how
/// often the message was logged. All threads can use this class.
/// </summary>
internal sealed class RepetitionFilter
{
    /// <summary>
    /// Each message is let through this many times in a period. After that, it is only let through when its count
    /// reaches a power of two, such as 32 or 64.
    /// </summary>
    private const int MAX_UNFILTERED = 16;
    /// <summary>The length of a period in milliseconds.</summary>
    private const long PERIOD = 60_000;
    /// <summary>If there are more different messages than this, a new period begins early.</summary>
    private const int MAX_KNOWN = 1000;

    /// <summary>
    /// How often each message came in this period. The keys are hash codes, because messages can be long.
    /// </summary>
    private readonly Dictionary<(int Length, int HashCode), int> mCounts = [];
    /// <summary>The time at which the period has begun, in the system's milliseconds.</summary>
    private long mStart;

    /// <param name="text">The message. The number of repetitions may be added to it.</param>
    /// <param name="identity">A text that identifies the message, if its own text isn't enough.</param>
    /// <returns>False if the message must be left out.</returns>
    public bool TryLetThrough(ref string text, string? identity = null)
    {
        int count;
        lock (mCounts)
        {
            long now = Environment.TickCount64;
            if (now - mStart > PERIOD || mCounts.Count > MAX_KNOWN)
            {
                mCounts.Clear();
                mStart = now;
            }

            identity ??= text;
            var key = (identity.Length, identity.GetHashCode());
            count = mCounts.GetValueOrDefault(key) + 1;
            mCounts[key] = count;
        }

        if (count <= MAX_UNFILTERED)
            return true;
        // Log only the 32nd message, the 64th, the 128th and so on.
        if (!int.IsPow2(count))
            return false;
        text += $" ({count} times within a minute; most of them aren't logged)";
        return true;
    }

    /// <summary>Forgets all counts, so that the next message begins a new period.</summary>
    public void Clear()
    {
        lock (mCounts)
        {
            mCounts.Clear();
            mStart = 0;
        }
    }
}

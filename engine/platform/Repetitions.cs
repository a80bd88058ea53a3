namespace Engine;

/// <summary>
/// Lets lines that come again and again through less and less often, and has them say how often they came. For any thread.
/// </summary>
internal sealed class Repetitions
{
    /// <summary>So often in a period a line comes as it is; from then on each time that doubles the number.</summary>
    private const int FREE = 16;
    /// <summary>Milliseconds.</summary>
    private const long PERIOD = 60_000;
    private const int MOST_KNOWN = 1000;

    /// <summary>By their hashes: the lines themselves may be long.</summary>
    private readonly Dictionary<(int, int), int> mCounts = [];
    private long mStart;

    /// <param name="text">May get the number added.</param>
    /// <param name="identity">What tells the line from others, where its text alone doesn't.</param>
    /// <returns>False for one that is left out.</returns>
    public bool Admit(ref string text, string? identity = null)
    {
        int count;
        lock (mCounts)
        {
            long now = Environment.TickCount64;
            if (now - mStart > PERIOD || mCounts.Count > MOST_KNOWN)
            {
                mCounts.Clear();
                mStart = now;
            }

            identity ??= text;
            var key = (identity.Length, identity.GetHashCode());
            mCounts[key] = count = mCounts.GetValueOrDefault(key) + 1;
        }

        if (count <= FREE)
            return true;
        if (!int.IsPow2(count))
            return false;
        text += $" ({count} times within a minute; most are left out)";
        return true;
    }

    /// <summary>With the next line a new period begins.</summary>
    public void Clear()
    {
        lock (mCounts)
        {
            mCounts.Clear();
            mStart = 0;
        }
    }
}

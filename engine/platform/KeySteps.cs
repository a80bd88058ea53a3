namespace Engine;

/// <summary>
/// When Ctrl, Shift and Alt were let go since the window was last asked. The window library tells which keys went down, and how all
/// stand after that: whether a letter came before such a release or after it, it doesn't say. Where nobody notes it, as on macOS,
/// they are let go last.
/// </summary>
internal static class KeySteps
{
    private static readonly List<(Key Key, int Before)> mReleases = [];
    private static int mPresses, mTold;

    public static void Clear()
    {
        mReleases.Clear();
        mPresses = mTold = 0;
    }

    /// <summary>A key went down, and wasn't before.</summary>
    public static void Press() => mPresses++;

    public static void Release(Key key) => mReleases.Add((key, mPresses));

    /// <summary>The next one that was let go before the last so many keys went down; each is told once.</summary>
    public static bool TryTake(int presses, out Key key)
    {
        key = Key.None;
        if (mTold == mReleases.Count || mPresses - mReleases[mTold].Before < presses)
            return false;
        key = mReleases[mTold++].Key;
        return true;
    }
}

namespace Engine;

/// <summary>
/// Records when Ctrl, Shift and Alt were released since the window's events were last read. The window library only
/// lists the keys that were pressed, and the state of all keys afterwards. It doesn't say whether a letter was typed
/// before or after such a release. On macOS nothing is recorded, and the releases come after all presses.
/// </summary>
internal static class RecordedKeyReleases
{
    /// <summary>The released keys, each with the number of key presses before its release.</summary>
    private static readonly List<(Key Key, int PressesBefore)> mReleases = [];
    private static int mPressCount;
    /// <summary>The number of releases that <see cref="TryTake"/> has returned already.</summary>
    private static int mTakenCount;

    public static void Clear()
    {
        mReleases.Clear();
        mPressCount = 0;
        mTakenCount = 0;
    }

    /// <summary>Counts a key that was pressed. Repetitions of a held key don't count.</summary>
    public static void CountPress() => mPressCount++;

    /// <summary>Records that Ctrl, Shift or Alt was released.</summary>
    public static void AddRelease(Key key) => mReleases.Add((key, mPressCount));

    /// <summary>
    /// Returns the next recorded release if enough keys were pressed after it. Each release is returned only once.
    /// </summary>
    /// <param name="minPressesAfter">The number of key presses that must have come after the release.</param>
    public static bool TryTake(int minPressesAfter, out Key key)
    {
        key = Key.None;
        if (mTakenCount == mReleases.Count)
            return false;
        (Key releasedKey, int pressesBefore) = mReleases[mTakenCount];
        int pressesAfter = mPressCount - pressesBefore;
        if (pressesAfter < minPressesAfter)
            return false;
        key = releasedKey;
        mTakenCount++;
        return true;
    }
}

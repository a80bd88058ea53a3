namespace Engine;

/// <summary>
/// Follows a pointer that turns something: its way has no end at the window's edges. Where it leaves the window it is put
/// back into the middle, and goes on from there.
/// </summary>
internal struct BoundPointer
{
    /// <summary>Questions to the system until it has surely forgotten where the pointer was before.</summary>
    private const int LATE = 3;

    private Vector2 mLeft;
    private Vector2 mMiddle;
    /// <summary>From the window's places to those on its way, now and before it was put back.</summary>
    private Vector2 mShift, mShiftBefore;
    private int mLate;

    /// <summary>What the system tells.</summary>
    /// <param name="putBack">Where the pointer has to be put now.</param>
    /// <returns>Where it would be without edges.</returns>
    public Vector2 Follow(Vector2 position, Vector2 window, out Vector2? putBack)
    {
        // Some of its way may still be told from where it was.
        bool isLate = mLate-- > 0 && Vector2.Distance(position, mLeft) < Vector2.Distance(position, mMiddle);
        Vector2 place = position + (isLate ? mShiftBefore : mShift);
        bool isInside = position.X > 0 && position.Y > 0 && position.X < window.X - 1 && position.Y < window.Y - 1;
        putBack = null;
        if (isInside && !isLate)
            return place;
        (mLeft, mMiddle, mLate) = (position, window / 2, LATE);
        (mShiftBefore, mShift) = (place - position, place - mMiddle);
        putBack = mMiddle;
        return place;
    }
}

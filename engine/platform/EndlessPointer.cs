namespace Engine;

/// <summary>
/// Follows the mouse pointer while the player drags to turn something, such as the camera. When the pointer reaches the
/// edge of the window, it is moved back to the middle, and its movement continues from there without a jump.
/// </summary>
internal struct EndlessPointer
{
    /// <summary>
    /// After the pointer was moved back to the middle, the system may still report its old position for this many
    /// reads.
    /// </summary>
    private const int MAX_LATE_READS = 3;

    /// <summary>The position, at the window's edge, from which the pointer was last moved back to the middle.</summary>
    private Vector2 mExit;
    private Vector2 mMiddle;
    /// <summary>
    /// Added to the pointer's position in the window, these offsets give the position that it would have without the
    /// window's edges. The first one is the current offset, the second one is for positions from before the pointer was
    /// last moved back.
    /// </summary>
    private Vector2 mOffset, mPreviousOffset;
    /// <summary>The number of reads that may still report the old position.</summary>
    private int mLateReads;

    /// <summary>Processes a position of the pointer that the system has reported.</summary>
    /// <param name="putBack">The position to which the pointer must be moved now; null if it can stay.</param>
    /// <returns>The position that the pointer would have without the window's edges.</returns>
    public Vector2 Update(Vector2 position, Vector2 window, out Vector2? putBack)
    {
        // The system may still report a position from before the pointer was moved back. It is nearer to the place where
        // the pointer left the window than to the middle.
        bool canBeLate = mLateReads > 0;
        mLateReads--;
        bool isLate = canBeLate && Vector2.Distance(position, mExit) < Vector2.Distance(position, mMiddle);
        Vector2 result = position + (isLate ? mPreviousOffset : mOffset);
        bool isInside = position.X > 0 && position.Y > 0 && position.X < window.X - 1 && position.Y < window.Y - 1;
        if (isInside && !isLate)
        {
            putBack = null;
            return result;
        }

        // The pointer is at an edge, or it was there a moment ago. Move it to the middle (again).
        mExit = position;
        mMiddle = window / 2;
        mLateReads = MAX_LATE_READS;
        mPreviousOffset = result - position;
        mOffset = result - mMiddle;
        putBack = mMiddle;
        return result;
    }
}

namespace Engine;

/// <summary>
/// Where a processor draws, its driver has a fence for each part of a picture, on which the threads that draw it say that they are
/// done. It is freed as soon as the last one has said so, though that thread still has to unlock it: if the system holds it up just
/// then, it writes into memory that belongs to somebody else by now. So each fence is held here until much later.
/// </summary>
internal static unsafe class GpuFences
{
    /// <summary>The driver works on 64 parts at most.</summary>
    private const int HELD = 128;

    private static readonly nint[] mHeld = new nint[HELD];
    private static int mNext;

    /// <summary>
    /// Ends a part: what comes now belongs to the next one. To be called wherever the driver would do so by itself: before something
    /// else is drawn into, and before something is read that was drawn.
    /// </summary>
    public static void EndPart()
    {
        if (!Gpu.IsSoftware)
            return;
        mNext = (mNext + 1) % HELD;
        ref nint place = ref mHeld[mNext];
        if (place != 0)
            GL.DeleteSync(place);
        place = GL.FenceSync(GL.SYNC_GPU_COMMANDS_COMPLETE, 0);
    }

    /// <summary>They went with their window.</summary>
    public static void Forget() => Array.Clear(mHeld);
}

/// <summary>Whether something was drawn so lately that the driver ends a part by itself when it is read.</summary>
internal struct Freshness
{
    /// <summary>Frames until it has surely put away the part that drew it.</summary>
    private const int LONGEST = 16;

    private int mLeft, mEnded;

    /// <summary>It is drawn.</summary>
    public void Begin() => (mLeft, mEnded) = (LONGEST, -1);

    public void EndBeforeReading()
    {
        if (mLeft == 0 || mEnded == Time.Frame)
            return;
        mEnded = Time.Frame;
        mLeft--;
        GpuFences.EndPart();
    }
}

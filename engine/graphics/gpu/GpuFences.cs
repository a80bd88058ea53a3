namespace Engine;

/// <summary>
/// Works around a fault in the driver for software rendering. The driver draws a frame in parts. When its threads have
/// finished a part, they report this through a fence. The driver frees the fence after the last report, although the
/// reporting thread still has to unlock it. If the system suspends the thread at this moment, the thread later writes
/// into memory that belongs to something else. Therefore this class keeps each fence alive until much later.
/// </summary>
internal static unsafe class GpuFences
{
    /// <summary>How many fences are kept alive. The driver works on at most 64 parts at a time.</summary>
    private const int FENCE_COUNT = 128;
    /// <summary>
    /// The number of draw calls after which <see cref="EndPartIfLong"/> ends a part. The driver's threads can then start
    /// to draw while this thread still sends the rest of the frame.
    /// </summary>
    private const int LONG_PART_CALLS = 60;

    private static readonly nint[] mFences = new nint[FENCE_COUNT];
    /// <summary>The index of the newest fence. The oldest one follows it.</summary>
    private static int mNewestFence;
    private static int mCallsInPart;

    /// <summary>The number of the current part, which increases when a part ends.</summary>
    public static long CurrentPart { get; private set; } = 1;

    /// <summary>Counts a call that draws, clears or copies, for the current part.</summary>
    public static void CountCall()
    {
        if (Gpu.IsSoftware)
            mCallsInPart++;
    }

    /// <summary>
    /// Ends the current part if it has many draw calls. Call this right before another program or texture is bound:
    /// only then does the driver check which textures are read, and it must do so at the start of each part.
    /// </summary>
    public static void EndPartIfLong()
    {
        if (mCallsInPart < LONG_PART_CALLS)
            return;
        GL.Flush();
        EndPart();
    }

    /// <summary>
    /// Ends the current part, unless it is empty. Call this wherever the driver would end it by itself: before another
    /// target is drawn to, before a texture is read that was drawn to, and before a texture is changed.
    /// </summary>
    public static void EndPart()
    {
        if (mCallsInPart == 0)
            return;
        mCallsInPart = 0;
        CurrentPart++;
        // Replace the oldest fence by a new one.
        mNewestFence = (mNewestFence + 1) % FENCE_COUNT;
        nint oldest = mFences[mNewestFence];
        if (oldest != 0)
            GL.DeleteSync(oldest);
        mFences[mNewestFence] = GL.FenceSync(GL.SYNC_GPU_COMMANDS_COMPLETE, 0);
    }

    /// <summary>Ends the current part, and waits until all parts are drawn.</summary>
    public static void Finish()
    {
        if (!Gpu.IsSoftware)
            return;
        EndPart();
        GL.Finish();
    }

    /// <summary>Forgets all fences. They were deleted together with the window.</summary>
    public static void Clear()
    {
        mCallsInPart = 0;
        Array.Clear(mFences);
    }
}

/// <summary>
/// Remembers whether a texture was drawn to since it was last read. If so, the driver ends the current part by itself
/// when a shader reads the texture, so <see cref="GpuFences"/> must end the part before that.
/// </summary>
internal struct ReadTracker
{
    private const int NEVER_DRAWN = 0, DRAWN_SINCE_READ = -1;

    /// <summary>The part in which the texture was last read, or one of the two constants.</summary>
    private long mLastReadPart;

    /// <summary>Call this when the texture is drawn to.</summary>
    public void MarkDrawn() => mLastReadPart = DRAWN_SINCE_READ;

    /// <summary>
    /// Call this before the texture is read. Ends the current part, unless the texture was already read in it.
    /// </summary>
    public void PrepareForReading()
    {
        if (mLastReadPart == NEVER_DRAWN || mLastReadPart == GpuFences.CurrentPart)
            return;
        // When a shader reads the texture, the driver for software rendering ends the current part of the frame. It would
        // do so with a fence that GpuFences doesn't keep alive, so end the part here, before the driver does.
        // If the texture has changed, the driver would also wait until it is drawn, so waiting here costs no extra time.
        if (mLastReadPart == DRAWN_SINCE_READ)
            GpuFences.Finish();
        else
            GpuFences.EndPart();
        mLastReadPart = GpuFences.CurrentPart;
    }
}

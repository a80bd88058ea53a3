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
    /// <summary>What is drawn at once: the driver's threads begin while this one still sends the rest.</summary>
    private const int LONG = 60;

    private static readonly nint[] mHeld = new nint[HELD];
    private static int mNext;
    private static int mDrawn;

    /// <summary>How many have ended.</summary>
    public static long Parts { get; private set; } = 1;

    /// <summary>Something was drawn, cleared or copied, which belongs to this part.</summary>
    public static void Count()
    {
        if (Gpu.IsSoftware)
            mDrawn++;
    }

    /// <summary>
    /// Ends a long part. To be called before another program or texture is bound: only then does the driver look at what is read,
    /// and it has to do so at once in each part.
    /// </summary>
    public static void EndLongPart()
    {
        if (mDrawn < LONG)
            return;
        GL.Flush();
        EndPart();
    }

    /// <summary>
    /// Ends a part, unless it is empty: what comes now belongs to the next one. To be called wherever the driver would do so by
    /// itself: before something else is drawn into, before something is read that was drawn, and before a texture is written.
    /// </summary>
    public static void EndPart()
    {
        if (mDrawn == 0)
            return;
        mDrawn = 0;
        Parts++;
        mNext = (mNext + 1) % HELD;
        ref nint place = ref mHeld[mNext];
        if (place != 0)
            GL.DeleteSync(place);
        place = GL.FenceSync(GL.SYNC_GPU_COMMANDS_COMPLETE, 0);
    }

    /// <summary>Ends a part, and waits until all of them are drawn.</summary>
    public static void Finish()
    {
        if (!Gpu.IsSoftware)
            return;
        EndPart();
        GL.Finish();
    }

    /// <summary>They went with their window.</summary>
    public static void Forget()
    {
        mDrawn = 0;
        Array.Clear(mHeld);
    }
}

/// <summary>Whether something was drawn, so that the driver may end a part by itself when it is read.</summary>
internal struct Freshness
{
    /// <summary>Within which it was read last; 0 for something that was never drawn.</summary>
    private long mPart;

    /// <summary>It is drawn.</summary>
    public void Begin() => mPart = -1;

    /// <summary>Once a part reads it, the driver lets it do so again.</summary>
    public void EndBeforeReading()
    {
        if (mPart == 0 || mPart == GpuFences.Parts)
            return;
        // The driver would wait now, too.
        if (mPart < 0)
            GpuFences.Finish();
        else
            GpuFences.EndPart();
        mPart = GpuFences.Parts;
    }
}

using System.Collections.Concurrent;

namespace Engine;

/// <summary>
/// Something on the GPU that an asset owns. It goes when its owner is destroyed, or forgotten by everybody; OpenGL
/// deletes it with the next frame, for only the window's thread may speak to it.
/// </summary>
internal abstract class GpuResource
{
    private static readonly ConcurrentQueue<GpuResource> mFreed = new();

    private readonly int mContext = Gpu.Context;
    private bool mIsDeleted;

    protected GpuResource() => Alive++;

    /// <summary>How many there are now, for measurements.</summary>
    public static int Alive { get; private set; }

    ~GpuResource() => mFreed.Enqueue(this);

    /// <summary>It went with its window, and has to be made anew.</summary>
    public bool IsLost => mContext != Gpu.Context;

    public void Free()
    {
        GC.SuppressFinalize(this);
        mFreed.Enqueue(this);
    }

    protected abstract void Delete();

    public static void DeleteFreed()
    {
        while (mFreed.TryDequeue(out GpuResource? resource))
        {
            // One that others own can come twice, by its owner and by the garbage collector.
            if (resource.mIsDeleted)
                continue;
            resource.mIsDeleted = true;
            Alive--;
            if (!resource.IsLost)
                resource.Delete();
        }
    }
}

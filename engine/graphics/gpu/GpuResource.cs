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
            if (resource.IsLost || resource.mIsDeleted)
                continue;
            resource.mIsDeleted = true;
            resource.Delete();
        }
    }
}

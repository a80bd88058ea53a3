using System.Collections.Concurrent;

namespace Engine;

/// <summary>
/// An object on the GPU that belongs to an asset. It is deleted after the asset was destroyed or garbage collected.
/// OpenGL deletes it at the start of the next frame, because only the window's thread may call OpenGL.
/// </summary>
internal abstract class GpuResource
{
    private static readonly ConcurrentQueue<GpuResource> mFreed = new();

    private readonly int mContext = Gpu.Context;
    private bool mIsDeleted;

    protected GpuResource() => AliveCount++;

    /// <summary>The number of existing resources, for measurements.</summary>
    public static int AliveCount { get; private set; }

    ~GpuResource() => mFreed.Enqueue(this);

    /// <summary>True if the resource was lost together with its window, so that its owner must create it again.</summary>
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
            // A resource can be in the queue twice: its owner and the garbage collector can both add it.
            if (resource.mIsDeleted)
                continue;
            resource.mIsDeleted = true;
            AliveCount--;
            if (!resource.IsLost)
                resource.Delete();
        }
    }
}

using Engine;

namespace Kestrun.Com;

/// <summary>
/// The combined meshes of characters. Characters with the same clothes share one mesh, so that it is created only once
/// and many of them are drawn with few calls. A mesh that isn't used any more is removed automatically.
/// </summary>
internal static class CombinedMeshes
{
    private const int MIN_CLEANUP_THRESHOLD = 64;

    /// <summary>The meshes by the IDs of their parts.</summary>
    private static readonly Dictionary<string, WeakReference<Mesh>> mMeshes = [];
    /// <summary>If there are this many entries, unused ones are removed before the next mesh is added.</summary>
    private static int mCleanupThreshold = MIN_CLEANUP_THRESHOLD;

    /// <summary>Returns the combined mesh of these parts.</summary>
    /// <param name="parts">The parts. Their order is that of the renderer's bones.</param>
    public static Mesh Get(List<CombineEntry> parts)
    {
        string key = string.Join(' ', parts.Select(part => part.Mesh.InstanceId));
        if (mMeshes.TryGetValue(key, out WeakReference<Mesh>? known) && known.TryGetTarget(out Mesh? mesh) && mesh != null)
            return mesh;
        if (mMeshes.Count >= mCleanupThreshold)
            RemoveUnusedMeshes();
        mesh = new Mesh { Name = "avatar" };
        mesh.Combine(parts, mergeSubmeshes: false, useTransforms: false);
        mMeshes[key] = new(mesh);
        return mesh;
    }

    private static void RemoveUnusedMeshes()
    {
        // Entries of a dictionary can be removed during the loop.
        foreach ((string key, WeakReference<Mesh> mesh) in mMeshes)
            if (!mesh.TryGetTarget(out _))
                mMeshes.Remove(key);
        // Don't search again before the number of entries has doubled. Otherwise many characters would slow down each new one.
        mCleanupThreshold = mMeshes.Count * 2 + MIN_CLEANUP_THRESHOLD;
    }
}

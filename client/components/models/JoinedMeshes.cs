using Engine;

namespace Kestrun.Com;

/// <summary>
/// The meshes that avatars are drawn as. Those who wear the same share one: it is joined once, and a crowd is drawn in
/// few calls. One that nobody wears any more goes by itself.
/// </summary>
internal static class JoinedMeshes
{
    private static readonly Dictionary<string, WeakReference<Mesh>> mKnown = [];
    private static int mNextCleaning = 64;

    /// <param name="parts">In the order in which their bones will be listed.</param>
    public static Mesh Get(List<CombineEntry> parts)
    {
        string key = string.Join(' ', parts.Select(part => part.Mesh.InstanceId));
        if (mKnown.TryGetValue(key, out WeakReference<Mesh>? known) && known.TryGetTarget(out Mesh? mesh) && mesh != null)
            return mesh;
        if (mKnown.Count >= mNextCleaning)
            Clean();
        mesh = new Mesh { Name = "avatar" };
        mesh.Combine(parts, mergeSubmeshes: false, useTransforms: false);
        mKnown[key] = new(mesh);
        return mesh;
    }

    private static void Clean()
    {
        foreach ((string key, WeakReference<Mesh> mesh) in mKnown)
            if (!mesh.TryGetTarget(out _))
                mKnown.Remove(key);
        mNextCleaning = mKnown.Count * 2 + 64;
    }
}

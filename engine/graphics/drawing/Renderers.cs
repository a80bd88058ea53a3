namespace Engine;

/// <summary>All renderers on active objects, and which of them cameras saw.</summary>
internal static class Renderers
{
    private static readonly List<Renderer> mActive = [];

    /// <summary>The number of the last time that cameras looked.</summary>
    public static int Round { get; private set; } = 1;

    public static void Reset() => mActive.Clear();

    public static void Add(Renderer renderer)
    {
        renderer.ActiveIndex = mActive.Count;
        mActive.Add(renderer);
    }

    /// <summary>The last one takes the place, so that leaving costs the same in a scene of any size.</summary>
    public static void Remove(Renderer renderer)
    {
        int index = renderer.ActiveIndex;
        if ((uint)index >= (uint)mActive.Count || !ReferenceEquals(mActive[index], renderer))
            return;
        mActive[index] = mActive[^1];
        mActive[index].ActiveIndex = index;
        mActive.RemoveAt(mActive.Count - 1);
        renderer.ActiveIndex = -1;
    }

    /// <summary>Collects what throws shadows into a light's view.</summary>
    /// <returns>A number that stays the same as long as the shadows do.</returns>
    public static long CollectCasters(Camera camera, int layers, in Frustum frustum, DrawList list)
    {
        long stamp = 17;
        for (int i = 0; i < mActive.Count; i++)
        {
            Renderer renderer = mActive[i];
            if (!renderer.Enabled || !renderer.CastShadows || (layers & 1 << renderer.SceneObject.Layer) == 0)
                continue;
            try
            {
                long own = renderer.ShadowStamp;
                if (own == 0 || !frustum.Sees(renderer.Bounds))
                    continue;
                stamp = stamp * 31 + own;
                renderer.Collect(camera, list);
            }
            catch (Exception e)
            {
                Guard.Blame(renderer, e);
            }
        }
        return stamp;
    }

    public static void BeginFrame() => Round++;

    /// <summary>Whether a camera has anything in view.</summary>
    public static bool AreSeenBy(Camera camera)
    {
        int mask = camera.CullingMask;
        var frustum = new Frustum(camera.View * camera.Projection);
        foreach (Renderer renderer in mActive)
        {
            if (!renderer.Enabled || (mask & 1 << renderer.SceneObject.Layer) == 0)
                continue;
            try
            {
                if (frustum.Sees(renderer.Bounds))
                    return true;
            }
            catch (Exception e)
            {
                Guard.Blame(renderer, e);
            }
        }
        return false;
    }

    public static void Look(Camera camera, in Frustum frustum, DrawList? list)
    {
        int mask = camera.CullingMask;
        for (int i = 0; i < mActive.Count; i++)
        {
            Renderer renderer = mActive[i];
            if (!renderer.Enabled || (mask & 1 << renderer.SceneObject.Layer) == 0)
                continue;
            try
            {
                if (!frustum.Sees(renderer.Bounds))
                    continue;
                renderer.SeenRound = Round;
                if (list is not null)
                    renderer.Collect(camera, list);
            }
            catch (Exception e)
            {
                Guard.Blame(renderer, e);
            }
        }
    }
}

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

    /// <summary>Those that throw shadows, on some layers.</summary>
    /// <param name="toLight">From the world to the light's view, which looks along its z axis.</param>
    public static void FindCasters(int layers, in Matrix4x4 toLight, List<ShadowCaster> into)
    {
        into.Clear();
        foreach (Renderer renderer in mActive)
        {
            if (!renderer.Enabled || !renderer.CastShadows || (layers & 1 << renderer.SceneObject.Layer) == 0)
                continue;
            try
            {
                if (renderer.ShadowStamp is not 0 and var stamp)
                {
                    Bounds box = renderer.BoundsInFrame.Transform(toLight);
                    into.Add(new(renderer, ShadowWindow.Of(box), box.Min.Z, stamp));
                }
            }
            catch (Exception e)
            {
                Guard.Blame(renderer, e);
            }
        }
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
                if (frustum.Sees(renderer.BoundsInFrame))
                    return true;
            }
            catch (Exception e)
            {
                Guard.Blame(renderer, e);
            }
        }
        return false;
    }

    /// <param name="frustum">What of it is in view is remembered as seen; null for everything, which then isn't.</param>
    /// <param name="part">What goes into the list, where that isn't all that is seen.</param>
    public static void Look(Camera camera, Frustum? frustum, DrawList? list, Frustum? part = null)
    {
        Frustum view = frustum.GetValueOrDefault(), drawn = part.GetValueOrDefault();
        int mask = camera.CullingMask;
        for (int i = 0; i < mActive.Count; i++)
        {
            Renderer renderer = mActive[i];
            if (!renderer.Enabled || (mask & 1 << renderer.SceneObject.Layer) == 0)
                continue;
            try
            {
                if (frustum.HasValue)
                {
                    if (!view.Sees(renderer.BoundsInFrame))
                        continue;
                    renderer.SeenRound = Round;
                }
                if (list is not null && (part is null || drawn.Sees(renderer.BoundsInFrame)))
                    renderer.Collect(camera, list);
            }
            catch (Exception e)
            {
                Guard.Blame(renderer, e);
            }
        }
    }
}

namespace Engine;

/// <summary>All renderers on active objects, and the search for those that a camera sees.</summary>
internal static class Renderers
{
    private static readonly List<Renderer> mActive = [];

    /// <summary>The number of the current frame. A renderer stores this number when a camera sees it.</summary>
    public static int Round { get; private set; } = 1;

    public static void Reset() => mActive.Clear();

    public static void Add(Renderer renderer)
    {
        renderer.ActiveIndex = mActive.Count;
        mActive.Add(renderer);
    }

    /// <summary>
    /// Removes a renderer. The last renderer moves into the gap, so that this takes the same time in a scene of any
    /// size.
    /// </summary>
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

    /// <summary>Finds the renderers on the given layers that cast shadows.</summary>
    /// <param name="toLight">
    /// The matrix from world space to the light's space, in which the light shines along the z axis.
    /// </param>
    public static void FindShadowCasters(int layers, in Matrix4x4 toLight, List<ShadowCaster> result)
    {
        result.Clear();
        foreach (Renderer renderer in mActive)
        {
            if (!renderer.Enabled || !renderer.CastShadows || !IsOnLayers(renderer, layers))
                continue;
            try
            {
                // Renderers without a shadow, such as particles, have the version 0.
                long version = renderer.ShadowVersion;
                if (version == 0)
                    continue;
                Bounds box = renderer.CachedBounds.Transform(toLight);
                result.Add(new(renderer, ShadowArea.From(box), box.Min.Z, version));
            }
            catch (Exception e)
            {
                Guard.HandleFailure(renderer, e);
            }
        }
    }

    private static bool IsOnLayers(Renderer renderer, int layers) => (layers & 1 << renderer.SceneObject.Layer) != 0;

    public static void BeginFrame() => Round++;

    /// <summary>True if any renderer is in view of a camera.</summary>
    public static bool IsAnyInView(Camera camera)
    {
        int layers = camera.CullingMask;
        var frustum = new Frustum(camera.View * camera.Projection);
        foreach (Renderer renderer in mActive)
        {
            if (!renderer.Enabled || !IsOnLayers(renderer, layers))
                continue;
            try
            {
                if (frustum.Intersects(renderer.CachedBounds))
                    return true;
            }
            catch (Exception e)
            {
                Guard.HandleFailure(renderer, e);
            }
        }
        return false;
    }

    /// <summary>Marks the renderers in view as visible, and adds them to a list if there is one.</summary>
    /// <param name="frustum">The space in view. If it is null, all renderers are added to the list, but none is marked.</param>
    /// <param name="drawnPart">A part of this space. If it isn't null, only the renderers in it are added to the list.</param>
    public static void MarkAndCollectVisible(Camera camera, Frustum? frustum, DrawList? list, Frustum? drawnPart = null)
    {
        // Copy both values once, and not again for each renderer.
        Frustum view = frustum.GetValueOrDefault(), drawn = drawnPart.GetValueOrDefault();
        int layers = camera.CullingMask;
        for (int i = 0; i < mActive.Count; i++)
        {
            Renderer renderer = mActive[i];
            if (!renderer.Enabled || !IsOnLayers(renderer, layers))
                continue;
            try
            {
                if (frustum.HasValue)
                {
                    if (!view.Intersects(renderer.CachedBounds))
                        continue;
                    // Renderer.IsVisible is true after this.
                    renderer.LastSeenRound = Round;
                }
                bool isDrawn = list is not null && (drawnPart is null || drawn.Intersects(renderer.CachedBounds));
                if (isDrawn)
                    renderer.AddToDrawList(camera, list!);
            }
            catch (Exception e)
            {
                Guard.HandleFailure(renderer, e);
            }
        }
    }
}

namespace Engine;

/// <summary>
/// Settles all layouts that changed, together: widths from the inside out and back, then heights, which may depend on
/// them. So one pass is enough, however deep they are nested.
/// </summary>
internal static class LayoutPass
{
    private static readonly Comparison<Layout> mOuterFirst = (a, b) => a.Depth.CompareTo(b.Depth);

    private static readonly List<Layout> mLayouts = [];
    private static readonly List<Layout> mOrdered = [];

    public static void Add(Layout layout) => mLayouts.Add(layout);
    public static void Remove(Layout layout) => mLayouts.Remove(layout);

    /// <summary>An element wants another size: the layouts around it place theirs anew.</summary>
    public static void MarkAround(Transform element)
    {
        for (Transform? at = element.Parent; at is not null; at = at.Parent)
        {
            if (at.SceneObject.GetComponent<Layout>() is not { } layout)
                return;
            layout.MarkDirty();
        }
    }

    /// <summary>Whether a layout around an element gives it its size.</summary>
    public static bool IsPlaced(Transform element) =>
        element.Parent is { } parent && parent.SceneObject.GetComponent<Layout>() is { Enabled: true }
        && element.SceneObject.GetComponent<LayoutElement>() is not { Enabled: true, Ignore: true };

    public static void Run()
    {
        bool any = false;
        foreach (Layout layout in mLayouts)
        {
            if (!layout.Enabled || !layout.HasChanged())
                continue;
            any = true;
            MarkAround(layout.Transform);
        }
        if (!any)
            return;

        mOrdered.Clear();
        foreach (Layout layout in mLayouts)
        {
            if (!layout.Enabled)
                continue;
            layout.Prepare();
            mOrdered.Add(layout);
        }
        mOrdered.Sort(mOuterFirst);
        for (int axis = 0; axis < 2; axis++)
        {
            for (int i = mOrdered.Count - 1; i >= 0; i--)
                mOrdered[i].Measure(axis);
            foreach (Layout layout in mOrdered)
                layout.Settle(axis);
        }
        foreach (Layout layout in mOrdered)
        {
            layout.IsDirty = false;
            layout.Remember();
        }
        // Closed windows must not live on here.
        mOrdered.Clear();
    }
}

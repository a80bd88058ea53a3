namespace Engine;

/// <summary>
/// Updates all layouts together. First measures the widths from the innermost layout to the outermost one, and sets
/// them in the opposite order. Then does the same for the heights, which can depend on the widths. So one pass is
/// enough, however deeply the layouts are nested.
/// </summary>
internal static class LayoutPass
{
    private static readonly Comparison<Layout> mOuterFirst = (a, b) => a.Depth.CompareTo(b.Depth);

    private static readonly List<Layout> mLayouts = [];
    private static readonly List<Layout> mOrdered = [];

    public static void Add(Layout layout) => mLayouts.Add(layout);
    public static void Remove(Layout layout) => mLayouts.Remove(layout);

    /// <summary>
    /// Makes the layouts around an element place their children again, because the element's preferred size has
    /// changed. Stops at the first ancestor without a layout.
    /// </summary>
    public static void MarkParentsDirty(Transform element)
    {
        for (Transform? ancestor = element.Parent; ancestor is not null; ancestor = ancestor.Parent)
        {
            if (ancestor.SceneObject.GetComponent<Layout>() is not { } layout)
                return;
            layout.MarkDirty();
        }
    }

    /// <summary>Returns true if the layout of an element's parent sets the size of the element.</summary>
    public static bool IsSizedByParent(Transform element)
    {
        bool hasLayoutAround = element.Parent?.SceneObject.GetComponent<Layout>() is { Enabled: true };
        bool isIgnored = element.SceneObject.GetComponent<LayoutElement>() is { Enabled: true, Ignore: true };
        return hasLayoutAround && !isIgnored;
    }

    /// <summary>Updates all layouts if any of them has changed.</summary>
    public static void Run()
    {
        bool hasChanges = false;
        foreach (Layout layout in mLayouts)
        {
            if (!layout.Enabled)
                continue;
            layout.CheckForChanges();
            if (!layout.IsDirty)
                continue;
            hasChanges = true;
            MarkParentsDirty(layout.Transform);
        }
        if (!hasChanges)
            return;

        mOrdered.Clear();
        foreach (Layout layout in mLayouts)
        {
            if (!layout.Enabled)
                continue;
            layout.CollectChildren();
            mOrdered.Add(layout);
        }
        mOrdered.Sort(mOuterFirst);

        // First the widths, then the heights, because the height of a text depends on its width. A layout is measured
        // after the layouts inside it, and arranged before them.
        for (int axis = 0; axis < 2; axis++)
        {
            for (int i = mOrdered.Count - 1; i >= 0; i--)
                mOrdered[i].Measure(axis);
            foreach (Layout layout in mOrdered)
                layout.ApplyLayout(axis);
        }

        foreach (Layout layout in mOrdered)
        {
            layout.IsDirty = false;
            layout.RememberState();
        }
        // Empty the list, because it would keep closed windows in memory.
        mOrdered.Clear();
    }
}

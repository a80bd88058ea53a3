namespace Engine;

/// <summary>An element whose preferred size depends on its content, such as a text.</summary>
internal interface ILayoutContent
{
    float PreferredWidth { get; }
    /// <summary>The height that the content needs at the current width.</summary>
    float PreferredHeight { get; }
}

/// <summary>
/// The length that an element requests along one axis (0 is horizontal, 1 is vertical), the minimum length, and the
/// element's share of the remaining room.
/// </summary>
internal readonly record struct LayoutSize(float Min, float Preferred, float Flexible)
{
    /// <summary>
    /// Returns the sizes from an element's <see cref="LayoutElement"/>. If it has no preferred size there, its own
    /// layout or its content determines it, and otherwise its current size.
    /// </summary>
    public static LayoutSize Calculate(RectTransform element, int axis)
    {
        // -1 means that a size isn't known yet.
        float min = -1, preferred = -1, flexible = 0;
        if (element.SceneObject.GetComponent<LayoutElement>() is { Enabled: true } settings)
        {
            min = axis == 0 ? settings.MinWidth : settings.MinHeight;
            preferred = axis == 0 ? settings.PreferredWidth : settings.PreferredHeight;
            flexible = Math.Max(0, axis == 0 ? settings.FlexibleWidth : settings.FlexibleHeight);
        }

        if (preferred < 0)
        {
            Layout? layout = element.SceneObject.GetComponent<Layout>();
            if (layout is { Enabled: true } && layout.IsSizedByContent(axis))
                preferred = layout.MeasuredSize[axis];
        }
        if (preferred < 0 && element.SceneObject.GetComponent<ILayoutContent>() is { } content)
        {
            preferred = axis == 0 ? content.PreferredWidth : content.PreferredHeight;
            // A text can be narrower than it prefers to be, because its lines wrap.
            if (min < 0 && axis == 0)
                min = 0;
        }
        // An element without content keeps its current size, unless it only takes a share of the remaining room.
        if (preferred < 0)
            preferred = flexible > 0 ? Math.Max(min, 0) : element.Rect.Size[axis];

        preferred = Math.Max(preferred, min);
        return new LayoutSize(min < 0 ? preferred : min, preferred, flexible);
    }
}

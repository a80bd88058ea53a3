namespace Engine;

/// <summary>An element whose content says how large it wants to be.</summary>
internal interface ILayoutContent
{
    float PreferredWidth { get; }
    /// <summary>At the width that it has now.</summary>
    float PreferredHeight { get; }
}

/// <summary>The length that an element wants along one axis (0 across, 1 up), and what it puts up with.</summary>
internal readonly record struct LayoutSize(float Min, float Preferred, float Flexible)
{
    public static LayoutSize Of(RectTransform element, int axis)
    {
        float min = -1, preferred = -1, flexible = 0;
        if (element.SceneObject.GetComponent<LayoutElement>() is { Enabled: true } wish)
        {
            min = axis == 0 ? wish.MinWidth : wish.MinHeight;
            preferred = axis == 0 ? wish.PreferredWidth : wish.PreferredHeight;
            flexible = Math.Max(0, axis == 0 ? wish.FlexibleWidth : wish.FlexibleHeight);
        }
        if (preferred < 0 && element.SceneObject.GetComponent<Layout>() is { Enabled: true } inner && inner.Fits(axis))
            preferred = inner.Measured[axis];
        if (preferred < 0 && element.SceneObject.GetComponent<ILayoutContent>() is { } content)
        {
            preferred = axis == 0 ? content.PreferredWidth : content.PreferredHeight;
            if (min < 0 && axis == 0)
                min = 0;
        }
        if (preferred < 0)
            preferred = flexible > 0 ? Math.Max(min, 0) : element.Rect.Size[axis];
        preferred = Math.Max(preferred, min);
        return new LayoutSize(min < 0 ? preferred : min, preferred, flexible);
    }
}

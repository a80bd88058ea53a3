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
    public static LayoutSize Calculate(RectTransform element, int axis)
    {
        float min = -1, preferred = -1, flexible = 0;
        if (element.SceneObject.GetComponent<LayoutElement>() is { Enabled: true } wanted)
        {
            min = axis == 0 ? wanted.MinWidth : wanted.MinHeight;
            preferred = axis == 0 ? wanted.PreferredWidth : wanted.PreferredHeight;
            flexible = Math.Max(0, axis == 0 ? wanted.FlexibleWidth : wanted.FlexibleHeight);
        }
        if (preferred < 0 && element.SceneObject.GetComponent<Layout>() is { Enabled: true } inner && inner.FitsContent(axis))
            preferred = inner.MeasuredSize[axis];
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

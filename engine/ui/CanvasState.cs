namespace Engine;

/// <summary>
/// The opacity, the visible area and the pointer setting that an element inherits from the groups and masks around it.
/// </summary>
internal record struct CanvasState(float Alpha, bool ReceivesPointer, Rect Clip)
{
    private const float FAR = 1e7f;

    public static readonly Rect NoClip = new(-FAR, -FAR, FAR * 2, FAR * 2);
    public static readonly CanvasState Default = new(Alpha: 1, ReceivesPointer: true, NoClip);

    /// <summary>Returns the state of a group's object and of everything inside it.</summary>
    public readonly CanvasState Within(CanvasGroup group)
    {
        CanvasState outer = group.IgnoreParentGroups ? Default with { Clip = Clip } : this;
        float alpha = outer.Alpha * Math.Clamp(group.Alpha, 0, 1);
        return outer with { Alpha = alpha, ReceivesPointer = outer.ReceivesPointer && group.BlocksPointer };
    }

    /// <summary>
    /// Returns the state of elements inside a mask. The mask's area is rounded to whole pixels of the render target.
    /// </summary>
    public readonly CanvasState Within((Vector2 Min, Vector2 Max) mask)
    {
        float left = Math.Max(Clip.XMin, MathF.Round(mask.Min.X));
        float bottom = Math.Max(Clip.YMin, MathF.Round(mask.Min.Y));
        float right = Math.Min(Clip.XMax, MathF.Round(mask.Max.X));
        float top = Math.Min(Clip.YMax, MathF.Round(mask.Max.Y));
        return this with { Clip = new Rect(left, bottom, Math.Max(0, right - left), Math.Max(0, top - bottom)) };
    }
}

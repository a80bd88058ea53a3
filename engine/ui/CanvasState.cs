namespace Engine;

/// <summary>
/// The opacity, the visible area and the pointer setting that an element inherits from the groups and masks around it.
/// </summary>
internal record struct CanvasState(float Alpha, bool ReceivesPointer, Rect Clip)
{
    private const float FAR = 1e7f;

    public static readonly Rect NoClip = new(-FAR, -FAR, FAR * 2, FAR * 2);
    public static readonly CanvasState Default = new(1, true, NoClip);

    public readonly CanvasState Within(CanvasGroup group)
    {
        CanvasState outer = group.IgnoreParentGroups ? Default with { Clip = Clip } : this;
        float alpha = outer.Alpha * Math.Clamp(group.Alpha, 0, 1);
        return outer with { Alpha = alpha, ReceivesPointer = outer.ReceivesPointer && group.BlocksPointer };
    }

    /// <summary>
    /// Returns the state of elements inside a mask. The mask's area is rounded to whole pixels of the render target.
    /// </summary>
    public readonly CanvasState Within((Vector2 Min, Vector2 Max) cut)
    {
        (Vector2 min, Vector2 max) = cut;
        float left = Math.Max(Clip.XMin, MathF.Round(min.X)), low = Math.Max(Clip.YMin, MathF.Round(min.Y));
        float right = Math.Min(Clip.XMax, MathF.Round(max.X)), high = Math.Min(Clip.YMax, MathF.Round(max.Y));
        return this with { Clip = new Rect(left, low, Math.Max(0, right - left), Math.Max(0, high - low)) };
    }
}

namespace Engine;

/// <summary>What an element takes over from the groups and masks around it.</summary>
internal record struct CanvasState(float Alpha, bool TakesPointer, Rect Clip)
{
    private const float FAR = 1e7f;

    public static readonly Rect Everywhere = new(-FAR, -FAR, FAR * 2, FAR * 2);
    public static readonly CanvasState Open = new(1, true, Everywhere);

    public readonly CanvasState Within(CanvasGroup group)
    {
        CanvasState outer = group.IgnoreParentGroups ? Open with { Clip = Clip } : this;
        float alpha = outer.Alpha * Math.Clamp(group.Alpha, 0, 1);
        return outer with { Alpha = alpha, TakesPointer = outer.TakesPointer && group.BlocksPointer };
    }

    /// <summary>Cut to a further rectangle, in whole pixels of the target.</summary>
    public readonly CanvasState Within((Vector2 Min, Vector2 Max) cut)
    {
        (Vector2 min, Vector2 max) = cut;
        float left = Math.Max(Clip.XMin, MathF.Round(min.X)), low = Math.Max(Clip.YMin, MathF.Round(min.Y));
        float right = Math.Min(Clip.XMax, MathF.Round(max.X)), high = Math.Min(Clip.YMax, MathF.Round(max.Y));
        return this with { Clip = new Rect(left, low, Math.Max(0, right - left), Math.Max(0, high - low)) };
    }
}

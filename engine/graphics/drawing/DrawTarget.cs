namespace Engine;

/// <summary>The texture or window that is currently drawn to, and the area in it.</summary>
internal static class DrawTarget
{
    /// <summary>The area that is used for a target if none is given; see <see cref="SetDefaultArea"/>.</summary>
    private static (RenderTexture? Target, Rect Area)? mDefaultArea;

    public static RenderTexture? Current { get; private set; }

    /// <summary>The width and height of the area that is drawn to, in pixels.</summary>
    public static (int Width, int Height) Size { get; private set; }
    /// <summary>The lower left corner of the area that is drawn to, in pixels.</summary>
    public static (int X, int Y) Corner { get; private set; }

    /// <param name="color">The texture to draw into; null for the window.</param>
    /// <param name="depth">The texture whose depth buffer is used; null for the target's own.</param>
    /// <param name="area">The area to draw to, in pixels from the lower left; null for the whole target.</param>
    public static void Set(RenderTexture? color, RenderTexture? depth = null, Rect? area = null)
    {
        color = color.OrNull();
        Current = color;
        // While a camera's image hooks run, drawing into its target only covers the camera's area.
        if (area == null && mDefaultArea is { } defaultArea && ReferenceEquals(defaultArea.Target, color))
            area = defaultArea.Area;
        Rect rect = area ?? new Rect(0, 0, color?.Width ?? Screen.Width, color?.Height ?? Screen.Height);
        Size = ((int)rect.Width, (int)rect.Height);
        Corner = ((int)rect.X, (int)rect.Y);
        if (!Gpu.IsReady)
            return;

        if (color is null)
            Gpu.BindFramebuffer(0);
        else
            color.GpuTarget.BindForDrawing(depth.OrNull()?.GpuTarget);
        Gpu.SetViewport(Corner.X, Corner.Y, Size.Width, Size.Height);
        Gpu.SetScissor(null);
    }

    /// <summary>
    /// Sets the area that <see cref="Set"/> uses for a target if its caller gives no area. This applies while image
    /// hooks (<see cref="Behaviour.OnImage"/>) run: a hook that draws into the camera's target then only covers the
    /// camera's part of it.
    /// </summary>
    /// <returns>The previous value. Restore it afterwards, because a hook may let another camera draw.</returns>
    public static (RenderTexture? Target, Rect Area)? SetDefaultArea((RenderTexture? Target, Rect Area)? area)
    {
        (RenderTexture?, Rect)? previous = mDefaultArea;
        mDefaultArea = area;
        return previous;
    }

    public static void Clear(bool depth, bool color, Color background, Rect? area = null)
    {
        if (!Gpu.IsReady)
            return;
        // Clearing ignores the viewport, but not the scissor rectangle.
        if (area is { } a)
            Gpu.SetScissor(((int)a.X, (int)a.Y, (int)a.Width, (int)a.Height));
        Gpu.Clear(depth, color, background);
        Gpu.SetScissor(null);
    }
}

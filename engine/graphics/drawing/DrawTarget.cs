namespace Engine;

/// <summary>Where drawing goes: the window or a texture, and the part of it.</summary>
internal static class DrawTarget
{
    private static (RenderTexture? Target, Rect Area)? mReserved;

    public static RenderTexture? Color { get; private set; }

    /// <summary>Width and height of the part that is drawn to, in pixels.</summary>
    public static (int Width, int Height) Size { get; private set; }
    /// <summary>Where that part begins, from the lower left.</summary>
    public static (int X, int Y) Corner { get; private set; }

    /// <param name="depth">Whose depth buffer to draw by; null for the target's own.</param>
    /// <param name="area">In pixels from the lower left; null for all of it.</param>
    public static void Set(RenderTexture? color, RenderTexture? depth = null, Rect? area = null)
    {
        if (color == null)
            color = null;
        Color = color;
        if (area == null && mReserved is { } r && ReferenceEquals(r.Target, color))
            area = r.Area;
        Rect rect = area ?? new Rect(0, 0, color?.Width ?? Screen.Width, color?.Height ?? Screen.Height);
        (Size, Corner) = (((int)rect.Width, (int)rect.Height), ((int)rect.X, (int)rect.Y));
        if (!Gpu.IsReady)
            return;

        if (color is null)
            Gpu.BindFramebuffer(0);
        else
            color.Target.BindForDrawing(depth == null ? null : depth.Target);
        Gpu.SetViewport(Corner.X, Corner.Y, Size.Width, Size.Height);
        Gpu.SetScissor(null);
    }

    /// <summary>
    /// While a camera's picture goes through its image hooks, the camera's own target means the part that it covers.
    /// </summary>
    /// <returns>What was reserved before, to be given back afterwards: a hook may let another camera draw.</returns>
    public static (RenderTexture? Target, Rect Area)? Reserve((RenderTexture? Target, Rect Area)? part)
    {
        (RenderTexture?, Rect)? before = mReserved;
        mReserved = part;
        return before;
    }

    public static void Clear(bool depth, bool color, Color background, Rect? area = null)
    {
        if (!Gpu.IsReady)
            return;
        // Clearing knows no viewport.
        if (area is { } a)
            Gpu.SetScissor(((int)a.X, (int)a.Y, (int)a.Width, (int)a.Height));
        Gpu.Clear(depth, color, background);
        Gpu.SetScissor(null);
    }
}

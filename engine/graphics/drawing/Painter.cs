namespace Engine;

/// <summary>
/// Draws by hand, in the order of the calls, what isn't in the cameras' lists: screen canvases above all. Without a
/// window its calls do nothing.
/// </summary>
internal static class Painter
{
    private static readonly DrawList mList = new();
    private static Rect? mScissor;

    /// <summary>Begins to draw into a texture or the window (null), in its pixels from the lower left.</summary>
    public static void Begin(RenderTexture? target)
    {
        DrawTarget.Set(target);
        mList.Begin(default, Vector3.UnitZ, orthographic: true);
        mScissor = null;
    }

    /// <summary>Limits what follows to a rectangle in pixels of the target; null for all of it.</summary>
    public static void SetScissor(Rect? pixels) => mScissor = pixels;

    /// <summary>Draws a run of a buffer's indices.</summary>
    /// <param name="texture">Takes the place of the material's "_MainTex": one material serves many pictures.</param>
    public static void Draw(DrawBuffer buffer, int first, int count, in Matrix4x4 transform, Material material,
        Texture? texture)
    {
        if (Gpu.IsReady)
            mList.Add(buffer, first, count, transform, default, material, 0, texture, mScissor);
    }

    /// <summary>Everything since <see cref="Begin"/> is drawn now.</summary>
    public static void End()
    {
        if (!Gpu.IsReady || mList.Count == 0)
            return;
        (int width, int height) = DrawTarget.Size;
        CameraBlock block = CameraBlock.Flat(width, height);
        // What is turned out of the picture's plane still shows, up to a depth as large as any window.
        const float DEPTH = 10000;
        block.ViewProjection = block.Projection = new Matrix4x4(
            2f / width, 0, 0, 0,
            0, 2f / height, 0, 0,
            0, 0, 1 / DEPTH, 0,
            -1, -1, 0, 1);
        CameraRenderer.Use(block);
        mList.Upload();
        mList.Draw(overAll: true);
        Gpu.SetScissor(null);
    }
}

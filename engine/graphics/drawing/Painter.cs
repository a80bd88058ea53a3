namespace Engine;

/// <summary>
/// Draws what isn't in the list of a camera, mainly screen canvases, in the order of the calls. Without a window it
/// does nothing.
/// </summary>
internal static class Painter
{
    private static readonly DrawList mList = new();
    private static Rect? mScissor;

    /// <summary>Starts drawing into a texture or the window (null). Positions are pixels from the lower left.</summary>
    public static void Begin(RenderTexture? target)
    {
        DrawTarget.Set(target);
        mList.Begin(eye: default, forward: Vector3.UnitZ, orthographic: true);
        mScissor = null;
    }

    /// <summary>Limits the following calls to a rectangle in pixels of the target; null removes the limit.</summary>
    public static void SetScissor(Rect? pixels) => mScissor = pixels;

    /// <summary>Draws a range of a buffer's indices.</summary>
    /// <param name="texture">
    /// Replaces the material's "_MainTex", so that many textures can share a material; null keeps it.
    /// </param>
    public static void Draw(DrawBuffer buffer, int first, int count, in Matrix4x4 transform, Material material,
        Texture? texture)
    {
        if (Gpu.IsReady)
            mList.Add(buffer, first, count, transform, center: default, material, order: 0, texture, mScissor);
    }

    /// <summary>Draws everything that was added since <see cref="Begin"/>.</summary>
    public static void End()
    {
        if (!Gpu.IsReady || mList.Count == 0)
            return;
        (int width, int height) = DrawTarget.Size;
        CameraBlock block = CameraBlock.CreateFlat(width, height);
        // Elements that are rotated out of the screen's plane stay visible up to this depth, which is larger than any
        // window.
        const float DEPTH = 10000;
        block.ViewProjection = block.Projection = new Matrix4x4(
            2f / width, 0, 0, 0,
            0, 2f / height, 0, 0,
            0, 0, 1 / DEPTH, 0,
            -1, -1, 0, 1);
        CameraRenderer.SetCameraBlock(block);
        mList.Upload();
        mList.Draw(onTop: true);
        Gpu.SetScissor(null);
    }
}

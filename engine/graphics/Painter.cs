namespace Engine;

/// <summary>
/// Draws by hand, in the order of the calls, what isn't in the cameras' lists: screen canvases above all. Without a
/// window its calls do nothing.
/// </summary>
internal static class Painter
{
    /// <summary>Begins to draw into a texture or the window (null), in its pixels from the lower left.</summary>
    public static void Begin(RenderTexture? target) => throw new NotImplementedException();

    /// <summary>Limits what follows to a rectangle in pixels of the target; null for all of it.</summary>
    public static void SetScissor(Rect? pixels) => throw new NotImplementedException();

    /// <summary>Draws a run of a buffer's indices.</summary>
    /// <param name="texture">Takes the place of the material's "_MainTex", so that one material serves many pictures.</param>
    public static void Draw(DrawBuffer buffer, int first, int count, in Matrix4x4 transform, Material material, Texture? texture) =>
        throw new NotImplementedException();

    public static void End() => throw new NotImplementedException();
}

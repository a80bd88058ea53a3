namespace Engine;

/// <summary>A rectangular part of a texture, in pixels from the lower left.</summary>
/// <param name="border">
/// The widths of the left, bottom, right and top borders, which stay the same when a sliced sprite is stretched.
/// </param>
/// <param name="pivot">The sprite's anchor point, from 0 to 1 across the rectangle.</param>
public sealed class Sprite(
    Texture texture, Rect rect, Vector4 border = default, Vector2? pivot = null, float pixelsPerUnit = 100)
    : EngineObject
{
    public Texture Texture { get; } = texture;
    public Rect Rect { get; } = rect;
    public Vector4 Border { get; } = border;
    public Vector2 Pivot { get; } = pivot ?? new(0.5f, 0.5f);
    public float PixelsPerUnit { get; } = pixelsPerUnit;
}

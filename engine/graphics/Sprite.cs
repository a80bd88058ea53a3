namespace Engine;

/// <summary>A rectangle of a texture, in pixels from its lower left.</summary>
/// <param name="border">Left, bottom, right and top widths that keep their size when the sprite is sliced.</param>
/// <param name="pivot">From 0 to 1 in the rectangle.</param>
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

namespace Engine;

/// <summary>Shows a texture, such as the image of a camera.</summary>
public sealed class RawImage : Graphic
{
    private Texture? mTexture;
    private Rect mUVRect = new(0, 0, 1, 1);

    public Texture? Texture { get => mTexture; set => Change(ref mTexture, value); }
    /// <summary>
    /// The part of the texture that is shown. The range from 0 to 1 is the whole texture. Outside this range the
    /// texture repeats if its settings allow that.
    /// </summary>
    public Rect UVRect { get => mUVRect; set => Change(ref mUVRect, value); }
    public override Texture? MainTexture => mTexture;

    protected override void OnFillMesh(VertexBuilder builder) => builder.AddQuad(Rect.Rect, mUVRect, Color);

    internal override PixelSnap GetPixelSnap(float scale, out Vector2 origin)
    {
        origin = default;
        return PixelSnap.Corners;
    }
}

namespace Engine;

/// <summary>A texture as it is, such as what a camera drew.</summary>
public sealed class RawImage : Graphic
{
    private Texture? mTexture;
    private Rect mUVRect = new(0, 0, 1, 1);

    public Texture? Texture { get => mTexture; set => Change(ref mTexture, value); }
    /// <summary>The part that is shown; beyond 0 to 1 the texture repeats where it is set to.</summary>
    public Rect UVRect { get => mUVRect; set => Change(ref mUVRect, value); }
    public override Texture? MainTexture => mTexture;

    protected override void OnFillMesh(VertexBuilder builder) => builder.AddQuad(Rect.Rect, mUVRect, Color);

    internal override PixelSnap SnapAt(float scale, out Vector2 origin)
    {
        origin = default;
        return PixelSnap.Corners;
    }
}

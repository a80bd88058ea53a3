using Engine;

namespace Kestrun.UI;

/// <summary>Draws the pictures of a <see cref="KxLinkText"/>.</summary>
public sealed class KxSpriteGraphic : Graphic
{
    private Mesh? mMesh;

    public SpriteAsset? spriteAsset;

    public Texture? mainTexture => MainTexture;
    public Mesh? mesh { set => mMesh = value; }

    public override Texture? MainTexture => spriteAsset?.texSource;

    protected override void OnFillMesh(VertexBuilder builder) { }
}

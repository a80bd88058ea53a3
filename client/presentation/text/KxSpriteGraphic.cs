using System.Numerics;
using Engine;

namespace Kestrun.UI;

/// <summary>
/// Draws the images of a <see cref="KxLinkText"/>. The two components must have the same rectangle and pivot. Without a
/// text, this component draws its whole texture.
/// </summary>
public sealed class KxSpriteGraphic : Graphic
{
    private Mesh? mMesh;

    public SpriteAsset? spriteAsset;

    [Given] public Texture? mainTexture => MainTexture;

    /// <summary>Sets the mesh to draw. This object destroys it when it is no longer needed.</summary>
    public Mesh? mesh
    {
        set
        {
            DestroyMesh();
            mMesh = value;
            MarkDirty();
        }
    }

    public override Texture? MainTexture => spriteAsset?.texSource;

    public void DestroyMesh()
    {
        EngineObject.Destroy(mMesh);
        mMesh = null;
    }

    protected override void OnFillMesh(VertexBuilder builder)
    {
        if (mMesh == null)
        {
            builder.AddQuad(Rect.Rect, new Rect(0, 0, 1, 1), Color);
            return;
        }
        Vector2[] coordinates = mMesh.GetCoordinates(0);
        for (int i = 0; i < mMesh.VertexCount; i++)
            builder.Vertices.Add(new() { Position = mMesh.Positions[i], Coordinates = coordinates[i], Color = Color });
        builder.Indices.AddRange(mMesh.GetTriangles(0));
    }

    protected override void OnDestroyed()
    {
        DestroyMesh();
        base.OnDestroyed();
    }
}

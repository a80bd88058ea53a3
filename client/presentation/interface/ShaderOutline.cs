using System.Numerics;
using Engine;

namespace Kestrun.UI;

/// <summary>
/// Prepares text for a shader that draws outlines. Each vertex contains the outline's colour and size, and the corners of
/// its glyph in the font's texture. The shader needs these so that it doesn't read parts of neighbouring glyphs.
/// </summary>
public sealed class ShaderOutline : MeshEffect
{
    /// <summary>Each glyph consists of two triangles with three vertices each.</summary>
    private const int QUAD_VERTICES = 6;

    private static readonly List<UIVertex> uiVerts = [];

    private Color mEffectColor = Color.Black;
    private float mOutlineSize = 1;

    public Color effectColor
    {
        get => mEffectColor;
        set
        {
            mEffectColor = value;
            MarkGraphicDirty();
        }
    }

    public float outlineSize
    {
        get => mOutlineSize;
        set
        {
            mOutlineSize = value;
            MarkGraphicDirty();
        }
    }

    public override void ModifyMesh(VertexBuilder builder)
    {
        if (!IsActiveAndEnabled)
            return;
        builder.GetTriangleStream(uiVerts);
        for (int i = 0; i + QUAD_VERTICES <= uiVerts.Count; i += QUAD_VERTICES)
            AddOutlineData(i);
        builder.SetTriangleStream(uiVerts);
    }

    private void AddOutlineData(int start)
    {
        // The first vertex of each triangle. These are two opposite corners of the glyph.
        Vector2 left = uiVerts[start].Coordinates;
        Vector2 right = uiVerts[start + 3].Coordinates;
        if (left.X > right.X)
            (left, right) = (right, left);
        for (int i = start; i < start + QUAD_VERTICES; i++)
        {
            // The shader reads the colour, the size and the corners of the glyph from these fields.
            uiVerts[i] = uiVerts[i] with
            {
                Normal = new Vector3(mEffectColor.R, mEffectColor.G, mEffectColor.B),
                Coordinates1 = new Vector2(mOutlineSize),
                Tangent = new Vector4(left, right.X, right.Y),
            };
        }
    }
}

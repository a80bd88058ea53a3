using System.Numerics;
using Engine;

namespace Kestrun.UI;

/// <summary>
/// Lets a shader outline text: each vertex carries the outline's colour and size and the corners of its glyph in the
/// font's texture, so that the shader can look around without reaching the next glyph.
/// </summary>
public sealed class ShaderOutline : MeshEffect
{
    private const int QUAD = 6;

    private static readonly List<UIVertex> uiVerts = [];

    private Color mEffectColor = Color.Black;
    private float mOutlineSize = 1;

    public Color effectColor
    {
        get => mEffectColor;
        set
        {
            mEffectColor = value;
            MarkGraphic();
        }
    }

    public float outlineSize
    {
        get => mOutlineSize;
        set
        {
            mOutlineSize = value;
            MarkGraphic();
        }
    }

    public override void ModifyMesh(VertexBuilder builder)
    {
        if (!IsActiveAndEnabled)
            return;
        builder.GetTriangleStream(uiVerts);
        for (int i = 0; i + QUAD <= uiVerts.Count; i += QUAD)
            OutlineQuad(i);
        builder.SetTriangleStream(uiVerts);
    }

    private void OutlineQuad(int start)
    {
        // Opposite corners, the left one first.
        Vector2 a = uiVerts[start].Coordinates;
        Vector2 b = uiVerts[start + 3].Coordinates;
        if (a.X > b.X)
            (a, b) = (b, a);
        for (int i = start; i < start + QUAD; i++)
        {
            uiVerts[i] = uiVerts[i] with
            {
                Normal = new Vector3(mEffectColor.R, mEffectColor.G, mEffectColor.B),
                Coordinates1 = new Vector2(mOutlineSize),
                Tangent = new Vector4(a, b.X, b.Y),
            };
        }
    }
}

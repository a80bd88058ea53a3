/*
 * Holds one mesh corner for VertexBuilder.
 */
namespace Engine;

public struct UIVertex
{
    public Vector3 Position;
    public Color32 Color;
    /// <summary>
    /// ClipQuads shifts these in proportion to Position.
    /// </summary>
    public Vector2 Coordinates;
    public Vector2 Coordinates1;
    public Vector3 Normal;
    public Vector4 Tangent;
}

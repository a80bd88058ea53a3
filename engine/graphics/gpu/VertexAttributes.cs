namespace Engine;

/// <summary>The locations and names of the vertex attributes, which are the same in all shaders.</summary>
internal static unsafe class VertexAttributes
{
    public const uint POSITION = 0, NORMAL = 1, TANGENT = 2, COLOR = 3, COORDINATES = 4, BONES = 8, WEIGHTS = 9;

    public static readonly (string Name, uint Location)[] Names =
    [
        ("aPosition", POSITION), ("aNormal", NORMAL), ("aTangent", TANGENT), ("aColor", COLOR),
        ("aCoord0", COORDINATES), ("aCoord1", COORDINATES + 1),
        ("aCoord2", COORDINATES + 2), ("aCoord3", COORDINATES + 3),
        ("aBones", BONES), ("aWeights", WEIGHTS),
    ];

    /// <summary>
    /// Sets the values of attributes that a mesh doesn't have: a white colour, a normal that points up, and the first
    /// bone.
    /// </summary>
    public static void SetDefaults()
    {
        GL.VertexAttrib4f(NORMAL, 0, 1, 0, 0);
        GL.VertexAttrib4f(TANGENT, 1, 0, 0, 1);
        GL.VertexAttrib4f(COLOR, 1, 1, 1, 1);
        for (uint i = 0; i < 4; i++)
            GL.VertexAttrib4f(COORDINATES + i, 0, 0, 0, 1);
        GL.VertexAttribI4i(BONES, 0, 0, 0, 0);
        GL.VertexAttrib4f(WEIGHTS, 1, 0, 0, 0);
    }
}

namespace Engine;

// A shader file can take each of these states from a float property of the material. Materials then contain the numbers
// of the enum values, so these numbers must stay the same.

internal enum CullMode { Off, Front, Back }

internal enum BlendMode { Off, Alpha, Add, Multiply, Premultiplied }

/// <summary>
/// How the depth of a pixel must compare with the depth that was drawn before it. The values are those of OpenGL.
/// </summary>
internal enum DepthTest { Never = 0x200, Less, Equal, LessEqual, Greater, NotEqual, GreaterEqual, Always }

/// <summary>The settings of OpenGL with which one pass of a shader draws.</summary>
internal record struct RenderState(
    CullMode Cull, bool WritesDepth, DepthTest Test, BlendMode Blend, bool WritesColor, float DepthOffset)
{
    public static readonly RenderState Default = new(
        CullMode.Back, WritesDepth: true, DepthTest.LessEqual, BlendMode.Off, WritesColor: true, DepthOffset: 0);

    /// <summary>
    /// True if the depth is read or written. Software rendering draws flat images much faster without it.
    /// </summary>
    public readonly bool UsesDepth => WritesDepth || Test != DepthTest.Always;
}

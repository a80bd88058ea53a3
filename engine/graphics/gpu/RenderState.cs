namespace Engine;

// The values of these are those that a material's float property gives when a pass names one for a state.

internal enum CullMode { Off, Front, Back }

internal enum BlendMode { Off, Alpha, Add, Multiply, Premultiplied }

/// <summary>How a pixel's depth compares with what is there for the pixel to be drawn.</summary>
internal enum DepthTest { Never = 0x200, Less, Equal, LessEqual, Greater, NotEqual, GreaterEqual, Always }

/// <summary>The fixed part of drawing, as one pass wants it.</summary>
internal record struct RenderState(CullMode Cull, bool Write, DepthTest Test, BlendMode Blend, bool Color, float Offset)
{
    public static readonly RenderState Default = new(CullMode.Back, true, DepthTest.LessEqual, BlendMode.Off, true, 0);

    /// <summary>Without it a processor draws flat pictures much more quickly.</summary>
    public readonly bool UsesDepth => Write || Test != DepthTest.Always;
}

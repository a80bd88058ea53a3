namespace Engine;

internal enum PropertyKind { Float, Color, Vector, Texture }

/// <summary>
/// A property that materials with this shader have. <see cref="Value"/> and <see cref="Texture"/> are its defaults.
/// </summary>
internal sealed record ShaderProperty(string Name, PropertyKind Kind, Vector4 Value, string Texture)
{
    public int Id { get; } = PropertyIds.GetId(Name);
}

/// <summary>A number in the render state of a pass: a constant, or the value of a material's float property.</summary>
internal readonly record struct StateValue(float Constant, int Property = -1)
{
    public float GetValue(Material material) => Property < 0 ? Constant : material.GetFloat(Property);
}

/// <summary>A section of code in a shader file, and the number of its first line.</summary>
internal sealed record ShaderCode(string File, string Text, int FirstLine);

/// <summary>One pass of a shader file: its render states and the code of its stages.</summary>
internal sealed record PassSource
{
    public string Name = "";
    public StateValue Cull = new((float)CullMode.Back);
    public StateValue Write = new(1);
    public StateValue Test = new((float)DepthTest.LessEqual);
    public StateValue Blend = new((float)BlendMode.Off);
    public StateValue Color = new(1);
    public StateValue Offset = new(0);
    public ShaderCode? Vertex, Fragment;

    public RenderState GetState(Material material) => new(
        (CullMode)Cull.GetValue(material), Write.GetValue(material) != 0, (DepthTest)Test.GetValue(material),
        (BlendMode)Blend.GetValue(material), Color.GetValue(material) != 0, Offset.GetValue(material));
}

/// <summary>The content of a shader file, before anything is compiled.</summary>
internal sealed class ShaderSource
{
    /// <summary>The shader's own file, and those of the shaders that it inherits from.</summary>
    public readonly List<string> Files = [];
    public string Name = "";
    public string Fallback = "";
    public int Queue = 2000;
    public int Detail;
    public readonly List<ShaderCode> Shared = [];
    public readonly Dictionary<string, string> Tags = new(StringComparer.OrdinalIgnoreCase);
    public readonly List<ShaderProperty> Properties = [];
    public readonly List<string> Keywords = [];
    public readonly List<PassSource> Passes = [];
}

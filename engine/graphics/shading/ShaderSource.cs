namespace Engine;

internal enum PropertyKind { Float, Color, Vector, Texture }

/// <summary>A value that materials of a shader have, with what it is until somebody sets it.</summary>
internal sealed record ShaderProperty(string Name, PropertyKind Kind, Vector4 Value, string Texture)
{
    public int Id { get; } = PropertyIds.Of(Name);
}

/// <summary>A number in a pass's render state: a constant, or what the material's float property says.</summary>
internal readonly record struct StateValue(float Constant, int Property = -1)
{
    public float In(Material material) => Property < 0 ? Constant : material.GetFloat(Property);
}

/// <summary>A section of a file, with the line on which it begins there.</summary>
internal sealed record ShaderCode(string File, string Text, int FirstLine);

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

    public RenderState StateFor(Material material) => new(
        (CullMode)Cull.In(material), Write.In(material) != 0, (DepthTest)Test.In(material),
        (BlendMode)Blend.In(material), Color.In(material) != 0, Offset.In(material));
}

/// <summary>What a shader file says, before anything of it is compiled.</summary>
internal sealed class ShaderSource
{
    /// <summary>Its own, and those that it began with.</summary>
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

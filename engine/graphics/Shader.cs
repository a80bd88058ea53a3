namespace Engine;

/// <summary>How things are drawn: passes in GLSL with render states, properties, tags and keywords.</summary>
public sealed class Shader : EngineObject
{
    private Shader() { }

    /// <summary>By its own name ("Kestrun/Role/KxCharacter"), out of those that are loaded.</summary>
    public static Shader? Find(string name) => throw new NotImplementedException();
    public static int PropertyId(string name) => throw new NotImplementedException();

    public int Queue => throw new NotImplementedException();
    public int PassCount => throw new NotImplementedException();
    /// <summary>Shaders with a higher level of detail than <see cref="Graphics.DetailLevel"/> aren't drawn.</summary>
    public int Detail => throw new NotImplementedException();
    public string? Tag(string name) => throw new NotImplementedException();
    public bool HasProperty(string name) => throw new NotImplementedException();
    /// <summary>Compiles every keyword variant that materials in memory use, ahead of their first drawing.</summary>
    public static void WarmUp() => throw new NotImplementedException();
}

namespace Engine;

/// <summary>Reads .shader files. The shaders are compiled when they are first used.</summary>
internal sealed class ShaderReader : AssetReader
{
    public override void Read(AssetSource source) =>
        source.Add(Shader.Parse(source.Path, TextAsset.Decode(source.Bytes), name => Find(source, name)));

    /// <summary>Finds another shader by its name or by the path of its file. Returns null if there is none.</summary>
    public static Shader? Find(AssetSource source, string name) =>
        name.EndsWith(".shader", StringComparison.OrdinalIgnoreCase)
            ? source.Find(name, typeof(Shader)) as Shader
            : Shader.Find(name);
}

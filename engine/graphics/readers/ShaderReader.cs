namespace Engine;

/// <summary>Reads .shader files. They compile when they are first drawn.</summary>
internal sealed class ShaderReader : AssetReader
{
    public override void Read(AssetSource source) =>
        source.Add(Shader.Parse(source.Path, TextAsset.Decode(source.Bytes), name => Find(source, name)));

    /// <summary>Another shader by its own name, or by its file's path.</summary>
    public static Shader? Find(AssetSource source, string name) =>
        name.EndsWith(".shader", StringComparison.OrdinalIgnoreCase)
            ? source.Find(name, typeof(Shader)) as Shader
            : Shader.Find(name);
}

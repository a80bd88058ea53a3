using System.Text;

namespace Engine;

/// <summary>Reads .shader files. They compile when they are first drawn.</summary>
internal sealed class ShaderReader : AssetReader
{
    public override void Read(AssetSource source) =>
        source.Add(Shader.Parse(source.Path, Encoding.UTF8.GetString(source.Bytes)));
}

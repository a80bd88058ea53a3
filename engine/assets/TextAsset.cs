using System.Text;

namespace Engine;

/// <summary>A file kept as it is. Its name is the file's without the last extension.</summary>
public sealed class TextAsset(string name, byte[] bytes) : EngineObject
{
    private string? mText;

    public override string Name { get; set; } = name;
    public byte[] Bytes { get; } = bytes;
    public string Text => mText ??= Encoding.UTF8.GetString(
        Bytes.AsSpan().StartsWith(Encoding.UTF8.Preamble) ? Bytes.AsSpan(Encoding.UTF8.Preamble.Length) : Bytes);
}

internal sealed class TextReader : AssetReader
{
    public override void Read(AssetSource source) => source.Add(new TextAsset(source.Name, source.Bytes));
}

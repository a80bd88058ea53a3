using System.Text;

namespace Engine;

/// <summary>A file kept as it is. Its name is the file's without the last extension.</summary>
public sealed class TextAsset(string name, byte[] bytes) : EngineObject
{
    private string? mText;

    public override string Name { get; set; } = name;
    public byte[] Bytes { get; } = bytes;
    public string Text => mText ??= Decode(Bytes);

    /// <summary>From UTF-8, without the mark that some editors leave at the start of a file.</summary>
    public static string Decode(ReadOnlySpan<byte> text) =>
        Encoding.UTF8.GetString(text.StartsWith(Encoding.UTF8.Preamble) ? text[Encoding.UTF8.Preamble.Length..] : text);
}

internal sealed class TextReader : AssetReader
{
    public override void Read(AssetSource source) => source.Add(new TextAsset(source.Name, source.Bytes));
}

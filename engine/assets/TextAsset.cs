using System.Text;

namespace Engine;

/// <summary>
/// An asset that contains the unchanged content of a file. Its name is the name of the file without the last extension.
/// </summary>
public sealed class TextAsset(string name, byte[] bytes) : EngineObject
{
    private string? mText;

    public override string Name { get; set; } = name;
    public byte[] Bytes { get; } = bytes;
    public string Text => mText ??= Decode(Bytes);

    /// <summary>
    /// Decodes a text in UTF-8. Leaves out the byte order mark that some editors write at the start of a file.
    /// </summary>
    public static string Decode(ReadOnlySpan<byte> text)
    {
        ReadOnlySpan<byte> byteOrderMark = Encoding.UTF8.Preamble;
        if (text.StartsWith(byteOrderMark))
            text = text[byteOrderMark.Length..];
        return Encoding.UTF8.GetString(text);
    }
}

internal sealed class TextReader : AssetReader
{
    public override void Read(AssetSource source) => source.Add(new TextAsset(source.Name, source.Bytes));
}

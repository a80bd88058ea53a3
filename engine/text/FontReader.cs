/*
 * Decodes an asset's bytes into one Font and hands it back through the source.
 */
namespace Engine;

/// <summary>Reads .ttf and .otf files.</summary>
internal sealed class FontReader : AssetReader
{
    public override void Read(AssetSource source)
    {
        string name = Path.GetFileNameWithoutExtension(source.Path);
        // Decode returns null if the table checks fail; throwing then skips Add.
        Font font = Font.Decode(name, source.Bytes) ?? throw new AssetException(source.Path, "", "this isn't a font, or it is damaged");
        source.Add(font);
    }
}

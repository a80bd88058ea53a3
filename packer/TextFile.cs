using System.Text;
using Engine;

namespace Kestrun.Packer;

/// <summary>The game reads all texts as UTF-8. From other encodings come garbled letters, or nothing.</summary>
internal static class TextFile
{
    private static readonly string[] mKinds = [".json", ".txt", ".lua", ".prefab", ".scene", ".mat", ".shader", ".navmesh"];
    private static readonly UTF8Encoding mStrict = new(false, throwOnInvalidBytes: true);

    /// <summary>Passes over what is no text.</summary>
    /// <exception cref="AssetException">It is saved otherwise; says in which line.</exception>
    public static void Check(string file)
    {
        if (!mKinds.Contains(Path.GetExtension(file), StringComparer.OrdinalIgnoreCase))
            return;
        byte[] bytes = File.ReadAllBytes(file);
        // Without a mark at its start, plain text that has two bytes for each letter differs only by these.
        int strange = Array.IndexOf(bytes, (byte)0);
        try
        {
            mStrict.GetCharCount(bytes);
        }
        catch (DecoderFallbackException error)
        {
            strange = error.Index;
        }
        if (strange >= 0)
            throw new AssetException(file, $"line {bytes.AsSpan(0, strange).Count((byte)'\n') + 1}", "isn't saved as UTF-8");
    }
}

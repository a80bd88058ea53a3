using System.Text;
using Engine;

namespace Kestrun.Packer;

/// <summary>
/// Checks the encoding of text files. The game reads them all as UTF-8, and any other encoding would give wrong
/// characters or nothing.
/// </summary>
internal static class TextEncoding
{
    private static readonly string[] mTextExtensions = [".json", ".txt", ".lua", ".prefab", ".scene", ".mat", ".shader", ".navmesh"];
    private static readonly UTF8Encoding mStrictUtf8 = new(false, throwOnInvalidBytes: true);

    /// <summary>Checks a file. Files that aren't texts are ignored.</summary>
    /// <exception cref="AssetException">The file isn't saved as UTF-8. The exception names the line.</exception>
    public static void Check(string file)
    {
        if (!mTextExtensions.Contains(Path.GetExtension(file), StringComparer.OrdinalIgnoreCase))
            return;
        byte[] bytes = File.ReadAllBytes(file);
        // UTF-16 without a byte order mark can be valid UTF-8, but it contains zero bytes.
        int invalidIndex = Array.IndexOf(bytes, (byte)0);
        try
        {
            mStrictUtf8.GetCharCount(bytes);
        }
        catch (DecoderFallbackException error)
        {
            invalidIndex = error.Index;
        }
        if (invalidIndex >= 0)
            throw new AssetException(file, $"line {bytes.AsSpan(0, invalidIndex).Count((byte)'\n') + 1}", "isn't saved as UTF-8");
    }
}

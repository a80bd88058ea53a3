using System.Text;

namespace Kestrun;

/// <summary>Remembers short texts, for names and the like come again and again.</summary>
internal sealed class SpTexts
{
    private const int LONGEST = 64;
    /// <summary>A power of two.</summary>
    private const int SLOTS = 1024;

    private readonly string?[] mTexts = new string?[SLOTS];

    public string Get(ReadOnlySpan<byte> utf8)
    {
        if (utf8.Length > LONGEST)
            return Encoding.UTF8.GetString(utf8);

        Span<char> buffer = stackalloc char[LONGEST];
        ReadOnlySpan<char> text = buffer[..Encoding.UTF8.GetChars(utf8, buffer)];
        ref string? known = ref mTexts[string.GetHashCode(text) & SLOTS - 1];
        if (known is null || !text.SequenceEqual(known))
            known = text.ToString();
        return known;
    }
}

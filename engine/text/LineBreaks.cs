using System.Buffers;

namespace Engine;

/// <summary>
/// Decides where a line may end: at spaces, after hyphens, and around every Chinese or Japanese character. Closing
/// punctuation never begins a line, and opening punctuation never ends one.
/// </summary>
internal static class LineBreaks
{
    private const char FIRST_EAST_ASIAN = '\u2E80';

    private static readonly SearchValues<char> mNeverFirst = SearchValues.Create(
        "!%),.:;?]}~°·’”…‰′″›℃∶、。々〃〉》」』】〕〗〞！％），．：；？］｝～ーぁぃぅぇぉっゃゅょァィゥェォッャュョ");
    private static readonly SearchValues<char> mNeverLast = SearchValues.Create("$([{£¥‘“‹〈《「『【〔〖〝＄（［｛￡￥");

    public static bool IsSpace(char c) => c is ' ' or '\t' or '\u3000' or '\n' or '\r';

    /// <summary>
    /// Returns true if a character belongs to a script without spaces between words, such as Chinese or Japanese.
    /// </summary>
    public static bool IsEastAsian(char c) => c >= FIRST_EAST_ASIAN;

    /// <summary>Returns true if a line may end between two characters.</summary>
    public static bool CanBreak(char before, char after)
    {
        if (IsSpace(after) || char.IsLowSurrogate(after))
            return false;
        if (IsSpace(before))
            return true;
        if (mNeverFirst.Contains(after) || mNeverLast.Contains(before))
            return false;
        // Don't divide a double dash or a double ellipsis.
        if (before == after && before is '—' or '…')
            return false;
        if (IsEastAsian(before) || IsEastAsian(after) || before == '—')
            return true;
        return before == '-' && char.IsLetter(after);
    }
}

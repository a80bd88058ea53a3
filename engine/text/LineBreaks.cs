using System.Buffers;

namespace Engine;

/// <summary>
/// Where a line may end: at spaces, after hyphens, and around every Chinese or Japanese character, save that closing
/// marks never begin a line and opening ones never end it.
/// </summary>
internal static class LineBreaks
{
    private const char FIRST_EAST_ASIAN = '\u2E80';

    private static readonly SearchValues<char> mNeverFirst = SearchValues.Create(
        "!%),.:;?]}~°·’”…‰′″›℃∶、。々〃〉》」』】〕〗〞！％），．：；？］｝～ーぁぃぅぇぉっゃゅょァィゥェォッャュョ");
    private static readonly SearchValues<char> mNeverLast = SearchValues.Create("$([{£¥‘“‹〈《「『【〔〖〝＄（［｛￡￥");

    public static bool IsSpace(char c) => c is ' ' or '\t' or '\u3000' or '\n' or '\r';

    /// <summary>Characters that stand in a square of their own and know no words.</summary>
    public static bool IsEastAsian(char c) => c >= FIRST_EAST_ASIAN;

    /// <summary>Whether a line may end between two neighbours.</summary>
    public static bool IsAllowed(char before, char after)
    {
        if (IsSpace(after) || char.IsLowSurrogate(after))
            return false;
        if (IsSpace(before))
            return true;
        if (mNeverFirst.Contains(after) || mNeverLast.Contains(before))
            return false;
        if (before == after && before is '—' or '…')
            return false;
        if (IsEastAsian(before) || IsEastAsian(after) || before == '—')
            return true;
        return before == '-' && char.IsLetter(after);
    }
}

using System.Text.RegularExpressions;

namespace Kestrun.Server;

/// <summary>
/// Patterns for texts that players write and others read. To prevent tricks, a text can't contain invisible characters,
/// line breaks or changes of the writing direction, nor a letter with so many accents that they cover other lines.
/// </summary>
internal static partial class TextPatterns
{
    /// <summary>Characters that count as letters, but are invisible.</summary>
    private const string INVISIBLE_LETTERS = @"\u115F\u1160\u3164\uFFA0";
    private const string ACCENTS = @"\p{M}{0,3}";
    private const string VISIBLE_CHARACTER =
        $@"(?:[^\p{{C}}\p{{Zl}}\p{{Zp}}\p{{M}}{INVISIBLE_LETTERS}]|[\uD800-\uDBFF][\uDC00-\uDFFF]){ACCENTS}";
    private const string LETTER = $@"[\p{{L}}\p{{N}}-[{INVISIBLE_LETTERS}]]{ACCENTS}";

    [GeneratedRegex($@"^(?:{VISIBLE_CHARACTER})+\z")]
    public static partial Regex Text();

    /// <summary>
    /// Matches names of letters and digits, with single spaces, dots, hyphens or apostrophes between them. Other
    /// characters aren't allowed, because a name could otherwise look like a name with a message after it.
    /// </summary>
    [GeneratedRegex($@"^{LETTER}(?:(?:\. ?|[ '’·-])?{LETTER})*\z")]
    public static partial Regex Name();
}

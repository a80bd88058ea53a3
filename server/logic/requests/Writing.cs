using System.Text.RegularExpressions;

namespace Kestrun.Server;

/// <summary>
/// What players write for others to read: it must look like what it is, and keep to its place. So nothing in it is unseen,
/// turns the direction or begins a line, and no letter has so many marks that they cover other lines.
/// </summary>
internal static partial class Writing
{
    /// <summary>They count as letters, and nobody sees them.</summary>
    private const string BLANKS = @"\u115F\u1160\u3164\uFFA0";
    private const string MARKS = @"\p{M}{0,3}";
    private const string SEEN = $@"(?:[^\p{{C}}\p{{Zl}}\p{{Zp}}\p{{M}}{BLANKS}]|[\uD800-\uDBFF][\uDC00-\uDFFF]){MARKS}";
    private const string LETTER = $@"[\p{{L}}\p{{N}}-[{BLANKS}]]{MARKS}";

    [GeneratedRegex($@"^(?:{SEEN})+\z")]
    public static partial Regex Text();

    /// <summary>Words of letters and figures: a name can't look like one with a message behind it.</summary>
    [GeneratedRegex($@"^{LETTER}(?:(?:\. ?|[ '’·-])?{LETTER})*\z")]
    public static partial Regex Name();
}

using System.Text.RegularExpressions;

namespace Kestrun;

/// <summary>
/// Splits a formula into its parts. The name of a variable has no digits. A minus sign belongs to the number after it,
/// unless it follows a number or a name. For example, "(2)-1" consists of two separate numbers and isn't a subtraction.
/// The formulas in the tables depend on these rules, so the rules must not change.
/// </summary>
internal static partial class ArithTokenizer
{
    private const string OPERATORS = "+-*/%^()";

    public static void Split(string expression, out string[] texts, out ArithPartType[] types)
    {
        List<string> textList = [];
        List<ArithPartType> typeList = [];
        int position = 0;
        while (position < expression.Length)
        {
            string rest = expression[position..];
            int blanks = BlanksPattern().Match(rest).Length;
            if (blanks > 0)
            {
                position += blanks;
                continue;
            }

            if (!FindNextPart(rest, previousTypes: typeList, out ArithPartType type, out int length))
            {
                MakeFormulaInvalid(textList, typeList, rest);
                break;
            }
            textList.Add(rest[..length]);
            typeList.Add(type);
            position += length;
        }
        texts = [.. textList];
        types = [.. typeList];
    }

    /// <summary>
    /// Finds the type and the length of the part at the beginning of the text. Characters that aren't allowed are taken
    /// for the beginning of the next number or operator, which makes the formula invalid. Returns false if no number or
    /// operator follows them.
    /// </summary>
    /// <param name="previousTypes">The types of the parts before this one.</param>
    private static bool FindNextPart(string rest, List<ArithPartType> previousTypes, out ArithPartType type,
        out int length)
    {
        int wordLength = WordPattern().Match(rest).Length;
        if (wordLength > 0)
        {
            type = ArithPartType.Word;
            length = wordLength;
            return true;
        }
        if (rest[0] == '=')
        {
            type = ArithPartType.Equal;
            length = 1;
            return true;
        }

        // After a value, a minus is an operator. Otherwise it is the sign of a number.
        bool isAfterValue = previousTypes.Count > 0 && previousTypes[^1] is ArithPartType.Number or ArithPartType.Word;
        Regex numberPattern = isAfterValue ? NumberPattern() : SignedNumberPattern();
        Match number = numberPattern.Match(rest);
        int operatorIndex = rest.AsSpan().IndexOfAny(OPERATORS);

        // Use the match that begins first, or the number if both begin at the same position. If other characters come
        // before the match, the part begins with them, which makes the formula invalid.
        bool isNumber = number.Success && (operatorIndex < 0 || number.Index <= operatorIndex);
        type = isNumber ? ArithPartType.Number : ArithPartType.Operation;
        length = isNumber ? number.Length : 1;
        return isNumber || operatorIndex >= 0;
    }

    /// <summary>
    /// Replaces everything in a formula except its key by an invalid operator, so that each evaluation reports an
    /// error. Called if the rest of the formula contains no valid part.
    /// </summary>
    private static void MakeFormulaInvalid(List<string> texts, List<ArithPartType> types, string rest)
    {
        string key = texts.FirstOrDefault("");
        texts.Clear();
        types.Clear();
        texts.AddRange([key, "=", rest]);
        types.AddRange([ArithPartType.Word, ArithPartType.Equal, ArithPartType.Operation]);
    }

    [GeneratedRegex(@"^\s+")]
    private static partial Regex BlanksPattern();

    [GeneratedRegex("^[A-Za-z_]+")]
    private static partial Regex WordPattern();

    // Both patterns also find a number after invalid characters. SignedNumberPattern does so only for numbers like 0.5,
    // because its "^" belongs to the first alternative. The formulas in the tables may depend on this, too.

    [GeneratedRegex(@"[0-9]\d*\.?\d*")]
    private static partial Regex NumberPattern();

    [GeneratedRegex(@"^-?([0-9]\d*\.?\d*)|(0\.\d*[0-9])")]
    private static partial Regex SignedNumberPattern();
}

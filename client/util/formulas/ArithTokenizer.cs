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
        for (int position = 0; position < expression.Length;)
        {
            string rest = expression[position..];
            int blanks = BlanksPattern().Match(rest).Length;
            if (blanks > 0)
            {
                position += blanks;
                continue;
            }
            if (!FindNextPart(rest, typeList, out ArithPartType type, out int length))
            {
                ReplaceByInvalidOperator(textList, typeList, rest);
                break;
            }
            textList.Add(rest[..length]);
            typeList.Add(type);
            position += length;
        }
        texts = [.. textList];
        types = [.. typeList];
    }

    private static bool FindNextPart(string rest, List<ArithPartType> before, out ArithPartType type, out int length)
    {
        type = ArithPartType.Word;
        length = WordPattern().Match(rest).Length;
        if (length > 0)
            return true;

        type = ArithPartType.Equal;
        length = 1;
        if (rest[0] == '=')
            return true;

        // Use the match that begins first. If both begin at the same position, use the number.
        bool afterValue = before.Count > 0 && before[^1] is ArithPartType.Number or ArithPartType.Word;
        Match number = (afterValue ? NumberPattern() : SignedNumberPattern()).Match(rest);
        int operation = rest.AsSpan().IndexOfAny(OPERATORS);
        type = ArithPartType.Operation;
        if (number.Success && (operation < 0 || number.Index <= operation))
        {
            type = ArithPartType.Number;
            length = number.Length;
        }
        return number.Success || operation >= 0;
    }

    /// <summary>
    /// Replaces everything in a formula except its key by an invalid operator, so that each evaluation reports an
    /// error. Called if the rest of the formula contains no valid part.
    /// </summary>
    private static void ReplaceByInvalidOperator(List<string> texts, List<ArithPartType> types, string rest)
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

    [GeneratedRegex(@"([0-9]\d*\.?\d*)|(0\.\d*[0-9])")]
    private static partial Regex NumberPattern();

    [GeneratedRegex(@"^-?([0-9]\d*\.?\d*)|(0\.\d*[0-9])")]
    private static partial Regex SignedNumberPattern();
}

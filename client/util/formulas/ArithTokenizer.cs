using System.Text.RegularExpressions;

namespace Kestrun;

/// <summary>
/// Splits a formula into its pieces. The formulas of the tables are written for exactly these rules, so they stay as
/// they are: a name has no digits, and a minus sign belongs to the number behind it at the start, after "=" and after
/// every operator or parenthesis. "(2)-1" is therefore two numbers side by side, not a subtraction.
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
            int blanks = Blanks().Match(rest).Length;
            if (blanks > 0)
            {
                position += blanks;
                continue;
            }
            if (!FindNext(rest, typeList, out ArithPartType type, out int length))
            {
                StandForMalformed(textList, typeList, rest);
                break;
            }
            textList.Add(rest[..length]);
            typeList.Add(type);
            position += length;
        }
        texts = [.. textList];
        types = [.. typeList];
    }

    private static bool FindNext(string rest, List<ArithPartType> before, out ArithPartType type, out int length)
    {
        type = ArithPartType.Word;
        length = Word().Match(rest).Length;
        if (length > 0)
            return true;

        type = ArithPartType.Equal;
        length = 1;
        if (rest[0] == '=')
            return true;

        // The match that starts first wins, and at the same place the number.
        bool afterValue = before.Count > 0 && before[^1] is ArithPartType.Number or ArithPartType.Word;
        Match number = (afterValue ? Number() : SignedNumber()).Match(rest);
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
    /// The rest holds nothing that a formula can hold. All but the key gives way to a lone operator, which every
    /// evaluation then reports as malformed.
    /// </summary>
    private static void StandForMalformed(List<string> texts, List<ArithPartType> types, string rest)
    {
        string key = texts.FirstOrDefault("");
        texts.Clear();
        types.Clear();
        texts.AddRange([key, "=", rest]);
        types.AddRange([ArithPartType.Word, ArithPartType.Equal, ArithPartType.Operation]);
    }

    [GeneratedRegex(@"^\s+")]
    private static partial Regex Blanks();

    [GeneratedRegex("^[A-Za-z_]+")]
    private static partial Regex Word();

    [GeneratedRegex(@"([0-9]\d*\.?\d*)|(0\.\d*[0-9])")]
    private static partial Regex Number();

    [GeneratedRegex(@"^-?([0-9]\d*\.?\d*)|(0\.\d*[0-9])")]
    private static partial Regex SignedNumber();
}

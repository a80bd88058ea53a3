using System.Text;
using System.Text.RegularExpressions;

namespace Kestrun.Tests.Script;

/// <summary>
/// The part of the scripts' page that lists what they can call, one line for each operation, made from the code's own
/// summaries.
/// </summary>
internal static partial class OperationPage
{
    private static readonly string mCode = Path.Combine(SampleContent.Folder, "../client/script/api");

    public static string Describe()
    {
        var text = new StringBuilder();
        string last = "";
        foreach (string file in Directory.GetFiles(mCode, "*.cs").OrderBy(Path.GetFileNameWithoutExtension, StringComparer.Ordinal))
        {
            string code = File.ReadAllText(file);
            MatchCollection operations = Operation().Matches(code);
            Match theme = Theme().Match(code);
            if (!theme.Success)
                continue;
            string type = theme.Groups["type"].Value;
            if (type != last)
                text.Append($"\n### {last = type}\n");
            text.Append($"\n{Join(theme.Groups["text"].Value)}\n");
            if (operations.Count > 0)
                text.Append("\n| | |\n|---|---|\n");
            foreach (Match operation in operations)
                text.Append($"| `{operation.Groups["name"]}({Names(operation)})` | {Join(operation.Groups["text"].Value)} |\n");
        }
        return text.ToString();
    }

    /// <summary>Those that scripts give.</summary>
    private static string Names(Match operation) => string.Join(", ", operation.Groups["arguments"].Value
        .Split(',', StringSplitOptions.TrimEntries | StringSplitOptions.RemoveEmptyEntries)
        .Where(argument => !argument.StartsWith("out ", StringComparison.Ordinal))
        .Select(argument => argument.Split('=')[0].Trim().Split(' ')[^1]));

    /// <summary>Without what only the compiler needs.</summary>
    private static string Join(string comment) =>
        Spaces().Replace(Reference().Replace(comment.Replace("///", ""), "$1"), " ").Trim();

    [GeneratedRegex(
        """<(summary|content)>(?<text>(.(?!</\1>))*.)</\1>\s*(\[\w+\]\s*)?public static (partial )?class (?<type>\w+)""",
        RegexOptions.Singleline)]
    private static partial Regex Theme();

    [GeneratedRegex(
        """    (/// <summary>(?<text>((?!</summary>).)*)</summary>\n(    ///[^\n]*\n)*    )?""" +
        """public static [^\n=({]+ (?<name>\w+)\((?<arguments>[^)]*)\)""",
        RegexOptions.Singleline)]
    private static partial Regex Operation();

    [GeneratedRegex("""<see cref="(?:\w+\.)*(\w+)"/>""")]
    private static partial Regex Reference();

    [GeneratedRegex("""\s+""")]
    private static partial Regex Spaces();
}

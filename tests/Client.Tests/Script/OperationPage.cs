using System.Text;
using System.Text.RegularExpressions;

namespace Kestrun.Tests.Script;

/// <summary>
/// Generates the part of the page about scripts that lists what they can call. Each operation is one line, which comes
/// from its summary in the code.
/// </summary>
internal static partial class OperationPage
{
    private static readonly string mCodeFolder = Path.Combine(SampleContent.Folder, "../client/script/api");

    public static string Describe()
    {
        var text = new StringBuilder("\nSome parameters are only explained in the comments of the code, in `client/script/api/`.\n");
        string lastType = "";
        foreach (string file in Directory.GetFiles(mCodeFolder, "*.cs").OrderBy(Path.GetFileNameWithoutExtension, StringComparer.Ordinal))
        {
            string code = File.ReadAllText(file);
            Match classMatch = ClassPattern().Match(code);
            if (!classMatch.Success)
                continue;

            // A class can have several files. Only the first one gets a heading.
            string type = classMatch.Groups["type"].Value;
            if (type != lastType)
                text.Append($"\n### {type}\n");
            lastType = type;
            text.Append($"\n{ToPlainText(classMatch.Groups["comment"].Value)}\n");

            MatchCollection operations = OperationPattern().Matches(code);
            if (operations.Count > 0)
                text.Append("\n| | |\n|---|---|\n");
            foreach (Match operation in operations)
            {
                string parameters = GetParameterNames(operation.Groups["parameters"].Value);
                string description = ToPlainText(operation.Groups["comment"].Value);
                text.Append($"| `{operation.Groups["name"]}({parameters})` | {description} |\n");
            }
        }
        return text.ToString();
    }

    /// <summary>Returns the names of the parameters without the "out" parameters, because scripts don't pass those.</summary>
    private static string GetParameterNames(string parameters)
    {
        var names = new List<string>();
        foreach (string parameter in parameters.Split(',', StringSplitOptions.TrimEntries | StringSplitOptions.RemoveEmptyEntries))
        {
            if (parameter.StartsWith("out ", StringComparison.Ordinal))
                continue;
            string typeAndName = parameter.Split('=')[0].Trim();
            names.Add(typeAndName.Split(' ')[^1]);
        }
        return string.Join(", ", names);
    }

    /// <summary>Removes slashes, line breaks and references from a comment.</summary>
    private static string ToPlainText(string comment)
    {
        string text = comment.Replace("///", "");
        text = ReferencePattern().Replace(text, "$1");
        return SpacePattern().Replace(text, " ").Trim();
    }

    [GeneratedRegex(
        """<(summary|content)>(?<comment>(.(?!</\1>))*.)</\1>\s*(\[\w+\]\s*)?public static (partial )?class (?<type>\w+)""",
        RegexOptions.Singleline)]
    private static partial Regex ClassPattern();

    [GeneratedRegex(
        """    (/// <summary>(?<comment>((?!</summary>).)*)</summary>\n(    ///[^\n]*\n)*    )?""" +
        """public static [^\n=({]+ (?<name>\w+)\((?<parameters>[^)]*)\)""",
        RegexOptions.Singleline)]
    private static partial Regex OperationPattern();

    [GeneratedRegex("""<see cref="(?:\w+\.)*(\w+)"/>""")]
    private static partial Regex ReferencePattern();

    [GeneratedRegex("""\s+""")]
    private static partial Regex SpacePattern();
}

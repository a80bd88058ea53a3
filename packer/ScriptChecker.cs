using System.Text;
using System.Text.RegularExpressions;
using Lua;

namespace Kestrun.Packer;

/// <summary>Finds what would keep a script from starting: the player would only see that no window comes.</summary>
internal static partial class ScriptChecker
{
    public static void Check(CheckedAsset script, AssetChecker all)
    {
        if (LuaSyntax.FindError(script.Bytes) is var (line, problem))
        {
            script.Report(line > 0 ? $"line {line}" : "", problem);
            return;
        }

        if (TextsChecker.IsIn(script.File.Name))
            TextsChecker.Check(script, all);
        string text = Encoding.UTF8.GetString(script.Bytes);
        foreach (Match require in Require().Matches(text))
        {
            Group module = require.Groups["module"];
            if (module.Success && !script.Mention(ContentTree.ScriptName(module.Value)) && !IsBuiltIn(module.Value))
                script.Report($"line {text.AsSpan(0, module.Index).Count('\n') + 1}",
                    $"requires \"{module.Value}\", which doesn't exist");
        }
    }

    private static bool IsBuiltIn(string module) => Lua3rdDLL.DLLRegFuncs.Exists(built => built.Key == module);

    /// <summary>
    /// Comments and texts are matched too, so that nothing is found within them. A name that is put together while the
    /// script runs can't be known here.
    /// </summary>
    [GeneratedRegex(
        """
        --\[(=*)\[.*?\]\1\]
        | --[^\n]*
        | \brequire\s*\(?\s* (["']) (?<module>[^"'\n]+) \2 (?!\s*\.\.)
        | "(\\.|[^"\\])*"
        | '(\\.|[^'\\])*'
        | \[(=*)\[.*?\]\4\]
        """, RegexOptions.Singleline | RegexOptions.IgnorePatternWhitespace)]
    private static partial Regex Require();
}

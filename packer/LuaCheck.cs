using System.ComponentModel;
using System.Diagnostics;
using System.Text.RegularExpressions;

namespace Kestrun.Packer;

/// <summary>
/// Runs luacheck on the scripts, because one misspelt name can stop the game for all players until the next version.
/// The known names are in the project's ".luacheckrc", which is copied to the packer's folder.
/// </summary>
public static partial class LuaCheck
{
    private const string SCRIPTS = "scripts";
    /// <summary>
    /// The highest exit code of luacheck that reports problems in the scripts. Higher ones mean that luacheck itself
    /// has failed.
    /// </summary>
    private const int MAX_REPORT_CODE = 2;

    private static readonly string mRulesFile = Path.Combine(AppContext.BaseDirectory, ".luacheckrc");

    /// <returns>
    /// Unknown names as problems, and less serious findings as warnings. If luacheck couldn't run, a warning gives the
    /// reason.
    /// </returns>
    public static PackResult Run(string content, string program = "luacheck")
    {
        string scripts = Path.Combine(content, SCRIPTS);
        var start = new ProcessStartInfo(program, ["--formatter", "plain", "--codes", "--default-config", mRulesFile, SCRIPTS])
        {
            WorkingDirectory = content,
            RedirectStandardOutput = true,
            RedirectStandardError = true,
        };
        try
        {
            using Process process = Process.Start(start)!;
            Task<string> errorOutput = process.StandardError.ReadToEndAsync();
            string lines = process.StandardOutput.ReadToEnd();
            process.WaitForExit();
            if (process.ExitCode > MAX_REPORT_CODE)
                return CreateWarning($"failed: {lines}{errorOutput.Result}".Trim());

            var errors = new List<PackProblem>();
            var warnings = new List<PackProblem>();
            foreach (Match finding in OutputLinePattern().Matches(lines))
            {
                string file = Path.Combine(content, finding.Groups["file"].Value);
                var problem = new PackProblem(file, $"line {finding.Groups["line"]}", finding.Groups["text"].Value);
                List<PackProblem> list = IsError(finding) ? errors : warnings;
                list.Add(problem);
            }
            return PackResult.FromProblems(errors) with { Warnings = warnings };
        }
        catch (Win32Exception)
        {
            return CreateWarning("isn't installed");
        }

        PackResult CreateWarning(string reason) => PackResult.Empty with
        {
            Warnings = [new PackProblem(scripts, "", $"not checked for mistyped names, because {program} {reason}; see docs/scripts.md")],
        };
    }

    /// <summary>
    /// Returns whether a finding prevents packing: a syntax error, or a global name that no script sets. Unknown
    /// members are only warnings, because the code may be newer than the list of names.
    /// </summary>
    private static bool IsError(Match finding) => finding.Groups["code"].Value is ['E', ..] or "W113";

    /// <summary>
    /// Matches a line of luacheck's output, such as "scripts/ui/news.lua:3:12: (W113) accessing undefined variable
    /// 'texts'".
    /// </summary>
    [GeneratedRegex(@"^(?<file>[^:\n]+):(?<line>\d+):\d+: \((?<code>\w+)\) (?<text>[^\r\n]+)", RegexOptions.Multiline)]
    private static partial Regex OutputLinePattern();
}

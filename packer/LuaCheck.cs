using System.ComponentModel;
using System.Diagnostics;
using System.Text.RegularExpressions;

namespace Kestrun.Packer;

/// <summary>
/// Has luacheck look through the scripts: one mistyped name can end the game for all players, until the next version.
/// What names there are says the project's ".luacheckrc", of which a copy lies beside the packer.
/// </summary>
public static partial class LuaCheck
{
    private const string SCRIPTS = "scripts";
    /// <summary>Its highest answer that isn't about itself.</summary>
    private const int FOUND_ERRORS = 2;

    private static readonly string mRules = Path.Combine(AppContext.BaseDirectory, ".luacheckrc");

    /// <returns>
    /// Names that nobody knows, and as warnings what is smaller. One tells why luacheck didn't look, where it couldn't.
    /// </returns>
    public static PackResult Run(string content, string program = "luacheck")
    {
        string scripts = Path.Combine(content, SCRIPTS);
        var start = new ProcessStartInfo(program, ["--formatter", "plain", "--codes", "--default-config", mRules, SCRIPTS])
        {
            WorkingDirectory = content,
            RedirectStandardOutput = true,
            RedirectStandardError = true,
        };
        try
        {
            using Process process = Process.Start(start)!;
            Task<string> complaint = process.StandardError.ReadToEndAsync();
            string lines = process.StandardOutput.ReadToEnd();
            process.WaitForExit();
            if (process.ExitCode > FOUND_ERRORS)
                return Pass($"breaks off: {lines}{complaint.Result}".Trim());
            ILookup<bool, PackProblem> found = Finding().Matches(lines).ToLookup(IsGrave, finding => new PackProblem(
                Path.Combine(content, finding.Groups["file"].Value), $"line {finding.Groups["line"]}", finding.Groups["text"].Value));
            return PackResult.Refuse([.. found[true]]) with { Warnings = [.. found[false]] };
        }
        catch (Win32Exception)
        {
            return Pass("isn't installed");
        }

        PackResult Pass(string reason) => PackResult.Nothing with
        {
            Warnings = [new PackProblem(scripts, "", $"nobody has looked for mistyped names, see docs/scripts.md: {program} {reason}")],
        };
    }

    /// <summary>Errors, and global names that no script sets. Members may come from code that is newer than the rules.</summary>
    private static bool IsGrave(Match finding) => finding.Groups["code"].Value is ['E', ..] or "W113";

    /// <summary>It writes "scripts/ui/news.lua:3:12: (W113) accessing undefined variable 'texts'".</summary>
    [GeneratedRegex(@"^(?<file>[^:\n]+):(?<line>\d+):\d+: \((?<code>\w+)\) (?<text>[^\r\n]+)", RegexOptions.Multiline)]
    private static partial Regex Finding();
}

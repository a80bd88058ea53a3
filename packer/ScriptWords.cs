using System.Text.RegularExpressions;
using Engine;

namespace Kestrun.Packer;

/// <summary>All words of a script, whatever they stand for, and the modules that it requires, by its own names for them.</summary>
internal sealed partial record ScriptWords(HashSet<string> All, Dictionary<string, string> Modules)
{
    public static ScriptWords Read(PackFile script)
    {
        string text = TextAsset.Decode(File.ReadAllBytes(script.Path));
        var modules = new Dictionary<string, string>();
        foreach (Match line in Module().Matches(text))
            modules[line.Groups["own"].Value] = line.Groups["module"].Value;
        return new([.. Word().Matches(text).Select(word => word.Value)], modules);
    }

    [GeneratedRegex(@"[a-zA-Z_]\w*")]
    private static partial Regex Word();

    [GeneratedRegex("""
        ^local\s+(?<own>\w+)\s*=\s*require\s*\(?\s*["'](?<module>[^"'\n]+)["']\)?\s*$
        """, RegexOptions.Multiline)]
    private static partial Regex Module();
}

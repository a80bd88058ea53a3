using Engine;

namespace Kestrun.Packer;

/// <summary>
/// Finds scripts that require one another while they start. None of them could start, because each would have to start
/// before the others.
/// </summary>
internal static class ScriptCycles
{
    public static List<PackProblem> Find(List<PackFile> files)
    {
        Dictionary<string, PackFile> scripts = files.Where(file => file.IsScript).ToDictionary(script => script.Name);
        var calls = new SortedDictionary<string, Dictionary<string, RequireCall>>(StringComparer.Ordinal);
        foreach (PackFile script in scripts.Values)
            calls[script.Name] = FindCalls(script, scripts);

        List<string[]> cycles = CycleFinder.Find(calls.Keys, script => calls[script].Keys);
        return [.. cycles.Select(Describe)];

        PackProblem Describe(string[] cycle)
        {
            (string Script, RequireCall Call)[] steps = [.. cycle.Zip(cycle[1..], (from, to) => (from, calls[from][to]))];
            IEnumerable<string> others = steps[1..]
                .Select(step => $"{Path.GetFileName(scripts[step.Script].Path)} (line {step.Call.Line}) requires \"{step.Call.Module}\"");
            string text = string.Join(", ", others.Prepend($"requires \"{steps[0].Call.Module}\""));
            return new(scripts[cycle[0]].Path, $"line {steps[0].Call.Line}",
                $"circular dependency: {text}. Move one of these calls into the function that needs the module");
        }
    }

    /// <summary>Returns the first call for each script that a script requires while it starts.</summary>
    private static Dictionary<string, RequireCall> FindCalls(PackFile script, Dictionary<string, PackFile> scripts)
    {
        var calls = new Dictionary<string, RequireCall>();
        foreach (RequireCall call in ScriptChecker.FindCallsAtStart(TextAsset.Decode(File.ReadAllBytes(script.Path))))
        {
            string name = ContentTree.GetScriptAssetName(call.Module);
            if (scripts.ContainsKey(name))
                calls.TryAdd(name, call);
        }
        return calls;
    }
}

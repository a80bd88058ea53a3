using System.Runtime.CompilerServices;
using System.Text.RegularExpressions;

namespace Analyzers.Tests;

/// <summary>Looks through the whole built solution, its scripts and its tables.</summary>
public sealed partial class UnusedMembersTests
{
    private const string CLIENT = "Kestrun";

    /// <summary>In the client the tests alone don't count as users, since they test what is given, too. These are for them.</summary>
    private static readonly string[] mForTests =
        ["Kestrun.KxEvent.HandlerCount", "Kestrun.TweenHandle.IsRunning", "Kestrun.Game.ChainNodeManager.SetFactory"];

    private static readonly string mRoot = Path.GetFullPath(Path.Combine(ThisFile(), "../../.."));

    [Fact]
    public void Every_member_is_used_by_somebody_or_marked_as_given()
    {
        Assembly[] tests = [.. Open("Engine.Tests", "Lua.Tests", "Client.Tests", "Journeys", "WindowJourneys", "Benchmarks")];
        Assembly[] parts = [.. Open("Engine", "Lua", CLIENT, "kestrun-desktop", "kestrun-server", "packer")];
        Dictionary<string, int> code = CountWords(mRoot, "*.cs", StringComparer.Ordinal);
        // Settings begin with a small letter where their property has a capital one.
        Dictionary<string, int> content = CountWords(Path.Combine(mRoot, "content"), "*", StringComparer.OrdinalIgnoreCase);
        var unused = new List<string>();
        foreach (Assembly part in parts)
        {
            Assembly[] users = part.Name == CLIENT ? parts : [.. parts, .. tests];
            unused.AddRange(part.Declared()
                .Where(member => member.IsConstant
                    ? code[member.Name] == 1
                    : !users.Any(user => user.Uses(member.Type, member.Name)))
                .Where(member => !content.ContainsKey(member.Name))
                .Select(member => $"{member.Type}.{member.Name}").Except(mForTests));
        }
        foreach (Assembly one in (Assembly[])[.. parts, .. tests])
            one.Dispose();
        Assert.True(unused.Count == 0,
            $"Nobody uses these: remove them, or mark them with [Given] if others may.\n{string.Join("\n", unused.Distinct())}");
    }

    /// <summary>From the folders beside this test's own, into which the whole solution is built.</summary>
    private static IEnumerable<Assembly> Open(params string[] names)
    {
        string own = Path.TrimEndingDirectorySeparator(AppContext.BaseDirectory), all = Path.GetFullPath(Path.Combine(own, "../.."));
        string kind = Path.GetFileName(own);
        foreach (string name in names)
            yield return new Assembly(Directory.GetDirectories(all).Select(project => Path.Combine(project, kind, name + ".dll"))
                .Where(File.Exists).MaxBy(File.GetLastWriteTimeUtc) ?? throw new FileNotFoundException("build the whole solution first", name));
    }

    private static Dictionary<string, int> CountWords(string folder, string files, StringComparer comparer)
    {
        var counts = new Dictionary<string, int>(comparer);
        // What Wine leaves among the output links to the whole disk.
        var ownFolders = new EnumerationOptions { RecurseSubdirectories = true, AttributesToSkip = FileAttributes.ReparsePoint };
        foreach (string file in Directory.EnumerateFiles(folder, files, ownFolders))
        {
            if (Path.GetExtension(file) is not (".cs" or ".lua" or ".json" or ".txt" or ".prefab" or ".scene" or ".mat") ||
                file.StartsWith(Path.Combine(mRoot, "out"), StringComparison.Ordinal))
                continue;
            foreach (Match word in Word().Matches(File.ReadAllText(file)))
                counts[word.Value] = counts.GetValueOrDefault(word.Value) + 1;
        }
        return counts;
    }

    [GeneratedRegex(@"[A-Za-z_]\w*")]
    private static partial Regex Word();

    private static string ThisFile([CallerFilePath] string path = "") => path;
}

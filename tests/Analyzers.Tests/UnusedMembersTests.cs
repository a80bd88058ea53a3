using System.Runtime.CompilerServices;
using System.Text.RegularExpressions;

namespace Analyzers.Tests;

/// <summary>Searches the whole built solution, its scripts and its tables for members that nothing uses.</summary>
public sealed partial class UnusedMembersTests
{
    private const string CLIENT = "Kestrun";

    /// <summary>
    /// The members of the client that exist only for the tests. Other members of the client must also be used outside of
    /// the tests, because there are also tests for the members marked with [Given].
    /// </summary>
    private static readonly string[] mMembersForTests =
        ["Kestrun.KxEvent.HandlerCount", "Kestrun.TweenHandle.IsRunning", "Kestrun.Game.ChainNodeManager.SetFactory"];

    /// <summary>The members that are only called by Lua code in a C# file, where this test doesn't search for names.</summary>
    private static readonly string[] mMembersForLuaInCode = ["Lua.LuaWarmUp.Sample.TakeFrequentTypes"];

    private static readonly string mRoot = Path.GetFullPath(Path.Combine(GetThisFile(), "../../.."));

    [Fact]
    public void Every_member_is_used_or_marked_as_given()
    {
        CompiledProject[] tests = [.. Open("Engine.Tests", "Lua.Tests", "Client.Tests", "Journeys", "WindowJourneys", "Benchmarks")];
        CompiledProject[] products = [.. Open("Engine", "Lua", CLIENT, "kestrun-desktop", "kestrun-server", "packer")];
        Dictionary<string, int> codeWords = CountWords(mRoot, "*.cs", StringComparer.Ordinal);
        // Ignore case, because a setting in a file begins with a lower-case letter and its property with a capital.
        Dictionary<string, int> contentWords = CountWords(Path.Combine(mRoot, "content"), "*", StringComparer.OrdinalIgnoreCase);

        var unused = new List<string>();
        foreach (CompiledProject project in products)
        {
            // The client's members must be used by a product, see mMembersForTests. In the other projects, members may
            // exist only for the tests.
            CompiledProject[] users = project.Name == CLIENT ? products : [.. products, .. tests];
            foreach ((string type, string name, bool isConstant) in project.GetMembers())
            {
                bool isUsedInCode;
                if (isConstant)
                {
                    // Compiled code contains the value of a constant instead of its name, so search the source for the
                    // name. If it occurs only once, that is the declaration.
                    isUsedInCode = codeWords[name] != 1;
                }
                else
                    isUsedInCode = users.Any(user => user.Uses(type, name));
                if (!isUsedInCode && !contentWords.ContainsKey(name))
                    unused.Add($"{type}.{name}");
            }
        }
        foreach (CompiledProject project in (CompiledProject[])[.. products, .. tests])
            project.Dispose();

        string[] reported = [.. unused.Except(mMembersForTests).Except(mMembersForLuaInCode)];
        Assert.True(reported.Length == 0,
            "These members aren't used. Remove them, or mark them with [Given] if scripts or servers may use them:\n" +
            string.Join("\n", reported));
    }

    /// <summary>
    /// Opens compiled projects. The whole solution is built into the folders next to that of this test. If several
    /// folders have a copy, the newest one is opened.
    /// </summary>
    private static IEnumerable<CompiledProject> Open(params string[] names)
    {
        string ownFolder = Path.TrimEndingDirectorySeparator(AppContext.BaseDirectory);
        string allProjects = Path.GetFullPath(Path.Combine(ownFolder, "../.."));
        string configuration = Path.GetFileName(ownFolder);
        foreach (string name in names)
        {
            string? file = Directory.GetDirectories(allProjects)
                .Select(project => Path.Combine(project, configuration, name + ".dll"))
                .Where(File.Exists).MaxBy(File.GetLastWriteTimeUtc);
            if (file is null)
                throw new FileNotFoundException("build the whole solution first", name);
            yield return new CompiledProject(file);
        }
    }

    private static Dictionary<string, int> CountWords(string folder, string files, StringComparer comparer)
    {
        var counts = new Dictionary<string, int>(comparer);
        // Don't follow links, because Wine creates some in the output folder that lead to the whole disk.
        var options = new EnumerationOptions { RecurseSubdirectories = true, AttributesToSkip = FileAttributes.ReparsePoint };
        foreach (string file in Directory.EnumerateFiles(folder, files, options))
        {
            bool isText = Path.GetExtension(file) is ".cs" or ".lua" or ".json" or ".txt" or ".prefab" or ".scene" or ".mat";
            bool isOutput = file.StartsWith(Path.Combine(mRoot, "out"), StringComparison.Ordinal);
            if (!isText || isOutput)
                continue;
            foreach (Match word in WordPattern().Matches(File.ReadAllText(file)))
                counts[word.Value] = counts.GetValueOrDefault(word.Value) + 1;
        }
        return counts;
    }

    [GeneratedRegex(@"[A-Za-z_]\w*")]
    private static partial Regex WordPattern();

    private static string GetThisFile([CallerFilePath] string path = "") => path;
}

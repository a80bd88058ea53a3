using System.Reflection;
using System.Text;
using Kestrun.Packer;
using Lua;

namespace Kestrun.Tests.Script;

/// <summary>
/// Tests the search for mistyped names in scripts. The program luacheck does it, with the rules in ".luacheckrc".
/// </summary>
public sealed class ScriptNamesTests : ScriptHostTest
{
    private const int MAX_LINE_LENGTH = 120;
    private const string INDENTATION = "   ";

    private string ContentFolder => Path.Combine(Folder, "game");

    [Fact]
    public void Luacheck_finds_no_problems_in_the_sample_game()
    {
        PackResult result = LuaCheck.Run(SampleContent.Folder);

        Assert.Equal([], result.Problems.Concat(result.Warnings).Select(problem => $"{problem}"));
    }

    [Fact]
    public void Unknown_global_names_are_problems_and_all_other_findings_are_warnings()
    {
        WriteContentScript("ui/news", """
            local wrapper, place = Kestrun.KxLuaWrapper, Engine.Vector3(0, 0, 1)
            local function show(place) return texts.news, wrapper.RoleStpo(1) end
            Engine.Time.Scale = place.Z
            return { show, Engine.Txet, Engine.Key.Q }
            """);

        PackResult result = LuaCheck.Run(ContentFolder);

        string file = Path.Combine(ContentFolder, "scripts/ui/news.lua");
        Assert.Equal([new PackProblem(file, "line 2", "accessing undefined variable 'texts'")], result.Problems);
        Assert.Equal(
        [
            new PackProblem(file, "line 2", "unused argument 'place'"),
            new PackProblem(file, "line 2", "shadowing upvalue 'place' on line 1"),
            new PackProblem(file, "line 2", "indirectly accessing undefined field 'KxLuaWrapper.RoleStpo' of global 'Kestrun'"),
            new PackProblem(file, "line 4", "accessing undefined field 'Txet' of global 'Engine'"),
        ], result.Warnings);
    }

    [Fact]
    public void Scripts_can_define_global_names_and_extend_the_tables_of_the_language()
    {
        WriteContentScript("shop", "Shop = {}\nfunction table.last(all) return all[#all] end");
        WriteContentScript("Main", "local unpack = unpack or table.unpack\nreturn unpack(table.last({ Shop }))");

        Assert.Empty(LuaCheck.Run(ContentFolder).Problems);
    }

    [Fact]
    public void There_is_a_warning_if_luacheck_is_not_installed_or_fails()
    {
        WriteContentScript("Main", "return 1");
        PackResult resultWithoutProgram = LuaCheck.Run(ContentFolder, "no-such-program");
        Assert.Contains("no-such-program isn't installed", Assert.Single(resultWithoutProgram.Warnings).Text);

        Folder.Write("game/.luacheckrc", "std = {");
        PackResult resultWithInvalidRules = LuaCheck.Run(ContentFolder);
        Assert.Contains("syntax error", Assert.Single(resultWithInvalidRules.Warnings).Text);
    }

    /// <summary>With KESTRUN_ACCEPT_PAGES=1, this test updates the rules instead of checking them.</summary>
    [Fact]
    public void The_rules_contain_all_names_that_the_client_gives_to_scripts()
    {
        StartScripts();

        var rules = new List<string>();
        using LuaTable globals = Scripts.Machine!.GetGlobals();
        foreach ((string name, object value) in globals.GetPairs<string, object>())
            if (value is Type || name is "Engine" or "Kestrun")
                AddRules(name, value, rules);
        rules.Sort(StringComparer.Ordinal);

        GeneratedPage.Check(".luacheckrc", "add [[\n", string.Concat(rules) + "]]\n");
    }

    private void WriteContentScript(string name, string code) => Folder.Write($"game/scripts/{name}.lua", code);

    /// <summary>Adds the rule for a class or an enum. For a table that contains these, adds the rules for its content.</summary>
    private static void AddRules(string name, object value, List<string> rules)
    {
        if (value is Type type)
        {
            bool isStaticClass = type.IsAbstract && type.IsSealed;
            rules.Add(CreateRule(name, isStaticClass ? GetMemberNames(type) : ["*"]));
        }
        if (value is not LuaTable table)
            return;
        using (table)
        {
            List<KeyValuePair<string, object>> entries = table.GetPairs<string, object>();
            // In Lua, an enum is a table of integers.
            bool isEnum = entries.TrueForAll(entry => entry.Value is long);
            if (isEnum)
            {
                rules.Add(CreateRule(name, [.. entries.Select(entry => entry.Key)]));
                return;
            }
            foreach ((string entryName, object entryValue) in entries)
                AddRules($"{name}.{entryName}", entryValue, rules);
        }
    }

    /// <summary>
    /// Returns the names of a class's public static members. Accessors of properties and nested classes aren't included,
    /// because scripts can't use them as members.
    /// </summary>
    private static string[] GetMemberNames(Type type) =>
    [
        .. type.GetMembers(BindingFlags.Public | BindingFlags.Static)
            .Where(member => member is not (MethodBase { IsSpecialName: true } or Type))
            .Select(member => member.Name)
            .Distinct(),
    ];

    /// <summary>Returns a rule in the format "name: member member", which is wrapped into several lines if it is long.</summary>
    private static string CreateRule(string name, string[] members)
    {
        var text = new StringBuilder(name).Append(':');
        int lineStart = 0;
        foreach (string member in members.Order(StringComparer.Ordinal))
        {
            int lineLength = text.Length - lineStart;
            if (lineLength + member.Length >= MAX_LINE_LENGTH)
            {
                text.Append('\n');
                lineStart = text.Length;
                text.Append(INDENTATION);
            }
            text.Append($" {member}");
        }
        return text.Append('\n').ToString();
    }
}

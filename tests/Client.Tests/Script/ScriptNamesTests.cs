using System.Reflection;
using System.Text;
using Kestrun.Packer;
using Lua;

namespace Kestrun.Tests.Script;

/// <summary>What luacheck makes of the scripts, by the rules in ".luacheckrc".</summary>
public sealed class ScriptNamesTests : ScriptHostTest
{
    private const BindingFlags OWN = BindingFlags.Public | BindingFlags.Static;

    [Fact]
    public void Luacheck_has_nothing_to_say_of_the_sample_game()
    {
        PackResult found = LuaCheck.Run(SampleContent.Folder);
        Assert.Equal([], found.Problems.Concat(found.Warnings).Select(problem => $"{problem}"));
    }

    [Fact]
    public void A_mistyped_name_is_found_with_its_line_and_kept_from_players()
    {
        string content = Path.Combine(Folder, "game");
        Folder.Write("game/scripts/ui/news.lua", """
            local wrapper, place = Kestrun.KxLuaWrapper, Engine.Vector3(0, 0, 1)
            local function show(place) return texts.news, wrapper.RoleStpo(1) end
            Engine.Time.Scale = place.Z
            return { show, Engine.Txet, Engine.Key.Q }
            """);
        PackResult found = LuaCheck.Run(content);
        string file = Path.Combine(content, "scripts/ui/news.lua");
        Assert.Equal([new PackProblem(file, "line 2", "accessing undefined variable 'texts'")], found.Problems);
        Assert.Equal(
        [
            new PackProblem(file, "line 2", "unused argument 'place'"),
            new PackProblem(file, "line 2", "shadowing upvalue 'place' on line 1"),
            new PackProblem(file, "line 2", "indirectly accessing undefined field 'KxLuaWrapper.RoleStpo' of global 'Kestrun'"),
            new PackProblem(file, "line 4", "accessing undefined field 'Txet' of global 'Engine'"),
        ], found.Warnings);
    }

    [Fact]
    public void Scripts_may_have_global_names_of_their_own_and_add_to_those_of_the_language()
    {
        Folder.Write("game/scripts/shop.lua", "Shop = {}\nfunction table.last(all) return all[#all] end");
        Folder.Write("game/scripts/Main.lua", "local unpack = unpack or table.unpack\nreturn unpack(table.last({ Shop }))");
        Assert.Empty(LuaCheck.Run(Path.Combine(Folder, "game")).Problems);
    }

    [Fact]
    public void Who_has_no_luacheck_or_one_that_breaks_off_is_told_so()
    {
        string content = Path.Combine(Folder, "game");
        Folder.Write("game/scripts/Main.lua", "return 1");
        Assert.Contains("nobody-has-this isn't installed", Assert.Single(LuaCheck.Run(content, "nobody-has-this").Warnings).Text);
        Folder.Write("game/.luacheckrc", "std = {");
        Assert.Contains("syntax error", Assert.Single(LuaCheck.Run(content).Warnings).Text);
    }

    /// <summary>With KESTRUN_ACCEPT_PAGES=1 the rules are written anew.</summary>
    [Fact]
    public void The_rules_name_what_the_client_gives_to_scripts()
    {
        StartScripts();
        var classes = new List<string>();
        using LuaTable globals = Scripts.Machine!.GetGlobals();
        foreach ((string name, object value) in globals.GetPairs<string, object>())
            if (value is Type || name is "Engine" or "Kestrun")
                AddClasses(name, value, classes);
        classes.Sort(StringComparer.Ordinal);
        Page.Check(".luacheckrc", "add [[\n", string.Concat(classes) + "]]\n");
    }

    private static void AddClasses(string name, object value, List<string> classes)
    {
        if (value is Type type)
            classes.Add(Describe(name, type.IsAbstract && type.IsSealed ? NamesOf(type.GetMembers(OWN)) : ["*"]));
        if (value is not LuaTable table)
            return;
        using (table)
        {
            List<KeyValuePair<string, object>> inner = table.GetPairs<string, object>();
            if (inner.TrueForAll(constant => constant.Value is long))
                classes.Add(Describe(name, [.. inner.Select(constant => constant.Key)]));
            else
                inner.ForEach(one => AddClasses($"{name}.{one.Key}", one.Value, classes));
        }
    }

    /// <summary>Accessors and inner classes are members, too, and not for scripts.</summary>
    private static string[] NamesOf(MemberInfo[] members) =>
        [.. members.Where(member => member is not (MethodBase { IsSpecialName: true } or Type)).Select(member => member.Name).Distinct()];

    private static string Describe(string name, string[] members)
    {
        var text = new StringBuilder(name).Append(':');
        int start = 0;
        foreach (string member in members.Order(StringComparer.Ordinal))
        {
            if (text.Length - start + member.Length >= 120)
            {
                text.Append("\n   ");
                start = text.Length - 3;
            }
            text.Append($" {member}");
        }
        return text.Append('\n').ToString();
    }
}

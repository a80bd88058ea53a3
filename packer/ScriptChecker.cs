using System.Text.RegularExpressions;
using Engine;
using Lua;

namespace Kestrun.Packer;

/// <summary>Finds what would keep a script from starting: the player would only see that no window comes.</summary>
internal static partial class ScriptChecker
{
    private const string KEYS = "Engine.Key";

    public static void Check(CheckedAsset script, AssetChecker all)
    {
        if (LuaSyntax.FindError(script.Bytes) is var (line, problem))
        {
            script.Report(line > 0 ? $"line {line}" : "", problem);
            return;
        }

        if (TextsChecker.IsIn(script.File.Name))
            TextsChecker.Check(script, all);
        string text = TextAsset.Decode(script.Bytes);
        bool hasKeys = text.Contains(KEYS, StringComparison.Ordinal);
        foreach (Match name in Names().Matches(text))
        {
            Group module = name.Groups["module"], template = name.Groups["template"], key = name.Groups["key"];
            Group ownText = name.Groups["text"], parameter = name.Groups["parameter"], table = name.Groups["table"];
            if (module.Success && !script.Mention(ContentTree.ScriptName(module.Value)) && !IsBuiltIn(module.Value))
                script.Report(PlaceOf(module), $"requires \"{module.Value}\", which doesn't exist");
            if (template.Success && !script.Mention(Bundle.RESOURCES_ROOT + template.Value))
                script.Report(PlaceOf(template), $"names \"{template.Value}\", which doesn't exist{all.Meant(template.Value, script)}");
            if (hasKeys && key.Success && !Enum.IsDefined(typeof(Key), key.Value))
                script.Report(PlaceOf(key), $"there is no key \"{key.Value}\"{Advice.Meant(key.Value, Enum.GetNames<Key>())}");
            if (ownText.Success)
                TextsChecker.CheckUse(script, all, PlaceOf(ownText), ownText.Value);
            if (parameter.Success)
                ConfigChecker.CheckUse(script, all, PlaceOf(parameter), parameter.Value);
            if (table.Success && !script.Mention(ContentTree.TableName(table.Value)))
                script.Warn(PlaceOf(table), $"there is no table \"{table.Value}\"" + Advice.Meant(table.Value,
                    all.Files.Where(file => file.IsTable).Select(file => Path.GetFileNameWithoutExtension(file.Path))));
        }
        foreach (IGrouping<string, Group> uses in KeyLine().Matches(text).Select(line => line.Groups["key"]).GroupBy(key => key.Value))
            if (uses.Skip(1).FirstOrDefault() is { } second)
                script.Warn(PlaceOf(second), $"the key \"{uses.Key}\" does something else already, in {PlaceOf(uses.First())}");

        string PlaceOf(Group found) => $"line {text.AsSpan(0, found.Index).Count('\n') + 1}";
    }

    private static bool IsBuiltIn(string module) => Lua3rdDLL.DLLRegFuncs.Exists(built => built.Key == module);

    /// <summary>
    /// Comments and texts are matched too, so that nothing is found within them. A name that is put together while the
    /// script runs can't be known here.
    /// </summary>
    [GeneratedRegex(
        """
        --\[(?<level>=*)\[.*?\]\k<level>\]
        | --[^\n]*
        | \brequire\s*\(?\s* (?<quote>["']) (?<module>[^"'\n]+) \k<quote> (?!\s*\.\.)
        | \bwindow\.kind\s*\(\s* (?<quote>["']) (?<template>[^"'\n]+) \k<quote> (?!\s*\.\.)
        | (?<![\w.:]) (Engine\.Key|key)\. (?<key>\w+)
        | \btables\.(parameter|list)\(\s* (?<quote>["']) (?<parameter>\w+) \k<quote>
        | \btables\.rows?\(\s* (?<quote>["']) (?<table>\w+) \k<quote>
        | (?<![\w.:]) texts\. (?<text>\w+)
        | "(\\.|[^"\\])*"
        | '(\\.|[^'\\])*'
        | \[(?<level>=*)\[.*?\]\k<level>\]
        """, RegexOptions.Singleline | RegexOptions.IgnorePatternWhitespace)]
    private static partial Regex Names();

    /// <summary>A row that begins with a key says what that does.</summary>
    [GeneratedRegex(@"^[ \t]*\{\s*key\.(?<key>\w+)\s*,", RegexOptions.Multiline)]
    private static partial Regex KeyLine();
}

using System.Text.RegularExpressions;
using Engine;
using Lua;

namespace Kestrun.Packer;

/// <summary>
/// Finds errors that would prevent a script from starting. In the game, players would only notice that a window doesn't
/// open.
/// </summary>
internal static partial class ScriptChecker
{
    /// <summary>The class with the names of the keys. Scripts that contain this name use "key" as a short form of it.</summary>
    private const string KEYS = "Engine.Key";

    public static void Check(CheckedAsset script, AssetChecker assets)
    {
        if (LuaSyntax.FindError(script.Bytes) is { } error)
        {
            script.Report(error.Line > 0 ? $"line {error.Line}" : "", error.Problem);
            return;
        }

        if (TextsChecker.IsTextScript(script.File.Name))
            TextsChecker.Check(script, assets);
        string text = TextAsset.Decode(script.Bytes);
        bool hasKeys = text.Contains(KEYS, StringComparison.Ordinal);
        foreach (Match match in NamePattern().Matches(text))
        {
            Group module = match.Groups["module"], template = match.Groups["template"], key = match.Groups["key"];
            Group ownText = match.Groups["text"], parameter = match.Groups["parameter"], table = match.Groups["table"];
            if (module.Success)
                CheckModule(script, GetPlace(module), module.Value);
            if (template.Success && script.FindAndWatchFile(Bundle.RESOURCES_ROOT + template.Value) is null)
                script.Report(GetPlace(template),
                    $"refers to \"{template.Value}\", which doesn't exist{assets.SuggestClosest(template.Value, script)}");
            if (hasKeys && key.Success && !Enum.IsDefined(typeof(Key), key.Value))
                script.Report(GetPlace(key), $"there is no key \"{key.Value}\"{Advice.SuggestClosest(key.Value, Enum.GetNames<Key>())}");
            if (ownText.Success)
                TextsChecker.CheckTextUse(script, assets, GetPlace(ownText), ownText.Value);
            if (parameter.Success)
                ConfigChecker.CheckParameterUse(script, GetPlace(parameter), parameter.Value);
            if (table.Success && script.FindAndWatchFile(ContentTree.GetTableAssetName(table.Value)) is null)
                script.Warn(GetPlace(table), $"there is no table \"{table.Value}\"" + Advice.SuggestClosest(table.Value,
                    assets.Files.Where(file => file.IsTable).Select(file => Path.GetFileNameWithoutExtension(file.Path))));
        }

        WarnOfRepeatedKeys(script, text);

        string GetPlace(Group found) => $"line {GetLine(text, found)}";
    }

    /// <summary>
    /// Returns the calls that require another module while the script starts. Calls in functions aren't included,
    /// because they run later.
    /// </summary>
    public static IEnumerable<RequireCall> FindCallsAtStart(string text)
    {
        // The keywords of the open blocks. Each of them is closed by an "end".
        var blocks = new Stack<string>();
        foreach (Match match in NamePattern().Matches(text))
        {
            Group module = match.Groups["module"], block = match.Groups["block"];
            if (module.Success && !blocks.Contains("function"))
                yield return new(module.Value, GetLine(text, module));
            if (block.Value == "end")
                blocks.Pop();
            else if (block.Success)
                blocks.Push(block.Value);
        }
    }

    /// <summary>Warns if a table gives two actions to a key, because only the last one works.</summary>
    private static void WarnOfRepeatedKeys(CheckedAsset script, string text)
    {
        // The open tables, with the indentation of their rows and the lines of their keys. A table within another one can
        // use the same keys for something else.
        var tables = new Stack<(int Indent, Dictionary<string, int> Lines)>();
        foreach (Match row in KeyAssignmentPattern().Matches(text))
        {
            Group key = row.Groups["key"];
            int indent = row.Groups["indent"].Length;
            // A table ends at a brace, or the next row of its outer table, that is further to the left than its own rows. A
            // brace that isn't further to the left only ends a row on several lines.
            while (tables.Count > 0 && indent < tables.Peek().Indent)
                tables.Pop();
            if (!key.Success)
                continue;

            if (tables.Count == 0 || indent > tables.Peek().Indent)
                tables.Push((indent, []));
            Dictionary<string, int> lines = tables.Peek().Lines;
            int line = GetLine(text, key);
            bool isNew = lines.TryAdd(key.Value, line);
            if (!isNew)
                script.Warn($"line {line}", $"the key \"{key.Value}\" already has another action in line {lines[key.Value]}");
        }
    }

    private static int GetLine(string text, Group found) => text.AsSpan(0, found.Index).Count('\n') + 1;

    private static void CheckModule(CheckedAsset script, string place, string module)
    {
        if (IsBuiltIn(module))
            return;
        string name = ContentTree.GetScriptAssetName(module);
        PackFile? file = script.FindAndWatchFile(name);
        if (file is null)
        {
            script.Report(place, $"requires the module \"{module}\", which doesn't exist");
            return;
        }

        // The checker finds files in any case, but the game only finds modules with the exact name.
        if (file.Name == name)
            return;
        string folder = Path.GetFileName(Path.GetDirectoryName(file.Path)!);
        script.Report(place, $"requires the module \"{module}\", but its file \"{folder}/{Path.GetFileName(file.Path)}\" " +
            "has other upper and lower case");
    }

    private static bool IsBuiltIn(string module) => Lua3rdDLL.DLLRegFuncs.Exists(library => library.Key == module);

    /// <summary>
    /// Matches the names of modules, templates, keys, texts, parameters and tables in a script, and the keywords that
    /// start and end blocks. It also matches whole comments and other strings, so that names inside them are ignored.
    /// Names that are put together at run time can't be checked.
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
        | \b (?<block>function|if|do|end) \b
        | "(\\.|[^"\\])*"
        | '(\\.|[^'\\])*'
        | \[(?<level>=*)\[.*?\]\k<level>\]
        """, RegexOptions.Singleline | RegexOptions.IgnorePatternWhitespace)]
    private static partial Regex NamePattern();

    /// <summary>
    /// Matches a row of a Lua table that assigns an action to a key, such as "[key.R] = toggleRiding,". It also matches a
    /// closing brace at the beginning of a line, because the table can end there.
    /// </summary>
    [GeneratedRegex(@"^(?<indent>[ \t]*)(\[(Engine\.Key|key)\.(?<key>\w+)\][ \t]*=|\})", RegexOptions.Multiline)]
    private static partial Regex KeyAssignmentPattern();
}

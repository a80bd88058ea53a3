using System.Text.RegularExpressions;
using Engine;
using Kestrun.Config;
using Lua;
using Newtonsoft.Json.Linq;

namespace Kestrun.Packer;

/// <summary>
/// Compares the texts of the languages that the scripts use, because a window doesn't open if its language lacks a
/// text. Names of entities and items aren't compared, because the tables contain them. Each skill with an icon must
/// have a text, too.
/// </summary>
internal static partial class TextsChecker
{
    /// <summary>The module with which scripts read the texts.</summary>
    private const string MODULE = "texts";
    private const string SCRIPT_PREFIX = "texts_", NAMES_TABLE = "names", SKILL_PREFIX = "skills.";
    /// <summary>Lua code that prevents the text scripts from ending the packer or from running forever.</summary>
    private const string SAFETY_CODE = "os.exit = nil debug.sethook(function() error('never ends', 2) end, '', 10000000)";

    /// <param name="name">The full asset name of a script.</param>
    public static bool IsTextScript(string name) => name.StartsWith(SCRIPT_PREFIX, StringComparison.Ordinal);

    /// <summary>
    /// Checks that a language exists. Without its texts no window opens, and without its messages the game refuses the
    /// update.
    /// </summary>
    public static void CheckLanguage(AssetChecker all, CheckedAsset file, string place, string language)
    {
        const string MESSAGES = Bundle.RESOURCES_ROOT + ConfigChecker.MESSAGE_FOLDER, MAIN = $"/{ResourceDefine.MainHint}.txt";
        if (Has("scripts/texts", ContentTree.GetScriptName($"texts.{language}"),
            all.Files.Where(texts => IsTextScript(texts.Name)).Select(texts => Path.GetFileNameWithoutExtension(texts.Path))))
            Has("resources/Config/Msg", MESSAGES + language + MAIN,
                all.Files.Select(texts => texts.Name)
                    .Where(name => name.StartsWith(MESSAGES, StringComparison.Ordinal) && name.EndsWith(MAIN, StringComparison.Ordinal))
                    .Select(name => Path.GetFileName(Path.GetDirectoryName(name)!)));

        bool Has(string folder, string wanted, IEnumerable<string> known)
        {
            if (file.WatchFile(wanted) || !known.Any())
                return true;
            file.Report(place, $"there is no language \"{language}\" in {folder}{Advice.SuggestClosest(language, known)}");
            return false;
        }
    }

    public static void Check(CheckedAsset file, AssetChecker all)
    {
        if (all.GetTexts(file.File) is not { } own)
        {
            // This is only a warning, because the script may work in the game, together with the other scripts.
            ReadTexts(file.Bytes, error =>
                file.Warn("", $"can't be run by itself, so nobody has looked at its texts: {error.Split('\n')[0]}"));
            return;
        }
        foreach ((string name, string text) in own)
            if (GetPlaceholders(text) != "" && PlaceholderPattern().Replace(text.Replace("%%", ""), "").Contains('%'))
                file.Report(GetPlace(file, name),
                    $"the text \"{name}\" fills in \"{GetPlaceholders(text)}\", so a % that is to be read has to be %%");
        foreach (PackFile other in all.Files.Where(other => IsTextScript(other.Name) && other != file.File))
        {
            file.WatchFile(other.Name);
            foreach ((string name, string text) in all.GetTexts(other) ?? [])
                CompareText(file, name, own.GetValueOrDefault(name), text, Path.GetFileName(other.Path));
        }
        file.WatchFile(ContentTree.GetTableName(ResourceDefine.ExpreCfg));
        foreach (JProperty skill in all.GetRows(ResourceDefine.ExpreCfg)?.Properties() ?? [])
            if ((skill.Value as JObject)?[nameof(ExpreSkillConfig.icon)] is not null && !own.ContainsKey($"{SKILL_PREFIX}{skill.Name}.2"))
                file.Report("",
                    $"there is no text \"{SKILL_PREFIX}{skill.Name}\" with a name and what the skill does, though it has an icon");
    }

    /// <summary>
    /// Checks the texts that a window's template refers to. If one doesn't exist, the window never opens.
    /// </summary>
    public static void CheckTemplate(CheckedAsset file, AssetChecker all)
    {
        foreach (JValue named in JsonAsset.Parse(file.Path, file.Bytes).Descendants().OfType<JValue>())
            if (named is { Parent: JProperty { Name: "value" }, Value: string and ['@', _, ..] text })
                CheckTextName(all, file, text[1..], problem => file.Report(JsonAsset.GetPlace(named), problem));
    }

    /// <summary>
    /// Warns if a script refers to a text that doesn't exist, because the script would fail there. It isn't an error,
    /// because the script may use the same name for something else.
    /// </summary>
    public static void CheckTextUse(CheckedAsset script, AssetChecker all, string place, string name)
    {
        string module = ContentTree.GetScriptName(MODULE);
        // The name may also be that of a function in the module. So names that occur in the module's code are ignored.
        if (script.WatchedFiles.Contains(module) && all.FindFile(module) is { } file &&
            !File.ReadAllText(file.Path).Contains(name, StringComparison.Ordinal))
            CheckTextName(all, script, name, problem => script.Warn(place, problem));
    }

    private static void CheckTextName(AssetChecker all, CheckedAsset file, string name, Action<string> report)
    {
        foreach (PackFile texts in all.Files.Where(texts => IsTextScript(texts.Name)))
        {
            file.WatchFile(texts.Name);
            if (all.GetTexts(texts)?.Keys is { } known &&
                !known.Any(text => text == name || text.StartsWith($"{name}.", StringComparison.Ordinal)))
                report($"there is no text \"{name}\" in {Path.GetFileName(texts.Path)}{Advice.SuggestClosest(name, known)}");
        }
    }

    /// <param name="own">The text in this file; null if it is missing.</param>
    private static void CompareText(CheckedAsset file, string name, string? own, string text, string other)
    {
        if (own is null && !name.StartsWith(SKILL_PREFIX, StringComparison.Ordinal))
            file.Report("", $"there is no text \"{name}\", which {other} has");
        else if (own is not null && GetPlaceholders(own) is var placeholders &&
            GetPlaceholders(text) is var others && placeholders != others)
            file.Report(GetPlace(file, name), $"the text \"{name}\" fills in \"{placeholders}\", but in {other} \"{others}\"");
    }

    /// <summary>
    /// Returns the line of a text. The parts of its name are searched one after another. For a text in a list this may
    /// be the line of the list.
    /// </summary>
    private static string GetPlace(CheckedAsset file, string name)
    {
        string text = TextAsset.Decode(file.Bytes);
        int at = 0;
        foreach (string part in name.Split('.'))
            if (new Regex($@"\b{Regex.Escape(part)}\b[""'\]]*\s*=").Match(text, at) is { Success: true } found)
                at = found.Index;
        return $"line {text.AsSpan(0, at).Count('\n') + 1}";
    }

    /// <summary>
    /// Returns the placeholders of a text, in their order. If another language has them in a different order, the
    /// script fails when it fills them in.
    /// </summary>
    private static string GetPlaceholders(string text) => string.Join(' ', PlaceholderPattern().Matches(text).Select(gap => gap.Value));

    [GeneratedRegex(@"%[+\d.]*[a-z]")]
    private static partial Regex PlaceholderPattern();

    /// <summary>
    /// Runs a text script and returns its texts by name. A text in an inner table has a name such as "places.1001".
    /// Null if the script can't run.
    /// </summary>
    /// <param name="report">Receives the reason if the script can't run.</param>
    public static SortedDictionary<string, string>? ReadTexts(byte[] script, Action<string> report)
    {
        // Sort the texts by name, because Lua returns the members of a table in a different order each time.
        var keys = new SortedDictionary<string, string>(StringComparer.Ordinal);
        var machine = new LuaMachine(report);
        try
        {
            if (!machine.Run($"{SAFETY_CODE} texts = (function() {TextAsset.Decode(script)}\nend)()"))
                return null;
            using LuaTable globals = machine.GetGlobals();
            if (globals["texts"] is LuaTable texts)
                AddTexts(texts, "", keys);
        }
        finally
        {
            machine.Close();
        }
        return keys;
    }

    private static void AddTexts(LuaTable texts, string prefix, SortedDictionary<string, string> keys)
    {
        using (texts)
        {
            foreach ((object key, object text) in texts.GetPairs<object, object>())
            {
                string name = $"{prefix}{key}";
                if (name == NAMES_TABLE)
                    continue;
                if (text is LuaTable inner)
                    AddTexts(inner, name + ".", keys);
                else
                    keys[name] = $"{text}";
            }
        }
    }
}

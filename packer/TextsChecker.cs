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
    private const string SAFETY_CODE = "os.exit = nil debug.sethook(function() error('it runs too long', 2) end, '', 10000000)";

    /// <param name="name">The full asset name of a script.</param>
    public static bool IsTextScript(string name) => name.StartsWith(SCRIPT_PREFIX, StringComparison.Ordinal);

    /// <summary>
    /// Checks that a language exists. Without its texts no window opens, and without its messages the game refuses the
    /// update.
    /// </summary>
    public static void CheckLanguage(AssetChecker assets, CheckedAsset file, string place, string language)
    {
        // The texts of a language are in the script "scripts/texts/LANGUAGE.lua".
        IEnumerable<string> textLanguages = assets.Files.Where(script => IsTextScript(script.Name))
            .Select(script => Path.GetFileNameWithoutExtension(script.Path));
        bool hasTexts = CheckExists("scripts/texts", ContentTree.GetScriptAssetName($"texts.{language}"), textLanguages);
        if (!hasTexts)
            return;

        // The messages of a language are in a folder of their own, which must contain the main file.
        const string MESSAGES = Bundle.RESOURCES_ROOT + ConfigChecker.MESSAGE_FOLDER, MAIN_FILE = $"/{ResourceDefine.MainHint}.txt";
        IEnumerable<string> messageLanguages = assets.Files.Select(messages => messages.Name)
            .Where(name => name.StartsWith(MESSAGES, StringComparison.Ordinal) && name.EndsWith(MAIN_FILE, StringComparison.Ordinal))
            .Select(mainFile => Path.GetFileName(Path.GetDirectoryName(mainFile)!));
        CheckExists("resources/Config/Msg", MESSAGES + language + MAIN_FILE, messageLanguages);

        // Returns false, and reports the problem, if a folder has other languages but not this one. A folder without any
        // languages is no problem.
        bool CheckExists(string folder, string languageFile, IEnumerable<string> knownLanguages)
        {
            bool exists = file.FindAndWatchFile(languageFile) is not null;
            if (exists || !knownLanguages.Any())
                return true;
            file.Report(place, $"there is no language \"{language}\" in {folder}{Advice.SuggestClosest(language, knownLanguages)}");
            return false;
        }
    }

    public static void Check(CheckedAsset file, AssetChecker assets)
    {
        if (assets.GetTexts(file.File) is not { } texts)
        {
            // Run the script again to get the reason. This is only a warning, because the script may work in the game,
            // together with the other scripts.
            ReadTexts(file.Bytes, error =>
                file.Warn("", $"the texts weren't checked, because the script can't run on its own: {error.Split('\n')[0]}"));
            return;
        }

        CheckPercentSigns(file, texts);
        CompareWithOtherLanguages(file, texts, assets);
        CheckSkillTexts(file, texts, assets);
    }

    /// <summary>In a text with placeholders, a single percent sign would begin another placeholder.</summary>
    private static void CheckPercentSigns(CheckedAsset file, IReadOnlyDictionary<string, string> texts)
    {
        foreach ((string name, string text) in texts)
        {
            string placeholders = GetPlaceholders(text);
            string textWithoutPlaceholders = PlaceholderPattern().Replace(text.Replace("%%", ""), "");
            bool hasSinglePercent = textWithoutPlaceholders.Contains('%');
            if (placeholders != "" && hasSinglePercent)
                file.Report(GetPlace(file, name),
                    $"the text \"{name}\" has the placeholder \"{placeholders}\", so it needs %% to show a percent sign");
        }
    }

    private static void CompareWithOtherLanguages(
        CheckedAsset file, IReadOnlyDictionary<string, string> texts, AssetChecker assets)
    {
        foreach (PackFile other in assets.Files.Where(other => IsTextScript(other.Name) && other != file.File))
        {
            file.WatchFile(other.Name);
            foreach ((string name, string text) in assets.GetTexts(other) ?? [])
                CompareText(file, name, texts.GetValueOrDefault(name), text, Path.GetFileName(other.Path));
        }
    }

    private static void CheckSkillTexts(CheckedAsset file, IReadOnlyDictionary<string, string> texts, AssetChecker assets)
    {
        file.WatchFile(ContentTree.GetTableAssetName(ResourceDefine.ExpreCfg));
        foreach (JProperty skill in assets.GetRows(ResourceDefine.ExpreCfg)?.Properties() ?? [])
        {
            bool hasIcon = (skill.Value as JObject)?[nameof(ExpreSkillConfig.icon)] is not null;
            // The first text of a skill is its name, the second one its description.
            bool hasDescription = texts.ContainsKey($"{SKILL_PREFIX}{skill.Name}.2");
            if (hasIcon && !hasDescription)
                file.Report("", $"\"{SKILL_PREFIX}{skill.Name}\" must have a name and a description, because the skill has an icon");
        }
    }

    /// <summary>
    /// Checks the texts that a window's template refers to. If one doesn't exist, the window never opens.
    /// </summary>
    public static void CheckTemplate(CheckedAsset file, AssetChecker assets)
    {
        // The setting "value" of a Text refers to a text if it begins with "@".
        foreach (JValue value in JsonAsset.Parse(file.Path, file.Bytes).Descendants().OfType<JValue>())
            if (value is { Parent: JProperty { Name: "value" }, Value: string and ['@', _, ..] reference })
                CheckTextName(assets, file, reference[1..], problem => file.Report(JsonAsset.GetPlace(value), problem));
    }

    /// <summary>
    /// Warns if a script refers to a text that doesn't exist, because the script would fail there. It isn't an error,
    /// because the script may use the same name for something else.
    /// </summary>
    public static void CheckTextUse(CheckedAsset script, AssetChecker assets, string place, string name)
    {
        // A script that doesn't require the module uses the name "texts" for something else.
        string moduleName = ContentTree.GetScriptAssetName(MODULE);
        PackFile? module = script.WatchedFiles.Contains(moduleName) ? assets.FindFile(moduleName) : null;
        if (module is null)
            return;
        // The name may also be that of a function in the module. So names that occur in the module's code are ignored.
        if (!File.ReadAllText(module.Path).Contains(name, StringComparison.Ordinal))
            CheckTextName(assets, script, name, problem => script.Warn(place, problem));
    }

    private static void CheckTextName(AssetChecker assets, CheckedAsset file, string name, Action<string> report)
    {
        foreach (PackFile texts in assets.Files.Where(texts => IsTextScript(texts.Name)))
        {
            file.WatchFile(texts.Name);
            ICollection<string>? known = assets.GetTexts(texts)?.Keys;
            if (known is null)
                continue;
            // The name can also be that of a table with several texts.
            bool exists = known.Any(text => text == name || text.StartsWith($"{name}.", StringComparison.Ordinal));
            if (!exists)
                report($"there is no text \"{name}\" in {Path.GetFileName(texts.Path)}{Advice.SuggestClosest(name, known)}");
        }
    }

    /// <param name="own">The text in this file; null if it is missing.</param>
    /// <param name="other">The same text in the other file.</param>
    private static void CompareText(CheckedAsset file, string name, string? own, string other, string otherFile)
    {
        if (own is null)
        {
            // Missing texts of skills are reported by CheckSkillTexts, which knows whether the skill needs them.
            if (!name.StartsWith(SKILL_PREFIX, StringComparison.Ordinal))
                file.Report("", $"the text \"{name}\" is missing; {otherFile} has it");
            return;
        }
        string ownPlaceholders = GetPlaceholders(own);
        string otherPlaceholders = GetPlaceholders(other);
        if (ownPlaceholders != otherPlaceholders)
            file.Report(GetPlace(file, name),
                $"the text \"{name}\" has the placeholders \"{ownPlaceholders}\", but \"{otherPlaceholders}\" in {otherFile}");
    }

    /// <summary>
    /// Returns the line of a text. The parts of its name are searched one after another. For a text in a list this may
    /// be the line of the list.
    /// </summary>
    private static string GetPlace(CheckedAsset file, string name)
    {
        string text = TextAsset.Decode(file.Bytes);
        int index = 0;
        // For a name such as "places.1001", find the table "places" first, and then the text after it.
        foreach (string part in name.Split('.'))
        {
            Match assignment = new Regex($@"\b{Regex.Escape(part)}\b[""'\]]*\s*=").Match(text, index);
            if (assignment.Success)
                index = assignment.Index;
        }
        return $"line {text.AsSpan(0, index).Count('\n') + 1}";
    }

    /// <summary>
    /// Returns the placeholders of a text, in their order. If another language has them in a different order, the
    /// script fails when it fills them in.
    /// </summary>
    private static string GetPlaceholders(string text) => string.Join(' ', PlaceholderPattern().Matches(text).Select(match => match.Value));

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
        var textsByName = new SortedDictionary<string, string>(StringComparer.Ordinal);
        var machine = new LuaMachine(report);
        try
        {
            bool hasRun = machine.Run($"{SAFETY_CODE} texts = (function() {TextAsset.Decode(script)}\nend)()");
            if (!hasRun)
                return null;
            using LuaTable globals = machine.GetGlobals();
            if (globals["texts"] is LuaTable texts)
                AddTexts(texts, prefix: "", textsByName);
        }
        finally
        {
            machine.Close();
        }
        return textsByName;
    }

    private static void AddTexts(LuaTable texts, string prefix, SortedDictionary<string, string> textsByName)
    {
        using (texts)
        {
            foreach ((object key, object text) in texts.GetPairs<object, object>())
            {
                string name = $"{prefix}{key}";
                if (name == NAMES_TABLE)
                    continue;
                if (text is LuaTable inner)
                    AddTexts(inner, name + ".", textsByName);
                else
                    textsByName[name] = $"{text}";
            }
        }
    }
}

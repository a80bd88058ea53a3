using System.Text.RegularExpressions;
using Engine;
using Kestrun.Config;
using Lua;
using Newtonsoft.Json.Linq;

namespace Kestrun.Packer;

/// <summary>
/// Compares the languages of the scripts' texts: a window that asks for one that its language lacks doesn't open. Names of
/// beings and things are no part of that, for the tables have them. Each skill with a button needs its own.
/// </summary>
internal static partial class TextsChecker
{
    /// <summary>Through it scripts read them.</summary>
    private const string MODULE = "texts";
    private const string FOLDER = "texts_", NAMES = "names", SKILLS = "skills.";
    /// <summary>They run in the packer, which they may neither end nor hold up for good.</summary>
    private const string LIMITS = "os.exit = nil debug.sethook(function() error('never ends', 2) end, '', 10000000)";

    /// <param name="name">A script's full one.</param>
    public static bool IsIn(string name) => name.StartsWith(FOLDER, StringComparison.Ordinal);

    /// <summary>Without its texts no window opens, and without its messages the game takes no update.</summary>
    public static void CheckLanguage(AssetChecker all, CheckedAsset file, string place, string language)
    {
        const string MESSAGES = Bundle.RESOURCES_ROOT + ConfigChecker.MESSAGES, MAIN = $"/{ResourceDefine.MainHint}.txt";
        if (Has("scripts/texts", ContentTree.ScriptName($"texts.{language}"),
            all.Files.Where(texts => IsIn(texts.Name)).Select(texts => Path.GetFileNameWithoutExtension(texts.Path))))
            Has("resources/Config/Msg", MESSAGES + language + MAIN,
                all.Files.Select(texts => texts.Name)
                    .Where(name => name.StartsWith(MESSAGES, StringComparison.Ordinal) && name.EndsWith(MAIN, StringComparison.Ordinal))
                    .Select(name => Path.GetFileName(Path.GetDirectoryName(name)!)));

        bool Has(string folder, string wanted, IEnumerable<string> known)
        {
            if (file.Mention(wanted) || !known.Any())
                return true;
            file.Report(place, $"there is no language \"{language}\" in {folder}{Advice.Meant(language, known)}");
            return false;
        }
    }

    public static void Check(CheckedAsset file, AssetChecker all)
    {
        if (all.TextsOf(file.File) is not { } own)
        {
            // With all other scripts about it, it may run.
            ReadTexts(file.Bytes, error =>
                file.Warn("", $"can't be run by itself, so nobody has looked at its texts: {error.Split('\n')[0]}"));
            return;
        }
        foreach ((string name, string text) in own)
            if (GapsIn(text) != "" && Gap().Replace(text.Replace("%%", ""), "").Contains('%'))
                file.Report(PlaceOf(file, name),
                    $"the text \"{name}\" fills in \"{GapsIn(text)}\", so a % that is to be read has to be %%");
        foreach (PackFile other in all.Files.Where(other => IsIn(other.Name) && other != file.File))
        {
            file.Mention(other.Name);
            foreach ((string name, string text) in all.TextsOf(other) ?? [])
                Compare(file, name, own.GetValueOrDefault(name), text, Path.GetFileName(other.Path));
        }
        file.Mention(ContentTree.TableName(ResourceDefine.ExpreCfg));
        foreach (JProperty skill in all.RowsOf(ResourceDefine.ExpreCfg)?.Properties() ?? [])
            if ((skill.Value as JObject)?[nameof(ExpreSkillConfig.icon)] is not null && !own.ContainsKey($"{SKILLS}{skill.Name}.2"))
                file.Report("", $"there is no text \"{SKILLS}{skill.Name}\" with a name and what the skill does, though it has an icon");
    }

    /// <summary>A window whose template names a text that there isn't never opens.</summary>
    public static void CheckTemplate(CheckedAsset file, AssetChecker all)
    {
        foreach (JValue named in JsonAsset.Parse(file.Path, file.Bytes).Descendants().OfType<JValue>())
            if (named is { Parent: JProperty { Name: "value" }, Value: string and ['@', _, ..] text })
                CheckName(all, file, text[1..], problem => file.Report(JsonAsset.PlaceOf(named), problem));
    }

    /// <summary>Of a script that asks for one, and breaks off there. But it may call something else so.</summary>
    public static void CheckUse(CheckedAsset script, AssetChecker all, string place, string name)
    {
        string module = ContentTree.ScriptName(MODULE);
        // The module has functions, too.
        if (script.Mentions.Contains(module) && all.Find(module) is { } file &&
            !File.ReadAllText(file.Path).Contains(name, StringComparison.Ordinal))
            CheckName(all, script, name, problem => script.Warn(place, problem));
    }

    private static void CheckName(AssetChecker all, CheckedAsset file, string name, Action<string> tell)
    {
        foreach (PackFile texts in all.Files.Where(texts => IsIn(texts.Name)))
        {
            file.Mention(texts.Name);
            if (all.TextsOf(texts)?.Keys is { } known &&
                !known.Any(text => text == name || text.StartsWith($"{name}.", StringComparison.Ordinal)))
                tell($"there is no text \"{name}\" in {Path.GetFileName(texts.Path)}{Advice.Meant(name, known)}");
        }
    }

    /// <param name="own">Null where the file lacks it.</param>
    private static void Compare(CheckedAsset file, string name, string? own, string text, string other)
    {
        if (own is null && !name.StartsWith(SKILLS, StringComparison.Ordinal))
            file.Report("", $"there is no text \"{name}\", which {other} has");
        else if (own is not null && GapsIn(own) is var gaps && GapsIn(text) is var others && gaps != others)
            file.Report(PlaceOf(file, name), $"the text \"{name}\" fills in \"{gaps}\", but in {other} \"{others}\"");
    }

    /// <summary>Along the way to it: one in a list stands at least below its list's name.</summary>
    private static string PlaceOf(CheckedAsset file, string name)
    {
        string text = TextAsset.Decode(file.Bytes);
        int at = 0;
        foreach (string part in name.Split('.'))
            if (new Regex($@"\b{Regex.Escape(part)}\b[""'\]]*\s*=").Match(text, at) is { Success: true } found)
                at = found.Index;
        return $"line {text.AsSpan(0, at).Count('\n') + 1}";
    }

    /// <summary>What scripts fill in, in their order. With another one they would break off where the text is wanted.</summary>
    private static string GapsIn(string text) => string.Join(' ', Gap().Matches(text).Select(gap => gap.Value));

    [GeneratedRegex(@"%[+\d.]*[a-z]")]
    private static partial Regex Gap();

    /// <summary>Texts within others are named by the way to them: "places.1001".</summary>
    /// <param name="report">Hears why a script can't run, for which there is null.</param>
    public static SortedDictionary<string, string>? ReadTexts(byte[] script, Action<string> report)
    {
        // Scripts have them in another order each time.
        var keys = new SortedDictionary<string, string>(StringComparer.Ordinal);
        var machine = new LuaMachine(report);
        try
        {
            if (!machine.Run($"{LIMITS} texts = (function() {TextAsset.Decode(script)}\nend)()"))
                return null;
            using LuaTable globals = machine.GetGlobals();
            if (globals["texts"] is LuaTable texts)
                AddKeys(texts, "", keys);
        }
        finally
        {
            machine.Close();
        }
        return keys;
    }

    private static void AddKeys(LuaTable texts, string way, SortedDictionary<string, string> keys)
    {
        using (texts)
        {
            foreach ((object key, object text) in texts.GetPairs<object, object>())
            {
                string name = $"{way}{key}";
                if (name == NAMES)
                    continue;
                if (text is LuaTable inner)
                    AddKeys(inner, name + ".", keys);
                else
                    keys[name] = $"{text}";
            }
        }
    }
}

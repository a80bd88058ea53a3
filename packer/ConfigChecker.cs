using System.Globalization;
using System.Text.RegularExpressions;
using Engine;
using Kestrun.Config;
using Newtonsoft.Json;
using Newtonsoft.Json.Linq;

namespace Kestrun.Packer;

/// <summary>
/// Looks into the settings that stay texts: parameters and messages have to be JSON, the file of a level also says whom
/// it places where.
/// </summary>
internal static partial class ConfigChecker
{
    public const string PARAMETERS = $"Config/{ResourceDefine.ConfigCfg}.txt";
    public const string MESSAGES = "Config/Msg/";
    private const string LEVELS = "Config/distribute/", LANGUAGE = "langId", EVENTS = "Config/told.txt";

    public static void Check(AssetChecker all, CheckedAsset file)
    {
        JObject json = JsonAsset.Parse(file.Path, file.Bytes);
        if (file.Path == PARAMETERS)
            CheckParameters(all, file, json);
        if (file.Path.StartsWith(LEVELS, StringComparison.Ordinal))
            CheckLevel(all, file, json);
        if (file.Path.StartsWith(MESSAGES, StringComparison.Ordinal))
            CompareMessages(all, file, json);
        if (file.Path == EVENTS)
            SchemaChecker.CheckEvents(file, all, json);
    }

    private static void CheckParameters(AssetChecker all, CheckedAsset file, JObject json)
    {
        CentralFiles.CheckAddress(file.Path, json[Setting.CDN]);
        IEnumerable<JProperty> naming =
            json.Properties().Where(parameter =>
                typeof(ParameterConfig).GetFields().Any(field => field.Name.Equals(parameter.Name, StringComparison.OrdinalIgnoreCase)));
        CheckOthers(file, json.Properties().Except(naming), naming);
        var rows = new JObject(new JProperty("parameters", new JObject(naming)));
        new RecordChecker(all, file, rows).Check(ReadRows(file, rows, typeof(ParameterConfig)));
        if (json.Property(LANGUAGE) is { } chosen)
            TextsChecker.CheckLanguage(all, file, JsonAsset.PlaceOf(chosen), $"{chosen.Value}");
    }

    /// <summary>Scripts may have parameters of their own. But one that is like another that isn't there was hardly meant as such.</summary>
    private static void CheckOthers(CheckedAsset file, IEnumerable<JProperty> others, IEnumerable<JProperty> known)
    {
        string[] missing = [.. typeof(ParameterConfig).GetFields().Select(field => field.Name)
            .Except(known.Select(parameter => parameter.Name), StringComparer.OrdinalIgnoreCase)];
        foreach (JProperty other in others)
            if (Advice.Meant(other.Name, missing, share: 5) is { Length: > 0 } meant)
                file.Warn(JsonAsset.PlaceOf(other), $"the game knows no parameter \"{other.Name}\"{meant}");
    }

    /// <summary>Of a script that asks for a parameter: one that there isn't counts as 0.</summary>
    public static void CheckUse(CheckedAsset script, AssetChecker all, string place, string parameter)
    {
        const string PATH = Bundle.RESOURCES_ROOT + PARAMETERS;
        if (script.Mention(PATH) && AssetChecker.ReadRows(all.Find(PATH)!) is { } given && !given.ContainsKey(parameter))
            script.Warn(place, $"there is no \"{parameter}\" in \"{PARAMETERS}\"" +
                Advice.Meant(parameter, given.Properties().Select(known => known.Name)));
    }

    /// <summary>Messages have codes, and one that a language lacks would be shown as its number.</summary>
    private static void CompareMessages(AssetChecker all, CheckedAsset file, JObject json)
    {
        foreach (JProperty text in json.Properties().Where(text => text.Name != KeyValueConfig.COMMENT_KEY))
            if (text.Value.Type != JTokenType.String || !int.TryParse(text.Name, NumberStyles.None, CultureInfo.InvariantCulture, out _))
                file.Report(JsonAsset.PlaceOf(text), $"\"{text.Name}\": a message is a whole number and its text");
        string name = Path.GetFileName(file.Path);
        foreach (PackFile other in all.Files.Where(other => other != file.File && other.IsConfig &&
            other.Name.Contains(MESSAGES, StringComparison.Ordinal) && Path.GetFileName(other.Name) == name))
        {
            file.Mention(other.Name);
            string language = Path.GetFileName(Path.GetDirectoryName(other.Name)!);
            foreach (JProperty text in AssetChecker.ReadRows(other)?.Properties() ?? [])
                if (json.Property(text.Name) is not { } own)
                    file.Report("", $"there is no text {text.Name}, which \"{language}\" has");
                else if (GapsIn(own) is var gaps && GapsIn(text) is var others && gaps != others)
                    file.Report(JsonAsset.PlaceOf(own), $"text {text.Name} fills in \"{gaps}\", but in \"{language}\" \"{others}\"");
        }
    }

    /// <summary>What the game fills in, in whatever order. A brace by itself would keep the text from being shown.</summary>
    private static string GapsIn(JProperty text) => text.Name == KeyValueConfig.COMMENT_KEY
        ? ""
        : string.Join(' ', Gap().Matches($"{text.Value}").Select(gap => gap.Value).Distinct().Order(StringComparer.Ordinal));

    [GeneratedRegex(@"\{\d+\}|[{}]")]
    private static partial Regex Gap();

    private static void CheckLevel(AssetChecker all, CheckedAsset file, JObject json)
    {
        foreach (JProperty part in json.Properties())
        {
            string? className = ResourceDefine.distributeDefines.GetValueOrDefault(part.Name);
            string parts = string.Join(", ", ResourceDefine.distributeDefines.Keys);
            if (className is null || part.Value is not JObject rows)
                file.Report(JsonAsset.PlaceOf(part), $"a level is made of {parts}, each with its records");
            else
            {
                Dictionary<string, KxConfig> records = ReadRows(file, rows, KxConfig.FindClass(className)!);
                new RecordChecker(all, file, rows).Check(records);
                foreach (var (key, record) in records)
                    WarnOfAbsent(all, file, rows.Property(key)!, (BaseDistributeConfig)record);
            }
        }
    }

    /// <summary>Of what only who plays alone would find there.</summary>
    private static void WarnOfAbsent(AssetChecker all, CheckedAsset file, JProperty row, BaseDistributeConfig home)
    {
        string place = Path.GetFileNameWithoutExtension(file.Path);
        foreach (string table in (string[])[ResourceDefine.WorldCfg, ResourceDefine.LevelCfg])
        {
            file.Mention(ContentTree.TableName(table));
            if (home.spawnOnStart && (all.RowsOf(table)?[place] as JObject)?[nameof(MapConfig.singleScene)] is JValue { Value: true })
                Warn("only scripts bring somebody to a place with \"singleScene\"");
        }
        if (home is DoodadDistributeConfig { spawnOnStart: true, type: not (DoodadType.Default or DoodadType.JumpBlock) and var type })
            Warn($"the local servers bring no {type}");

        void Warn(string problem) =>
            file.Warn($"{JsonAsset.PlaceOf(row)}, record {row.Name}", $"{nameof(home.spawnOnStart)}: online {problem}; see docs/steps.md");
    }

    /// <summary>The game itself passes over what it doesn't know, and whoever wrote it would wonder.</summary>
    private static Dictionary<string, KxConfig> ReadRows(CheckedAsset file, JObject rows, Type type)
    {
        var records = new Dictionary<string, KxConfig>();
        foreach (JProperty row in rows.Properties())
        {
            try
            {
                _ = row.Value.ToObject(type, JsonAsset.PlainMapper);
                records[row.Name] = ConfigHelper.ParseConfig(type, row.Value);
                CheckNames(file, row.Name, row.Value, records[row.Name]);
            }
            catch (JsonException error)
            {
                (string place, string problem) = JsonAsset.Describe(error, row.Value);
                file.Report($"{place}, record {row.Name}", problem);
            }
        }
        return records;
    }

    /// <summary>
    /// Scripts read these files as they stand, and so by exact names, whereas the mapper minds no capital letters. What a thing's data
    /// can hold is known only now.
    /// </summary>
    private static void CheckNames(CheckedAsset file, string record, JToken json, object? value)
    {
        if (json is JArray list && value is Array items)
            for (int i = 0; i < list.Count; i++)
                CheckNames(file, record, list[i], items.GetValue(i));
        // Some kinds of data are for scripts alone.
        if (json is not JObject row || value?.GetType().GetFields() is not { Length: > 0 } fields)
            return;
        foreach (JProperty setting in row.Properties())
            if (Array.Find(fields, field => field.Name == setting.Name) is { } known)
                CheckNames(file, record, setting.Value, known.GetValue(value));
            else
                file.Report($"{JsonAsset.PlaceOf(setting)}, record {record}",
                    $"{setting.Name}: there is no such setting{Advice.Meant(setting.Name, fields.Select(field => field.Name))}");
    }
}

using System.Globalization;
using System.Text.RegularExpressions;
using Engine;
using Kestrun.Config;
using Newtonsoft.Json;
using Newtonsoft.Json.Linq;

namespace Kestrun.Packer;

/// <summary>
/// Checks the configuration files that aren't compiled: parameters, messages, events, and the lists of entities on each
/// map.
/// </summary>
internal static partial class ConfigChecker
{
    public const string PARAMETER_FILE = $"Config/{ResourceDefine.ConfigCfg}.txt";
    public const string MESSAGE_FOLDER = "Config/Msg/";
    private const string MAP_FOLDER = "Config/distribute/", LANGUAGE_PARAMETER = "langId", EVENT_FILE = "Config/told.txt";

    public static void Check(AssetChecker all, CheckedAsset file)
    {
        JObject json = JsonAsset.Parse(file.Path, file.Bytes);
        if (file.Path == PARAMETER_FILE)
            CheckParameters(all, file, json);
        if (file.Path.StartsWith(MAP_FOLDER, StringComparison.Ordinal))
            CheckMap(all, file, json);
        if (file.Path.StartsWith(MESSAGE_FOLDER, StringComparison.Ordinal))
            CompareMessages(all, file, json);
        if (file.Path == EVENT_FILE)
            SchemaChecker.CheckEvents(file, all, json);
    }

    private static void CheckParameters(AssetChecker all, CheckedAsset file, JObject json)
    {
        CentralFiles.CheckAddress(file.Path, json[Setting.CDN]);
        IEnumerable<JProperty> gameParameters =
            json.Properties().Where(parameter =>
                typeof(ParameterConfig).GetFields().Any(field => field.Name.Equals(parameter.Name, StringComparison.OrdinalIgnoreCase)));
        CheckUnknownParameters(file, json.Properties().Except(gameParameters), gameParameters);
        var rows = new JObject(new JProperty("parameters", new JObject(gameParameters)));
        new RecordChecker(all, file, rows).Check(ReadRecords(file, rows, typeof(ParameterConfig)));
        if (json.Property(LANGUAGE_PARAMETER) is { } chosen)
            TextsChecker.CheckLanguage(all, file, JsonAsset.GetPlace(chosen), $"{chosen.Value}");
    }

    /// <summary>
    /// Warns of an unknown parameter if its name resembles a missing one. Other unknown parameters may belong to
    /// scripts.
    /// </summary>
    private static void CheckUnknownParameters(CheckedAsset file, IEnumerable<JProperty> others, IEnumerable<JProperty> known)
    {
        string[] missing = [.. typeof(ParameterConfig).GetFields().Select(field => field.Name)
            .Except(known.Select(parameter => parameter.Name), StringComparer.OrdinalIgnoreCase)];
        foreach (JProperty other in others)
            if (Advice.SuggestClosest(other.Name, missing, share: 5) is { Length: > 0 } meant)
                file.Warn(JsonAsset.GetPlace(other), $"the game knows no parameter \"{other.Name}\"{meant}");
    }

    /// <summary>Warns if a script reads a parameter that doesn't exist. The script would get 0 instead.</summary>
    public static void CheckParameterUse(CheckedAsset script, AssetChecker all, string place, string parameter)
    {
        const string PATH = Bundle.RESOURCES_ROOT + PARAMETER_FILE;
        if (script.WatchFile(PATH) && AssetChecker.ReadJson(all.FindFile(PATH)!) is { } given && !given.ContainsKey(parameter))
            script.Warn(place, $"there is no \"{parameter}\" in \"{PARAMETER_FILE}\"" +
                Advice.SuggestClosest(parameter, given.Properties().Select(known => known.Name)));
    }

    /// <summary>
    /// Compares the messages of the languages. If a language lacks a message, players would see its number instead.
    /// </summary>
    private static void CompareMessages(AssetChecker all, CheckedAsset file, JObject json)
    {
        foreach (JProperty text in json.Properties().Where(text => text.Name != KeyValueConfig.COMMENT_KEY))
            if (text.Value.Type != JTokenType.String || !int.TryParse(text.Name, NumberStyles.None, CultureInfo.InvariantCulture, out _))
                file.Report(JsonAsset.GetPlace(text), $"\"{text.Name}\": a message is a whole number and its text");
        string name = Path.GetFileName(file.Path);
        foreach (PackFile other in all.Files.Where(other => other != file.File && other.IsConfig &&
            other.Name.Contains(MESSAGE_FOLDER, StringComparison.Ordinal) && Path.GetFileName(other.Name) == name))
        {
            file.WatchFile(other.Name);
            string language = Path.GetFileName(Path.GetDirectoryName(other.Name)!);
            foreach (JProperty text in AssetChecker.ReadJson(other)?.Properties() ?? [])
                if (json.Property(text.Name) is not { } own)
                    file.Report("", $"there is no text {text.Name}, which \"{language}\" has");
                else if (GetPlaceholders(own) is var placeholders &&
                    GetPlaceholders(text) is var others && placeholders != others)
                    file.Report(JsonAsset.GetPlace(own),
                        $"text {text.Name} fills in \"{placeholders}\", but in \"{language}\" \"{others}\"");
        }
    }

    /// <summary>
    /// Returns the placeholders of a text, in a fixed order. Single braces are included, because the game can't show a
    /// text that contains one.
    /// </summary>
    private static string GetPlaceholders(JProperty text) => text.Name == KeyValueConfig.COMMENT_KEY
        ? ""
        : string.Join(' ', PlaceholderPattern().Matches($"{text.Value}").Select(gap => gap.Value).Distinct().Order(StringComparer.Ordinal));

    [GeneratedRegex(@"\{\d+\}|[{}]")]
    private static partial Regex PlaceholderPattern();

    private static void CheckMap(AssetChecker all, CheckedAsset file, JObject json)
    {
        foreach (JProperty part in json.Properties())
        {
            string? className = ResourceDefine.distributeDefines.GetValueOrDefault(part.Name);
            string parts = string.Join(", ", ResourceDefine.distributeDefines.Keys);
            if (className is null || part.Value is not JObject rows)
                file.Report(JsonAsset.GetPlace(part), $"a level is made of {parts}, each with its records");
            else
            {
                Dictionary<string, KxConfig> records = ReadRecords(file, rows, KxConfig.FindClass(className)!);
                new RecordChecker(all, file, rows).Check(records);
                foreach (var (key, record) in records)
                    WarnOfOfflineOnly(all, file, rows.Property(key)!, (BaseDistributeConfig)record);
            }
        }
    }

    /// <summary>Warns of an entity that would appear in offline play but not online.</summary>
    private static void WarnOfOfflineOnly(AssetChecker all, CheckedAsset file, JProperty row, BaseDistributeConfig entity)
    {
        string place = Path.GetFileNameWithoutExtension(file.Path);
        foreach (string table in (string[])[ResourceDefine.WorldCfg, ResourceDefine.LevelCfg])
        {
            file.WatchFile(ContentTree.GetTableName(table));
            if (entity.spawnOnStart && (all.GetRows(table)?[place] as JObject)?[nameof(MapConfig.singleScene)] is JValue { Value: true })
                Warn("only scripts bring somebody to a place with \"singleScene\"");
        }
        if (entity is DoodadDistributeConfig { spawnOnStart: true, type: not (DoodadType.Default or DoodadType.JumpBlock) and var type })
            Warn($"the local servers bring no {type}");

        void Warn(string problem) =>
            file.Warn($"{JsonAsset.GetPlace(row)}, record {row.Name}",
                $"{nameof(entity.spawnOnStart)}: online {problem}; see docs/steps.md");
    }

    /// <summary>Reads records and reports unknown settings, which the game itself ignores without a message.</summary>
    private static Dictionary<string, KxConfig> ReadRecords(CheckedAsset file, JObject rows, Type type)
    {
        var records = new Dictionary<string, KxConfig>();
        foreach (JProperty row in rows.Properties())
        {
            try
            {
                _ = row.Value.ToObject(type, JsonAsset.PlainSerializer);
                records[row.Name] = ConfigHelper.ParseConfig(type, row.Value);
                CheckSettingNames(file, row.Name, row.Value, records[row.Name]);
            }
            catch (JsonException error)
            {
                (string place, string problem) = JsonAsset.DescribeError(error, row.Value);
                file.Report($"{place}, record {row.Name}", problem);
            }
        }
        return records;
    }

    /// <summary>
    /// Reports settings with unknown names. The JSON reader ignores case, but scripts read the same files and need the
    /// exact names. The check needs the finished record, because some types are only known after the JSON was read.
    /// </summary>
    private static void CheckSettingNames(CheckedAsset file, string record, JToken json, object? value)
    {
        if (json is JArray list && value is Array items)
            for (int i = 0; i < list.Count; i++)
                CheckSettingNames(file, record, list[i], items.GetValue(i));
        // Some types have no fields, because only scripts read their data.
        if (json is not JObject row || value?.GetType().GetFields() is not { Length: > 0 } fields)
            return;
        foreach (JProperty setting in row.Properties())
            if (Array.Find(fields, field => field.Name == setting.Name) is { } known)
                CheckSettingNames(file, record, setting.Value, known.GetValue(value));
            else
                file.Report($"{JsonAsset.GetPlace(setting)}, record {record}",
                    $"{setting.Name}: there is no such setting{Advice.SuggestClosest(setting.Name, fields.Select(field => field.Name))}");
    }
}

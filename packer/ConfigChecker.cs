using System.Globalization;
using System.Reflection;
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

    public static void Check(AssetChecker assets, CheckedAsset file)
    {
        JObject json = JsonAsset.Parse(file.Path, file.Bytes);
        if (file.Path == PARAMETER_FILE)
            CheckParameters(assets, file, json);
        if (file.Path.StartsWith(MAP_FOLDER, StringComparison.Ordinal))
            CheckMap(assets, file, json);
        if (file.Path.StartsWith(MESSAGE_FOLDER, StringComparison.Ordinal))
            CompareMessages(assets, file, json);
        if (file.Path == EVENT_FILE)
            SchemaChecker.CheckEvents(file, assets, json);
    }

    private static void CheckParameters(AssetChecker assets, CheckedAsset file, JObject json)
    {
        CentralFiles.CheckAddress(file.Path, json[Setting.CDN]);
        HashSet<string> gameNames =
            new(typeof(ParameterConfig).GetFields().Select(field => field.Name), StringComparer.OrdinalIgnoreCase);
        JProperty[] gameParameters = [.. json.Properties().Where(parameter => gameNames.Contains(parameter.Name))];
        CheckUnknownParameters(file, json.Properties().Except(gameParameters), gameParameters);
        // The record checker expects a table, so make one with a single record.
        var rows = new JObject(new JProperty("parameters", new JObject(gameParameters)));
        new RecordChecker(assets, file, rows).Check(ReadRecords(file, rows, typeof(ParameterConfig)));
        if (json.Property(LANGUAGE_PARAMETER) is { } language)
            TextsChecker.CheckLanguage(assets, file, JsonAsset.GetPlace(language), $"{language.Value}");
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
        {
            // Only about one in five letters may differ, because scripts may have parameters with similar names.
            string suggestion = Advice.SuggestClosest(other.Name, missing, lettersPerMistake: 5);
            if (suggestion != "")
                file.Warn(JsonAsset.GetPlace(other), $"unknown parameter \"{other.Name}\"{suggestion}");
        }
    }

    /// <summary>Warns if a script reads a parameter that doesn't exist. The script would get 0 instead.</summary>
    public static void CheckParameterUse(CheckedAsset script, string place, string parameter)
    {
        const string PATH = Bundle.RESOURCES_ROOT + PARAMETER_FILE;
        PackFile? file = script.FindAndWatchFile(PATH);
        if (file is null)
            return;
        JObject? parameters = AssetChecker.ReadJson(file);
        if (parameters is not null && !parameters.ContainsKey(parameter))
            script.Warn(place, $"there is no parameter \"{parameter}\" in \"{PARAMETER_FILE}\"" +
                Advice.SuggestClosest(parameter, parameters.Properties().Select(known => known.Name)));
    }

    /// <summary>
    /// Compares the messages of the languages. If a language lacks a message, players would see its number instead.
    /// </summary>
    private static void CompareMessages(AssetChecker assets, CheckedAsset file, JObject json)
    {
        foreach (JProperty message in json.Properties().Where(message => message.Name != KeyValueConfig.COMMENT_KEY))
        {
            bool hasValidCode = int.TryParse(message.Name, NumberStyles.None, CultureInfo.InvariantCulture, out _);
            if (!hasValidCode || message.Value.Type != JTokenType.String)
                file.Report(JsonAsset.GetPlace(message),
                    $"\"{message.Name}\": a message must have a whole number as its name, and a text in quotes as its value");
        }

        string fileName = Path.GetFileName(file.Path);
        foreach (PackFile other in assets.Files)
        {
            bool isMessageFile = other.IsConfig && other.Name.Contains(MESSAGE_FOLDER, StringComparison.Ordinal);
            if (other == file.File || !isMessageFile || Path.GetFileName(other.Name) != fileName)
                continue;
            file.WatchFile(other.Name);
            string language = Path.GetFileName(Path.GetDirectoryName(other.Name)!);
            foreach (JProperty message in AssetChecker.ReadJson(other)?.Properties() ?? [])
                CompareMessage(file, json.Property(message.Name), message, language);
        }
    }

    /// <param name="own">The message in the checked file; null if it is missing.</param>
    /// <param name="other">The same message in another language.</param>
    private static void CompareMessage(CheckedAsset file, JProperty? own, JProperty other, string otherLanguage)
    {
        if (own is null)
        {
            file.Report("", $"the message {other.Name} is missing; \"{otherLanguage}\" has it");
            return;
        }
        string ownPlaceholders = GetPlaceholders(own);
        string otherPlaceholders = GetPlaceholders(other);
        if (ownPlaceholders != otherPlaceholders)
            file.Report(JsonAsset.GetPlace(own),
                $"the message {other.Name} has the placeholders \"{ownPlaceholders}\", but \"{otherPlaceholders}\" in \"{otherLanguage}\"");
    }

    /// <summary>
    /// Returns the placeholders of a text, in a fixed order. Single braces are included, because the game can't show a
    /// text that contains one.
    /// </summary>
    private static string GetPlaceholders(JProperty message)
    {
        if (message.Name == KeyValueConfig.COMMENT_KEY)
            return "";
        IEnumerable<string> placeholders = PlaceholderPattern().Matches($"{message.Value}").Select(match => match.Value);
        return string.Join(' ', placeholders.Distinct().Order(StringComparer.Ordinal));
    }

    [GeneratedRegex(@"\{\d+\}|[{}]")]
    private static partial Regex PlaceholderPattern();

    private static void CheckMap(AssetChecker assets, CheckedAsset file, JObject json)
    {
        foreach (JProperty part in json.Properties())
        {
            string? className = ResourceDefine.distributeDefines.GetValueOrDefault(part.Name);
            if (className is null || part.Value is not JObject rows)
            {
                string known = string.Join(", ", ResourceDefine.distributeDefines.Keys);
                file.Report(JsonAsset.GetPlace(part),
                    $"{part.Name}: this file can only contain {known}, each with its records in braces");
                continue;
            }
            Dictionary<string, KxConfig> records = ReadRecords(file, rows, KxConfig.FindClass(className)!);
            new RecordChecker(assets, file, rows).Check(records);
            foreach (var (key, record) in records)
                WarnOfOfflineOnlyValues(assets, file, rows.Property(key)!, (BaseDistributeConfig)record);
        }
    }

    /// <summary>Warns of an entity that would appear in offline play but not online.</summary>
    private static void WarnOfOfflineOnlyValues(AssetChecker assets, CheckedAsset file, JProperty row, BaseDistributeConfig entity)
    {
        string mapId = Path.GetFileNameWithoutExtension(file.Path);
        foreach (string table in (string[])[ResourceDefine.WorldCfg, ResourceDefine.LevelCfg])
        {
            file.WatchFile(ContentTree.GetTableAssetName(table));
            var map = assets.GetRows(table)?[mapId] as JObject;
            bool isSingleScene = map?[nameof(MapConfig.singleScene)] is JValue { Value: true };
            if (entity.spawnOnStart && isSingleScene)
                Warn("only scripts create entities in a place with \"singleScene\"");
        }
        if (entity is DoodadDistributeConfig { spawnOnStart: true, type: not (DoodadType.Default or DoodadType.JumpBlock) and var type })
            Warn($"the local servers create no objects of the type {type}");

        void Warn(string reason) =>
            file.Warn($"{JsonAsset.GetPlace(row)}, record {row.Name}",
                $"{nameof(entity.spawnOnStart)}: has no effect online, because {reason}; see docs/steps.md");
    }

    /// <summary>Reads records and reports unknown settings, which the game itself ignores without a message.</summary>
    private static Dictionary<string, KxConfig> ReadRecords(CheckedAsset file, JObject rows, Type type)
    {
        var records = new Dictionary<string, KxConfig>();
        foreach (JProperty row in rows.Properties())
        {
            try
            {
                // This call only checks the values. The next one creates the record as the game does.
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
        if (json is not JObject row || value is null)
            return;
        // Some types have no fields, because only scripts read their data.
        FieldInfo[] fields = value.GetType().GetFields();
        if (fields.Length == 0)
            return;
        foreach (JProperty setting in row.Properties())
        {
            FieldInfo? field = Array.Find(fields, field => field.Name == setting.Name);
            if (field is null)
                file.Report($"{JsonAsset.GetPlace(setting)}, record {record}",
                    $"{setting.Name}: unknown setting{Advice.SuggestClosest(setting.Name, fields.Select(known => known.Name))}");
            else
                CheckSettingNames(file, record, setting.Value, field.GetValue(value));
        }
    }
}

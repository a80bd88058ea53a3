using System.Collections;
using System.Globalization;
using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Newtonsoft.Json.Linq;

namespace Kestrun.Packer;

/// <summary>Checks the assets and table rows that records refer to.</summary>
/// <param name="source">The JSON of the records, which contains the line numbers.</param>
internal sealed class RecordChecker(AssetChecker all, CheckedAsset file, JObject source)
{
    /// <summary>The columns that contain the skill that follows another one.</summary>
    private static readonly string[] mNextSkillColumns =
        [nameof(ExpreSkillConfig.nextInputSkill), nameof(ExpreSkillConfig.nextPartSkill), nameof(ExpreSkillConfig.hitNextPartSkill)];

    /// <summary>
    /// The names, tags and layers that every scene of the game must contain, and what would happen without them.
    /// </summary>
    private static readonly (string Part, string Consequence)[] mRequiredParts =
    [
        ("MainCamera", "without which the game can't open there"),
        ("UICamera", "without which the game can't open there"),
        ("GroundNormal", "so clicks and the camera find no ground"),
    ];

    private readonly HashSet<(string, string?, string)> mReported = [];

    public void Check(Dictionary<string, KxConfig> records)
    {
        foreach ((string key, KxConfig record) in records)
            Check(key, record, isWhole: true);
    }

    /// <summary>
    /// Checks that the scene's name is that of its file, because the game loads the scene by its name and opens it by
    /// its path.
    /// </summary>
    private void CheckScene(string key, SceneConfig scene)
    {
        if (scene.scenePath is { Length: > 0 } path && !Path.HasExtension(path))
            file.Report(GetPlace(key, nameof(scene.scenePath), path), $"scenePath: there is no \"{path}\"{all.SuggestClosest(path, file)}");
        string name = Path.GetFileNameWithoutExtension(scene.scenePath ?? "");
        if (scene.sceneName != name)
            file.Report(GetPlace(key, nameof(scene.sceneName), scene.sceneName ?? ""),
                $"sceneName: is \"{scene.sceneName}\", but that of the file in scenePath is \"{name}\"");
    }

    /// <summary>
    /// Checks that heroes can enter a map: its ID must be in the valid range, and its scene must have ground, cameras
    /// and a list of entities.
    /// </summary>
    private void CheckMap(string key, MapConfig map)
    {
        if (ConfigHelper.GetMapTable(int.TryParse(key, out int id) ? id : 0) !=
            (map is WorldConfig ? ResourceDefine.WorldCfg : ResourceDefine.LevelCfg))
            file.Report(GetPlace(key, null, ""), "nobody gets there: the numbers of places are " +
                $"1000 to 4999 in \"{ResourceDefine.WorldCfg}\", 5000 to 99998 in \"{ResourceDefine.LevelCfg}\"");
        file.WatchFile(ContentTree.GetTableName(ResourceDefine.SceneCfg));
        string? path = (string?)(all.GetRows(ResourceDefine.SceneCfg)?[$"{map.sceneId}"] as JObject)?[nameof(SceneConfig.scenePath)];
        if (path is not null && file.WatchFile(path) && AssetChecker.ReadJson(all.FindFile(path)!) is { } scene)
        {
            if (string.IsNullOrEmpty($"{scene["navMesh"]}"))
                ReportMissing("navMesh", "so it has no ground");
            var texts = new HashSet<string>();
            AddTexts(texts, scene);
            foreach ((string part, string consequence) in mRequiredParts)
                if (!texts.Contains(part))
                    ReportMissing(part, consequence);
        }
        string entityList = $"Config/distribute/{key}.txt";
        if (!file.WatchFile(Bundle.RESOURCES_ROOT + entityList))
            file.Report(GetPlace(key, null, ""), $"there is no \"{entityList}\", which says who lives there; {{}} for nobody");

        void ReportMissing(string part, string what) => file.Report(
            GetPlace(key, nameof(map.sceneId), $"{map.sceneId}"), $"sceneId: \"{path}\" has no \"{part}\", {what}");
    }

    /// <summary>
    /// Collects all texts of a scene and of the templates in it. They include the names, tags and layers of its
    /// objects.
    /// </summary>
    private void AddTexts(HashSet<string> texts, JObject scene)
    {
        foreach (string text in scene.Descendants().OfType<JValue>().Select(value => value.Value).OfType<string>())
            if (texts.Add(text) && text.EndsWith(".prefab", StringComparison.Ordinal) && file.WatchFile(Bundle.RESOURCES_ROOT + text) &&
                AssetChecker.ReadJson(all.FindFile(Bundle.RESOURCES_ROOT + text)!) is { } template)
                AddTexts(texts, template);
    }

    /// <summary>
    /// Checks that an object has the same type in the map's file as in its table. Offline play uses the table, the
    /// servers use the map's file.
    /// </summary>
    private void CheckDoodad(string key, DoodadDistributeConfig doodad)
    {
        if (all.GetRows(ResourceDefine.DoodadCfg)?[$"{doodad.configId}"] is JObject row &&
            Enum.TryParse($"{row[nameof(DoodadConfig.doodadType)] ?? 0}", out DoodadType own) && own != doodad.type)
            file.Report(GetPlace(key, nameof(doodad.type), $"{doodad.type}"),
                $"type: is {doodad.type}, but {doodad.configId} is {own} in the table \"{ResourceDefine.DoodadCfg}\"");
        if (doodad.type == DoodadType.Default)
            CheckBlessings(key);
    }

    /// <summary>Checks that there are blessings, because a hero who touches a banner stone must receive one.</summary>
    private void CheckBlessings(string key)
    {
        const string BLESSINGS = nameof(ParameterConfig.blessings), PATH = Bundle.RESOURCES_ROOT + ConfigChecker.PARAMETER_FILE;
        if (file.WatchFile(PATH) && AssetChecker.ReadJson(all.FindFile(PATH)!) is { } given &&
            given[BLESSINGS] is null or JArray { Count: 0 })
            file.Report(GetPlace(key, null, ""),
                $"a banner stone, but \"{ConfigChecker.PARAMETER_FILE}\" has no \"{BLESSINGS}\" that it could give");
    }

    /// <summary>
    /// Checks that a level requires more experience than the last one. Otherwise heroes would skip a level or never
    /// reach one.
    /// </summary>
    private void CheckExperience(string key, PlayerLvConfig level)
    {
        if (source[$"{level.level - 1}"] is JObject last && level.experience <= ((int?)last[nameof(level.experience)] ?? 0))
            file.Report(GetPlace(key, nameof(level.experience), $"{level.experience}"),
                $"experience: {level.experience} isn't more than that of the level before");
    }

    /// <summary>Warns of values that have no effect in this record.</summary>
    private void WarnOfUnusedValues(string key, object row)
    {
        if (row is FeatureEffectConfig { type: FeaEffectType.ADD_PROP, value: { Length: > 0 } value })
            file.Warn(GetPlace(key, nameof(FeatureEffectConfig.value), value),
                $"value: {FeaEffectType.ADD_PROP} does nothing; properties are changed by buffs");
        if (row is not ActionConfig { checkBox.Length: > 0, name: { } motion })
            return;
        file.WatchFile(ContentTree.GetTableName(ResourceDefine.ExpreCfg));
        if (all.GetRows(ResourceDefine.ExpreCfg)?.Properties()
            .Any(skill => (string?)(skill.Value as JObject)?[nameof(ExpreSkillConfig.actionName)] == motion) == false)
            file.Warn(GetPlace(key, nameof(ActionConfig.name), motion), $"checkBox: strikes nobody, for no skill plays \"{motion}\"");
    }

    /// <summary>Warns of values that only work in offline play, because the local servers don't support them.</summary>
    private void WarnOfOfflineOnly(string key, object row)
    {
        const string FOR_MONSTERS = " for beasts";
        (string? column, string suffix) = row switch
        {
            MonsterConfig { fixDamage: > 0 } => (nameof(MonsterConfig.fixDamage), ""),
            ExpreSkillConfig { specialSkillClass: "AreaRandomBullets" } => (nameof(ExpreSkillConfig.specialSkillTypeStr), ""),
            ExpreSkillConfig { nextPartSkill: > 0 } => (nameof(ExpreSkillConfig.nextPartSkill), FOR_MONSTERS),
            ExpreSkillConfig { hitNextPartSkill: > 0 } => (nameof(ExpreSkillConfig.hitNextPartSkill), FOR_MONSTERS),
            BulletConfig { hitTargetBulletId: > 0 } => (nameof(BulletConfig.hitTargetBulletId), FOR_MONSTERS),
            BulletConfig { durationEndBulletId: > 0 } => (nameof(BulletConfig.durationEndBulletId), FOR_MONSTERS),
            BulletConfig { pathData: var path } when !IsStraightPath(path) => (nameof(BulletConfig.pathData), FOR_MONSTERS),
            _ => (null, ""),
        };
        if (column is not null)
            file.Warn(GetPlace(key, column, $"{source[key]?[column]}"),
                $"{column}: the local servers don't do that{suffix}; see docs/buffs.md");
    }

    private static bool IsStraightPath(string? path) =>
        path?.Replace(" ", "", StringComparison.Ordinal).StartsWith($"[[{(int)PathType.Linear},", StringComparison.Ordinal) == true;

    /// <param name="isWhole">True for a whole record, false for a row within one.</param>
    private void Check(string key, object row, bool isWhole)
    {
        if (row is SceneConfig scene)
            CheckScene(key, scene);
        if (row is MapConfig map)
            CheckMap(key, map);
        if (row is DoodadDistributeConfig doodad)
            CheckDoodad(key, doodad);
        if (row is PlayerLvConfig level)
            CheckExperience(key, level);
        if (row is StateMotionMapConfig && State.GetStateID(key) == State.NONE)
            file.Report(GetPlace(key, null, ""), $"nobody is ever in the state \"{key}\", and another one lacks its motions");
        if (isWhole)
            WarnOfOfflineOnly(key, row);
        WarnOfUnusedValues(key, row);
        foreach (RecordColumn column in RecordColumn.GetAll(row.GetType()))
        {
            object? value = column.Field is null ? key : column.Field.GetValue(row);
            if (value is null or <= 0 or 0f or "" or ICollection { Count: 0 } && IsRequired(column, row))
                Report(key, column, "", "is missing");
            if (isWhole && column.Replacements.Length > 0)
                CheckIfReplaced(key, column);
            if (value is null)
                continue;
            if (column.RepeatsKey && isWhole && ToText(value) != key)
                Report(key, column, ToText(value), $"is {value}, but the key of this record is {key}");
            foreach (FormulaOfAttribute rule in column.Formulas)
                if (AppliesTo(rule, row) && GetFormulaNames(rule, row) is { } names)
                    CheckFormula(key, column, rule, names, (string)value);
            if (column.Numbers is not null)
                CheckNumbers(key, column, column.Numbers, value);
            if (column.IsAsset)
                CheckAsset(key, column, (string)value);
            if (column.Sheet is not null)
                CheckSprite(key, column, column.Sheet, (string)value);
            foreach (RowOfAttribute rule in column.Rules)
                if (AppliesTo(rule, row))
                    CheckRows(key, column, value, rule);
            if (row is EntityConfig entity && column.Rules.Any(rule => rule.Tables.Contains(ResourceDefine.ExpreCfg)))
                CheckMotions(key, column, value, entity.modelId);
            if (column.HasRows)
            {
                // Some columns contain a list of rows for each key.
                IEnumerable<object> rows = GetItems(value).OfType<object>();
                foreach (object inner in rows.SelectMany(item => item is IList several ? several.OfType<object>() : [item]))
                    Check(key, inner, isWhole: false);
            }
        }
    }

    private static bool AppliesTo(ColumnRuleAttribute rule, object row) =>
        rule.Where is null || Equals(row.GetType().GetField(rule.Where)!.GetValue(row), rule.Is);

    private static bool IsRequired(RecordColumn column, object row) => Array.Exists(column.Requirements, needed => AppliesTo(needed, row));

    /// <summary>Returns the names that a formula may contain.</summary>
    /// <returns>Null if the table of properties is malformed. The check of that table reports the error.</returns>
    private string[]? GetFormulaNames(FormulaOfAttribute rule, object row)
    {
        // The name of the correction value is only valid if the monster has a correction table.
        if (rule.Names is not [])
            return row is MonsterConfig { fixType: <= 0 }
                ? [.. rule.Names.Where(name => name != nameof(MonsterFixConfig.fixOne))]
                : rule.Names;
        file.WatchFile(ContentTree.GetTableName(ResourceDefine.PropsType));
        string[]? properties = all.GetRows(ResourceDefine.PropsType)?.Properties().Select(property => property.Name).ToArray();
        return rule.IsAssignment ? properties : properties?.SelectMany(name => (string[])[name, PropParser.FINAL_PREFIX + name]).ToArray();
    }

    private void CheckFormula(string key, RecordColumn column, FormulaOfAttribute rule, string[] names, string formula)
    {
        try
        {
            float result = new TrialParser(names, rule.IsAssignment).Parse(formula);
            if (rule.MustBePositive && result < 1)
                Report(key, column, formula, $"\"{formula}\" is worth {result.ToString(CultureInfo.InvariantCulture)}");
        }
        catch (FormatException e)
        {
            Report(key, column, formula, e.Message);
        }
    }

    private void CheckNumbers(string key, RecordColumn column, NumbersAttribute rule, object value)
    {
        foreach (float[]? numbers in value as float[]?[] ?? [(float[])value])
        {
            int count = numbers?.Length ?? 0;
            if (count < rule.Count || count > rule.Count && !rule.OrMore)
                Report(key, column, "", $"wants {rule.Count} numbers{(rule.OrMore ? " or more" : "")}, not {count}");
        }
    }

    private void CheckAsset(string key, RecordColumn column, string path)
    {
        if (!Path.HasExtension(path))
            return;
        bool isFull = path.StartsWith("Assets/", StringComparison.Ordinal);
        if (!file.WatchFile(isFull ? path : Bundle.RESOURCES_ROOT + path))
            Report(key, column, path, $"there is no \"{path}\"{all.SuggestClosest(path, file)}");
    }

    private void CheckSprite(string key, RecordColumn column, string sheet, string name)
    {
        file.WatchFile(Bundle.RESOURCES_ROOT + sheet);
        if (all.FindFile(Bundle.RESOURCES_ROOT + sheet) is not { } found || all.CheckOnce(found) is not { Problems.Count: 0 } pictures)
            return;
        string[] known = [.. pictures.Assets.OfType<Sprite>().Select(sprite => sprite.Name)];
        if (!known.Contains(name))
            Report(key, column, name,
                $"there is no \"{name}\" in \"{Path.ChangeExtension(sheet, ".sprites.json")}\"{Advice.SuggestClosest(name, known)}");
    }

    /// <summary>
    /// Warns if a column isn't read because other columns replace it. This must read the JSON, because the finished
    /// record no longer has the value.
    /// </summary>
    private void CheckIfReplaced(string key, RecordColumn column)
    {
        string name = column.Field!.Name;
        if (source[key] is JObject row && IsGiven(name) && column.Replacements.All(IsGiven))
            file.Warn(GetPlace(key, name, (string)row[name]!),
                $"{name}: nobody reads it, because of {string.Join(" and ", column.Replacements)}");

        bool IsGiven(string other) => !string.IsNullOrEmpty((string?)row[other]);
    }

    private void CheckRows(string key, RecordColumn column, object value, RowOfAttribute rule)
    {
        string[] tables = rule.Tables;
        bool canBeNone = value is not Array || rule.HasGaps;
        foreach (string table in tables)
            file.WatchFile(ContentTree.GetTableName(table));
        foreach (object? item in GetItems(value))
        {
            string row = ToText(item);
            bool isNone = canBeNone && (row == "" || long.TryParse(row, CultureInfo.InvariantCulture, out long number) && number <= 0);
            // If a table is malformed, its rows are unknown. The check of that table reports the error.
            if (!isNone && !Array.Exists(tables, table => all.GetRows(table)?.ContainsKey(row) ?? true))
                Report(key, column, row, $"there is no {row} in the table \"{string.Join("\" or \"", tables)}\"");
        }
    }

    /// <summary>
    /// Checks that an entity's model has the motions of its skills and of the skills that follow them. Otherwise the
    /// entity couldn't use them.
    /// </summary>
    private void CheckMotions(string key, RecordColumn column, object skills, int model)
    {
        file.WatchFile(ContentTree.GetTableName(ResourceDefine.ActionCfg));
        // A missing model was already reported.
        if (model == 0 || all.GetRows(ResourceDefine.ExpreCfg) is not { } known || all.GetRows(ResourceDefine.ActionCfg) is not { } models)
            return;
        (string path, string[]? clips) = FindClips(model);
        var chain = new List<string>(GetItems(skills).Cast<object>().Select(ToText));
        for (int i = 0; i < chain.Count; i++)
        {
            string skill = chain[i];
            var row = known[skill] as JObject;
            chain.AddRange(mNextSkillColumns.Select(next => $"{row?[next]}").Except(chain));
            string? motion = (string?)row?["actionName"];
            IEnumerable<JToken> motions = models[$"{model}"] as JArray ?? [];
            if (motion is not null && !motions.Any(one => (string?)(one as JObject)?["name"] == motion))
                Report(key, column, skill,
                    $"skill {skill} plays \"{motion}\", which model {model} hasn't got in the table \"{ResourceDefine.ActionCfg}\"");
            else if (motion is not null && clips?.Contains(motion) == false)
                Report(key, column, skill,
                    $"skill {skill} plays \"{motion}\", which isn't among the clips of \"{path}\"{Advice.SuggestClosest(motion, clips)}");
        }
    }

    /// <summary>
    /// Returns the file with a model's motions, and the names of its clips. The names are null if the file can't be
    /// read. The check of that file reports the error.
    /// </summary>
    private (string Path, string[]? Clips) FindClips(int model)
    {
        file.WatchFile(ContentTree.GetTableName(ResourceDefine.ModelCfg));
        var row = all.GetRows(ResourceDefine.ModelCfg)?[$"{model}"] as JObject;
        string? name = (string?)row?[nameof(ModelConfig.motionPrefabName)];
        string path = string.IsNullOrEmpty(name) ? $"{row?[nameof(ModelConfig.motionPath)]}" : $"{row![nameof(ModelConfig.path)]}/{name}";
        file.WatchFile(Bundle.RESOURCES_ROOT + path);
        return (path, all.FindFile(Bundle.RESOURCES_ROOT + path) is { } found && all.CheckOnce(found) is { Problems.Count: 0 } read
            ? [.. read.Assets.OfType<AnimationClip>().Select(clip => clip.Name)]
            : null);
    }

    private void Report(string key, RecordColumn column, string value, string problem)
    {
        string? name = column.Field?.Name;
        if (mReported.Add((key, name, value)))
            file.Report(GetPlace(key, name, value), name is null ? problem : $"{name}: {problem}");
    }

    /// <param name="column">The column; null for the record's key.</param>
    private string GetPlace(string key, string? column, string value)
    {
        JProperty record = source.Property(key)!;
        JProperty? place = ((JContainer)record.Value).Descendants().OfType<JProperty>()
            .FirstOrDefault(field => field.Name == column && ContainsValue(field.Value, value));
        return $"{JsonAsset.GetPlace(place ?? record)}, record {key}";
    }

    private static bool ContainsValue(JToken json, string value) =>
        json is JArray list
            ? list.Any(item => ContainsValue(item, value))
            : json is JValue { Value: { } one } && GetItems(one).Cast<object>().Any(item => ToText(item) == value);

    private static string ToText(object? value) => Convert.ToString(value, CultureInfo.InvariantCulture)!.Trim();

    /// <summary>A parser that tests a formula by calculating it. Every known name has the value 1.</summary>
    /// <param name="isChange">True if the name before the equals sign must be known, too.</param>
    private sealed class TrialParser(string[] names, bool isChange) : ArithParser
    {
        public override float GetValue(string word) => names.Contains(word)
            ? 1
            : throw new FormatException($"nobody knows \"{word}\"{Advice.SuggestClosest(word, names)}");

        public override void SetValue(string word, float value)
        {
            if (isChange)
                GetValue(word);
        }

        /// <summary>
        /// Throws an exception. In the game, a malformed formula would silently give 0 or its last value.
        /// </summary>
        protected override void OnInvalidFormula(string problem, bool isMinor = false) => throw new FormatException(
            "malformed; after \"=\", an operator or a parenthesis a minus belongs to a number behind it");
    }

    private static IEnumerable GetItems(object value) => value switch
    {
        string text => long.TryParse(text, CultureInfo.InvariantCulture, out _) ? [text] : text.Split('-'),
        IDictionary rows => rows.Values,
        IEnumerable list => list,
        _ => new[] { value },
    };
}

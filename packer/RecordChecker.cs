using System.Collections;
using System.Globalization;
using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Newtonsoft.Json.Linq;

namespace Kestrun.Packer;

/// <summary>Checks the assets and table rows that records refer to.</summary>
/// <param name="source">The JSON of the records, which contains the line numbers.</param>
internal sealed class RecordChecker(AssetChecker assets, CheckedAsset file, JObject source)
{
    /// <summary>The columns that contain the skill that follows another one.</summary>
    private static readonly string[] mNextSkillColumns =
        [nameof(ExpreSkillConfig.nextInputSkill), nameof(ExpreSkillConfig.nextPartSkill), nameof(ExpreSkillConfig.hitNextPartSkill)];

    /// <summary>
    /// The names, tags and layers that every scene of the game must contain, and what they are for.
    /// </summary>
    private static readonly (string Part, string Purpose)[] mRequiredParts =
    [
        ("MainCamera", "which the game needs to show the scene"),
        ("UICamera", "which the game needs to show the scene"),
        ("GroundNormal", "which clicks and the camera need to find the ground"),
    ];

    /// <summary>The keys, columns and values that were already reported. Each value gets only one message.</summary>
    private readonly HashSet<(string Key, string? Column, string Value)> mReported = [];

    public void Check(Dictionary<string, KxConfig> records)
    {
        foreach ((string key, KxConfig record) in records)
            Check(key, record, isWholeRecord: true);
    }

    /// <summary>
    /// Checks that the scene's name is that of its file, because the game loads the scene by its name and opens it by
    /// its path.
    /// </summary>
    private void CheckScene(string key, SceneConfig scene)
    {
        // The general check of paths ignores those without an extension, because they can name a folder. But a scene is
        // always a file.
        if (scene.scenePath is { Length: > 0 } path && !Path.HasExtension(path))
            file.Report(GetPlace(key, nameof(scene.scenePath), path),
                $"scenePath: there is no \"{path}\"{assets.SuggestClosest(path, file)}");
        string fileName = Path.GetFileNameWithoutExtension(scene.scenePath ?? "");
        if (scene.sceneName != fileName)
            file.Report(GetPlace(key, nameof(scene.sceneName), scene.sceneName ?? ""),
                $"sceneName: must be \"{fileName}\", the name of the file in scenePath, not \"{scene.sceneName}\"");
    }

    /// <summary>
    /// Checks that heroes can enter a map: its ID must be in the valid range, and its scene must have ground, cameras
    /// and a list of entities.
    /// </summary>
    private void CheckMap(string key, MapConfig map)
    {
        int id = int.TryParse(key, out int number) ? number : 0;
        string ownTable = map is WorldConfig ? ResourceDefine.WorldCfg : ResourceDefine.LevelCfg;
        if (ConfigHelper.GetMapTable(id) != ownTable)
            file.Report(GetPlace(key), "heroes can't enter a place with this number; it must be from " +
                $"1000 to 4999 in \"{ResourceDefine.WorldCfg}\", and from 5000 to 99998 in \"{ResourceDefine.LevelCfg}\"");

        file.WatchFile(ContentTree.GetTableAssetName(ResourceDefine.SceneCfg));
        var sceneRow = assets.GetRows(ResourceDefine.SceneCfg)?[$"{map.sceneId}"] as JObject;
        string? scenePath = (string?)sceneRow?[nameof(SceneConfig.scenePath)];
        PackFile? sceneFile = scenePath is null ? null : file.FindAndWatchFile(scenePath);
        JObject? scene = sceneFile is null ? null : AssetChecker.ReadJson(sceneFile);
        if (scene is not null)
        {
            if (string.IsNullOrEmpty($"{scene["navMesh"]}"))
                ReportMissing("navMesh", "which entities need to walk there");
            HashSet<string> texts = SceneTexts.Read(file, scene);
            foreach ((string part, string purpose) in mRequiredParts)
                if (!texts.Contains(part))
                    ReportMissing(part, purpose);
        }

        string entityList = $"Config/distribute/{key}.txt";
        if (file.FindAndWatchFile(Bundle.RESOURCES_ROOT + entityList) is null)
            file.Report(GetPlace(key),
                $"the file \"{entityList}\" with the entities of this place is missing; write {{}} if there are none");

        void ReportMissing(string part, string purpose) => file.Report(
            GetPlace(key, nameof(map.sceneId), $"{map.sceneId}"), $"sceneId: \"{scenePath}\" has no \"{part}\", {purpose}");
    }

    /// <summary>
    /// Checks the type of an object in the map's file. It must be the same as in the object's table, because offline
    /// play uses the table, and the servers use the map's file.
    /// </summary>
    private void CheckDoodad(string key, DoodadDistributeConfig doodad)
    {
        var row = assets.GetRows(ResourceDefine.DoodadCfg)?[$"{doodad.configId}"] as JObject;
        // A row without a type has the first type, 0. A malformed type is reported by the check of the table.
        bool isTypeKnown = Enum.TryParse($"{row?[nameof(DoodadConfig.doodadType)] ?? 0}", out DoodadType typeInTable);
        // The text in the file can also be the type's number, or its name in lower case. C# then reads the right type, but
        // scripts don't.
        string typeAsWritten = $"{source[key]![nameof(doodad.type)]}";
        if (row is not null && isTypeKnown && typeInTable != doodad.type)
            file.Report(GetPlace(key, nameof(doodad.type), typeAsWritten),
                $"type: must be {typeInTable}, as for {doodad.configId} in the table \"{ResourceDefine.DoodadCfg}\", not {doodad.type}");
        else if (typeAsWritten != "" && typeAsWritten != $"{doodad.type}")
            file.Report(GetPlace(key, nameof(doodad.type), typeAsWritten),
                $"type: must be \"{doodad.type}\", not \"{typeAsWritten}\", because scripts compare it with exactly this text");
        bool isBannerStone = doodad.type == DoodadType.Default;
        if (isBannerStone)
            CheckBlessings(key);
    }

    /// <summary>Checks that there are blessings, because a hero who touches a banner stone must receive one.</summary>
    private void CheckBlessings(string key)
    {
        const string BLESSINGS = nameof(ParameterConfig.blessings), PATH = Bundle.RESOURCES_ROOT + ConfigChecker.PARAMETER_FILE;
        PackFile? parameterFile = file.FindAndWatchFile(PATH);
        if (parameterFile is null)
            return;
        JObject? parameters = AssetChecker.ReadJson(parameterFile);
        if (parameters is not null && parameters[BLESSINGS] is null or JArray { Count: 0 })
            file.Report(GetPlace(key),
                $"a banner stone gives heroes a blessing, but \"{ConfigChecker.PARAMETER_FILE}\" has no \"{BLESSINGS}\"");
    }

    /// <summary>
    /// Checks that a level requires more experience than the last one. Otherwise heroes would skip a level or never
    /// reach one.
    /// </summary>
    private void CheckExperience(string key, PlayerLvConfig level)
    {
        if (source[$"{level.level - 1}"] is not JObject previousLevel)
            return;
        int previousExperience = (int?)previousLevel[nameof(level.experience)] ?? 0;
        if (level.experience <= previousExperience)
            file.Report(GetPlace(key, nameof(level.experience), $"{level.experience}"),
                $"experience: must be more than {previousExperience}, the experience of the previous level, not {level.experience}");
    }

    /// <summary>Warns of values that have no effect in this record.</summary>
    private void WarnOfUnusedValues(string key, object row)
    {
        if (row is FeatureEffectConfig { type: FeaEffectType.ADD_PROP, value: { Length: > 0 } value })
            file.Warn(GetPlace(key, nameof(FeatureEffectConfig.value), value),
                $"value: {FeaEffectType.ADD_PROP} has no effect; use a buff to change properties");
        if (row is not ActionConfig { checkBox.Length: > 0, name: { } motion })
            return;
        file.WatchFile(ContentTree.GetTableAssetName(ResourceDefine.ExpreCfg));
        JObject? skills = assets.GetRows(ResourceDefine.ExpreCfg);
        if (skills is not null && !skills.PropertyValues().Any(UsesMotion))
            file.Warn(GetPlace(key, nameof(ActionConfig.name), motion),
                $"checkBox: has no effect, because no skill uses the motion \"{motion}\"");

        bool UsesMotion(JToken skill) => (string?)(skill as JObject)?[nameof(ExpreSkillConfig.actionName)] == motion;
    }

    /// <summary>Warns of values that only work in offline play, because the local servers don't support them.</summary>
    private void WarnOfOfflineOnlyValues(string key, object row)
    {
        const string FOR_MONSTERS = " for monsters";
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
                $"{column}: the local servers don't support this{suffix}; see docs/buffs.md");
    }

    private static bool IsStraightPath(string? path) =>
        path?.Replace(" ", "", StringComparison.Ordinal).StartsWith($"[[{(int)PathType.Linear},", StringComparison.Ordinal) == true;

    /// <param name="isWholeRecord">True for a whole record, false for a row within one.</param>
    private void Check(string key, object row, bool isWholeRecord)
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
            file.Report(GetPlace(key), $"there is no state \"{key}\"");
        if (isWholeRecord)
            WarnOfOfflineOnlyValues(key, row);
        WarnOfUnusedValues(key, row);
        foreach (RecordColumn column in RecordColumn.GetAll(row.GetType()))
        {
            object? value = column.Field is null ? key : column.Field.GetValue(row);
            bool isEmpty = value is null or <= 0 or 0f or "" or ICollection { Count: 0 };
            if (isEmpty && IsRequired(column, row))
                Report(key, column, "", "is missing");
            if (isWholeRecord && column.Replacements.Length > 0)
                CheckIfReplaced(key, column);
            if (value is not null)
                CheckValue(key, row, isWholeRecord, column, value);
        }
    }

    private void CheckValue(string key, object row, bool isWholeRecord, RecordColumn column, object value)
    {
        if (column.RepeatsKey && isWholeRecord && ToText(value) != key)
            Report(key, column, ToText(value), $"must be {key}, the key of this record, not {value}");
        foreach (FormulaOfAttribute rule in column.Formulas)
            if (AppliesTo(rule, row) && GetNamesAllowedInFormula(rule, row) is { } names)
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
            IEnumerable<object> items = GetItems(value).OfType<object>();
            foreach (object inner in items.SelectMany(item => item is IList list ? list.OfType<object>() : [item]))
                Check(key, inner, isWholeRecord: false);
        }
    }

    private static bool AppliesTo(ColumnRuleAttribute rule, object row) =>
        rule.Where is null || Equals(row.GetType().GetField(rule.Where)!.GetValue(row), rule.Is);

    private static bool IsRequired(RecordColumn column, object row) => Array.Exists(column.Requirements, needed => AppliesTo(needed, row));

    /// <summary>Returns the names that a formula may contain.</summary>
    /// <returns>Null if the table of properties is malformed. The check of that table reports the error.</returns>
    private string[]? GetNamesAllowedInFormula(FormulaOfAttribute rule, object row)
    {
        if (rule.Names.Length > 0)
        {
            // The name of the correction value is only valid if the monster has a correction table.
            bool hasCorrection = row is not MonsterConfig { fixType: <= 0 };
            return hasCorrection ? rule.Names : [.. rule.Names.Where(name => name != nameof(MonsterFixConfig.fixOne))];
        }

        file.WatchFile(ContentTree.GetTableAssetName(ResourceDefine.PropsType));
        JObject? rows = assets.GetRows(ResourceDefine.PropsType);
        if (rows is null)
            return null;
        string[] properties = [.. rows.Properties().Select(property => property.Name)];
        if (rule.IsAssignment)
            return properties;
        // Other formulas can also use the names with this prefix, which doesn't change their meaning.
        return [.. properties.SelectMany(name => (string[])[name, PropParser.FINAL_PREFIX + name])];
    }

    private void CheckFormula(string key, RecordColumn column, FormulaOfAttribute rule, string[] names, string formula)
    {
        try
        {
            float result = new TrialParser(names, rule.IsAssignment).Parse(formula);
            if (rule.MustBeAtLeastOne && result < 1)
                Report(key, column, formula,
                    $"the result of \"{formula}\" must be at least 1, not {result.ToString(CultureInfo.InvariantCulture)}");
        }
        catch (FormatException e)
        {
            Report(key, column, formula, e.Message);
        }
    }

    private void CheckNumbers(string key, RecordColumn column, NumbersAttribute rule, object value)
    {
        // The column contains one list of numbers, or several.
        foreach (float[]? numbers in value as float[]?[] ?? [(float[])value])
        {
            int count = numbers?.Length ?? 0;
            if (count < rule.Count || count > rule.Count && !rule.OrMore)
                Report(key, column, "", $"needs {rule.Count} numbers{(rule.OrMore ? " or more" : "")}, not {count}");
        }
    }

    private void CheckAsset(string key, RecordColumn column, string path)
    {
        // A path without an extension names a folder, and not an asset.
        if (!Path.HasExtension(path))
            return;
        bool isFull = path.StartsWith("Assets/", StringComparison.Ordinal);
        if (file.FindAndWatchFile(isFull ? path : Bundle.RESOURCES_ROOT + path) is null)
            Report(key, column, path, $"there is no \"{path}\"{assets.SuggestClosest(path, file)}");
    }

    private void CheckSprite(string key, RecordColumn column, string sheet, string name)
    {
        PackFile? imageFile = file.FindAndWatchFile(Bundle.RESOURCES_ROOT + sheet);
        CheckedAsset? image = imageFile is null ? null : assets.CheckOnce(imageFile);
        if (image is null || image.Problems.Count > 0)
            return;
        string[] known = [.. image.Assets.OfType<Sprite>().Select(sprite => sprite.Name)];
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
        if (source[key] is JObject row && HasValue(name) && column.Replacements.All(HasValue))
            file.Warn(GetPlace(key, name, (string)row[name]!),
                $"{name}: isn't used, because the record has {string.Join(" and ", column.Replacements)}");

        bool HasValue(string other) => !string.IsNullOrEmpty((string?)row[other]);
    }

    private void CheckRows(string key, RecordColumn column, object value, RowOfAttribute rule)
    {
        foreach (string table in rule.Tables)
            file.WatchFile(ContentTree.GetTableAssetName(table));
        // An empty text, 0 or a negative number means that the column refers to no row. Most lists can't contain these.
        bool canBeNone = value is not Array || rule.HasGaps;
        foreach (object? item in GetItems(value))
        {
            string rowKey = ToText(item);
            bool isNone = rowKey == "" || long.TryParse(rowKey, CultureInfo.InvariantCulture, out long number) && number <= 0;
            if (isNone && canBeNone)
                continue;
            // If a table is malformed, its rows are unknown. The check of that table reports the error.
            bool exists = Array.Exists(rule.Tables, table => assets.GetRows(table)?.ContainsKey(rowKey) ?? true);
            if (!exists)
                Report(key, column, rowKey, $"there is no record {rowKey} in the table \"{string.Join("\" or \"", rule.Tables)}\"");
        }
    }

    /// <summary>
    /// Checks that an entity's model has the motions of its skills and of the skills that follow them. Otherwise the
    /// entity couldn't use them.
    /// </summary>
    private void CheckMotions(string key, RecordColumn column, object skills, int model)
    {
        file.WatchFile(ContentTree.GetTableAssetName(ResourceDefine.ActionCfg));
        // A missing model was already reported.
        if (model == 0)
            return;
        JObject? skillRows = assets.GetRows(ResourceDefine.ExpreCfg);
        JObject? motionRows = assets.GetRows(ResourceDefine.ActionCfg);
        if (skillRows is null || motionRows is null)
            return;

        IEnumerable<JToken> motions = motionRows[$"{model}"] as JArray ?? [];
        (string path, string[]? clips) = FindClips(model);
        // The list grows while it is read, because the skills that follow a skill are added at its end.
        var chain = new List<string>(GetItems(skills).Cast<object>().Select(ToText));
        for (int i = 0; i < chain.Count; i++)
        {
            string skill = chain[i];
            // There is no row if the skill is missing, or for the value "" or 0 of a column without a next skill.
            if (skillRows[skill] is not JObject skillRow)
                continue;
            chain.AddRange(mNextSkillColumns.Select(next => $"{skillRow[next]}").Except(chain));
            string? motion = (string?)skillRow["actionName"];
            if (motion is null)
                continue;
            bool isInTable = motions.Any(row => (string?)(row as JObject)?["name"] == motion);
            if (!isInTable)
                Report(key, column, skill, $"skill {skill} uses the motion \"{motion}\", which model {model} doesn't have " +
                    $"in the table \"{ResourceDefine.ActionCfg}\"");
            else if (clips is not null && !clips.Contains(motion))
                Report(key, column, skill,
                    $"skill {skill} uses the motion \"{motion}\", but \"{path}\" has no such clip{Advice.SuggestClosest(motion, clips)}");
        }
    }

    /// <summary>
    /// Returns the file with a model's motions, and the names of its clips. The names are null if the file can't be
    /// read. The check of that file reports the error.
    /// </summary>
    private (string Path, string[]? Clips) FindClips(int model)
    {
        file.WatchFile(ContentTree.GetTableAssetName(ResourceDefine.ModelCfg));
        var row = assets.GetRows(ResourceDefine.ModelCfg)?[$"{model}"] as JObject;
        string? fileName = (string?)row?[nameof(ModelConfig.motionPrefabName)];
        string path = string.IsNullOrEmpty(fileName)
            ? $"{row?[nameof(ModelConfig.motionPath)]}"
            : $"{row![nameof(ModelConfig.path)]}/{fileName}";
        PackFile? motionFile = file.FindAndWatchFile(Bundle.RESOURCES_ROOT + path);
        CheckedAsset? motions = motionFile is null ? null : assets.CheckOnce(motionFile);
        if (motions is null || motions.Problems.Count > 0)
            return (path, null);
        return (path, [.. motions.Assets.OfType<AnimationClip>().Select(clip => clip.Name)]);
    }

    private void Report(string key, RecordColumn column, string value, string problem)
    {
        string? name = column.Field?.Name;
        bool isNew = mReported.Add((key, name, value));
        if (isNew)
            file.Report(GetPlace(key, name, value), name is null ? problem : $"{name}: {problem}");
    }

    /// <summary>
    /// Returns a line and the key of a record. The line is that of the column if it contains the value, and otherwise
    /// the first line of the record.
    /// </summary>
    private string GetPlace(string key, string? column = null, string value = "")
    {
        JProperty record = source.Property(key)!;
        JProperty? field = ((JContainer)record.Value).Descendants().OfType<JProperty>()
            .FirstOrDefault(field => field.Name == column && ContainsValue(field.Value, value));
        return $"{JsonAsset.GetPlace(field ?? record)}, record {key}";
    }

    private static bool ContainsValue(JToken json, string value)
    {
        if (json is JArray list)
            return list.Any(item => ContainsValue(item, value));
        return json is JValue { Value: { } content } && GetItems(content).Cast<object>().Any(item => ToText(item) == value);
    }

    private static string ToText(object? value) => Convert.ToString(value, CultureInfo.InvariantCulture)!.Trim();

    /// <summary>A parser that tests a formula by calculating it. Every known name has the value 1.</summary>
    /// <param name="isAssignment">True if the name before the equals sign must be known, too.</param>
    private sealed class TrialParser(string[] names, bool isAssignment) : ArithParser
    {
        public override float GetValue(string word) => names.Contains(word)
            ? 1
            : throw new FormatException($"unknown name \"{word}\"{Advice.SuggestClosest(word, names)}");

        public override void SetValue(string word, float value)
        {
            if (isAssignment)
                GetValue(word);
        }

        /// <summary>
        /// Throws an exception. In the game, a malformed formula would silently give 0 or its last value.
        /// </summary>
        protected override void OnInvalidFormula(string problem, bool isMinor = false)
        {
            // The parser's own text only says that the formula is malformed. This one also explains the rule for minus signs.
            throw new FormatException("malformed formula. " +
                "After \"=\", an operator or a parenthesis, a minus sign always begins a negative number such as -1");
        }
    }

    /// <summary>
    /// Returns the single values in a column. A text can contain several, which are separated by "-". A negative number
    /// is a single value.
    /// </summary>
    private static IEnumerable GetItems(object value) => value switch
    {
        string text => long.TryParse(text, CultureInfo.InvariantCulture, out _) ? [text] : text.Split('-'),
        IDictionary rows => rows.Values,
        IEnumerable list => list,
        _ => new[] { value },
    };
}

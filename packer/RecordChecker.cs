using System.Collections;
using System.Globalization;
using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Newtonsoft.Json.Linq;

namespace Kestrun.Packer;

/// <summary>Looks through records for what they name: assets, and rows of tables.</summary>
/// <param name="source">The records as they were written, which alone know their lines.</param>
internal sealed class RecordChecker(AssetChecker all, CheckedAsset file, JObject source)
{
    /// <summary>The columns that name what comes after a skill.</summary>
    private static readonly string[] mFollowing =
        [nameof(ExpreSkillConfig.nextInputSkill), nameof(ExpreSkillConfig.nextPartSkill), nameof(ExpreSkillConfig.hitNextPartSkill)];

    /// <summary>The names, tags and layers that something in each place has to have.</summary>
    private static readonly (string Part, string Otherwise)[] mParts =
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

    /// <summary>The way there asks for the scene by its name, and opens it by its path.</summary>
    private void CheckScene(string key, SceneConfig scene)
    {
        if (scene.scenePath is { Length: > 0 } path && !Path.HasExtension(path))
            file.Report(PlaceOf(key, nameof(scene.scenePath), path), $"scenePath: there is no \"{path}\"{all.Meant(path, file)}");
        string name = Path.GetFileNameWithoutExtension(scene.scenePath ?? "");
        if (scene.sceneName != name)
            file.Report(PlaceOf(key, nameof(scene.sceneName), scene.sceneName ?? ""),
                $"sceneName: is \"{scene.sceneName}\", but that of the file in scenePath is \"{name}\"");
    }

    /// <summary>Nobody could take a step there, or the way there would never end, or not even begin.</summary>
    private void CheckPlace(string key, MapConfig place)
    {
        if (ConfigHelper.GetMapTable(int.TryParse(key, out int id) ? id : 0) !=
            (place is WorldConfig ? ResourceDefine.WorldCfg : ResourceDefine.LevelCfg))
            file.Report(PlaceOf(key, null, ""), "nobody gets there: the numbers of places are " +
                $"1000 to 4999 in \"{ResourceDefine.WorldCfg}\", 5000 to 99998 in \"{ResourceDefine.LevelCfg}\"");
        file.Mention(ContentTree.TableName(ResourceDefine.SceneCfg));
        string? path = (string?)(all.RowsOf(ResourceDefine.SceneCfg)?[$"{place.sceneId}"] as JObject)?[nameof(SceneConfig.scenePath)];
        if (path is not null && file.Mention(path) && AssetChecker.ReadRows(all.Find(path)!) is { } scene)
        {
            if (string.IsNullOrEmpty($"{scene["navMesh"]}"))
                Miss("navMesh", "so it has no ground");
            var texts = new HashSet<string>();
            AddTexts(texts, scene);
            foreach ((string part, string otherwise) in mParts)
                if (!texts.Contains(part))
                    Miss(part, otherwise);
        }
        string people = $"Config/distribute/{key}.txt";
        if (!file.Mention(Bundle.RESOURCES_ROOT + people))
            file.Report(PlaceOf(key, null, ""), $"there is no \"{people}\", which says who lives there; {{}} for nobody");

        void Miss(string part, string what) => file.Report(
            PlaceOf(key, nameof(place.sceneId), $"{place.sceneId}"), $"sceneId: \"{path}\" has no \"{part}\", {what}");
    }

    /// <summary>All names, tags and layers of a scene, and of the templates of which it is made.</summary>
    private void AddTexts(HashSet<string> texts, JObject scene)
    {
        foreach (string text in scene.Descendants().OfType<JValue>().Select(value => value.Value).OfType<string>())
            if (texts.Add(text) && text.EndsWith(".prefab", StringComparison.Ordinal) && file.Mention(Bundle.RESOURCES_ROOT + text) &&
                AssetChecker.ReadRows(all.Find(Bundle.RESOURCES_ROOT + text)!) is { } template)
                AddTexts(texts, template);
    }

    /// <summary>Who plays alone has it by its own type, and all others by that of the place's file.</summary>
    private void CheckThing(string key, DoodadDistributeConfig thing)
    {
        if (all.RowsOf(ResourceDefine.DoodadCfg)?[$"{thing.configId}"] is JObject row &&
            Enum.TryParse($"{row[nameof(DoodadConfig.doodadType)] ?? 0}", out DoodadType own) && own != thing.type)
            file.Report(PlaceOf(key, nameof(thing.type), $"{thing.type}"),
                $"type: is {thing.type}, but {thing.configId} is {own} in the table \"{ResourceDefine.DoodadCfg}\"");
        if (thing.type == DoodadType.Default)
            CheckStone(key);
    }

    /// <summary>Whoever touches it wants a blessing.</summary>
    private void CheckStone(string key)
    {
        const string BLESSINGS = nameof(ParameterConfig.blessings), PATH = Bundle.RESOURCES_ROOT + ConfigChecker.PARAMETERS;
        if (file.Mention(PATH) && AssetChecker.ReadRows(all.Find(PATH)!) is { } given && given[BLESSINGS] is null or JArray { Count: 0 })
            file.Report(PlaceOf(key, null, ""),
                $"a banner stone, but \"{ConfigChecker.PARAMETERS}\" has no \"{BLESSINGS}\" that it could give");
    }

    /// <summary>Who rises would otherwise skip a level, or never come to one.</summary>
    private void CheckLevel(string key, PlayerLvConfig level)
    {
        if (source[$"{level.level - 1}"] is JObject last && level.experience <= ((int?)last[nameof(level.experience)] ?? 0))
            file.Report(PlaceOf(key, nameof(level.experience), $"{level.experience}"),
                $"experience: {level.experience} isn't more than that of the level before");
    }

    /// <summary>What has a sense elsewhere, and does nothing here.</summary>
    private void WarnOfIdle(string key, object row)
    {
        if (row is FeatureEffectConfig { type: FeaEffectType.ADD_PROP, value: { Length: > 0 } value })
            file.Warn(PlaceOf(key, nameof(FeatureEffectConfig.value), value),
                $"value: {FeaEffectType.ADD_PROP} does nothing; properties are changed by buffs");
        if (row is not ActionConfig { checkBox.Length: > 0, name: { } motion })
            return;
        file.Mention(ContentTree.TableName(ResourceDefine.ExpreCfg));
        if (all.RowsOf(ResourceDefine.ExpreCfg)?.Properties()
            .Any(skill => (string?)(skill.Value as JObject)?[nameof(ExpreSkillConfig.actionName)] == motion) == false)
            file.Warn(PlaceOf(key, nameof(ActionConfig.name), motion), $"checkBox: strikes nobody, for no skill plays \"{motion}\"");
    }

    /// <summary>What only clients do that decide a fight themselves: it works for who plays alone, and not in the shared valley.</summary>
    private void WarnOfServer(string key, object row)
    {
        const string BEASTS = " for beasts";
        (string? column, string whose) = row switch
        {
            MonsterConfig { fixDamage: > 0 } => (nameof(MonsterConfig.fixDamage), ""),
            ExpreSkillConfig { specialSkillClass: "AreaRandomBullets" } => (nameof(ExpreSkillConfig.specialSkillTypeStr), ""),
            ExpreSkillConfig { nextPartSkill: > 0 } => (nameof(ExpreSkillConfig.nextPartSkill), BEASTS),
            ExpreSkillConfig { hitNextPartSkill: > 0 } => (nameof(ExpreSkillConfig.hitNextPartSkill), BEASTS),
            BulletConfig { hitTargetBulletId: > 0 } => (nameof(BulletConfig.hitTargetBulletId), BEASTS),
            BulletConfig { durationEndBulletId: > 0 } => (nameof(BulletConfig.durationEndBulletId), BEASTS),
            BulletConfig { pathData: var path } when !IsStraight(path) => (nameof(BulletConfig.pathData), BEASTS),
            _ => (null, ""),
        };
        if (column is not null)
            file.Warn(PlaceOf(key, column, $"{source[key]?[column]}"),
                $"{column}: the local servers don't do that{whose}; see docs/buffs.md");
    }

    private static bool IsStraight(string? path) =>
        path?.Replace(" ", "", StringComparison.Ordinal).StartsWith($"[[{(int)PathType.Linear},", StringComparison.Ordinal) == true;

    /// <param name="isWhole">Not one of the rows within a record.</param>
    private void Check(string key, object row, bool isWhole)
    {
        if (row is SceneConfig scene)
            CheckScene(key, scene);
        if (row is MapConfig place)
            CheckPlace(key, place);
        if (row is DoodadDistributeConfig thing)
            CheckThing(key, thing);
        if (row is PlayerLvConfig level)
            CheckLevel(key, level);
        if (row is StateMotionMapConfig && State.GetStateID(key) == State.NONE)
            file.Report(PlaceOf(key, null, ""), $"nobody is ever in the state \"{key}\", and another one lacks its motions");
        if (isWhole)
            WarnOfServer(key, row);
        WarnOfIdle(key, row);
        foreach (RecordColumn column in RecordColumn.Of(row.GetType()))
        {
            object? value = column.Field is null ? key : column.Field.GetValue(row);
            if (value is null or <= 0 or 0f or "" or ICollection { Count: 0 } && IsNeeded(column, row))
                Report(key, column, "", "is missing");
            if (isWhole && column.Others.Length > 0)
                CheckUse(key, column);
            if (value is null)
                continue;
            if (column.IsOwnKey && isWhole && ToText(value) != key)
                Report(key, column, ToText(value), $"is {value}, but the key of this record is {key}");
            foreach (FormulaOfAttribute rule in column.Formulas)
                if (Concerns(rule, row) && NamesIn(rule, row) is { } names)
                    CheckFormula(key, column, rule, names, (string)value);
            if (column.Numbers is not null)
                CheckNumbers(key, column, column.Numbers, value);
            if (column.IsAsset)
                CheckAsset(key, column, (string)value);
            if (column.Sheet is not null)
                CheckPicture(key, column, column.Sheet, (string)value);
            foreach (RowOfAttribute rule in column.Rules)
                if (Concerns(rule, row))
                    CheckRows(key, column, value, rule);
            if (row is EntityConfig being && column.Rules.Any(rule => rule.Tables.Contains(ResourceDefine.ExpreCfg)))
                CheckMotions(key, column, value, being.modelId);
            if (column.HasRows)
            {
                // Some have a list of them for each key.
                IEnumerable<object> rows = ItemsOf(value).OfType<object>();
                foreach (object inner in rows.SelectMany(item => item is IList several ? several.OfType<object>() : [item]))
                    Check(key, inner, isWhole: false);
            }
        }
    }

    private static bool Concerns(ColumnRuleAttribute rule, object row) =>
        rule.Where is null || Equals(row.GetType().GetField(rule.Where)!.GetValue(row), rule.Is);

    private static bool IsNeeded(RecordColumn column, object row) => Array.Exists(column.Needed, needed => Concerns(needed, row));

    /// <returns>Null while the table of properties is malformed, which its own problem says.</returns>
    private string[]? NamesIn(FormulaOfAttribute rule, object row)
    {
        // A correction is one of the table that the monster names.
        if (rule.Names is not [])
            return row is MonsterConfig { fixType: <= 0 }
                ? [.. rule.Names.Where(name => name != nameof(MonsterFixConfig.fixOne))]
                : rule.Names;
        file.Mention(ContentTree.TableName(ResourceDefine.PropsType));
        string[]? properties = all.RowsOf(ResourceDefine.PropsType)?.Properties().Select(property => property.Name).ToArray();
        return rule.IsChange ? properties : properties?.SelectMany(name => (string[])[name, PropParser.FINAL + name]).ToArray();
    }

    private void CheckFormula(string key, RecordColumn column, FormulaOfAttribute rule, string[] names, string formula)
    {
        try
        {
            float worth = new TrialParser(names, rule.IsChange).Parse(formula);
            if (rule.IsPositive && worth < 1)
                Report(key, column, formula, $"\"{formula}\" is worth {worth.ToString(CultureInfo.InvariantCulture)}");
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
        if (!file.Mention(isFull ? path : Bundle.RESOURCES_ROOT + path))
            Report(key, column, path, $"there is no \"{path}\"{all.Meant(path, file)}");
    }

    private void CheckPicture(string key, RecordColumn column, string sheet, string name)
    {
        file.Mention(Bundle.RESOURCES_ROOT + sheet);
        if (all.Find(Bundle.RESOURCES_ROOT + sheet) is not { } found || all.Read(found) is not { Problems.Count: 0 } pictures)
            return;
        string[] known = [.. pictures.Assets.OfType<Sprite>().Select(sprite => sprite.Name)];
        if (!known.Contains(name))
            Report(key, column, name,
                $"there is no \"{name}\" in \"{Path.ChangeExtension(sheet, ".sprites.json")}\"{Advice.Meant(name, known)}");
    }

    /// <summary>The record has lost by now what it was given there.</summary>
    private void CheckUse(string key, RecordColumn column)
    {
        string name = column.Field!.Name;
        if (source[key] is JObject row && IsGiven(name) && column.Others.All(IsGiven))
            file.Warn(PlaceOf(key, name, (string)row[name]!),
                $"{name}: nobody reads it, because of {string.Join(" and ", column.Others)}");

        bool IsGiven(string other) => !string.IsNullOrEmpty((string?)row[other]);
    }

    private void CheckRows(string key, RecordColumn column, object value, RowOfAttribute rule)
    {
        string[] tables = rule.Tables;
        bool canBeNone = value is not Array || rule.HasGaps;
        foreach (string table in tables)
            file.Mention(ContentTree.TableName(table));
        foreach (object? item in ItemsOf(value))
        {
            string row = ToText(item);
            bool isNone = canBeNone && (row == "" || long.TryParse(row, CultureInfo.InvariantCulture, out long number) && number <= 0);
            // What a malformed table holds nobody knows; its own problem is reported.
            if (!isNone && !Array.Exists(tables, table => all.RowsOf(table)?.ContainsKey(row) ?? true))
                Report(key, column, row, $"there is no {row} in the table \"{string.Join("\" or \"", tables)}\"");
        }
    }

    /// <summary>A being's model has to say what the motions of its skills and those that follow strike, or nobody could use them.</summary>
    private void CheckMotions(string key, RecordColumn column, object skills, int model)
    {
        file.Mention(ContentTree.TableName(ResourceDefine.ActionCfg));
        // A missing model was reported already.
        if (model == 0 || all.RowsOf(ResourceDefine.ExpreCfg) is not { } known || all.RowsOf(ResourceDefine.ActionCfg) is not { } models)
            return;
        (string path, string[]? clips) = FindClips(model);
        var chain = new List<string>(ItemsOf(skills).Cast<object>().Select(ToText));
        for (int i = 0; i < chain.Count; i++)
        {
            string skill = chain[i];
            var row = known[skill] as JObject;
            chain.AddRange(mFollowing.Select(next => $"{row?[next]}").Except(chain));
            string? motion = (string?)row?["actionName"];
            IEnumerable<JToken> motions = models[$"{model}"] as JArray ?? [];
            if (motion is not null && !motions.Any(one => (string?)(one as JObject)?["name"] == motion))
                Report(key, column, skill,
                    $"skill {skill} plays \"{motion}\", which model {model} hasn't got in the table \"{ResourceDefine.ActionCfg}\"");
            else if (motion is not null && clips?.Contains(motion) == false)
                Report(key, column, skill,
                    $"skill {skill} plays \"{motion}\", which isn't among the clips of \"{path}\"{Advice.Meant(motion, clips)}");
        }
    }

    /// <summary>How a model can move; null where its file says so itself that it can't be read.</summary>
    private (string Path, string[]? Clips) FindClips(int model)
    {
        file.Mention(ContentTree.TableName(ResourceDefine.ModelCfg));
        var row = all.RowsOf(ResourceDefine.ModelCfg)?[$"{model}"] as JObject;
        string? name = (string?)row?[nameof(ModelConfig.motionPrefabName)];
        string path = string.IsNullOrEmpty(name) ? $"{row?[nameof(ModelConfig.motionPath)]}" : $"{row![nameof(ModelConfig.path)]}/{name}";
        file.Mention(Bundle.RESOURCES_ROOT + path);
        return (path, all.Find(Bundle.RESOURCES_ROOT + path) is { } found && all.Read(found) is { Problems.Count: 0 } read
            ? [.. read.Assets.OfType<AnimationClip>().Select(clip => clip.Name)]
            : null);
    }

    private void Report(string key, RecordColumn column, string value, string problem)
    {
        string? name = column.Field?.Name;
        if (mReported.Add((key, name, value)))
            file.Report(PlaceOf(key, name, value), name is null ? problem : $"{name}: {problem}");
    }

    /// <param name="column">Null for the record's key.</param>
    private string PlaceOf(string key, string? column, string value)
    {
        JProperty record = source.Property(key)!;
        JProperty? place = ((JContainer)record.Value).Descendants().OfType<JProperty>()
            .FirstOrDefault(field => field.Name == column && Holds(field.Value, value));
        return $"{JsonAsset.PlaceOf(place ?? record)}, record {key}";
    }

    private static bool Holds(JToken json, string value) =>
        json is JArray list
            ? list.Any(item => Holds(item, value))
            : json is JValue { Value: { } one } && ItemsOf(one).Cast<object>().Any(item => ToText(item) == value);

    private static string ToText(object? value) => Convert.ToString(value, CultureInfo.InvariantCulture)!.Trim();

    /// <summary>For whom each name that there is stands for 1.</summary>
    /// <param name="isChange">The name before the equals sign has to be one of them, too.</param>
    private sealed class TrialParser(string[] names, bool isChange) : ArithParser
    {
        public override float GetValue(string word) => names.Contains(word)
            ? 1
            : throw new FormatException($"nobody knows \"{word}\"{Advice.Meant(word, names)}");

        public override void SetValue(string word, float value)
        {
            if (isChange)
                GetValue(word);
        }

        /// <summary>In the game it would be worth 0, or what stands last.</summary>
        protected override void OnMalformed(string problem, bool isMinor = false) => throw new FormatException(
            "malformed; after \"=\", an operator or a parenthesis a minus belongs to a number behind it");
    }

    private static IEnumerable ItemsOf(object value) => value switch
    {
        string text => long.TryParse(text, CultureInfo.InvariantCulture, out _) ? [text] : text.Split('-'),
        IDictionary rows => rows.Values,
        IEnumerable list => list,
        _ => new[] { value },
    };
}

/*
 * Checks the record classes: that they match the names in ResourceDefine and in the RowOf rules,
 * and that records convert their raw values and find their rows correctly. Most tests pass a short
 * JSON text to ParseRecord, which has ConfigHelper.ParseConfig build the record, and then look at
 * the result. Others fill a record by hand or read it from a binary table written in memory.
 * ResourceDefine keeps its lists in static members that Init fills, so these outlive a single
 * test.
 */
using System.Numerics;
using System.Reflection;
using Kestrun.Config;
using Newtonsoft.Json.Linq;
using Stream;

namespace Kestrun.Tests.Config;

public class RecordTests
{
    [Fact]
    public void Every_table_has_a_record_class()
    {
        // The number of tables in the client's list, as a check that the list isn't empty.
        const int TABLE_COUNT = 40;

        ResourceDefine.Init();

        Assert.Equal(TABLE_COUNT, ResourceDefine.configDefines.Count);
        // The values are class names, and FindClass must find a class for each of them.
        Assert.All(ResourceDefine.configDefines.Values, name => Assert.NotNull(KxConfig.FindClass(name)));
    }

    [Fact]
    public void A_second_Init_does_not_add_the_tables_again()
    {
        const int TABLES_TO_LOAD_FIRST = 5;
        const int FULLY_DECODED_TABLES = 4;

        ResourceDefine.Init();
        ResourceDefine.Init();

        // If the second Init appended the tables again, the counts would be 10 and 8.
        Assert.Equal(TABLES_TO_LOAD_FIRST, ResourceDefine.firstConfigDefines.Count);
        Assert.Equal(FULLY_DECODED_TABLES, ResourceDefine.loadAllList.Count);
    }

    /// <summary>
    /// The packer finds tables and columns by these names. It would only notice a wrong name if a record used the column.
    /// </summary>
    [Fact]
    public void Every_rule_about_rows_of_other_tables_names_existing_tables_and_columns()
    {
        string? recordNamespace = typeof(KxConfig).Namespace;
        // Types are chosen by their namespace and not by their base class, so rules on types that
        // don't derive from KxConfig are checked too.
        foreach (Type type in typeof(KxConfig).Assembly.GetTypes().Where(type => type.Namespace == recordNamespace))
        {
            // A rule can stand on a public field or on the class itself, so the type joins its own
            // fields in this list.
            MemberInfo[] membersWithRules = [.. type.GetFields(), type];
            IEnumerable<RowOfAttribute> rules =
                membersWithRules.SelectMany(member => member.GetCustomAttributes<RowOfAttribute>(inherit: false));
            foreach (RowOfAttribute rule in rules)
            {
                Assert.All(rule.Tables, table => Assert.NotNull(ResourceDefine.FindRecordClass(table)));
                // Column and Where are optional. If they are set, they must name public fields of
                // the type that carries the rule, not of the other table.
                if (rule.Column is not null)
                    Assert.True(type.GetField(rule.Column) is not null, $"{type.Name}: {rule.Column}");
                // The types must be identical, because a number would not do for an enum field. A
                // missing field gives null here and fails as well.
                if (rule.Where is not null)
                    Assert.True(type.GetField(rule.Where)?.FieldType == rule.Is.GetType(), $"{type.Name}: {rule.Where}");
            }
        }
    }

    /// <summary>
    /// The type of a correction decides whose level counts: the world's for type 1, the hero's for type 2 and the team's
    /// for type 3. This level must be from 10 to 12 here, and exactly 10 for type 3. There is no type 4.
    /// </summary>
    [Theory]
    [InlineData(1, 12, 0, 0, true)]
    [InlineData(2, 9, 11, 9, true)]
    [InlineData(2, 11, 13, 11, false)]
    [InlineData(3, 0, 0, 10, true)]
    [InlineData(4, 11, 11, 11, false)]
    public void A_monster_correction_is_found_by_the_level_that_its_type_requires(
        int type, int worldLevel, int heroLevel, int teamLevel, bool isFound)
    {
        // The top level is a list, so this one record holds all three corrections, each with the
        // first and last level of its range.
        var corrections = ParseRecord<MonsterFixListConfig>("""
            [{ "typeId": 1, "levelRange": [10, 12] }, { "typeId": 2, "levelRange": [10, 12] },
             { "typeId": 3, "levelRange": [10, 10] }]
            """);

        // The levels that don't count are chosen to mislead. In the second case only the hero's 11
        // is in the range, and the correction is found. In the third case the world and the team
        // have a fitting 11, but the hero's 13 is too high, so the result is null.
        MonsterFixConfig? correction = corrections.GetFixData(type, worldLevel, heroLevel, teamLevel);

        Assert.Equal(isFound ? type : null, correction?.typeId);
    }

    [Fact]
    public void The_effects_of_a_buff_layer_have_the_order_of_their_rows()
    {
        // The rows of layer 1 are separated by one of layer 2, so the record must collect them
        // from the whole list and not just from neighbouring rows.
        var buff = ParseRecord<BuffEffectConfig>("""
            [{ "layer": 1, "buffEffectId": 5 }, { "layer": 2, "buffEffectId": 6 }, { "layer": 1, "buffEffectId": 7 }]
            """);

        Assert.Equal([5, 7], buff.GetLayerConfig(1)!.Select(effect => effect.buffEffectId));
        Assert.Single(buff.GetLayerConfig(2)!);
        // A layer without rows gives null and not an empty list, so callers have to check for it.
        Assert.Null(buff.GetLayerConfig(3));
    }

    [Fact]
    public void A_list_record_is_the_same_from_a_binary_table_and_from_json()
    {
        // Key "1" gets two rows below. The values of a row must have the order in which the
        // columns were added.
        var writer = new StreamCommonWriter(isArray: true);
        writer.AddColumn("name", StreamType.String);
        writer.AddColumn("loops", StreamType.Int);
        // The offsets are a nested list, which the binary table holds as JSON text. It is parsed
        // only when the record is filled.
        writer.AddColumn("offset", StreamType.String);
        // The second row has no name, so the record ignores it.
        writer.AddRecord("1", ["run", 2, """[{"time":0.5,"offset":[1,2,3]}]"""], ["", 1, ""]);
        var table = new StreamCfgData(writer.ToArray(), nameof(ActionListConfig));
        var fromTable = (ActionListConfig)table.GetConfig("1")!;
        // The JSON has the same named row, and both a row without a name and a null, which the
        // record must skip.
        var fromJson = ParseRecord<ActionListConfig>("""
            [{ "name": "run", "loops": 2, "offset": [{ "time": 0.5, "offset": [1, 2, 3] }] }, { "loops": 1 }, null]
            """);

        foreach (ActionListConfig actions in new[] { fromTable, fromJson })
        {
            ActionConfig run = Assert.Single(actions.actionDic).Value;
            // The lookup by name must return the very object in the dictionary, not a copy.
            Assert.Same(run, actions.GetActionCfg("run"));
            Assert.Equal(2, run.loops);
            OffsetStruct offset = Assert.Single(run.offset!);
            Assert.Equal(0.5f, offset.time);
            Assert.Equal([1, 2, 3], offset.offset!);
        }
    }

    [Theory]
    [InlineData("A/B", "c", "A/B/c")]
    [InlineData("A/B", "", "old path")]
    [InlineData("", "c", "old path")]
    public void A_folder_and_a_template_name_together_replace_the_path_of_a_model(
        string folder, string templateName, string expectedPath)
    {
        // The path changes only if both parts have text: "A/B" and "c" give "A/B/c", but with
        // either one empty the old path stays.
        var model = ParseRecord<ModelConfig>(new JObject
        {
            ["path"] = folder,
            ["modelPrefabName"] = templateName,
            ["modelPath"] = "old path",
        }.ToString());

        Assert.Equal(expectedPath, model.modelPath);
    }

    [Fact]
    public void The_positions_of_a_model_become_vectors_and_a_missing_one_is_zero()
    {
        // The arrays are the raw fields, and the record derives a vector from each. Only
        // lifePosition is given, so behitPos has nothing to be derived from.
        var model = ParseRecord<ModelConfig>("""{ "lifePosition": [0, 1.5, 0] }""");

        Assert.Equal(new Vector3(0, 1.5f, 0), model.lifePos);
        Assert.Equal(Vector3.Zero, model.behitPos);
    }

    [Fact]
    public void The_type_of_a_special_skill_consists_of_a_class_name_and_a_flag()
    {
        // The column is a text that itself contains a JSON list, hence the escaped quotation
        // marks. An empty text must not be parsed as a list and leaves the class null.
        var skill = ParseRecord<ExpreSkillConfig>("""{ "specialSkillTypeStr": "[\"Dash\", true]" }""");
        var normalSkill = ParseRecord<ExpreSkillConfig>("""{ "specialSkillTypeStr": "" }""");

        Assert.Equal("Dash", skill.specialSkillClass);
        Assert.True(skill.isSpecialSkillEffectOnMultiPlay);
        Assert.Null(normalSkill.specialSkillClass);
    }

    [Fact]
    public void A_change_of_a_copied_box_does_not_change_the_original()
    {
        var original = new CheckBoxStruct { time = 0.3f, hitBoxCenter = [1, 2, 3] };

        var copy = Assert.IsType<CheckBoxStruct>(original.Clone());
        // A copy that shared its array with the original would turn the original into [9, 2, 3]
        // here.
        copy.hitBoxCenter![0] = 9;

        Assert.Equal(0.3f, copy.time);
        Assert.Equal([1, 2, 3], original.hitBoxCenter);
    }

    [Fact]
    public void The_target_and_the_blocks_of_a_story_have_the_classes_of_their_types()
    {
        const int ROLE_TARGET = 2;
        const int SKILL_BLOCK = 8;
        const int UNUSED_BLOCK = 5;
        const int UNKNOWN_BLOCK = 24;
        // With two dollar signs, single braces belong to the JSON, and only double braces insert a
        // constant.
        var story = ParseRecord<StoryConfig>($$"""
            {
              "typeTarget": { "type": {{ROLE_TARGET}}, "configId": 7, "initPos": [1, 2, 3] },
              "typeBlocks": [
                { "type": {{SKILL_BLOCK}}, "skillId": 4, "beginTime": 1.5 }, null, { "type": {{UNUSED_BLOCK}} },
                { "type": {{UNKNOWN_BLOCK}} }
              ]
            }
            """);

        // IsType demands exactly this class, so a base class or a derived class would fail.
        var role = Assert.IsType<RoleTargetData>(story.typeTarget);
        Assert.Equal(7, role.configId);
        Assert.Equal([1, 2, 3], role.initPos!);
        // The values that the story doesn't have keep their defaults.
        Assert.Equal([0, 0, 0], role.towards!);

        // The null between the blocks keeps its place, so the indexes in the record are those in
        // the JSON.
        var skill = Assert.IsType<EntitySkillData>(story.typeBlocks![0]);
        Assert.Equal(4, skill.skillId);
        // The JSON has no skillLvl, so this 1 is the default of the class.
        Assert.Equal(1, skill.skillLvl);
        Assert.Equal(1.5f, skill.beginTime);
        Assert.Null(story.typeBlocks[1]);
        // Blocks without a class of their own have the base class.
        Assert.IsType<BaseBlockData>(story.typeBlocks[2]);
        Assert.IsType<BaseBlockData>(story.typeBlocks[3]);
    }

    [Fact]
    public void The_blocks_of_a_story_without_a_target_have_the_base_class()
    {
        // This is the type and the skill of the block that became an EntitySkillData above. Only
        // the target is missing, so the class of a block depends on the target as well as on its
        // own type.
        var story = ParseRecord<StoryConfig>("""{ "typeBlocks": [{ "type": 8, "skillId": 4 }] }""");

        Assert.IsType<BaseBlockData>(story.typeBlocks![0]);
    }

    [Fact]
    public void The_data_of_a_jump_block_is_the_id_of_a_jump()
    {
        // The text in "type" decides which class "data" gets. The data doesn't name its class
        // itself.
        var doodad = ParseRecord<DoodadDistributeConfig>("""{ "type": "JumpBlock", "data": { "jumpId": 3 } }""");

        Assert.Equal(3, Assert.IsType<JumpBlockData>(doodad.data).jumpId);
    }

    [Fact]
    public void The_data_of_a_teleporter_is_a_list_of_maps()
    {
        var doodad = ParseRecord<DoodadDistributeConfig>(
            """{ "type": "Teleporter", "data": { "teleporters": [{ "sceneId": 3 }] } }""");

        TeleporterData destination = Assert.Single(Assert.IsType<TeleporterBlockData>(doodad.data).teleporters!);
        Assert.Equal(3, destination.sceneId);
    }

    [Fact]
    public void The_data_of_a_doodad_without_a_special_type_is_empty()
    {
        // These are the data of a jump block, but the type alone counts, so the jumpId is dropped
        // and the plain base class remains.
        var doodad = ParseRecord<DoodadDistributeConfig>("""{ "type": "Default", "data": { "jumpId": 3 } }""");

        Assert.IsType<BlockData>(doodad.data);
    }

    [Fact]
    public void ProcessOnLoad_also_accepts_the_json_values_of_scripts()
    {
        // A record made with "new" has only its raw array. The vector exists after ProcessOnLoad
        // has run.
        var model = new ModelConfig { lifePosition = [1, 2, 3] };
        var jump = new JumpPathConfig();

        // The model converts its fields, and the path reads the value.
        model.ProcessOnLoad(JsonValue.CreateObject());
        jump.ProcessOnLoad(JsonValue.Parse("""[{ "jumpType": 2 }]""")!);

        Assert.Equal(new Vector3(1, 2, 3), model.lifePos);
        Assert.Equal(2, Assert.Single(jump.paths).jumpType);
    }

    [Fact]
    public void A_new_camera_path_has_at_least_two_points()
    {
        // One point is requested, but two are made. Their first coordinates are 0 and 3, so those
        // of the control points are 0 + 1 and 3 + 1.
        var path = CameraPathData.New(pointCount: 1);

        // There is a point every three metres, and its second control point is one metre behind it.
        Assert.Equal([0, 3], path.pos!.Select(point => point[0]));
        Assert.Equal([1, 4], path.controlPoint2!.Select(point => point[0]));
    }

    /// <summary>
    /// JToken.Parse takes an object as well as a list, so this serves both records with fields and
    /// records that consist of rows.
    /// </summary>
    private static T ParseRecord<T>(string json) where T : KxConfig => ConfigHelper.ParseConfig<T>(JToken.Parse(json));
}

using System.Numerics;
using System.Reflection;
using Kestrun.Config;
using Newtonsoft.Json.Linq;
using Stream;

namespace Kestrun.Tests.Config;

public class RecordTests
{
    [Fact]
    public void Every_registered_table_has_its_record_class()
    {
        ResourceDefine.Init();
        ResourceDefine.Init();

        Assert.Equal(40, ResourceDefine.configDefines.Count);
        Assert.Equal(5, ResourceDefine.firstConfigDefines.Count);
        Assert.Equal(4, ResourceDefine.loadAllList.Count);
        Assert.All(ResourceDefine.configDefines.Values, name => Assert.NotNull(KxConfig.FindClass(name)));
    }

    /// <summary>The packer goes by these names, and a wrong one would only show where a record uses the column.</summary>
    [Fact]
    public void Every_reference_to_a_table_names_one_and_columns_that_exist()
    {
        foreach (Type type in typeof(KxConfig).Assembly.GetTypes().Where(type => type.Namespace == typeof(KxConfig).Namespace))
            foreach (RowOfAttribute rule in type.GetFields().Cast<MemberInfo>().Append(type)
                .SelectMany(own => own.GetCustomAttributes<RowOfAttribute>(false)))
            {
                Assert.All(rule.Tables, table => Assert.NotNull(ResourceDefine.FindRecordClass(table)));
                Assert.True(rule.Column is null || type.GetField(rule.Column) is not null, $"{type.Name}: {rule.Column}");
                Assert.True(rule.Where is null || type.GetField(rule.Where)?.FieldType == rule.Is!.GetType(), $"{type.Name}: {rule.Where}");
            }
    }

    [Theory]
    [InlineData(2, 9, 11, 9, true)]
    [InlineData(2, 11, 13, 11, false)]
    [InlineData(1, 12, 0, 0, true)]
    [InlineData(3, 0, 0, 10, true)]
    [InlineData(4, 11, 11, 11, false)]
    public void Monster_corrections_are_found_by_the_level_that_their_type_asks_for(
        int type, int world, int hero, int team, bool found)
    {
        var fix = Load<MonsterFixListConfig>("""
            [{ "typeId": 1, "levelRange": [10, 12] }, { "typeId": 2, "levelRange": [10, 12] },
             { "typeId": 3, "levelRange": [10, 10] }]
            """);

        Assert.Equal(found ? type : null, fix.GetFixData(type, world, hero, team)?.typeId);
    }

    [Fact]
    public void Buff_effects_are_listed_by_layer_in_the_order_of_their_rows()
    {
        var buff = Load<BuffEffectConfig>("""
            [{ "layer": 1, "buffEffectId": 5 }, { "layer": 2, "buffEffectId": 6 }, { "layer": 1, "buffEffectId": 7 }]
            """);

        Assert.Equal([5, 7], buff.GetLayerConfig(1)!.Select(e => e.buffEffectId));
        Assert.Single(buff.GetLayerConfig(2)!);
        Assert.Null(buff.GetLayerConfig(3));
    }

    [Fact]
    public void Rows_of_an_array_table_build_the_same_record_as_json()
    {
        var writer = new StreamCommonWriter(isArray: true);
        writer.AddColumn("name", StreamType.String);
        writer.AddColumn("loops", StreamType.Int);
        writer.AddColumn("offset", StreamType.String);
        writer.AddRecord("1", ["run", 2, """[{"time":0.5,"offset":[1,2,3]}]"""], ["", 1, ""]);
        var table = new StreamCfgData(writer.ToArray(), nameof(ActionListConfig));
        var json = Load<ActionListConfig>("""
            [{ "name": "run", "loops": 2, "offset": [{ "time": 0.5, "offset": [1, 2, 3] }] }, { "loops": 1 }, null]
            """);

        foreach (var actions in new[] { json, (ActionListConfig)table.GetConfig("1")! })
        {
            var run = Assert.Single(actions.actionDic).Value;
            Assert.Same(run, actions.GetActionCfg("run"));
            Assert.Equal((2, 0.5f), (run.loops, run.offset![0].time));
            Assert.Equal([1, 2, 3], run.offset[0].offset!);
        }
    }

    [Theory]
    [InlineData("A/B", "c", "A/B/c")]
    [InlineData("A/B", "", "as filled")]
    [InlineData("", "c", "as filled")]
    public void A_models_path_is_joined_from_its_parts_where_they_are_given(string path, string prefab, string expected)
    {
        var model = Load<ModelConfig>(new JObject
        {
            ["path"] = path,
            ["modelPrefabName"] = prefab,
            ["modelPath"] = "as filled",
            ["lifePosition"] = new JArray(0, 1.5, 0),
        }.ToString());

        Assert.Equal(expected, model.modelPath);
        Assert.Equal(new Vector3(0, 1.5f, 0), model.lifePos);
        Assert.Equal(Vector3.Zero, model.behitPos);
    }

    [Fact]
    public void A_special_skill_names_its_class_and_a_flag()
    {
        var skill = Load<ExpreSkillConfig>("""{ "specialSkillTypeStr": "[\"Dash\", true]" }""");
        var plain = Load<ExpreSkillConfig>("""{ "specialSkillTypeStr": "" }""");

        Assert.Equal(("Dash", true), (skill.specialSkillClass, skill.isSpecialSkillEffectOnMultiPlay));
        Assert.Null(plain.specialSkillClass);
    }

    [Fact]
    public void A_copied_frame_shares_no_list_with_its_source()
    {
        var box = new CheckBoxStruct { time = 0.3f, hitBoxCenter = [1, 2, 3] };

        var copy = Assert.IsType<CheckBoxStruct>(box.Clone());
        copy.hitBoxCenter![0] = 9;

        Assert.Equal((0.3f, 1f), (copy.time, box.hitBoxCenter[0]));
    }

    [Fact]
    public void A_storys_target_and_blocks_become_what_their_types_ask_for()
    {
        const string BLOCKS = """
            "typeBlocks": [{ "type": 8, "skillId": 4, "beginTime": 1.5 }, null, { "type": 5, "duration": 2 }, { "type": 24 }]
            """;
        var story = Load<StoryConfig>("""{ "typeTarget": { "type": 2, "configId": 7, "initPos": [1, 2, 3] }, """ + BLOCKS + "}");
        var headless = Load<StoryConfig>("{" + BLOCKS + "}");

        var role = Assert.IsType<RoleTargetData>(story.typeTarget);
        Assert.Equal(7, role.configId);
        Assert.Equal([1, 2, 3], role.initPos!);
        Assert.Equal([0, 0, 0], role.towards!);
        var skill = Assert.IsType<EntitySkillData>(story.typeBlocks![0]);
        Assert.Equal((4, 1, 1.5f), (skill.skillId, skill.skillLvl, skill.beginTime));
        Assert.Null(story.typeBlocks[1]);
        Assert.IsType<BaseBlockData>(story.typeBlocks[2]);
        Assert.IsType<BaseBlockData>(story.typeBlocks[3]);
        Assert.IsType<BaseBlockData>(headless.typeBlocks![0]);
    }

    [Theory]
    [InlineData(6, typeof(JumpBlockData))]
    [InlineData(2, typeof(TeleporterBlockData))]
    [InlineData(0, typeof(BlockData))]
    public void A_doodads_data_depends_on_its_type(int type, Type data)
    {
        var row = Load<DoodadDistributeConfig>($$"""
            { "type": {{type}}, "data": { "jumpId": 3, "teleporters": [{ "sceneId": 3 }] } }
            """);

        Assert.IsType(data, row.data);
        Assert.Equal(type == 6 ? 3 : null, (row.data as JumpBlockData)?.jumpId);
        Assert.Equal(type == 2 ? 3 : null, (row.data as TeleporterBlockData)?.teleporters![0].sceneId);
    }

    [Fact]
    public void Both_kinds_of_json_values_are_taken_alike()
    {
        var model = new ModelConfig { lifePosition = [1, 2, 3] };
        model.ProcessOnLoad(JsonValue.CreateObject());
        Assert.Equal(new Vector3(1, 2, 3), model.lifePos);

        var jump = new JumpPathConfig();
        jump.ProcessOnLoad(JsonValue.Parse("""[{ "jumpType": 2 }]""")!);
        Assert.Equal(2, Assert.Single(jump.paths).jumpType);
    }

    [Fact]
    public void A_camera_path_has_two_points_at_least()
    {
        var path = CameraPathData.New(1);

        Assert.Equal([0, 3], path.pos!.Select(point => point[0]));
        Assert.Equal([1, 4], path.controlPoint2!.Select(point => point[0]));
    }

    private static T Load<T>(string json) where T : KxConfig => ConfigHelper.ParseConfig<T>(JToken.Parse(json));
}

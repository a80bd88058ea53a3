using Engine;
using Kestrun.Config;
using Kestrun.Packer;
using Stream;

namespace Kestrun.Tests.Config;

public class TableCompilerTests
{
    [Fact]
    public void The_game_reads_from_the_binary_table_what_stands_in_the_json()
    {
        var table = Compile<ExpreSkillConfig>("""
            {
              "1": { "id": 1, "skillName": "Lunge, then turn", "selectType": "ENEMY", "triggerDistance": [0, 2.5] },
              "2": { "id": 2, "skillCD": 0.25, "triggerDistance": [] }
            }
            """);

        var lunge = (ExpreSkillConfig)table.GetConfig("1")!;
        Assert.Equal((1, "Lunge, then turn", SelectType.ENEMY), (lunge.id, lunge.skillName, lunge.selectType));
        Assert.Equal([0, 2.5f], lunge.triggerDistance!);
        var other = (ExpreSkillConfig)table.GetConfig("2")!;
        Assert.Equal((0.25f, null, null), (other.skillCD, other.skillName, other.triggerDistance));
        Assert.DoesNotContain("actionName", table.TypeList.Keys);
    }

    [Fact]
    public void Fields_that_a_record_leaves_out_keep_what_its_class_begins_with()
    {
        var table = Compile<MonsterConfig>("""{ "1": { "monsterCamp": 3 }, "2": { "configId": 2 } }""");

        Assert.Equal(-1, ((MonsterConfig)table.GetConfig("2")!).monsterCamp);
    }

    [Fact]
    public void Lists_of_rows_and_their_timed_entries_survive()
    {
        var table = Compile<ActionListConfig>("""
            { "7": [{ "name": "attack", "hitBox": [{ "time": 0.4, "hurtRate": 0 }] }, { "name": "run" }], "8": [] }
            """);

        var attack = ((ActionListConfig)table.GetConfig("7")!).GetActionCfg("attack")!;
        Assert.Equal((0.4f, 0f), (attack.hitBox![0].time, attack.hitBox[0].hurtRate));
        Assert.Empty(((ActionListConfig)table.GetConfig("8")!).actionDic);
    }

    [Theory]
    [InlineData(
        nameof(MaterialConfig), """{ "1": { "ID": 1 } }""",
        "t.json (line 2, record 1): ID: there is no such column; perhaps \"id\" is meant")]
    [InlineData(nameof(MaterialConfig), """{ "1": { "id": "x" } }""", "t.json (line 2, record 1): ")]
    [InlineData(nameof(MaterialConfig), """{ "1": { "id": 1.5 } }""", "t.json (line 2, record 1): id: 1.5 isn't a whole")]
    [InlineData(nameof(MaterialConfig), """{ "1": { "id": 100000000000000000000 } }""", "t.json (line 2, record 1): ")]
    [InlineData(nameof(LoadingMsgConfig), """{ "1": { "level": [1.0, 2.5] } }""", "t.json (line 2, record 1): level[1]: 2.5")]
    [InlineData(nameof(MaterialConfig), """{ "1": [] }""", "t.json (line 2, record 1): an object of fields is wanted")]
    [InlineData(nameof(MaterialConfig), """{ "1": {}, "1": {} }""", "t.json (line 2): ")]
    [InlineData(
        nameof(ExpreSkillConfig), """{ "1": { "selectType": "FOE" } }""",
        "t.json (line 2, record 1): selectType: \"FOE\" isn't one of NONE, ALL, ENEMY")]
    [InlineData(nameof(CustomAbListConfig), """{ "a": { "assets": ["b,c"] } }""", "t.json (line 2, record a): assets: a text in its list")]
    [InlineData(nameof(ActionListConfig), """{ "1": { "name": "run" } }""", "t.json (line 2, record 1): a list of rows is wanted")]
    [InlineData(
        nameof(ActionListConfig), """{ "1": [{ "hitBox": [{ "tim": 1 }] }] }""",
        "t.json (line 2, record 1): hitBox[0].tim: there is no such setting; perhaps \"time\"")]
    [InlineData(nameof(MonsterFixListConfig), """{ "1": [{ "typeId": 1 }] }""", "t.json (line 2, record 1): ")]
    public void What_the_game_could_not_read_is_refused_with_its_place(string className, string json, string message)
    {
        var error = Assert.Throws<AssetException>(() => TableCompiler.Compile("t.json", className, "\n" + json));

        Assert.StartsWith(message, error.Message);
    }

    private static StreamCfgData Compile<T>(string json) where T : KxConfig =>
        new(TableCompiler.Compile("t.json", typeof(T).Name, json), typeof(T).Name);
}

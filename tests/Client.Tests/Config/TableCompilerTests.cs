/*
 * Compiles small JSON tables in memory and reads them back, so that compiler and reader are tested
 * together. Compile passes the output of TableCompiler to a StreamCfgData, whose GetConfig returns
 * the record of a key. Both get the name of the same record class, which decides the columns and
 * their types. Wrong tables go to the compiler alone and must end in an AssetException that says
 * where the mistake is.
 */
using Engine;
using Kestrun.Config;
using Kestrun.Packer;
using Stream;

namespace Kestrun.Tests.Config;

public class TableCompilerTests
{
    [Fact]
    public void A_record_of_a_compiled_table_has_the_values_from_the_json()
    {
        // Each record lacks fields that the other one has, so the table must also cope with gaps.
        // The comma in the name must not split the text.
        StreamCfgData table = Compile<ExpreSkillConfig>("""
            {
              "1": { "id": 1, "skillName": "Lunge, then turn", "selectType": "ENEMY", "triggerDistance": [0, 2.5] },
              "2": { "id": 2, "skillCD": 0.25, "triggerDistance": [] }
            }
            """);

        var lunge = (ExpreSkillConfig)table.GetConfig("1")!;
        Assert.Equal(1, lunge.id);
        Assert.Equal("Lunge, then turn", lunge.skillName);
        Assert.Equal(SelectType.ENEMY, lunge.selectType);
        Assert.Equal([0, 2.5f], lunge.triggerDistance!);

        var skillWithoutName = (ExpreSkillConfig)table.GetConfig("2")!;
        Assert.Equal(0.25f, skillWithoutName.skillCD);
        Assert.Null(skillWithoutName.skillName);
        // The compiled table doesn't distinguish an empty list from a missing one.
        Assert.Null(skillWithoutName.triggerDistance);

        // No record uses this column, so the table doesn't have it.
        Assert.DoesNotContain("actionName", table.TypeList.Keys);
    }

    [Fact]
    public void A_missing_field_of_a_record_has_the_default_value_of_its_class()
    {
        // Record 1 sets the camp, so the table has this column, and record 2 has no value in it.
        // The reader must then see the default of the class and not the 0 of an empty number.
        StreamCfgData table = Compile<MonsterConfig>("""{ "1": { "monsterCamp": 3 }, "2": { "configId": 2 } }""");

        var monster = (MonsterConfig)table.GetConfig("2")!;

        // The expected value comes from a new object, so the test still holds if the default
        // changes.
        Assert.Equal(new MonsterConfig().monsterCamp, monster.monsterCamp);
        // With a default of 0, this test would also pass without any default.
        Assert.NotEqual(0, monster.monsterCamp);
    }

    [Fact]
    public void A_compiled_list_record_has_its_rows_with_their_hits()
    {
        // The hurtRate of 0 is written out and must survive, since a hit without this setting
        // would get 1. Record 8 has no rows.
        StreamCfgData table = Compile<ActionListConfig>("""
            { "7": [{ "name": "attack", "hitBox": [{ "time": 0.4, "hurtRate": 0 }] }, { "name": "run" }], "8": [] }
            """);

        ActionConfig attack = ((ActionListConfig)table.GetConfig("7")!).GetActionCfg("attack")!;
        HitBoxStruct hit = Assert.Single(attack.hitBox!);
        Assert.Equal(0.4f, hit.time);
        Assert.Equal(0, hit.hurtRate);
        // An empty list still gives a record, with an empty dictionary instead of null.
        Assert.Empty(((ActionListConfig)table.GetConfig("8")!).actionDic);
    }

    /// <summary>The JSON is in the second line of the file "t.json".</summary>
    [Theory]
    [InlineData(
        nameof(MaterialConfig), """{ "1": { "ID": 1 } }""",
        "t.json (line 2, record 1): ID: unknown column; did you mean \"id\"?")]
    [InlineData(nameof(MaterialConfig), """{ "1": { "id": "x" } }""", "t.json (line 2, record 1): ")]
    [InlineData(nameof(MaterialConfig), """{ "1": { "id": 1.5 } }""", "t.json (line 2, record 1): id: 1.5 isn't a whole")]
    [InlineData(nameof(MaterialConfig), """{ "1": { "id": 100000000000000000000 } }""", "t.json (line 2, record 1): ")]
    [InlineData(nameof(LoadingMsgConfig), """{ "1": { "level": [1.0, 2.5] } }""", "t.json (line 2, record 1): level[1]: 2.5")]
    [InlineData(nameof(MaterialConfig), """{ "1": [] }""", "t.json (line 2, record 1): must be an object, in braces")]
    [InlineData(nameof(MaterialConfig), """{ "1": {}, "1": {} }""", "t.json (line 2): ")]
    [InlineData(
        nameof(ExpreSkillConfig), """{ "1": { "selectType": "FOE" } }""",
        "t.json (line 2, record 1): selectType: \"FOE\" isn't one of NONE, ALL, ENEMY")]
    [InlineData(
        nameof(CustomAbListConfig), """{ "a": { "assets": ["b,c"] } }""",
        "t.json (line 2, record a): assets: the texts in this list")]
    [InlineData(
        nameof(ActionListConfig), """{ "1": { "name": "run" } }""",
        "t.json (line 2, record 1): must be a list of rows, in brackets")]
    [InlineData(
        nameof(ActionListConfig), """{ "1": [{ "hitBox": [{ "tim": 1 }] }] }""",
        "t.json (line 2, record 1): hitBox[0].tim: unknown setting; did you mean \"time\"?")]
    [InlineData(nameof(MonsterFixListConfig), """{ "1": [{ "typeId": 1 }] }""", "t.json (line 2, record 1): ")]
    public void A_wrong_value_is_an_error_that_names_its_file_line_and_record(string className, string json, string message)
    {
        var error = Assert.Throws<AssetException>(() => TableCompiler.Compile("t.json", className, "\n" + json));

        // Only the beginning is compared, so some cases fix just the place. A duplicate key is
        // reported with its line but without a record. In the list [1.0, 2.5] the error names
        // level[1], because 1.0 counts as a whole number.
        Assert.StartsWith(message, error.Message);
    }

    /// <summary>
    /// The type parameter supplies the class name for both steps, so they can't disagree about the
    /// columns.
    /// </summary>
    private static StreamCfgData Compile<T>(string json) where T : KxConfig =>
        new(TableCompiler.Compile("t.json", typeof(T).Name, json), typeof(T).Name);
}

/*
 * Checks how records reach the scripts' own table and how their lists are pooled. A list is filled
 * and handed to DoData, which gets the table from the scripts' GetOnDataTable, writes the records
 * into it and then calls onData. If no table can be had or written to, an error is logged and
 * onData isn't called.
 */
namespace Kestrun.Tests.Script;

public sealed class DataHandOffTests : ScriptHostTest
{
    /// <summary>
    /// The table is a global, so the test can read it after the hand-off.
    /// </summary>
    private const string TABLE = "data = {} function GetOnDataTable() return data end";

    [Fact]
    public void Data_lies_in_the_scripts_table_when_they_hear_of_it()
    {
        StartScripts(TABLE);
        // Drops the calls made during the start, so that only those of the hand-offs are compared
        // below.
        TakeCalls();
        KxListValue list = KxKeyValuePool.GetListValue();
        list.UpdateID(5L);
        list.AddValue(3.5f);
        list.AddValue(7);
        list.AddValue("name", "Ann");
        list.UpdateID(6L);
        Scripts.DoData(KxDataType.Pos, list.GetList());
        Assert.Equal("6 3.5 7 Ann", Ask<string>("table.concat({data.id, data['1'], data['2'], data.name}, ' ')"));
        // An emptied list is still announced to the scripts.
        list.Clear();
        Scripts.DoData(KxDataType.Hero, list.GetList());
        Assert.Equal("onData 6; onData 2", TakeCalls());
        list.Destory();
    }

    [Theory]
    [InlineData("", "no function GetOnDataTable")]
    [InlineData("function GetOnDataTable() error('closed') end", "closed")]
    [InlineData("function GetOnDataTable() return 5 end", "a table expected from the scripts, got 5")]
    [InlineData("function GetOnDataTable() return setmetatable({}, {__newindex = function() error('full') end}) end", "full")]
    public void Without_a_table_there_is_one_error_and_no_word(string script, string error)
    {
        StartScripts(script);
        TakeCalls();
        // Two records are passed, so a hand-off that went on after a refused write would log two
        // errors.
        Scripts.DoData(KxDataType.Pos, [new("a", 1), new("b", 2)]);
        Assert.Contains(error, Assert.Single(Errors));
        Assert.DoesNotContain("onData", TakeCalls());
    }

    [Fact]
    public void Lists_and_records_come_back_from_the_pool()
    {
        // The pool is static, so the counts checked at the end need an empty start.
        KxKeyValuePool.Clear();
        KxListValue list = KxKeyValuePool.GetListValue();
        list.AddValue("a", 1);
        list.SetCount(2, 4);
        Assert.Equal(("count", 8), (Assert.Single(list.GetList()).key, list.GetList()[0].value));
        list.AddValue("x");
        list.UpdateValue(1, "y");
        // The list has two records, so there is nothing to update at 5 and it stays as it is.
        list.UpdateValue(5, "z");
        Assert.Equal(["count 8", "1 y"], list.GetList().Select(record => $"{record.key} {record.value}"));
        list.Destory();

        Assert.Same(list, KxKeyValuePool.GetListValue());
        Assert.Empty(list.GetList());
        list.AddValue(1);
        list.AddValue(2);
        // The list is in use here and still counted. Its second filling has taken the earlier
        // records, otherwise there would be more than two.
        Assert.Equal((2, 1), (KxKeyValuePool.ValueCount, KxKeyValuePool.ListCount));
        KxKeyValuePool.Clear();
    }
}

namespace Kestrun.Tests.Script;

/// <summary>Tests how the client sends data to the scripts: it writes the data to one of their tables.</summary>
public sealed class ScriptDataTests : ScriptHostTest
{
    /// <summary>The numbers that scripts receive for two types of data.</summary>
    private const int POSITION_DATA = 6, HERO_DATA = 2;

    [Fact]
    public void Data_is_in_the_scripts_table_when_they_are_notified()
    {
        StartScripts("data = {} function GetOnDataTable() return data end");
        TakeCalls();
        KxListValue list = KxKeyValuePool.GetListValue();
        list.UpdateID(5L);
        // Values without a name get the keys 1, 2 and so on.
        list.AddValue(3.5f);
        list.AddValue(7);
        list.AddValue("name", "Ann");
        // A later record with the same key replaces the first one.
        list.UpdateID(6L);

        Scripts.DoData(KxDataType.Pos, list.GetList());
        Assert.Equal("6 3.5 7 Ann", Evaluate<string>("table.concat({data.id, data['1'], data['2'], data.name}, ' ')"));

        list.Clear();
        Scripts.DoData(KxDataType.Hero, list.GetList());
        Assert.Equal([$"onData {POSITION_DATA}", $"onData {HERO_DATA}"], TakeCalls());
        list.Destory();
    }

    [Theory]
    [InlineData("", "no function GetOnDataTable")]
    [InlineData("function GetOnDataTable() error('closed') end", "closed")]
    [InlineData("function GetOnDataTable() return 5 end", "a table expected from the scripts, got 5")]
    [InlineData("function GetOnDataTable() return setmetatable({}, {__newindex = function() error('full') end}) end", "full")]
    public void Without_a_working_table_one_error_is_logged_and_scripts_are_not_notified(string script, string error)
    {
        StartScripts(script);
        TakeCalls();

        Scripts.DoData(KxDataType.Pos, [new("a", 1), new("b", 2)]);

        Assert.Contains(error, Assert.Single(Errors));
        Assert.DoesNotContain(TakeCalls(), call => call.StartsWith("onData", StringComparison.Ordinal));
    }

    [Fact]
    public void Records_of_a_list_can_be_changed()
    {
        KxListValue list = KxKeyValuePool.GetListValue();
        list.AddValue("a", 1);

        // This replaces all records by one with the number of values that will follow: 2 entries with 4 values each.
        list.SetCount(2, 4);
        Assert.Equal(["count: 8"], Describe(list));

        list.AddValue("x");
        list.UpdateValue(1, "y");
        // There is no record with the index 5.
        list.UpdateValue(5, "z");
        Assert.Equal(["count: 8", "1: y"], Describe(list));
        list.Destory();
    }

    [Fact]
    public void Lists_and_records_are_used_again()
    {
        KxKeyValuePool.Clear();
        KxListValue list = KxKeyValuePool.GetListValue();
        list.AddValue("a");
        list.AddValue("b");
        list.Destory();

        Assert.Same(list, KxKeyValuePool.GetListValue());
        Assert.Empty(list.GetList());
        list.AddValue(1);
        list.AddValue(2);

        // These are the numbers of objects that have been created.
        Assert.Equal(1, KxKeyValuePool.ListCount);
        Assert.Equal(2, KxKeyValuePool.ValueCount);
        KxKeyValuePool.Clear();
    }

    private static IEnumerable<string> Describe(KxListValue list) =>
        list.GetList().Select(record => $"{record.key}: {record.value}");
}

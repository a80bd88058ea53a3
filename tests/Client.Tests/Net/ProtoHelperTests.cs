using System.Numerics;

namespace Kestrun.Tests.Net;

public sealed class ProtoHelperTests : WorldTest
{
    [Theory]
    [InlineData(1.239f, 123)]
    [InlineData(-1.239f, -123)]
    [InlineData(0.005f, 0)]
    public void Fractions_travel_as_whole_hundredths(float value, long sent)
    {
        Assert.Equal(sent, ProtoHelper.ToSpObjFloat(value));
        Assert.Equal(sent, ProtoHelper.ToSpObjDouble(value));
        SpObject vector = ProtoHelper.Vector3ToSpObj(new Vector3(value, 2, 0));
        Assert.Equal(new Vector3(sent * 0.01f, 2, 0), ProtoHelper.ToVector3(vector));
        Assert.Equal(2.5f, ProtoHelper.ToFloat(new SpObject((object)250)));
    }

    [Fact]
    public void Tables_become_lists_and_maps()
    {
        SpObject array = ProtoHelper.GetObj();
        Assert.Null(ProtoHelper.ToIntArray(array));
        Assert.Null(ProtoHelper.ToLongArrays(null));
        array.Append(5);
        array.Append(7);
        Assert.Equal([5, 7], ProtoHelper.ToIntArray(array)!);
        Assert.Equal([5L, 7L], ProtoHelper.ToLongArrays(array)!);
        Assert.All(ProtoHelper.ToStringArray(array)!, Assert.Null);

        SpObject table = ProtoHelper.GetObj();
        table.Insert("hp", 5L);
        table.Insert("name", "Rowan");
        table.Insert("list", array);
        table.Insert("gone", (SpObject?)null);
        Assert.Equal([new("hp", 5L), new("name", "Rowan")], ProtoHelper.ToKeyList(table)!);
        Assert.Equal(1, CountErrors("key = gone is null"));

        var map = new Dictionary<string, object?> { ["old"] = 1 };
        ProtoHelper.Convert2PropDic(null, ref map);
        Assert.Equal(["old"], map.Keys);
        ProtoHelper.Convert2PropDic(table.AsTable(), ref map);
        Assert.Equal(["hp", "name"], map.Keys);
    }
}

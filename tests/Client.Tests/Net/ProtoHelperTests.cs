/*
 * Checks how ProtoHelper converts between .NET values and SpObjects: numbers to hundredths and
 * back, arrays to typed arrays, and tables to lists or dictionaries of their simple members.
 */
using System.Numerics;

namespace Kestrun.Tests.Net;

public sealed class ProtoHelperTests : WorldTest
{
    [Theory]
    [InlineData(1.239f, 123)]
    [InlineData(-1.239f, -123)]
    [InlineData(0.005f, 0)]
    public void Fractions_are_sent_as_whole_hundredths(float value, long hundredths)
    {
        // The value is cut off toward zero, not rounded: 1.239 gives 123.9 and then 123, and
        // -1.239 gives -123 rather than -124.
        Assert.Equal(hundredths, ProtoHelper.ToSpObjFloat(value));
        Assert.Equal(hundredths, ProtoHelper.ToSpObjDouble(value));

        SpObject vector = ProtoHelper.Vector3ToSpObj(new Vector3(value, 2, 0));
        // The round trip loses the part that was cut off, so 1.239 comes back as 1.23.
        Assert.Equal(new Vector3(hundredths * 0.01f, 2, 0), ProtoHelper.ToVector3(vector));
    }

    /// <summary>Fractions are sent as hundredths, usually in a long.</summary>
    [Fact]
    public void A_fraction_can_be_read_from_an_int() =>
        Assert.Equal(2.5f, ProtoHelper.ToFloat(new SpObject((object)250)));

    [Fact]
    public void Arrays_are_converted_to_the_requested_type()
    {
        SpObject array = ProtoHelper.GetObj();
        // An object without elements gives null rather than an empty array, just as a null
        // argument does.
        Assert.Null(ProtoHelper.ToIntArray(array));
        Assert.Null(ProtoHelper.ToLongArrays(null));

        array.Append(5);
        array.Append(7);

        Assert.Equal([5, 7], ProtoHelper.ToIntArray(array)!);
        Assert.Equal([5L, 7L], ProtoHelper.ToLongArrays(array)!);
        // Numbers aren't converted to texts.
        Assert.All(ProtoHelper.ToStringArray(array)!, Assert.Null);
    }

    [Fact]
    public void Only_the_simple_members_of_a_table_are_converted()
    {
        SpObject array = ProtoHelper.GetObj();
        array.Append(5);
        SpObject table = ProtoHelper.GetObj();
        table.Insert("hp", 5L);
        table.Insert("name", "Rowan");
        table.Insert("list", array);
        table.Insert("missing", (SpObject?)null);

        // The nested array is left out, and so is the null member, which also causes an error.
        Assert.Equal([new("hp", 5L), new("name", "Rowan")], ProtoHelper.ToKeyList(table)!);
        Assert.Equal(1, CountErrors("key = missing is null"));

        var map = new Dictionary<string, object?> { ["old"] = 1 };
        // Without a table, the map keeps its content.
        ProtoHelper.Convert2PropDic(null, ref map);
        Assert.Equal(["old"], map.Keys);
        // The members of a table replace the content.
        ProtoHelper.Convert2PropDic(table.AsTable(), ref map);
        Assert.Equal(["hp", "name"], map.Keys);
    }
}

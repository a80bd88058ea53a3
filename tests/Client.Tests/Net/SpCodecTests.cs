using Kestrun.Tests.Util;

namespace Kestrun.Tests.Net;

public class SpCodecTests : SprotoTest
{
    [Fact]
    public void A_record_has_the_published_form()
    {
        // Three words, two of which hold their values; then the name's part.
        Assert.Equal("0300" + "0000" + "1C00" + "0400" + "02000000" + "4D65",
            Encode("Person", Table(("name", "Me"), ("age", 13), ("married", true))));
        // A word of odd value passes over two tags.
        Assert.Equal("0200" + "0300" + "0200", Encode("Person", Table(("married", false))));
        // One wide integer widens all.
        Assert.Equal("0200" + "0900" + "0000" + "11000000" + "08" + "0100000000000000" + "0200000000000000",
            Encode("Person", Table(("scores", Array(1, 2L)))));
        Assert.Equal("0200" + "0900" + "0000" + "01000000" + "04", Encode("Person", Table(("scores", Array()))));
    }

    [Theory]
    [InlineData(0, false)]
    [InlineData(32766, false)]
    [InlineData(32767, true)]
    [InlineData(-1, true)]
    [InlineData(int.MinValue, true)]
    [InlineData(5L, true)]
    [InlineData(long.MinValue, true)]
    public void Integers_keep_their_kind(object value, bool hasPart)
    {
        string bytes = Encode("Address", Table(("number", value)))!;
        Assert.Equal(hasPart, bytes.Length > 12);
        Assert.Equal(value, Decode("Address", bytes)!["number"]!.Value);
    }

    [Fact]
    public void Everything_comes_back_as_it_was()
    {
        SpObject friend = Table(("name", "Zoë 朋友"), ("home", Table(("city", ""), ("number", 12345678901))));
        string bytes = Encode("Person", Table(
            ("name", new string('x', 300)), ("age", 40000), ("married", false), ("friends", Array(friend, Table())),
            ("scores", Array(1, -2, 3)), ("flags", Array(true, false)), ("titles", Array("a", "", "c"))))!;

        SpObject person = Decode("Person", bytes)!;
        Assert.Equal(300, person["name"]!.AsString()!.Length);
        Assert.Equal(40000, person["age"]!.AsInt());
        Assert.False(person["married"]!.AsBoolean());
        Assert.Equal("Zoë 朋友", person["friends"]!["0"]!["name"]!.AsString());
        Assert.Equal(12345678901, person["friends"]!["0"]!["home"]!["number"]!.AsLong());
        Assert.Empty(person["friends"]!["1"]!.AsTable()!);
        Assert.Equal([1, -2, 3], person["scores"]!.AsTable()!.Select(e => e.Value!.AsInt()));
        Assert.Equal([("0", true), ("1", false)],
            person["flags"]!.AsTable()!.Select(e => (e.Key, e.Value!.AsBoolean())));
        Assert.Equal(["a", "", "c"], person["titles"]!.AsTable()!.Select(e => e.Value!.AsString()!));
        Assert.Null(person["home"]);
    }

    [Fact]
    public void Fields_are_written_only_in_the_order_of_their_tags()
    {
        Assert.Null(Encode("Jumbled", Table(("a", 1), ("b", 2), ("c", 3))));
        Assert.NotNull(Encode("Jumbled", Table(("a", 1), ("c", 3))));
    }

    [Fact]
    public void Members_of_the_wrong_kind_are_left_out_and_wrong_elements_refused()
    {
        Assert.Equal("0000", Encode("Person", Table(("name", 5), ("age", "old"), ("unknown", 1))));
        Assert.Null(Encode("Person", Table(("flags", true))));
        Assert.Throws<InvalidCastException>(() => Encode("Person", Table(("scores", 5))));
        Assert.Throws<InvalidCastException>(() => Encode("Person", Table(("scores", Array("5")))));
        Assert.Throws<InvalidCastException>(() => Encode("Person", Table(("titles", Array(5)))));
    }

    [Fact]
    public void A_reused_array_remembers_no_names()
    {
        SpCache.Instance.DoClean();
        Table(("name", "Me"), ("age", 5)).DestroyObj();
        Assert.Equal("0000", Encode("Person", Array("You", 6)));
    }

    [Fact]
    public void A_message_of_any_size_needs_no_more_room_than_it_takes()
    {
        var random = new Random(5);
        SpType type = Types.GetType("Person")!;
        var roomy = new SpStream(1 << 18);
        for (int i = 0; i < 1000; i++)
        {
            SpObject person = MakePerson(random, random.Next(i * 50));
            roomy.Reset();
            Assert.True(Types.Codec.Encode(type, person, roomy));
            int size = roomy.Length;

            var narrow = new SpStream(size - 1);
            Assert.False(Types.Codec.Encode(type, person, narrow));
            Assert.Equal(size, narrow.Position);
            var exact = new SpStream(size);
            Assert.True(Types.Codec.Encode(type, person, exact));
            Assert.Equal(Convert.ToHexString(roomy.Buffer, 0, size), Convert.ToHexString(exact.Buffer));

            exact.Position = 0;
            SpObject read = Types.Codec.Decode(type, exact)!;
            Assert.Equal(Tell(person), Tell(read));
            read.DestroyObj();
            person.DestroyObj();
        }
    }

    [Theory]
    [InlineData("a word too few", "0200 0000")]
    [InlineData("a negative number of words", "FFFF 0000")]
    [InlineData("a part that isn't there", "0100 0000")]
    [InlineData("a text longer than the message", "0100 0000 05000000 41")]
    [InlineData("a negative length", "0100 0000 FFFFFFFF 41")]
    [InlineData("an unknown tag", "0200 2700 0400")]
    [InlineData("a number in place of a text", "0100 0400")]
    [InlineData("an integer of 3 bytes", "0200 0100 0000 03000000 010203")]
    [InlineData("an element that outruns its array", "0200 0D00 0000 05000000 05000000 41 41414141")]
    [InlineData("integers of 2 bytes", "0200 0900 0000 03000000 02 0100")]
    public void A_message_that_lies_yields_none_and_spoils_nothing(string lie, string bytes)
    {
        int free = SpCache.Instance.GetRecvCount();
        Assert.True(Decode("Person", bytes) is null, lie);
        Assert.True(SpCache.Instance.GetRecvCount() >= free, lie);
        Assert.Equal("Me", Decode("Person", "0100 0000 02000000 4D65")!["name"]!.AsString());
    }

    [Fact]
    public void Empty_arrays_leave_no_member_and_a_broken_record_leaves_none()
    {
        Assert.Empty(Decode("Person", "0200 0900 0000 00000000")!.AsTable()!);
        Assert.Empty(Decode("Person", "0200 0900 0000 01000000 00")!.AsTable()!);
        // The home is broken and says so itself; its declared end is where the next part begins.
        SpObject person = Decode("Person", "0300 0000 0D00 0000" + "01000000 41" + "03000000 FFFFFF")!;
        Assert.Equal("A", person["name"]!.AsString());
        Assert.True(person.AsTable()!.ContainsKey("home"));
        Assert.Null(person["home"]);
    }

    [Fact]
    public void Nesting_has_an_end()
    {
        SpObject deepest = Table(("name", "x"));
        for (int i = 0; i < 60; i++)
            deepest = Table(("friends", Array(deepest)));
        SpObject? person = Decode("Person", Encode("Person", deepest)!);
        for (int i = 0; i < 60; i++)
            person = person!["friends"]!["0"];
        Assert.Equal("x", person!["name"]!.AsString());

        for (int i = 0; i < 60; i++)
            deepest = Table(("friends", Array(deepest)));
        Assert.Null(Encode("Person", deepest));
    }

    [Fact]
    public void Steady_traffic_allocates_nothing()
    {
        SpCache.Instance.DoClean();
        SpObject person = Table(("name", "Zoë"), ("age", 5L), ("friends", Array(Table(("name", "Me")), Table())),
            ("scores", Array(1, 2L, 3)));
        SpType type = Types.GetType("Person")!;
        var stream = new SpStream(4096);
        var packed = new SpStream(4096);
        bool isSame = true;
        Allocations.AssertNone(() =>
        {
            stream.Reset();
            packed.Reset();
            isSame &= Types.Codec.Encode(type, person, stream) && SpPacker.Pack(stream, packed);
            stream.Reset();
            SpPacker.Unpack(packed, stream);
            stream.Position = 0;
            SpObject read = Types.Codec.Decode(type, stream)!;
            isSame &= read["age"]!.AsLong() == 5 && read["name"]!.AsString() == "Zoë" &&
                read["friends"]!["0"]!["name"]!.AsString() == "Me";
            read.DestroyObj();
        });
        Assert.True(isSame);
    }

    /// <summary>Somebody who lacks this and that, and has friends until there is enough.</summary>
    private static SpObject MakePerson(Random random, int size)
    {
        SpObject person = Table();
        Set("name", () => new string((char)random.Next('a', 'ÿ'), random.Next(size / 4 + 1)));
        Set("age", () => random.Next());
        Set("married", () => random.Next(2) == 0);
        if (size > 40)
        {
            SpObject[] friends = [.. Enumerable.Range(0, random.Next(1, 9)).Select(_ => MakePerson(random, size / 9))];
            Set("friends", () => Array(friends));
        }
        Set("scores", () => Array([.. Enumerable.Range(0, 1 + size / 16).Select(i => random.Next(9) > 0 ? i : (object)(long)i)]));
        Set("titles", () => Array("a", new string('b', size / 8)));
        Set("home", () => Table(("number", random.NextInt64())));
        return person;

        void Set(string name, Func<object> value)
        {
            if (random.Next(3) > 0)
                person.Insert(name, value());
        }
    }

    /// <summary>Whole, whatever the order of the members.</summary>
    private static string Tell(SpObject? value) => value?.AsTable() is not { } members
        ? $"{value?.Value}"
        : $"{{{string.Join(',', members.Select(member => $"{member.Key}:{Tell(member.Value)}").Order(StringComparer.Ordinal))}}}";
}

using Kestrun.Tests.Util;

namespace Kestrun.Tests.Net;

/// <summary>Compares encoded messages with their exact bytes. <see cref="SpCodec"/> explains the format.</summary>
public class SpCodecTests : SprotoTest
{
    [Fact]
    public void A_record_begins_with_a_word_for_each_field()
    {
        SpObject person = NewTable(("name", "Me"), ("age", 13), ("married", true));

        string? bytes = Encode("Person", person);

        // The number of words; a word for each field; the length and the bytes of the name.
        // The words of age and married contain these values themselves, doubled and raised by 2.
        Assert.Equal("0300" + "0000" + "1C00" + "0400" + "02000000" + "4D65", bytes);
    }

    [Fact]
    public void One_word_skips_all_missing_fields_before_the_next_one()
    {
        // The fields with the tags 0 and 1 are missing.
        string? bytes = Encode("Person", NewTable(("married", false)));

        // The number of words; the word 3, which skips (3 + 1) / 2 = 2 fields; the value false, which is 0, doubled and
        // raised by 2.
        Assert.Equal("0200" + "0300" + "0200", bytes);
    }

    [Fact]
    public void The_integers_of_an_array_all_have_the_size_of_the_widest_one()
    {
        // The words, which skip five fields; the length of the array in bytes; the size of each integer; the integers.
        Assert.Equal("0200" + "0900" + "0000" + "11000000" + "08" + "0100000000000000" + "0200000000000000",
            Encode("Person", NewTable(("scores", NewArray(1, 2L)))));
        Assert.Equal("0200" + "0900" + "0000" + "01000000" + "04",
            Encode("Person", NewTable(("scores", NewArray()))));
    }

    /// <summary>
    /// A word can contain an int from 0 to 32766. All other integers need a part of their own behind the words.
    /// </summary>
    [Theory]
    [InlineData(0, false)]
    [InlineData(32766, false)]
    [InlineData(32767, true)]
    [InlineData(-1, true)]
    [InlineData(int.MinValue, true)]
    [InlineData(5L, true)]
    [InlineData(long.MinValue, true)]
    public void An_integer_keeps_its_type_and_value(object value, bool hasPart)
    {
        // Three words with 4 hexadecimal digits each: the number of words, one that skips the missing city, and one for the
        // number.
        const int LENGTH_WITHOUT_PART = 12;

        string bytes = Encode("Address", NewTable(("number", value)))!;

        Assert.Equal(hasPart, bytes.Length > LENGTH_WITHOUT_PART);
        Assert.Equal(value, Decode("Address", bytes)!["number"]!.Value);
    }

    [Fact]
    public void A_decoded_record_has_the_same_values_as_the_encoded_one()
    {
        string longName = new('x', 300);
        SpObject friend = NewTable(("name", "Zoë 朋友"), ("home", NewTable(("city", ""), ("number", 12345678901))));
        string bytes = Encode("Person", NewTable(
            ("name", longName), ("age", 40000), ("married", false), ("friends", NewArray(friend, NewTable())),
            ("scores", NewArray(1, -2, 3)), ("flags", NewArray(true, false)), ("titles", NewArray("a", "", "c"))))!;

        SpObject person = Decode("Person", bytes)!;

        Assert.Equal(longName, person["name"]!.AsString());
        Assert.Equal(40000, person["age"]!.AsInt());
        Assert.False(person["married"]!.AsBoolean());
        Assert.Null(person["home"]);
        Assert.Equal([1, -2, 3], GetElements("scores").Select(score => score.AsInt()));
        Assert.Equal([true, false], GetElements("flags").Select(flag => flag.AsBoolean()));
        Assert.Equal(["0", "1"], person["flags"]!.AsTable()!.Select(flag => flag.Key));
        Assert.Equal(["a", "", "c"], GetElements("titles").Select(title => title.AsString()!));

        SpObject[] friends = GetElements("friends");
        Assert.Equal("Zoë 朋友", friends[0]["name"]!.AsString());
        Assert.Equal(12345678901, friends[0]["home"]!["number"]!.AsLong());
        Assert.Empty(friends[1].AsTable()!);

        SpObject[] GetElements(string array) => [.. person[array]!.AsTable()!.Select(element => element.Value!)];
    }

    [Fact]
    public void A_record_whose_fields_are_not_declared_in_the_order_of_their_tags_can_not_be_encoded()
    {
        // The schema declares b after c, but b has the lower tag.
        Assert.Null(Encode("Jumbled", NewTable(("a", 1), ("b", 2), ("c", 3))));
        Assert.NotNull(Encode("Jumbled", NewTable(("a", 1), ("c", 3))));
    }

    [Fact]
    public void Members_that_do_not_match_the_schema_are_left_out()
    {
        SpObject person = NewTable(("name", 5), ("age", "old"), ("unknown", 1));

        // A record without fields consists only of the number of its words, which is 0.
        Assert.Equal("0000", Encode("Person", person));
    }

    [Fact]
    public void Arrays_that_do_not_match_the_schema_can_not_be_encoded()
    {
        Assert.Null(Encode("Person", NewTable(("flags", true))));
        Assert.Throws<InvalidCastException>(() => Encode("Person", NewTable(("scores", 5))));
        Assert.Throws<InvalidCastException>(() => Encode("Person", NewTable(("scores", NewArray("5")))));
        Assert.Throws<InvalidCastException>(() => Encode("Person", NewTable(("titles", NewArray(5)))));
    }

    [Fact]
    public void An_array_does_not_keep_member_names_from_its_earlier_use()
    {
        SpCache.Instance.DoClean();
        NewTable(("name", "Me"), ("age", 5)).DestroyObj();

        // The pool returns the same object. With the old names it would be encoded as a person.
        SpObject array = NewArray("You", 6);

        // This is a record without fields.
        Assert.Equal("0000", Encode("Person", array));
    }

    [Fact]
    public void A_message_of_any_size_fits_into_a_buffer_of_exactly_that_size()
    {
        var random = new Random(5);
        SpType type = Types.GetType("Person")!;
        var largeStream = new SpStream(1 << 18);
        for (int i = 0; i < 1000; i++)
        {
            SpObject person = CreateRandomPerson(random, random.Next(i * 50));
            largeStream.Reset();
            Assert.True(Types.Codec.Encode(type, person, largeStream));
            int size = largeStream.Length;

            // If the buffer is too small, the position shows the size that is needed.
            var smallStream = new SpStream(size - 1);
            Assert.False(Types.Codec.Encode(type, person, smallStream));
            Assert.Equal(size, smallStream.Position);

            var exactStream = new SpStream(size);
            Assert.True(Types.Codec.Encode(type, person, exactStream));
            Assert.Equal(Convert.ToHexString(largeStream.Buffer, 0, size), Convert.ToHexString(exactStream.Buffer));

            exactStream.Position = 0;
            SpObject decoded = Types.Codec.Decode(type, exactStream)!;
            Assert.Equal(Describe(person), Describe(decoded));
            decoded.DestroyObj();
            person.DestroyObj();
        }
    }

    [Theory]
    [InlineData("a missing word", "0200 0000")]
    [InlineData("a negative number of words", "FFFF 0000")]
    [InlineData("a missing part", "0100 0000")]
    [InlineData("a text that is longer than the message", "0100 0000 05000000 41")]
    [InlineData("a negative length", "0100 0000 FFFFFFFF 41")]
    [InlineData("an unknown tag", "0200 2700 0400")]
    [InlineData("a number instead of a text", "0100 0400")]
    [InlineData("an integer of 3 bytes", "0200 0100 0000 03000000 010203")]
    [InlineData("an element that is longer than its array", "0200 0D00 0000 05000000 05000000 41 41414141")]
    [InlineData("integers of 2 bytes", "0200 0900 0000 03000000 02 0100")]
    public void A_malformed_message_is_refused_without_affecting_the_next_one(string fault, string bytes)
    {
        int freeNodes = SpCache.Instance.GetRecvCount();

        Assert.True(Decode("Person", bytes) is null, fault);

        // All nodes have returned to the pool.
        Assert.True(SpCache.Instance.GetRecvCount() >= freeNodes, fault);
        Assert.Equal("Me", Decode("Person", "0100 0000 02000000 4D65")!["name"]!.AsString());
    }

    [Fact]
    public void An_empty_array_is_decoded_as_a_missing_member()
    {
        // The array is empty, or contains only the size of its elements.
        Assert.Empty(Decode("Person", "0200 0900 0000 00000000")!.AsTable()!);
        Assert.Empty(Decode("Person", "0200 0900 0000 01000000 00")!.AsTable()!);
    }

    [Fact]
    public void A_malformed_record_inside_a_message_is_decoded_as_null()
    {
        // Three words: the name is the first part, the word 13 (0x0D) skips (13 + 1) / 2 = 7 missing fields, and the home is
        // the second part.
        const string WORDS = "0300 0000 0D00 0000";
        // Each part begins with its length. 41 is the letter "A".
        const string NAME = "01000000 41";
        // A record begins with the number of its words. These bytes say 65535 words, but there is only one more byte.
        const string MALFORMED_HOME = "03000000 FFFFFF";

        SpObject person = Decode("Person", WORDS + NAME + MALFORMED_HOME)!;

        Assert.Equal("A", person["name"]!.AsString());
        Assert.True(person.AsTable()!.ContainsKey("home"));
        Assert.Null(person["home"]);
    }

    /// <summary>The maximum is 64 records inside each other.</summary>
    [Fact]
    public void The_depth_of_nested_records_is_limited()
    {
        const int VALID_DEPTH = 60;
        SpObject person = AddNesting(NewTable(("name", "x")), VALID_DEPTH);

        SpObject innermost = Decode("Person", Encode("Person", person)!)!;
        for (int i = 0; i < VALID_DEPTH; i++)
            innermost = innermost["friends"]!["0"]!;
        Assert.Equal("x", innermost["name"]!.AsString());

        Assert.Null(Encode("Person", AddNesting(person, VALID_DEPTH)));

        static SpObject AddNesting(SpObject friend, int depth)
        {
            for (int i = 0; i < depth; i++)
                friend = NewTable(("friends", NewArray(friend)));
            return friend;
        }
    }

    [Fact]
    public void Repeated_messages_allocate_no_memory()
    {
        SpCache.Instance.DoClean();
        SpObject person = NewTable(("name", "Zoë"), ("age", 5L), ("friends", NewArray(NewTable(("name", "Me")), NewTable())),
            ("scores", NewArray(1, 2L, 3)));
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
            SpObject decoded = Types.Codec.Decode(type, stream)!;
            isSame &= decoded["age"]!.AsLong() == 5 && decoded["name"]!.AsString() == "Zoë" &&
                decoded["friends"]!["0"]!["name"]!.AsString() == "Me";
            decoded.DestroyObj();
        });

        Assert.True(isSame);
    }

    /// <summary>Creates a person with random members. Above a certain size, friends of smaller sizes are added.</summary>
    private static SpObject CreateRandomPerson(Random random, int size)
    {
        SpObject person = NewTable();
        AddPerhaps("name", () => new string((char)random.Next('a', 'ÿ'), random.Next(size / 4 + 1)));
        AddPerhaps("age", () => random.Next());
        AddPerhaps("married", () => random.Next(2) == 0);
        if (size > 40)
        {
            int friendCount = random.Next(1, 9);
            SpObject[] friends = [.. Enumerable.Range(0, friendCount).Select(_ => CreateRandomPerson(random, size / 9))];
            AddPerhaps("friends", () => NewArray(friends));
        }

        AddPerhaps("scores", () => NewArray([.. Enumerable.Range(0, 1 + size / 16).Select(CreateIntOrLong)]));
        AddPerhaps("titles", () => NewArray("a", new string('b', size / 8)));
        AddPerhaps("home", () => NewTable(("number", random.NextInt64())));
        return person;

        void AddPerhaps(string name, Func<object> createValue)
        {
            if (random.Next(3) > 0)
                person.Insert(name, createValue());
        }

        object CreateIntOrLong(int number) => random.Next(9) > 0 ? number : (long)number;
    }

    /// <summary>Returns all values of a tree as text. The order of the members doesn't matter.</summary>
    private static string Describe(SpObject? value)
    {
        SpTable? members = value?.AsTable();
        if (members is null)
            return $"{value?.Value}";
        IEnumerable<string> texts = members.Select(member => $"{member.Key}:{Describe(member.Value)}");
        return $"{{{string.Join(',', texts.Order(StringComparer.Ordinal))}}}";
    }
}

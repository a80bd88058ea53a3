/*
 * Checks how the text of a schema becomes types, fields and protocols. Most tests pass a text to
 * SpTypeManager.Import and query the resulting manager by name or tag. One test uses SpProtoParser
 * directly, because it has to look at the manager between two texts parsed into it. Some mistakes
 * only drop a line or a protocol, while others make the import throw, and the tests keep these
 * cases apart.
 */
namespace Kestrun.Tests.Net;

public class SpSchemaTests
{
    /// <summary>
    /// The colon is optional, an asterisk marks an array, and a name in parentheses directly after
    /// the type is the key.
    /// </summary>
    [Theory]
    [InlineData("name 0 : string", "name", "string", false, null)]
    [InlineData("name 0 string", "name", "string", false, null)]
    [InlineData("name 0:string # with a comment", "name", "string", false, null)]
    [InlineData("list\t0 : *Item", "list", "Item", true, null)]
    [InlineData("list 0 : *Item(id)", "list", "Item", true, "id")]
    public void A_field_has_a_name_a_tag_and_a_type(string line, string name, string type, bool isArray, string? key)
    {
        SpField field = ReadField(line)!;

        Assert.Equal(name, field.Name);
        Assert.Equal(type, field.TypeName);
        Assert.Equal(isArray, field.IsTable);
        Assert.Equal(key, field.KeyName);
    }

    /// <summary>
    /// The space before the parenthesis is enough to spoil the first line. Such lines are dropped
    /// without an exception, so the tag 0 isn't found.
    /// </summary>
    [Theory]
    [InlineData("list 0 : *Item (id)")]
    [InlineData("list")]
    public void A_malformed_field_is_skipped(string line) => Assert.Null(ReadField(line));

    [Fact]
    public void A_nested_type_has_the_name_of_the_surrounding_type_as_a_prefix()
    {
        SpTypeManager types = SpTypeManager.Import("""
            .Outer {
                inner 0 : Outer.Part
                Part {
                    id 0 : integer
                }
                .Independent {
                    id 0 : integer
                }
                last 1 : integer
            }
            """);

        // "last" comes after both nested types, so this also shows that the parser returns to the
        // fields of "Outer" after their closing braces.
        Assert.Equal(["inner", "last"], types.GetType("Outer")!.Fields.Values.Select(field => field.Name));
        Assert.NotNull(types.GetType("Outer.Part"));
        // The dot before its name makes a type independent of the surrounding one.
        Assert.NotNull(types.GetType("Independent"));
    }

    [Fact]
    public void A_field_must_end_with_a_line_break()
    {
        SpTypeManager types = SpTypeManager.Import("""
            Plain {
                id 0 : integer }
            """);

        // The type itself is still declared. Only the field before the brace is lost, without an
        // exception.
        Assert.Empty(types.GetType("Plain")!.Fields);
    }

    [Fact]
    public void A_protocol_contains_the_types_of_its_request_and_reply()
    {
        SpTypeManager types = SpTypeManager.Import("""
            greet 1 {
                request {
                    id 0 : integer
                }
            }
            sameTag 1 {
            }
            twoTags 1 2 {
                request {
                    id 0 : integer
                }
            }
            """);

        // The type inside the protocol is registered under its prefixed name, and the protocol
        // refers to the same object.
        Assert.Same(types.GetType("greet.request"), types.GetProtocolByTag(1)!.Request);
        Assert.Null(types.GetProtocolByTag(1)!.Response);
        // The first protocol with a tag keeps it.
        Assert.Null(types.GetProtocolByName("sameTag"));
        // A malformed header declares no protocol. The types inside don't get its name as a prefix.
        Assert.Null(types.GetProtocolByName("twoTags"));
        Assert.NotNull(types.GetType("request"));
    }

    [Fact]
    public void A_type_is_complete_when_the_types_of_all_its_fields_are_declared()
    {
        var types = new SpTypeManager();
        var parser = new SpProtoParser(types);

        parser.Parse(".A {\nb 0 : B\nself 1 : *A\n}");
        // "B" is still unknown, so GetType hides "A", while GetTypeNoCheck returns it anyway. The
        // reference of "A" to itself is no obstacle.
        Assert.Null(types.GetType("A"));
        Assert.NotNull(types.GetTypeNoCheck("A"));

        parser.Parse(".B {\na 0 : A\n}");
        // "A" and "B" refer to each other, so the check for completeness has to cope with cycles.
        Assert.NotNull(types.GetType("A"));
        Assert.NotNull(types.GetType("B"));
    }

    /// <summary>
    /// In order: a tag that is too large, field and protocol tags that aren't numbers, a tag used
    /// twice in a type, and a type without a name. The kind of exception is left open.
    /// </summary>
    [Theory]
    [InlineData(".A {\nid 70000 : integer\n}")]
    [InlineData(".A {\nid x : integer\n}")]
    [InlineData("greet x {\n}")]
    [InlineData(".A {\nid 0 : integer\nother 0 : integer\n}")]
    [InlineData("{\n}")]
    public void Invalid_tags_and_missing_names_cause_an_exception(string schema) =>
        Assert.ThrowsAny<Exception>(() => SpTypeManager.Import(schema));

    /// <summary>Returns the field with the tag 0 from a type that contains only this line.</summary>
    private static SpField? ReadField(string line)
    {
        // "Item" is declared because GetType returns null for a type with an unknown field type.
        // The line ends with a carriage return too, which must not become part of the field.
        SpTypeManager types = SpTypeManager.Import($".Item {{\n}}\n.Box {{\n{line}\r\n}}");
        return types.GetType("Box")!.GetFieldByTag(0);
    }
}

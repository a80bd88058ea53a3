namespace Kestrun.Tests.Net;

public class SpSchemaTests
{
    [Theory]
    [InlineData("name 0 : string", "name", "string", false, null)]
    [InlineData("name 0 string", "name", "string", false, null)]
    [InlineData("name 0:string # with a comment", "name", "string", false, null)]
    [InlineData("list\t0 : *Item", "list", "Item", true, null)]
    [InlineData("list 0 : *Item(id)", "list", "Item", true, "id")]
    [InlineData("list 0 : *Item (id)", null, null, false, null)]
    [InlineData("list", null, null, false, null)]
    public void A_field_has_a_name_a_tag_and_a_type(string line, string? name, string? type, bool isArray, string? key)
    {
        SpTypeManager types = SpTypeManager.Import($".Item {{\n}}\n.Box {{\n{line}\r\n}}");
        SpField? field = types.GetType("Box")!.GetFieldByTag(0);
        Assert.Equal((name, type, isArray, key),
            (field?.Name, field?.TypeName, field?.IsTable ?? false, field?.KeyName));
    }

    [Fact]
    public void Types_are_named_after_what_is_around_them()
    {
        SpTypeManager types = SpTypeManager.Import("""
            .Outer {
                inner 0 : Outer.Part
                Part {
                    id 0 : integer
                }
                .Loose {
                    id 0 : integer
                }
                last 1 : integer
            }
            Plain {
                id 0 : integer }
            greet 1 {
                request {
                    id 0 : integer
                }
            }
            other 1 {
            }
            bad 1 2 {
                request {
                    id 0 : integer
                }
            }
            """);

        Assert.Equal(["inner", "last"], types.GetType("Outer")!.Fields.Values.Select(f => f.Name));
        Assert.NotNull(types.GetType("Outer.Part"));
        Assert.NotNull(types.GetType("Loose"));
        // A field needs a line of its own.
        Assert.Empty(types.GetType("Plain")!.Fields);
        Assert.Same(types.GetType("greet.request"), types.GetProtocolByTag(1)!.Request);
        Assert.Null(types.GetProtocolByTag(1)!.Response);
        Assert.Null(types.GetProtocolByName("other"));
        Assert.Null(types.GetProtocolByName("bad"));
        Assert.NotNull(types.GetType("request"));
    }

    [Fact]
    public void A_type_is_complete_once_all_that_it_names_is_declared()
    {
        var types = new SpTypeManager();
        var parser = new SpProtoParser(types);
        parser.Parse(".A {\nb 0 : B\nself 1 : *A\n}");
        Assert.Null(types.GetType("A"));
        Assert.NotNull(types.GetTypeNoCheck("A"));
        parser.Parse(".B {\na 0 : A\n}");
        Assert.NotNull(types.GetType("A"));
        Assert.NotNull(types.GetType("B"));
    }

    [Theory]
    [InlineData(".A {\nid 70000 : integer\n}")]
    [InlineData(".A {\nid x : integer\n}")]
    [InlineData("greet x {\n}")]
    [InlineData(".A {\nid 0 : integer\nother 0 : integer\n}")]
    [InlineData("{\n}")]
    public void What_cannot_be_meant_ends_the_reading(string schema) =>
        Assert.ThrowsAny<Exception>(() => SpTypeManager.Import(schema));
}

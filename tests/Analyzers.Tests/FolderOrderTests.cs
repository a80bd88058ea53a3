namespace Analyzers.Tests;

public sealed class FolderOrderTests
{
    private const string CONTEXT = """
        namespace Kestrun;
        public static class GlobalContext { public static Scene? scene; }
        """;

    private const string SCENE = """
        namespace Kestrun;
        public class Scene { public static Scene? Instance; public void Open() { } }
        public class Door;
        public static partial class Helper
        {
            public static void Knock(this string who) { }
            public static void Ring() { }
        }
        """;

    [Theory]
    [InlineData("new Door()", "Door")]
    [InlineData("Scene.Instance", "Scene")]
    [InlineData("new Scene()", "Scene")]
    [InlineData("typeof(Door)", "Door")]
    [InlineData("\"me\".Knock()", "Knock")]
    [InlineData("Helper.Ring()", "Ring")]
    [InlineData("Helper.Whisper()", null)]
    [InlineData("GlobalContext.scene!.Open()", null)]
    [InlineData("((Scene)GlobalContext.scene!).Open()", null)]
    public async Task Code_names_nothing_that_lies_in_a_later_folder(string expression, string? found)
    {
        string code = $$"""
            namespace Kestrun;
            public static partial class Helper { public static void Whisper() { } }
            /// <summary>Never <see cref="Door"/>.</summary>
            class Guest { void Come() { System.Action<object?> take = _ => { }; {{Use(expression)}}; } }
            """;
        (string, string)[] files = [("core/Context.cs", CONTEXT), ("core/Guest.cs", code), ("world/Scene.cs", SCENE)];
        string[] all = await Find("core world", files);
        if (found is null)
            Assert.Empty(all);
        else
            Assert.StartsWith($"core/Guest.cs:4 KES002 {found} lies in world/", Assert.Single(all));

        // The other way round it may name everything.
        Assert.Empty(await Find("world core", files));
    }

    [Fact]
    public async Task A_folder_without_a_place_is_found()
    {
        string[] all = await Find(
            "core", ("core/A.cs", "class A;"), ("attic/B.cs", "class B : A;"), ("C.cs", "class C : B;"));
        Assert.StartsWith("attic/B.cs:1 KES003 Give attic/ its place", Assert.Single(all));
    }

    private static string Use(string expression) =>
        expression.EndsWith("()", StringComparison.Ordinal) ? expression : $"take({expression})";

    private static Task<string[]> Find(string order, params (string, string)[] files) =>
        Compiler.Find(new FolderOrder(), new() { ["build_property.FolderOrder"] = order }, files);
}

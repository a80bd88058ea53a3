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
            public static void PrintLater(this string text) { }
            public static void RunLater() { }
        }
        """;

    [Theory]
    [InlineData("new Door()", "Door")]
    [InlineData("Scene.Instance", "Scene")]
    [InlineData("new Scene()", "Scene")]
    [InlineData("typeof(Door)", "Door")]
    [InlineData("\"text\".PrintLater()", "PrintLater")]
    [InlineData("Helper.RunLater()", "RunLater")]
    // This part of the class is in the earlier folder.
    [InlineData("Helper.RunEarly()", null)]
    // Code can use the scene that it gets from the context.
    [InlineData("GlobalContext.scene!.Open()", null)]
    [InlineData("((Scene)GlobalContext.scene!).Open()", null)]
    public async Task Code_that_names_something_from_a_later_folder_is_reported(string expression, string? reportedName)
    {
        // The comment also names a class of the later folder, which is allowed.
        string code = $$"""
            namespace Kestrun;
            public static partial class Helper { public static void RunEarly() { } }
            /// <summary>Isn't a <see cref="Door"/>.</summary>
            class Example { void Run() { System.Action<object?> use = _ => { }; {{MakeStatement(expression)}}; } }
            """;
        (string, string)[] files = [("core/Context.cs", CONTEXT), ("core/Example.cs", code), ("world/Scene.cs", SCENE)];

        string[] warnings = await GetWarnings("core world", files);

        if (reportedName is null)
            Assert.Empty(warnings);
        else
            Assert.StartsWith($"core/Example.cs:4 KES002 {reportedName} is in world/", Assert.Single(warnings));

        // In the opposite order, the code may name everything.
        Assert.Empty(await GetWarnings("world core", files));
    }

    [Fact]
    public async Task A_folder_that_is_missing_in_the_order_is_reported()
    {
        string[] warnings = await GetWarnings(
            "core", ("core/A.cs", "class A;"), ("attic/B.cs", "class B : A;"), ("C.cs", "class C : B;"));

        Assert.StartsWith("attic/B.cs:1 KES003 Add attic/ to the property", Assert.Single(warnings));
    }

    /// <summary>A call is a statement already. Other expressions become the argument of a call.</summary>
    private static string MakeStatement(string expression) =>
        expression.EndsWith("()", StringComparison.Ordinal) ? expression : $"use({expression})";

    private static Task<string[]> GetWarnings(string order, params (string, string)[] files) =>
        Compiler.GetWarnings(new FolderOrder(), new() { ["build_property.FolderOrder"] = order }, files);
}

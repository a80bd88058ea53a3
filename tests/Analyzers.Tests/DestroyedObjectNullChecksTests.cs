namespace Analyzers.Tests;

public sealed class DestroyedObjectNullChecksTests
{
    private const string ENGINE = """
        namespace Engine;
        public class EngineObject
        {
            public string Name = "";
            public static bool operator ==(EngineObject? a, EngineObject? b) => ReferenceEquals(a, b);
            public static bool operator !=(EngineObject? a, EngineObject? b) => !(a == b);
            public override bool Equals(object? other) => ReferenceEquals(this, other);
            public override int GetHashCode() => 0;
        }
        public static class Extensions
        {
            public static T? OrNull<T>(this T? thing) where T : EngineObject => thing == null ? null : thing;
        }
        """;

    [Theory]
    [InlineData("Hero?.Name", "?.")]
    [InlineData("Hero ?? new Hero()", "??")]
    [InlineData("Hero ??= new Hero()", "??=")]
    [InlineData("Hero is null", "is null")]
    [InlineData("Hero is not null", "is null")]
    [InlineData("Hero is { } found ? found.Name : null", "is { }")]
    [InlineData("Hero is { Name: \"a\" }", "is { }")]
    [InlineData("(Hero, 1) is (not null, 1)", "is null")]
    [InlineData("Hero switch { null => 1, _ => 2 }", "is null")]
    [InlineData("Any?.Name", "?.")]
    [InlineData("Hero == null", null)]
    [InlineData("Hero.OrNull()?.Name", null)]
    [InlineData("Hero.OrNull() is { } found ? found.Name : null", null)]
    [InlineData("Living?.Name", null)]
    [InlineData("Living is not null", null)]
    [InlineData("Text?.Length", null)]
    [InlineData("Text is null", null)]
    [InlineData("Other is Hero { Name: \"a\" }", null)]
    public async Task Questions_that_a_destroyed_object_answers_wrongly_are_found(string question, string? found)
    {
        string code = $$"""
            using Engine;
            class Hero : EngineObject;
            class Asker<T> where T : Hero
            {
                Hero? Hero;
                T? Any;
                Hero? Living => Hero.OrNull();
                string? Text;
                object? Other;
                object? Ask() => {{question}};
            }
            """;
        string[] all = await Compiler.Find(new DestroyedObjectNullChecks(), [], ("Engine.cs", ENGINE), ("Asker.cs", code));
        if (found is null)
            Assert.Empty(all);
        else
            Assert.StartsWith($"Asker.cs:10 KES001 \"{found}\" ", Assert.Single(all));
    }
}

/*
 * Compiles one expression at a time against a small engine and checks which null checks the
 * analyzer DestroyedObjectNullChecks reports. Checks that bypass the == operator of EngineObject
 * must give one warning, while ==, OrNull() and checks of other types must give none. Each case
 * fills its expression into the class Example, and the warning must name the kind of check.
 */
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
            public static T? OrNull<T>(this T? value) where T : EngineObject => value == null ? null : value;
        }
        """;

    /// <summary>
    /// The second value is the check that the warning quotes, or null if no warning may come.
    /// Negated and nested patterns count as their plain form: "is not null" and the "not null"
    /// inside a tuple are both reported as "is null".
    /// </summary>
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
    [InlineData("Generic?.Name", "?.")]
    // These checks notice destroyed objects.
    [InlineData("Hero == null", null)]
    [InlineData("Hero.OrNull()?.Name", null)]
    [InlineData("Hero.OrNull() is { } found ? found.Name : null", null)]
    [InlineData("HeroOrNull?.Name", null)]
    [InlineData("HeroOrNull is not null", null)]
    // These values aren't engine objects, or the pattern checks the type.
    [InlineData("Text?.Length", null)]
    [InlineData("Text is null", null)]
    [InlineData("Other is Hero { Name: \"a\" }", null)]
    public async Task Null_checks_that_miss_a_destroyed_object_are_reported(string expression, string? reportedCheck)
    {
        string code = $$"""
            using Engine;
            class Hero : EngineObject;
            class Example<T> where T : Hero
            {
                Hero? Hero;
                T? Generic;
                Hero? HeroOrNull => Hero.OrNull();
                string? Text;
                object? Other;
                object? Check() => {{expression}};
            }
            """;

        string[] warnings =
            await Compiler.GetWarnings(new DestroyedObjectNullChecks(), [], ("Engine.cs", ENGINE), ("Example.cs", code));

        // The closing quote belongs to the expected start, so a warning about "??=" doesn't pass
        // for "??".
        if (reportedCheck is null)
            Assert.Empty(warnings);
        else
            Assert.StartsWith($"Example.cs:10 KES001 \"{reportedCheck}\" ", Assert.Single(warnings));
    }
}

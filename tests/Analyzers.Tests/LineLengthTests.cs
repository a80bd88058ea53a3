namespace Analyzers.Tests;

public sealed class LineLengthTests
{
    [Theory]
    [InlineData("21", "Being.cs:2")]
    [InlineData("22")]
    [InlineData("off")]
    public async Task Lines_are_as_long_as_the_settings_say(string most, params string[] found)
    {
        const string CODE = "class Being;\n// Twenty-two letters.\n";
        string[] all = await Compiler.Find(new LineLength(), new() { ["max_line_length"] = most }, ("Being.cs", CODE));
        Assert.Equal(found, all.Select(line => line.Split(' ')[0]));
    }
}

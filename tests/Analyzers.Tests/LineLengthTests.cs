/*
 * Checks that the analyzer LineLength obeys the setting max_line_length, including the value
 * "off".
 */
namespace Analyzers.Tests;

public sealed class LineLengthTests
{
    [Theory]
    [InlineData("21", true)]
    [InlineData("22", false)]
    [InlineData("off", false)]
    public async Task Lines_that_are_longer_than_the_setting_are_reported(string maxLength, bool isReported)
    {
        // The second line has exactly 22 characters, so a limit of 22 still allows it and 21
        // doesn't.
        const string CODE = "class Example;\n// 22 characters long.\n";

        string[] warnings =
            await Compiler.GetWarnings(new LineLength(), new() { ["max_line_length"] = maxLength }, ("Example.cs", CODE));

        if (isReported)
            Assert.StartsWith("Example.cs:2 ", Assert.Single(warnings));
        else
            Assert.Empty(warnings);
    }
}

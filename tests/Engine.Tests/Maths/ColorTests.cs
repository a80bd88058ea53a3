/*
 * Checks which texts Color.TryParse accepts, comparing colours as bytes, and that a refused text
 * gives white.
 */
using Xunit;

namespace Engine.Tests.Maths;

public sealed class ColorTests
{
    /// <summary>
    /// Short forms double each digit, so F80 becomes FF8800. Without alpha digits, alpha is 255.
    /// </summary>
    [Theory]
    [InlineData("#E0B15A", 224, 177, 90, 255)]
    [InlineData("e0b15a80", 224, 177, 90, 128)]
    [InlineData("#F80", 255, 136, 0, 255)]
    [InlineData("f808", 255, 136, 0, 136)]
    [InlineData("Red", 255, 0, 0, 255)]
    [InlineData("slategrey", 112, 128, 144, 255)]
    public void A_colour_can_be_read_from_hexadecimal_digits_or_its_name_on_web_pages(string text, byte r, byte g, byte b, byte a)
    {
        Assert.True(Color.TryParse(text, out Color color));
        Assert.Equal(new Color32(r, g, b, a), (Color32)color);
    }

    /// <summary>
    /// Length alone isn't enough: "-FF" is as long as a short form.
    /// </summary>
    [Theory]
    [InlineData(null)]
    [InlineData("#")]
    [InlineData("#12345")]
    [InlineData(" FFFFFF")]
    [InlineData("-FF")]
    [InlineData("WindowText")]
    public void A_text_that_is_no_colour_is_read_as_white(string? text)
    {
        Assert.False(Color.TryParse(text, out Color color));
        Assert.Equal(Color.White, color);
    }
}
